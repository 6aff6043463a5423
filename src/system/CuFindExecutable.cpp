#include "system/CuFindExecutable.h"

#include "base/CuMsgSink.h"
#include "platform/environment.h"
#include "platform/files.h"
#include "platform/process.h"
#include "system/CuSplitPath.h"

#include <algorithm>
#include <vector>

namespace
{
bool isFile (std::string_view path)
{
    const auto attributes = platform::fileAttributes (path);
    return attributes && !(*attributes & platform::attribute::directory);
}

std::vector<std::string> listOf (std::string_view text)
{
    std::vector<std::string> items;
    for (std::size_t start = 0; start <= text.size ();)
    {
        const std::size_t end = std::min (text.find (';', start), text.size ());
        items.emplace_back (text.substr (start, end - start));
        start = end + 1;
    }
    return items;
}

class ExecutableSearch
{
public:
    ExecutableSearch (const CuStuff::PathParts& name, std::string_view directory)
        : name_ (name.name), directory_ (directory.empty () ? "." : directory)
    {
        if (!name.extension.empty ())
            extensions_ = {'.' + name.extension};
        else if (const auto list = platform::environment ("PATHEXT"); list && !list->empty ())
            extensions_ = listOf (*list);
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
            for (const std::string& directory : listOf (platform::environment ("PATH").value_or ("")))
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
            const std::string path = CuFormat ("[*][*][*]", directory, CuPathPiece {name_}, extension);
            if (extension.empty () ? platform::isProgramFile (path) : isFile (path))
                result_ = path;
        }
    }

    std::string name_, directory_, result_;
    std::vector<std::string> extensions_;
};
}

std::optional<std::string> CuStuff::FindExecutable (std::string_view name, unsigned flags, std::string_view directory)
{
    if ((flags & ~FindQuietly) == 0)
        flags |= FindDefault;
    const PathParts parts = SplitPath (name);
    std::string found;
    if (!parts.drive.empty () || !parts.directory.empty ())
    {
        const std::string below = CuFormat ("[*][*]", directory, CuPathPiece {name});
        if (isFile (name))
            found = name;
        else if (parts.drive.empty () && !directory.empty () && isFile (below))
            found = below;
    }
    else if (!name.empty ())
    {
        ExecutableSearch search (parts, directory);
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
