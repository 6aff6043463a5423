// Puts variables back into a text: "C:\Windows\a.txt" becomes "%WinDir%\a.txt".
#pragma once

#include "base/CuNamedList.h"

#include <cstddef>
#include <string>

namespace CuStuff
{
// Replaces the values of the list by their names between two markers, in the order of the list; tells how many times.
// With `wholeComponents`, only where a value is one or several whole names of a path. Names already put in stay as they
// are.
std::size_t ReplaceFromList (std::string& text, const CuNameValueList& list, bool wholeComponents, char marker = '%');
}
