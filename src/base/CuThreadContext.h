// What a thread has to say, and how it says it: the messages that it collected, its exit code and its switches.
//
// A worker starts with a hand-over, a fresh context with the switches of its creator. When it has ended, its creator
// merges what it collected. Both hold the context, so that a worker that outlives the merging still has one.
#pragma once

#include "base/CuStrBuf.h"

#include <array>
#include <cstdint>
#include <memory>

enum class CuMsgKind
{
    Message,
    Information,
    Debug,
    Warning,
    Error,
    Terminated
};

inline constexpr std::size_t CuMsgKindCount = 6;

// One switch for each kind of report, and one for kinds that do not exist.
class CuMsgSwitches
{
public:
    constexpr explicit CuMsgSwitches (bool on) noexcept { SetAll (on); }

    constexpr void SetAll (bool on) noexcept { switches_.fill (on); }
    constexpr void Set (CuMsgKind kind, bool on) noexcept
    {
        if (Place (kind) < CuMsgKindCount)
            switches_[Place (kind)] = on;
    }
    constexpr bool operator[] (CuMsgKind kind) const noexcept { return switches_[Place (kind)]; }
    constexpr bool Default () const noexcept { return switches_[CuMsgKindCount]; }

private:
    static constexpr std::size_t Place (CuMsgKind kind) noexcept
    {
        const auto number = static_cast<unsigned> (kind);
        return number < CuMsgKindCount ? number : CuMsgKindCount;
    }

    std::array<bool, CuMsgKindCount + 1> switches_ {};
};

// An account that programs are started as; defined where users are logged on.
struct CuStartAccount;

struct CuThreadContext
{
    // The context of the calling thread.
    static CuThreadContext& Get ();

    CuThreadContext () { details.SetPrependLines (true); }

    CuStrVar message; // the summary of the next report
    CuStrVar details; // the collected lines, newest first
    int messageId = 0;
    CuStrVar nested; // what was collected while quiet
    int nestedId = 0;
    int quietDepth = 0;

    // Where the next line goes, and the number of those that are there.
    CuStrVar& Lines () noexcept { return quietDepth > 0 ? nested : details; }
    int& LinesId () noexcept { return quietDepth > 0 ? nestedId : messageId; }

    std::uint32_t exitCode = 0;
    bool terminating = false;

    CuMsgSwitches display {false}; // which kinds are shown at all
    CuMsgSwitches dialog {true};   // which of these get a window; the others go to the console
    bool waitsForNobody = false;   // no window at all: nobody may be there to close it
    bool noProgramHeader = false;
    bool wrapBody = true; // in the logs and on the console

    std::shared_ptr<const CuStartAccount> startAccount; // none: the program's own

    bool userInterfaceAllowed = true; // may this thread show windows itself?
};

class CuThreadHandover
{
public:
    // None: installing and merging it does nothing.
    CuThreadHandover () = default;

    // On the creator's thread, before the worker starts.
    static CuThreadHandover Create ();

    // On the worker, before anything else: from now on this is its context.
    static void Install (const CuThreadHandover& handover);

    // On the creator's thread, after the worker has ended: takes over its lines, its summary and its exit code.
    static void MergeAndFree (CuThreadHandover& handover);

    // The worker's context, for what its creator wants to set before the start.
    CuThreadContext* Context () const noexcept { return context_.get (); }

private:
    std::shared_ptr<CuThreadContext> context_;
};
