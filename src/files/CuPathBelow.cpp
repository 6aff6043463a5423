#include "files/CuPathBelow.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "files/CuFindFile.h"
#include "files/CuPath.h"
#include "platform/files/files.h"

namespace
{
// A plain file is where its directory is. It is not asked itself, since somebody may have it for himself.
bool canLeadElsewhere (const platform::Path& path)
{
    const auto info = platform::fileInfo (path);
    return info && (info->attributes & platform::attribute::directory || info->link != platform::LinkKind::None);
}

std::string finalPath (const platform::Path& path)
{
    const platform::File file (path, {.directories = true});
    const auto found = file ? file.finalPath () : std::nullopt;
    return found ? found->text : std::string ();
}
}

bool CuPath::LiesBelow (std::string_view path, std::string_view directory)
{
    const auto full = FullPath (CuJoinedDirectory (directory));
    return full && LiesBelow (path, *full);
}

bool CuPath::LiesBelow (std::string_view path, const platform::Path& fullDirectory)
{
    auto rest = FullPath (path);
    if (!rest)
        return false;
    const platform::Path root = fullDirectory + (fullDirectory.text.ends_with ('\\') ? "" : "\\");
    const std::size_t shortest = root.text.size ();
    if (rest->text.size () <= shortest || !CuStartsWith (rest->text, root.text))
        return false;

    // The deepest directory or link that is there already decides.
    while (rest->text.size () >= shortest && !canLeadElsewhere (*rest))
        rest->text.resize (rest->text.rfind ('\\'));
    if (rest->text.size () < shortest)
        return true;
    const std::string target = finalPath (*rest), start = finalPath (root);
    return !start.empty () && target.starts_with (start.ends_with ('\\') ? start : start + '\\');
}

bool CuPath::LeadsBack (std::string_view path)
{
    const CuMsgSuppress quiet;
    const auto link = FullPath (path);
    if (!link)
        return false;
    const std::string& full = link->text;
    for (std::size_t end = full.rfind ('\\'); end != std::string::npos && end > 0; end = full.rfind ('\\', end - 1))
        if (platform::isSameFile (*link, link->upTo (full[end - 1] == ':' ? end + 1 : end)))
            return true;
    return false;
}
