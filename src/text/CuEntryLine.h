// Entries of settings files are lines of their own. A text with line breaks would change other entries, and cost its
// own end, so it is refused.
#pragma once

#include <string_view>

namespace CuStuff
{
// Whether name=value reads back as one entry of that section; if not, that is reported. Breaks at the end do no harm.
bool CheckEntryLine (std::string_view file, std::string_view section, std::string_view name, std::string_view value);
bool FailEntryLine (std::string_view file, std::string_view section, std::string_view name);
}
