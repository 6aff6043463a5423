#include "files/CuPath.h"

#include "files/CuFileMask.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "platform/files/files.h"
#include "platform/files/presence.h"
#include "platform/names.h"
#include "text/CuSplitPath.h"
#include "text/CuUrlEscapes.h"

#include <algorithm>
#include <vector>

std::atomic<int> CuPath::RedirectionOffDepth = 0;

namespace
{
constexpr std::string_view longPrefix = "\\\\?\\", longNetworkPrefix = "\\\\?\\UNC\\";
constexpr CuText noLongForm = {"Der Langname des Pfadnamens \"[*]\" kann nicht bestimmt werden: [*]",
                               "Couldn't get the long form of path \"[*]\": [*]"};

std::size_t rootLength (std::string_view path)
{
    return CuStuff::DriveLength (path);
}

std::vector<std::string_view> splitNames (std::string_view path)
{
    std::vector<std::string_view> names;
    for (std::size_t start = 0; start < path.size ();)
    {
        const std::size_t end = std::min (path.find ('\\', start), path.size ());
        if (end > start)
            names.push_back (path.substr (start, end - start));
        start = end + 1;
    }
    return names;
}

std::string join (std::string path, std::string_view piece)
{
    if (!path.ends_with ('\\'))
        path += '\\';
    return path.append (piece.substr (piece.starts_with ('\\') ? 1 : 0));
}

// A slash beside another separator adds nothing, as on this host.
std::string withBackslashes (std::string_view path)
{
    std::string text;
    for (std::size_t i = 0; i < path.size (); ++i)
    {
        const bool isSlash = path[i] == '/';
        const bool isDoubled = text.ends_with ('\\') && (isSlash || (path[i] == '\\' && path[i - 1] == '/'));
        if (!isDoubled)
            text += isSlash ? '\\' : path[i];
    }
    return text;
}

// Against the current directory, that of the path's drive.
std::string complete (std::string_view path)
{
    const std::size_t root = rootLength (path);
    if (path.starts_with ("\\\\") || (root > 0 && path.substr (root).starts_with ('\\')))
        return std::string (path);
    if (root > 0)
        return join (platform::currentDirectory (path[0]), path.substr (root));
    const std::string current = platform::currentDirectory ();
    return path.starts_with ('\\') ? current.substr (0, rootLength (current)) + std::string (path)
                                   : join (current, path);
}

// Takes "." and ".." out. False for a ".." that leads above the root.
bool removeDots (std::string& path)
{
    const std::size_t root = rootLength (path);
    const std::string_view names = std::string_view (path).substr (root);
    if (names.find ("\\.") == names.npos && names.find ("\\\\") == names.npos && names.size () > 1 &&
        !names.ends_with ('\\'))
        return true; // like most
    std::vector<std::string_view> kept;
    for (const std::string_view name : splitNames (names))
    {
        if (name == "..")
        {
            if (kept.empty ())
                return CuFail (0, {"Der Pfadname enthält ungültige \\..\\-Sequenzen.",
                                   "The pathname contains invalid \\..\\ sequences."});
            kept.pop_back ();
        }
        else if (name != ".")
            kept.push_back (name);
    }
    std::string clean = path.substr (0, root);
    for (const std::string_view name : kept)
        (clean += '\\') += name;
    path = kept.empty () && root == 2 ? clean + '\\' : clean; // a share is named without it
    return true;
}

bool makeFull (std::string& path)
{
    std::string reason;
    if (!CuCheckPathName (path, reason, CuPathKind::Any, true))
        return CuFail (0, "[*]", reason);
    if (path.starts_with (longPrefix))
        return true;
    path = complete (path);
    if (!removeDots (path))
        return false;
    path = path.starts_with ("\\\\") ? std::string (longNetworkPrefix) + path.substr (2)
                                     : std::string (longPrefix) + path;
    return true;
}

// Whether a path is full and clean as it stands, like nearly all.
bool isClean (std::string_view path)
{
    constexpr std::size_t root = 3;
    const char letter = path.size () < root ? '\0' : CuToLower (path[0]);
    if (letter < 'a' || letter > 'z' || path[1] != ':' || path[2] != '\\')
        return false;
    for (std::size_t start = root, end = 0; end != path.npos; start = end + 1)
        if (end = path.find ('\\', start); !platform::isUsualName (path.substr (start, end - start)))
            return false;
    return true;
}

std::string withoutPrefix (std::string_view path)
{
    if (path.starts_with (longNetworkPrefix))
        return "\\\\" + std::string (path.substr (longNetworkPrefix.size ()));
    return std::string (path.substr (path.starts_with (longPrefix) ? longPrefix.size () : 0));
}

std::string withoutEnd (std::string path)
{
    if (path.ends_with ('\\'))
        path.pop_back ();
    return path;
}

std::size_t commonLength (std::string_view a, std::string_view b)
{
    const auto same = [] (char x, char y) { return CuToLower (x) == CuToLower (y); };
    return static_cast<std::size_t> (std::mismatch (a.begin (), a.end (), b.begin (), b.end (), same).first -
                                     a.begin ());
}

std::string upwards (std::string_view path)
{
    std::string steps;
    for (auto left = std::count (path.begin (), path.end (), '\\'); left > 0; --left)
        steps += "..\\";
    return steps;
}
}

bool CuPathExists (std::string_view path)
{
    const CuMsgSuppress quiet;
    const auto full = CuHasWildcards (path) ? std::nullopt : CuPath::FullPath (path);
    if (!full)
        return false;
    return platform::presenceOf (*full) != platform::Presence::None;
}

bool CuPath::Take64Marker (std::string& path)
{
    constexpr std::size_t shortest = 3;
    if (path.size () <= shortest || !Has64Marker (path))
        return false;
    const std::string asName = '\\' + std::string (Marker64);
    if (path.ends_with (asName) && path != asName && !path.ends_with (':' + asName)) // a root keeps its backslash
        path.resize (path.size () - asName.size ());
    for (std::size_t at = 0; (at = path.find (asName + '\\', at)) != std::string::npos;)
        path.erase (at, asName.size ());
    for (std::size_t at = 0; (at = path.find (Marker64, at)) != std::string::npos;)
        path.erase (at, Marker64.size ());
    return true;
}

bool CuPath::Has64Marker (std::string_view path) noexcept
{
    return path.find (Marker64) != std::string_view::npos;
}

void CuMove64Marker (std::string& to, std::string& from)
{
    if (CuPath::Take64Marker (from))
        to += CuPath::Marker64;
}

std::optional<platform::Path> CuPath::FullPath (std::string_view path, int errorId)
{
    platform::Path full;
    if (path.empty ())
        return full;
    if (isClean (path))
    {
        full.text.reserve (longPrefix.size () + path.size ());
        full.text.append (longPrefix).append (path);
        full.is64 = RedirectionOffDepth > 0;
        return full;
    }
    full.text = path;
    full.is64 = Take64Marker (full.text) || RedirectionOffDepth > 0;
    if (makeFull (full.text))
        return full;
    CuFail (errorId,
            {"Die lange Form des Pfadnamens \"[*]\" kann nicht ermittelt werden.",
             "Could not determine the long version of pathname \"[*]\"."},
            path);
    return std::nullopt;
}

std::optional<std::string> CuPath::FullPathWide (std::string_view path)
{
    constexpr int errorId = 12005;
    const auto full = FullPath (path, errorId);
    if (!full)
        return std::nullopt;
    std::string plain = withoutPrefix (full->text);
    return Has64Marker (path) ? plain.append (Marker64) : plain;
}

std::optional<std::string> CuPath::LongPath (std::string_view path)
{
    if (CuHasWildcards (path))
    {
        CuFail (12003, noLongForm, path, CuText ("Der Pfadname ist ungültig.", "Invalid path name."));
        return std::nullopt;
    }
    std::string plain (path);
    const bool hasMarker = Take64Marker (plain);
    std::string_view rest = std::string_view (plain).substr (rootLength (plain));
    std::string result = plain.substr (0, plain.size () - rest.size () + (rest.starts_with ('\\') ? 1 : 0));
    std::string tried = result;
    std::string_view separator;
    for (const std::string_view name : splitNames (rest))
    {
        tried.append (separator).append (name);
        const auto full = FullPath (hasMarker ? tried + std::string (Marker64) : tried, 12002);
        if (!full)
            return std::nullopt;
        const auto found = platform::fileInfo (*full);
        if (!found)
        {
            CuFail (12002, noLongForm, path, CuSysError ("FindFirstFileW"));
            return std::nullopt;
        }
        result.append (separator).append (name == "." || name == ".." ? name : found->name);
        separator = "\\";
    }
    return hasMarker ? result.append (Marker64) : result;
}

std::optional<std::string> CuPath::ShortPath (std::string_view path)
{
    const auto full = FullPath (path, 12001);
    if (!full)
        return std::nullopt;
    if (platform::fileAttributes (*full))
        return std::string (path);
    CuFail (12001,
            {"Der Kurzname des Pfadnamens \"[*]\" kann nicht bestimmt werden: [*]",
             "Couldn't get the short form of path \"[*]\": [*]"},
            path, CuSysError ("GetShortPathName"));
    return std::nullopt;
}

std::optional<std::string> CuPath::RelativePath (std::string_view from, std::string_view to, bool failOnOtherDrive)
{
    auto start = FullPathWide (from), end = start ? FullPathWide (to) : std::nullopt;
    if (!end)
        return std::nullopt;
    *start = withoutEnd (*start);
    *end = withoutEnd (*end);
    if (CuStrIEqual (*start, *end))
        return ".";
    if (!CuStrIEqual (start->substr (0, rootLength (*start)), end->substr (0, rootLength (*end))))
    {
        if (!failOnOtherDrive)
            return end;
        CuFail (12009,
                {"Der relative Pfad von \"[*]\" nach \"[*]\" kann nicht ermittelt werden, da die beiden Pfade auf "
                 "unterschiedliche Laufwerke verweisen.",
                 "Could not build the relative path from \"[*]\" to \"[*]\" since the two pathes reference different "
                 "drives."},
                from, to);
        return std::nullopt;
    }
    if (CuStartsWith (*end, *start + '\\'))
        return "." + end->substr (start->size ());
    if (CuStartsWith (*start, *end + '\\'))
        return withoutEnd (upwards (std::string_view (*start).substr (end->size ())));
    const std::size_t parting = end->rfind ('\\', commonLength (*start, *end) - 1);
    return upwards (std::string_view (*start).substr (parting)) + end->substr (parting + 1);
}

std::optional<std::string> CuPath::FromFileLink (std::string_view link)
{
    constexpr std::string_view start = "file:///";
    if (!CuStartsWith (link, start))
        return std::nullopt;
    link.remove_prefix (start.size ());
    const bool hasDrive = link.size () > 2 && link[1] == ':' && (link[2] == '/' || link[2] == '\\');
    if (!hasDrive && !link.starts_with ("//"))
        return std::nullopt; // an address of the host's own
    std::string path (link);
    std::ranges::replace (path, '/', '\\');
    return CuWithoutUrlEscapes (path);
}

std::string CuPath::FromHostForm (std::string_view path)
{
    if (path.starts_with ('/'))
        return platform::withDrive (path);
    const bool isAddress = path.find ("://") != path.npos || CuStartsWith (path, "mailto:");
    return isAddress ? std::string (path) : withBackslashes (path);
}

std::string CuPath::MakeAbsolute (std::string_view path, std::string_view base, bool baseIsDirectory)
{
    if (path.empty () || base.empty () || rootLength (path) > 0)
        return std::string (path);
    if (path.starts_with ('\\'))
        return std::string (base.substr (0, rootLength (base))).append (path);
    const std::string directory = baseIsDirectory ? std::string (base) : CuStuff::SplitDirFile (base).directory;
    return directory.empty () ? std::string (path) : join (directory, path);
}
