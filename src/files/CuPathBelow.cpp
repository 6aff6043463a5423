#include "files/CuPathBelow.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "files/CuFindFile.h"
#include "files/CuPath.h"
#include "platform/files/files.h"

namespace
{
// A plain file is where its directory is. It is not asked itself, since somebody may have it for himself.
bool canLeadElsewhere (std::string_view path)
{
    const auto info = platform::fileInfo (path);
    return info && (info->attributes & platform::attribute::directory || info->link != platform::LinkKind::None);
}

std::optional<std::string> finalPath (std::string_view path)
{
    const platform::File file (path, {.directories = true});
    return file ? file.finalPath () : std::nullopt;
}
}

bool CuPath::LiesBelow (std::string_view path, std::string_view directory)
{
    const auto fullPath = FullPath (path), fullDirectory = FullPath (CuJoinedDirectory (directory));
    if (!fullPath || !fullDirectory)
        return false;
    const std::string root = fullDirectory->text + (fullDirectory->text.ends_with ('\\') ? "" : "\\");
    std::string_view rest = fullPath->text;
    if (rest.size () <= root.size () || !CuStartsWith (rest, root))
        return false;

    // The deepest directory or link that is there already decides.
    const auto view = fullPath->View ();
    while (rest.size () >= root.size () && !canLeadElsewhere (rest))
        rest = rest.substr (0, rest.rfind ('\\'));
    if (rest.size () < root.size ())
        return true;
    const auto target = finalPath (rest), start = finalPath (root);
    return target && start && target->starts_with (start->ends_with ('\\') ? *start : *start + '\\');
}

bool CuPath::LeadsBack (std::string_view path)
{
    const CuMsgSuppress quiet;
    const auto link = FullPath (path);
    if (!link)
        return false;
    const auto view = link->View ();
    const std::string_view full = link->text;
    for (std::size_t end = full.rfind ('\\'); end != std::string_view::npos && end > 0;
         end = full.rfind ('\\', end - 1))
        if (platform::isSameFile (full, full.substr (0, full[end - 1] == ':' ? end + 1 : end)))
            return true;
    return false;
}
