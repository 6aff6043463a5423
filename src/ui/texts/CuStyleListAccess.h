// Lines of text that we draw ourselves, for those who have them read to them.
#pragma once

class CmStyleList;

namespace CuStyleListAccess
{
void Install ();
void TextChanged (CmStyleList& list, bool isAnew);
}
