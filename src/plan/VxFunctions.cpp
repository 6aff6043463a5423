// The functions of the extension. The table functions.tsv has them with the entry points that allow each, in the order
// in which the refusal names them.
#include "base/CuFail.h"
#include "plan/CDataExt.h"
#include "plan/structMembers.h"
#include "report/CuMsgSink.h"
#include "report/CuScreenPart.h"
#include "script/builtins/common.h"
#include "script/value/CwSStructMan.h"

#include <algorithm>

namespace
{
using enum WizardEntry;

// ---- Where functions are allowed

bool refuse (std::initializer_list<WizardEntry> allowed)
{
    std::string names;
    for (const WizardEntry entry : allowed)
        CuAppendFormat (names, "\n   [*]", WizardEntryName (entry));
    return CuFail (201,
                   {"Diese Funktion darf nur innerhalb der folgenden Einsprungspunkte aufgerufen werden:[*]",
                    "This function may only be called from the following entry points:[*]"},
                   names);
}

template <auto function, WizardEntry... allowed>
bool run (CwSCall& call)
{
    CDataExt* const extension = call.engine->Host ().extensions.Find<CDataExt> ();
    if (call.checkOnly || !extension)
        return true;
    if (sizeof...(allowed) > 0 && !(extension->running[static_cast<std::size_t> (allowed)] || ...))
        return refuse ({allowed...});
    return function (*extension, call);
}

// ---- Arguments

std::optional<std::string> textOrNone (const CwSCall& call, std::size_t i)
{
    return call.Has (i) ? std::optional (std::string (call.Text (i))) : std::nullopt;
}

WizardTexts pageTexts (const CwSCall& call, std::size_t first)
{
    return {textOrNone (call, first), textOrNone (call, first + 1)};
}

int buttonId (const CwSCall& call)
{
    return static_cast<int> (call.Integer (0));
}

void change (std::string& target, const std::optional<std::string>& text)
{
    if (text)
        target = *text;
}

std::vector<std::pair<std::string, std::string>> pairsOf (const CwSValue& map)
{
    std::vector<std::pair<std::string, std::string>> pairs;
    for (const CwSMap::Entry& entry : std::as_const (map.Get<CwSMap> ()))
        pairs.emplace_back (entry.key.GetString (), entry.value.GetString ());
    return pairs;
}

// The action or page that the argument names.
WizardAction* namedAction (CDataExt& extension, const CwSCall& call, std::size_t i)
{
    return extension.CheckIdArg (call.Text (i), CDataExt::IdKind::Action) ? extension.model.FindAction (call.Text (i))
                                                                          : nullptr;
}
WizardPage* namedPage (CDataExt& extension, const CwSCall& call, std::size_t i)
{
    return extension.CheckIdArg (call.Text (i), CDataExt::IdKind::Page) ? extension.model.FindPage (call.Text (i))
                                                                        : nullptr;
}

// ---- The wizard

bool Func_VxShowWizard (CDataExt&, CwSCall& call)
{
    const CuScreenPart* const screen = CuScreenPart::Get ();
    if (screen && screen->showWizard)
        return screen->showWizard (CwSCodePath (call, 0), CwSPath (call, 0));
    return CuScreenPart::TellFailure ();
}

bool Func_VxShowDebugDlg (CDataExt& extension, CwSCall& call)
{
    if (!extension.Window ())
        return CuFail (214, {"Das Hauptfenster ist noch nicht verfügbar, die Funktion kann daher nicht ausgeführt "
                             "werden.",
                             "The program's main window is not available yet, therefore the function cannot be "
                             "executed."});
    extension.Window ()->ShowDebugDlg (call.Bool (0, true));
    return true;
}

bool Func_VxAddButton (CDataExt& extension, CwSCall& call)
{
    extension.model.addedButtons.push_back (buttonId (call));
    return true;
}

bool Func_VxSetExtroPage (CDataExt& extension, CwSCall& call)
{
    return ReadWizardPageText (call[0], extension.model.extroPage.emplace ());
}

bool Func_VxSetCustomMenu (CDataExt& extension, CwSCall& call)
{
    if (extension.running[static_cast<std::size_t> (Main)])
        return CuFail (
            201,
            {"Diese Funktion darf nicht innerhalb der folgenden Einsprungspunkte aufgerufen werden:\n   [*]",
             "This function may not be called form the following entry points:\n   [*]"},
            WizardEntryName (Main));
    std::vector<WizardMenuEntry> menu;
    for (const CwSValue& element : std::as_const (call[0].Get<CwSList> ()).Values ())
    {
        WizardMenuEntry& entry = menu.emplace_back ();
        if (!ReadMember (element, "sLabel", entry.label) || !ReadMember (element, "iId", entry.id) ||
            !ReadMember (element, "sResetMessage", entry.resetMessage))
            return false;
    }
    if (menu.size () > WizardModel::maxMenuEntries)
        return CuFail (213,
                       {"Es können nicht mehr als [*] zusätzliche Menübefehle definiert werden.",
                        "There may not be more than [*] additional menu commands."},
                       WizardModel::maxMenuEntries);
    extension.model.menu = std::move (menu);
    return true;
}

bool Func_VxGetQvkFile (CDataExt&, CwSCall& call)
{
    return call.Return (CDataExt::ArchivePath ());
}

bool Func_VxGetGlobal (CDataExt&, CwSCall& call)
{
    return call.Return (CDataExt::Globals ().Get (call.Text (0)).value_or (""));
}

bool Func_VxSetGlobal (CDataExt&, CwSCall& call)
{
    CDataExt::Globals ().Set (call.Text (0), std::string (call.Text (1)));
    return true;
}

// ---- The login

bool setLogin (CDataExt& extension, WizardLogin login)
{
    if (!(login.fields & WizardLogin::AnyField))
        return CuFail (209, {"Bitte aktivieren Sie mindestens eines der optionalen Eingabefelder.",
                             "Please activate at least one of the optional controls."});
    extension.model.login = std::move (login);
    return true;
}

bool Func_VxSetAuth (CDataExt& extension, CwSCall& call)
{
    WizardLogin login = extension.model.login.value_or (WizardLogin ());
    login.title = call.Text (0);
    login.header = call.Text (1);
    login.fields = (call.Bool (2, true) ? WizardLogin::User : 0) | (call.Bool (3, true) ? WizardLogin::Password : 0);
    login.userName = call.Text (4);
    login.overwriteUser = call.Bool (5);
    return setLogin (extension, std::move (login));
}

bool Func_VxSetAuthEx (CDataExt& extension, CwSCall& call)
{
    return setLogin (extension,
                     {.title = std::string (call.Text (0)),
                      .header = std::string (call.Text (1)),
                      .fields = static_cast<int> (call.Integer (2, WizardLogin::User | WizardLogin::Password)),
                      .userName = std::string (call.Text (3)),
                      .overwriteUser = call.Bool (4),
                      .storeEntry = std::string (call.Text (6)),
                      .reuseKey = textOrNone (call, 5)});
}

bool Func_VxGetAuthData (CDataExt& extension, CwSCall& call)
{
    const WizardLoginData& data = extension.loginData;
    const std::span<CwSValue> members =
        call.result.Create<CwSStruct> (*call.engine->Structs ().FindStruct ("VxAuthData")).Values ();
    members[0].SetBool (data.useProxy);
    members[1].SetString (data.proxyServer);
    members[2].SetInteger (data.proxyPort);
    members[3].SetString (data.proxyUser);
    members[4].SetString (data.proxyPassword);
    return true;
}

// ---- Actions

bool readCombo (const CwSValue& structure, WizardCombo& combo)
{
    CwSValue values;
    if (!ReadMember (structure, "sLabel", combo.label) || !ReadMember (structure, "sActElem", combo.selected) ||
        !ReadMember (structure, "mssValues", CwSTypeDesc::InitMap (CwSType::String, CwSType::String), values))
        return false;
    combo.values = pairsOf (values);
    return true;
}

bool Func_VxSetActionPage (CDataExt& extension, CwSCall& call)
{
    WizardModel& model = extension.model;
    model.combo.reset ();
    model.actionHeader = call.Text (1);
    model.actionLabel = call.Text (2);
    if (const std::int64_t mode = call.Integer (4); mode >= 1 && mode <= 4)
        model.actionMode = static_cast<WizardActionMode> (mode);
    return ReadWizardPageText (call[0], model.actionPage.emplace ()) &&
           (!call.Has (3) || readCombo (call[3], model.combo.emplace ()));
}

bool Func_VxSetActionText (CDataExt& extension, CwSCall& call)
{
    WizardModel& model = extension.model;
    const auto [title, subtitle] = pageTexts (call, 0);
    if (!model.actionPage)
        return CuFail (105, {"Die Aktions-Seite wurde nicht definiert.", "The action page was not defined."});
    change (model.actionPage->title, title);
    change (model.actionPage->subtitle, subtitle);
    change (model.actionHeader, textOrNone (call, 2));
    extension.Window ()->OnActionTextsChanged ();
    return true;
}

bool Func_VxSetCombo (CDataExt& extension, CwSCall& call)
{
    if (!extension.model.combo)
        return CuFail (205, {"Die ComboBox wurde bei der Initialisierung des Wizards nicht aktiviert.",
                             "The combobox was not activated during the wizard's initialization."});
    extension.model.newCombo = {.label = {}, .values = pairsOf (call[0]), .selected = std::string (call.Text (1))};
    return true;
}

bool Func_VxSetActionOrder (CDataExt& extension, CwSCall& call)
{
    std::vector<WizardAction>& actions = extension.model.actions;
    std::vector<const WizardAction*> order;
    const std::span<const CwSValue> ids = std::as_const (call[0].Get<CwSList> ()).Values ();
    for (std::size_t i = 0; i < ids.size (); ++i)
    {
        if (!extension.CheckIdArg (ids[i].GetString (), CDataExt::IdKind::Action))
            return false;
        const WizardAction* const action = extension.model.FindAction (ids[i].GetString ());
        if (std::ranges::find (order, action) != order.end ())
            return CuFail (204,
                           {"Die Liste darf jede Aktion nur einmal angeben; Aktion \"[*]\" wird an Position [*] der "
                            "Liste wiederholt.",
                            "The list may contain each action only once; action \"[*]\" is repeated on list position "
                            "[*]."},
                           action->id, i + 1);
        order.push_back (action);
    }
    for (const WizardAction& action : actions)
        if (std::ranges::find (order, &action) == order.end ())
            order.push_back (&action);
    std::vector<WizardAction> ordered;
    for (const WizardAction* const action : order)
        ordered.push_back (std::move (actions[static_cast<std::size_t> (action - actions.data ())]));
    actions = std::move (ordered);
    return true;
}

bool Func_VxSetActionLine (CDataExt& extension, CwSCall& call)
{
    WizardAction* const action = namedAction (extension, call, 0);
    if (!action)
        return false;
    action->lineFollows = call.Bool (1, action->lineFollows);
    change (action->headerLine, textOrNone (call, 2));
    return true;
}

bool Func_VxActivateAction (CDataExt& extension, CwSCall& call)
{
    WizardAction* const action = namedAction (extension, call, 0);
    if (!action)
        return false;
    if (std::exchange (action->isActive, call.Bool (1, true)) != action->isActive)
        extension.actionsChanged = true;
    return true;
}

bool Func_VxDisableAction (CDataExt& extension, CwSCall& call)
{
    const WizardAction* const action = namedAction (extension, call, 0);
    if (!action)
        return false;
    extension.RemoveAction (std::string (action->id), call.Bool (1));
    extension.RegisterConstants (*call.engine);
    return true;
}

bool Func_VxExistsAction (CDataExt& extension, CwSCall& call)
{
    return call.ReturnBool (extension.model.FindAction (call.Text (0)) != nullptr);
}

bool Func_VxResetAction (CDataExt& extension, CwSCall&)
{
    WizardAction* const action = extension.CurrentAction ();
    if (!action)
        return false;
    for (WizardPage& page : extension.model.pages)
        if (action->Has (page))
        {
            page.isHidden = page.hideOnStart;
            page.variables = page.initialVariables;
        }
    action->variables = action->initialVariables;
    return true;
}

// ---- Data pages

bool Func_VxGetCurrentPage (CDataExt& extension, CwSCall& call)
{
    const WizardPage* const page = extension.CurrentPage (true);
    return page && call.Return (page->id);
}

bool Func_VxChangeDataPage (CDataExt& extension, CwSCall& call)
{
    WizardDataSettings settings;
    WizardPage* const page = ReadWizardDataSettings (call[0], settings) ? extension.CurrentPage (false) : nullptr;
    if (!page)
        return false;
    page->data = std::move (settings);
    extension.Window ()->RefreshForm (*page);
    return true;
}

// A page that the running entry point may change.
WizardPage* laterPage (CDataExt& extension, const CwSCall& call)
{
    return namedPage (extension, call, 0) ? extension.FindLaterPage (call.Text (0)) : nullptr;
}

bool Func_VxSetPageText (CDataExt& extension, CwSCall& call)
{
    WizardPage* const page = laterPage (extension, call);
    if (!page)
        return false;
    const auto [title, subtitle] = pageTexts (call, 1);
    change (page->text.title, title);
    change (page->text.subtitle, subtitle);
    return true;
}

bool Func_VxSetVisibility (CDataExt& extension, CwSCall& call)
{
    WizardPage* const page = laterPage (extension, call);
    return page && call.ReturnBool (std::exchange (page->isHidden, !call.Bool (1)));
}

bool Func_VxGetVisibility (CDataExt& extension, CwSCall& call)
{
    const WizardPage* const page = namedPage (extension, call, 0);
    return page && call.ReturnBool (extension.IsActive (*page));
}

bool Func_VxMarkRefresh (CDataExt& extension, CwSCall&)
{
    const WizardPage* const page = extension.CurrentPage (true);
    if (page)
        extension.Window ()->RefreshForm (*page);
    return page;
}

bool Func_VxSendChangeEvent (CDataExt& extension, CwSCall& call)
{
    for (WizardPage& page : extension.LaterPages ())
        if (!extension.IsActive (page, true))
            continue;
        else if (call.Has (0))
            extension.changeEvents.push_back ({&page, std::string (call.Text (0))});
        else
            extension.Window ()->RefreshForm (page);
    return true;
}

// ---- Values of data pages

std::optional<CuDataVarList> collectValues (CDataExt& extension, const CwSCall& call)
{
    const WizardPage* const wanted = call.Has (0) ? namedPage (extension, call, 0) : nullptr;
    if (call.Has (0) && !wanted)
        return std::nullopt;
    // A hidden page counts where it is asked for, or an entry point of a page asks.
    const bool withHidden = wanted || extension.runningPage;
    CuDataVarList values;
    for (const WizardPage& page : extension.PagesSoFar ())
        if ((!wanted || wanted == &page) && extension.IsActive (page, withHidden))
            extension.Window ()->AddFormValues (page, values);
    return values;
}

CwSValue structOf (const CwDataVar& value)
{
    return CwSMakeStruct ("ccDataVar", {CwSValue::String (value.value), CwSValue::Bool (value.isNull),
                                        CwSValue::String (value.extended.value_or (""))});
}

bool Func_VxGetDataVal (CDataExt& extension, CwSCall& call)
{
    const auto values = collectValues (extension, call);
    if (!values)
        return false;
    CwSPair& map = call.result.Create<CwSPair> ();
    for (const auto& [name, value] : *values)
        map.SetString (name, value.value);
    return true;
}

bool Func_VxGetDataValEx (CDataExt& extension, CwSCall& call)
{
    const auto values = collectValues (extension, call);
    if (!values)
        return false;
    CwSMap& map =
        call.result.Create<CwSMap> (CwSTypeDesc::InitMap (CwSType::String, CwSStructMan::Builtin ("ccDataVar")));
    for (const auto& [name, value] : *values)
        if (!map.Set (CwSValue::String (name), structOf (value)))
            return false;
    return true;
}

bool Func_VxGetInitialDataVal (CDataExt& extension, CwSCall& call)
{
    WizardPage* const page = extension.CurrentPage (false);
    if (!page)
        return false;
    call.result.SetString (page->initialValues.Get (call.Text (0)).value_or (CwDataVar ()).value);
    if (call.Has (1))
        page->initialValues.Set (call.Text (0), {.value = std::string (call.Text (1))});
    return true;
}

bool Func_VxGetInitialDataValEx (CDataExt& extension, CwSCall& call)
{
    WizardPage* const page = extension.CurrentPage (false);
    if (!page)
        return false;
    call.result = structOf (page->initialValues.Get (call.Text (0)).value_or (CwDataVar ()));
    if (!call.Has (1))
        return true;
    CwDataVar value;
    if (!ReadMember (call[1], "sValue", value.value) || !ReadMember (call[1], "bNull", value.isNull) ||
        !ReadMember (call[1], "sExtended", value.extended.emplace ()))
        return false;
    page->initialValues.Set (call.Text (0), std::move (value));
    return true;
}

bool Func_VxSetDataVal (CDataExt& extension, CwSCall& call)
{
    WizardPage* const page = extension.CurrentPage (false);
    if (!page)
        return false;
    const CwDataVar value {std::string (call.Text (1)), call.Bool (2), textOrNone (call, 3)};
    page->initialValues.Set (call.Text (0), value);
    page->presetValues.Set (call.Text (0), value);
    return true;
}

// ---- Variables of pages and actions

CuNameValueList* pageVariables (CDataExt& extension, const CwSCall& call, std::size_t id)
{
    WizardPage* const page = call.Has (id) ? namedPage (extension, call, id) : extension.CurrentPage (false);
    return page ? &page->variables : nullptr;
}

CuNameValueList* actionVariables (CDataExt& extension, const CwSCall& call, std::size_t id)
{
    WizardAction* const action = call.Has (id) ? namedAction (extension, call, id) : extension.CurrentAction ();
    return action ? &action->variables : nullptr;
}

template <auto variables>
bool GetVar (CDataExt& extension, CwSCall& call)
{
    const CuNameValueList* const list = variables (extension, call, 1);
    return list && call.Return (list->Get (call.Text (0)).value_or (""));
}

template <auto variables>
bool SetVar (CDataExt& extension, CwSCall& call)
{
    CuNameValueList* const list = variables (extension, call, 2);
    if (list)
        list->Set (call.Text (0), std::string (call.Text (1)));
    return list;
}

// ---- The closing pages

bool Func_VxProgress (CDataExt& extension, CwSCall& call)
{
    const auto steps = CwSTexts (call, 0);
    const std::int64_t step = call.Integer (1), count = std::ssize (steps);
    if (step > count && count > 0)
        CuMsgSink::NoteForAuthors (CuFormat ({"VxProgress soll den Schritt [*] zeigen, die Liste hat aber nur [*].",
                                              "VxProgress is to show step [*], but the list has only [*]."},
                                             step, count));
    extension.Window ()->ShowProgress (steps, static_cast<int> (step - 1), call.Text (2));
    return true;
}

bool Func_VxLogMsg (CDataExt& extension, CwSCall& call)
{
    const std::int64_t level = call.Integer (1);
    extension.model.log.push_back (
        {.text = std::string (call.Text (0)),
         .level = level >= 0 && level <= 2 ? static_cast<WizardLogLevel> (level) : WizardLogLevel::Error,
         .description = std::string (call.Text (2)),
         .category = std::string (call.Text (3))});
    return true;
}

bool Func_VxResultsMsg (CDataExt& extension, CwSCall& call)
{
    if (call.Text (0).empty ())
        extension.model.results.Remove (call.Text (1));
    else
        extension.model.results.Set (call.Text (1), std::string (call.Text (0)));
    return true;
}

bool Func_VxSetProgressPage (CDataExt& extension, CwSCall& call)
{
    extension.Window ()->SetProgressPageOptions (buttonId (call), pageTexts (call, 1));
    return true;
}

bool Func_VxSetLogPage (CDataExt& extension, CwSCall& call)
{
    extension.Window ()->SetLogPageOptions (buttonId (call), call.Bool (1));
    return true;
}

bool Func_VxSetResultsPage (CDataExt& extension, CwSCall& call)
{
    extension.Window ()->SetResultsPageOptions (buttonId (call), call.Bool (1), pageTexts (call, 2));
    return true;
}

// ---- The table

constexpr auto& Func_VxGetPageVar = GetVar<pageVariables>;
constexpr auto& Func_VxSetPageVar = SetVar<pageVariables>;
constexpr auto& Func_VxGetActionVar = GetVar<actionVariables>;
constexpr auto& Func_VxSetActionVar = SetVar<actionVariables>;

constexpr CwSFuncDef functions[] = {
#include "plan/functions.inc"
};
}

std::span<const CwSFuncDef> CDataExt::Functions () const
{
    return functions;
}
