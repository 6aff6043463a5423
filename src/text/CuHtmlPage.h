// Brings HTML of others to the simple form that our converters read: pages saved by browsers, mails, release notes.
//
// What reads as text stays: paragraphs, headings (in bold), lists, the rows of tables, bold, italic and underlined
// words. Everything else is left out: scripts, styles, comments, attributes, pictures.
#pragma once

#include <string>
#include <string_view>

// Whether the text has anything that simple HTML never has: the frame of a page, headings, tables, comments.
bool CuIsHtmlPage (std::string_view html) noexcept;

std::string CuSimplifyHtmlPage (std::string_view html);
