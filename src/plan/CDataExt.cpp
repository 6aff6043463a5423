#include "plan/CDataExt.h"

#include "base/CuFail.h"
#include "plan/structMembers.h"
#include "script/engine/CwScript.h"
#include "script/loading/CwSProgram.h"

#include <algorithm>
#include <array>

std::string_view WizardEntryName (WizardEntry entry) noexcept
{
    static constexpr std::array<std::string_view, WizardEntryCount> names {"Main",
                                                                           "VxepInitAuth",
                                                                           "VxepCheckAuth",
                                                                           "VxepInit",
                                                                           "VxepDefinePage_",
                                                                           "VxepDefineAction_",
                                                                           "VxepPrepareWizard",
                                                                           "VxepPreInitPage_",
                                                                           "VxepInitPage_",
                                                                           "VxepLeavePage_",
                                                                           "VxepLeaveActionPage",
                                                                           "VxepChangeAction",
                                                                           "VxepChangeEvent_",
                                                                           "VxepCustomAction_",
                                                                           "VxepCustomMenuAction",
                                                                           "VxepGetExtroText",
                                                                           "VxepFinishAction_",
                                                                           "VxepFinish"};
    return names[static_cast<std::size_t> (entry)];
}

std::vector<std::string> FindWizardIds (const CwSProgram& program, WizardEntry entry)
{
    const std::string_view prefix = WizardEntryName (entry);
    std::vector<std::string> ids;
    for (const CwSLoadedFile& file : program.files)
        for (const CwSFunc* const function : file.lists.functions)
            if (CuStartsWith (function->name, prefix) && function->name.size () > prefix.size ())
                ids.emplace_back (function->name.substr (prefix.size ()));
    return ids;
}

CuNameValueList& CDataExt::Globals ()
{
    static CuNameValueList globals;
    return globals;
}

std::string& CDataExt::ArchivePath ()
{
    static std::string path;
    return path;
}

// ---- Types

namespace
{
struct Types
{
    static constexpr CwSType text = CwSType::String, number = CwSType::Integer, flag = CwSType::Bool;
    const CwSTypeDesc texts = CwSTypeDesc::InitList (text), pairs = CwSTypeDesc::InitMap (text, text);

    static CwSTypeDesc Make (std::string_view name, std::initializer_list<CwSMember> members)
    {
        return CwSTypeDesc::InitStruct (name, std::span (members.begin (), members.size ()));
    }

    const CwSTypeDesc page = Make ("VxPage", {{"sTitle", text}, {"sSubtitle", text}, {"iButtonId", number}});
    const CwSTypeDesc combo = Make ("VxCombo", {{"sLabel", text}, {"mssValues", pairs}, {"sActElem", text}});
    const CwSTypeDesc action = Make ("VxAction", {{"sLabel", text},
                                                  {"lsPages", texts},
                                                  {"bNeedsCombo", flag},
                                                  {"bLineFollows", flag},
                                                  {"bSkipAction", flag},
                                                  {"mssActionVar", pairs},
                                                  {"sHeaderLine", text}});
    const CwSTypeDesc data = Make ("VxData", {{"bShowTemplate", flag},
                                              {"bHideClear", flag},
                                              {"lsDataCfg", texts},
                                              {"bHideFocus", flag},
                                              {"bRemoteGetValues", flag}});
    const CwSTypeDesc customAction = Make ("VxCustomAction", {{"sLabel", text}, {"iId", number}});
    const CwSTypeDesc customMenu =
        Make ("VxCustomMenu", {{"sLabel", text}, {"iId", number}, {"sResetMessage", text}});
    const CwSTypeDesc newPage = Make ("VxNewPage", {{"uPage", page},
                                                    {"uData", data},
                                                    {"luCustomAction", CwSTypeDesc::InitList (customAction)},
                                                    {"bHideOnStart", flag},
                                                    {"bSkipPage", flag},
                                                    {"mssPageVar", pairs},
                                                    {"sHelpId", text}});
    const CwSTypeDesc authData = Make ("VxAuthData", {{"bUseProxy", flag},
                                                      {"sProxyServer", text},
                                                      {"iProxyPort", number},
                                                      {"sProxyUser", text},
                                                      {"sProxyPwd", text}});

    const std::array<CwSTypeDesc, 8> all {page, combo, action, data, customAction, customMenu, newPage, authData};
};

const Types& types ()
{
    static const Types only;
    return only;
}
}

std::span<const CwSTypeDesc> CDataExt::Structs () const
{
    return types ().all;
}

CwSTypeDesc CDataExt::PageType ()
{
    return types ().newPage;
}

CwSTypeDesc CDataExt::ActionType ()
{
    return types ().action;
}

// ---- Constants

CDataExt::CDataExt (WizardServices* window) : window_ (window)
{
    RegisterConstants ();
}

void CDataExt::RegisterConstants (CwScript& engine)
{
    RegisterConstants ();
    constantsChanged = true;
    engine.Host ().extensions.UpdateConstants (*this);
}

void CDataExt::OnCheck (const CwSProgram* program)
{
    RegisterConstants ();
    if (!program)
        return;
    for (const std::string& id : FindWizardIds (*program, WizardEntry::DefinePage))
        AddIdConstant ("VxPage", id);
    for (const std::string& id : FindWizardIds (*program, WizardEntry::DefineAction))
        AddIdConstant ("VxAction", id);
}

void CDataExt::AddIdConstant (std::string_view prefix, const std::string& id)
{
    const char* const name = constantTexts_.emplace_back (std::string (prefix) + id).c_str ();
    constants_.push_back ({name, constantTexts_.emplace_back (id).c_str (), nullptr, 0});
}

void CDataExt::RegisterConstants ()
{
    static constexpr std::pair<const char*, CwSFixedValue> fixed[] {
        {"VxContinue", WizardAnswer::Continue.data ()},
        {"VxClose", WizardAnswer::Close.data ()},
        {"VxStay", WizardAnswer::Stay.data ()},
        {"VxReset", WizardAnswer::Reset.data ()},
        {"VxText", std::int64_t {0}},
        {"VxInfo", std::int64_t {1}},
        {"VxWarning", std::int64_t {2}},
        {"VxError", std::int64_t {3}},
        {"VxAuthUser", std::int64_t {WizardLogin::User}},
        {"VxAuthPwd", std::int64_t {WizardLogin::Password}},
        {"VxAuthProxyServer", std::int64_t {WizardLogin::ProxyServer}},
        {"VxAuthProxyPort", std::int64_t {WizardLogin::ProxyPort}},
        {"VxAuthProxyUser", std::int64_t {WizardLogin::ProxyUser}},
        {"VxAuthProxyPwd", std::int64_t {WizardLogin::ProxyPassword}},
        {"VxAuthReuseData", std::int64_t {WizardLogin::ReuseData}},
        {"VxAuthPresetStore", std::int64_t {WizardLogin::PresetStore}},
        {"VxActionModeRadio", std::int64_t {1}},
        {"VxActionModeCombo", std::int64_t {2}},
        {"VxActionModeTree", std::int64_t {3}},
        {"VxActionModeTreeVariable", std::int64_t {4}}};

    constants_.clear ();
    constantTexts_.clear ();
    for (const auto& [name, value] : fixed)
        constants_.push_back ({name, value, nullptr, 0});
    constants_.push_back ({"VxConfigFile", constantTexts_.emplace_back (model.configFile).c_str (), nullptr, 0});
    for (const WizardPage& page : model.pages)
        AddIdConstant ("VxPage", page.id);
    for (const WizardAction& action : model.actions)
        AddIdConstant ("VxAction", action.id);
    for (const std::string& id : keptActions_)
        AddIdConstant ("VxAction", id);
    std::ranges::stable_sort (constants_, CuNameLess (), &CwSConstDef::name);
}

void CDataExt::RemoveAction (const std::string& id, bool keepConstant)
{
    std::erase_if (model.actions, [&] (const WizardAction& action) { return CuStrIEqual (action.id, id); });
    if (keepConstant)
        keptActions_.push_back (id);
}

// ---- Definitions

bool ReadWizardPageText (const CwSValue& structure, WizardPageText& text)
{
    return ReadMember (structure, "sTitle", text.title) && ReadMember (structure, "sSubtitle", text.subtitle) &&
           ReadMember (structure, "iButtonId", text.buttonId);
}

bool ReadWizardDataSettings (const CwSValue& structure, WizardDataSettings& settings)
{
    return ReadMember (structure, "bShowTemplate", settings.showTemplate) &&
           ReadMember (structure, "bHideClear", settings.hideClear) &&
           ReadMember (structure, "bHideFocus", settings.hideFocus) &&
           ReadMember (structure, "bRemoteGetValues", settings.remoteGetValues) &&
           ReadMember (structure, "lsDataCfg", settings.definition);
}

bool CDataExt::ReadActionDefinition (std::string_view id, const CwSValue& definition)
{
    WizardAction action;
    action.id = id;
    bool isSkipped = false;
    if (!ReadMember (definition, "sLabel", action.label) ||
        !ReadMember (definition, "bNeedsCombo", action.needsCombo) ||
        !ReadMember (definition, "bLineFollows", action.lineFollows) ||
        !ReadMember (definition, "bSkipAction", isSkipped) ||
        !ReadMember (definition, "sHeaderLine", action.headerLine) ||
        !ReadMember (definition, "lsPages", action.pages) ||
        !ReadMember (definition, "mssActionVar", action.initialVariables))
        return false;
    action.variables = action.initialVariables;
    if (!isSkipped)
        model.actions.push_back (std::move (action));
    return true;
}

namespace
{
bool readCustomActions (const CwSValue& definition, std::vector<WizardCustomAction>& actions)
{
    CwSValue list;
    if (!ReadMember (definition, "luCustomAction", CwSTypeDesc::InitList (types ().customAction), list))
        return false;
    for (const CwSValue& element : list.Get<CwSList> ().Values ())
    {
        WizardCustomAction action;
        if (!ReadMember (element, "sLabel", action.label) || !ReadMember (element, "iId", action.id))
            return false;
        if (action.label.empty () || action.id < 1)
            action.id = WizardCustomAction::separator;
        else if (const auto known = std::ranges::find (actions, action.id, &WizardCustomAction::id);
                 known != actions.end ())
            return CuFail (211,
                           {"Die CustomAction mit der Id [*] wurde für diese Seite bereits definiert (mit dem Label "
                            "\"[*]\").",
                            "The custom action with id [*] was already defined for this page (with the label "
                            "\"[*]\")."},
                           action.id, known->label);
        if (actions.size () == WizardModel::maxCustomActions)
            return CuFail (211,
                           {"Es können nicht mehr als [*] CustomActions definiert werden.",
                            "There may not be more than [*] custom actions."},
                           WizardModel::maxCustomActions);
        actions.push_back (std::move (action));
    }
    return true;
}
}

bool CDataExt::ReadPageDefinition (std::string_view id, const CwSValue& definition)
{
    WizardPage page;
    page.id = id;
    bool isSkipped = false;
    CwSValue text, data;
    if (!ReadMember (definition, "bHideOnStart", page.hideOnStart) ||
        !ReadMember (definition, "bSkipPage", isSkipped) || !ReadMember (definition, "sHelpId", page.helpId) ||
        !ReadMember (definition, "uPage", types ().page, text) ||
        !ReadMember (definition, "uData", types ().data, data) ||
        !ReadMember (definition, "mssPageVar", page.initialVariables))
        return false;
    if (isSkipped)
        return true;
    if (!ReadWizardPageText (text, page.text) || !ReadWizardDataSettings (data, page.data) ||
        !readCustomActions (definition, page.customActions))
        return false;
    page.isHidden = page.hideOnStart;
    page.variables = page.initialVariables;
    model.pages.push_back (std::move (page));
    return true;
}

// ---- Ids and answers

namespace
{
std::string line (std::string_view prefix, std::string_view name)
{
    return CuFormat ("\n   [*][*]", prefix, name);
}
}

bool CDataExt::CheckIdArg (std::string_view id, IdKind kind) const
{
    std::string known;
    const auto isOneOf = [&] (const auto& records, std::string_view prefix)
    {
        for (const auto& record : records)
        {
            if (CuStrIEqual (record.id, id))
                return true;
            known += line (prefix, record.id);
        }
        return false;
    };
    return (kind == IdKind::Page ? isOneOf (model.pages, "VxPage") : isOneOf (model.actions, "VxAction")) ||
           CuFail (203,
                   {"Die Id \"[*]\" kann von dieser Funktion nicht verarbeitet werden; bitte übergeben Sie eine der "
                    "folgenden Konstanten:[*]",
                    "Id \"[*]\" cannot be processed by this function; please use one of the following constants:[*]"},
                   id, known);
}

bool CDataExt::CheckResult (std::string_view answer, std::initializer_list<std::string_view> accepted,
                            bool actions) const
{
    std::string known;
    for (const std::string_view one : accepted) // "(Stay)" is the value of VxStay
    {
        if (CuStrIEqual (one, answer))
            return true;
        known += line ("Vx", one.substr (1, one.size () - 2));
    }
    if (actions)
        for (const WizardAction& action : model.actions)
        {
            if (CuStrIEqual (action.id, answer))
                return true;
            known += line ("VxAction", action.id);
        }
    return CuFail (
        202,
        {"Der Rückgabewert \"[*]\" der Funktion ist ungültig; bitte geben Sie eine der folgenden Konstanten "
         "zurück:[*]",
         "Invalid function return value \"[*]\"; please return one of the following constants:[*]"},
        answer, known);
}

// ---- While the wizard runs

bool CDataExt::IsActive (const WizardPage& page, bool ignoreHidden) const
{
    const WizardAction* const action = window_->SelectedAction ();
    return action && (ignoreHidden || !page.isHidden) && action->Has (page);
}

WizardPage* CDataExt::CurrentPage (bool ignoreHidden)
{
    if (!runningPage)
        CuFail (110,
                {"Die Funktion versucht, auf die aktuelle Seite zuzugreifen, obwohl dieser Einsprungspunkt keiner "
                 "Seite zugeordnet ist.",
                 "The functions tries to access the current page, while this entry point is not assigned to any "
                 "page."});
    else if (IsActive (*runningPage, ignoreHidden))
        return runningPage;
    else
        CuFail (110,
                {"Die Funktion versucht, auf die aktuelle Seite zuzugreifen, obwohl diese Seite momentan nicht "
                 "verfügbar ist (die Seite ist unsichtbar, oder nicht in der aktuellen Aktion enthalten).",
                 "The function tries to access the current page, while this page is currently not available (the "
                 "page is invisible, or not contained with the current action)."});
    return nullptr;
}

WizardPage* CDataExt::FindLaterPage (std::string_view id)
{
    WizardPage* const page = model.FindPage (id);
    if (!page)
        CuFail (125, {"Die Seite mit der Id \"[*]\" wurde nicht gefunden.", "Page \"[*]\" not found."}, id);
    else if (runningPage && page < runningPage)
        CuFail (
            125,
            {"Die Seite mit der Id \"[*]\" liegt vor der aktuellen Seite und kann daher von dieser Seite aus nicht "
             "verändert werden.",
             "The page with id \"[*]\" precedes the current page and thus cannot be changed by this page."},
            id);
    else if (page == runningPage)
        CuFail (125,
                {"Die Id \"[*]\" bezieht sich auf die aktuelle Seite; diese kann sich aber nicht selber verändern.",
                 "The id \"[*]\" refers to the current page, which cannot change itself."},
                id);
    else if (IsActive (*page, true))
        return page;
    else
        CuFail (
            125,
            {"Die Seite mit der Id \"[*]\" ist nicht sichtbar und kann daher von dieser Seite aus nicht verändert "
             "werden.",
             "The page with id \"[*]\" is invisible and thus cannot be changed by this page."},
            id);
    return nullptr;
}

WizardAction* CDataExt::CurrentAction ()
{
    WizardAction* const action = window_->SelectedAction ();
    if (!action)
        CuFail (114, {"Die Abfrage der aktuellen Aktion ist nicht möglich, da der Benutzer noch keine Aktion "
                      "ausgewählt hat.",
                      "Could not determine the current action, as the user has not selected action."});
    return action;
}

std::span<WizardPage> CDataExt::LaterPages ()
{
    return runningPage ? std::span (runningPage + 1, model.pages.data () + model.pages.size ())
                       : std::span (model.pages);
}

std::span<WizardPage> CDataExt::PagesSoFar ()
{
    return runningPage ? std::span (model.pages.data (), runningPage + 1) : std::span (model.pages);
}
