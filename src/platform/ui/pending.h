// Exceptions that were thrown while the toolkit dealt with an event. They end the dialogs that are running, up to the
// one that throws them again. For this room only.
#pragma once

#include <exception>

namespace platform
{
void keepException (std::exception_ptr exception);
void throwPending ();

// How deep events of the calling thread stand in each other: one that runs a dialog has the dialog's events inside.
int& eventDepth () noexcept;

// Called whenever an event is over: lets the innermost dialog do what has waited for that.
void runWishes ();

// Ends the innermost running dialog.
void endDialogs ();
void endAllDialogs ();
}
