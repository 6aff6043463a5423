// What controls with a tree and a list beside it remember: what is open and selected in the one, the columns of the
// other and by which of them it is sorted. The registry keeps it under two names that begin with the key; an empty key
// keeps nothing.
#pragma once

#include <string>

class UiReportList;
class UiTree;

namespace CuStuff
{
// The list may be missing.
void SaveTreeAndList (const std::string& key, const UiTree& tree, const UiReportList* list);

// False where nothing is stored of the tree. `flags`: those of TreeRestoreState.
bool LoadTreeAndList (const std::string& key, UiTree& tree, UiReportList* list, unsigned flags);
}
