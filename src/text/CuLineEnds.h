// The line ends of text files.
#pragma once

#include <string>
#include <string_view>

// Every line feed gets a CR in front, unless it has one.
std::string CuWithCrLf (std::string_view text);
