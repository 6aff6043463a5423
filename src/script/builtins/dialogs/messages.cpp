// Messages, and questions with a few buttons.
#include "base/CuListText.h"
#include "script/builtins/dialogs/dialogs.h"

namespace
{
constexpr std::uint32_t buttonSet = 0xF;
}

bool CwSCanAsk (const CwScript& engine)
{
    return !engine.IsSilent () ||
           CuFail (14665, {"Dieser Befehl kann bei aktiviertem Silent-Modus nicht ausgeführt werden.",
                           "This statement cannot be executed in silent mode."});
}

CwSWindows* CwSAsk (CwScript& engine)
{
    return CwSCanAsk (engine) ? engine.Host ().Windows () : nullptr;
}

CwSWindows* CwSShow (CwScript& engine)
{
    const CuMsgSuppress quiet;
    return engine.Host ().Windows ();
}

std::optional<int> CwSShowMessage (CwScript& engine, const CwSWindows::Message& message)
{
    // What only tells something is read on the terminal too.
    const bool onlyTells = !(message.flags & buttonSet) && message.buttons.empty ();
    if (CwSWindows* const windows = onlyTells ? CwSShow (engine) : engine.Host ().Windows ())
        return windows->ShowMessage (message);
    if (!onlyTells)
        return std::nullopt;
    CuThreadContext::Get ().message.Assign (message.text);
    CuMsgSink::Report (0, CuMsgKind::Information, 0, 0);
    return 0;
}

bool Func_MsgBox (CwSCall& call)
{
    constexpr int timeIsUp = 32000;
    call.result.SetInteger (0);
    const auto flags = call.UInt32 (2), timeout = flags ? call.UInt32 (3) : std::nullopt;
    const auto dontShowResult = timeout ? call.Int32 (7, 1000) : std::nullopt;
    if (!dontShowResult || call.checkOnly)
        return dontShowResult.has_value ();
    // A box with nothing but OK only tells something: a script goes on without it.
    if (call.engine->IsSilent () && !(*flags & buttonSet))
        return true;
    if (!CwSCanAsk (*call.engine))
        return false;

    std::string buttons;
    if (const std::vector<std::string_view> texts = CwSTexts (call, 5); !texts.empty ())
        buttons = CuJoinEscaped (std::vector<std::string> (texts.begin (), texts.end ()), '|', '\\');
    const auto answer = CwSShowMessage (*call.engine, {.text = call.Text (0),
                                                       .title = call.Text (1, "Velantis"),
                                                       .flags = static_cast<std::uint32_t> (*flags),
                                                       .timeout = static_cast<int> (*timeout),
                                                       .timeoutText = call.Text (4),
                                                       .buttons = buttons,
                                                       .dontShowEntry = call.Text (6),
                                                       .dontShowResult = static_cast<int> (*dontShowResult),
                                                       .bitmap = call.Text (8)});
    if (!answer)
        return false;
    call.result.SetInteger (*timeout != 0 && *answer == timeIsUp ? -1 : buttons.empty () ? *answer : *answer + 1);
    return true;
}

bool Func_DontshowDlg (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    std::vector<std::string> items; // key, value, key ...
    for (const auto& [name, value] : call[0].Get<CwSMap> ().ToNameValueList ())
    {
        items.push_back (name);
        items.push_back (value);
    }
    CwSWindows* const windows = call.engine->Host ().Windows ();
    return windows && windows->DontShowDlg (call.Text (1), CuJoinEscaped (items, '|', '\\'));
}
