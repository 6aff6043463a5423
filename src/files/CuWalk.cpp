/*
 * Keeps a walk through directories from going round in circles, and lists single directories for
 * it. A walk starts with the directory it begins in, lists with Read and asks Enters before it
 * goes further down. The ids of entered directories are kept for the whole walk, while Read keeps
 * nothing and can serve without one.
 */
#include "files/CuWalk.h"

#include "files/CuDesktopEntry.h"
#include "files/CuFileMask.h"
#include "files/CuFindFile.h"
#include "files/CuPathBelow.h"
#include "platform/files/folders.h"
#include "platform/signals.h"

namespace
{
// Twice what the host takes at once, from where on each call takes long. Somebody else can make levels without end.
constexpr std::size_t longestPath = 1 << 13;

// Gives "Editor.desktop" the name "Editor.lnk", where this fits the mask and both paths lead to
// the same file.
void nameLinks (std::vector<platform::FileInfo>& entries, const platform::Path& directory, std::string_view mask)
{
    constexpr std::string_view extension = ".desktop";
    bool isShown = false;
    for (platform::FileInfo& entry : entries)
    {
        if (!entry.name.ends_with (extension))
            continue;
        std::string name = entry.name.substr (0, entry.name.size () - extension.size ()) + ".lnk";
        if (!CuMatchFileMask (mask, name))
            continue;
        const platform::Path link {CuJoinPath (directory.text, name)},
            stored {CuJoinPath (directory.text, entry.name)};
        isShown = isShown || CuStuff::PlaceOfLink (link.text) != link.text;
        // The first entry that fits answers for the whole directory: if its link has no other
        // place, none of the rest is looked at.
        if (!isShown)
            return;
        if (platform::isOwnLink (stored) && platform::isSameFile (link, stored))
            entry.name = std::move (name);
    }
}
}

CuWalk::CuWalk (const platform::Path& base) : base_ (base)
{
    // The base counts as entered, so a way back to it isn't taken a second time.
    if (const auto info = platform::fileInfo (base))
        entered_.insert (info->id);
}

bool CuWalk::Enters (const platform::FileInfo& directory, std::string_view path)
{
    const bool isLink = directory.link == platform::LinkKind::SymbolicLink;
    // Refused before the id is noted. Otherwise a link met first could bar the real directory when
    // the walk comes to it.
    if (directory.isStream || (isLink && (CuPath::LiesBelow (path, base_) || CuPath::LeadsBack (path))))
        return false;
    return entered_.insert (directory.id).second;
}

std::optional<std::vector<platform::FileInfo>> CuWalk::Read (const platform::Path& directory, bool mayBeGone,
                                                             platform::Detail detail, std::string_view linkMask)
{
    // Looked at before each listing, so a long walk ends at the next directory.
    if (platform::stopRequest ().isSet ())
    {
        platform::fail (platform::error::cancelled);
        return std::nullopt;
    }
    if (directory.text.size () > longestPath)
    {
        platform::fail (platform::error::nameTooLong);
        return std::nullopt;
    }
    auto entries = platform::listDirectory (directory, detail);
    // Only a missing directory is taken for an empty one; other errors still give nothing.
    if (!entries && mayBeGone && platform::isMissing (platform::lastError ()))
        return std::vector<platform::FileInfo> ();
    if (entries && !linkMask.empty ())
        nameLinks (*entries, directory, linkMask);
    return entries;
}
