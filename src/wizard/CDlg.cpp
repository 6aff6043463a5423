#include "wizard/CDlg.h"

#include "base/CuStr.h"
#include "platform/desktop/guiThread.h"
#include "platform/ui/controls.h"
#include "platform/ui/metrics.h"
#include "platform/ui/text.h"
#include "ui/messages/CuStopQuestion.h"
#include "ui/messages/CwMsgBox.h"
#include "ui/state/CuWindowState.h"
#include "wizard/CDebugDlg.h"
#include "wizard/CDlgHost.h"
#include "wizard/CRemoteThread.h"
#include "wizard/CuLoginPrompt.h"
#include "wizard/frame/CWizardButton.h"
#include "wizard/pages/action/CPageAction.h"
#include "wizard/pages/data/CPageData.h"
#include "wizard/pages/extro/CPageExtro.h"
#include "wizard/pages/log/CPageLog.h"
#include "wizard/pages/log/CuLogRows.h"
#include "wizard/pages/progress/CPageProgress.h"
#include "wizard/pages/results/CPageResults.h"

#include <QAccessible>
#include <QApplication>
#include <QCheckBox>
#include <QRadioButton>
#include <QSizeGrip>

#include <algorithm>
#include <numeric>

namespace
{
CDlg* current = nullptr;

constexpr int gap = 10, rightMargin = 12, smallestHeight = 480, gripSize = 12;

// What other programs know the buttons by.
enum Control
{
    QuitButton = 2,
    SizeGrip = 1000,
    BackButton = 1001,
    NextButton = 1002,
    FinishButton = 1003,
    OptionsButton = 1004,
    RestartButton = 1005
};

bool canPress (const QAbstractButton& button)
{
    return button.isVisible () && button.isEnabled ();
}
}

CDlg::CDlg (std::string configFile, std::string givenName)
    : outer_ (std::exchange (current, this)),
      configFile_ (std::move (configFile)),
      givenName_ (std::move (givenName)),
      back_ (new CmODButton (this)),
      next_ (new CmODButton (this)),
      finish_ (new CmODButton (this)),
      restart_ (new CmODButton (this)),
      quit_ (new CmODButton (this)),
      options_ (new CmMenuButton (
          this, {}, &menu_, [this] (int command) { OnCommand (command); }, this)),
      grip_ (new QSizeGrip (this))
{
    const auto bind = [this] (QAbstractButton& button, Control id, void (CDlg::*handler) ())
    {
        platform::setControlId (button, id);
        button.installEventFilter (this);
        connect (&button, &QAbstractButton::clicked, this,
                 [this, handler] { Press (std::bind_front (handler, this)); });
    };
    bind (*back_, BackButton, &CDlg::OnBack);
    bind (*next_, NextButton, &CDlg::OnNext);
    bind (*finish_, FinishButton, &CDlg::OnExecute);
    bind (*restart_, RestartButton, &CDlg::OnRestart);
    bind (*quit_, QuitButton, &CDlg::cancelled);
    platform::setControlId (*options_, OptionsButton);
    platform::setControlId (*grip_, SizeGrip);
    options_->SetFlat (true);
    restart_->hide ();
    connect (qApp, &QApplication::focusChanged, this, [this] { UpdateDefaultLook (); });
    connect (&worksLonger_, &QTimer::timeout, this, &CDlg::ShowThatItWorks);
}

CDlg::~CDlg ()
{
    end (Cancel);                              // also after an exception: other threads may wait for an answer
    disconnect (qApp, nullptr, this, nullptr); // the focus still moves while the controls go
    // A form that ends lets events through, and with them clicks that have waited.
    for (QAbstractButton* const button : findChildren<QAbstractButton*> ())
        button->blockSignals (true);
    current = outer_;
    if (script_ && !script_->End ())
        ReportError (112);
    SetPages ({});
}

CDlg* CDlg::Current () noexcept
{
    return current;
}

std::string CDlg::RegistryKey (Key key) const
{
    static constexpr const char* places[] = {"Dlg\\Main", "Dlg\\Main\\Authentificaton", "Dlg\\Main\\Action",
                                             "Dlg\\Main\\Results", "DataTemplates"};
    return CuFormat ("HKEY_CURRENT_USER\\Software\\Morvane\\Velantis[*][*]", CuPathPiece {config_.programId},
                     CuPathPiece {places[static_cast<int> (key)]});
}

std::string CDlg::DontShowEntry (std::string_view question) const
{
    return CuFormat ("HKEY_CURRENT_USER\\Software\\Morvane\\Velantis[*]\\Dontshow[*]",
                     CuPathPiece {config_.programId}, CuPathPiece {question});
}

CPageData* CDlg::FindDataPage (const WizardPage& page) const noexcept
{
    const auto found =
        std::ranges::find_if (dataPages_, [&] (const auto& candidate) { return &candidate->Record () == &page; });
    return found == dataPages_.end () ? nullptr : found->get ();
}

CPageData* CDlg::CurrentDataPage () const noexcept
{
    return dynamic_cast<CPageData*> (CurrentPage ());
}

// ---- States

void CDlg::SetPhase (Phase phase, CmWizardPage* page)
{
    if (phase == Phase::Input)
    {
        progressPage_->SetOptions (0, {});
        logPage_->SetOptions (0, false);
        resultsPage_->SetOptions (0, false, {});
    }
    phase_ = phase;
    if (!page)
        page = actionPage_.get (); // or the first behind it that belongs to the state

    const bool hasWayBack = phase == Phase::Finished
                                ? std::ranges::count_if (Pages (), &CmWizardPage::IsPageActive) > 1
                                : HasSeveralPages ();
    const auto arrange = [&] (bool on)
    {
        const auto set = [on] (QWidget& button, void (QWidget::*property) (bool), bool value)
        {
            if (value == on)
                (button.*property) (value);
        };
        set (*finish_, &QWidget::setVisible, phase != Phase::Finished);
        set (*options_, &QWidget::setVisible, phase != Phase::Finished);
        set (*back_, &QWidget::setVisible, hasWayBack);
        set (*next_, &QWidget::setVisible, hasWayBack);
        set (*restart_, &QWidget::setVisible,
             phase == Phase::Finished && !CuStrIEqual (pendingResult_, WizardAnswer::Close));
        set (*finish_, &QWidget::setEnabled, phase == Phase::Input);
        set (*options_, &QWidget::setEnabled, phase == Phase::Input);
        set (*quit_, &QWidget::setEnabled, phase != Phase::Executing);
    };
    arrange (true);
    SetActivePage (*page);
    arrange (false); // now that the page has the focus, which would else go through all of them
    LayoutButtons ();
    UpdateNavButtons ();
}

// Pages that come up later count as well, or the buttons below would jump.
bool CDlg::HasSeveralPages () const
{
    const WizardModel& model = script_->Model ();
    return model.pages.size () + AsksForAction () + model.extroPage.has_value () > 1;
}

// A single action needs no choice, unless it works on an entry of the box that the script has not chosen either.
bool CDlg::AsksForAction () const
{
    const WizardModel& model = script_->Model ();
    return config_.showActionAlways || model.actions.size () > 1 ||
           (model.combo && model.combo->selected.empty () && model.actions.front ().needsCombo);
}

bool CDlg::HasClosingPages () const
{
    return logPage_->IsWanted () || resultsPage_->IsWanted ();
}

bool CDlg::ApplyResult (const std::string& answer, Answer to, CmWizardPage* page)
{
    if (to == Answer::ToAction && HasClosingPages ())
    {
        pendingResult_ = answer;
        SetPhase (Phase::Finished);
        return false;
    }
    if (CuStrIEqual (answer, WizardAnswer::Continue))
        return true;
    // A page that has just asked its script is not taken away meanwhile.
    if (to == Answer::ToPage)
        whenIdle ([this, answer, page] { Follow (answer, page); });
    else
        Follow (answer, page);
    return false;
}

void CDlg::Follow (const std::string& answer, CmWizardPage* page)
{
    if (CuStrIEqual (answer, WizardAnswer::Close))
        FinishAndSaveSettings (Ok);
    else if (!CuStrIEqual (answer, WizardAnswer::Stay))
        StartOver (answer);
    else if (phase_ != Phase::Input)
        SetPhase (Phase::Input, page);
    else if (page)
        SetActivePage (*page);
}

void CDlg::StartOver (const std::string& action)
{
    isStartingOver_ = true; // the choice counts as one change, whatever it is made of
    if (!CuStrIEqual (action, WizardAnswer::Reset))
        actionPage_->SelectAction (action);
    if (const auto combo = std::exchange (Model ().newCombo, std::nullopt))
        actionPage_->ReloadCombo (*combo);
    isStartingOver_ = false;
    pendingResult_.clear ();
    NotifyPagesChanged (CmWizardPage::Everything);
    script_->ForgetLastAction ();

    const CmWizardPage* const before = CurrentPage ();
    SetPhase (Phase::Input);
    if (CurrentPage () == before)
        ShowAgain ();
    OnChoiceChanged ();
}

void CDlg::Reset ()
{
    StartOver (std::string (WizardAnswer::Reset));
}

void CDlg::OnChoiceChanged ()
{
    if (!isReady_ || isStartingOver_)
        return;
    script_->ChangeAction ();
    LayoutButtons ();
    UpdateNavButtons ();
}

bool CDlg::DoDialogAction (const CmWizardPage& page, std::string action)
{
    const auto is = [&] (std::string_view name) { return CuStrIEqual (action, name); };
    CmODButton* const button = is ("(Next)") || is ("(CtrlDblclk)") ? next_
                               : is ("(Prev)")                      ? back_
                               : is ("(Finish)")                    ? finish_
                                                                    : nullptr;
    const bool ends = is ("(Cancel)");
    // To start over at any other word would lose all that was entered.
    if (!button && !ends && !is (WizardAnswer::Reset) && !Model ().FindAction (action))
        return false;
    whenIdle (
        [this, from = &page, button, ends, action = std::move (action)]
        {
            if (ends)
                end (Cancel);
            else if (!button)
                StartOver (action);
            else if (from == CurrentPage () && canPress (*button))
                button->click ();
        });
    return true;
}

// ---- The buttons

// Screen readers press buttons at any time. The script of the wizard is asked one thing after the other, and while a
// handler of the page works, no other could be asked.
void CDlg::Press (std::function<void ()> work)
{
    if (lock_)
        return;
    if (const CPageData* const page = CurrentDataPage (); page && page->IsHandlerRunning ())
        return whenIdle (std::move (work));
    work ();
}

void CDlg::OnNext ()
{
    NextPage ();
}

void CDlg::OnBack ()
{
    PreviousPage ();
}

// Who clicks or types again, because nothing moves, does not mean what the window shows next.
void CDlg::DropLateInput ()
{
    constexpr std::uint32_t readerTime = 50; // screen readers see each key before the window does
    const platform::InputBlock block (this);
    platform::pumpWaiting ();
    if (QAccessible::isActive ())
        platform::waitPumping (platform::Event (), readerTime);
}

void CDlg::OnExecute ()
{
    if (std::exchange (isExecuting_, true))
        return;
    if (LeaveAllPages ())
    {
        const auto answer = script_->FinishAction ();
        // Until a failure is told, the script is asked for the page that comes back, and has other messages there.
        CuThreadContext& messages = CuThreadContext::Get ();
        const std::string failure = messages.details.Detach ();
        const int failureId = std::exchange (messages.messageId, 0);
        DropLateInput ();
        if (answer && !CuStrIEqual (*answer, WizardAnswer::Stay))
            ApplyResult (*answer, Answer::ToAction);
        else if (phase_ != Phase::Input)
            SetPhase (Phase::Input);
        if (!answer)
        {
            messages.details.Assign (failure);
            messages.messageId = failureId;
            if (!CwScript::WasInterrupted ())
                ReportFailedAction ();
        }
    }
    isExecuting_ = false;
    UpdateNavButtons ();
}

// The pages with its messages are not shown after an error, but what has been done already counts now more than ever.
void CDlg::ReportFailedAction ()
{
    if (const std::string log = CuStuff::LogText (Model ().log); !log.empty ())
        CuThreadContext::Get ().details.AppendFormat (
            {"\n\nBis dahin hat die Aktion diese Meldungen protokolliert:[*]",
             "\n\nUntil then, the action had logged these messages:[*]"},
            log);
    if (const std::string results = CPageResults::PlainText (Model ().results); !results.empty ())
        CuThreadContext::Get ().details.AppendFormat (
            {"\n\nBis dahin hatte sie dieses Ergebnis:[*]", "\n\nUntil then, its result was this:[*]"}, results);
    script_->ReportFailedAction ();
}

void CDlg::OnRestart ()
{
    if (phase_ == Phase::Finished)
        ApplyResult (std::exchange (pendingResult_, {}), Answer::Other);
}

void CDlg::cancelled ()
{
    if (isExecuting_)
        return CuAskToStop (this);
    CwMsgBox::Options options;
    options.dontShowEntry = DontShowEntry ("ReallyClose");
    options.dontShowAnswer = CwMsgBox::AnswerYes;
    if (CwMsgBox::Show (
            this, "Velantis",
            CuPickText ({"Wollen Sie das Programm wirklich beenden?", "Do you really want to quit the program?"}),
            CwMsgBox::YesNoEscapeNo | CwMsgBox::Question, options) == CwMsgBox::AnswerYes)
        FinishAndSaveSettings (Cancel);
}

void CDlg::FinishAndSaveSettings (int answer)
{
    const bool isFinished = script_->Finish ();
    if (asksLoginNextTime_)
        CuLoginPrompt::ForgetReuse (RegistryKey (Key::Authentication));
    const QRect inside = isMinimized () || isMaximized () ? normalGeometry () : geometry ();
    // What keeps one setting from being saved keeps all, and to wait for each of them takes long.
    const bool areSaved = CuStuff::SaveWindowPlacement (RegistryKey (Key::Main), *this,
                                                        inside.marginsAdded (platform::frameOf (this))) &&
                          std::ranges::all_of (Pages (), [] (CmWizardPage* page) { return page->SaveSettings (); });
    ShowDebugDlg (false);
    if (!isFinished || !areSaved)
        ReportUnsaved ();
    end (answer);
}

void CDlg::ReportUnsaved ()
{
    CuThreadContext::Get ().message.Assign (
        CuPickText ({"Beim Speichern der Einstellungen ist ein Fehler aufgetreten.",
                     "An error occurred while saving the settings."}));
    ReportError (102);
}

void CDlg::GoToPage (CmWizardPage& page)
{
    Press (
        [this, &page]
        {
            const auto placeOf = [this] (const CmWizardPage* one) { return std::ranges::find (Pages (), one); };
            if (placeOf (&page) < placeOf (CurrentPage ()))
                return SetActivePage (page);
            // A page on the way may take the chosen one away; then the next behind it is far enough.
            for (const CmWizardPage* before = nullptr;
                 placeOf (CurrentPage ()) < placeOf (&page) && CurrentPage () != before;)
            {
                before = CurrentPage ();
                NextPage ();
            }
        });
}

void CDlg::UpdateNavButtons ()
{
    if (!isReady_ || IsChangingPage ())
        return;
    const auto enable = [this] (CmODButton& button, bool on)
    {
        if (!on && button.hasFocus ())
            focusNextChild ();
        button.setEnabled (on);
    };
    enable (*next_, phase_ != Phase::Executing && !IsLastPage ());
    enable (*back_, phase_ != Phase::Executing && !IsFirstPage ());
    UpdateDefaultLook ();
}

// With large letters on a small screen, the buttons share what their texts leave.
std::array<int, 5> CDlg::ButtonWidths (int room) const
{
    constexpr int count = 5, arrow = 16; // beside the options
    std::array<int, count> widths;
    widths.fill (buttonWidth_);
    if (room >= count * buttonWidth_)
        return widths;
    const QAbstractButton* const buttons[] = {back_, next_, finish_, options_, quit_};
    std::ranges::transform (buttons, widths.begin (),
                            [this] (const QAbstractButton* button) {
                                return CuStuff::FitTextToWidth (platform::fromQt (button->text ()), font ()) +
                                       (button == options_ ? arrow : 0);
                            });
    const int around = (room - std::accumulate (widths.begin (), widths.end (), 0)) / count;
    for (int& width : widths)
        width += around;
    return widths;
}

void CDlg::LayoutButtons ()
{
    if (!isReady_)
        return;
    UpdateLayout ();
    const QSize screen = platform::workArea ().size ().shrunkBy (platform::usualFrame);
    setMinimumSize (QSize (BarWidth () + 5 * (buttonWidth_ + rightMargin),
                           smallestHeight - platform::usualFrame.top () - platform::usualFrame.bottom ())
                        .boundedTo (screen));
    const int left = BarWidth () + sideMargin, right = width () - rightMargin;
    const auto [back, next, finish, options, quit] = ButtonWidths (right - left - 4 * gap);
    const int buttonHeight = LineHeight () + 10 + 2 * platform::metrics::border, top = height () - gap - buttonHeight;
    const auto place = [&] (QWidget& button, int x, int width) { button.setGeometry (x, top, width, buttonHeight); };
    const int second = left + back + gap, behind = second + next + gap;
    const int third = back_->isVisibleTo (this) ? behind : left;
    place (*back_, left, back);
    place (*next_, second, next);
    place (*finish_, third, finish);
    place (*restart_, third, third == left ? behind + finish - left : 2 * finish + gap);
    place (*options_, right - quit - gap - options, options);
    place (*quit_, right - quit, quit);
    grip_->setGeometry (width () - gripSize, height () - gripSize, gripSize, gripSize);
    grip_->setVisible (!isMaximized ());
}

void CDlg::resizeEvent (QResizeEvent* event)
{
    CmWizard::resizeEvent (event);
    LayoutButtons ();
}

// A form that nobody sees takes no focus, and the first page may be one.
void CDlg::showEvent (QShowEvent* event)
{
    CmWizard::showEvent (event);
    if (!CurrentPage () || focusWidget ())
        return;
    SetDefaultFocus ();
    if (focusWidget () == CurrentPage ()) // it has no field that could take it
        focusNextChild ();
}

// Boxes above the window keep its loop from returning.
void CDlg::done (int answer)
{
    if (remote_)
        remote_->CloseWarning ();
    CmWizard::done (answer);
}

std::vector<QWidget*> CDlg::ButtonsBelow () const
{
    return {back_, next_, finish_, restart_, options_, quit_};
}

// Many click twice on everything. No work is done twice for that, no page goes by unseen, and a button that the first
// click has brought is not pressed by the second.
bool CDlg::eventFilter (QObject*, QEvent* event)
{
    return event->type () == QEvent::MouseButtonDblClick;
}

// ---- Keys and focus

bool CDlg::TakesReturn (const QWidget* control) const
{
    const auto* const button = dynamic_cast<const QAbstractButton*> (control);
    return button && button != back_ && button != next_ && button != finish_ &&
           !dynamic_cast<const QRadioButton*> (control) && !dynamic_cast<const QCheckBox*> (control);
}

// On the last page, "Next" can be pressed until the focus has left it.
CmODButton* CDlg::ReturnTarget () const
{
    if (config_.returnKey == WizardConfig::ReturnKey::Tab)
        return nullptr;
    if (config_.returnKey == WizardConfig::ReturnKey::NextPage && canPress (*next_) && !IsLastPage ())
        return next_;
    return canPress (*finish_) ? finish_ : nullptr;
}

void CDlg::UpdateDefaultLook ()
{
    const CmODButton* const target = TakesReturn (focusWidget ()) ? nullptr : ReturnTarget ();
    for (CmODButton* const button : {next_, finish_})
        button->SetDefaultLook (button == target);
}

// A button that the user has gone to is pressed; everywhere else the wizard decides.
bool CDlg::HandleReturnKey (QWidget& control)
{
    if (config_.returnKey == WizardConfig::ReturnKey::Tab)
        return focusNextChild (), true;
    if (TakesReturn (&control))
        return false;
    if (!ReturnTarget ())
        return true; // and it does not wait until there is one: the work that runs now would begin anew
    whenIdle (
        [this]
        {
            if (CmODButton* const target = ReturnTarget ())
                target->click ();
        });
    return true;
}

void CDlg::SetDefaultFocus ()
{
    if (CmODButton* const target =
            CurrentPage ()->PageKind () == CmWizardPage::Kind::Text ? ReturnTarget () : nullptr)
        return target->setFocus ();
    if (CPageData* const page = CurrentDataPage (); page && page->RestoreFocus ())
        return;
    for (CmODButton* const button : {IsLastPage () ? finish_ : next_, back_, finish_})
        if (canPress (*button))
            return button->setFocus ();
}
