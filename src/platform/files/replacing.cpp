// New content for whole files, which takes the place of the old one in one step.
#include "platform/files/files.h"
#include "platform/files/inside/content.h"
#include "platform/files/inside/hostInfo.h"
#include "platform/files/inside/hostPath.h"
#include "platform/files/inside/nameSearch.h"
#include "platform/files/inside/newContent.h"
#include "platform/files/inside/place.h"
#include "platform/files/inside/traps.h"
#include "platform/files/leftovers.h"
#include "platform/files/newFile.h"
#include "platform/files/openDirectory.h"
#include "platform/files/output.h"
#include "platform/files/plainContent.h"
#include "platform/files/replaceTogether.h"
#include "platform/inside/descriptor.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <vector>

namespace platform
{
namespace
{
bool writeAll (int handle, std::string_view content)
{
    return writeTo (handle, content) == content.size () && (fsync (handle) == 0 || failHost ());
}

// `contentOver` gets the open file that is there, and its size; 0 for a new one.
bool replaceTarget (const Path& path, const auto& contentOver, Flush flush)
{
    auto target = findPlainTarget (path);
    if (!target)
        return false;
    const auto& old = target->old;
    const bool flushes = old ? flush != Flush::Never : flush == Flush::Always;
    const auto fill = [&] (int handle)
    {
        const auto content = old ? contentOver (old->file.get (), old->info.size) : contentOver (-1, 0);
        return content && writeTo (handle, *content) == content->size ();
    };
    return target->directory.put (target->name, old, {.flushes = flushes}, fill);
}

// Whether the disk has promised room for a file that becomes longer. Not every volume does.
bool isRoomKept (const File& file, std::uint64_t size)
{
    const auto path = file.finalPath ();
    const auto host = path ? hostPath (*path) : std::nullopt;
    const Descriptor same (host ? openUnlessTrap (*host, O_WRONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC) : -1);
    return same && fallocate (same.get (), FALLOC_FL_KEEP_SIZE, 0, static_cast<off_t> (size)) == 0;
}

// The second best way, where the file must stay the same one: it has other names, or the host lets nobody put another
// in its place. What makes it longer is written first: the disk can be full only for that, and then the old content
// stays. Nobody waits for the disk before all is written, if that can be helped: a program that is killed meanwhile
// leaves a mixture.
bool rewrite (File& file, std::string_view content)
{
    const auto size = file.size ();
    if (!size)
        return false;
    const std::string_view start = content.substr (0, *size), rest = content.substr (start.size ());
    const auto keepOld = [&]
    {
        const ErrorCode reason = lastError ();
        file.seek (*size) && file.truncate ();
        return fail (reason);
    };
    const bool hasRoom = rest.empty () || isRoomKept (file, content.size ());
    if (!rest.empty () && !(file.seek (*size) && file.write (rest) == rest.size () && (hasRoom || file.flush ())))
        return keepOld ();
    const auto written = file.seek (0) ? file.write (start) : std::nullopt;
    if (!written)
        return keepOld ();
    return written == start.size () && file.seek (content.size ()) && file.truncate () && file.flush ();
}

bool rewriteFrom (const Path& path, int source)
{
    File file (path, {.access = Access::ReadWrite});
    struct stat info;
    if (!file)
        return false;
    if (fstat (source, &info) != 0)
        return failHost ();
    const auto size = static_cast<std::size_t> (info.st_size);
    if (size == 0)
        return rewrite (file, {});
    void* const content = mmap (nullptr, size, PROT_READ, MAP_PRIVATE, source, 0);
    if (content == MAP_FAILED)
        return failHost ();
    const bool ok = rewrite (file, {static_cast<const char*> (content), size});
    munmap (content, size);
    return ok;
}

// How new content, with the rights that it shall have, comes to its place.
enum class Taking
{
    New,  // nothing is there but perhaps a trap, which goes
    Over, // a new file for the old one
    Into  // a file must stay the same one: it has further names, or its group could not use another one
};

// Nothing with the error, where the old file could not be written.
std::optional<Taking> prepareTaking (const Path& path, const Place& place, int content, bool isPrivate)
{
    const auto failed = [] (bool) -> std::optional<Taking> { return std::nullopt; };
    const auto info = place.info ();
    if (!info || (info->isLink () && !hostInfo (place.host (), true)))
    {
        if (!isPrivate)
            fchmod (content, newFileMode ());
        return Taking::New;
    }
    const File old (path, {.access = Access::ReadWrite});
    if (!old)
        return std::nullopt;
    if (!info->isFile ())
        return failed (fail (error::accessDenied));
    // The rights are not those of what a link leads to: in the place of his file, somebody could have the
    // administrator's copied.
    if (const Descriptor replaced = place.open (O_PATH))
    {
        copyRights (openPath (replaced.get ()), content);
        copyRecord (openPath (replaced.get ()), content, false);
    }
    const auto fresh = hostInfo (content);
    const bool losesGroup = info->owner == geteuid () && fresh && fresh->group != info->group;
    return info->links == 1 && !losesGroup ? Taking::Over : Taking::Into;
}

// A file that has been written beside the one whose place it takes.
struct Successor
{
    Place from, to;
    Descriptor content;
    Taking way;
};

// Beside `known`, which lives longer, the directory is open already.
std::optional<Successor> prepareReplacement (const Path& path, const Path& fresh, bool flushes, bool isPrivate,
                                             const Place* known = nullptr)
{
    const auto host = hostPath (path), beside = hostPath (fresh);
    if (!host || !beside)
        return std::nullopt;
    const auto failed = [] (bool) -> std::optional<Successor> { return std::nullopt; };
    Place to = Place::behindLinks (*host, known), from (*beside, &to);
    Descriptor content = to && from ? from.open (O_RDWR) : Descriptor ();
    if (!content && to && from && errno == EOPNOTSUPP) // see openUnchangeable
        content = from.open (O_RDONLY);
    if (!content || (flushes && fsync (content.get ()) != 0))
        return failed (failHost ());
    if (const auto written = hostInfo (content.get ());
        !written || written->links > 1) // rights would go to another file
        return failed (fail (error::accessDenied));
    const auto way = prepareTaking (path, to, content.get (), isPrivate);
    return way ? std::optional (Successor {std::move (from), std::move (to), std::move (content), *way})
               : std::nullopt;
}

// The first file comes last, since it tells of the others. Gives the host's reason of a failure, after which all is as
// it was. Calls nothing but the host.
int exchange (const std::vector<Successor>& files) noexcept
{
    const auto swap = [] (const Successor& file, bool back)
    {
        const bool isNew = file.way == Taking::New;
        const Place &from = back && isNew ? file.to : file.from, &to = back && isNew ? file.from : file.to;
        const auto rename = [&] (unsigned flags)
        { return renameat2 (from.directory (), from.name (), to.directory (), to.name (), flags) == 0; };
        return rename (isNew ? RENAME_NOREPLACE : RENAME_EXCHANGE) ||
               (errno == EINVAL && rename (0)); // a network volume, which can do no more
    };
    std::size_t left = files.size ();
    while (left > 0 && swap (files[left - 1], false))
        --left;
    const int reason = left > 0 ? errno : 0;
    for (std::size_t i = left; reason != 0 && i < files.size (); ++i)
        swap (files[i], true);
    for (const Successor& file : files)
        if (reason == 0 && file.way != Taking::New)
            unlinkat (file.from.directory (), file.from.name (), 0); // the old one
    return reason;
}

// The same by a process of its own, which goes on when this one is killed.
int exchangeApart (const std::vector<Successor>& files)
{
    const pid_t child = fork ();
    if (child == 0)
    {
        setsid ();
        _exit (exchange (files));
    }
    int status = 0;
    while (child > 0 && waitpid (child, &status, 0) < 0)
        if (errno != EINTR)
            return errno;
    return child < 0 ? exchange (files) : WIFEXITED (status) ? WEXITSTATUS (status) : EIO;
}
}

bool replacePlain (const Path& path, std::string_view content, Flush flush)
{
    return replaceTarget (
        path, [&] (int, std::uint64_t) { return std::optional (content); }, flush);
}

bool replacePlain (const Path& path, const ContentOver& contentOver, Flush flush)
{
    const auto contentFor = [&] (int old, std::uint64_t size)
    {
        std::array<char, 4096> start;
        const ssize_t length = size > 0 ? pread (old, start.data (), start.size (), 0) : 0;
        return length < 0 ? std::nullopt : contentOver ({start.data (), static_cast<std::size_t> (length)}, size);
    };
    return replaceTarget (path, contentFor, flush);
}

bool replaceFile (const Path& path, std::string_view content)
{
    const auto host = hostPath (path);
    if (!host)
        return false;
    const auto info = hostInfo (*host, true);
    // A pipe or a device has no content that could stay, and that of this program's output is not to go.
    if (info && !info->isDirectory () && (!info->isFile () || namesHandle (*host)))
    {
        File stream (path, {.access = Access::Write, .appendOnly = true});
        return stream && stream.write (content) == content.size () && stream.close ();
    }
    File old = info ? File (path, {.access = Access::ReadWrite}) : File ();
    if (info && !old) // where writing to it would be refused
        return false;
    if (info && info->links > 1)
        return rewrite (old, content);
    const Place place = Place::behindLinks (*host);
    if (!place)
        return failHost ();
    NewContent fresh (place.directory (), place.name (), info ? 0600 : 0666);
    if (!info)
        return (fresh || failHost ()) && writeAll (fresh.handle (), content) && fresh.take (true);
    const Descriptor replaced = fresh ? place.open (O_PATH) : Descriptor ();
    if (!replaced || !copyRights (openPath (replaced.get ()), fresh.handle ()))
        return rewrite (old, content);
    return writeAll (fresh.handle (), content) &&
           ((copyRecord (openPath (replaced.get ()), fresh.handle (), false) && fresh.take (true)) ||
            rewrite (old, content));
}

bool replaceFileBy (const Path& path, const Path& fresh)
{
    const auto file = prepareReplacement (path, fresh, false, false);
    if (!file)
        return false;
    const Place &from = file->from, &to = file->to;
    if (file->way != Taking::Into && renameat (from.directory (), from.name (), to.directory (), to.name ()) == 0)
        return true;
    return file->way == Taking::New ? failHost ()
                                    : rewriteFrom (path, file->content.get ()) &&
                                          (unlinkat (from.directory (), from.name (), 0) == 0 || failHost ());
}

bool replaceTogether (std::span<const Replacement> files, bool isPrivate)
{
    std::vector<Successor> successors;
    for (const Replacement& file : files)
    {
        auto successor = prepareReplacement (file.path, file.fresh, true, isPrivate,
                                             successors.empty () ? nullptr : &successors.front ().to);
        if (!successor)
            return false;
        successor->content.close (); // there may be many
        successors.push_back (std::move (*successor));
    }
    if (std::ranges::none_of (successors, [] (const Successor& file) { return file.way == Taking::Into; }))
    {
        const int reason = successors.size () == 1 ? exchange (successors) : exchangeApart (successors);
        if (reason == 0)
            return true;
        errno = reason;
        if (reason != EPERM && reason != EACCES)
            return failHost ();
    }
    // Files that must stay the same ones are written again; the first one last, since it tells of the others.
    return std::all_of (files.rbegin (), files.rend (),
                        [] (const Replacement& file) { return replaceFileBy (file.path, file.fresh); });
}

Path behindLinks (const Path& path)
{
    const auto host = hostPath (path);
    const auto info = host ? hostInfo (*host) : std::nullopt;
    const auto place = info && info->isLink () ? std::optional (Place::behindLinks (*host)) : std::nullopt;
    std::error_code error;
    const auto directory = place && *place ? std::filesystem::read_symlink (openPath (place->directory ()), error)
                                           : std::filesystem::path ();
    return directory.empty () ? path : Path {finalPathOf ((directory / place->name ()).string ()), true};
}

NewFile::NewFile () noexcept = default;
NewFile::~NewFile () = default;
NewFile::NewFile (NewFile&&) noexcept = default;
NewFile& NewFile::operator= (NewFile&&) noexcept = default;

NewFile::NewFile (const Path& path, bool isPrivate) : path_ (path), isPrivate_ (isPrivate)
{
    const auto host = hostPath (path);
    if (!host)
        return;
    Place place = Place::inOpenDirectory (*host);
    auto old = place ? place.info () : std::nullopt;
    if (old && old->isLink ())
    {
        place = Place::behindLinks (*host);
        old = place ? place.info () : std::nullopt;
    }
    isNew_ = !old;
    if (old && !old->isFile () && !old->isLink ())
        errno = EACCES;
    else if (place)
    {
        place_ = std::make_unique<Place> (std::move (place));
        content_ =
            std::make_unique<NewContent> (place_->directory (), place_->name (), isPrivate || old ? 0600 : 0666);
    }
    if (!*this)
        errno == ENOENT ? fail (error::pathNotFound) : failHost ();
    else if (content_->hasName () && (leftover_ = open ().finalPath ()))
        removeAtExit (*leftover_);
}

NewFile::operator bool () const noexcept
{
    return content_ && *content_;
}

File NewFile::open () const
{
    File file (*this ? fcntl (content_->handle (), F_DUPFD_CLOEXEC, 0) : -1);
    if (*this && !file)
        failHost ();
    return file;
}

std::string NewFile::passingPath () const
{
    return *this ? openPath (content_->handle ()) : std::string ();
}

bool NewFile::complete ()
{
    if (leftover_)
        keepAtExit (*leftover_);
    if (isNew_ && content_->take (false))
        return true;
    if (isNew_ && lastError () != error::alreadyExists) // else somebody was faster
        return false;
    const auto way = prepareTaking (path_, *place_, content_->handle (), isPrivate_);
    if (!way || (way != Taking::Into && content_->take (true)))
        return way.has_value ();
    const bool isRewritten = way != Taking::New && rewriteFrom (path_, content_->handle ());
    content_.reset ();
    return isRewritten;
}
}
