// Cuts simple HTML into tags, characters and texts.
//
// Simple HTML is what CuSimpleRtf2Html writes: paragraphs, lists, block quotes, bold, italic and underlined text. There
// is no tree, and no tag has attributes. Whole pages are first brought to that form, see CuHtmlPage.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

struct CuHtmlToken
{
    enum class Kind
    {
        Tag,
        Character,
        Text
    };

    Kind kind = Kind::Text;
    std::string text; // or the tag's name, as it was written
    bool isClosing = false;
    bool isEmpty = false; // <br/>, and <br></br> too
    char32_t character = 0;

    bool IsTag (std::string_view name) const noexcept;
    bool IsOpeningTag (std::string_view name) const noexcept { return !isClosing && !isEmpty && IsTag (name); }
    bool IsClosingTag (std::string_view name) const noexcept { return isClosing && IsTag (name); }
};
using CuHtmlTokens = std::span<const CuHtmlToken>;

// Any text is HTML: what is no tag stands for itself.
std::vector<CuHtmlToken> CuHtmlTokensOf (std::string_view html);

// Where the editor has nothing to show in a paragraph, it writes a line break: <p><br></p>. These are the tokens behind
// the opening tag, up to the closing one.
bool CuHoldsBreakOnly (CuHtmlTokens tokens, std::string_view paragraph) noexcept;
