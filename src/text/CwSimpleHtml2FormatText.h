// Simple HTML as paragraphs of formatted text, which the caller puts into a column.
#pragma once

#include "base/CuStrBuf.h"
#include "text/CuTextList.h"
#include "text/CuTokenizeHtml.h"

class CwSimpleHtml2FormatText
{
public:
    void Tokenize (std::string_view html);
    std::string_view Text () const noexcept { return state_.text.Peek (); }

private:
    using List = CuTextList;
    using Styles = unsigned; // bits: bold, italic, underlined

    struct State
    {
        CuStrVar text;
        List list = List::None;
        bool continuesItem = false; // behind a line break
        int listQuotes = 0, quotes = 0;
        int number = 1;
        bool isParagraphOpen = false, hasText = false;
        Styles styles = 0, written = 0;
    };

    std::size_t OnTag (CuHtmlTokens tokens);
    std::size_t OnParagraphTag (CuHtmlTokens tokens, std::string_view name);
    std::size_t TakeStyleTags (CuHtmlTokens tokens);
    void OnBreak ();
    void OnList (const CuHtmlToken& tag);
    void AppendText (std::string_view text);
    void OpenParagraph ();
    void CloseParagraph ();
    void SetStyle (Styles styles);

    State state_;
};
