// Texts on their way to the toolkit and back: 8-bit in code page 1252 here, Unicode there.
#pragma once

#include <QString>

#include <string>
#include <string_view>

namespace platform
{
QString toQt (std::string_view text);

// What code page 1252 lacks becomes "?".
std::string fromQt (QStringView text);
}
