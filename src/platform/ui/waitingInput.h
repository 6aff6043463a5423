// Keys and clicks that nobody can take yet. They come afterwards, in the order in which the user has made them.
// For this room only.
#pragma once

#include <QAbstractNativeEventFilter>
#include <QPointer>

#include <cstdint>
#include <deque>
#include <memory>
#include <utility>
#include <vector>

class QEvent;

namespace platform
{
class WaitingInput
{
public:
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

// Letters that are put together from several keys, as é is from ´ and e. The toolkit brings them at once, ahead of the
// keys before them that it has only read so far.
class ComposedLetters : public QAbstractNativeEventFilter
{
public:
    explicit ComposedLetters (SpokenKeys& keys) : keys_ (keys) {}

    // For all input of controls: whether it is such a letter, which has to wait until those keys are through.
    bool take (const QEvent& event);

    // For a key or click from the display: brings what was typed before it.
    void bringUntil (std::uint64_t time);

private:
    bool nativeEventFilter (const QByteArray& type, void* message, qintptr*) override;
    void bringWhenIdle (int depth, int delay = 0);

    SpokenKeys& keys_;
    std::uint64_t lastKey_ = 0; // when
    bool isReadingKey_ = false;
    std::deque<std::pair<std::uint64_t, std::unique_ptr<QEvent>>> letters_; // with their times
};
}
