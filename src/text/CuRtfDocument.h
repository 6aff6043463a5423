// Brings the RTF of word processors to the simple form that editors write, which our converters read.
//
// Word processors put each piece of text into a group of its own and begin with lists of fonts, styles and more. What
// reads as text stays: paragraphs with their indent, lists, the rows of tables, bold, italic and underlined words.
#pragma once

#include "text/CuTokenizeRtf.h"

#include <cstdint>

// Editors write no list of styles.
bool CuIsRtfDocument (CuRtfTokens tokens) noexcept;

std::vector<CuRtfToken> CuSimplifyRtfDocument (CuRtfTokens tokens);

// Whether a group, given from behind its brace, holds no text of the document: fonts, styles, headers, pictures.
bool CuIsRtfAside (CuRtfTokens group) noexcept;

// Before an item of a list stands its mark, as a text for readers that know no lists.
struct CuRtfItemMark
{
    bool isNumbered = false;
    std::uint64_t number = 0; // of 2.1 the last one; 0: none
};
std::optional<CuRtfItemMark> CuRtfItemMarkOf (CuRtfTokens group);
