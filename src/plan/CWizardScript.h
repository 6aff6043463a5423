// The script of a running wizard: loaded once, called at its entry points, and finished with the wizard.
//
// Nothing here needs a window. The window of the wizard owns one of these, calls the operations below at their moments
// and acts on the answers; what the script wants of the window goes through WizardServices.
//
// Entry points never run inside each other: one that is called while another runs fails with a message. Failures are
// reported through the window before a call returns, unless said otherwise.
#pragma once

#include "plan/CDataExt.h"
#include "script/engine/CwScript.h"
#include "script/loading/CwSProgram.h"

#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

class CWizardScript
{
public:
    // The host and the window must live longer.
    CWizardScript (CwScriptAdd& host, WizardServices& window);
    ~CWizardScript ();

    WizardModel& Model () noexcept { return extension_.model; }
    CwScript& Engine () noexcept { return engine_; } // for the forms of its pages

    // ---- The start: loads the script, asks for the login, lets the script define its wizard and checks that.

    // What the window ends with when the script cannot be used. The messages wait to be reported.
    enum StartFailure
    {
        CannotAttach = 103,
        CannotLoad = 104, // or an entry point is missing
        BadDefinition = 117
    };
    enum class Started
    {
        Ready,
        Ended, // the script or the user does not want to: the wizard closes without a word
        Failed
    };
    Started Start (const std::string& file, bool showActionAlways);
    StartFailure Failure () const noexcept { return failure_; }

    // ---- Data pages

    // Whether the page belongs to the selected action and is not hidden.
    bool IsActive (const WizardPage& page) const { return extension_.IsActive (page); }

    void PreInitPage (WizardPage& page);                       // before its form is built anew
    void InitPage (WizardPage& page, bool build, bool reload); // before it is shown
    bool CustomAction (WizardPage& page, int id);
    bool hasShownPage = false; // until somebody forgets it

    // What to do instead of leaving the page, or WizardAnswer::Continue. Nothing after a failure: the page stays.
    std::optional<std::string> LeavePage (WizardPage& page);
    std::optional<std::string> LeaveActionPage ();

    // ---- The wizard as a whole

    void ChangeAction ();     // calls the script when the choice differs from that of the last call
    void ForgetLastAction (); // the next call counts as a change
    bool CustomMenuAction (int id);
    std::string GetExtroText (); // empty without one

    // The files of the script that say what they are, a line each with its version and date.
    std::string ListModules () const;

    // Does the work. Gives what to do then; nothing after a failure, whose messages the caller reports when the window
    // is back at the input.
    std::optional<std::string> FinishAction ();
    void ReportFailedAction ();

    // The last entry point, where the wizard had begun to define itself; false after messages that the caller reports.
    bool Finish ();

    // Ends the run of the script. False after messages that the caller reports; without this call nobody hears them.
    bool End ();

private:
    bool Run (WizardEntry entry, std::string_view id, std::initializer_list<CwSValue> arguments,
              CwSTypeDesc type = {}, CwSValue* result = nullptr, WizardPage* page = nullptr);
    bool RunFunction (const std::string& name, std::span<const CwSValue> arguments, const std::string& shown,
                      CwSTypeDesc type, CwSValue* result);
    bool SendChangeEvents ();
    bool Report (WizardEntry entry, int id);

    bool FindIds ();
    bool CheckEntryPoints () const;
    std::optional<std::string> AskToLeave (WizardEntry entry, std::string_view id, WizardPage* page);
    std::optional<bool> Ask (WizardEntry entry);
    Started Login ();
    std::string CheckLogin (const WizardLoginData& data);
    bool Define (WizardEntry entry, std::span<const std::string> ids);

    CwSValue ActionId () const;
    CwSValue ComboValue () const { return CwSValue::String (window_.ComboValue ()); }

    CwScriptAdd& host_;
    WizardServices& window_;
    CDataExt extension_;
    CwScript engine_;
    CwSProgram program_;
    StartFailure failure_ = BadDefinition;
    std::vector<std::string> pageIds_, actionIds_; // of the functions that define them
    bool isPrepared_ = false, isDefined_ = false;
    int depth_ = 0;
    std::string runningName_;                                       // of the function that runs
    std::optional<std::pair<std::string, std::string>> lastChoice_; // action and value of the box
};
