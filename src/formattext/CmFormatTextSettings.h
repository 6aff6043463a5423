// How formatted text is printed and copied. The registry keeps it for each user.
#pragma once

#include <string>
#include <string_view>

struct CmFormatTextSettings
{
    struct Margin
    {
        int value = 0;
        bool isPercent = true; // of the page; else dots of the printer
    };

    enum class LineBreaks
    {
        AsShown,
        None,
        Pixels,
        Characters // for fonts whose letters are equally wide
    };

    bool isBlackAndWhite = false;
    Margin left {10}, right {5}, top {2}, bottom {2};
    bool usesMargins = true;

    bool hasFixedFont = true; // of the text that is copied
    LineBreaks lineBreaks = LineBreaks::AsShown;
    int pixels = 800, characters = 80;

    // The key of the owner; empty: that of all who name none. Values that are missing or make no sense leave the
    // default, and nobody is told where the registry cannot be written.
    void Load (std::string_view ownerKey);
    void Save (std::string_view ownerKey) const;
};
