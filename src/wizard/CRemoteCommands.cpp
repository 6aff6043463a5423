/*
 * Carries out commands that reach an open wizard from outside and writes the answer to them.
 * CarryOut picks a handler by the command's number; the handler reads its arguments from the
 * request, works on the dialog as a user would, and may append data to the answer. What it returns
 * decides the form of the answer: a result with its data, a refusal with a reason, or an error
 * taken from the thread's context. The handlers check the state of the dialog before they touch
 * it, because the user may have moved on since the command was sent.
 */
#include "wizard/CRemoteCommands.h"

#include "base/CuFail.h"
#include "base/CuModuleInfo.h"
#include "forms/dialogs/CmEmbeddedData.h"
#include "ui/messages/CwMsgBox.h"
#include "wizard/CDlg.h"
#include "wizard/pages/action/CPageAction.h"
#include "wizard/pages/data/CPageData.h"

#include <optional>

using CRemoteCommands::Refusal;

namespace
{
// Used for the errors raised here and passed to the reads from the request, so a malformed request
// is reported under the same number as an unsuitable page.
constexpr int messageId = 133;

// A command gives its answer: nothing after a message.
using Outcome = std::optional<Refusal>;

// Leaves the text in the thread's context, where PutError picks it up, and returns the empty
// outcome that leads there. A handler can thus fail in a single return.
Outcome fail (const CuText& text)
{
    CuFail (messageId, text);
    return std::nullopt;
}

Outcome needsInputPage ()
{
    return fail ({"Das Kommando kann nur ausgeführt werden, wenn eine Eingabeseite sichtbar ist.",
                  "This command requires an input page to be visible."});
}

// The user decides, since something could get lost.
Outcome reset (CDlg& dialog)
{
    struct Question
    {
        const char* dontShowEntry;
        CuText text;
    };
    static constexpr Question ofInput {
        "ExtResetInput",
        {"Soll der Wizard nun auf seine Startseite zurückgesetzt werden, damit eine andere Aktion durchgeführt "
         "werden "
         "kann?\nAlle Daten, die Sie jetzt in die Felder des Wizard eingegeben haben, werden dadurch zurückgesetzt.",
         "Shall the wizard be reset to its start page, so that another action can be execute?\nAll data you entered "
         "into the wizard's input pages will be reset in this case."}};
    static constexpr Question ofResults {
        "ExtResetResults",
        {"Soll der Wizard nun auf seine Startseite zurückgesetzt werden, damit eine weitere Aktion durchgeführt "
         "werden "
         "kann?\nDie gerade sichtbare Seite mit den Ergebnissen der letzten Aktion wird dadurch ausgeblendet und ist "
         "nicht mehr einsehbar.",
         "Shall the wizard be reset to its start page, so that another action can be executed?\nThe currently "
         "visible "
         "pages with the last action's report will be no longer visible when the wizard restarts."}};

    const CDlg::Phase phase = dialog.GetPhase ();
    if (phase == CDlg::Phase::Executing || (phase == CDlg::Phase::Finished && !dialog.CanRestart ()))
        return Refusal::WrongState;
    if (phase == CDlg::Phase::Finished || !dialog.IsFirstPage ())
    {
        const auto& [entry, text] = phase == CDlg::Phase::Finished ? ofResults : ofInput;
        CwMsgBox::Options options;
        options.dontShowEntry = dialog.DontShowEntry (entry);
        // A question that was switched off counts as yes, so the command then resets without
        // asking. Escape counts as no and becomes UserDenied.
        options.dontShowAnswer = CwMsgBox::AnswerYes;
        if (CwMsgBox::Show (&dialog, "Velantis", CuPickText (text), CwMsgBox::YesNoEscapeNo | CwMsgBox::Question,
                            options) != CwMsgBox::AnswerYes)
            return Refusal::UserDenied;
    }
    dialog.Reset ();
    return Refusal::None;
}

// Shared by the choice of an action and of a combo value, which differ just in the method of the
// action page that gets the text. The page is checked before the text is read.
Outcome choose (CDlg& dialog, CuMemFmt& request, void (CPageAction::*select) (std::string_view))
{
    if (dialog.CurrentPage () != &dialog.ActionPage ())
        return fail ({"Das Kommando kann nur ausgeführt werden, wenn die Aktionsseite sichtbar ist.",
                      "This command requires the action page to be visible."});
    std::string text;
    if (!request.GetStr (messageId, text))
        return std::nullopt;
    (dialog.ActionPage ().*select) (text);
    return Refusal::None;
}

// The steps return nothing, so success is judged by whether the current page has changed. If
// OnNext stays where it is, for whatever reason, the sender gets WrongState.
Outcome go (CDlg& dialog, void (CDlg::*step) ())
{
    const CmWizardPage* const before = dialog.CurrentPage ();
    (dialog.*step) ();
    return dialog.CurrentPage () == before ? Refusal::WrongState : Refusal::None;
}

// Reads a count and then four fields per value: name, value, null flag and extended value. A count
// of 2 is thus followed by eight fields. The values are gathered first and applied together, so a
// request that breaks off in the middle leaves the form as it was.
Outcome setValues (CDlg& dialog, CuMemFmt& request)
{
    CPageData* const page = dialog.CurrentDataPage ();
    if (!page)
        return needsInputPage ();
    CuDataVarList values;
    std::uint32_t count = 0;
    if (!request.GetU32 (messageId, count))
        return std::nullopt;
    for (; count > 0; --count)
    {
        std::string name;
        CwDataVar value;
        // The order of these reads is the format of the request and matches what getValues writes.
        // The extended value is created before it is read, so an empty one arrives as present but
        // empty, not as missing.
        if (!request.GetStr (messageId, name) || !request.GetStr (messageId, value.value) ||
            !request.GetBool (messageId, value.isNull) || !request.GetStr (messageId, value.extended.emplace ()))
            return std::nullopt;
        values.Set (name, std::move (value));
    }
    // A count of 0 is a valid request that leaves the form untouched and still succeeds.
    if (values.Count () > 0)
        page->Form ().ApplyValues (values);
    return Refusal::None;
}

// Hands out the form's values in the layout that setValues reads. The page must allow this through
// remoteGetValues; without it the sender gets a refusal, and nothing is collected.
Outcome getValues (CDlg& dialog, CuMemFmt& answer)
{
    CPageData* const page = dialog.CurrentDataPage ();
    if (!page)
        return needsInputPage ();
    if (!page->Record ().data.remoteGetValues)
        return Refusal::NoReadAccess;
    const CuDataVarList values = page->Form ().CollectValues ();
    answer.PutU32 (static_cast<std::uint32_t> (values.Count ()));
    for (const auto& [name, value] : values)
    {
        answer.PutStr (name);
        answer.PutStr (value.value);
        answer.PutBool (value.isNull);
        // The format has no mark for a missing extended value, so it is sent as an empty text.
        answer.PutStr (value.extended.value_or (""));
    }
    return Refusal::None;
}

// Unlike the commands for values, this one works on pages without a form too, as it needs nothing
// but the page's name.
Outcome getPage (CDlg& dialog, CuMemFmt& answer)
{
    const CmWizardPage* const page = dialog.CurrentPage ();
    if (!page)
        return fail ({"Das Kommando kann nur ausgeführt werden, wenn eine gültige Seite sichtbar ist.",
                      "This command requires a valid page to be visible."});
    answer.PutStr (page->RemoteName ());
    return Refusal::None;
}
}

// Starts the answer afresh with a Res chunk: the refusal as a 16-bit number for programs, then its
// text in the chosen language for people. None has an empty text. Handlers that return data append
// them behind these two fields.
void CRemoteCommands::PutResult (CuMemFmt& answer, Refusal refusal)
{
    const auto textOf = [refusal] () -> CuText
    {
        switch (refusal)
        {
        case Refusal::None: return "";
        case Refusal::UserIsBusy:
            return {
                "Das Kommando konnte vom Programm nicht ausgeführt werden, da dieses gerade vom Benutzer verwendet "
                "wird.",
                "The command could not be executed as the user currently interacts with the program."};
        case Refusal::WrongState:
            return {"Das Kommando konnte vom Programm nicht ausgeführt werden, da der aktuelle Status des Programms "
                    "dieses Kommando nicht zuläßt.",
                    "The command could not be executed as the program's current state did not allow execution."};
        case Refusal::UserDenied:
            return {
                "Das Kommando konnte vom Programm nicht ausgeführt werden, da der Benutzer die Ausführung abgelehnt "
                "hat.",
                "The command could not be executed as the user denied execution."};
        case Refusal::NoRemoteControl:
            return {"Das Kommando konnte vom Programm nicht ausgeführt werden, da der ausgeführte Wizard keine "
                    "vollständige Fernsteuerung über die DLL zuläßt.",
                    "The command could not be executed as the called wizard does not allow remote control."};
        case Refusal::NoReadAccess:
            return {"Das Kommando konnte vom Programm nicht ausgeführt werden, da die aktuelle Seite keinen lesenden "
                    "Remotezugriff unterstützt.",
                    "The command could not be executed as the current page does not allow remote read access."};
        }
        // Reached only by a number outside the enumeration, which is then sent with an empty text.
        return "";
    };
    answer.Begin ();
    answer.BeginChunk ("Res");
    answer.PutU16 (static_cast<std::uint16_t> (refusal));
    answer.PutStr (CuPickText (textOf ()));
}

// Writes an Err chunk in place of Res, by which the receiver can tell a failed command from a
// refused one. Number and details must be read before the error is cleared, and clearing it keeps
// it from turning up with a later command.
void CRemoteCommands::PutError (CuMemFmt& answer)
{
    CuThreadContext& context = CuThreadContext::Get ();
    answer.Begin ();
    answer.BeginChunk ("Err");
    answer.PutU16 (static_cast<std::uint16_t> (context.messageId));
    answer.PutStr (context.details.Peek ());
    CuMsgLines::ClearError ();
}

// The successful result is written first, because getPage and getValues append their data directly
// behind it. If the outcome is something else, PutError or PutResult begins the answer again.
void CRemoteCommands::CarryOut (CDlg& dialog, std::uint16_t command, CuMemFmt& request, CuMemFmt& answer)
{
    PutResult (answer, Refusal::None); // data follow
    const auto carryOut = [&] () -> Outcome
    {
        switch (command)
        {
        case Reset: return reset (dialog);
        case ChooseValue: return choose (dialog, request, &CPageAction::SelectComboValue);
        case ChooseAction: return choose (dialog, request, &CPageAction::SelectAction);
        case Back: return go (dialog, &CDlg::OnBack);
        case Next: return go (dialog, &CDlg::OnNext);
        case SetValues: return setValues (dialog, request);
        case GetPage: return getPage (dialog, answer);
        case GetValues: return getValues (dialog, answer);
        // An unknown number is an error, not a refusal. The message names the program and its
        // version, so that the sender can see which side is too old for the command.
        default:
            CuFail (messageId,
                    {"Das externe Kommando mit dem Code [*] wird von diesem Programm nicht unterstützt ([*] [*]).",
                     "The external command with code [*] is not supported by this program ([*] [*])."},
                    command, CuProgramVersion.name,
                    CuFormat ("[*].[*].[*]", CuProgramVersion.major, CuProgramVersion.minor, CuProgramVersion.build));
            return std::nullopt;
        }
    };
    const Outcome outcome = carryOut ();
    // The empty outcome must be tested before it is dereferenced. None needs no step here, since
    // its answer is already complete.
    if (!outcome)
        PutError (answer);
    else if (*outcome != Refusal::None)
        PutResult (answer, *outcome);
}
