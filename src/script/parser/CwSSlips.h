// What people write who come from another language, or who copy code from a page or a chat.
#pragma once

#include "base/CuText.h"

#include <string_view>

// How it is written here, when the text at the place of an error looks like one of these slips; else null. A NUL stands
// behind `rest`.
const CuText* CwSFindSlip (std::string_view before, std::string_view rest) noexcept;

// Whether a statement could be a call that lacks its brackets.
bool CwSLacksBrackets (std::string_view statement) noexcept;
