// Exceptions that were thrown while the toolkit dealt with an event. They end the dialogs that are running, up to the
// one that throws them again. For this room only.
#pragma once

#include <exception>

namespace platform
{
void keepException (std::exception_ptr exception);
void throwPending ();

// Ends the innermost running dialog.
void endDialogs ();
void endAllDialogs ();
}
