// The fonts that the user has chosen for his desktop. Desktops other than GNOME keep theirs to themselves.
#pragma once

#include <optional>
#include <string>

namespace platform
{
enum class DesktopFontUse
{
    titles, // of windows
    texts   // everywhere else
};

struct DesktopFont
{
    std::string face;
    double points = 0;
    int weight = 400; // 100 to 900, 700 is bold
    bool isItalic = false;
};

std::optional<DesktopFont> desktopFont (DesktopFontUse use);
}
