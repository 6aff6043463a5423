#include "platform/ui/UiDialog.h"

#include "platform/desktop/guiThread.h"
#include "platform/signals.h"
#include "platform/ui/activeWindow.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/fonts.h"
#include "platform/ui/instances.h"
#include "platform/ui/pending.h"
#include "platform/ui/screen.h"
#include "platform/ui/text.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QDrag>
#include <QScopedValueRollback>
#include <QWindow>

#include <chrono>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <vector>

namespace
{
std::vector<UiDialog*> running;

// The toolkit must stand before the base class is made.
Qt::WindowFlags flagsFor (unsigned frame)
{
    platform::startScreen ();
    Qt::WindowFlags flags = Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowSystemMenuHint;
    flags.setFlag (Qt::WindowCloseButtonHint, !(frame & UiDialog::NoCloseBox));
    flags.setFlag (Qt::WindowMinimizeButtonHint, frame & UiDialog::MinimizeBox);
    flags.setFlag (Qt::WindowMaximizeButtonHint, frame & UiDialog::MaximizeBox);
    return flags;
}

// A menu that is open keeps the dialog below it from returning, and so does what somebody drags.
void closeMenus ()
{
    QDrag::cancel ();
    while (QWidget* const menu = QApplication::activePopupWidget ())
        if (!menu->close ())
            break;
}
}

namespace platform
{
void endAllDialogs ()
{
    closeMenus ();
    for (QWidget* const window : QApplication::topLevelWidgets ()) // the toolkit's own choose colours and printers
        if (auto* const dialog = qobject_cast<QDialog*> (window);
            dialog && dialog->isVisible () && !dynamic_cast<UiDialog*> (dialog))
            dialog->reject ();
    for (std::size_t place = running.size (); place-- > 0;)
        running[place]->end (UiDialog::NotShown);
}

void runWishes ()
{
    if (!running.empty ())
        running.back ()->doWishes ();
}

void endDialogs ()
{
    if (!running.empty ())
        running.back ()->end (UiDialog::NotShown);
}
}

// The owner is no parent to the toolkit: a parent deletes its children, and dialogs live on the stack of whoever runs
// them.
UiDialog::UiDialog (QWidget* owner, unsigned frame) : QDialog (nullptr, flagsFor (frame)), owner_ (owner)
{
    setFont (platform::fontOf (owner));
    if (owner)
        connect (owner, &QObject::destroyed, this, [this] { end (0); });
}

UiDialog::~UiDialog () = default;

void UiDialog::setTitle (std::string_view title)
{
    setWindowTitle (platform::toQt (title));
}

void UiDialog::setFrame (unsigned frame)
{
    setWindowFlags (flagsFor (frame));
}

// Whoever writes while a window opens by itself means the one that he sees, and does not read this one.
void UiDialog::waitForPause ()
{
    if (running.empty () || !QApplication::activeWindow () || !platform::opensByItself ())
        return;
    const QWidget* const list = QApplication::activePopupWidget ();
    const bool isChoosing = list && !list->focusProxy (); // others show what fits, and pass all on
    platform::InputDelay input (running.back ());
    if (platform::isTyping ())
        closeMenus (); // a list takes keys for itself
    platform::pumpWaiting ();
    platform::pumpUntil ([] { return !platform::isTyping () || platform::stopCode () != 0; });
    if (!isChoosing) // the key that chooses an entry would press the default button
        input.bring ();
}

bool UiDialog::makeReady ()
{
    if (!platform::hasScreen ())
        return false;
    // Asked before the preparation: windows that it opens may stand above this one.
    const QPointer<QWidget> active =
        QApplication::activeModalWidget () ? QApplication::activeModalWidget () : QApplication::activeWindow ();
    if (!std::exchange (isPrepared_, true))
        prepare ();
    if (hasEnded_ || platform::stopCode () != 0) // the preparation may have shown dialogs itself
        return false;
    // Without a title, the frame shows the name of the program's file, and screen readers say none.
    if (windowTitle ().isEmpty ())
        setTitle ("Velantis");

    // Some desktops let nobody minimize or maximize a dialog.
    const QWidget* const above = owner_ ? owner_->window () : active.data ();
    const bool isMain = (!above || above == this) && windowFlags () & Qt::WindowMinMaxButtonsHint;
    if (!isVisible ())
        setWindowFlags ((windowFlags () & ~Qt::WindowType_Mask) | (isMain ? Qt::Window : Qt::Dialog));
    winId (); // makes the host's window, which learns what it stands above
    if (above && above != this && above->windowHandle ())
        windowHandle ()->setTransientParent (above->windowHandle ());
    platform::announceDialog (*this);
    platform::watchForStrayKeys ();
    return true;
}

int UiDialog::run ()
{
    answer_ = NotShown;
    hasEnded_ = false;
    waitForPause ();
    if (!makeReady ())
        return answer_;

    const bool isWaiting = QApplication::overrideCursor () != nullptr;
    if (isWaiting)
        QApplication::setOverrideCursor (Qt::ArrowCursor);
    running.push_back (this);
    platform::forgetKeys (); // those that have opened it
    // Once the loop is at work.
    QMetaObject::invokeMethod (
        this, [this, depth = platform::eventDepth ()] { loopDepth_ = depth; }, Qt::QueuedConnection);
    exec ();
    loopDepth_.reset ();
    platform::lastDeed () = deed_; // what follows is the doing of whoever has ended this
    std::erase (running, this);
    if (running.empty ())
        platform::keepCopied ();
    if (isWaiting)
        QApplication::restoreOverrideCursor ();
    platform::throwPending ();
    return answer_;
}

bool UiDialog::present (bool visible)
{
    hasEnded_ = false;
    if (visible && !isMinimized ())
        waitForPause ();
    if (!makeReady ())
        return false;
    if (!visible)
        return true;
    show ();
    // The program goes on with its work now; without this, the window would stay empty.
    QDeadlineTimer patience (200);
    while (!isMinimized () && !windowHandle ()->isExposed () && !patience.hasExpired ())
        QApplication::processEvents (QEventLoop::ExcludeUserInputEvents, 10);
    repaint ();
    return true;
}

void UiDialog::end (int answer)
{
    if (std::exchange (hasEnded_, true))
        return;
    answer_ = answer;
    deed_ = platform::lastDeed ();
    wishes_.clear ();
    if (!running.empty () && running.back () == this)
        closeMenus ();
    if (isVisible ())
        done (answer);
}

void UiDialog::whenIdle (std::function<void ()> work)
{
    if (hasEnded_)
        return;
    wishes_.push_back (
        [work = std::move (work), deed = platform::lastDeed ()]
        {
            const QScopedValueRollback cause (platform::lastDeed (), deed);
            work ();
        });
    platform::wakeGui (); // the end of that event is a moment to look
}

// A script may answer each wish with the same one again: the user can do something in between.
void UiDialog::doWishes ()
{
    for (std::size_t left = wishes_.size ();
         !wishes_.empty () && loopDepth_ == platform::eventDepth () && running.back () == this; --left)
    {
        if (left == 0)
            return platform::wakeGui ();
        const std::function<void ()> work = std::move (wishes_.front ());
        wishes_.pop_front ();
        ++platform::eventDepth ();
        try
        {
            work ();
        }
        catch (...)
        {
            platform::keepException (std::current_exception ());
        }
        --platform::eventDepth ();
    }
}

namespace
{
// What a thread waits for. Whoever drops the wish without doing it has refused it.
class WaitingWish
{
public:
    explicit WaitingWish (std::function<void ()> work) : work_ (std::move (work)) {}

    void run ()
    {
        {
            const std::lock_guard lock (mutex_);
            if (isTakenBack_)
                return;
            hasBegun_ = true;
        }
        work_ ();
    }

    void drop ()
    {
        const std::lock_guard lock (mutex_);
        isDropped_ = true;
        changed_.notify_one ();
    }

    UiDialog::Wish wait (std::optional<std::uint32_t> milliseconds)
    {
        std::unique_lock lock (mutex_);
        const auto isOver = [this] { return isDropped_; };
        const auto hasMoved = [this] { return isDropped_ || hasBegun_; };
        if (milliseconds && !changed_.wait_for (lock, std::chrono::milliseconds (*milliseconds), hasMoved))
        {
            isTakenBack_ = true;
            return UiDialog::Wish::TakenBack;
        }
        changed_.wait (lock, isOver);
        return hasBegun_ ? UiDialog::Wish::Done : UiDialog::Wish::Refused;
    }

private:
    std::mutex mutex_;
    std::condition_variable changed_;
    std::function<void ()> work_;
    bool hasBegun_ = false, isDropped_ = false, isTakenBack_ = false;
};
}

UiDialog::Wish UiDialog::askWhenIdle (platform::WindowId dialog, std::function<void ()> work,
                                      std::optional<std::uint32_t> milliseconds)
{
    const auto wish = std::make_shared<WaitingWish> (std::move (work));
    platform::postGui (
        [dialog, held = std::shared_ptr<WaitingWish> (wish.get (), [wish] (WaitingWish*) { wish->drop (); })]
        {
            const QScopedValueRollback<std::uint64_t> deed (platform::lastDeed (), 0); // of nobody here
            if (auto* const window = dynamic_cast<UiDialog*> (platform::windowOf (dialog)))
                window->whenIdle ([held] { held->run (); });
        });
    return wish->wait (milliseconds);
}

int UiDialog::runningCount () noexcept
{
    return static_cast<int> (running.size ());
}
