// A file that is read and written piece by piece, each piece whole or not at all. Every failure is reported with the name
// that the caller gave.
#pragma once

#include "platform/files.h"

#include <optional>
#include <string>
#include <string_view>

class CuArcFile
{
public:
    enum class Mode
    {
        Read,
        Create, // with the directories that it needs
        ReadWrite
    };

    bool Open (std::string_view name, Mode mode);
    bool Close ();
    bool Read (char* target, std::size_t count);
    bool Write (std::string_view data);
    bool Seek (std::uint64_t position);
    bool SeekToEnd ();
    std::optional<std::uint64_t> GetSize () const;

private:
    std::string name_;
    platform::File file_;
};
