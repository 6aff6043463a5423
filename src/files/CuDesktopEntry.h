// Links as the desktop of this host has them, "Editor.desktop": a text that names the command to start.
//
// It also keeps the whole link in a line of our own, since a command cannot say all that scripts read back. That line
// counts as long as nobody has changed the command.
#pragma once

#include "files/CuLinkFile.h"

namespace CuStuff
{
std::string DesktopEntryOf (const CuLinkFile& link, std::string_view name);

// The content of a link of either kind. Nothing, and the reason as the thread's last error, for any other file.
std::optional<CuLinkFile> ParseLink (std::string_view bytes);

// Where a link lies that is made under this name: on the desktop, it is "Name.desktop".
std::string PlaceOfLink (std::string_view name);

// For one that is copied or renamed: a link of the desktop stays one that opens there.
std::string PlaceOfLink (std::string_view name, std::string_view old);

// What a file leads to, if its name is that of a link.
std::optional<CuLinkFile> ReadLink (std::string_view path);
}
