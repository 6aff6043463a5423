// Drawing for controls that paint themselves: buttons with icons, and pictures.
#pragma once

#include <QColor>
#include <QFont>
#include <QIcon>
#include <QRect>

#include <cstdint>
#include <string_view>

class QImage;
class QPainter;

namespace CuStuff
{
// Colours as scripts and definitions write them: red in the lowest byte.
QColor ColorFrom (std::uint32_t color);
std::uint32_t ColorNumber (const QColor& color);

enum ButtonState : unsigned
{
    ButtonDisabled = 1,
    ButtonHot = 2,
    ButtonPressed = 4,
    ButtonFocused = 8,
    ButtonWithoutFace = 0x10,
    ButtonDefault = 0x20
};

struct ButtonItem
{
    std::string_view text;
    QIcon left, right;                 // 16 by 16; none: empty
    QIcon disabledLeft, disabledRight; // none: a pale form of the others
};

// A button with its text in the middle and an icon at either side; without a text, the icons stand there.
void DrawButtonItem (QPainter& painter, const QRect& place, unsigned state, const ButtonItem& item,
                     const QFont& font);

// The whole picture, or the given part from its top left corner; stretched where the target has a size.
void DrawBitmap (QPainter& painter, const QImage& picture, QPoint place, QSize target = {}, QSize source = {});
}
