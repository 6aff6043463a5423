/*
 * Turns the rows of a script's table into a request and looks for a window that fits it.
 * CwSWindowRequest builds the request; CwSFindWindow hands a copy to the watcher in the engine's
 * state, waits for a scan, asks for the result and withdraws the copy again. It repeats this until
 * a window is found, the patience is used up or the program is to end.
 */
#include "script/builtins/programs/WindowSearch.h"

#include "platform/desktop/guiThread.h"
#include "platform/signals.h"

#include <algorithm>
#include <cstdlib>

namespace
{
// Both an empty pattern and "*" mean no condition, so the criterion stays unset instead of being
// compared.
std::optional<std::string> condition (std::string_view pattern)
{
    return pattern.empty () || pattern == "*" ? std::nullopt : std::optional<std::string> (pattern);
}
}

CwWindowRequest CwSWindowRequest (const CwSTable& table, std::string_view ownerClass, std::string_view ownerTitle)
{
    CwWindowRequest request;
    request.intoDialogs = true;
    for (std::int64_t i = 0; i < table.GetRowCount (); ++i)
    {
        const auto row = table.Row (i);
        CwWindowCriterion& criterion = request.criteria.emplace_back ();
        if (const auto id = condition (row[0].GetString ()))
            criterion.controlId = std::atoi (id->c_str ());
        criterion.className = row[1].GetString ();
        criterion.text = row[2].GetString ();
    }
    // An owner without class and title is left out of the request altogether.
    const CwWindowCriterion owner {.className = condition (ownerClass), .text = condition (ownerTitle)};
    if (owner.className || owner.text)
        request.owner = owner;
    return request;
}

std::optional<platform::WindowId> CwSFindWindow (CwScript& engine, const CwWindowRequest& request,
                                                 std::uint32_t patience)
{
    CwIdentWin& windows = engine.State<CwSWindowWatch> ().windows;
    CwWindowRequest search = request;
    search.action = CwWindowRequest::Action::Remember;
    search.interval = 0;
    for (;;)
    {
        const CwIdentWin::Id id = windows.AddRequest (search);
        if (id == 0)
            return std::nullopt;
        windows.WaitForScan ();
        const platform::WindowId found = windows.GetFoundWindow (id);
        windows.RemoveRequest (id);
        // The last pause is cut to what is left: a patience of 250 gives pauses of 100, 100 and 50
        // and so four looks, a patience of 0 gives one look.
        const std::uint32_t pause = std::min (patience, 100u);
        if (found != 0 || pause == 0 || platform::waitPumping (platform::stopRequest (), pause))
            return found;
        patience -= pause;
    }
}
