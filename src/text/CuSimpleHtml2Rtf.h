// Simple HTML as the text of an editor.
#pragma once

#include "text/CuTextList.h"
#include "text/CuTokenizeHtml.h"

class CuSimpleHtml2Rtf
{
public:
    void Tokenize (std::string_view html);
    std::string_view Text () const noexcept { return text_; }

private:
    using List = CuTextList;

    void FlushIndent ();
    void OnTag (const CuHtmlToken& tag, int quotes);
    void OpenList (List list, int quotes);
    void AppendCharacter (char32_t character);
    void AppendText (std::string_view text);

    std::string text_;
    List list_ = List::None;
    int opened_ = 0, closed_ = 0; // block quotes that have not been written yet
    char last_ = '\0';            // of the text in this line
};
