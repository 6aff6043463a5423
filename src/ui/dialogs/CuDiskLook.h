// Looks at disks and networks on a thread of its own, so that one that does not answer holds up no window.
//
// What is found within a moment is there when the call returns. Otherwise the windows live on, and it comes later,
// unless something else is looked at meanwhile or the owner goes. A look that hangs is left behind.
#pragma once

#include <functional>
#include <memory>
#include <utility>

class QWidget;

class CuDiskLook
{
public:
    // The window shows a busy cursor while an answer takes longer than a moment.
    explicit CuDiskLook (QWidget& window) : window_ (window) {}
    ~CuDiskLook () { Forget (); }
    CuDiskLook (const CuDiskLook&) = delete;
    CuDiskLook& operator= (const CuDiskLook&) = delete;

    // `look` holds all that it uses itself. `then` gets what it returns, on this thread.
    template <class Look, class Then>
    void Start (Look look, Then then)
    {
        Run ([look = std::move (look), then = std::move (then)] () -> std::function<void ()>
             { return [then, found = look ()] () mutable { then (std::move (found)); }; });
    }

    void Forget ();
    bool IsWaiting () const noexcept { return answer_ != nullptr; }

private:
    struct Answer;

    void Run (std::function<std::function<void ()> ()> look);
    void Tell ();

    QWidget& window_;
    std::shared_ptr<Answer> answer_;
    bool isBusy_ = false; // the cursor
};
