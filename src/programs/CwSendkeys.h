// Types a text into another program as if it came from the keyboard.
//
//     abC        these letters               +^%@       hold Shift, Ctrl, Alt or Windows for the next key,
//     ~          Enter                       ^(ac)      or for the keys of a group
//     {TAB 3}    a key by name, three times  {PLUS}     signs that have a meaning here have names too
//     {DELAY=200} {DELAY 1000}  wait before each key, or before the next one
//     {APPACTIVATE title} {BEEP 440 300} {VKEY 321}     another window, a sound, a key by number
//
// Whatever the user holds down meanwhile is released before and pressed again afterwards; nothing that the text has
// pressed stays down.
#pragma once

#include "report/CuScreenPart.h"

class CwSendkeys
{
public:
    using WindowId = platform::WindowId;

    // Does nothing where there is no desktop.
    explicit CwSendkeys (const CuScreenPart* screen = CuScreenPart::Get ())
        : desktop_ (screen ? &screen->desktop () : nullptr)
    {
    }

    // No window: to the one that has the focus.
    void Send (WindowId window, std::string_view keys);

    // By the whole title and class name, else by parts of either; empty ones do not count. False where there is none.
    bool AppActivate (std::string_view title, std::string_view className = {});
    bool ActivateWindow (WindowId window);

private:
    class Typist;

    platform::Desktop* desktop_;
};
