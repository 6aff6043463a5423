// FFIND: the files, or the directories, that match a pattern, one after the other.
//
// A search looks at the directory once, when it begins; what changes there later does not disturb it.
#pragma once

#include "platform/files/files.h"
#include "script/value/CwSValue.h"

#include <cstddef>
#include <optional>
#include <string_view>
#include <vector>

class CwSFFind : public CwSRefVar
{
public:
    static constexpr CwSType type = CwSType::FFind;

    // Whether there is one; nothing after a message. A directory that does not exist holds none.
    std::optional<bool> FindFirst (std::string_view pattern, bool directories);
    std::optional<bool> FindNext ();

    const platform::FileInfo* Current () const; // null, after a message, when there is none

private:
    std::vector<platform::FileInfo> found_;
    std::size_t current_ = 0;
};
