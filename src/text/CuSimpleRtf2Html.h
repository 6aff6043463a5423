// The text of an editor as simple HTML: paragraphs, lists, block quotes for indents, bold, italic and underlined text.
#pragma once

#include "base/CuStrBuf.h"
#include "text/CuTextList.h"
#include "text/CuTokenizeRtf.h"

#include <array>

class CuSimpleRtf2Html
{
public:
    // False after a message; then the text is empty.
    bool Tokenize (std::string_view rtf);
    std::string_view Text () const noexcept { return state_.text.Peek (); }

private:
    using List = CuTextList;

    // Bold, italic and underlined text. What is on at the end of a paragraph goes on in the next one.
    struct Style
    {
        bool isOn = false, goesOn = false;
    };

    struct State
    {
        CuStrVar text;
        int depth = 0; // of groups; only what stands in the outermost one is text
        bool isParagraphOpen = false;
        std::array<Style, 3> styles {};
        int fallback = 1, skip = 0; // characters for readers that know no Unicode
        int codePage = 0;
        List list = List::None;
        int quotes = 0, nextQuotes = 0, listQuotes = 0; // of this paragraph, the next one, around the list
        bool areQuotesOpen = false;
        CuRtfTokens deferred;
    };

    void Process (CuRtfTokens tokens);
    std::size_t OnWord (CuRtfTokens tokens);
    std::size_t OnLine (CuRtfTokens behind);
    std::size_t OnParagraphEnd (CuRtfTokens behind);
    std::size_t OnUnit (char16_t unit, CuRtfTokens behind);
    void OnReset ();
    void OnCharacter (char byte);
    void AppendText (std::string_view text);
    void AppendCharacter (char32_t character);

    void OpenParagraph ();
    void CloseParagraph ();
    void CloseBlockquotes ();
    void OpenList (List list, CuRtfTokens behind);
    void CloseList ();
    void Switch (std::size_t style, bool on);

    struct Prefix
    {
        List list = List::None;
        std::size_t length = 0;
    };
    static Prefix PrefixAt (CuRtfTokens tokens) noexcept;

    State state_;
};
