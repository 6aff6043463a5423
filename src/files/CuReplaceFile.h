// Saving a whole file so that a full disk or a lost connection costs nothing: the old content stays until all of the new
// one is there.
#pragma once

#include <string_view>

namespace CuFile
{
// Makes the file, and the directories above it, where they are missing. Waits a while for others who have it open.
bool ReplaceContent (std::string_view path, std::string_view bytes);

// A text in the program's default encoding; its line feeds become CR LF.
bool ReplaceText (std::string_view path, std::string_view text);
}
