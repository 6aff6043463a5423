// One thing that formatted text shows, at its place in the document.
#pragma once

#include "formattext/CwFormatModel.h"

#include <QRect>

#include <span>
#include <string_view>

class QPainter;

struct CwFormatElement
{
    enum class Kind
    {
        Rectangle,
        Text,
        Button,
        Icon,
        Picture
    };

    Kind kind = Kind::Rectangle;
    QRect place;
    CwFormatStyle style; // a rectangle has the colour of the background

    bool isFixed = false; // a line, which is no background
    int dots = 0;         // the width of its dots, 0 for none

    std::string_view text;
    std::span<const unsigned> widths; // of the text's characters
    const CwFormatControl* control = nullptr;
    const QIcon* icon = nullptr;
    const QImage* image = nullptr;

    bool IsBullet () const noexcept { return kind == Kind::Text && !control && widths.empty (); }
    int Bottom () const noexcept { return place.y () + place.height (); }
    int Right () const noexcept { return place.x () + place.width (); }

    // Buttons on paper have no icons.
    void Draw (QPainter& painter, bool isHot = false, bool onPaper = false) const;
};
