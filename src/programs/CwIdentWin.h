// Watches the desktop for windows that somebody has described, and reacts when one shows up: presses a button of it,
// closes it, or remembers it. Scripts answer the dialogs of other programs like this, or wait for a window.
//
// A thread looks at the visible windows, for each description as often as it asks for. It never waits for a window, and
// holds no lock while it looks, so that nobody waits for it either. Everything here can be called from any thread.
#pragma once

#include "base/CwThread.h"
#include "report/CuScreenPart.h"

#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// What is set must fit. The patterns know "*" and "?", and no difference between small and capital letters.
struct CwWindowCriterion
{
    std::optional<int> controlId;
    std::optional<std::string> className, text;
};

struct CwWindowRequest
{
    enum class Action
    {
        None,
        Command, // presses the button with this number
        Close,
        Remember
    };

    std::vector<CwWindowCriterion> criteria; // the window, then what must stand in it
    std::optional<CwWindowCriterion> owner;  // the window that it stands above
    bool intoDialogs = false;                // looks for the latter also in dialogs within the window
    Action action = Action::None;
    int command = 0;
    std::uint32_t interval = 500; // milliseconds
};

class CwIdentWin
{
public:
    using Id = std::uint32_t;
    using WindowId = platform::WindowId;

    // Without a screen, the program's own is looked for when it is needed.
    explicit CwIdentWin (const CuScreenPart* screen = nullptr) : screen_ (screen) {}
    ~CwIdentWin () { RemoveRequest (0); }
    CwIdentWin (const CwIdentWin&) = delete;
    CwIdentWin& operator= (const CwIdentWin&) = delete;

    // The number of the request; 0 after a message.
    Id AddRequest (CwWindowRequest request);

    // 0: all of them, and the watch ends.
    void RemoveRequest (Id id);

    // 0 for an unknown one.
    std::uint32_t GetMatchCount (Id id) const;
    WindowId GetFoundWindow (Id id) const;

    // Not before the first request, nor after the end of the watch.
    bool IsWatching () const;

    // Until everything that was asked for by now has been looked for once, or the watch has ended.
    void WaitForScan () const;

    // The text in the form that the criteria for controls are compared with: "?" in place of unusual characters, and
    // each quotation mark twice. Criteria may hold it once.
    static std::string EscapeText (std::string_view text);

    enum class Descend
    {
        No,
        IntoDialogs,
        IntoAll
    };
    struct Child
    {
        int controlId = 0;
        std::string className, text; // escaped
        int position = 0;            // among its neighbours, from 1
        int depth = 0;
        WindowId window = 0;
    };
    static std::vector<Child> EnumChildWindows (platform::Desktop& desktop, WindowId window, Descend descend);

private:
    struct Watched
    {
        CwWindowRequest request;
        std::uint32_t elapsed = 0, matchCount = 0;
        WindowId found = 0;
    };

    bool Watch (const CwStopSignal& stop);
    void Scan (platform::Desktop& desktop, const std::map<Id, CwWindowRequest>& due);

    const CuScreenPart* screen_;
    mutable std::mutex mutex_; // of all below, but for the thread itself
    std::map<Id, Watched> requests_;
    Id last_ = 0;
    std::uint64_t begun_ = 0, done_ = 0; // rounds of the thread
    bool isWatching_ = false;

    std::recursive_mutex starting_; // calls may come in while it waits for the thread
    std::unique_ptr<CwThread> thread_;
};
