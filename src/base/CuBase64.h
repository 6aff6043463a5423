// Base64, in the standard alphabet and without line breaks.
#pragma once

#include <string>
#include <string_view>

std::string CuBase64Encode (std::string_view bytes);

// Reads up to the first character that is not of the alphabet, "=" and blanks included. What is left of an incomplete
// group still gives its whole bytes.
std::string CuBase64Decode (std::string_view text);
