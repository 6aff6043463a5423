#include "platform/files/inside/newContent.h"

#include "platform/error.h"
#include "platform/files/inside/content.h"
#include "platform/files/inside/hostInfo.h"
#include "platform/files/leftovers.h"
#include "platform/inside/descriptor.h"

#include <fcntl.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdio>

namespace platform
{
// Without a name until it is complete, so that nothing of it is left when the program is killed. Not every volume knows
// such files.
NewContent::NewContent (int directory, const char* name, std::uint32_t mode, bool hasName)
    : directory_ (directory),
      target_ (name),
      handle_ (hasName ? -1 : openat (directory, ".", O_TMPFILE | O_RDWR | O_CLOEXEC, mode))
{
    if (hasName || (handle_ < 0 && errno != EACCES))
        chooseName (
            [&]
            { return handle_ = openat (directory, name_.c_str (), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, mode); });
}

NewContent::~NewContent ()
{
    if (handle_ < 0)
        return;
    close (handle_);
    if (!isTaken_ && !name_.empty ())
        unlinkat (directory_, name_.c_str (), 0);
}

bool NewContent::take (bool mayReplace)
{
    if (name_.empty () && !mayReplace)
        return (isTaken_ = link (target_) == 0) || failHost ();
    if (name_.empty () && !chooseName ([&] { return link (name_.c_str ()); }))
    {
        name_.clear ();
        return failHost ();
    }
    isTaken_ = mayReplace ? renameat (directory_, name_.c_str (), directory_, target_) == 0
                          : renameToNew (directory_, name_.c_str (), directory_, target_);
    if (!isTaken_)
        return failHost ();
    removeLeftFiles (directory_); // who is killed while his file has that name leaves it
    return true;
}

// Tries one name after the other until the call is given a free one.
template <class Call>
bool NewContent::chooseName (Call call)
{
    static std::atomic<unsigned> counter = 0;
    const std::string start = passingName ();
    int result = 0;
    do
    {
        name_ = start + std::to_string (counter++);
        result = call ();
    } while (result < 0 && errno == EEXIST);
    return result >= 0;
}

int NewContent::link (const char* name) const
{
    const int result = linkat (handle_, "", directory_, name, AT_EMPTY_PATH);
    if (result == 0 || errno == EEXIST)
        return result;
    // Some hosts let only the administrator do it so.
    return linkat (AT_FDCWD, openPath (handle_).c_str (), directory_, name, AT_SYMLINK_FOLLOW);
}
}
