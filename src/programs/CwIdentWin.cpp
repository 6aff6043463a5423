/*
 * Matches visible windows against described requests on a thread of its own and acts on those that
 * fit. In each round Watch copies the requests that are due, and Scan compares the copies with the
 * desktop without holding mutex_, taking it only to record a match. starting_ guards the start and
 * end of the thread, mutex_ the requests and the round counters. Where both are needed, starting_
 * is taken first.
 */
#include "programs/CwIdentWin.h"

#include "base/CuChars.h"
#include "base/CuFail.h"
#include "base/CuStrBuf.h"
#include "files/CuFileMask.h"
#include "platform/desktop/guiThread.h"
#include "platform/names.h"
#include "platform/signals.h"

#include <algorithm>

namespace
{
constexpr std::uint32_t round = 50; // milliseconds
constexpr std::string_view dialogClass = "#32770";

bool fits (const CwWindowCriterion& criterion, int controlId, std::string_view className, std::string_view text)
{
    // A part that is not set fits anything, so an empty criterion fits every window.
    return (!criterion.controlId || *criterion.controlId == controlId) &&
           (!criterion.className || CuWildcardMatch (*criterion.className, className)) &&
           (!criterion.text || CuWildcardMatch (*criterion.text, text));
}

bool fits (const CwWindowCriterion& criterion, const platform::DesktopWindow& window)
{
    return fits (criterion, window.controlId, window.className, window.text);
}

// A script that has copied the listing as its literals holds each quotation mark once.
bool fits (const CwWindowCriterion& criterion, const CwIdentWin::Child& child)
{
    if (fits (criterion, child.controlId, child.className, child.text))
        return true;
    CuStrBuf text (child.text);
    // The child's text is escaped, so a button named Say "hi" is held as Say ""hi"". The second
    // try halves the marks again; it is skipped if there were none.
    return text.ReplaceAll ("\"\"", "\"") > 0 && fits (criterion, child.controlId, child.className, text.Peek ());
}

bool matches (platform::Desktop& desktop, const CwWindowRequest& request, const platform::DesktopWindow& window)
{
    // The window itself is compared by its plain text, its controls by their escaped one. A
    // request without criteria fits nothing.
    if (request.criteria.empty () || !fits (request.criteria.front (), window))
        return false;
    if (request.owner)
    {
        const auto owner = window.owner != 0 ? desktop.window (window.owner) : std::nullopt;
        if (!owner || !fits (*request.owner, *owner))
            return false;
    }
    if (request.criteria.size () == 1)
        return true;
    using Descend = CwIdentWin::Descend;
    // Listing the controls comes last, after the cheaper checks have ruled out most windows.
    const std::vector<CwIdentWin::Child> children =
        CwIdentWin::EnumChildWindows (desktop, window.id, request.intoDialogs ? Descend::IntoDialogs : Descend::No);
    // Each further criterion needs some control that fits, in any order; one control may serve
    // several.
    return std::all_of (request.criteria.begin () + 1, request.criteria.end (),
                        [&] (const CwWindowCriterion& criterion) {
                            return std::ranges::any_of (children, [&] (const CwIdentWin::Child& child)
                                                        { return fits (criterion, child); });
                        });
}

}

std::string CwIdentWin::EscapeText (std::string_view text)
{
    constexpr std::string_view kept = "{}()[],_%&$~#'@!+- .|:\\*?/";
    std::string escaped;
    for (std::size_t length = 1; !text.empty (); text.remove_prefix (length))
    {
        const char c = text.front ();
        // A character of several bytes is stepped over as a whole and leaves a single "?".
        length = platform::nameCharLength (text);
        if (c == '"')
            escaped += "\"\"";
        else
            escaped += length == 1 && (CuIsWordChar (c) || kept.find (c) != std::string_view::npos) ? c : '?';
    }
    return escaped;
}

std::vector<CwIdentWin::Child> CwIdentWin::EnumChildWindows (platform::Desktop& desktop, WindowId window,
                                                             Descend descend)
{
    std::vector<Child> children;
    std::vector<int> positions; // of the latest control at each depth
    int deepest = 0;
    // Relies on each control coming directly before those inside it. With IntoAll, depths 0, 1, 1,
    // 0 get the positions 1, 1, 2, 2.
    for (const platform::DesktopWindow& control : desktop.controls (window))
    {
        // Shrinking forgets the counts of the branch just left, growing starts a new one at 0.
        // Controls that are left out below are counted too.
        positions.resize (static_cast<std::size_t> (control.depth) + 1);
        ++positions.back ();
        if (control.depth > deepest)
            continue;
        const bool isOpen =
            descend == Descend::IntoAll || (descend == Descend::IntoDialogs && control.className == dialogClass);
        // Controls inside this one are let through only if it is open. Otherwise the limit stays
        // at its own depth, which hides everything beneath it until the next neighbour.
        deepest = control.depth + isOpen;
        children.push_back ({control.controlId, EscapeText (control.className), EscapeText (control.text),
                             positions.back (), control.depth, control.id});
    }
    return children;
}

CwIdentWin::Id CwIdentWin::AddRequest (CwWindowRequest request)
{
    const auto start = platform::lockPumping (starting_);
    if (!thread_)
        thread_ = std::make_unique<CwThread> ([this] (const CwStopSignal& stop) { return Watch (stop); });
    if (!thread_->IsRunning ())
    {
        {
            const std::lock_guard lock (mutex_);
            // Set before the start: Watch clears it at its end, and setting it afterwards could
            // overwrite that and leave WaitForScan waiting for a round that never comes.
            isWatching_ = true;
        }
        if (!thread_->Start ())
        {
            const std::lock_guard lock (mutex_);
            isWatching_ = false;
            CuFail (17702, {"Beim Start eines Threads ist ein Fehler aufgetreten.",
                            "An error occurred while starting a thread."});
            return 0;
        }
    }
    const std::lock_guard lock (mutex_);
    // Counted up first, so numbers begin at 1 and 0 stays free for failure.
    requests_[++last_].request = std::move (request);
    return last_;
}

void CwIdentWin::RemoveRequest (Id id)
{
    if (id == 0)
    {
        const auto start = platform::lockPumping (starting_);
        // mutex_ must not be held here, as the thread takes it in every round and could not end.
        thread_.reset (); // waits for its end
        const std::lock_guard lock (mutex_);
        requests_.clear ();
        return;
    }
    const std::lock_guard lock (mutex_);
    requests_.erase (id);
}

std::uint32_t CwIdentWin::GetMatchCount (Id id) const
{
    const std::lock_guard lock (mutex_);
    const auto found = requests_.find (id);
    return found == requests_.end () ? 0 : found->second.matchCount;
}

CwIdentWin::WindowId CwIdentWin::GetFoundWindow (Id id) const
{
    const std::lock_guard lock (mutex_);
    const auto found = requests_.find (id);
    return found == requests_.end () ? 0 : found->second.found;
}

bool CwIdentWin::IsWatching () const
{
    const std::lock_guard lock (mutex_);
    return isWatching_;
}

void CwIdentWin::WaitForScan () const
{
    std::optional<std::uint64_t> next; // the first round that begins from now on
    for (;;)
    {
        {
            const std::lock_guard lock (mutex_);
            // A round already running may have copied its requests before the caller's was added,
            // so it does not count. With begun_ at 7, the wait is for done_ to reach 8.
            if (!next)
                next = begun_ + 1;
            if (!isWatching_ || done_ >= *next)
                return;
        }
        // The thread asks the program's own windows too.
        if (platform::waitPumping (platform::stopRequest (), round / 5))
            return;
    }
}

bool CwIdentWin::Watch (const CwStopSignal& stop)
{
    const CuScreenPart* const screen = screen_ ? screen_ : CuScreenPart::Get ();
    while (!stop.Wait (round))
    {
        std::map<Id, CwWindowRequest> due;
        {
            const std::lock_guard lock (mutex_);
            ++begun_;
            for (auto& [id, watched] : requests_)
            {
                watched.elapsed += round;
                // The interval must be exceeded: with 500, ten rounds of 50 only reach it and the
                // eleventh makes the request due. A request that has remembered its window is not
                // looked for again.
                if (watched.elapsed <= watched.request.interval || watched.found != 0)
                    continue;
                watched.elapsed = 0;
                due.emplace (id, watched.request);
            }
        }
        if (screen && !due.empty ())
            Scan (screen->desktop (), due);
        const std::lock_guard lock (mutex_);
        done_ = begun_;
    }
    const std::lock_guard lock (mutex_);
    isWatching_ = false; // whoever waits for the next round goes on
    return true;
}

void CwIdentWin::Scan (platform::Desktop& desktop, const std::map<Id, CwWindowRequest>& due)
{
    for (const platform::DesktopWindow& window : desktop.windows ())
        for (const auto& [id, request] : due)
        {
            if (!matches (desktop, request, window))
                continue;
            {
                const std::lock_guard lock (mutex_);
                const auto watched = requests_.find (id);
                // The copy in due may be outdated. This also keeps the first of several fitting
                // windows for Remember, with a match count of 1.
                if (watched == requests_.end () || watched->second.found != 0)
                    continue; // removed meanwhile, or found already
                // Counts matches, not different windows: one that stays open is counted again in
                // each later scan.
                ++watched->second.matchCount;
                if (request.action == CwWindowRequest::Action::Remember)
                    watched->second.found = window.id;
            }
            // Acts only after the lock is released, so that a slow window holds up nobody who asks
            // for results.
            if (request.action == CwWindowRequest::Action::Command)
                desktop.press (window.id, request.command);
            else if (request.action == CwWindowRequest::Action::Close)
                desktop.close (window.id);
        }
}
