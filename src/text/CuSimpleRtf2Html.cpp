/*
 * Turns RTF into simple HTML that grows in state_.text. Tokenize cuts the RTF into tokens,
 * simplifies those of a word processor, and has Process walk them; the handlers of words may look
 * ahead and return how many further tokens they have used. Paragraphs, quotes and styles carried
 * over open late, when text or a switch needs them. Text comes from depth 1, while a group at
 * depth 2 can describe a list. Closing runs from the inside out: styles, paragraph, its quotes,
 * then the list.
 */
#include "text/CuSimpleRtf2Html.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "platform/names.h"
#include "platform/text.h"
#include "text/CuRtfDocument.h"

#include <algorithm>
#include <utility>

namespace
{
using Kind = CuRtfToken::Kind;

constexpr int twipsPerQuote = 360;
constexpr int deepestQuote = 100; // wider than any page

int quotesOf (int indent) noexcept
{
    // 540 is one step and a rest of 180, half a step, so it gives 2; 500 leaves 140 and gives 1.
    // The cap applies before the rounding, so the most is 101.
    return std::min (indent / twipsPerQuote, deepestQuote) + (indent % twipsPerQuote >= twipsPerQuote / 2);
}

void appendTags (CuStrBuf& text, std::string_view tag, int count)
{
    for (; count > 0; --count)
        text.Append (tag);
}

// The old OEM codes of umlauts, which AppendHtml takes for them, are quotation marks and other letters here.
constexpr bool isOldUmlaut (char c) noexcept
{
    return (c >= '\x80' && c < '\xA0' && c != '\x8F') || c == '\xE1';
}
}

bool CuSimpleRtf2Html::Tokenize (std::string_view rtf)
{
    // Cleared first, so a failure leaves an empty text and nothing of an earlier call.
    state_ = {};
    std::optional<std::vector<CuRtfToken>> tokens = CuRtfTokensOf (rtf);
    if (!tokens)
        return false;
    if (CuIsRtfDocument (*tokens))
        tokens = CuSimplifyRtfDocument (*tokens);
    // state_.deferred may point into tokens, so these must stay as they are until Process is done.
    Process (*tokens);
    CloseParagraph ();
    CloseList ();
    state_.text.TrimRight ();
    return true;
}

void CuSimpleRtf2Html::Process (CuRtfTokens tokens)
{
    for (std::size_t at = 0; at < tokens.size (); ++at)
    {
        const CuRtfToken& token = tokens[at];
        switch (token.kind)
        {
        case Kind::GroupOpen:
            ++state_.depth;
            state_.skip = 0;
            break;
        case Kind::GroupClose:
            --state_.depth;
            state_.skip = 0;
            break;
        case Kind::Word: at += OnWord (tokens.subspan (at)); break;
        case Kind::Symbol:
            if (state_.depth == 1 && (token.character == '~' || token.character == '-' || token.character == '_'))
            {
                OpenParagraph ();
                state_.text.AppendChar (token.character == '~' ? ' ' : '-');
            }
            break;
        case Kind::Character: OnCharacter (token.character); break;
        case Kind::Text: AppendText (token.text); break;
        }
    }
}

// Returns how many of the tokens behind the word it has used.
std::size_t CuSimpleRtf2Html::OnWord (CuRtfTokens tokens)
{
    const CuRtfToken& word = tokens[0];
    const CuRtfTokens behind = tokens.subspan (1);
    const std::string_view name = word.text;
    // A missing parameter differs from 0 as well, so \b means on and \b0 off.
    const bool isOn = word.parameter != 0;
    state_.skip = 0;
    // While a list is open, descriptions that come again with its items open no new one.
    if (state_.depth == 2 && state_.list == List::None)
    {
        if (name == "pnlvlblt")
            OpenList (List::Bulleted, behind);
        else if (name == "pnlvlbody")
            OpenList (List::Numbered, behind);
    }
    if (state_.depth != 1)
        return 0;

    if (name == "par")
        return OnParagraphEnd (behind);
    if (name == "line")
        return OnLine (behind);
    if (name == "pard")
        OnReset ();
    else if (name == "b")
        Switch (0, isOn);
    else if (name == "i")
        Switch (1, isOn);
    else if (name == "ul")
        Switch (2, isOn);
    else if (name == "ulnone")
        Switch (2, false);
    else if (name == "u")
    {
        // Set before OnUnit: if that joins two halves and jumps over the first fallback, skip
        // still covers the fallback of the second.
        state_.skip = state_.fallback;
        if (word.parameter)
            return OnUnit (static_cast<std::uint16_t> (*word.parameter), behind);
    }
    else if (const auto character = CuRtfCharacterOf (name))
        AppendCharacter (*character);
    else if (!word.parameter)
        return 0;
    else if (name == "li" && state_.list == List::None && !state_.areQuotesOpen)
    {
        // Within a list \li is left alone, as OpenList has looked at it already. An indent below
        // half a step leaves quotes unchanged.
        if (const int quotes = quotesOf (*word.parameter); quotes >= 1)
            state_.quotes = quotes;
    }
    else if (name == "ansicpg")
        state_.codePage = *word.parameter;
    else if (name == "uc")
        state_.fallback = std::max (*word.parameter, 0);
    return 0;
}

std::size_t CuSimpleRtf2Html::OnParagraphEnd (CuRtfTokens behind)
{
    // A \par without text before it is an empty line, which HTML shows only with a break in it.
    if (!state_.isParagraphOpen)
    {
        OpenParagraph ();
        state_.text.Append ("<br>");
    }
    CloseParagraph ();
    // Another list was announced within the paragraph that has just closed, so it can open now.
    // The exchange empties deferred before the nested Process runs.
    Process (std::exchange (state_.deferred, {}));
    // A prefix of the same list is jumped over, as its \pard would close the list. Any other is
    // left to Process, which then closes this list and opens the next.
    const Prefix prefix = state_.list == List::None ? Prefix () : PrefixAt (behind);
    return prefix.list == state_.list ? prefix.length : 0;
}

// Editors write the prefix of the next item already behind a line break within this one.
std::size_t CuSimpleRtf2Html::OnLine (CuRtfTokens behind)
{
    OpenParagraph ();
    state_.text.Append ("<br>\n");
    const Prefix prefix = PrefixAt (behind);
    // A prefix of the same list is simply dropped. That of another one waits for OnParagraphEnd,
    // as opening the list here would close this paragraph.
    if (prefix.length > 0 && prefix.list != state_.list)
        state_.deferred = behind.first (prefix.length);
    return prefix.length;
}

// RTF writes some characters in two halves, each with its fallback; in HTML they are one.
std::size_t CuSimpleRtf2Html::OnUnit (char16_t unit, CuRtfTokens behind)
{
    // 0 or 1: the fallback of the first half is stepped over only if it is a text token of just
    // that length.
    const std::size_t next = !behind.empty () && behind[0].kind == Kind::Text &&
                             behind[0].text.size () == static_cast<std::size_t> (state_.fallback);
    if (next < behind.size () && behind[next].IsWord ("u") && behind[next].parameter)
    {
        const auto second = static_cast<char16_t> (*behind[next].parameter);
        if ((unit & 0xFC00) == 0xD800 && (second & 0xFC00) == 0xDC00)
        {
            // 0xD83D and 0xDE00 give 0x10000 + (0x3D << 10) + 0x200 = 0x1F600.
            AppendCharacter (0x10000 + ((unit & 0x3FFu) << 10) + (second & 0x3FFu));
            return next + 1;
        }
    }
    AppendCharacter (unit);
    return 0;
}

void CuSimpleRtf2Html::OnReset ()
{
    for (Style& style : state_.styles)
        style.goesOn = false;
    state_.nextQuotes = 0;
    // Takes the number of closing tags from quotes, so it must run before the reset.
    CloseBlockquotes ();
    state_.quotes = 0; // also where no paragraph has come to them, as before an indented list
    CloseList ();
}

void CuSimpleRtf2Html::OnCharacter (char byte)
{
    constexpr int ansi = 1252;
    std::string text (1, byte);
    // Without a code page, with 1252, or when decoding fails, the byte goes on as it is. Going
    // through AppendText keeps skip and depth in force.
    if (state_.codePage > 0 && state_.codePage != ansi)
        if (const auto decoded = platform::decodeText (text, state_.codePage); decoded && !decoded->empty ())
        {
            text.clear ();
            for (const char16_t unit : *decoded)
                platform::appendCharacter (text, unit);
        }
    AppendText (text);
}

void CuSimpleRtf2Html::AppendText (std::string_view text)
{
    text.remove_prefix (std::min (text.size (), static_cast<std::size_t> (std::exchange (state_.skip, 0))));
    if (state_.depth != 1 || text.empty ())
        return;
    OpenParagraph ();
    while (!text.empty ())
    {
        const auto end = std::find_if (text.begin (), text.end (), isOldUmlaut);
        state_.text.AppendHtml (text.substr (0, end - text.begin ()), true);
        text.remove_prefix (end - text.begin ());
        if (!text.empty ())
        {
            AppendCharacter (platform::unicodeOf (text[0]));
            text.remove_prefix (1);
        }
    }
}

void CuSimpleRtf2Html::AppendCharacter (char32_t character)
{
    OpenParagraph ();
    state_.text.AppendFormat ("&#[*];", static_cast<std::uint32_t> (character));
}

void CuSimpleRtf2Html::OpenParagraph ()
{
    if (state_.isParagraphOpen)
        return;
    if (!state_.areQuotesOpen)
    {
        // The quotes were closed with the last paragraph; without a \pard in between, the same
        // number opens again.
        if (state_.nextQuotes > 0)
            state_.quotes = std::exchange (state_.nextQuotes, 0);
        appendTags (state_.text, "<blockquote>", state_.quotes);
        state_.areQuotesOpen = state_.quotes > 0;
    }
    state_.text.Append (state_.list == List::None ? "<p>" : "<li>");
    // Set before the styles, as Switch calls OpenParagraph again, which must then return at once.
    state_.isParagraphOpen = true;
    for (std::size_t style = 0; style < state_.styles.size (); ++style)
        if (std::exchange (state_.styles[style].goesOn, false))
            Switch (style, true);
}

void CuSimpleRtf2Html::CloseParagraph ()
{
    if (state_.isParagraphOpen)
    {
        for (std::size_t style = 0; style < state_.styles.size (); ++style)
        {
            // Switch clears both flags, so isOn is read before it and goesOn set after it.
            const bool isOn = state_.styles[style].isOn;
            Switch (style, false);
            state_.styles[style].goesOn = isOn;
        }
        state_.text.Append (state_.list == List::None ? "</p>\n" : "</li>\n");
        state_.isParagraphOpen = false;
    }
    // Kept for the next paragraph before CloseBlockquotes sets quotes to 0.
    state_.nextQuotes = state_.quotes;
    CloseBlockquotes ();
}

void CuSimpleRtf2Html::CloseBlockquotes ()
{
    if (state_.quotes == 0 || !state_.areQuotesOpen)
        return;
    // The line feed moves behind the tags: "</p>\n" becomes "</p></blockquote>\n".
    const bool hadLineFeed = state_.text.Peek ().ends_with ("</p>\n") && state_.text.RemoveTrailingChar ('\n');
    appendTags (state_.text, "</blockquote>", std::exchange (state_.quotes, 0));
    state_.areQuotesOpen = false;
    if (hadLineFeed)
        state_.text.AppendChar ('\n');
}

// The indent of a list stands behind the group that describes it.
void CuSimpleRtf2Html::OpenList (List list, CuRtfTokens behind)
{
    CloseParagraph ();
    CuRtfTokens next = behind.subspan (std::min (CuRtfGroupEnd (behind) + 1, behind.size ()));
    if (!next.empty () && next[0].IsWord ("fi"))
        next = next.subspan (1);
    // \li720 makes two steps, one of which is the list's own, so one block quote stands around it.
    // Nothing is used up here: Process meets \li again, and OnWord ignores it while the list is
    // open.
    if (!next.empty () && next[0].IsWord ("li"))
        state_.listQuotes = std::max (quotesOf (next[0].parameter.value_or (0)) - 1, 0);
    appendTags (state_.text, "<blockquote>", state_.listQuotes);
    state_.list = list;
    state_.text.Append (list == List::Bulleted ? "<ul>\n" : "<ol>\n");
}

void CuSimpleRtf2Html::CloseList ()
{
    // OnReset calls this at each \pard, so it writes nothing when neither a list nor quotes around
    // one are open.
    const List list = std::exchange (state_.list, List::None);
    if (list != List::None)
        state_.text.Append (list == List::Bulleted ? "</ul>" : "</ol>");
    appendTags (state_.text, "</blockquote>", state_.listQuotes);
    if (std::exchange (state_.listQuotes, 0) > 0 || list != List::None)
        state_.text.AppendChar ('\n');
}

void CuSimpleRtf2Html::Switch (std::size_t number, bool on)
{
    Style& style = state_.styles[number];
    // This also counts when the style is off already: \b0 between two paragraphs keeps bold from
    // going on.
    if (!on)
        style.goesOn = false;
    if (style.isOn == on)
        return;
    if (on)
        OpenParagraph (); // which may switch it on itself
    if (style.isOn == on)
        return;
    style.isOn = on;
    // The number picks a place both in styles and in "biu", so the two must keep the same order.
    state_.text.AppendFormat (on ? "<[*]>" : "</[*]>", "biu"[number]);
}

// An editor begins each paragraph of a list with \pard, a group with the item's mark as text, and one that describes
// the list.
CuSimpleRtf2Html::Prefix CuSimpleRtf2Html::PrefixAt (CuRtfTokens tokens) noexcept
{
    if (tokens.size () < 2 || !tokens[0].IsWord ("pard") || tokens[1].kind != Kind::GroupOpen)
        return {};
    // For \pard { \pntext text } { \* \pn \pnlvlblt } the first group closes at 4, so second is 5.
    // The group behind it has 3 tokens, which makes a length of 5 + 1 + 3 + 1 = 10, closing brace
    // included.
    const std::size_t second = 2 + CuRtfGroupEnd (tokens.subspan (2)) + 1;
    if (second + 1 >= tokens.size () || tokens[second].kind != Kind::GroupOpen || !tokens[second + 1].IsSymbol ('*'))
        return {};
    const CuRtfTokens group = tokens.subspan (second + 1, CuRtfGroupEnd (tokens.subspan (second + 1)));
    Prefix prefix {List::None, second + 1 + group.size () + 1};
    for (const CuRtfToken& token : group)
        if (token.IsWord ("pnlvlblt"))
            prefix.list = List::Bulleted;
        else if (token.IsWord ("pnlvlbody"))
            prefix.list = List::Numbered;
    return prefix.list == List::None ? Prefix () : prefix;
}
