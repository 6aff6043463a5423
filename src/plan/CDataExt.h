// The Vx functions, types and constants, by which a script defines its wizard and steers it.
//
// Each of the two engines of a run has an extension of its own: the one that runs Main can only open the wizard; that
// of the wizard holds the model. Most functions are allowed in some entry points only, so the extension knows which
// ones run.
#pragma once

#include "plan/WizardServices.h"
#include "script/catalogue/CwSConstDef.h"
#include "script/extension/CwScriptExt.h"

#include <bitset>
#include <cstddef>
#include <deque>
#include <initializer_list>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

class CwScript;
class CwSValue;

// What scripts define for the wizard to call. A name that ends in an underscore has the id of a page or an action
// behind it.
enum class WizardEntry
{
    Main,
    InitAuth,
    CheckAuth,
    Init,
    DefinePage,
    DefineAction,
    PrepareWizard,
    PreInitPage,
    InitPage,
    LeavePage,
    LeaveActionPage,
    ChangeAction,
    ChangeEvent,
    CustomAction,
    CustomMenuAction,
    GetExtroText,
    FinishAction,
    Finish
};
inline constexpr std::size_t WizardEntryCount = static_cast<std::size_t> (WizardEntry::Finish) + 1;

std::string_view WizardEntryName (WizardEntry entry) noexcept; // "VxepInitPage_"

// The ids of the pages or actions that a program defines: for each there is a function of that entry.
std::vector<std::string> FindWizardIds (const CwSProgram& program, WizardEntry entry);

// What an entry point may answer besides the id of an action.
namespace WizardAnswer
{
inline constexpr std::string_view Continue = "(Continue)", Stay = "(Stay)", Close = "(Close)", Reset = "(Reset)";
}

class CDataExt : public CwScriptExt
{
public:
    // Without a window it serves a script's Main.
    explicit CDataExt (WizardServices* window = nullptr);

    std::span<const CwSFuncDef> Functions () const override;
    std::span<const CwSTypeDesc> Structs () const override;
    std::span<const CwSConstDef> Constants () const override { return constants_; }
    void OnCheck (const CwSProgram* program) override;

    WizardServices* Window () const noexcept { return window_; }
    WizardModel model;

    // What all scripts of the process share.
    static CuNameValueList& Globals ();
    static std::string& ArchivePath (); // that the definition came in; empty without one

    // ---- What scripts define. False after a message.

    // The types that the functions of the script must give.
    static CwSTypeDesc PageType ();
    static CwSTypeDesc ActionType ();
    bool ReadPageDefinition (std::string_view id, const CwSValue& definition);
    bool ReadActionDefinition (std::string_view id, const CwSValue& definition);

    // Each page and each action has a constant with its id. To be called when there are others.
    void RegisterConstants (CwScript& engine);

    // Takes an action away; its constant may stay.
    void RemoveAction (const std::string& id, bool keepConstant);

    // ---- Ids and answers from scripts. False or null after a message.

    enum class IdKind
    {
        Page,
        Action
    };
    bool CheckIdArg (std::string_view id, IdKind kind) const;

    // Whether an entry point may give this answer; `actions`: the id of an action is one, too.
    bool CheckResult (std::string_view answer, std::initializer_list<std::string_view> accepted, bool actions) const;

    // ---- While the wizard runs. Null after a message.

    // Whether the page is shown with the selected action. The state of the window has no say here.
    bool IsActive (const WizardPage& page, bool ignoreHidden = false) const;

    WizardPage* CurrentPage (bool ignoreHidden);     // whose entry point runs
    WizardPage* FindLaterPage (std::string_view id); // one that the running entry point may change
    WizardAction* CurrentAction ();                  // that is selected

    // The pages behind the one whose entry point runs, up to it, or all without one.
    std::span<WizardPage> LaterPages ();
    std::span<WizardPage> PagesSoFar ();

    std::bitset<WizardEntryCount> running; // entry points; a change event runs inside the one that has sent it
    WizardPage* runningPage = nullptr;

    struct ChangeEvent
    {
        WizardPage* page;
        std::string event;
    };
    std::vector<ChangeEvent> changeEvents; // to be sent after the entry point

    bool actionsChanged = false;   // the window is to be told after the entry point
    bool constantsChanged = false; // and the engine before the next one

    WizardLoginData loginData; // for VxGetAuthData

private:
    void RegisterConstants ();
    void AddIdConstant (std::string_view prefix, const std::string& id);

    WizardServices* window_;
    std::vector<std::string> keptActions_; // removed ones whose constants stay
    std::deque<std::string> constantTexts_;
    std::vector<CwSConstDef> constants_;
};

// The record of a structure, read into the program's own.
bool ReadWizardPageText (const CwSValue& structure, WizardPageText& text);
bool ReadWizardDataSettings (const CwSValue& structure, WizardDataSettings& settings);
