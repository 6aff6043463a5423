/*
 * Collects hotkey presses and mouse actions on a tray icon into one queue of timed events. The
 * listener thread and the icon's callback both end in AddEvent, which hands the event to a
 * receiver if one is set and otherwise queues it for GetEvent. Two locks divide the state:
 * callers_ guards the screen, the hotkeys, the listener and the icon, queue_ guards the events,
 * the filter and the receiver. AddEvent takes only queue_, so an event can still be delivered
 * while another thread holds callers_ and waits for the listener to end.
 */
#include "programs/CwAutoEvent.h"

#include "base/CuFail.h"
#include "base/CuFormat.h"
#include "platform/desktop/guiThread.h"

#include <algorithm>
#include <ctime>

namespace
{
constexpr std::uint32_t longestId = 0xBFFF;

constexpr CuText startFailure {"Bei der Initialisierung der Ereignis-Aufzeichnung ist ein Fehler aufgetreten: [*]",
                               "An error occurred during the initialization of the event recording: [*]"};
}

CwAutoEvent::~CwAutoEvent ()
{
    const CuMsgSuppress quiet;
    // Must be done here: the queue and its lock are declared after the listener and the icon, so
    // they would be destroyed first, while the thread could still call AddEvent.
    Stop ();
}

const CuScreenPart* CwAutoEvent::Screen (int errorId)
{
    // A screen once found is kept; a failed search is repeated on the next call. Callers hold
    // callers_.
    if (!screen_)
        screen_ = CuScreenPart::Get ();
    if (!screen_)
        CuFail (errorId, startFailure, CuSysError (platform::error::noDesktop, "CreateWindowEx"));
    return screen_;
}

bool CwAutoEvent::SetHotkey (std::uint32_t id, unsigned key, unsigned modifiers)
{
    if (id > longestId)
        return CuFail (14008,
                       {"Die Id muß im Bereich zwischen [*] und [*] liegen; [*] ist eine ungültige Id.",
                        "The id must be a value in the range from [*] to [*]; [*] is not a valid id."},
                       0, longestId, id);
    const auto lock = platform::lockPumping (callers_);
    if (!hotkeys_)
    {
        const CuScreenPart* const screen = Screen (14002);
        if (!screen)
            return false;
        hotkeys_ = screen->desktop ().makeHotkeys ();
    }
    if (!hotkeys_->set (static_cast<int> (id), key, modifiers))
        return CuFail (14003,
                       {"Fehler beim Aktivieren des Hotkeys mit der Id [*]: [*]",
                        "Could not activate the hotkey with id [*]: [*]"},
                       id, CuSysError ("RegisterHotKey"));
    // One thread serves all hotkeys and outlives the removal of single ones. It refers to the
    // object behind hotkeys_ directly and so needs no callers_.
    if (!listener_)
        listener_ = std::make_unique<CwThread> (
            [this, &hotkeys = *hotkeys_] (const CwStopSignal& stop)
            {
                while (!stop.Requested ())
                    for (const int pressed : hotkeys.wait (stop.Event ()))
                        AddEvent (Hotkey, static_cast<std::uint32_t> (pressed));
                return true;
            });
    return listener_->Start () || CuFail (14002, startFailure, CuSysError ("_beginthreadex"));
}

bool CwAutoEvent::RemHotkey (std::uint32_t id)
{
    const auto lock = platform::lockPumping (callers_);
    // The range is checked before the cast. Without any hotkeys set, each id counts as unknown.
    return (hotkeys_ && id <= longestId && hotkeys_->remove (static_cast<int> (id))) ||
           CuFail (14005,
                   {"Fehler beim Entfernen eines Hotkeys: die Id [*] ist unbekannt.",
                    "Could not remove the hotkey: [*] is not a valid id."},
                   id);
}

bool CwAutoEvent::SetTrayIcon (std::string_view iconFile, std::string_view tip, const std::vector<MenuItem>& menu)
{
    if (iconFile.empty ())
    {
        RemoveTrayIcon ();
        return true;
    }
    const auto lock = platform::lockPumping (callers_);
    if (!tray_)
    {
        const CuScreenPart* const screen = Screen (14009);
        if (!screen)
            return false;
        tray_ = screen->makeTrayIcon (
            [this] (platform::TrayIcon::Action action, int command)
            {
                using Action = platform::TrayIcon::Action;
                // Indexed by the number of the action, so the order must follow that of
                // TrayIcon::Action. Only a menu command carries a parameter.
                constexpr Code codes[] = {
                    TrayLeftClick,   TrayLeftDoubleClick,   TrayRightClick, TrayRightDoubleClick,
                    TrayMiddleClick, TrayMiddleDoubleClick, TrayMenu};
                AddEvent (codes[static_cast<int> (action)],
                          action == Action::Command ? static_cast<std::uint32_t> (command) : 0);
            });
    }
    const bool isShown = tray_->load (iconFile) ? tray_->show (tip, menu)
                                                : CuFail (14611,
                                                          {"Die Icon-Datei \"[*]\" konnte nicht geladen werden: [*]",
                                                           "Could not load the icon file \"[*]\": [*]"},
                                                          iconFile, CuSysError ("LoadImage"));
    // A failure also takes away an icon that was shown before. This locks callers_ a second time,
    // which works because it is recursive.
    if (!isShown)
        RemoveTrayIcon ();
    return isShown;
}

void CwAutoEvent::RemoveTrayIcon ()
{
    const auto lock = platform::lockPumping (callers_);
    tray_.reset ();
}

void CwAutoEvent::Stop ()
{
    StopHotkeys ();
    RemoveTrayIcon ();
}

void CwAutoEvent::StopHotkeys ()
{
    const auto lock = platform::lockPumping (callers_);
    // The thread goes first, since it waits on the hotkeys by reference.
    listener_.reset ();
    hotkeys_.reset ();
}

void CwAutoEvent::SetReceiver (std::function<void (const Event& event)> receiver)
{
    const std::lock_guard lock (queue_);
    receiver_ = std::move (receiver);
    if (!receiver_ || events_.empty ())
        return;
    // The backlog is delivered under queue_, so no newer event can overtake it. A receiver
    // therefore must not call back into the functions that take this lock.
    for (const Event& event : events_)
        receiver_ (event);
    events_.clear ();
    signal_->reset ();
}

void CwAutoEvent::SetAccepted (std::vector<std::uint32_t> codes)
{
    const std::lock_guard lock (queue_);
    accepted_ = std::move (codes);
}

void CwAutoEvent::AddEvent (std::uint32_t code, std::uint32_t parameter)
{
    const std::lock_guard lock (queue_);
    // An empty filter lets everything through but None. It applies to the receiver as well as to
    // the queue.
    if (code == None || (!accepted_.empty () && std::ranges::find (accepted_, code) == accepted_.end ()))
        return;
    const Event event {code, parameter, std::time (nullptr)};
    if (receiver_)
        return receiver_ (event);
    events_.push_back (event);
    signal_->set ();
}

std::optional<CwAutoEvent::Event> CwAutoEvent::GetEvent ()
{
    const std::lock_guard lock (queue_);
    if (events_.empty ())
        return std::nullopt;
    const Event event = events_.front ();
    events_.pop_front ();
    // Keeps the signal in step with the queue: reset with the last event taken, under the same
    // lock that AddEvent sets it.
    if (events_.empty ())
        signal_->reset ();
    return event;
}

std::optional<CwAutoEvent::Event> CwAutoEvent::PeekEvent () const
{
    const std::lock_guard lock (queue_);
    return events_.empty () ? std::nullopt : std::optional (events_.front ());
}

std::shared_ptr<const platform::Event> CwAutoEvent::GetWaitHandle () const
{
    const auto lock = platform::lockPumping (callers_);
    // The shared pointer keeps the signal alive for a waiting caller even after this object is
    // gone.
    return listener_ || tray_ ? signal_ : nullptr;
}
