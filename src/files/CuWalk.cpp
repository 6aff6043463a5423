#include "files/CuWalk.h"

#include "files/CuPathBelow.h"
#include "platform/signals.h"

namespace
{
// Twice what the host takes at once, from where on each call takes long. Somebody else can make levels without end.
constexpr std::size_t longestPath = 1 << 13;
}

CuWalk::CuWalk (const platform::Path& base) : base_ (base)
{
    if (const auto info = platform::fileInfo (base))
        entered_.insert (info->id);
}

bool CuWalk::Enters (const platform::FileInfo& directory, std::string_view path)
{
    const bool isLink = directory.link == platform::LinkKind::SymbolicLink;
    if (directory.isStream || (isLink && (CuPath::LiesBelow (path, base_) || CuPath::LeadsBack (path))))
        return false;
    return entered_.insert (directory.id).second;
}

std::optional<std::vector<platform::FileInfo>> CuWalk::Read (const platform::Path& directory, bool mayBeGone,
                                                             platform::Detail detail)
{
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
    const platform::ErrorCode error = entries ? platform::error::none : platform::lastError ();
    if (mayBeGone && (error == platform::error::fileNotFound || error == platform::error::pathNotFound))
        return std::vector<platform::FileInfo> ();
    return entries;
}
