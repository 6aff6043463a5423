// The windows that tell how far a script is. A small one may stand above the log or the background, never below them.
#include "base/CuFormat.h"
#include "dialogs/CmScriptAdd.h"
#include "dialogs/CuTextStream.h"
#include "files/CuPath.h"
#include "platform/desktop/guiThread.h"
#include "platform/signals.h"
#include "platform/ui/screen.h"
#include "platform/ui/windows.h"
#include "ui/dialogs/CmScriptBackDlg.h"
#include "ui/dialogs/CmScriptWorkDlg.h"
#include "ui/messages/CwMsgBox.h"

#include <algorithm>

// Only sets the flag. The window stays until ProgressDlgShow removes it, and the script learns of
// the wish through ProgressDlgCancel.
void CmScriptAdd::MyWorkingDlg::OnCancel (QWidget& dialog)
{
    // Without a question there is no cancelling. The second test drops a further press while the
    // question is still on the screen, which would otherwise be asked twice.
    if (!question || isAsking_)
        return;
    isAsking_ = true;
    // An empty question cancels at once: the left side is already true, so no message box appears.
    if (question->empty () || CwMsgBox::Show (&dialog, "Velantis", *question,
                                              CwMsgBox::YesNoEscapeNo | CwMsgBox::Question) == CwMsgBox::AnswerYes)
        isCancelled = true;
    isAsking_ = false;
}

// Closes from the top down: the small window, the log, the background. In another order the log
// would refuse because of the small window, and the background because of either.
bool CmScriptAdd::CloseAllDialogs ()
{
    const bool isWorkingClosed = ProgressDlgShow (std::nullopt, false, std::nullopt);
    const bool isLogClosed = ProgressDlgShowEx (std::nullopt, {}, 0, 0, 0);
    // BackgroundDlgHide stands first in the condition so that it runs even if one of the others
    // failed.
    return BackgroundDlgHide () && isLogClosed && isWorkingClosed;
}

// ---- The small window: texts and a bar

bool CmScriptAdd::ProgressDlgShow (OptionalText title, bool showBar, OptionalText cancelQuestion)
{
    return platform::askGui (
        [&]
        {
            // The old window goes in any case. A call without a title is thus the way to close it,
            // and one with a title replaces it.
            working_.Destroy ();
            if (!title || !platform::hasScreen ())
                return true;
            // Otherwise a cancel in an earlier window would count for the new one.
            working_.isCancelled = false;
            working_.question = cancelQuestion;
            CwWorkingDlg::Layout layout {.cancel = cancelQuestion.has_value (), .bar = showBar};
            // Directly beneath the log. QRect::bottom is the last row inside, hence the 1: a log
            // from row 100 with a height of 300 has its bottom at 399, so this window starts at
            // 400. A log moved out above the screen gives 0 at the least.
            if (log_)
                layout.top = std::max (log_->frameGeometry ().bottom () + 1, 0);
            return working_.Create (GetHostCWnd (), *title, layout);
        });
}

// A text that is not given leaves its line untouched. The answer is true even if no window is
// open.
bool CmScriptAdd::ProgressDlgText (OptionalText line1, OptionalText line2, bool skippable)
{
    if (line1)
        working_.SetText (0, *line1, skippable);
    if (line2)
        working_.SetText (1, *line2, skippable);
    return true;
}

bool CmScriptAdd::ProgressDlgBar (int position, int minimum, int maximum)
{
    working_.SetProgress (position, minimum, maximum);
    return true;
}

// The position stays unsigned, but the bounds are passed on as signed numbers, so they have to be
// below 2^63.
bool CmScriptAdd::ProgressDlgBarScaled (std::uint64_t position, std::uint64_t minimum, std::uint64_t maximum)
{
    working_.SetProgressScaled (position, static_cast<std::int64_t> (minimum), static_cast<std::int64_t> (maximum));
    return true;
}

std::optional<bool> CmScriptAdd::ProgressDlgCancel ()
{
    // GetWnd (-1) serves throughout as the test whether the small window is open. Once it is
    // closed the answer is false, although the flag keeps its value until the next window is
    // shown.
    return working_.GetWnd (-1) != 0 && working_.isCancelled;
}

// Without the small window, the status of the log shows what the first text would.
CuWindowId CmScriptAdd::GetProgressWnd (int selector)
{
    // Only selector 0 is redirected, and only while the log is the one that is open. Other
    // selectors go to the small window in any case.
    const bool isStatus = selector == 0 && log_ && working_.GetWnd (-1) == 0;
    return isStatus ? log_->StatusWnd () : working_.GetWnd (selector);
}

// ---- The log

bool CmScriptAdd::ProgressDlgShowEx (OptionalText title, std::string_view bitmap, int bitmapPosition, int width,
                                     int height)
{
    return platform::askGui (
        [&]
        {
            // Closing without a log succeeds even if the small window is open. Opening a log then
            // fails, as it would come to stand above that window.
            const bool isBelow = working_.GetWnd (-1) != 0;
            // Tested before anything is changed, so that a refused call leaves the log and its
            // stream as they were.
            if (log_ && isBelow)
                return CuFail (12217, {"Der erweiterte WorkingDlg kann nicht geschlossen werden, solange der normale "
                                       "WorkingDlg darüber geöffnet ist.",
                                       "Extended WorkingDlg cannot be closed while regular WorkingDlg is opened upon "
                                       "it."});
            // Has to come before the log goes: ReadStream does nothing without a log, and the last
            // lines of the file would be lost.
            EndStream ();
            log_.reset ();
            // Without a screen this counts as success, but log_ stays null. The other methods
            // therefore test it before use.
            if (!title || !platform::hasScreen ())
                return true;
            if (isBelow)
                return CuFail (12217, {"Der erweiterte WorkingDlg kann nicht angezeigt werden, solange der normale "
                                       "WorkingDlg geöffnet ist.",
                                       "Extended WorkingDlg cannot be displayed while regular WorkingDlg is already "
                                       "open."});
            log_ = std::make_unique<CmScriptWorkDlg> (
                GetHostCWnd (),
                CmScriptWorkDlg::Look {std::string (*title), std::string (bitmap), bitmapPosition, width, height});
            log_->present ();
            return true;
        });
}

bool CmScriptAdd::ProgressDlgTextEx (OptionalText status, OptionalText line)
{
    platform::callGui (
        [&]
        {
            // The log is tested inside the call, where it is used. Without one the texts are
            // dropped and the answer is still true.
            if (log_ && status)
                log_->SetStatus (*status);
            if (log_ && line)
                log_->AddLine (*line);
        });
    return true;
}

// A request to end the program ends the wait too.
bool CmScriptAdd::ProgressDlgWaitEx ()
{
    if (!log_)
        return true;
    // Asked before the wait. Otherwise the user would close the log first, and only then would
    // ProgressDlgShowEx refuse to remove it.
    if (working_.GetWnd (-1) != 0)
        return CuFail (12218,
                       {"Der erweiterte WorkingDlg kann nicht geschlossen werden, solange der normale WorkingDlg "
                        "darüber geöffnet ist.",
                        "Extended WorkingDlg cannot be closed while regular WorkingDlg is opened upon it."});
    log_->ShowCloseButton ();
    platform::pumpUntil (
        [this]
        {
            // The file goes on growing in the log while the user reads it.
            ReadStream (false);
            return log_->IsClosed () || platform::stopRequest ().isSet ();
        });
    // IsClosed only reports the user's wish; the object lives until here. EndStream reads the rest
    // of the file on the way.
    return ProgressDlgShowEx (std::nullopt, {}, 0, 0, 0);
}

// ---- A text file in the log, as it grows

bool CmScriptAdd::ProgressDlgStreamFileEx (std::string_view file, std::uint32_t delay)
{
    // A lower limit for the delay: 200 becomes 1000, while 5000 stays.
    constexpr std::uint32_t shortest = 1000;
    // The former file is finished first, whatever comes of this call. An empty name therefore just
    // ends the display.
    EndStream ();
    if (file.empty () || !platform::hasScreen ())
        return true;
    if (!CuThreadContext::Get ().userInterfaceAllowed)
        return CuFail (12218, {"Die Funktion kann in diesem Zusammenhang nicht aufgerufen werden.",
                               "The function cannot be called within this context."});
    if (!log_)
        return CuFail (12218, {"Der Fortschrittsdialog, der die Textdatei anzeigt, wurde noch nicht geöffnet.",
                               "The progress dialog that shows the text file has not yet been opened."});
    // If no full path can be made, no stream is set and the answer is false.
    const auto path = CuPath::FullPathWide (file);
    if (path)
        stream_ = std::make_unique<CuTextStream> (*path, std::max (delay, shortest));
    return path.has_value ();
}

void CmScriptAdd::EndStream ()
{
    // One last read, told that it is the end. It may already drop the stream after an error; the
    // reset below then does nothing.
    if (stream_)
        ReadStream (true);
    stream_.reset ();
}

// What goes wrong is told where the lines would stand, and ends it.
void CmScriptAdd::ReadStream (bool isEnd)
{
    // Both are needed: the stream gives the lines and the log takes them, also in the callback
    // below.
    if (!stream_ || !log_)
        return;
    const CuMsgSuppress quiet;
    if (stream_->Read (isEnd, [this] (std::string_view line) { log_->AddLine (line); }))
        return;
    const CuThreadContext& messages = CuThreadContext::Get ();
    log_->AddLine (
        CuFormat ({"Beim Anzeigen der Datei \"[*]\" im Fortschrittsdialog ist ein Fehler aufgetreten:\n[*] "
                   "(Code [*])",
                   "An error occurred while displaying the file \"[*]\" in the progress dialog:\n[*] "
                   "(Code [*])"},
                  stream_->Path (), messages.nested.Peek (), messages.nestedId));
    // Only now, as the message above still asks the stream for its path. With the stream gone,
    // later calls return at once and the error is told a single time.
    stream_.reset ();
}

// ---- The background

bool CmScriptAdd::BackgroundDlgShow (const Background& background)
{
    return platform::askGui (
        [&]
        {
            // The background belongs below the other two, so it has to be opened before them. A
            // refused call keeps the background that is there.
            if (working_.GetWnd (-1) != 0 || log_)
                return CuFail (12219,
                               {"Der BackgroundDlg kann nicht angezeigt werden, solange ein WorkingDlg geöffnet "
                                "ist.",
                                "BackgroundDlg cannot be displayed while a WorkingDlg is open."});
            background_.reset ();
            if (!platform::hasScreen ())
                return true;
            // The binding needs exactly three heights.
            const auto& [first, second, third] = background.heights;
            background_ = std::make_unique<CmScriptBackDlg> (
                GetHostCWnd (), CmScriptBackDlg::Look {
                                    std::string (background.font),
                                    {static_cast<int> (first), static_cast<int> (second), static_cast<int> (third)},
                                    std::string (background.bitmap),
                                    background.transparentColor,
                                    background.colorStart,
                                    background.colorEnd,
                                    background.colorTop,
                                    background.colorBottom});
            background_->present ();
            return true;
        });
}

bool CmScriptAdd::BackgroundDlgText (OptionalText line1, OptionalText line2, OptionalText line3)
{
    platform::callGui (
        [&]
        {
            // All three texts go on together, including those that are not given.
            if (background_)
                background_->SetTexts ({line1, line2, line3});
        });
    return true;
}

bool CmScriptAdd::BackgroundDlgHide ()
{
    return platform::askGui (
        [&]
        {
            // Refuses only if there is a background to close. Without one the answer is true even
            // under an open log.
            if (background_ && (working_.GetWnd (-1) != 0 || log_))
                return CuFail (12220, {"Der BackgroundDlg kann nicht geschlossen werden, solange ein WorkingDlg "
                                       "geöffnet ist.",
                                       "BackgroundDlg cannot be closed while a WorkingDlg is open."});
            background_.reset ();
            return true;
        });
}
