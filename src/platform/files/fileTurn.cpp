#include "platform/files/fileTurn.h"

#include "platform/files/inside/hostInfo.h"
#include "platform/files/inside/hostPath.h"
#include "platform/files/inside/place.h"
#include "platform/files/inside/sharing.h"
#include "platform/files/inside/traps.h"
#include "platform/inside/turnWait.h"

#include <fcntl.h>
#include <unistd.h>

namespace platform
{
namespace
{
// Behind everything that others could lock, and in front of the marks of share modes.
constexpr off_t place = off_t {1} << 61;

// Whoever may read a file can lock it for as long as he likes. At those that only the administrator may write, he takes
// turns by this one, which nobody else can open.
constexpr const char* turnsOfRoot = "/run/velantis.turns";

bool isStillThere (int file, const std::string& path)
{
    const auto opened = hostInfo (file), now = hostInfo (path, true);
    return opened && now && opened->isSameFile (*now);
}
}

bool FileTurn::openFile (const std::string& host, bool makesFile)
{
    const auto succeeds = [&] (int flags)
    {
        file_ = Descriptor (openUnlessTrap (host, O_RDWR | O_CLOEXEC | O_NONBLOCK | O_NOCTTY | flags, 0666));
        return static_cast<bool> (file_);
    };
    made_.clear ();
    if (succeeds (0) || !makesFile)
        return static_cast<bool> (file_);
    if (succeeds (O_CREAT | O_EXCL))
        made_ = host;
    return file_ || succeeds (O_CREAT); // somebody else was faster, or a link leads there
}

FileTurn::~FileTurn ()
{
    const auto made = made_.empty () || !file_ ? std::nullopt : hostInfo (file_.get ());
    if (!made || made->size > 0)
        return;
    const Place place = Place::behindLinks (made_);
    const auto now = place ? place.info () : std::nullopt;
    if (now && now->isSameFile (*made))
        unlinkat (place.directory (), place.name (), 0);
}

// A file is replaced by another one, so the turn is at the one that has the name once the lock is there.
FileTurn::FileTurn (const Path& path, bool makesFile)
{
    const auto host = hostPath (path);
    for (const TurnWait wait; host && !isTaken_; isTaken_ = !wait.again ())
    {
        if (!openFile (*host, makesFile))
            return;
        const auto info = isOnlyForRoot (file_.get ()) ? hostInfo (file_.get ()) : std::nullopt;
        Descriptor ofRoot (info ? open (turnsOfRoot, O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0600) : -1);
        struct flock lock
        {
        };
        lock.l_type = F_WRLCK;
        lock.l_whence = SEEK_SET;
        lock.l_start = ofRoot ? static_cast<off_t> (info->inode % place) : place;
        lock.l_len = 1;
        const bool isLocked = fcntl (ofRoot ? ofRoot.get () : file_.get (), F_OFD_SETLK, &lock) == 0;
        if (isLocked && isStillThere (file_.get (), *host))
        {
            ofRoot_ = std::move (ofRoot);
            return;
        }
        if (!isLocked && errno != EAGAIN && errno != EACCES) // a volume without locks
            break;
        file_.close ();
    }
    file_.close ();
}
}
