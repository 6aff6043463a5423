// Keys and clicks that nobody can take yet. They come afterwards, in the order in which the user has made them.
// For this room only.
#pragma once

#include <QPointer>

#include <memory>
#include <utility>
#include <vector>

class QEvent;

namespace platform
{
class WaitingInput
{
public:
    bool isEmpty () const noexcept { return events_.empty (); }
    void keep (QObject& receiver, const QEvent& event);
    void dropLast ();
    void bring (); // now
    int post ();   // ahead of all that has come since; how many there are

private:
    std::vector<std::pair<QPointer<QObject>, std::unique_ptr<QEvent>>> events_;
};

// Where there are screen readers, the toolkit asks them about each key. Then it brings the key itself, as an event that
// no loop holds back, and that clicks and the letters of buttons would overtake.
class SpokenKeys
{
public:
    // Lets the windows live while all input waits.
    void processEvents ();

    void noteAsked () noexcept { ++underway_; }

    // For each key that is back: whether it has to wait. Windows that have opened meanwhile have loops of their own,
    // and get theirs.
    bool take (QObject& window, const QEvent& key);

    // Brings those that were pressed before a click.
    void bringAll ();

private:
    WaitingInput keys_;
    int underway_ = 0;
    int depth_ = -1; // of the events that wait
};
}
