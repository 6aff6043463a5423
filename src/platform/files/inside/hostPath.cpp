/*
 * Turns a program's path into the host's, finds how the disk spells it, and leads host paths back
 * under a drive. fullPath settles the form, mapPath exchanges the root for a directory and appends
 * the names, and the disk is asked for the file only after that: by exists first, and by
 * spelledHostPath once the exact name is missing. plainHostPath fills each thread's two known
 * directories, which spare later calls the first half. errno carries the reason of a miss from one
 * step to the next, so no other host call may come between them.
 */
#include "platform/files/inside/hostPath.h"

#include "platform/files/folders.h"
#include "platform/files/inside/driveTable.h"
#include "platform/files/inside/nameSearch.h"
#include "platform/files/ownNames.h"
#include "platform/files/pinned.h"
#include "platform/inside/servers.h"
#include "platform/names.h"

#include <strings.h>
#include <sys/stat.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <filesystem>
#include <utility>
#include <vector>

namespace platform
{
namespace
{
constexpr std::string_view literalPrefix = "\\\\?\\";

using Names = std::vector<std::string_view>;

// "C:\a\b" or "\\server\share\a\b", taken apart.
struct Parts
{
    // Both are views into the text that was split, which must outlive them unchanged.
    std::string_view root;
    Names names;
};

bool isLetter (char c)
{
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
}

// The sizes are compared first: the views need not end in a zero, and strncasecmp alone would take
// "Windows2" for "Windows".
bool isPlainName (std::string_view name, std::string_view plain)
{
    return name.size () == plain.size () && strncasecmp (name.data (), plain.data (), name.size ()) == 0;
}

// Empty names are left out, so doubled and outer separators do no harm: "\a\\b\" gives a and b.
Names splitNames (std::string_view path)
{
    Names names;
    names.reserve (static_cast<std::size_t> (std::ranges::count (path, '\\')) + 1);
    while (!path.empty ())
    {
        const std::size_t length = std::min (path.find ('\\'), path.size ());
        if (length > 0)
            names.push_back (path.substr (0, length));
        path.remove_prefix (std::min (length + 1, path.size ()));
    }
    return names;
}

Parts splitPath (std::string_view path)
{
    // A drive's root is its two characters. For "\\server\share\a" the search starts behind the
    // first two separators, finds the one at 8, then from 9 on the one at 14, so the root is
    // "\\server\share". Where the share is missing, the root is the whole text.
    std::size_t rootLength = 2;
    if (!hasDrive (path))
        for (int i = 0; i < 2; ++i)
            rootLength = std::min (path.find ('\\', rootLength + static_cast<std::size_t> (i)), path.size ());
    return {path.substr (0, rootLength), splitNames (path.substr (rootLength))};
}

std::string joinPath (std::string_view root, const Names& names)
{
    std::string path (root);
    for (const std::string_view name : names)
        (path += '\\') += name;
    return names.empty () ? path + '\\' : path;
}

std::optional<std::string> failPath (ErrorCode code)
{
    fail (code);
    return std::nullopt;
}

bool appendNames (std::string& host, const Names& names)
{
    for (const std::string_view name : names)
    {
        // The host's root, which stands for "Z:", already ends with the separator.
        if (!host.ends_with ('/'))
            host += '/';
        if (!appendHostName (host, name))
            return fail (error::invalidName);
    }
    return true;
}

// A letter may stand for a directory below another letter, and that again, but not without end.
std::optional<std::string> mapPath (std::string_view path, bool is64, int depth = 0)
{
    // Letters that stand for each other in a circle end here: depths 0 to 8 are followed, the next
    // one is refused.
    constexpr int deepest = 8;
    if (depth > deepest)
        return failPath (error::pathNotFound);

    // The roots below are compared in capitals, so the path must have been through fullPath.
    auto [root, names] = splitPath (path);
    std::optional<std::string> host;
    if (root == "Z:")
        host = "/";
    else if (root == "C:")
    {
        host = systemTree ();
        // A 32-bit program finds its own system directory under this name, and the 64-bit one under one of its own.
        if (!is64 && names.size () >= 2 && isPlainName (names[0], "Windows"))
            names[1] = isPlainName (names[1], "System32")    ? "SysWOW64"
                       : isPlainName (names[1], "Sysnative") ? "System32"
                                                             : names[1];
    }
    else if (const auto entry = findDriveEntry (root))
        host = entry->isAssigned ? mapPath (entry->target, is64, depth + 1) : entry->target;
    else
        return failPath (hasDrive (root) ? error::pathNotFound : error::badNetworkPath);

    // Behind an assigned letter, the names follow what its target means: if S: stands for
    // "C:\dir", "S:\x" is the host's path of "C:\dir" with "/x" behind it. If the target had no
    // meaning, its error stands already.
    if (!host || !appendNames (*host, names))
        return std::nullopt;
    return host;
}

// Most paths lie in a directory of the two before: a call names two files at most. A script that asks for many files
// would need a twentieth more time to take each path apart. What they mean holds as long as the program runs, so only
// drives are known that nobody can assign anew, and no first names of a drive, since some of them are exchanged.
struct KnownDirectory
{
    std::string path, host; // with their last separators
    bool is64 = false;

    // An unused place has an empty path, with which every text starts, so it must be excluded. The
    // width has to agree since the same system directory leads elsewhere for a 32-bit program.
    bool holds (std::string_view file, bool isFile64) const noexcept
    {
        return is64 == isFile64 && !path.empty () && file.starts_with (path) &&
               file.find ('\\', path.size ()) == file.npos;
    }
};
thread_local std::array<KnownDirectory, 2> knownDirectories; // the latest first

std::optional<std::string> mapKnown (std::string_view path, bool is64)
{
    const auto known =
        std::ranges::find_if (knownDirectories, [&] (const auto& each) { return each.holds (path, is64); });
    if (known == knownDirectories.end ())
        return std::nullopt;
    std::string host;
    host.reserve (path.size () + known->host.size ());
    host += known->host;
    // A name that cannot be appended counts as unknown here. The caller then goes the full way,
    // which reports the error.
    return appendHostName (host, path.substr (known->path.size ())) ? std::optional (std::move (host)) : std::nullopt;
}

void noteDirectory (std::string_view path, bool is64, std::string_view host)
{
    // With two separators, "C:\Windows\" would be kept for "C:\Windows\System32", and a 32-bit
    // program would then get System32 without the exchange in mapPath. With three, as in
    // "C:\Windows\System32\x", the exchanged name is already part of the host's directory.
    constexpr std::ptrdiff_t fewest = 3;
    const bool isFixed = path.starts_with ("C:") || path.starts_with ("Z:");
    if (!isFixed || std::ranges::count (path, '\\') < fewest)
        return;
    std::swap (knownDirectories[0], knownDirectories[1]);
    knownDirectories[0] = {std::string (path.substr (0, path.rfind ('\\') + 1)),
                           std::string (host.substr (0, host.rfind ('/') + 1)), is64};
}

// lstat lets a link count even if its target is gone. hostPath reads the errno that is left here.
bool exists (const std::string& host)
{
    struct stat info;
    if (host.size () < longestHostPath)
        return lstat (host.c_str (), &info) == 0;
    const auto reached = PinnedDirectory::reach (host);
    return reached && lstat (reached->c_str (), &info) == 0;
}

// The name is both question and answer: searchName folds it before it writes the result. Where
// nothing matches, it stays as it was.
NameMatch searchSpelled (const std::string& directory, std::string& name)
{
    if (directory.size () < longestHostPath)
        return searchName (directory.empty () ? "/" : directory, name, name);
    const auto reached = PinnedDirectory::reach (directory + "/.");
    return reached ? searchName (*reached, name, name) : NameMatch::NoDirectory;
}

NameMatch search (const std::string& directory, std::string& name)
{
    const NameMatch match = searchSpelled (directory, name);
    if (match != NameMatch::None || !isLinkName (name) || !isShownOnDesktop (programPath (directory)))
        return match;
    // Where "Editor.lnk" is missing from a directory that the desktop shows, "Editor.desktop" may
    // stand for it, if it is a link of the program's own. The caller's name changes only once all
    // of this holds.
    std::string shown = name.substr (0, name.size () - 4) + ".desktop";
    const bool isThere = exists (directory + '/' + shown) || searchSpelled (directory, shown) == NameMatch::One;
    if (!isThere || !isOwnLink ({programPath (directory + '/' + shown)}))
        return match;
    name = std::move (shown);
    return NameMatch::One;
}

bool isBelow (std::string_view path, std::string_view directory)
{
    // The next character must be a separator, or "/home/ab" would lie below "/home/a". "/" ends
    // with its own, so it needs the exception.
    return path.starts_with (directory) &&
           (path.size () == directory.size () || path[directory.size ()] == '/' || directory == "/");
}

// The host path must begin with the directory, whose length is cut off unchecked: "/t/a/b" below
// "/t" with root "C:" gives "C:\a\b", and "/t" alone gives "C:\".
std::string namesBelow (std::string_view host, std::string_view root, std::string_view directory)
{
    std::string path (root);
    host.remove_prefix (directory.size ());
    while (!host.empty ())
    {
        const std::size_t length = std::min (host.find ('/'), host.size ());
        if (length > 0)
            (path += '\\') += fromHostName (host.substr (0, length));
        host.remove_prefix (std::min (length + 1, host.size ()));
    }
    return path.size () == root.size () ? path + '\\' : path;
}

std::string realPath (const std::string& host)
{
    const std::unique_ptr<char, decltype (&std::free)> real (realpath (host.c_str (), nullptr), &std::free);
    return real ? real.get () : host;
}
}

static std::optional<std::string> unlessTaken (std::string host)
{
    return isTakenByTwin (host) ? failPath (error::alreadyExists) : std::optional (std::move (host));
}

// As the names are spelled on the disk, as far as they are there.
static std::optional<std::string> spelledHostPath (const std::string& exact)
{
    // Nearly always only the last name is missing.
    std::size_t known = exact.rfind ('/');
    std::string host = exact.substr (0, known), name = exact.substr (known + 1);
    NameMatch match = isOwnName (exact) ? NameMatch::NoDirectory : search (host, name);
    if (match == NameMatch::Several)
        return failPath (error::cannotAccessFile);
    // A name that was not found is a success too: it is kept as asked for, so that a file can be
    // made there. onHost sees by the unchanged path that nothing else was found.
    if (match != NameMatch::NoDirectory)
        return unlessTaken ((host += '/') += name);

    // From the last directory that is there under its exact name.
    while (known > 0 && !exists (exact.substr (0, known)))
        known = exact.rfind ('/', known - 1);
    // For "/t/Docs/New/x", where the disk has only "/t/docs/new", the walk back stops at "/t".
    // Then "Docs" becomes "docs" and "New" becomes "new", each searched in the directory spelled
    // so far, and "x" stays as it is.
    host = exact.substr (0, known);
    for (std::size_t start = known + 1; start <= exact.size ();)
    {
        const std::size_t end = std::min (exact.find ('/', start), exact.size ());
        name = exact.substr (start, end - start);
        if (!exists (host + '/' + name))
        {
            const bool isOwn = isOwnName (exact.substr (0, end));
            match = isOwn ? NameMatch::None : search (host, name);
            if (match == NameMatch::Several)
                return failPath (error::cannotAccessFile);
            // Only the last name may be missing; a gap before it leaves no directory to hold the
            // file.
            if (match != NameMatch::One && end < exact.size ())
                return failPath (error::pathNotFound);
        }
        (host += '/') += name;
        start = end + 1;
    }
    return unlessTaken (std::move (host));
}

bool hasDrive (std::string_view path) noexcept
{
    return path.size () >= 2 && path[1] == ':' && isLetter (path[0]);
}

char upperLetter (char letter) noexcept
{
    // Clears the bit by which small ASCII letters differ, 0x63 to 0x43 for c. Other characters
    // would be spoiled, so callers check hasDrive first.
    return static_cast<char> (letter & ~0x20);
}

std::string fullPath (std::string_view path)
{
    constexpr std::string_view network = "UNC\\";
    const bool isLiteral = path.starts_with (literalPrefix);
    if (isLiteral)
        path.remove_prefix (literalPrefix.size ());

    std::string full (path);
    const bool isClean = hasDrive (path) && path.substr (2).starts_with ('\\') && path.size () > 3;
    if (isLiteral && isClean && !path.ends_with ('\\') &&
        path.find ("\\\\") == path.npos) // as nearly all callers give it
    {
        full[0] = upperLetter (full[0]);
        return full;
    }
    // "UNC\server\share" becomes "\\server\share". A drive without a separator, as in "D:x", goes
    // on from the current directory of that drive.
    if (isLiteral && isPlainName (path.substr (0, network.size ()), network))
        full.replace (0, network.size (), "\\\\");
    else if (hasDrive (path))
        full = path.substr (2).starts_with ('\\') ? full : currentDirectory (path[0]) + '\\' + full.substr (2);
    else if (!path.starts_with ("\\\\"))
    {
        // "\x" keeps only the root of the current directory, which may be a share, while "x" is
        // put behind all of it.
        const std::string current = currentDirectory ();
        full = path.starts_with ('\\') ? std::string (splitPath (current).root) + full : current + '\\' + full;
    }

    const Parts parts = splitPath (full);
    Names names;
    // A ".." at the root is dropped: "C:\..\x" is "C:\x". The names are views into full, which
    // must stay as it is until they are joined.
    for (const std::string_view name : parts.names)
        if (isLiteral || (name != "." && name != ".."))
            names.push_back (name);
        else if (name == ".." && !names.empty ())
            names.pop_back ();
    std::string result = joinPath (parts.root, names);
    if (hasDrive (result))
        result[0] = upperLetter (result[0]);
    return result;
}

std::optional<std::string> exactHostPath (const std::string& plain)
{
    auto reached = PinnedDirectory::reach (plain);
    // This is no failure yet: with a value in hand, onHost still makes its call and, when that
    // misses, goes on to otherHostPath.
    if (!reached && errno == ENOENT) // the directory may have another spelling
        return "";
    if (!reached)
        failHost ();
    return reached;
}

std::optional<std::string> plainHostPath (const Path& path)
{
    const std::string_view text = path.text;
    if (text.empty ())
        return failPath (error::pathNotFound);
    // Known paths are kept without the prefix, so it has to go before they are compared.
    auto host = mapKnown (text.substr (text.starts_with (literalPrefix) ? literalPrefix.size () : 0), path.is64);
    if (!host)
    {
        const std::string full = fullPath (text);
        if ((host = mapPath (full, path.is64)))
            noteDirectory (full, path.is64, *host);
    }
    if (host && holdsWindows && !serverAnswers (*host))
        return std::nullopt;
    return host && isTakenByTwin (*host) ? failPath (error::alreadyExists) : std::move (host);
}

// Unlike in exactHostPath, a missing directory is an error here, since its spelling has been
// settled.
static std::optional<std::string> reachedHostPath (const std::string& spelled)
{
    auto reached = PinnedDirectory::reach (spelled);
    if (!reached)
        failHost ();
    return reached;
}

std::optional<std::string> hostPath (const Path& path)
{
    const auto plain = plainHostPath (path);
    if (!plain)
        return std::nullopt;
    // If the names at hand show that no spelling is there, a search would be in vain, and the
    // plain path serves for making the file.
    if (isKnownToMiss (*plain) || exists (*plain))
        return reachedHostPath (*plain);
    // ENOTDIR counts as a miss too, because a directory in another letter case may exist beside
    // the file that stood in the way.
    if (errno == ENOENT || errno == ENOTDIR)
        return otherHostPath (*plain);
    failHost ();
    return std::nullopt;
}

std::optional<std::string> otherHostPath (const std::string& plain)
{
    const auto spelled = spelledHostPath (plain);
    return spelled ? reachedHostPath (*spelled) : std::nullopt;
}

std::filesystem::path absoluteHostPath (const std::filesystem::path& hostPath)
{
    std::error_code error;
    std::filesystem::path absolute = std::filesystem::absolute (hostPath, error);
    // By this way the path is absolute although the directory has no name any more. After other
    // errors, the empty path is returned.
    if (error == std::errc::no_such_file_or_directory)
        absolute = "/proc/self/cwd" / hostPath;
    return absolute;
}

std::string programPath (std::string_view hostPath)
{
    // Dots are taken out by the text alone, without following links.
    const std::string host = absoluteHostPath (hostPath).lexically_normal ().string ();
    const std::string& tree = systemTree ();
    return isBelow (host, tree) ? namesBelow (host, "C:", tree) : namesBelow (host, "Z:", "");
}

std::string withDrive (std::string_view path)
{
    std::string text (path);
    if (!text.starts_with ('/'))
        return text;
    // This must come before toHostText, which may bring back separators that belong to names.
    std::ranges::replace (text, '\\', '/'); // one that belongs to a name is still encoded here
    return programPath (toHostText (text));
}

// The longest real directory that holds the path wins: with C: at "/t" and D: at "/t/data",
// "/t/data/x" is "D:\x". Of equal ones the first is kept, so C: goes before the drives, and Z:
// remains if none fits.
std::string finalPathOf (const std::string& host)
{
    std::string name = "Z:", directory;
    const auto consider = [&] (const std::string& candidate, const std::string& real)
    {
        if (real.size () > directory.size () && isBelow (host, real))
            name = candidate, directory = real;
    };
    static const std::string realTree = realPath (systemTree ());
    consider ("C:", realTree);
    // The target of an assigned letter is a path of the program, not of the host, so it cannot be
    // compared here.
    for (const auto entries = driveEntries (); const DriveEntry& entry : *entries)
        if (!entry.isAssigned)
            consider (entry.name, realPath (entry.target));
    return namesBelow (host, name, directory);
}
}
