// Lists written as one text, so that a setting, a file or an argument can hold them.
//
// Escaped lists mark a separator inside an item with an escape character; quoted lists put such items between quotation
// marks. The text of an empty list is that of a list with one empty item, and is read as the latter.
#pragma once

#include <initializer_list>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// With `hexadecimal`, control characters below 0x10 are written as the escape character and two digits.
std::string CuJoinEscaped (std::span<const std::string> items, char separator, char escape, bool hexadecimal = false);
std::string CuJoinEscaped (std::initializer_list<std::string_view> items, char separator, char escape);
std::vector<std::string> CuSplitEscaped (std::string_view text, char separator, char escape,
                                         bool hexadecimal = false);

// A separator equal to the quotation mark, or a NUL for either, stands for the defaults.
std::string CuJoinQuoted (std::span<const std::string> items, char separator = '|', char quote = '"',
                          bool quoteAll = false);
std::vector<std::string> CuSplitQuoted (std::string_view text, char separator = '|', char quote = '"');

// Plainly at every separator; one item more than there are separators.
std::vector<std::string> CuSplit (std::string_view text, char separator);
