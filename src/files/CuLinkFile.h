// Link files, "Editor.lnk": what starts a program or opens a document from another place. Desktops of Windows show them
// as what they lead to, so files that go there, or come from there, keep their meaning.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

struct CuLinkFile
{
    std::string target, arguments, workDirectory, description, iconFile;
    std::int32_t iconIndex = 0;
    std::uint32_t showCommand = 1; // a normal window

    // Nothing, and the reason as the thread's last error, for any other file.
    static std::optional<CuLinkFile> Parse (std::string_view bytes);
    std::string Bytes () const;
};
