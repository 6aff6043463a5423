#include "programs/CuOpenFile.h"

#include "base/CuChars.h"
#include "files/CuDesktopEntry.h"
#include "files/CuFindExecutable.h"
#include "files/CuPath.h"
#include "platform/desktop/screenPart.h"
#include "platform/files/files.h"
#include "platform/files/privacy.h"
#include "programs/CuProcess.h"
#include "system/CwImp.h"

#include <algorithm>
#include <optional>
#include <string>

namespace
{
constexpr platform::ErrorCode noApplication = 1155;
constexpr std::uint32_t longestRefusal = 2000; // ms; a program that runs on has taken the document

platform::ProcessStart startOf (std::string_view program)
{
    platform::ProcessStart what;
    what.program = program;
    what.login = CwImp::LoginForPrograms ();
    what.inheritStreams = false;
    return what;
}

// As in "smb://server/share" or "tel:+49123". A single letter in front of a colon is a drive.
bool isAddress (std::string_view target)
{
    const auto end =
        std::ranges::find_if_not (target, [] (char c) { return CuIsWordChar (c) || c == '+' || c == '-'; });
    return end != target.end () && *end == ':' && end - target.begin () > 1;
}

// What a name means: a file or folder, else a program that the system finds. Empty where there is none. A program, or a
// link to one, that others may have put into the current directory is not meant by its mere name.
std::string pathOf (std::string_view target)
{
    const platform::Path file {std::string (target)};
    const bool isMereName = target.find ('\\') == target.npos;
    const bool isForeign = isMereName && (platform::isProgramFile (file) || CuStuff::ReadLink (target)) &&
                           !platform::isOwnProgram (file);
    const std::string path =
        platform::fileAttributes (file) && !isForeign
            ? file.text
            : CuStuff::FindExecutable (target, CuStuff::FindDefault | CuStuff::FindQuietly).value_or ("");
    return path.empty () ? path : CuPath::FullPathWide (path).value_or ("");
}

// The desktops have agreed on the first one; the second comes with the libraries of most.
bool openOnDesktop (const std::string& target)
{
    constexpr unsigned inSystem = 0x100;
    if (platform::isDisplayNamed ())
        for (const std::string_view name : {"xdg-open", "gio"})
        {
            const auto opener = CuStuff::FindExecutable (name, inSystem | CuStuff::FindQuietly);
            if (!opener || opener->empty ())
                continue;
            platform::ProcessStart what = startOf (*opener);
            if (name == "gio")
                what.arguments.push_back ("open");
            what.arguments.push_back (target);
            auto process = platform::Process::start (what);
            if (process && CuStuff::WaitForProcess (*process, longestRefusal).value_or (0) == 0)
                return true;
        }
    return platform::fail (noApplication);
}
}

bool CuStuff::OpenFile (std::string_view target)
{
    if (const auto file = CuPath::FromFileLink (target))
        return OpenFile (*file);
    if (isAddress (target))
        return openOnDesktop (std::string (target));
    const std::string path = target.empty () ? std::string () : pathOf (target);
    if (path.empty ())
        return platform::fail (platform::error::fileNotFound);
    const auto link = ReadLink (path);
    if (link && !platform::isProgramFile ({link->target}))
        return openOnDesktop (link->target);
    // On some volumes every file has the mark of a program.
    if (platform::isProgramFile ({path}) || link)
    {
        platform::ProcessStart what = startOf (link ? link->target : path);
        if (link)
        {
            what.arguments = platform::splitArguments (link->arguments);
            what.directory = link->workDirectory;
        }
        if (platform::Process::start (what))
            return true;
        if (platform::lastError () != platform::error::badProgram)
            return false;
    }
    return openOnDesktop (path);
}
