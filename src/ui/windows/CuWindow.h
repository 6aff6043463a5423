// Showing windows, calling the user to them, and the texts on them.
//
// Helpers for every dialog and control of the program. All of them belong to the GUI thread.
#pragma once

#include "platform/ui/fonts.h"

#include <QRect>

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

class QLocale;
class QProgressBar;
class QWidget;
class UiMenu;

enum class CuShow
{
    Hide,
    Normal,
    Default,
    Minimized,
    MinimizedInactive,
    Maximized
};

// How the reader writes numbers and dates: as the host does, unless the program speaks another language.
QLocale CuReadersLocale ();

namespace CuStuff
{
enum AlertFlags : std::uint32_t
{
    AlertTopmost = 0x1000,
    AlertForeground = 0x10000,
    AlertSound = 0x4000'0000,
    AlertForceForeground = 0x8000'0000
};
void AlertWindow (QWidget& window, std::uint32_t flags);

void ShowEnableWindow (QWidget& window, bool on);

// A window without the box for it is shown in its normal size instead.
void ShowWindowChecked (QWidget& window, CuShow how);

// Gives a window its size and its place unless it has them; either way, tells where it stands. A small window may grow
// half-way to the size of the work area.
QRect PlaceWindowCentred (bool isPlaced, QWidget& window, QSize size);

// The icons of the window that this one stands above, or those of the program.
void SetWindowIconFromModule (QWidget& window);

enum class MenuCheck
{
    Clear,
    Set,
    Toggle
};
bool CheckMenuItem (UiMenu& menu, int command, MenuCheck how); // whether it has its mark now

// Fonts have negative heights: the height of their letters, not that of their lines.
int PointsToFontHeight (int points) noexcept;
int PixelsToPoints (int height) noexcept;

int TextWidth (std::string_view text, const QFont& font);

// The widest line of a text whose "&" mark letters.
int FitTextToWidth (std::string_view text, const QFont& font, int* lineCount = nullptr);

// Breaks a text so that it fits the width of a label, which then shows it; the number of lines.
int SetTextEllipsis (QWidget& label, std::string_view text);

// The letter that is underlined, in upper case; 0 without one.
char GetMnemonic (std::string_view text) noexcept;

// A bar that has nothing to show, with all three numbers 0, is hidden.
void SetProgressBar (QProgressBar& bar, std::int64_t position, std::int64_t minimum, std::int64_t maximum,
                     bool setRange);

// Opens an address or a file with the program that the user has for it.
bool OpenOnDesktop (std::string_view target);
}
