// Lets the user choose how formatted text is printed and copied.
#pragma once

#include "formattext/CmFormatTextSettings.h"

#include <string_view>

class QFont;
class QWidget;

// The font is that in which the text is shown. Where the user wants it, the settings are stored under the owner's key
// too. False where the dialog could not be shown.
bool EditFormatTextSettings (QWidget* owner, const QFont& font, std::string_view ownerKey,
                             CmFormatTextSettings& settings);
