// Addresses of pages and files write what is no plain letter as "%20": a percent sign and two hexadecimal digits.
#pragma once

#include <string>
#include <string_view>

// The text that is meant. Nearly all addresses are in UTF-8; in others, an escape is a letter of the program.
std::string CuWithoutUrlEscapes (std::string_view text);
