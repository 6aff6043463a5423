#include "text/CwSimpleHtml2FormatText.h"

#include "platform/names.h"

#include <algorithm>
#include <utility>

namespace
{
constexpr int pixelsPerQuote = 25;
constexpr int deepestQuote = 1000; // wider than any window
constexpr char symbolBullet = '\xB7';

// A style tag's bit; 0 for any other token.
unsigned styleOf (const CuHtmlToken& token) noexcept
{
    return token.IsTag ("b") ? 1 : token.IsTag ("i") ? 2 : token.IsTag ("u") ? 4 : 0;
}
}

void CwSimpleHtml2FormatText::Tokenize (std::string_view html)
{
    const std::vector<CuHtmlToken> tokens = CuHtmlTokensOf (html);
    state_ = {};
    for (std::size_t at = 0; at < tokens.size ();)
        switch (tokens[at].kind)
        {
        case CuHtmlToken::Kind::Tag: at += OnTag (std::span (tokens).subspan (at)); break;
        case CuHtmlToken::Kind::Character:
        {
            std::string text;
            for (; at < tokens.size () && tokens[at].kind == CuHtmlToken::Kind::Character; ++at)
                platform::appendCharacter (text, tokens[at].character); // some are written in two halves
            AppendText (text);
            break;
        }
        case CuHtmlToken::Kind::Text: AppendText (tokens[at++].text); break;
        }
    CloseParagraph ();
}

// Returns how many tokens it has used.
std::size_t CwSimpleHtml2FormatText::OnTag (CuHtmlTokens tokens)
{
    const CuHtmlToken& tag = tokens[0];
    if (tag.IsTag ("p") || tag.IsTag ("li"))
        return OnParagraphTag (tokens, tag.text);
    if (styleOf (tag) != 0)
        return TakeStyleTags (tokens);
    if (tag.IsTag ("br"))
        OnBreak ();
    else if ((tag.IsTag ("ul") || tag.IsTag ("ol")) && !tag.isEmpty)
        OnList (tag);
    else if (tag.IsTag ("blockquote") && !tag.isEmpty)
        state_.quotes = std::clamp (state_.quotes + (tag.isClosing ? -1 : 1), 0, deepestQuote);
    return 1;
}

std::size_t CwSimpleHtml2FormatText::OnParagraphTag (CuHtmlTokens tokens, std::string_view name)
{
    if (!tokens[0].isClosing)
        OpenParagraph ();
    const bool isEmptyLine = tokens[0].IsOpeningTag (name) && CuHoldsBreakOnly (tokens.subspan (1), name);
    if (tokens[0].isClosing || tokens[0].isEmpty || isEmptyLine)
        CloseParagraph ();
    return isEmptyLine ? 3 : 1;
}

std::size_t CwSimpleHtml2FormatText::TakeStyleTags (CuHtmlTokens tokens)
{
    Styles on = 0, off = 0;
    std::size_t count = 0;
    for (; count < tokens.size () && styleOf (tokens[count]) != 0; ++count)
        if (!tokens[count].isEmpty)
            (tokens[count].isClosing ? off : on) |= styleOf (tokens[count]);
    SetStyle ((state_.styles | on) & ~off);
    return count;
}

void CwSimpleHtml2FormatText::OnBreak ()
{
    const Styles styles = state_.styles;
    const int quotes = state_.quotes;
    state_.continuesItem = state_.list != List::None;
    CloseParagraph ();
    state_.quotes = quotes;
    OpenParagraph ();
    SetStyle (styles);
    state_.continuesItem = false;
}

void CwSimpleHtml2FormatText::OnList (const CuHtmlToken& tag)
{
    if (tag.isClosing)
    {
        state_.list = List::None;
        state_.listQuotes = 0;
    }
    else if (state_.list == List::None)
    {
        state_.list = tag.IsTag ("ul") ? List::Bulleted : List::Numbered;
        state_.number = 1;
        state_.listQuotes = std::exchange (state_.quotes, 0);
    }
}

void CwSimpleHtml2FormatText::AppendText (std::string_view text)
{
    OpenParagraph ();
    if (text.starts_with (' ') && state_.hasText && state_.text.Peek ().ends_with ('>'))
    {
        state_.text.Append ("&#32;"); // a blank behind a tag would be skipped, and the words run together
        text.remove_prefix (1);
    }
    state_.hasText = true;
    for (std::size_t end; !text.empty (); text.remove_prefix (std::min (end + 1, text.size ())))
    {
        end = std::min (text.find ('\0'), text.size ()); // which markup cannot hold
        state_.text.AppendHtml (text.substr (0, end), false);
    }
}

void CwSimpleHtml2FormatText::OpenParagraph ()
{
    if (std::exchange (state_.isParagraphOpen, true))
        return;
    state_.hasText = false;
    const bool isInList = state_.list != List::None;
    const int level = isInList ? state_.listQuotes + 1 : state_.quotes;
    state_.text.Append ("<p");
    if (level != 0)
        state_.text.AppendFormat (" indent=\"[*]\"", level * pixelsPerQuote);
    state_.text.AppendChar ('>');
    if (isInList && !state_.continuesItem)
    {
        const int indent = (level - 1) * pixelsPerQuote;
        if (state_.list == List::Bulleted)
            state_.text.AppendFormat ("<bullet font=\"symbol\"indent=\"[*]\">[*]</bullet>", indent, symbolBullet);
        else
            state_.text.AppendFormat ("<bullet indent=\"[*]\">[*])</bullet>", indent, state_.number++);
    }
    SetStyle (state_.styles);
}

void CwSimpleHtml2FormatText::CloseParagraph ()
{
    if (!state_.isParagraphOpen)
        return;
    SetStyle (0);
    state_.isParagraphOpen = false;
    state_.text.Append ("</p>\n");
    state_.quotes = 0;
}

// A style that is set between two paragraphs is written in the next one.
void CwSimpleHtml2FormatText::SetStyle (Styles styles)
{
    state_.styles = styles;
    if (!state_.isParagraphOpen || styles == state_.written)
        return;
    if (state_.written != 0)
        state_.text.Append ("</style>");
    if (styles != 0)
    {
        state_.text.Append ("<style style=\"");
        for (int style = 0; style < 3; ++style)
            if (styles >> style & 1)
                state_.text.AppendChar ("biu"[style]);
        state_.text.Append ("\">");
    }
    state_.written = styles;
}
