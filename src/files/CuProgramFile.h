// The resources inside Windows programs and libraries: their version, their icons. Only the few pieces on the way to
// one are read, and none beyond the file's end.
#pragma once

#include "platform/files/files.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class CuProgramFile
{
public:
    explicit CuProgramFile (const platform::Path& path);

    // The first resource of a kind, that at a place, or that with an id; the first language will do. At most `longest`
    // bytes; empty where there is none, or the file is no program.
    std::string Resource (std::uint32_t kind, std::size_t longest, std::size_t place = 0);
    std::string ResourceWithId (std::uint32_t kind, std::uint32_t id, std::size_t longest);

    // The icon at a place, in all its sizes, as an icon file holds it.
    std::string Icon (std::size_t place);

private:
    struct Section
    {
        std::uint32_t address, size, offset;
    };
    struct Choice
    {
        std::optional<std::uint32_t> id;
        std::size_t place = 0; // without an id
    };

    std::string Read (std::uint64_t offset, std::size_t count);
    std::string ReadMapped (std::uint32_t address, std::size_t count);
    bool ReadSections ();
    std::optional<std::uint32_t> FindEntry (std::uint32_t directory, const Choice& choice);
    std::string Find (std::uint32_t kind, const Choice& which, std::size_t longest);

    platform::File file_;
    std::vector<Section> sections_;
    std::uint32_t resources_ = 0;
};
