// A dialog that runs until it answers with a number, as the program's dialogs do.
//
// It stands above its owner, which cannot be used meanwhile, and ends with it. It may answer before it is shown: from
// `prepare`, where a derived class makes and places its controls. Escape and the close box ask `cancelled`.
#pragma once

#include "platform/ui/windows.h"

#include <QDialog>
#include <QPointer>

#include <cstdint>
#include <deque>
#include <functional>
#include <optional>
#include <string_view>

namespace platform
{
void runWishes ();
}

class UiDialog : public QDialog
{
public:
    static constexpr int Ok = 1, Cancel = 2, Abort = 3, NotShown = -1;

    enum Frame : unsigned
    {
        Fixed = 0,
        Sizable = 1,
        MinimizeBox = 2,
        MaximizeBox = 4,
        NoCloseBox = 8
    };

    explicit UiDialog (QWidget* owner = nullptr, unsigned frame = Fixed);
    ~UiDialog () override;

    QWidget* owner () const { return owner_; }
    bool hasEnded () const noexcept { return hasEnded_; }
    void setTitle (std::string_view title);
    void setFrame (unsigned frame); // before it is shown

    // The answer; NotShown where there is no screen. An owner that ends meanwhile ends the dialog with 0.
    int run ();

    void end (int answer);

    // Carries out `work` as soon as nothing else goes on here: no event, no script, no dialog or menu above. Lost when
    // the dialog ends before.
    void whenIdle (std::function<void ()> work);

    // The same for other threads, which wait for it.
    enum class Wish
    {
        Done,
        TakenBack, // the time was up before it began
        Refused    // the dialog has ended
    };
    static Wish askWhenIdle (platform::WindowId dialog, std::function<void ()> work,
                             std::optional<std::uint32_t> milliseconds = {});

    // Shows it without waiting, for windows that tell what the program does; it is on the screen when the call
    // returns. `visible`: or makes it ready only. False where there is no screen, or it ended before it was shown.
    bool present (bool visible = true);

    // How many dialogs are running, one above the other.
    static int runningCount () noexcept;

protected:
    // Called once, before the dialog is shown.
    virtual void prepare () {}

    virtual void cancelled () { end (Cancel); }

    void reject () override { cancelled (); }

private:
    friend void platform::runWishes ();

    bool makeReady ();
    void waitForPause ();
    void doWishes ();

    QPointer<QWidget> owner_;
    int answer_ = 0;
    bool isPrepared_ = false, hasEnded_ = false;
    std::uint64_t deed_ = 0; // that has ended it
    std::deque<std::function<void ()>> wishes_;
    std::optional<int> loopDepth_; // of events, outside those of this dialog; nothing while it does not run
};
