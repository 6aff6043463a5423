// Lets other programs find a wizard that is open and, where its configuration says so, control it.
//
// Each wizard has a pipe; whoever connects sends one request and gets one answer. The thread of the pipe never touches
// the window: commands wait until nothing else goes on there. A wizard that is not to be controlled has a pipe too, one
// for all of them, since only one may be open at a time: who starts a second one gets the first.
#pragma once

#include "base/CwThread.h"
#include "platform/ui/windows.h"
#include "programs/CuPipe.h"
#include "wizard/WizardConfig.h"

#include <future>
#include <string>

class CDlg;

class CRemoteThread
{
public:
    // The window must live longer.
    CRemoteThread (CDlg& dialog, const WizardConfig& config);

    enum class Started
    {
        Serving,
        OtherIsOpen, // the pipe belongs to another wizard
        NoPipe,      // the wizard works without one; where it is wanted, the user is told
        Failed       // after a message
    };
    Started Start ();

    // The wizard closes, so nobody needs to be warned any more.
    void CloseWarning () noexcept { isClosing_ = true; }

    // Brings the wizard to the front that is open already.
    enum class Other
    {
        None,
        Active,
        Failed // after a message
    };
    static Other ActivateOther (const WizardConfig& config);

private:
    bool Serve (const CwStopSignal& stop);
    bool Answer (CuPipeServer& client);
    void Warn (const CwStopSignal& stop);

    CDlg& dialog_; // for the GUI thread only
    const platform::WindowId window_;
    const std::string pipe_;
    const WizardConfig::Remote mode_;
    std::promise<CuPipeServer::Status> created_;
    std::atomic<bool> isClosing_ = false;
    CwThread thread_;
};
