/*
 * Runs a look on a detached thread, waits 250 ms for it, and tells the answer at once or later
 * through the GUI thread's queue, at most once and not after Forget.
 */
#include "ui/dialogs/CuDiskLook.h"

#include "base/CuFail.h"
#include "platform/desktop/guiThread.h"
#include "platform/sync.h"

#include <QWidget>

#include <atomic>
#include <system_error>
#include <thread>

struct CuDiskLook::Answer
{
    std::atomic<CuDiskLook*> owner; // nobody once it has been told or is no longer wanted
    platform::Event isThere;
    std::function<void ()> tell;
};

void CuDiskLook::Run (std::function<std::function<void ()> ()> look)
{
    constexpr std::uint32_t moment = 250; // as long as nobody notices
    Forget ();
    const auto answer = std::make_shared<Answer> ();
    answer->owner = this;
    answer_ = answer;
    const auto work = [answer, look = std::move (look)]
    {
        const CuMsgSuppress quiet;
        answer->tell = look ();
        answer->isThere.set ();
        // Asked again in the posted call, since Tell or Forget may have emptied it by then.
        if (answer->owner)
            platform::postGui (
                [answer]
                {
                    if (CuDiskLook* const owner = answer->owner)
                        owner->Tell ();
                });
    };
    try
    {
        std::thread (work).detach ();
    }
    catch (const std::system_error&)
    {
        work (); // the machine has no more threads
    }
    if (answer->isThere.wait (moment))
        return Tell ();
    isBusy_ = true;
    window_.setCursor (Qt::BusyCursor);
}

void CuDiskLook::Tell ()
{
    // The copy keeps the answer alive through Forget, which comes first so that tell can start a
    // new look without having it dropped.
    const std::shared_ptr<Answer> answer = answer_;
    Forget ();
    answer->tell ();
}

void CuDiskLook::Forget ()
{
    if (const std::shared_ptr<Answer> answer = std::exchange (answer_, nullptr))
        answer->owner = nullptr;
    if (std::exchange (isBusy_, false))
        window_.unsetCursor ();
}
