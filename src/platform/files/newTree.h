// Many new files in a tree of directories, against most of which nothing stands: openDirectory.h tells the rules.
#pragma once

#include "platform/files/files.h"
#include "platform/files/openDirectory.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform
{
// The directories stay open on the way from one file to the next, so it is fastest when the files come in their order.
// No link is followed below the first directory.
class NewTree
{
public:
    // The directory must exist.
    explicit NewTree (const Path& directory);

    // Whether nothing stands against a file there: the name is free in any letter case, or has a plain file that nobody
    // uses. False also where it takes more to know that.
    bool isOpen (const Path& path);

    struct Properties
    {
        FileTimes times;              // 0 stays as it is
        std::uint32_t attributes = 0; // read-only, hidden, system, archive
        bool isPrivate = false;       // nobody else may use it
        bool isProgram = false;       // who may read it may run it
    };

    // Makes the directories above it, too. An old file of that name stays until the new one is complete, which gets its
    // rights. False, and no file has changed, wherever something stands against it: who writes a single file knows what
    // to do, or says what is wrong.
    bool add (const Path& path, std::string_view content, const Properties& properties);

private:
    struct Level
    {
        std::string path; // of the host, with a slash behind it
        OpenDirectory directory;
    };

    std::string_view approach (std::string_view host, bool makes);
    bool findOld (const std::string& host);

    std::vector<Level> levels_; // from the first directory to the one of the last file

    // The file that was looked for last; nothing where there is none to replace.
    std::string oldHost_;
    std::optional<OpenDirectory::OldFile> old_;
};
}
