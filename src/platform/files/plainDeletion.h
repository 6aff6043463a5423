// Deletes many files of one directory, with two host calls for each.
#pragma once

#include "platform/files/path.h"
#include "platform/inside/descriptor.h"

#include <set>
#include <string>
#include <string_view>

namespace platform
{
class PlainDeletion
{
public:
    explicit PlainDeletion (const Path& directory);

    // False, and it is still there, for what is no file, or when something stands against it: deleteFile tells what.
    bool remove (std::string_view name);

private:
    Descriptor directory_;
    std::set<std::string> opened_; // the files that copies of this program have open
};
}
