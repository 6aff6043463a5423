// What a script does with the user's desktop itself: its clipboard, its bell, its screen saver, and the keyboard and
// mouse of the user.
#include "base/CuFail.h"
#include "base/CuStrBuf.h"
#include "report/CuScreenPart.h"
#include "script/builtins/common.h"

namespace
{
// The keyboard and the mouse, as often as the script has locked them. They are free again when it has ended.
struct InputBlock : CwSState
{
    ~InputBlock () override
    {
        depth = 0;
        Apply ();
    }

    // A lock that was refused is tried again at the next one.
    bool Apply ()
    {
        const bool isWanted = depth > 0;
        if (isWanted == isLocked)
            return true;
        const CuScreenPart* const screen = CuScreenPart::Get ();
        if (!screen)
            return platform::fail (platform::error::noDesktop);
        if (!screen->desktop ().blockInput (isWanted))
            return false;
        isLocked = isWanted;
        return true;
    }

    std::int64_t depth = 0;
    bool isLocked = false;
};
}

// Without an argument, as if each lock had been opened.
bool Func_BlockInput (CwSCall& call)
{
    InputBlock& block = call.engine->State<InputBlock> ();
    if (!call.checkOnly)
        block.depth = call.Bool (0) ? block.depth + 1 : call.Has (0) && block.depth > 0 ? block.depth - 1 : 0;
    call.result.SetInteger (block.depth);
    return call.checkOnly || block.Apply () ||
           CuFail (14755,
                   {"Bei der Ausführung eines Befehls ist ein Fehler aufgetreten: [*]",
                    "An error occurred during execution of the command: [*]"},
                   CuSysError ("BlockInput"));
}

// This host has one sound for all occasions, the one that the user has chosen.
bool Func_Beep (CwSCall& call)
{
    if (const CuScreenPart* const screen = call.checkOnly ? nullptr : CuScreenPart::Get ())
        screen->desktop ().beep (0, 0);
    return true;
}

bool Func_GetScreenSaver (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    const CuScreenPart* const screen = CuScreenPart::Get ();
    const auto state = screen ? screen->desktop ().screenSaver () : std::nullopt;
    if (!state)
        return CuFail (14734,
                       {"Die Systeminformationen konnten nicht ermittelt werden: [*]",
                        "Could not retrieve system information: [*]"},
                       CuSysError (platform::error::noDesktop, "SystemParametersInfo"));
    call.result = CwSMakeStruct ("ccScreenSaver", {CwSValue::Bool (state->isOn), CwSValue::Bool (state->isRunning),
                                                   CwSValue::Integer (state->seconds)});
    return true;
}

bool Func_GetClipboardText (CwSCall& call)
{
    const CuScreenPart* const screen = call.checkOnly ? nullptr : CuScreenPart::Get ();
    CuStrVar text (screen ? screen->clipboardText ().value_or ("") : "");
    text.ToLf ();
    return call.Return (std::string (text.Peek ()));
}

bool Func_SetClipboardText (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    const CuScreenPart* const screen = CuScreenPart::Get ();
    return screen ? screen->setClipboardText (call.Text (0))
                  : CuFail (10643,
                            {"Fehler beim Kopieren eines Textes in die Zwischenablage: [*]",
                             "Error occurred while copying text to the clipboard: [*]"},
                            CuSysError (platform::error::noDesktop, "OpenClipboard"));
}
