// The fonts, icons and pictures of a document. What has the same name is loaded once, and stays until the document is
// read for other purposes: the elements point to it.
#pragma once

#include "formattext/CwFormatModel.h"

#include <QIcon>
#include <QImage>

#include <compare>
#include <map>
#include <string>
#include <string_view>

class CwScript;

class CwFormatResources
{
public:
    struct Font
    {
        std::string face;
        int height = 0; // pixels of the device
        bool isBold = false, isItalic = false, isUnderlined = false;

        auto operator<=> (const Font&) const = default;
    };

    const platform::TextMeasure& GetFont (Font font);

    // Empty ones where there is nothing of that name.
    const QIcon& GetIcon (std::string_view specification);
    const QImage& GetFileBitmap (std::string_view file);

    // Null after a message.
    const QImage* GetGraphicBitmap (std::string_view dataGlobal, CwScript* engine);

private:
    std::map<Font, platform::TextMeasure> fonts_;
    std::map<std::string, QIcon, std::less<>> icons_;
    std::map<std::string, QImage, std::less<>> files_, graphics_;
};
