// The program's message box: every question and every message to the user is shown by it.
//
// It has the buttons that the style names, or a list of the caller's own; it can be switched off by the user, close by
// itself after some time, or close as soon as the caller says so. Texts that are too long for the screen scroll.
#pragma once

#include "base/CuFail.h"

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

class QWidget;

struct CwMsgBoxOptions
{
    // Where the registry keeps that the user does not want to see this message again; then nothing is shown, and
    // the answer is the one given here.
    std::string dontShowEntry;
    int dontShowAnswer = 0;

    // Texts between "|". One that begins with "&&" is the default button, one with "&-" answers Escape; without
    // the latter, Escape does nothing. The answer is the button's place, from 0.
    std::string buttons;

    bool fullWidth = false;                    // lines as long as the screen is wide
    int timeout = 0;                           // seconds until the box closes
    std::string longCountdown, shortCountdown; // with "[*]" for the seconds, and for the time above five minutes
    std::function<bool ()> isToClose;          // asked twice a second
    std::string sidePicture;                   // as CuButtonBitmaps loads it
    std::string helpFile;                      // adds a button that shows it
};

class CwMsgBox
{
public:
    // The lowest four bits choose the buttons, the next four the picture, the next four the default button.
    enum Style : std::uint32_t
    {
        Ok = 0,
        OkCancel = 1,
        AbortRetryIgnore = 2,
        YesNoCancel = 3,
        YesNo = 4,
        RetryCancel = 5,
        YesNoEscapeYes = 14,
        YesNoEscapeNo = 15,

        Error = 0x10,
        Question = 0x20,
        Warning = 0x30,
        Information = 0x40,

        SecondIsDefault = 0x100,
        ThirdIsDefault = 0x200,

        Topmost = 0x1000, // with the flags of CuStuff::AlertWindow
        Foreground = 0x10000,
        Sound = 0x4000'0000,
        ForceForeground = 0x8000'0000
    };

    enum Answer : int
    {
        NotShown = -1,
        AnswerOk = 1,
        AnswerCancel = 2,
        AnswerAbort = 3,
        AnswerRetry = 4,
        AnswerIgnore = 5,
        AnswerYes = 6,
        AnswerNo = 7,
        TimeIsUp = 32000,
        CallerClosed = 32001
    };

    using Options = CwMsgBoxOptions;

    // From any thread. An empty option is none.
    static int Show (QWidget* owner, std::string_view title, std::string_view text, std::uint32_t style = Ok,
                     const Options& options = {});

    // The display of the program's reports; false where there is no screen.
    static bool ShowReport (std::uint32_t owner, std::string_view header, std::string_view body, CuMsgKind kind);
};
