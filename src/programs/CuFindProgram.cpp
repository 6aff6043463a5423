#include "programs/CuFindProgram.h"

#include "base/CuStr.h"
#include "programs/CuProcess.h"
#include "report/CuScreenPart.h"

#include <utility>

bool CuStuff::IsWantedUser (const platform::Account& account, const platform::Account& wanted)
{
    if (!wanted.sid.empty ())
        return CuStrIEqual (account.sid, wanted.sid);
    return (wanted.domain.empty () || CuStrIEqual (account.domain, wanted.domain)) &&
           (wanted.name.empty () || CuStrIEqual (account.name, wanted.name));
}

std::optional<platform::DesktopWindow> CuStuff::FindProgramWindow (const ProgramSearch& search)
{
    const CuScreenPart* const screen = CuScreenPart::Get ();
    if (!screen)
        return std::nullopt;
    const bool isByClass = search.kind & (ProgramSearch::WindowClass | ProgramSearch::WindowClassAndTitle);
    const bool isByTitle = !(search.kind & ProgramSearch::WindowClass);
    const std::string& title = isByClass ? search.title : search.name;
    for (platform::DesktopWindow& window : screen->desktop ().windows ())
        if ((!isByClass || CuStrIEqual (window.className, search.name)) &&
            (!isByTitle || CuStrIEqual (window.text, title)))
            return std::move (window);
    return std::nullopt;
}

bool CuStuff::FindProgramProcess (const ProgramSearch& search, std::optional<platform::ProcessInfo>& found)
{
    return EnumProcesses (
        [&] (const platform::ProcessInfo& process)
        {
            // One whose file has the name goes before those that were only started as that.
            const bool isByFile = CuStrICmp (process.file, search.name) == 0;
            const bool isFirstSoStarted =
                !isByFile && !found &&
                (CuStrICmp (process.startedAs, search.name) == 0 || platform::runsScript (process.id, search.name));
            if ((!isByFile && !isFirstSoStarted) || !IsWantedUser (process.owner, search.user))
                return true;
            found = process;
            return !isByFile;
        });
}

std::optional<bool> CuStuff::FindProgram (const ProgramSearch& search)
{
    if (!(search.kind & ProgramSearch::Process))
        return FindProgramWindow (search).has_value ();
    std::optional<platform::ProcessInfo> found;
    return FindProgramProcess (search, found) ? std::optional (found.has_value ()) : std::nullopt;
}
