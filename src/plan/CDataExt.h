// The Vx functions, types and constants, by which a script defines its wizard and steers it.
//
// Each of the two engines of a run has an extension of its own: the one that runs Main can only open the wizard; that of
// the wizard holds the model. Most functions are allowed in some entry points only, so the extension knows which ones
// run.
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

// What scripts define for the wizard to call. A name that ends in an underscore has the id of a page or an action behind
// it.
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

    WizardModel model;

    // What all scripts of the process share.
    static CuNameValueList& Globals ();
    static std::string& ArchivePath (); // that the definition came in; empty without one

    // ---- What scripts define. False after a message.

    // The type that DefinePage and DefineAction must give.
    static CwSTypeDesc PageType ();
    static CwSTypeDesc ActionType ();
    bool ReadPageDefinition (std::string_view id, const CwSValue& definition);
    bool ReadActionDefinition (std::string_view id, const CwSValue& definition);

    // Tells the engine about the pages and actions that there are now: each has a constant with its id.
    void ReRegisterConstants (CwScript& engine);

    // Every action refers to pages that exist, and one order suits them all: the pages get it.
    bool ValidateModel ();

    // ---- While the wizard runs

    // Whether the page is shown with the selected action. The state of the window has no say here.
    bool IsActive (const WizardPage& page, bool ignoreHidden = false);

    // Whether an entry point may give this answer; `actions`: the id of an action is one, too.
    bool CheckResult (std::string_view answer, std::initializer_list<std::string_view> accepted, bool actions) const;

    std::bitset<WizardEntryCount> running; // entry points; a change event runs inside the one that has sent it
    WizardPage* runningPage = nullptr;     // whose entry point runs

    struct ChangeEvent
    {
        WizardPage* page;
        std::string event;
    };
    std::vector<ChangeEvent> changeEvents; // to be sent after the entry point

    bool actionsChanged = false; // the window is to be told after the entry point

    WizardLoginData loginData; // for VxGetAuthData

private:
    friend struct VxFunctions;

    WizardServices* window_;
    std::vector<std::string> keptActions_; // removed ones whose constants stay
    std::deque<std::string> constantNames_;
    std::vector<CwSConstDef> constants_;
};
