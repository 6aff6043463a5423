// The window of a running wizard.
//
// It shows the pages that the script has defined, lets the user go through them, has the script do the selected action,
// and shows what came of it. All that is between the user and the script goes through here: the window calls the script
// at its entry points (CWizardScript) and does what it answers; the script asks the window for its services.
//
// A wizard is in one of three states. What would change the page from inside the page (the wish of a form, a double
// click, a command from outside) goes through `whenIdle`, so that no page is left under its own running script.
#pragma once

#include "archive/CwCompRes.h"
#include "dialogs/CuScriptBeat.h"
#include "platform/ui/windows.h"
#include "ui/buttons/CmMenuButton.h"
#include "ui/buttons/CmODButton.h"
#include "wizard/WizardConfig.h"
#include "wizard/frame/CWizardWindow.h"

#include <QTimer>

#include <array>
#include <chrono>
#include <functional>
#include <memory>
#include <optional>

class CDebugDlg;
class CPageAction;
class CPageData;
class CPageExtro;
class CPageLog;
class CPageProgress;
class CPageResults;
class CRemoteThread;
class QSizeGrip;

class CDlg final : public CWizardWindow, public WizardServices, public CmMenuButtonCB
{
public:
    // `run` shows the wizard and returns when it has closed.
    explicit CDlg (const std::string& configFile) : CDlg (configFile, configFile) {}
    CDlg (std::string configFile, std::string givenName); // the script is told the name that was given
    ~CDlg () override;

    // The wizard that is open; null without one.
    static CDlg* Current () noexcept;

    const WizardConfig& Config () const noexcept { return config_; }

    // ---- For the pages

    CWizardScript& Script () noexcept override { return *script_; }
    Phase GetPhase () const noexcept override { return phase_; }
    bool IsScriptRunning () const noexcept override { return lock_ || phase_ == Phase::Executing; }
    bool AsksForAction () const override;
    void OnChoiceChanged () override;
    bool ApplyResult (const std::string& answer, Answer to, CmWizardPage* page = nullptr) override;
    bool DoDialogAction (const CmWizardPage& page, std::string action) override;
    std::string RegistryKey (Key key) const override;
    std::string DontShowEntry (std::string_view question) const override;
    void ReportUnsaved () override;

    // ---- States

    // Shows the page, or the first that the state has.
    void SetPhase (Phase phase, CmWizardPage* page = nullptr);

    // From the start page on, as if nothing had been typed.
    void Reset ();

    // ---- The buttons

    void Press (std::function<void ()> work); // what a button is there for
    void OnNext ();
    void OnBack ();
    void OnExecute ();
    void ReportFailedAction ();
    void OnRestart ();
    void cancelled () override; // asks whether the wizard shall close

    bool CanRestart () const { return !restart_->isHidden (); }

    // The last entry point runs, and everything that is kept until the next time is stored.
    void FinishAndSaveSettings (int answer);

    void LayoutButtons ();
    void UpdateNavButtons ();

    // ---- Pages

    CPageAction& ActionPage () noexcept { return *actionPage_; }
    CPageData* FindDataPage (const WizardPage& page) const noexcept;
    CPageData* CurrentDataPage () const noexcept; // null while another page is shown

    // ---- For the script

    WizardAction* SelectedAction () override;
    std::string ComboValue () override;
    void OnActionsChanged () override;
    void OnActionTextsChanged () override;
    void AddFormValues (const WizardPage& page, CuDataVarList& values) override;
    void RefreshForm (const WizardPage& page) override;
    void UpdatePage (const WizardPage& page) override;
    void ShowProgress (std::span<const std::string_view> steps, int current, std::string_view description) override;
    void SetProgressPageOptions (int buttonId, const WizardTexts& texts) override;
    void SetLogPageOptions (int buttonId, bool showAlways) override;
    void SetResultsPageOptions (int buttonId, bool showAlways, const WizardTexts& texts) override;
    void EnableInput (bool enabled) override;
    void ServeDuringScript (); // what is left to do for the window while a script works
    void OnEntryPoint (std::string_view call) override;
    void ShowDebugDlg (bool show) override;
    void CloseScriptDialogs () override;
    void ReportError (int id) override;
    bool AskLogin (WizardLogin& login, WizardLoginData& data, bool isFirst) override;

protected:
    void prepare () override; // CDlgStart.cpp

    void OnPageChanged () override { UpdateNavButtons (); }
    std::vector<QWidget*> ButtonsBelow () const override;
    void SetDefaultFocus () override;
    bool HandleReturnKey (QWidget& control) override;
    void GoToPage (CmWizardPage& page) override;

    // ---- The options menu: CDlgMenu.cpp
    void OnMenuButton (CmMenuButton& button, UiMenu& menu) override;
    void OnCommand (int command);
    void OnCustomMenu (const WizardMenuEntry& entry);
    void ShowSwitchedOffQuestions ();
    void ShowAbout ();

    void resizeEvent (QResizeEvent* event) override;
    void showEvent (QShowEvent* event) override;
    bool eventFilter (QObject* button, QEvent* event) override;
    void done (int answer) override;

private:
    class Host;

    // Gives what the start has failed with, after a message; 0 is good.
    int Start ();
    std::optional<int> FindOther (); // the same, where a wizard is open already
    void LoadPictures ();
    void SetTexts ();
    void MakePages ();
    void PlaceWindow ();

    void DropLateInput ();
    void ShowThatItWorks ();
    bool HasSeveralPages () const;                    // before the work
    std::array<int, 5> ButtonWidths (int room) const; // of those below, but for the one that starts anew
    bool HasClosingPages () const;                    // the action has left something to read
    void Follow (const std::string& answer, CmWizardPage* page);
    void StartOver (const std::string& action); // an action's id, or "(Reset)"

    bool TakesReturn (const QWidget* control) const;
    CmODButton* ReturnTarget () const; // null: nothing happens
    void UpdateDefaultLook ();

    CDlg* const outer_; // in which this one was opened
    const std::string configFile_, givenName_;
    WizardConfig config_;
    CwCompRes resources_;

    // Members end in the opposite order: nobody calls a script that has gone.
    std::unique_ptr<Host> host_;
    std::unique_ptr<CWizardScript> script_;
    CuScriptBeat beat_; // while one of its functions runs
    std::unique_ptr<CPageAction> actionPage_;
    std::vector<std::unique_ptr<CPageData>> dataPages_; // in the order of the model's
    std::unique_ptr<CPageExtro> extroPage_;
    std::unique_ptr<CPageProgress> progressPage_;
    std::unique_ptr<CPageLog> logPage_;
    std::unique_ptr<CPageResults> resultsPage_;
    std::unique_ptr<CRemoteThread> remote_;

    UiMenu menu_;
    CmODButton *back_, *next_, *finish_, *restart_, *quit_;
    CmMenuButton* options_;
    QSizeGrip* grip_;
    int buttonWidth_ = 100;

    Phase phase_ = Phase::Input;
    std::string pendingResult_;                // what the action has answered, while its messages are shown
    std::optional<platform::InputBlock> lock_; // while an entry point runs
    QTimer worksLonger_;
    std::vector<QWidget*> restingButtons_; // grey until it has ended
    QWidget* focusBefore_ = nullptr;       // one of them
    std::chrono::steady_clock::time_point progressSeen_;
    bool isReady_ = false; // the window has everything it needs
    bool isExecuting_ = false, isStartingOver_ = false;
    bool asksLoginNextTime_ = false; // although the data could be used again
    std::unique_ptr<CDebugDlg> debug_;
};
