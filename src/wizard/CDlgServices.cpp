// What the script asks of the window.
#include "forms/dialogs/CmEmbeddedData.h"
#include "wizard/CDebugDlg.h"
#include "wizard/CDlg.h"
#include "wizard/CDlgHost.h"
#include "wizard/CuLoginPrompt.h"
#include "wizard/pages/action/CPageAction.h"
#include "wizard/pages/data/CPageData.h"
#include "wizard/pages/log/CPageLog.h"
#include "wizard/pages/progress/CPageProgress.h"
#include "wizard/pages/results/CPageResults.h"

#include "platform/desktop/guiThread.h"
#include "report/CuMsgSink.h"
#include "ui/messages/CuStopQuestion.h"

#include <algorithm>
#include <chrono>

WizardAction* CDlg::SelectedAction ()
{
    return actionPage_ ? actionPage_->GetSelectedAction () : nullptr;
}

std::string CDlg::ComboValue ()
{
    return actionPage_ ? actionPage_->GetSelectedComboValue ().value_or ("") : "";
}

void CDlg::OnActionsChanged ()
{
    if (!actionPage_)
        return;
    actionPage_->OnPagesChanged (CmWizardPage::ActionsChanged);
    actionPage_->UpdatePage (); // the script may choose one of them next
    LayoutButtons ();           // and the bar shows the pages of the one that is chosen
}

void CDlg::OnActionTextsChanged ()
{
    if (!actionPage_)
        return;
    actionPage_->MarkTextsChanged ();
    if (CurrentPage () != actionPage_.get ())
        return;
    actionPage_->UpdatePage ();
    UpdateHead ();
}

void CDlg::ShowProgress (std::span<const std::string_view> steps, int current, std::string_view description)
{
    progressPage_->SetSteps (steps, current, description);
    if (phase_ != Phase::Executing)
    {
        focusBefore_ = nullptr; // the page takes it
        EnableInput (true);
        SetPhase (Phase::Executing);
        progressSeen_ = {};
    }
    // To paint takes longer than many a step of the work. What changes faster than anybody reads waits for the beat.
    constexpr std::chrono::milliseconds glance (50);
    if (std::chrono::steady_clock::now () - progressSeen_ < glance)
        return;
    platform::pumpWaiting (); // it is seen now, and the script goes on with its work
    progressSeen_ = std::chrono::steady_clock::now ();
}

void CDlg::SetProgressPageOptions (int buttonId, const WizardTexts& texts)
{
    progressPage_->SetOptions (buttonId, texts);
}

void CDlg::SetLogPageOptions (int buttonId, bool showAlways)
{
    logPage_->SetOptions (buttonId, showAlways);
}

void CDlg::SetResultsPageOptions (int buttonId, bool showAlways, const WizardTexts& texts)
{
    resultsPage_->SetOptions (buttonId, showAlways, texts);
}

void CDlg::EnableInput (bool enabled)
{
    if (enabled == !lock_)
        return;
    if (!enabled)
    {
        constexpr std::chrono::milliseconds unnoticed (300);
        lock_.emplace (this);
        setCursor (Qt::WaitCursor);
        return worksLonger_.start (unnoticed);
    }
    worksLonger_.stop ();
    lock_.reset ();
    unsetCursor ();
    for (QWidget* const button : std::exchange (restingButtons_, {}))
        button->setEnabled (true);
    if (QWidget* const button = std::exchange (focusBefore_, nullptr); button && !IsChangingPage ())
        button->setFocus ();
    UpdateNavButtons ();
}

// Most entry points are over before anybody could press something. Where one takes longer, buttons that do nothing do
// not look as if they did. Meanwhile the window itself has their focus.
void CDlg::ShowThatItWorks ()
{
    if (lock_ && lock_->isCancelled ())
    {
        lock_.emplace (this); // he can ask again
        return CuAskToStop (this);
    }
    if (!restingButtons_.empty ())
        return;
    restingButtons_ = ButtonsBelow ();
    std::erase_if (restingButtons_, [] (const QWidget* button) { return !button->isEnabled (); });
    if (std::ranges::find (restingButtons_, focusWidget ()) != restingButtons_.end ())
    {
        focusBefore_ = focusWidget ();
        setFocus ();
    }
    for (QWidget* const button : restingButtons_)
        button->setEnabled (false);
}

// The page of the progress is there for the user. Before it is shown, what he types is for the page that comes next.
void CDlg::ServeDuringScript ()
{
    if (lock_)
        platform::pumpWithoutInput ();
    else
        platform::pumpWaiting ();
}

void CDlg::OnEntryPoint (std::string_view call)
{
    if (isVisible ())
        beat_.Start (script_->Engine ());
    if (debug_ && debug_->isVisible ())
        debug_->AddEntry (call);
}

void CDlg::ShowDebugDlg (bool show)
{
    if (!show)
        return debug_ && debug_->isVisible () ? debug_->cancelled () : void ();
    if (!debug_ || !debug_->isVisible ())
    {
        debug_ = std::make_unique<CDebugDlg> (this);
        debug_->present ();
        if (!isVisible ()) // the wizard would open above what a script shows while it starts
            whenIdle (
                [this]
                {
                    if (!debug_->isVisible ())
                        return;
                    debug_->hide ();
                    debug_->present ();
                });
    }
    debug_->activateWindow ();
}

void CDlg::ReportError (int id)
{
    CuMsgSink::Report (platform::idOf (this), CuMsgKind::Error, id, 0);
}

void CDlg::AddFormValues (const WizardPage& page, CuDataVarList& values)
{
    if (CPageData* const found = FindDataPage (page))
        found->AddValues (values);
}

void CDlg::RefreshForm (const WizardPage& page)
{
    if (CPageData* const found = FindDataPage (page))
        found->Form ().MarkRefresh ();
}

void CDlg::UpdatePage (const WizardPage& page)
{
    if (CPageData* const found = FindDataPage (page); found && found == CurrentPage ())
        found->UpdatePage ();
    LayoutButtons (); // other pages may have come or gone
}

void CDlg::CloseScriptDialogs ()
{
    beat_.Stop ();
    host_->CloseAllDialogs ();
}

bool CDlg::AskLogin (WizardLogin& login, WizardLoginData& data, bool isFirst)
{
    return CuLoginPrompt (login, RegistryKey (Key::Authentication)).Ask (this, data, isFirst);
}
