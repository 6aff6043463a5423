/*
 * Waits for programs with three timers: one looks for them again, one counts down the timeout, one
 * asks a callback whether to close. Each look goes through refresh, which updates the list, ends
 * the dialog with Ok when nothing runs any more, and with Abort when the search fails. Timeout,
 * callback and the user's cancel meet in cancelled, which looks once more before it ends the
 * dialog.
 */
#include "dialogs/CmScriptProcDlg.h"

#include "base/CuFormat.h"
#include "platform/ui/UiReportList.h"
#include "platform/ui/text.h"
#include "text/CuReplaceFromList.h"
#include "ui/windows/CuWindow.h"

#include <QLabel>

#include <algorithm>

namespace
{
enum Timer
{
    Look = 1,
    Countdown,
    Close
};
constexpr int gap = 8;
}

// canCancel is read for the base before the options are moved into their member.
CmScriptProcDlg::CmScriptProcDlg (QWidget* owner, UiFrameDialog::Look look, Options options)
    : UiFrameDialog (owner, std::move (look), options.canCancel ? Buttons::Cancel : Buttons::None,
                     Sizable | MaximizeBox | (options.canCancel ? 0u : NoCloseBox)),
      options_ (std::move (options)),
      timers_ ([this] (int timer) { tick (timer); })
{
}

void CmScriptProcDlg::makeContent ()
{
    list_ = new UiReportList (this);
    list_->setHeaderHidden (true);
    list_->setAccessibleName (platform::toQt (look ().header.empty () ? look ().title : look ().header));
    // The first look is made here, not after the first delay.
    refresh ();
    if (options_.timeout > 0)
    {
        countdown_ = new QLabel (this);
        countdown_->setTextFormat (Qt::PlainText);
        showCountdown ();
        timers_.start (Timer::Countdown, 1000);
    }
    // Started once and again by tick after each look, so that slow searches do not pile up. A
    // delay of 0 becomes one second; the upper limit of a day keeps the milliseconds within an
    // int.
    timers_.startOnce (Timer::Look, static_cast<int> (std::clamp (options_.delay, 1u, 86400u)) * 1000);
    if (options_.isToClose)
        timers_.start (Timer::Close, 500);
    CuStuff::AlertWindow (*this, options_.alertFlags);
}

void CmScriptProcDlg::placeContent (const QRect& place)
{
    // With a label 20 high, 28 are taken from the list: the gap of 8 and the label. In a place of
    // 300 from row 0 the label then stands at 280.
    const int below = countdown_ ? countdown_->sizeHint ().height () + gap : 0;
    list_->setGeometry (place.adjusted (0, 0, 0, -below));
    if (countdown_)
        countdown_->setGeometry (place.left (), place.bottom () + 1 - below + gap, place.width (), below - gap);
}

QSize CmScriptProcDlg::contentSize () const
{
    constexpr int fewest = 5, most = 12;
    // Two programs give 3 rows and are raised to 5; twenty give 21 and are cut to 12.
    return {620, std::clamp (static_cast<int> (options_.programs.size ()) + 1, fewest, most) * list_->rowHeight ()};
}

QWidget* CmScriptProcDlg::mainControl () const
{
    return list_;
}

// A look that fails ends the dialog: nobody could say when to go on.
void CmScriptProcDlg::refresh ()
{
    // Pointers into options_.programs, which does not change after construction. That is why they
    // can be kept in shown_ and compared there.
    std::vector<const Watched*> running;
    for (const Watched& program : options_.programs)
    {
        const auto isRunning = CuStuff::FindProgram (program.search);
        if (!isRunning)
            return end (Abort);
        if (*isRunning)
            running.push_back (&program);
    }
    if (running != shown_) // or those who have the list read to them would hear it at every look
    {
        // The position is kept across the rebuild as far as the list reaches: with index 4 current
        // and three programs left, index 2 becomes current.
        const int current = std::max (list_->indexOf (list_->current ()), 0);
        list_->clear ();
        for (const Watched* const program : running)
            list_->add (program->text);
        list_->setCurrentItem (list_->root (std::min (current, std::max (list_->count () - 1, 0))));
        shown_ = running;
    }
    haveAllEnded_ = running.empty ();
    if (haveAllEnded_)
        end (Ok);
}

void CmScriptProcDlg::showCountdown ()
{
    std::string text;
    if (options_.timeout == 1)
        text = options_.lastSecondText.empty () ? CuPickText ({"Der Dialog wird in einer Sekunde geschlossen.",
                                                               "The dialog will be closed in one second."})
                                                : options_.lastSecondText;
    else if (options_.secondsText.empty ())
        text =
            CuFormat ({"Der Dialog wird in [*] Sekunden geschlossen.", "The dialog will be closed in [*] seconds."},
                      options_.timeout);
    else
    {
        text = options_.secondsText;
        const std::string seconds = std::to_string (options_.timeout);
        constexpr std::string_view mark = "{*}";
        // Replaces each mark, going on behind the inserted digits.
        for (std::size_t at = 0; (at = text.find (mark, at)) != std::string::npos; at += seconds.size ())
            text.replace (at, mark.size (), seconds);
    }
    countdown_->setText (platform::toQt (text));
}

void CmScriptProcDlg::tick (int timer)
{
    switch (timer)
    {
    case Timer::Look:
        refresh ();
        timers_.startOnce (Timer::Look, static_cast<int> (std::clamp (options_.delay, 1u, 86400u)) * 1000);
        break;
    case Timer::Countdown:
        // With a timeout of 3 the label shows 3, 2 and 1 for a second each, and the third tick
        // closes.
        if (options_.timeout <= 1)
            return cancelled ();
        --options_.timeout;
        showCountdown ();
        break;
    default:
        if (options_.isToClose ())
            cancelled ();
    }
}

// The answer tells how it is now, not how it was some seconds ago.
void CmScriptProcDlg::cancelled ()
{
    refresh ();
    end (Cancel);
}

// Escape and the close box, which some desktops show although the window wants none.
void CmScriptProcDlg::reject ()
{
    if (options_.canCancel)
        cancelled ();
}
