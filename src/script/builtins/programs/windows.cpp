// Windows of other programs: found, brought to the front, described, and answered while the script does something else.
#include "base/CuFail.h"
#include "files/CuFileMask.h"
#include "platform/desktop/guiThread.h"
#include "platform/signals.h"
#include "script/builtins/common.h"
#include "script/builtins/programs/WindowSearch.h"

#include <algorithm>
#include <array>

namespace
{
// A description of the window in the script's own language, to be pasted into it.
std::string describe (platform::Desktop& desktop, const platform::DesktopWindow& window)
{
    struct Line
    {
        // Number, class and text, in the order in which CwSWindowRequest reads the columns, so the
        // pasted table can be used for a search as it is.
        std::array<std::string, 3> cells;
        std::string comment;
    };
    const auto escape = CwIdentWin::EscapeText;
    // The window itself must be the first row. Its number is "*", which CwSWindowRequest takes as
    // no condition.
    std::vector<Line> lines {{{"*", escape (window.className), escape (window.text)}, "Main window"}};
    // The nesting shows in the comment alone: a child at depth 0 is indented by two spaces, one at
    // depth 1 by four.
    for (const CwIdentWin::Child& child :
         CwIdentWin::EnumChildWindows (desktop, window.id, CwIdentWin::Descend::IntoDialogs))
        lines.push_back ({{std::to_string (child.controlId), child.className, child.text},
                          std::string (2 * static_cast<std::size_t> (child.depth + 1), ' ') + "subwindow " +
                              std::to_string (child.position)});
    // The widest cell of each column, main window included, so that the columns line up; this
    // needs all lines gathered before the first is written.
    std::array<std::size_t, 3> widths {};
    for (const Line& line : lines)
        for (std::size_t i = 0; i < widths.size (); ++i)
            widths[i] = std::max (widths[i], line.cells[i].size ());

    std::string text;
    // The owner's declarations are written only if there is an owner and the desktop still knows
    // it.
    if (const auto owner = window.owner != 0 ? desktop.window (window.owner) : std::nullopt)
        text = "Dim sOwnerClass As String = \"" + escape (owner->className) + "\"\nDim sOwnerTitle As String = \"" +
               escape (owner->text) + "\"\n";
    text += "Dim tsWin As Table [3] Of String =\n{\n";
    for (const Line& line : lines)
    {
        text += "  ";
        for (std::size_t i = 0; i < widths.size (); ++i)
        {
            // The very last cell gets a space in place of the comma, which ends the list and keeps
            // its comment in line with the others.
            const bool isLast = &line == &lines.back () && i + 1 == widths.size ();
            text += '"' + line.cells[i] + (isLast ? "\" " : "\",");
            // With a column width of 5, the cell "*" is followed by five spaces and a cell of five
            // characters by one.
            text.append (widths[i] - line.cells[i].size () + 1, ' ');
        }
        text += "// " + line.comment + '\n';
    }
    return text + '}';
}
}

// A window that has opened a dialog takes no keys itself: then it is the dialog that comes to the front.
bool Func_ActivateWindow (CwSCall& call)
{
    call.result.SetBool (false);
    const CuScreenPart* const screen = call.checkOnly ? nullptr : CuScreenPart::Get ();
    if (!screen)
        return true;
    platform::Desktop& desktop = screen->desktop ();
    // A copy of the list, which the loop below shortens as it goes.
    std::vector<platform::DesktopWindow> windows = desktop.windows ();
    const auto isMeant = [&] (const platform::DesktopWindow& window)
    { return window.owner == 0 && CuWildcardMatch (call.Text (0), window.text); };
    platform::WindowId target = 0;
    // Starts at the first window without an owner whose title fits, then goes on to a window owned
    // by the last target. If 10 owns 20 and 20 owns 30, the target becomes 10, 20 and at last 30,
    // which nobody names as owner. Of several dialogs with one owner, the first in the list is
    // followed.
    for (auto next = std::ranges::find_if (windows, isMeant); next != windows.end ();
         next = std::ranges::find (windows, target, &platform::DesktopWindow::owner))
    {
        // The id must be read before the erase, which makes the iterator invalid. Since each round
        // removes a window, the loop ends even if owners form a circle.
        target = next->id;
        windows.erase (next); // programs may name each other's windows as owners
    }
    // No fitting window is no error: the result stays false and the call succeeds.
    return target == 0 || call.ReturnBool (desktop.activate (target));
}

bool Func_ExistsWindow (CwSCall& call)
{
    // True is what a mere check leaves behind; a real run replaces it on each path.
    call.result.SetBool (true);
    const auto patience = call.UInt32 (3);
    if (!patience || call.checkOnly)
        return patience.has_value ();
    const CwSTable& table = call[0].Get<CwSTable> ();
    // A table without rows describes no window, so it is answered at once and the patience is not
    // used.
    if (table.GetRowCount () == 0)
        return call.ReturnBool (false);
    const auto found = CwSFindWindow (*call.engine, CwSWindowRequest (table, call.Text (1), call.Text (2)),
                                      static_cast<std::uint32_t> (*patience));
    // A search that ended with a message gives false and fails the call; one that found nothing
    // gives false and succeeds.
    call.result.SetBool (found.value_or (0) != 0);
    return found.has_value ();
}

bool Func_GetWindowId (CwSCall& call)
{
    call.result.SetString ("");
    const CuScreenPart* const screen = call.checkOnly ? nullptr : CuScreenPart::Get ();
    if (!screen)
        return true;
    platform::Desktop& desktop = screen->desktop ();
    const auto window = desktop.foreground ();
    // With no window in front, the empty text stays as the result and the call succeeds.
    return !window || call.Return (describe (desktop, *window));
}

// ---- Answers to windows that show up

// Gives the number of the answer; 0 where nothing is to be done, or nothing is described.
bool Func_AddWindowAutoResponse (CwSCall& call)
{
    using Action = CwWindowRequest::Action;
    call.result.SetInteger (0);
    const auto type = call.UInt32 (1), command = type ? call.UInt32 (2) : std::nullopt,
               interval = command ? call.UInt32 (3, 500) : std::nullopt;
    if (!interval || call.checkOnly)
        return interval.has_value ();
    const CwSTable& table = call[0].Get<CwSTable> ();
    // Type 1 sends the command, type 2 closes the window; other numbers lead to the result 0
    // without an error.
    const Action action = *type == 1 ? Action::Command : *type == 2 ? Action::Close : Action::None;
    if (action == Action::None || table.GetRowCount () == 0)
        return true;
    CwWindowRequest request = CwSWindowRequest (table, call.Text (4), call.Text (5));
    request.action = action;
    request.command = static_cast<int> (*command);
    request.interval = static_cast<std::uint32_t> (*interval);
    // The request goes to the same watcher that CwSFindWindow uses, but it stays there until
    // Func_RemoveWindowAutoResponse takes it out or the engine's state ends.
    const CwIdentWin::Id id = call.engine->State<CwSWindowWatch> ().windows.AddRequest (std::move (request));
    call.result.SetInteger (id);
    // Here 0 means that the watcher did not take the request, and unlike the 0 above it fails the
    // call.
    return id != 0;
}

bool Func_GetWindowCount (CwSCall& call)
{
    call.result.SetInteger (0);
    const auto id = call.UInt32 (0);
    // A number that is not valid keeps the result at 0 and fails the call.
    if (id && !call.checkOnly)
        call.result.SetInteger (
            call.engine->State<CwSWindowWatch> ().windows.GetMatchCount (static_cast<CwIdentWin::Id> (*id)));
    return id.has_value ();
}

bool Func_RemoveWindowAutoResponse (CwSCall& call)
{
    const auto id = call.UInt32 (0);
    if (id && !call.checkOnly)
        call.engine->State<CwSWindowWatch> ().windows.RemoveRequest (static_cast<CwIdentWin::Id> (*id));
    return id.has_value ();
}

// Until the answer has been given once.
bool Func_WaitWindowAutoResponse (CwSCall& call)
{
    call.result.SetBool (false);
    const auto id = call.UInt32 (0), patience = id ? call.UInt32 (1) : std::nullopt;
    if (!patience || call.checkOnly)
        return patience.has_value ();
    constexpr std::uint32_t pause = 50;
    const CwIdentWin& windows = call.engine->State<CwSWindowWatch> ().windows;
    // Looks before it waits, so a patience of 0 still gives one look. A patience of 120 gives
    // looks with 120, 70 and 20 left; the rest of 20 is less than a pause and is not waited for.
    // The loop also ends once the watcher has stopped watching, as no answer could come then.
    for (std::int64_t left = *patience; windows.IsWatching (); left -= pause)
    {
        if (windows.GetMatchCount (static_cast<CwIdentWin::Id> (*id)) != 0)
            return call.ReturnBool (true);
        // Messages are handled during the pause, and a request to end the program breaks it off.
        if (left < pause || platform::waitPumping (platform::stopRequest (), pause))
            break;
    }
    // Running out of time is no error; the script sees it by the result false.
    return true;
}
