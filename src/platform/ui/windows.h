// Windows by number. Scripts, messages and other threads know a window by its number only: one that has gone is simply
// no longer found, and numbers are not used again.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

class QEvent;
class QWidget;

namespace platform
{
using WindowId = std::uint32_t; // 0 is none

// On the GUI thread.
WindowId idOf (QWidget* window);
QWidget* windowOf (WindowId id);

// What a window shows as its text: what is written in it, else its title. On the GUI thread.
std::string textOf (const QWidget& window);
void setText (QWidget& window, std::string_view text);

// From any thread. False where there is no such window, or it shows no text.
bool setText (WindowId id, std::string_view text);
std::string textOf (WindowId id);

// While one is alive, the user cannot work in a window; the dialogs above it go on living. Blocks of the same window
// add up.
class InputBlock
{
public:
    explicit InputBlock (QWidget* window); // the whole top-level window that it belongs to; may be none
    ~InputBlock ();
    InputBlock (const InputBlock&) = delete;
    InputBlock& operator= (const InputBlock&) = delete;

    // Whether somebody has tried to cancel or close the window since.
    bool isCancelled () const;

protected:
    const WindowId window_;
};

// The same, but nothing is lost that people type and click meanwhile.
class InputDelay : public InputBlock
{
public:
    explicit InputDelay (QWidget* window);
    ~InputDelay ();

    void forgetCancel (); // for a user who waits on
    void bring ();        // once the window, a dialog, has nothing else to do

private:
    class Ear;
    const std::unique_ptr<Ear> ear_;
};

bool isBlocked (const QWidget* window);

// What the user does in a window that is blocked.
void noteRefused (QWidget& control, const QEvent& event);
}
