// Copies files that are plain, and against which nothing stands, like most of them: openDirectory.h tells the rules.
#pragma once

#include "platform/files/inside/hostInfo.h"
#include "platform/files/openDirectory.h"
#include "platform/files/path.h"

#include <string>
#include <string_view>

namespace platform
{
// From one directory into another.
class PlainCopies
{
public:
    struct Options
    {
        bool isNew = false;            // the target was just made for them: nothing can be in their way there
        bool replaces = false;         // files of the same name
        bool copiesAttributes = false; // read-only, hidden, system and archive, beside the times
    };

    PlainCopies (const Path& source, const Path& target, const Options& options);

    // With its times, and the rights of a copy or of the file that it replaces. That one stays until the new one is
    // complete. False, and nothing has changed, for whatever is not a plain file of moderate size that can be copied at
    // once: who copies a single file knows what to do with it, or says what is wrong.
    bool add (std::string_view name, bool replaces = false);

    // A link as such, and not what it leads to. False with the error; left out without one where the volume has no
    // links, or the administrator of a container cannot give it to its owner.
    bool addLink (std::string_view name);

    // One file, by the paths of both. False as for `add`.
    static bool copyOne (const Path& source, const Path& target, const Options& options);

private:
    OpenDirectory source_, target_;
    const Options options_;
    const FileRecords records_;
    const std::string directory_;
};
}
