// Timers by number, as dialogs and controls count them. They end with their owner.
#pragma once

#include <QObject>

#include <functional>
#include <unordered_map>

class UiTimers : public QObject
{
public:
    using Handler = std::function<void (int number)>;

    explicit UiTimers (Handler handler) : handler_ (std::move (handler)) {}

    // Again and again; starting a running timer gives it the new time.
    void start (int number, int milliseconds);
    void startOnce (int number, int milliseconds);
    void stop (int number);
    bool isRunning (int number) const { return timers_.contains (number); }

protected:
    void timerEvent (QTimerEvent* event) override;

private:
    struct Timer
    {
        int host = 0;
        bool once = false;
    };

    void run (int number, int milliseconds, bool once);

    Handler handler_;
    std::unordered_map<int, Timer> timers_;
};
