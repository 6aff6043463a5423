// Opens what people would double-click: a program is started, a document, a folder or an address goes to the program
// that the user's desktop has for it.
#pragma once

#include <string_view>

namespace CuStuff
{
// Does not wait for the program. False, with the system's error, where the file is missing or nothing opens it.
bool OpenFile (std::string_view target);
}
