// The small window that tells what the program is doing: one or two texts, a bar and a button to cancel.
//
// It is made for loops that report each of their steps, from any thread. Texts that follow each other faster than
// somebody can read are skipped, or replaced before they are shown, so that the work hardly notices the window. While
// it is open, its owner's window cannot be used.
#pragma once

#include "report/CuMsgSink.h"

#include <cstdint>
#include <memory>
#include <string_view>

class QEvent;
class QWidget;

class CwWorkingDlg
{
public:
    enum class Show
    {
        Normal = 0,
        Minimized = 1, // without becoming the active window
        Hidden = 2,
        AnimationAbove = 3
    };

    static constexpr int Centred = -1, NoAnimation = -1;

    struct Layout
    {
        bool cancel = false;
        int top = Centred;
        int animation = NoAnimation; // any other number shows a sign that moves
        Show show = Show::Normal;
        bool bar = true;
        int lines1 = 2, lines2 = 3; // how high the texts are
    };

    CwWorkingDlg ();
    virtual ~CwWorkingDlg ();
    CwWorkingDlg (const CwWorkingDlg&) = delete;
    CwWorkingDlg& operator= (const CwWorkingDlg&) = delete;

    // A dialog that is open is closed first. False, and the reason is reported, where it cannot be shown.
    bool Create (QWidget* owner, std::string_view title, const Layout& layout);
    void Destroy ();

    // -1 the dialog, 0 and 1 its texts; 0 while it is closed.
    CuWindowId GetWnd (int which) const noexcept;
    CuWindowId GetBarWnd () const noexcept;

    // `skippable`: not needed when the same text was set less than 250 ms ago.
    void SetText (int line, std::string_view text, bool skippable = false);

    // -1 keeps the minimum or the maximum.
    void SetProgress (std::int64_t position, std::int64_t minimum = -1, std::int64_t maximum = -1);
    void SetProgressScaled (std::uint64_t position, std::int64_t minimum = -1, std::int64_t maximum = -1);

    // To be changed before the dialog is opened.
    double widthFraction = 0.5; // of the screen, at least
    int requestedWidth = 0;
    bool hasSecondLine = true;

protected:
    // The user wants the work to end.
    virtual void OnCancel (QWidget& dialog);

    // Sees everything that happens to the dialog first; true: that was all.
    virtual bool OnEvent (QEvent& event);

private:
    class Window;
    struct Shared;

    std::shared_ptr<Shared> shared_; // with what was posted to the GUI thread
};
