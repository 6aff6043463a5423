#include "dialogs/CmScriptAdd.h"

#include "base/CuCallThread.h"
#include "base/CuFail.h"
#include "dialogs/CuScriptBeat.h"
#include "dialogs/CuTextStream.h"
#include "platform/desktop/guiThread.h"
#include "platform/signals.h"
#include "platform/sync.h"
#include "platform/ui/windows.h"
#include "script/engine/CwScript.h"
#include "script/value/CwSTextPool.h"
#include "ui/dialogs/CmScriptBackDlg.h"
#include "ui/dialogs/CmScriptWorkDlg.h"
#include "ui/messages/CuStopQuestion.h"

#include <exception>

namespace
{
// Ends with the engine that it reminds of open windows.
struct Reminder : CwSState
{
    CuScriptBeat beat;
};
}

CmScriptAdd::CmScriptAdd (Setup setup)
    : setup_ (std::move (setup)), parent_ (setup_.parent), front_ (setup_.front ? *setup_.front : *this)
{
}

CmScriptAdd::~CmScriptAdd ()
{
    const CuMsgSuppress quiet;
    platform::callGui ([this] { CloseAllDialogs (); });
}

CuWindowId CmScriptAdd::GetHostWnd ()
{
    return platform::askGui ([this] { return platform::idOf (GetHostCWnd ()); });
}

QWidget* CmScriptAdd::GetHostCWnd () const
{
    if (QWidget* const working = platform::windowOf (working_.GetWnd (-1)))
        return working;
    if (log_)
        return log_.get ();
    return background_ ? background_.get () : parent_.data ();
}

bool CmScriptAdd::HasOpenWindow () const noexcept
{
    return working_.GetWnd (-1) != 0 || log_ || background_;
}

// Where a window of the program's own is served anyway, an icon needs nothing more.
bool CmScriptAdd::IsOnScreen () const noexcept
{
    return HasOpenWindow () || (setup_.front && setup_.front->hasTrayIcon);
}

// ---- Calls of built-in functions

// A function that runs scripts stays on this thread: engines belong to it.
bool CmScriptAdd::NeedsThread (const CwSFuncDef& record, const CwSCall& call) const noexcept
{
    return (setup_.threads != Threads::WithWindows || IsOnScreen ()) && !call.checkOnly &&
           record.flags & CwSFuncDef::LongRunning && !(record.flags & CwSFuncDef::CallsBack) &&
           platform::isGuiThread () && CuThreadContext::Get ().userInterfaceAllowed;
}

bool CmScriptAdd::CallFunction (const CwSFuncDef& record, CwSCall& call)
{
    const bool isDone =
        NeedsThread (record, call) ? CallOnThread (record, call) : CwScriptAdd::CallFunction (record, call);
    if (!call.engine || !platform::isGuiThread ())
        return isDone;
    OnFunctionDone (*call.engine);
    if (setup_.threads == Threads::AlwaysAndPump)
        PumpAndStream ();
    return isDone;
}

void CmScriptAdd::OnFunctionDone (CwScript& engine)
{
    const bool isOnScreen = IsOnScreen ();
    if (isOnScreen)
        engine.State<Reminder> ().beat.Start (engine);
    else if (isReminding_)
        engine.State<Reminder> ().beat.Stop ();
    isReminding_ = isOnScreen;
}

// The arguments stay where they are, and so does this thread until the function has ended: it serves the windows. What
// an event throws meanwhile waits too.
bool CmScriptAdd::CallOnThread (const CwSFuncDef& record, CwSCall& call)
{
    // An event may call another function meanwhile, which gets a thread of its own; and so does what runs after a
    // request to end, since the others take that request for themselves.
    const bool isLast = platform::isActingOnStopRequest ();
    std::unique_ptr<CuCallThread> worker = isLast ? nullptr : std::exchange (idleWorker_, nullptr);
    if (!worker)
        worker = std::make_unique<CuCallThread> ();
    std::atomic<bool> hasEnded = false;
    std::optional<platform::Event> end; // where the window is served alone
    if (setup_.threads == Threads::Alone && !HasOpenWindow ())
        end.emplace ();
    bool isDone = false;
    std::exception_ptr exception, eventException;
    CwSTextPool::Loan texts;
    const auto work = [&]
    {
        texts.Swap ();
        CuThreadContext::Get ().userInterfaceAllowed = false;
        try
        {
            isDone = CwScriptAdd::CallFunction (record, call);
        }
        catch (...)
        {
            exception = std::current_exception ();
        }
        texts.Swap ();
        if (end)
            end->set ();
        hasEnded = true; // from now on, the variables of this call may have gone
        platform::wakeGui ();
    };
    if (!worker->Start (work))
        return CuFail (12214, {"Der Thread zur Ausführung der Funktion konnte nicht gestartet werden.",
                               "Could not stard thread to execute the function."});
    while (!hasEnded)
        try
        {
            if (end)
                ServeAlone (*end);
            else
                platform::pumpUntil (
                    [&]
                    {
                        ReadStream (false);
                        return hasEnded.load ();
                    });
        }
        catch (...)
        {
            if (!eventException)
                eventException = std::current_exception ();
        }
    worker->Finish ();
    if (!isLast)
        idleWorker_ = std::move (worker);
    if (exception || eventException)
        std::rethrow_exception (exception ? exception : eventException);
    return isDone;
}

// What people type meanwhile comes afterwards. Nearly always the end is near; later, they can leave.
void CmScriptAdd::ServeAlone (const platform::Event& end)
{
    constexpr std::uint32_t step = 50, shortWork = 2000; // milliseconds
    for (std::uint32_t time = 0; time < shortWork; time += step)
    {
        if (end.wait (step))
            return;
        platform::pumpWithoutInput ();
    }
    platform::InputDelay input (parent_);
    for (;; input.forgetCancel ())
    {
        platform::pumpUntil ([&] { return end.isSet () || input.isCancelled (); });
        if (end.isSet ())
            return input.bring ();
        CuAskToStop (parent_);
    }
}

std::function<void ()> CmScriptAdd::GetMessagePump ()
{
    return []
    {
        if (platform::isGuiThread ())
            platform::pumpWaiting ();
    };
}

void CmScriptAdd::OnStatementDone ()
{
    if (IsOnScreen ())
        PumpAndStream ();
}

void CmScriptAdd::PumpAndStream ()
{
    platform::pumpWaiting ();
    ReadStream (false);
}
