// The font of all windows of the program, also for those who have none.
#pragma once

#include <string_view>

namespace platform
{
inline constexpr std::string_view messageFace = "MS Shell Dlg"; // each machine has a face for this name
inline constexpr int messageHeight = 13;                        // of the letters, in pixels
}
