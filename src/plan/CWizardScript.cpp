#include "plan/CWizardScript.h"

#include "base/CuFail.h"
#include "script/engine/CwSBody.h"

#include <algorithm>
#include <unordered_set>

CWizardScript::CWizardScript (CwScriptAdd& host, WizardServices& window)
    : host_ (host), window_ (window), extension_ (&window), engine_ (CwScript::Globals::Lasting, &host)
{
    engine_.ForbidEnd ();
}

CWizardScript::~CWizardScript ()
{
    const CuMsgSuppress quiet;
    End ();
    host_.extensions.Detach (extension_);
}

bool CWizardScript::End ()
{
    return !std::exchange (isPrepared_, false) || engine_.FinishRun (true) ||
           CuFail (0, {"Beim Abschluß des Programms ist ein Fehler aufgetreten.",
                       "An error occured during program termination."});
}

// ---- Calls

namespace
{
constexpr CuText invalidAnswer {"Die Funktion \"[*]\" hat ungültige Daten zurückgegeben:",
                                "The function \"[*]\" returned invalid data:"};

// As people read it in the list of calls. A password stays secret.
std::string shownCall (WizardEntry entry, const std::string& name, std::span<const CwSValue> arguments)
{
    CuStrBuf text;
    text.AppendFormat ("[*] (", name);
    for (std::size_t i = 0; i < arguments.size (); ++i)
    {
        const CwSValue& value = arguments[i];
        text.Append (i == 0 ? "" : ", ");
        if (entry == WizardEntry::CheckAuth && i == 1)
            text.Append ("\"***\"");
        else if (value.Is (CwSType::String))
            text.AppendScriptLiteral (value.GetString (), true, true);
        else if (value.Is (CwSType::Bool))
            text.Append (value.GetBool () ? "true" : "false");
        else
            text.AppendNumber (value.GetInteger ());
    }
    text.AppendChar (')');
    return text.Detach ();
}
}

// Keeps the user's hands off the window, runs the function and then the change events that it has sent.
bool CWizardScript::Run (WizardEntry entry, std::string_view id, std::initializer_list<CwSValue> arguments,
                         CwSTypeDesc type, CwSValue* result, WizardPage* page)
{
    const std::string name = std::string (WizardEntryName (entry)).append (id);
    const auto outerRunning = extension_.running;
    WizardPage* const outerPage = std::exchange (extension_.runningPage, page);
    extension_.running.set (static_cast<std::size_t> (entry));
    if (depth_++ == 0)
        window_.EnableInput (false);

    const bool ok =
        RunFunction (name, arguments, shownCall (entry, name, arguments), type, result) && SendChangeEvents ();
    if (std::exchange (extension_.actionsChanged, false))
        window_.OnActionsChanged ();

    extension_.running = outerRunning;
    extension_.runningPage = outerPage;
    if (--depth_ > 0)
        return ok;
    window_.EnableInput (true);
    if (ok && page)
        window_.UpdatePage (*page); // no form is built anew while a script runs
    return ok;
}

bool CWizardScript::RunFunction (const std::string& name, std::span<const CwSValue> arguments,
                                 const std::string& shown, CwSTypeDesc type, CwSValue* result)
{
    if (CwScript::WasInterrupted ())
        return false;
    if (!runningName_.empty ())
        return CuFail (128,
                       {"Ungültige Rekursion der QTZ-Einsprungspunkte erkannt: im Rahmen von \"[*]\" wird versucht, "
                        "\"[*]\" aufzurufen.",
                        "Invalid recursion of QTZ entry points detected: currently \"[*]\" is executed, so \"[*]\" "
                        "cannot be called now."},
                       runningName_, name);
    if (!std::exchange (isPrepared_, true) && !engine_.PrepareProgram (program_))
        return false;

    if (std::exchange (extension_.constantsChanged, false))
        engine_.ForgetNames ();
    window_.OnEntryPoint (shown);
    extension_.changeEvents.clear ();
    runningName_ = name;
    CwSValue value;
    // A function that was left early has no answer.
    const bool ok = engine_.CallByName (name, arguments, value) && !CwScript::WasInterrupted ();
    runningName_.clear ();
    window_.CloseScriptDialogs ();
    // Not where the error is in a function that it calls.
    if (const CwSScriptFunction* const function = engine_.FindFunction (name);
        !ok && (!function || function->node->parameters.size () != arguments.size ()))
        CuMsgLines::Buffer (0).AppendFormat (
            {"\nDer Wizard ruft sie so auf: [*]", "\nThe wizard calls it like this: [*]"}, shown);
    if (!ok || !result)
        return ok;
    *result = std::move (value);
    return CwSValue::ConvertToType (0, *result, type) || CuFail (0, invalidAnswer, name);
}

bool CWizardScript::SendChangeEvents ()
{
    for (const auto& [page, event] : std::exchange (extension_.changeEvents, {}))
    {
        if (!extension_.IsActive (*page, true))
            continue;
        extension_.model.newCombo.reset ();
        if (!Run (WizardEntry::ChangeEvent, page->id, {CwSValue::String (event)}, {}, nullptr, page))
            return Report (WizardEntry::ChangeEvent, 122);
    }
    return true;
}

namespace
{
void setHeadline (WizardEntry entry)
{
    CuThreadContext::Get ().message.Assign (
        CuFormat ({"Beim Aufruf der Funktion \"[*]\" des Skriptes ist ein Fehler aufgetreten.",
                   "An error occurred in the function \"[*]\"."},
                  WizardEntryName (entry)));
}
}

// Gives false. After a request to end nobody is asked to read anything.
bool CWizardScript::Report (WizardEntry entry, int id)
{
    if (CwScript::WasInterrupted ())
        return false;
    setHeadline (entry);
    window_.ReportError (id);
    return false;
}

CwSValue CWizardScript::ActionId () const
{
    const WizardAction* const action = window_.SelectedAction ();
    return CwSValue::String (action ? action->id : "");
}

// ---- Data pages

void CWizardScript::PreInitPage (WizardPage& page)
{
    if (IsActive (page) && !Run (WizardEntry::PreInitPage, page.id, {ActionId (), ComboValue ()}, {}, nullptr, &page))
        Report (WizardEntry::PreInitPage, 101);
}

void CWizardScript::InitPage (WizardPage& page, bool build, bool reload)
{
    if (!IsActive (page))
        return;
    page.presetValues.Clear ();
    hasShownPage = true;
    if (!Run (WizardEntry::InitPage, page.id,
              {CwSValue::Bool (build), CwSValue::Bool (reload), ActionId (), ComboValue ()}, {}, nullptr, &page))
        Report (WizardEntry::InitPage, 101);
}

bool CWizardScript::CustomAction (WizardPage& page, int id)
{
    if (!IsActive (page))
        return true;
    Model ().newCombo.reset ();
    return Run (WizardEntry::CustomAction, page.id, {ActionId (), ComboValue (), CwSValue::Integer (id)}, {}, nullptr,
                &page) ||
           Report (WizardEntry::CustomAction, 122);
}

// A misspelt answer would take the user back to the first page without a word.
std::optional<std::string> CWizardScript::AskToLeave (WizardEntry entry, std::string_view id, WizardPage* page)
{
    CwSValue answer;
    if (Run (entry, id, {ActionId (), ComboValue ()}, CwSType::String, &answer, page) &&
        extension_.CheckResult (
            answer.GetString (),
            {WizardAnswer::Continue, WizardAnswer::Close, WizardAnswer::Stay, WizardAnswer::Reset}, true))
        return std::string (answer.GetString ());
    Report (entry, 122);
    return std::nullopt;
}

std::optional<std::string> CWizardScript::LeavePage (WizardPage& page)
{
    return IsActive (page) ? AskToLeave (WizardEntry::LeavePage, page.id, &page)
                           : std::string (WizardAnswer::Continue);
}

// Scripts with a single action can lack the function: their page shows only where an entry of its box is missing.
std::optional<std::string> CWizardScript::LeaveActionPage ()
{
    if (Model ().actions.size () == 1 && !engine_.FindFunction (WizardEntryName (WizardEntry::LeaveActionPage)))
        return std::string (WizardAnswer::Continue);
    return AskToLeave (WizardEntry::LeaveActionPage, {}, nullptr);
}

// ---- The wizard as a whole

void CWizardScript::ChangeAction ()
{
    const CwSValue action = ActionId (), combo = ComboValue ();
    if (lastChoice_ && CuStrIEqual (lastChoice_->first, action.GetString ()) &&
        lastChoice_->second == combo.GetString ())
        return;
    lastChoice_.emplace (action.GetString (), combo.GetString ());
    if (engine_.FindFunction (WizardEntryName (WizardEntry::ChangeAction)) &&
        !Run (WizardEntry::ChangeAction, {}, {action, combo}))
        Report (WizardEntry::ChangeAction, 122);
}

void CWizardScript::ForgetLastAction ()
{
    lastChoice_.reset ();
}

bool CWizardScript::CustomMenuAction (int id)
{
    Model ().newCombo.reset ();
    return Run (WizardEntry::CustomMenuAction, {}, {CwSValue::Integer (id)}) ||
           Report (WizardEntry::CustomMenuAction, 122);
}

std::string CWizardScript::GetExtroText ()
{
    CwSValue text;
    if (!Model ().extroPage)
        return {};
    if (Run (WizardEntry::GetExtroText, {}, {ActionId (), ComboValue ()}, CwSType::String, &text))
        return std::string (text.GetString ());
    Report (WizardEntry::GetExtroText, 126);
    return {};
}

std::string CWizardScript::ListModules () const
{
    const auto find = [] (CwSDoc documentation, CwSDocTag tag)
    {
        const auto found = std::ranges::find (documentation, tag, &CwSDocEntry::tag);
        return found == documentation.end () ? std::string_view () : found->text;
    };
    std::string list;
    for (const CwSLoadedFile& file : program_.files)
    {
        const CwSDoc description = file.lists.description ? file.lists.description->documentation : CwSDoc ();
        const CwSDoc latest = file.lists.versions.empty () ? CwSDoc () : file.lists.versions.back ()->documentation;
        const std::string_view title = find (description, CwSDocTag::Title),
                               version = find (latest, CwSDocTag::Version),
                               date = find (version.empty () ? description : latest, CwSDocTag::Date);
        if (title.empty () && version.empty () && date.empty ())
            continue;
        list += title.empty () ? std::string_view (file.name) : title;
        if (!version.empty ())
            CuAppendFormat (list, " [*]", version);
        if (!date.empty ())
            CuAppendFormat (list, " ([*])", date);
        list += '\n';
    }
    return list;
}

std::optional<std::string> CWizardScript::FinishAction ()
{
    WizardModel& model = Model ();
    model.log.clear ();
    model.results.Clear ();
    model.newCombo.reset ();
    const WizardAction* const action = extension_.CurrentAction ();
    CwSValue answer;
    if (!action || !Run (WizardEntry::FinishAction, action->id, {ComboValue ()}, CwSType::String, &answer) ||
        !extension_.CheckResult (answer.GetString (), {WizardAnswer::Close, WizardAnswer::Stay, WizardAnswer::Reset},
                                 true))
        return std::nullopt;
    return std::string (answer.GetString ());
}

void CWizardScript::ReportFailedAction ()
{
    Report (WizardEntry::FinishAction, 121);
}

bool CWizardScript::Finish ()
{
    return !isDefined_ || Run (WizardEntry::Finish, {}, {});
}

// ---- The start

CWizardScript::Started CWizardScript::Start (const std::string& file, bool showActionAlways)
{
    extension_.RegisterConstants (engine_); // the name of the configuration file is one
    if (!host_.extensions.Attach (extension_))
    {
        failure_ = CannotAttach;
        return Started::Failed;
    }
    if (!engine_.LoadScriptFile (file, program_) || !FindIds () || !CheckEntryPoints ())
    {
        failure_ = CannotLoad;
        return Started::Failed;
    }

    const auto wantsTo = Ask (WizardEntry::InitAuth);
    if (!wantsTo.value_or (false))
        return wantsTo ? Started::Ended : Started::Failed;
    if (const Started login = Login (); login != Started::Ready)
        return login;
    const auto wantsStill = Ask (WizardEntry::Init);
    if (!wantsStill.value_or (false))
        return wantsStill ? Started::Ended : Started::Failed;

    isDefined_ = true;
    const bool ok = Define (WizardEntry::DefinePage, pageIds_) && Define (WizardEntry::DefineAction, actionIds_) &&
                    Run (WizardEntry::PrepareWizard, {}, {}) && Model ().Check (showActionAlways);
    return ok ? Started::Ready : Started::Failed;
}

// The pages and actions are those that the script has functions for.
bool CWizardScript::FindIds ()
{
    pageIds_ = FindWizardIds (program_, WizardEntry::DefinePage);
    actionIds_ = FindWizardIds (program_, WizardEntry::DefineAction);
    for (const CwSLoadedFile& file : program_.files)
        for (const CwSFunc* const function : file.lists.functions)
            for (const WizardEntry entry : {WizardEntry::DefinePage, WizardEntry::DefineAction})
                if (const std::string_view prefix = WizardEntryName (entry); CuStrIEqual (function->name, prefix))
                {
                    CuFail (129,
                            {"Fehlende Id hinter dem Funktionsnamen-Präfix \"[*]\".",
                             "Missing id after the function name's prefix \"[*]\"."},
                            prefix);
                    return CuFail (0,
                                   {"Der folgende Fehler wurde erkannt bei Funktion \"[*]\" in Datei \"[*]\":",
                                    "The following error was found at function \"[*]\" in file \"[*]\":"},
                                   function->name, file.path);
                }
    return true;
}

bool CWizardScript::CheckEntryPoints () const
{
    std::unordered_set<std::string_view, CuNameHash, CuNameEqual> defined;
    for (const CwSLoadedFile& file : program_.files)
        for (const CwSFunc* const function : file.lists.functions)
            defined.insert (function->name);
    const auto check = [&] (WizardEntry entry, const std::string& id, const CuText& message)
    {
        const std::string name = std::string (WizardEntryName (entry)) + id;
        return defined.contains (name) || CuFail (129, message, name, id);
    };
    for (const std::string& id : pageIds_)
        for (const WizardEntry entry : {WizardEntry::LeavePage, WizardEntry::PreInitPage, WizardEntry::InitPage,
                                        WizardEntry::CustomAction, WizardEntry::ChangeEvent})
            if (!check (entry, id,
                        {"Fehlender Einsprungspunkt \"[*]\" für die Seite mit der Id \"[*]\".",
                         "Missing entry point \"[*]\" for the page with id \"[*]\"."}))
                return false;
    return std::ranges::all_of (actionIds_,
                                [&] (const std::string& id)
                                {
                                    return check (WizardEntry::FinishAction, id,
                                                  {"Fehlender Einsprungspunkt \"[*]\" für die Aktion mit der Id "
                                                   "\"[*]\".",
                                                   "Missing entry point \"[*]\" for the action with id \"[*]\"."});
                                });
}

// Whether the script wants to go on; nothing after a message.
std::optional<bool> CWizardScript::Ask (WizardEntry entry)
{
    CwSValue answer;
    return Run (entry, {}, {}, CwSType::Bool, &answer) ? std::optional (answer.GetBool ()) : std::nullopt;
}

// Until the script accepts what the user enters.
CWizardScript::Started CWizardScript::Login ()
{
    if (!Model ().login)
        return Started::Ready;
    WizardLoginData data;
    for (bool isFirst = true;; isFirst = false)
    {
        if (!window_.AskLogin (*Model ().login, data, isFirst))
            return Started::Ended;
        const std::string answer = CheckLogin (data);
        if (CuStrIEqual (answer, WizardAnswer::Continue))
            return Started::Ready;
        if (CuStrIEqual (answer, WizardAnswer::Close))
            return Started::Ended;
        if (CuStrIEqual (answer, WizardAnswer::Reset)) // a name that has no field is the script's
            data = {.user = Model ().login->fields & WizardLogin::User ? std::string () : data.user};
    }
}

std::string CWizardScript::CheckLogin (const WizardLoginData& data)
{
    extension_.loginData = data;
    CwSValue answer;
    const bool ok =
        Run (WizardEntry::CheckAuth, {}, {CwSValue::String (data.user), CwSValue::String (data.password)},
             CwSType::String, &answer) &&
        extension_.CheckResult (
            answer.GetString (),
            {WizardAnswer::Continue, WizardAnswer::Close, WizardAnswer::Stay, WizardAnswer::Reset}, false);
    extension_.loginData = {};
    if (ok)
        return std::string (answer.GetString ());
    Report (WizardEntry::CheckAuth, 127);
    return std::string (WizardAnswer::Stay);
}

bool CWizardScript::Define (WizardEntry entry, std::span<const std::string> ids)
{
    const bool isPage = entry == WizardEntry::DefinePage;
    for (const std::string& id : ids)
    {
        CwSValue definition;
        if (!Run (entry, id, {}, isPage ? CDataExt::PageType () : CDataExt::ActionType (), &definition))
            return false;
        if (!(isPage ? extension_.ReadPageDefinition (id, definition)
                     : extension_.ReadActionDefinition (id, definition)))
            return CuFail (0, invalidAnswer, std::string (WizardEntryName (entry)) + id);
    }
    extension_.RegisterConstants (engine_);
    return true;
}
