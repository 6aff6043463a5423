// Handlers: found when the form is built, called when something happens.
//
// One handler at a time: while one runs, or while the form writes into its controls, events call none and are lost. The
// same holds while other scripts of the window are at work, and once the program has been asked to end.
#include "base/CuStr.h"
#include "forms/form/CmCompoData.h"
#include "forms/form/CmCompoDataConn.h"
#include "forms/form/CmCompoDataScript.h"
#include "platform/signals.h"
#include "platform/ui/windows.h"
#include "report/CuMsgSink.h"
#include "script/engine/CwSCheckFile.h"
#include "script/loading/CwSProgram.h"
#include "script/parser/CwSSyntaxTree.h"

#include <QScopedValueRollback>

#include <algorithm>

namespace
{
constexpr int handlerError = 12264, actionError = 12266;

std::size_t placeOf (CmCompoDataEvent event)
{
    return static_cast<std::size_t> (event);
}

// Change with the variable "Size" gives "DataOnChange_Size"; an empty variable means the form, as
// in plain "DataOnTimer".
std::string handlerName (CmCompoDataEvent event, std::string_view variable)
{
    std::string name (CmCompoDataRowOf (event).name);
    if (!variable.empty ())
        name.append ("_").append (variable);
    return name;
}

// An empty code still gives a description, the default one. BindHandler dereferences what it gets
// without a test, so the codes in the table have to be readable.
std::optional<CwSTypeDesc> typeOf (std::string_view code)
{
    return code.empty () ? CwSTypeDesc () : CwSTypeDesc::InitFromCode (code);
}
}

// ---- Finding them

bool CmCompoData::LoadHandlers ()
{
    // script_ stays empty here, and CanRunHandler then refuses every event.
    if (HandlerScript ().empty () || isMeasureOnly_)
        return true;
    script_ = std::make_unique<CmCompoDataScript> (*this, extension_);
    return CheckQtzElements (
        script_->Load (file_.empty () ? "Unknown Data File" : file_, isCheckOnly_ ? &checkMessages_ : nullptr));
}

// Every fault is told, so that an author finds them all at once.
bool CmCompoData::BindHandlers ()
{
    if (isMeasureOnly_)
        return true;
    bool ok = true;
    if (script_)
        for (const CwSLoadedFile& file : script_->Program ().files)
            for (const CwSFunc* const function : file.lists.functions)
                ok &= BindHandler (*function);
    // Looks for missing handlers only once all prototypes are right. This happens without a script
    // too: BindHandler has then set no bits, and a field with such a button fails.
    if (ok)
        for (const CmCompoDataField& field : fields_)
        {
            ok &= CheckNeeded (field, field.iconButton || field.menuButton, CmCompoDataEvent::CustomAction);
            ok &= CheckNeeded (field, field.hasFindButtons, CmCompoDataEvent::FindText);
        }
    return CheckQtzElements (ok);
}

// Compares the function with each row of the table. The form's handler has to match the whole
// name, a field's has "_" and the variable behind it: "DataOnTimer" is the form's,
// "DataOnTimer_Size" that of the field Size.
bool CmCompoData::BindHandler (const CwSFunc& function)
{
    const std::string_view name = StripStructNameSuffix (function.name);
    for (const CmCompoDataEventRow& row : CmCompoDataEventRows ())
    {
        const bool isPage = row.isOfForm && CuStrIEqual (name, row.name);
        // The length is tested first, so that the index stays within the name. "DataOnChange" has
        // 12 characters: name[12] has to be "_", and the variable begins at 13. "DataOnChanged"
        // therefore is no handler.
        const bool isField = row.isOfField && name.size () > row.name.size () && name[row.name.size ()] == '_' &&
                             CuStartsWith (name, row.name);
        if (!isPage && !isField)
            continue;
        // A variable that has no field sets no bit and is no error, but the prototype is checked
        // all the same.
        if (CmCompoDataField* const field = isField ? FindField (name.substr (row.name.size () + 1)) : nullptr)
            field->handlers.set (placeOf (row.event));

        const std::optional<CwSTypeDesc> parameter = typeOf (row.parameter), result = typeOf (row.result);
        const std::size_t count = row.parameter.empty () ? 0 : 1;
        if (!CheckHandlerPrototype (function, {&*parameter, count}, *result))
        {
            const std::string taken = count == 0 ? "" : "u AS " + parameter->GetName (),
                              given = row.result.empty () ? "" : " AS " + result->GetName ();
            // Messages go from the detail outwards: first the expected beginning, then the
            // function, and at last the file, which BindHandlers adds through CheckQtzElements.
            CuFail (
                0,
                {"Sie muss so beginnen: FUNCTION [*] ([*])[*]", "It has to begin like this: FUNCTION [*] ([*])[*]"},
                name, taken, given);
            return CuFail (0,
                           {"Die Handler-Funktion \"[*]\" hat einen unzulässigen Prototyp:",
                            "Handler function \"[*]\" has an invalid prototype:"},
                           name);
        }
        if (isPage)
            pageHandlers_.set (placeOf (row.event));
        return true;
    }
    return true; // a function of the handlers' own
}

bool CmCompoData::CheckNeeded (const CmCompoDataField& field, bool isNeeded, CmCompoDataEvent event) const
{
    return !isNeeded || field.handlers.test (placeOf (event)) ||
           CuFail (handlerError,
                   {"Die Handler-Funktion \"[*]_[*]\" wurde nicht gefunden.",
                    "Couldn't find the handler function \"[*]_[*]\"."},
                   CmCompoDataRowOf (event).name, field.variable->config);
}

// Says where the error is.
bool CmCompoData::CheckQtzElements (bool ok) const
{
    if (!ok && !file_.empty ())
        CuFail (0,
                {"In den QTZ-Elementen der Data-Datei \"[*]\" ist ein Fehler aufgetreten.",
                 "An error occurred within the QTZ elements of data file \"[*]\"."},
                file_);
    return ok;
}

// ---- Calling them

bool CmCompoData::CanRunHandler (CmCompoDataEvent event, const CmCompoDataField* field) const
{
    // A field's event looks only at the field's own bits and never falls back on a handler of the
    // form.
    return script_ && !isCheckOnly_ && (field ? field->handlers : pageHandlers_).test (placeOf (event)) &&
           !IsBusy () && !host_->IsScriptRunning () && platform::stopCode () == 0;
}

// True also when there is no handler or it cannot run now; result then keeps what the caller has
// put in, so callers start with an answer that means consent. False means that the handler has
// failed and that this has been reported. A field passed in must have a variable.
bool CmCompoData::CallHandler (CmCompoDataEvent event, CmCompoDataField* field, std::span<const CwSValue> arguments,
                               CwSValue* result)
{
    if (!CanRunHandler (event, field))
        return true;
    // Both objects last until the function returns, so the form still counts as busy while
    // FailHandler reports.
    const Busy busy (*this);
    const CmCompoDataExt::Running running (extension_, event);
    currentVariable_ = field ? field->variable->config : "";

    CwSValue ignored;
    const std::string handler = handlerName (event, currentVariable_);
    if (script_->Call (handler, arguments, result ? *result : ignored))
    {
        // failing_ holds the handlers whose latest call failed, so one success makes the next
        // failure count as a first one again.
        failing_.erase (handler);
        return true;
    }
    // insert tells whether the name is new: at the first failure it is, which gives false; at a
    // second one without a success in between it is not, which gives true.
    hasFailedAgain_ = !failing_.insert (handler).second;
    CheckQtzElements (false);
    return FailHandler (event, field);
}

bool CmCompoData::FailHandler (CmCompoDataEvent event, const CmCompoDataField* field)
{
    const std::string_view name = CmCompoDataRowOf (event).name;
    if (field)
        CuFail (0,
                {"In der [*]-Funktion für Data-Variable \"[*]\" wurde ein Fehler erkannt:",
                 "An error occured within the [*] function for data variable \"[*]\":"},
                name, field->variable->config);
    else
        CuFail (0, {"In der [*]-Funktion wurde ein Fehler erkannt:", "An error occured within the [*] function:"},
                name);
    ReportError (window_);
    return false;
}

void CmCompoData::ReportError (QWidget* window)
{
    CuMsgSink::Report (platform::idOf (window), CuMsgKind::Error, handlerError, 0);
}

bool CmCompoData::CallDataOnInit (CmCompoDataField& field)
{
    return CallHandler (CmCompoDataEvent::Init, &field, {});
}

bool CmCompoData::CallDataOnChange (CmCompoDataField& field, unsigned flags)
{
    const CwSValue argument = CmCompoDataExt::MakeStruct ("DataChange", {CwSValue::Integer (flags)});
    return CallHandler (CmCompoDataEvent::Change, &field, {&argument, 1});
}

// The text that a handler gives says what is wrong with the value.
bool CmCompoData::CallDataOnValidate (CmCompoDataField& field, unsigned flags)
{
    const CwSValue argument = CmCompoDataExt::MakeStruct ("DataValidate", {CwSValue::Integer (flags)});
    // Validate2 is asked only if Validate has neither failed nor complained. A failure has been
    // reported by then; a complaint is only left as a message for the caller.
    for (const CmCompoDataEvent event : {CmCompoDataEvent::Validate, CmCompoDataEvent::Validate2})
    {
        // Made anew for each event: an empty text means no complaint, and it stays empty where no
        // handler runs.
        CwSValue complaint = CwSValue::String ("");
        if (!CallHandler (event, &field, {&argument, 1}, &complaint))
            return false;
        if (complaint.Is (CwSType::String) && !complaint.GetString ().empty ())
            return CuFail (0, "[*]", complaint.GetString ());
    }
    return true;
}

bool CmCompoData::CallDataOnCustomAction (CmCompoDataField& field, std::string_view action)
{
    const CwSValue argument = CmCompoDataExt::MakeStruct ("DataCustomAction", {CwSValue::String (action)});
    return CallHandler (CmCompoDataEvent::CustomAction, &field, {&argument, 1});
}

bool CmCompoData::CallDataOnFindText (CmCompoDataField& field, int mode)
{
    // The text is read from the control at the moment of the call. It has to come before the mode,
    // since the values are given without names.
    const CwSValue argument = CmCompoDataExt::MakeStruct (
        "DataFindText", {CwSValue::String (field.Main ()->GetWndText ()), CwSValue::Integer (mode)});
    return CallHandler (CmCompoDataEvent::FindText, &field, {&argument, 1});
}

// Stops at the first handler that fails; later fields are not called. Fields without a variable or
// not on the page count as passed.
bool CmCompoData::CallChangeAll (unsigned flags, int page)
{
    return std::ranges::all_of (
        fields_, [&] (CmCompoDataField& field)
        { return !field.variable || !IsOnPage (field, page) || CallDataOnChange (field, flags); });
}

bool CmCompoData::CallInitAll (int page)
{
    return std::ranges::all_of (fields_,
                                [&] (CmCompoDataField& field)
                                {
                                    if (!field.variable || !IsOnPage (field, page))
                                        return true;
                                    // The result is kept so that FireInit follows the handler even
                                    // when that has failed. Only then does the failure end the
                                    // loop, and later fields get neither call.
                                    const bool ok = CallDataOnInit (field);
                                    field.Main ()->FireInit ();
                                    return ok;
                                });
}

void CmCompoData::TellTrees (int page, bool isSorted)
{
    for (const CmCompoDataField& field : fields_)
        if (IsOnPage (field, page))
            isSorted ? field.Main ()->FireSort () : field.Main ()->FireSelChanged ();
}

bool CmCompoData::Query (CmCompoDataEvent event)
{
    // A call that does not fail leaves this flag alone, so an old failure would otherwise still be
    // seen by QueryCancel.
    hasFailedAgain_ = false;
    // Consent is the default: without a handler, or with an answer that is no Bool, the form may
    // go on. Only False or a failure refuses.
    CwSValue answer = CwSValue::Bool (true);
    return CallHandler (event, nullptr, {}, &answer) && (!answer.Is (CwSType::Bool) || answer.GetBool ());
}

bool CmCompoData::QueryFinish ()
{
    return Query (CmCompoDataEvent::Finish);
}

// A handler that fails keeps the form open the first time, and lets it go when it fails again at
// the next try. One that answers False can refuse as often as it likes, as Query has cleared the
// flag.
bool CmCompoData::QueryCancel ()
{
    if (Query (CmCompoDataEvent::Cancel))
        return true;
    CuMsgSink::ClearError ();
    return hasFailedAgain_; // then nobody would ever get out
}

// ---- Timers

bool CmCompoData::SetTimer (std::string_view variable, int milliseconds)
{
    CmCompoDataField* const field = variable.empty () ? nullptr : FindVarChecked (variable);
    // An unknown variable gets an empty set rather than the form's handlers, so the test below
    // fails. That test comes before the interval is looked at, so stopping needs a handler too.
    const CmCompoDataEvents handlers = field               ? field->handlers
                                       : variable.empty () ? pageHandlers_
                                                           : CmCompoDataEvents ();
    if (!handlers.test (placeOf (CmCompoDataEvent::Timer)))
        return CuFail (
            handlerError,
            {"Der Timer kann nicht verwendet werden, da die Konfiguration keinen [*]-Einsprungspunkt enthält.",
             "The timer is not available since there is no entry point [*] in this configuration."},
            handlerName (CmCompoDataEvent::Timer, variable));

    // A slot without a name is free, while an empty name is the form's own timer; hence the test
    // for a name before the comparison.
    const auto isOwn = [variable] (const auto& name) { return name && CuStrIEqual (*name, variable); };
    auto timer = std::ranges::find_if (timerNames_, isOwn);
    if (milliseconds <= 0)
    {
        if (timer != timerNames_.end ())
        {
            // The id is firstTimer plus the place of the slot, which OnDataTimer reverses. A taken
            // slot means that timers_ exists, as it is made below right after a slot is first
            // taken.
            timers_->stop (firstTimer + static_cast<int> (timer - timerNames_.begin ()));
            timer->reset ();
        }
        return true;
    }
    // A timer that is already running keeps its slot and id and only gets the new interval;
    // otherwise the first free slot is used.
    if (timer == timerNames_.end ())
        timer = std::ranges::find_if_not (timerNames_, [] (const auto& name) { return name.has_value (); });
    if (timer == timerNames_.end ())
        return CuFail (handlerError, {"Alle verfügbaren Timer sind bereits in Verwendung.",
                                      "All available timers are already in use."});
    *timer = variable;
    if (!timers_)
        timers_ = std::make_unique<UiTimers> ([this] (int id) { OnDataTimer (id); });
    timers_->start (firstTimer + static_cast<int> (timer - timerNames_.begin ()), milliseconds);
    return true;
}

// A tick that comes while a handler of any form's timer runs is lost. A handler that keeps failing would show one
// message after the other, and keep people from everything else.
void CmCompoData::OnDataTimer (int id)
{
    static bool isRunning = false;
    // A copy, because SetTimer below takes the name as a view and empties the slot. A slot that is
    // already empty belongs to a timer stopped before this tick.
    const std::optional<std::string> variable = timerNames_[static_cast<std::size_t> (id - firstTimer)];
    if (isRunning || !variable)
        return;
    const QScopedValueRollback running (isRunning, true);
    // The flag is read only after a failure, when CallHandler has just set it. So the first
    // failure leaves the timer running, and a second in a row stops it.
    if (!CallHandler (CmCompoDataEvent::Timer, variable->empty () ? nullptr : FindField (*variable), {}) &&
        hasFailedAgain_)
        SetTimer (*variable, 0);
}

// ---- Actions of the host

bool CmCompoData::DialogAction (std::string_view action)
{
    // The host's refusal of all actions and its not knowing this one get different messages;
    // Failed adds none here.
    switch (DoDialogAction (action))
    {
    case ActionResult::Done: return true;
    case ActionResult::Failed: return false;
    case ActionResult::NotHere:
        return CuFail (actionError, {"An dieser Stelle können keine Dialog-Aktionen ausgeführt werden.",
                                     "Dialog actions cannot be used in this context."});
    case ActionResult::Unknown: break;
    }
    return CuFail (actionError,
                   {"Die unbekannte Dialog-Aktion \"[*]\" kann von diesem Programm nicht ausgeführt werden.",
                    "The unknown dialog action \"[*]\" cannot be executed by this program."},
                   action);
}

void CmCompoData::DoubleClicked ()
{
    // Calls DoDialogAction directly, since DialogAction would raise an error for an unknown
    // action; the result is ignored.
    DoDialogAction ("(CtrlDblclk)"); // a host that does not know it has no default button
}
