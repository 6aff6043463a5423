// Sizes and colours that layouts use, and where windows stand on the screen.
//
// They are fixed, so that a dialog comes out the same on every machine. All lengths are pixels at 96 dpi; a finer
// screen shows them larger by itself.
#pragma once

#include <QColor>
#include <QMargins>
#include <QRect>
#include <QSize>

class QFont;
class QWidget;

namespace platform
{
namespace metrics
{
inline constexpr int border = 1;
inline constexpr int edge = 2;
inline constexpr int scrollBar = 14; // width of a vertical one, height of a horizontal one
inline constexpr int drag = 4;       // how far the mouse moves before it drags
inline constexpr int smallIcon = 16, icon = 32;
inline constexpr int captionButton = 30;
inline constexpr int caption = 30;
inline constexpr int frame = 1;
}

enum class SystemColor
{
    Window,
    WindowText,
    SecondText, // what is said beside the point
    ButtonFace,
    ButtonText,
    ButtonHighlight,
    ButtonShadow,
    Highlight,
    HighlightText,
    GrayText, // on controls that cannot be used
    MenuText,
    Accent,     // what draws the eye: default buttons, links, progress
    AccentText, // the same for letters
    Border,     // edges of fields, lists, boxes and buttons
    Line,       // between the parts of a window
    GroupLine,  // beside headings, between groups
    Grid        // between the cells of a table
};
QColor systemColor (SystemColor color);

// What windows may cover of the primary screen, and of the one that shows most of a rectangle.
QRect workArea ();
QRect workAreaAt (const QRect& place);

// The frame that the desktop puts around a window; until it has been shown, the usual one.
inline constexpr QMargins usualFrame {metrics::frame, metrics::caption, metrics::frame, metrics::frame};
QMargins frameOf (const QWidget* window);
}
