// Keys that a script presses in other programs.
#include "programs/CwSendkeys.h"
#include "script/builtins/common.h"
#include "script/builtins/programs/WindowSearch.h"

// Without rows in the table, to whatever window has the focus. Where there is no desktop, nobody gets the keys.
bool Func_SendKeys (CwSCall& call)
{
    call.result.SetBool (false);
    const auto patience = call.UInt32 (4);
    if (!patience || call.checkOnly || !CuScreenPart::Get ())
        return patience.has_value ();
    platform::WindowId window = 0;
    if (const CwSTable& table = call[0].Get<CwSTable> (); table.GetRowCount () > 0)
    {
        const auto found = CwSFindWindow (*call.engine, CwSWindowRequest (table, call.Text (2), call.Text (3)),
                                          static_cast<std::uint32_t> (*patience));
        if (!found || *found == 0)
            return found.has_value ();
        window = *found;
    }
    CwSendkeys ().Send (window, call.Text (1));
    // Who pastes asks this program for what it has copied. By then it may have copied something else, or ended.
    const auto isPressed = [keys = call.Text (1)] (const char* key) { return keys.find (key) != keys.npos; };
    if (isPressed ("^v") || isPressed ("^V") || isPressed ("^+v") || isPressed ("+{INS"))
        CuScreenPart::Get ()->letPaste ();
    return call.ReturnBool (true);
}
