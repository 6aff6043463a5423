// Hotkeys and the icon beside the clock: set by a script, which asks for what the user does with them, or names a
// function that is called for it.
//
// The recorder queues the events. Once there is such a function, they go on to the engine, which calls it between two
// statements; whoever waits for an event meanwhile is woken as before.
#include "base/CuFail.h"
#include "platform/desktop/guiThread.h"
#include "platform/signals.h"
#include "programs/CwAutoEvent.h"
#include "script/builtins/common.h"
#include "script/engine/CwSBody.h"
#include "script/engine/CwSCallTexts.h"
#include "script/value/CwSTable.h"
#include "time/CuFileTime.h"

#include <chrono>
#include <cstdlib>

namespace
{
struct ScriptEvents : CwSState
{
    platform::Event passedOn; // since somebody has waited for it
    CwAutoEvent recorder;
};

CwAutoEvent& recorderOf (const CwSCall& call)
{
    CwAutoEvent& recorder = call.engine->State<ScriptEvents> ().recorder;
    if (!call.engine->EventHandler ())
        recorder.SetReceiver ({}); // the function has gone with its program
    return recorder;
}

// The icon lives on the GUI thread, which may be busy with this very script.
CwAutoEvent& currentRecorder (const CwSCall& call)
{
    CwAutoEvent& recorder = recorderOf (call);
    if (platform::isGuiThread () && recorder.GetWaitHandle ())
        platform::pumpWaiting ();
    return recorder;
}

CwSValue eventValue (const CwAutoEvent::Event& event)
{
    return CwSMakeStruct ("ccEvent", {CwSValue::Integer (event.code), CwSValue::Integer (event.parameter),
                                      CwSValue::DateTime (CuTimeTToFileTime (event.time))});
}

// Until the event, a request to end the program, or the end of the time.
bool waitFor (const platform::Event& event, std::uint32_t milliseconds)
{
    constexpr std::uint32_t forEver = 0xFFFFFFFF;
    const platform::Event& stop = platform::stopRequest ();
    if (!platform::isGuiThread ())
        platform::waitForAny ({&event, &stop}, milliseconds == forEver ? std::nullopt : std::optional (milliseconds));
    else
    {
        const auto end = std::chrono::steady_clock::now () + std::chrono::milliseconds (milliseconds);
        platform::pumpUntil (
            [&] {
                return event.isSet () || stop.isSet () ||
                       (milliseconds != forEver && std::chrono::steady_clock::now () >= end);
            });
    }
    return event.isSet ();
}
}

// Without a key, the hotkey is given up.
bool Func_SetHotkey (CwSCall& call)
{
    const auto id = call.UInt32 (0), key = id ? call.UInt32 (1) : std::nullopt,
               modifiers = key ? call.UInt32 (2) : std::nullopt;
    if (!modifiers || call.checkOnly)
        return modifiers.has_value ();
    CwAutoEvent& recorder = recorderOf (call);
    const auto number = static_cast<std::uint32_t> (*id);
    return *key == 0 ? recorder.RemHotkey (number)
                     : recorder.SetHotkey (number, static_cast<unsigned> (*key), static_cast<unsigned> (*modifiers));
}

bool Func_ClearHotkeys (CwSCall& call)
{
    if (!call.checkOnly)
        recorderOf (call).StopHotkeys ();
    return true;
}

// The first two columns of the table are the text and the number of each command; an empty text is a line.
bool Func_SetTrayIcon (CwSCall& call)
{
    const std::string file = call.Text (0).empty () ? std::string () : CwSPath (call, 0);
    if (call.checkOnly)
        return true;
    std::vector<CwAutoEvent::MenuItem> menu;
    if (call.Has (2))
    {
        const CwSTable& table = call[2].Get<CwSTable> ();
        for (std::int64_t i = 0; i < table.GetRowCount (); ++i)
        {
            const auto row = table.Row (i);
            menu.push_back (
                {std::string (row[0].GetString ()), std::atoi (std::string (row[1].GetString ()).c_str ())});
        }
    }
    const bool isDone = recorderOf (call).SetTrayIcon (file, call.Text (1), menu);
    CwScriptAdd& host = call.engine->Host ();
    host.hasTrayIcon = isDone && !file.empty ();
    if (host.hasTrayIcon)
    {
        const CuMsgSuppress quiet;
        host.Windows (); // they serve it while the script is at work
    }
    return isDone;
}

// Gives the name of the function that had the events before.
bool Func_SetEventHandler (CwSCall& call)
{
    call.result.SetString ("");
    if (call.checkOnly)
        return true;
    CwScript& engine = *call.engine;
    if (const CwSScriptFunction* const former = engine.EventHandler ())
        call.result.SetString (former->node->name);
    const CwSScriptFunction* const function = engine.FindFunction (call.Text (0));
    if (!function)
        return CuFail (14612, CwSUndefinedFunction, call.Text (0));
    const CwSFunc& declared = *function->node;
    const CwSTypeDesc event = CwSTypeDesc::InitStructName ("ccEvent");
    if (declared.result.Type () != CwSType::Void || declared.parameters.size () != 1 ||
        !(*declared.parameters.begin ())->type.IsIdentical (event))
        return CuFail (14612,
                       {"Ungültige Ereignisfunktion; die Funktion muss folgendem Prototyp entsprechen:\n"
                        "Function EventHandler (uEvent As [*])",
                        "Invalid event handler; the function must look like the following prototype:\n"
                        "Function EventHandler (uEvent As [*])"},
                       "ccEvent");
    engine.SetEventHandler (function);
    ScriptEvents& events = engine.State<ScriptEvents> ();
    events.recorder.SetReceiver (
        [&engine, &events] (const CwAutoEvent::Event& recorded)
        {
            engine.PostEvent ({recorded.code, recorded.parameter, CuTimeTToFileTime (recorded.time)});
            events.passedOn.set ();
        });
    return true;
}

bool Func_PeekEvent (CwSCall& call)
{
    call.result = call.checkOnly ? CwSMakeStruct ("ccEvent")
                                 : eventValue (currentRecorder (call).PeekEvent ().value_or (CwAutoEvent::Event ()));
    return true;
}

bool Func_GetEvent (CwSCall& call)
{
    call.result = call.checkOnly ? CwSMakeStruct ("ccEvent")
                                 : eventValue (currentRecorder (call).GetEvent ().value_or (CwAutoEvent::Event ()));
    return true;
}

// Where neither a hotkey nor an icon is set, nothing can come.
bool Func_WaitEvent (CwSCall& call)
{
    call.result.SetBool (false);
    const auto patience = call.UInt32 (0, 0xFFFFFFFF);
    if (!patience || call.checkOnly)
        return patience.has_value ();
    const CwAutoEvent& recorder = recorderOf (call);
    if (recorder.PeekEvent ())
        return call.ReturnBool (true);
    const auto queued = recorder.GetWaitHandle ();
    if (!queued)
        return true;
    platform::Event& passedOn = call.engine->State<ScriptEvents> ().passedOn;
    const bool isPassedOn = call.engine->EventHandler () != nullptr;
    const bool hasCome = waitFor (isPassedOn ? passedOn : *queued, static_cast<std::uint32_t> (*patience));
    if (isPassedOn)
        passedOn.reset ();
    return call.ReturnBool (hasCome);
}
