#include "base/CuCallThread.h"

bool CuCallThread::Start (std::function<void ()> work)
{
    if (!thread_.Start ())
        return false;
    work_ = std::move (work);
    handover_ = CuThreadHandover::Create ();
    hasWork_.set ();
    return true;
}

bool CuCallThread::Serve (const CwStopSignal& stop)
{
    while (platform::waitForAny ({&stop.Event (), &hasWork_}) == 1u)
    {
        hasWork_.reset ();
        CuThreadHandover::Install (handover_);
        const auto work = std::exchange (work_, nullptr); // the next one may come before this one has returned
        work ();
    }
    return true;
}
