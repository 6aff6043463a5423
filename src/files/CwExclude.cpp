/*
 * Compares directories and names with rules for what to leave out. Matches asks about one name in
 * a directory, DirExcluded whether a directory needs no visit at all; both use fits, which chooses
 * the comparison by the flags of the rule. Paths are compared as text, without regard to case, and
 * a hit has to cover whole names. CheckNoRelativeSubpath keeps "." and ".." out of a search path,
 * since they would make the same directory look different.
 */
#include "files/CwExclude.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "files/CuFileMask.h"
#include "text/CuSplitPath.h"

#include <algorithm>

namespace
{
bool beginsName (std::string_view path, std::size_t at)
{
    return at == 0 || path[at - 1] == '\\' || path[at - 1] == ':';
}

bool endsName (std::string_view path, std::size_t at)
{
    return at == path.size () || path[at] == '\\';
}

// "obj" fits "C:\src\obj" but not "C:\src\myobj", where the hit begins within a name. With
// Subtree, "C:\obj\x64" fits too. The callers never come here with an empty path.
bool fitsRelative (std::string_view directory, const CwExcludeRule& rule)
{
    const std::string_view path = rule.path;
    // A longer path can't fit, and the subtraction below would wrap.
    if (path.size () > directory.size ())
        return false;
    const std::size_t last = directory.size () - path.size ();
    if (!(rule.flags & CwExcludeRule::Subtree))
        return beginsName (directory, last) && CuStrIEqual (directory.substr (last), path);
    // A hit inside a name doesn't end the search: in "C:\objects\obj" the one at 3 is followed by
    // an "e", and the one at 11 counts.
    for (std::size_t at = 0; (at = CuStrIStr (directory, path, at)) != std::string_view::npos; ++at)
        if (beginsName (directory, at) && endsName (directory, at + path.size ()))
            return true;
    return false;
}

bool fits (std::string_view directory, const CwExcludeRule& rule)
{
    if (rule.flags & CwExcludeRule::Relative)
        return fitsRelative (directory, rule);
    // Lives as long as the function, because "directory" may become a view of it.
    std::string onAnyDrive;
    if (rule.flags & CwExcludeRule::WithoutDrive)
    {
        const CuStuff::PathParts parts = CuStuff::SplitPathFile (directory);
        onAnyDrive = parts.directory + parts.name;
        if (!onAnyDrive.starts_with ('\\'))
            onAnyDrive.insert (0, 1, '\\');
        directory = onAnyDrive;
    }
    // "C:\Temp2" starts with "C:\Temp" but isn't below it, so a name has to end there.
    // CuStartsWith comes first; without it the place could lie behind the end.
    return rule.flags & CwExcludeRule::Subtree
               ? CuStartsWith (directory, rule.path) && endsName (directory, rule.path.size ())
               : CuStrIEqual (directory, rule.path);
}
}

// One rule that fits is enough, and no rules exclude nothing.
bool CwExclude::Matches (std::string_view directory, std::string_view name, std::span<const CwExcludeRule> rules)
{
    return std::any_of (rules.begin (), rules.end (),
                        [&] (const CwExcludeRule& rule) {
                            return CuMatchFileMask (rule.mask, name) &&
                                   (rule.path.empty () || fits (directory, rule));
                        });
}

// Counts only rules that hit everything below. With a mask like "*.tmp", other files there are
// still wanted and the directory has to be searched.
bool CwExclude::DirExcluded (std::string_view directory, std::span<const CwExcludeRule> rules)
{
    return std::any_of (rules.begin (), rules.end (),
                        [&] (const CwExcludeRule& rule) {
                            return rule.flags & CwExcludeRule::Subtree && rule.mask == "*" && !rule.path.empty () &&
                                   fits (directory, rule);
                        });
}

bool CwExclude::CheckNoRelativeSubpath (std::string_view path)
{
    bool isClean = true;
    // In "C:\a\..\b" the second pass doesn't report the same place again: the dot at 5 is followed
    // by a dot, and the one at 6 begins no name.
    for (const std::string_view part : {"..", "."})
        for (std::size_t at = 0; (at = path.find (part, at)) != std::string_view::npos; at += part.size ())
            if (beginsName (path, at) && endsName (path, at + part.size ()))
                isClean = CuFail (16603,
                                  {"Der Pfad \"[*]\" enthält den relativen Teilpfad \"[*]\".",
                                   "Path \"[*]\" contains the relative subpath \"[*]\"."},
                                  path, part);
    return isClean;
}
