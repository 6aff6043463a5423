#include "programs/CuFindProgram.h"

#include "base/CuStr.h"
#include "programs/CuProcess.h"
#include "report/CuScreenPart.h"

#include <algorithm>

namespace
{
// Without a display there are no windows to find.
bool hasWindow (const CuStuff::ProgramSearch& search)
{
    const CuScreenPart* const screen = CuScreenPart::Get ();
    if (!screen)
        return false;
    using CuStuff::ProgramSearch;
    const bool isByClass = search.kind & (ProgramSearch::WindowClass | ProgramSearch::WindowClassAndTitle);
    const bool isByTitle = !(search.kind & ProgramSearch::WindowClass);
    const std::string& title = isByClass ? search.title : search.name;
    return std::ranges::any_of (screen->desktop ().windows (),
                                [&] (const platform::DesktopWindow& window)
                                {
                                    return (!isByClass || CuStrIEqual (window.className, search.name)) &&
                                           (!isByTitle || CuStrIEqual (window.text, title));
                                });
}
}

bool CuStuff::IsWantedUser (const platform::Account& account, const platform::Account& wanted)
{
    if (!wanted.sid.empty ())
        return CuStrIEqual (account.sid, wanted.sid);
    return (wanted.domain.empty () || CuStrIEqual (account.domain, wanted.domain)) &&
           (wanted.name.empty () || CuStrIEqual (account.name, wanted.name));
}

std::optional<bool> CuStuff::FindProgram (const ProgramSearch& search)
{
    if (!(search.kind & ProgramSearch::Process))
        return hasWindow (search);
    bool isFound = false;
    const bool isComplete = EnumProcesses (
        [&] (const platform::ProcessInfo& process)
        {
            isFound = CuStrICmp (process.file, search.name) == 0 && IsWantedUser (process.owner, search.user);
            return !isFound;
        });
    return isComplete ? std::optional (isFound) : std::nullopt;
}
