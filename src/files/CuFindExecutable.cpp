#include "files/CuFindExecutable.h"

#include "base/CuFail.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "files/CuPath.h"
#include "platform/files/folders.h"
#include "platform/files/presence.h"
#include "platform/files/privacy.h"
#include "platform/programs/environment.h"
#include "platform/programs/process.h"
#include "text/CuSplitPath.h"

#include <algorithm>
#include <vector>

namespace
{
using CuStuff::CmdLineParts;

bool isFile (std::string_view path, bool is64 = false)
{
    return platform::presenceOf ({CuPath::FromHostForm (path), is64}) == platform::Presence::File;
}

constexpr std::string_view here = ".";

class ExecutableSearch
{
public:
    ExecutableSearch (const CuStuff::PathParts& name, std::string_view directory, bool is64)
        : name_ (name.name), directory_ (directory.empty () ? here : directory), is64_ (is64)
    {
        if (!name.extension.empty ())
            extensions_ = {'.' + name.extension};
        else if (const auto list = platform::environment ("PATHEXT"); list && !list->empty ())
            extensions_ = CuSplit (*list, ';');
        else
            extensions_ = {".COM", ".EXE", ".BAT", ".CMD"};
    }

    // False where the step itself has failed.
    bool run (unsigned places)
    {
        if (places & 1)
        {
            const auto program = platform::ownProgram ();
            if (!program)
                return CuFail (10615,
                               {"Der Pfadname des aktuellen Programms kann nicht ermittelt werden: [*]",
                                "Could not determine the program's path name: [*]"},
                               CuSysError ("GetModuleFileName"));
            lookInto (CuStuff::SplitDirFile (*program).directory);
        }
        else if (places & 0x10)
            lookInto (directory_);
        else if (places & 0x100)
        {
            lookInto (platform::systemDirectory ());
            lookInto (platform::windowsDirectory ());
            for (const std::string& directory : CuSplit (platform::environment ("PATH").value_or (""), ';'))
                lookInto (directory);
        }
        return true;
    }

    const std::string& result () const noexcept { return result_; }

private:
    void lookInto (std::string_view directory)
    {
        if (directory.empty ())
            return;
        for (const std::string& extension : extensions_)
        {
            if (!result_.empty ())
                return;
            // Only the mark of the host tells a program without an extension from any other file.
            const platform::Path path {CuFormat ("[*][*][*]", directory, CuPathPiece {name_}, extension), is64_};
            if ((extension.empty () ? platform::isProgramFile (path) : isFile (path.text, is64_)) &&
                (directory != here || platform::isOwnProgram (path)))
                result_ = path.text;
        }
    }

    std::string name_, directory_, result_;
    const bool is64_;
    std::vector<std::string> extensions_;
};

CmdLineParts partsAt (std::string_view line, std::size_t end)
{
    return {CuPath::FromHostForm (line.substr (0, end)), std::string (CuSkipWhite (line.substr (end))), true};
}

bool isWordEnd (std::string_view line, std::size_t position)
{
    return position >= line.size () || CuSkipWhite (line.substr (position)).size () < line.size () - position;
}

// Doubled backslashes are a habit of scripts. Only the pair that begins a network path is meant as one.
std::string withSingleBackslashes (std::string_view line)
{
    const std::size_t quote = line.starts_with ('"') ? 1 : 0;
    const std::size_t start = std::min (line.find_first_not_of ('\\', quote), line.size ());
    std::string result (line.substr (0, std::min (start, quote + 2)));
    for (std::size_t i = start; i < line.size (); ++i)
    {
        result += line[i];
        if (line[i] == '\\' && i + 1 < line.size () && line[i + 1] == '\\')
            ++i;
    }
    return result;
}
}

std::optional<std::string> CuStuff::FindExecutable (std::string_view name, unsigned flags, std::string_view directory)
{
    if ((flags & ~(FindQuietly | Find64)) == 0)
        flags |= FindDefault;
    const bool is64 = flags & Find64;
    const PathParts parts = SplitPath (name);
    std::string found;
    if (!parts.drive.empty () || !parts.directory.empty ())
    {
        const bool isRelative = parts.drive.empty () && !name.starts_with ('\\');
        const std::string below = CuFormat ("[*][*]", directory, CuPathPiece {name});
        if ((!isRelative || directory.empty ()) && isFile (name, is64))
            found = name;
        else if (parts.drive.empty () && !directory.empty () && isFile (below, is64))
            found = below;
    }
    else if (!name.empty ())
    {
        ExecutableSearch search (parts, directory, is64);
        for (int step = 0; step < 3 && search.result ().empty (); ++step)
            if (!search.run (flags >> step & 0x111))
                return std::nullopt;
        found = search.result ();
    }
    if (!found.empty () || (flags & FindQuietly))
        return found;
    CuFail (10615,
            {"Das ausführbare Programm \"[*]\" wurde nicht gefunden.", "Couldn't find executable file \"[*]\"."},
            name);
    return std::nullopt;
}

CuStuff::CmdLineParts CuStuff::SplitCmdLine (std::string_view commandLine)
{
    const std::string whole = withSingleBackslashes (CuTrim (commandLine));
    std::string_view line = whole;
    CmdLineParts notFound;

    if (line.starts_with ('"'))
    {
        const auto end = line.find ('"', 1);
        if (end != line.npos)
        {
            notFound = {CuPath::FromHostForm (line.substr (1, end - 1)),
                        std::string (CuSkipWhite (line.substr (end + 1)))};
            if (isFile (notFound.program))
                return {notFound.program, notFound.parameters, true};
        }
        else
            line.remove_prefix (1);
    }
    for (const std::string_view installer : {"MsiExec.exe", "MsiExec"})
        if (CuStartsWith (line, installer) && isWordEnd (line, installer.size ()))
            return {"MsiExec.exe", partsAt (line, installer.size ()).parameters, true};
    if (isFile (line))
        return partsAt (line, line.size ());

    if (const auto dot = CuStrIStr (line, ".exe"); dot != line.npos && isWordEnd (line, dot + 4))
    {
        CmdLineParts parts = partsAt (line, dot + 4);
        if (isFile (parts.program))
            return parts;
        const std::string expanded = platform::expandEnvironment (parts.program);
        if (isFile (expanded))
            return {expanded, parts.parameters, true};
        notFound = {parts.program, parts.parameters};
    }

    // The shortest beginning that is a file, and ends where a word does: "C:\T\set" is not meant by "C:\T\setup /q".
    constexpr std::size_t longestPath = 8192;
    const std::size_t pathEnd = std::min ({line.find_first_of ("*?\"<>|"), line.size (), longestPath});
    for (std::size_t end = 1; end <= pathEnd; ++end)
        if (isWordEnd (line, end) && isFile (line.substr (0, end)))
            return partsAt (line, end);
    return notFound;
}
