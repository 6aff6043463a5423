/*
 * Keeps a window with text and a progress bar up to date while some thread works. Create builds
 * the window on the GUI thread; SetText and SetProgress may then come from other threads and only
 * leave their newest values in Shared. Post sees to it that a look is due, and ShowNext takes all
 * that has gathered and paints it, so values that are replaced before a look are never shown.
 * Destroy ends the window on the GUI thread, while looks still under way keep Shared alive and
 * find no window in it.
 */
#include "ui/dialogs/CwWorkingDlg.h"

#include "platform/desktop/desktop.h"
#include "platform/time.h"
#include "platform/ui/UiDialog.h"
#include "platform/ui/activeWindow.h"
#include "platform/ui/screen.h"
#include "platform/ui/text.h"
#include "ui/fields/CuBusySign.h"
#include "ui/windows/CuScreen.h"
#include "ui/windows/CuWindow.h"

#include <QApplication>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QTimer>

#include <algorithm>
#include <array>
#include <chrono>
#include <mutex>
#include <optional>
#include <string>

namespace
{
using Clock = std::chrono::steady_clock;
using platform::metrics::border;

constexpr int margin = 8, gap = 5, cancelButton = 2;
// A skippable text is dropped if the one before it in the same line is not older than this.
constexpr std::chrono::milliseconds readable {250};
constexpr std::chrono::milliseconds frame {15}; // what comes from other threads is painted this often at most

struct Progress
{
    std::int64_t position = 0, minimum = 0, maximum = 100;
    bool isRangeNew = false;
};
}

// Lives inside Shared and refers back to the dialog, which therefore destroys it in its own
// destructor. Without a cancel button there is no close box either, and cancelled () does nothing.
class CwWorkingDlg::Window : public UiDialog
{
public:
    Window (CwWorkingDlg& dialog, QWidget* owner, std::string_view title, const Layout& layout)
        : UiDialog (owner, layout.cancel ? Fixed : NoCloseBox), dialog_ (dialog), layout_ (layout), block_ (owner)
    {
        setTitle (title);
        setModal (false);
    }

    // Filled by prepare. The second text and the bar stay null if the layout has none, so ShowNext
    // checks them before use.
    std::array<QLabel*, 2> texts {};
    QProgressBar* bar = nullptr;

protected:
    void prepare () override;
    void cancelled () override
    {
        if (!layout_.cancel)
            return;
        platform::lastDeed () = platform::tickCount64 (); // he waits for the question
        dialog_.OnCancel (*this);
    }
    // The dialog sees each event first; if it returns true, UiDialog does not get it.
    bool event (QEvent* event) override { return dialog_.OnEvent (*event) || UiDialog::event (event); }

private:
    CwWorkingDlg& dialog_;
    const Layout layout_;
    // Made with the owner and held as long as the window, so it ends when the window does.
    const platform::InputBlock block_;
};

// What the threads share. The window belongs to the GUI thread alone; the others leave there what it shall show next.
struct CwWorkingDlg::Shared
{
    std::unique_ptr<Window> window;
    // The window itself, then its two texts. Written once in Create before other calls can reach
    // them, and only read after that, so they need no lock.
    CuWindowId ids[3] {}, barId = 0;

    // Guards what follows down to isPosted. The burst below it is for the GUI thread alone and
    // needs no lock.
    std::mutex mutex;
    std::array<std::optional<Clock::time_point>, 2> shownAt;
    std::array<std::optional<std::string>, 2> texts;
    std::optional<Progress> progress;
    // Outlives each look, so that a later report can leave out the range and still have the one
    // given before.
    Progress last;
    // True while a look is due that has not yet taken the values.
    bool isPosted = false;

    Clock::time_point burstStart; // of what the GUI thread itself has painted
    int burst = 0;

    void ShowNext ();

    // The GUI thread paints what it reports at once, since it may not come to its events for a while; in a loop that
    // reports thousands of steps, only some of them.
    bool MayPaintNow ()
    {
        // Up to 8 paintings within 50 ms of the first; the ninth gets false and is left to the
        // timer. The first call after that span starts a new count.
        constexpr std::chrono::milliseconds length {50};
        constexpr int most = 8;
        const Clock::time_point now = Clock::now ();
        if (now - burstStart >= length)
        {
            burstStart = now;
            burst = 0;
        }
        return ++burst <= most;
    }

    // `change` leaves something to show; the GUI thread looks once, however much comes until then.
    template <class Change>
    static void Post (const std::shared_ptr<Shared>& shared, Change&& change)
    {
        bool isPosted = false;
        {
            const std::lock_guard lock (shared->mutex);
            // Runs under the lock, so a change must be short and must not lock the mutex again.
            change (*shared);
            isPosted = std::exchange (shared->isPosted, true);
        }
        // The lock is released by now, which it has to be, as ShowNext takes the same mutex. Only
        // the first change after a look starts a new one: a thousand texts from a worker within
        // one frame cost a single posting. The worker goes through postGui because the timer needs
        // the event loop of the GUI thread. The captured pointer keeps Shared alive should the
        // dialog be destroyed meanwhile.
        const bool isGui = platform::isGuiThread ();
        if (isGui && shared->MayPaintNow ())
            shared->ShowNext ();
        else if (!isPosted && isGui)
            QTimer::singleShot (frame, qApp, [shared] { shared->ShowNext (); });
        else if (!isPosted)
            platform::postGui ([shared] { QTimer::singleShot (frame, qApp, [shared] { shared->ShowNext (); }); });
    }
};

void CwWorkingDlg::Shared::ShowNext ()
{
    std::array<std::optional<std::string>, 2> newTexts;
    std::optional<Progress> newProgress;
    {
        const std::lock_guard lock (mutex);
        // Cleared under the same lock that takes the values. A change that comes later then posts
        // a new look; cleared any later, the flag could leave that change unseen. The painting
        // follows outside the lock, so that workers need not wait for it.
        isPosted = false;
        newTexts = std::exchange (texts, {});
        newProgress = std::exchange (progress, {});
    }
    // Destroy may have come between the posting and this look.
    if (!window)
        return;
    // The GUI thread may be at work itself and not come to painting for a while.
    const bool isBusy = UiDialog::runningCount () == 0;
    for (std::size_t line = 0; line < newTexts.size (); ++line)
        if (QLabel* const label = window->texts[line]; label && newTexts[line])
        {
            CuStuff::SetTextEllipsis (*label, *newTexts[line]);
            if (isBusy)
                label->repaint ();
        }
    if (!newProgress || !window->bar)
        return;
    CuStuff::SetProgressBar (*window->bar, newProgress->position, newProgress->minimum, newProgress->maximum,
                             newProgress->isRangeNew);
    if (isBusy)
        window->bar->repaint ();
}

void CwWorkingDlg::Window::prepare ()
{
    CuStuff::SetWindowIconFromModule (*this);
    const int lineHeight = platform::TextMeasure (font ()).lineHeight ();
    int width = CuFitWidth (dialog_.widthFraction, dialog_.requestedWidth);
    int left = margin, top = margin, textWidth = width - 2 * margin, bottom = 0;

    // The sign stands either above the texts or to their left. On the left, the window grows by
    // the sign's width if 100 pixels of the work area stay free; otherwise the texts become
    // narrower. With a sign of 48 and a width of 400 on a large screen, the window gets 448, and
    // the texts start at 66 and are 448 - 66 - 8 = 374 wide.
    if (layout_.animation != NoAnimation)
    {
        auto* const sign = new CuBusySign (this);
        sign->move (margin, margin);
        if (layout_.show == Show::AnimationAbove)
            top = sign->height () + 13;
        else
        {
            if (sign->width () + width <= CuWorkAreaWidth () - 100)
                width += sign->width ();
            left = sign->width () + 18;
            textWidth = width - left - margin;
            bottom = sign->height () + margin;
        }
    }

    // A count of 0 or less means the usual height: two lines for the first text, three for the
    // second.
    const std::array<int, 2> lines {layout_.lines1 > 0 ? layout_.lines1 : 2, layout_.lines2 > 0 ? layout_.lines2 : 3};
    for (std::size_t line = 0; line < (dialog_.hasSecondLine ? 2u : 1u); ++line)
    {
        auto* const text = texts[line] = new QLabel (this);
        text->setTextFormat (Qt::PlainText);
        text->setAlignment (Qt::AlignLeft | Qt::AlignTop);
        text->setGeometry (left, top, textWidth, lines[line] * lineHeight);
        top += text->height () + gap;
    }
    if (layout_.bar)
    {
        bar = new QProgressBar (this);
        bar->setTextVisible (false);
        bar->setGeometry (left, top, textWidth, lineHeight + 10);
        top += bar->height () + gap;
    }
    // Texts beside the sign may end above its lower edge; the button has to go below both.
    top = std::max (top, bottom);

    if (layout_.cancel)
    {
        const std::string_view text = CuPickText ({"Abbrechen", "Cancel"});
        const int textLength = CuStuff::TextWidth (text, font ());
        // The two cases meet without a jump: a text of 90 gives 114, one of 91 gives 115, each
        // plus the borders.
        const int buttonWidth = (textLength < 91 ? 114 : textLength + 24) + 2 * border;
        auto* const button = new QPushButton (platform::toQt (text), this);
        button->setGeometry ((width - buttonWidth) / 2, top + gap, buttonWidth, lineHeight + 2 * border + 10);
        button->setAutoDefault (false); // nobody shall stop the work with the Enter of the dialog before
        connect (button, &QPushButton::clicked, this, [this] { cancelled (); });
        top += gap + button->height ();
    }

    // The size has to be final here, as both the centring and the placing below depend on it.
    setFixedSize (width, top + 6);
    CuCenterWindow (*this, size ());
    // A negative top leaves the window centred; any other moves it vertically only.
    if (layout_.top < 0)
        return;
    const QRect area = platform::workArea ();
    const int height = size ().grownBy (platform::frameOf (this)).height ();
    // Keeps the window with its frame inside the work area: in an area from 0 to 1040, a height of
    // 240 and a top of 900 give 800. The inner max keeps the upper bound from falling below the
    // lower one, which clamp requires, when the window is taller than the area.
    move (x (), std::clamp (layout_.top, area.top (), std::max (area.top (), area.top () + area.height () - height)));
}

CwWorkingDlg::CwWorkingDlg () = default;

CwWorkingDlg::~CwWorkingDlg ()
{
    // A derived class is already gone here, so events from the closing window reach the OnEvent of
    // this class and not its override.
    Destroy ();
}

bool CwWorkingDlg::Create (QWidget* owner, std::string_view title, const Layout& layout)
{
    // A second Create replaces the window of the first.
    Destroy ();
    if (!platform::hasScreen ())
    {
        // Without a screen the failure is reported and shared_ stays empty, so that the later
        // calls for text and progress simply return.
        CuThreadContext::Get ().message.Append (
            CuFormat ({"Bei der Initialisierung des Dialogs ist ein Fehler aufgetreten: [*]",
                       "An error occurred during the dialog's initialization: [*]"},
                      CuSysError (platform::error::noDesktop, "CreateDialogIndirectParam")));
        CuMsgSink::Report (0, CuMsgKind::Error, 13601, 0);
        return false;
    }
    auto shared = std::make_shared<Shared> ();
    platform::callGui (
        [&]
        {
            const std::string_view shownTitle =
                title.empty () ? CuPickText ({"Vorgang wird bearbeitet...", "Working..."}) : title;
            shared->window = std::make_unique<Window> (*this, owner, shownTitle, layout);
            Window& window = *shared->window;
            if (layout.show == Show::Minimized)
            {
                window.present (false); // a window that is placed later would come up all the same
                window.setAttribute (Qt::WA_ShowWithoutActivating);
                window.setWindowState (Qt::WindowMinimized);
            }
            window.present (layout.show != Show::Hidden);
            // Only after present, because the texts and the bar are made in prepare.
            const std::array<QWidget*, 3> windows {&window, window.texts[0], window.texts[1]};
            std::ranges::transform (windows, shared->ids, platform::idOf);
            shared->barId = platform::idOf (window.bar);
        });
    // Set last, when the window is complete. An OnEvent that comes during the building still gets
    // 0 from GetWnd.
    shared_ = std::move (shared);
    return true;
}

void CwWorkingDlg::Destroy ()
{
    // shared_ is emptied before the window goes, so whatever the closing calls back finds no
    // window to report to.
    if (const auto shared = std::exchange (shared_, nullptr))
        platform::callGui ([&] { shared->window.reset (); });
}

CuWindowId CwWorkingDlg::GetWnd (int which) const noexcept
{
    // -1 stands for the window, 0 and 1 for its texts, hence the shift by one.
    return shared_ && which >= -1 && which <= 1 ? shared_->ids[which + 1] : 0;
}

CuWindowId CwWorkingDlg::GetBarWnd () const noexcept
{
    return shared_ ? shared_->barId : 0;
}

void CwWorkingDlg::SetText (int line, std::string_view text, bool skippable)
{
    if (!shared_ || line < 0 || line > 1)
        return;
    const auto place = static_cast<std::size_t> (line);
    const Clock::time_point now = Clock::now ();
    {
        const std::lock_guard lock (shared_->mutex);
        std::optional<Clock::time_point>& shownAt = shared_->shownAt[place];
        // After a text at 0 ms, a skippable one at 200 ms is dropped and one at 300 ms is taken. A
        // dropped text does not move the time, so a steady stream still gets through. The time is
        // that of the report, not of the painting.
        if (skippable && shownAt && now - *shownAt <= readable)
            return;
        shownAt = now;
    }
    Shared::Post (shared_, [&] (Shared& shared) { shared.texts[place] = text; });
}

void CwWorkingDlg::SetProgress (std::int64_t position, std::int64_t minimum, std::int64_t maximum)
{
    if (!shared_ || shared_->barId == 0)
        return;
    Shared::Post (shared_,
                  [&] (Shared& shared)
                  {
                      // Changes the kept state itself, where -1 leaves a bound as it was. A new
                      // range stays marked until a look has taken it: after (0, 0, 500) and then
                      // (10, -1, -1), the next look gets position 10 of 500 with the range still
                      // marked as new.
                      Progress& next = shared.last;
                      next.isRangeNew =
                          minimum != -1 || maximum != -1 || (shared.progress && shared.progress->isRangeNew);
                      next.position = position;
                      next.minimum = minimum == -1 ? next.minimum : minimum;
                      next.maximum = maximum == -1 ? next.maximum : maximum;
                      shared.progress = next;
                  });
}

void CwWorkingDlg::SetProgressScaled (std::uint64_t position, std::int64_t minimum, std::int64_t maximum)
{
    // Capped before the cast, as a larger value would turn negative.
    SetProgress (static_cast<std::int64_t> (std::min<std::uint64_t> (position, INT64_MAX)), minimum, maximum);
}

// Does nothing by itself: cancelling neither closes the window nor stops the work unless a derived
// class sees to it.
void CwWorkingDlg::OnCancel (QWidget&) {}

bool CwWorkingDlg::OnEvent (QEvent&)
{
    // Leaves the event to UiDialog.
    return false;
}
