#include "base/CwThread.h"

#include "base/CuFail.h"
#include "platform/desktop/guiThread.h"
#include "platform/signals.h"

#include <future>
#include <system_error>

// Shared by both threads, so that neither outlives what it needs.
struct CwThread::Worker
{
    Work work;
    CuThreadHandover handover;
    std::shared_ptr<platform::Event> completion;
    CwStopSignal stop;
    platform::Event done;
    bool succeeded = true;
    std::promise<platform::ErrorCode> started;
    const bool isLast = platform::isActingOnStopRequest (); // part of what the program does before it ends

    void Run (int priority)
    {
        if (isLast)
            platform::actOnStopRequest ();
        CuThreadHandover::Install (handover);
        const bool isSet = priority == 0 || platform::setThreadPriority (priority);
        started.set_value (isSet ? platform::error::none : platform::lastError ());
        succeeded = work (stop);
        done.set ();
        if (completion)
            completion->set ();
    }
};

bool CwThread::Start (int priority)
{
    const CuText failure {"Fehler beim Starten eines Thread: [*]", "Could not start a worker thread: [*]"};
    if (IsRunning ())
        return true;
    Stop (0);

    auto worker = std::make_shared<Worker> ();
    if (!worker->stop.event_ || !worker->done)
        return CuFail (10683, failure, CuSysError ("CreateEvent"));
    worker->work = work_;
    worker->completion = completion_;
    worker->handover = CuThreadHandover::Create ();
    try
    {
        thread_ = std::thread ([worker, priority] { worker->Run (priority); });
    }
    catch (const std::system_error& error)
    {
        return CuFail (10683, failure, CuSysError (platform::errorOf (error.code ().value ()), "_beginthreadex"));
    }
    worker_ = std::move (worker);
    if (priority == 0)
        return true;
    const platform::ErrorCode error = worker_->started.get_future ().get ();
    return error == platform::error::none || CuFail (10683, failure, CuSysError (error, "SetThreadPriority"));
}

bool CwThread::IsRunning () const noexcept
{
    return worker_ && !worker_->done.isSet ();
}

bool CwThread::Stop (int timeout, bool* terminated)
{
    if (terminated)
        *terminated = false;
    if (!worker_)
        return true;
    worker_->stop.requested_ = true;
    worker_->stop.event_.set ();
    if (timeout < 0)
        return true;

    const std::shared_ptr<Worker> worker = std::exchange (worker_, nullptr);
    std::exception_ptr exception; // from an event: the worker still needs what the caller holds
    bool isDone = false;
    for (bool again = true; again;)
        try
        {
            again = false;
            isDone = platform::waitPumping (worker->done,
                                            timeout == 0 ? std::nullopt : std::optional<std::uint32_t> (timeout));
        }
        catch (...)
        {
            exception = std::current_exception ();
            again = true;
        }
    if (isDone)
    {
        thread_.join ();
        if (exception)
            std::rethrow_exception (exception);
        CuThreadHandover::MergeAndFree (worker->handover);
        return worker->succeeded;
    }
    thread_.detach (); // it still writes its messages, so they are lost
    if (worker->completion)
        worker->completion->set ();
    if (terminated)
        *terminated = true;
    return true;
}
