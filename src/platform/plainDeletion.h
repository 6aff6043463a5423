// Deletes many files of one directory, with one host call for each.
#pragma once

#include "platform/descriptor.h"

#include <set>
#include <string>
#include <string_view>

namespace platform
{
class PlainDeletion
{
public:
    explicit PlainDeletion (std::string_view directory);

    // Of files that are not read-only. False, and the file is still there, when something stands against it: deleteFile
    // tells what.
    bool remove (std::string_view name);

private:
    Descriptor directory_;
    std::set<std::string> opened_; // the files that copies of this program have open
};
}
