#include "base/CuListText.h"

#include "base/CuBytePrint.h"
#include "base/CuStr.h"

#include <algorithm>

namespace
{
constexpr std::string_view digits = "0123456789abcdef";

void appendEscaped (std::string& text, std::string_view item, char separator, char escape, bool hexadecimal)
{
    for (const char c : item)
    {
        const bool control = hexadecimal && c < 0x10 && c != separator && c != escape;
        if (control || c == separator || c == escape)
            text += escape;
        if (control)
            (text += '0') += digits[static_cast<unsigned char> (c)];
        else
            text += c;
    }
}

void useDefaults (char& separator, char& quote)
{
    if (separator == quote || separator == '\0' || quote == '\0')
        separator = '|', quote = '"';
}
}

std::string CuJoinEscaped (std::span<const std::string> items, char separator, char escape, bool hexadecimal)
{
    std::string text;
    for (const std::string& item : items)
    {
        if (&item != items.data ())
            text += separator;
        appendEscaped (text, item, separator, escape, hexadecimal);
    }
    return text;
}

std::string CuJoinEscaped (std::initializer_list<std::string_view> items, char separator, char escape)
{
    return CuJoinEscaped (std::vector<std::string> (items.begin (), items.end ()), separator, escape);
}

std::vector<std::string> CuSplitEscaped (std::string_view text, char separator, char escape, bool hexadecimal)
{
    std::vector<std::string> items (1);
    for (std::size_t at = 0; at < text.size (); ++at)
    {
        const std::string_view next = text[at] == escape ? text.substr (at + 1) : std::string_view ();
        if (!next.empty () && (next[0] == escape || next[0] == separator))
            items.back () += text[++at];
        else if (const auto byte = hexadecimal && !next.empty () ? CuReadHexByte (next) : std::nullopt)
            items.back () += *byte, at += 2;
        else if (text[at] == separator)
            items.emplace_back ();
        else
            items.back () += text[at];
    }
    return items;
}

std::string CuJoinQuoted (std::span<const std::string> items, char separator, char quote, bool quoteAll)
{
    useDefaults (separator, quote);
    std::string text;
    for (const std::string& item : items)
    {
        if (&item != items.data ())
            text += separator;
        const bool plain = item.find (quote) == std::string::npos && item.find (separator) == std::string::npos &&
                           CuTrim (item).size () == item.size ();
        if (plain && !quoteAll)
        {
            text += item;
            continue;
        }
        text += quote;
        std::size_t start = 0;
        for (std::size_t at; (at = item.find (quote, start)) != std::string::npos; start = at + 1)
            text.append (item, start, at + 1 - start) += quote;
        text.append (item, start) += quote;
    }
    return text;
}

std::vector<std::string> CuSplitQuoted (std::string_view text, char separator, char quote)
{
    useDefaults (separator, quote);
    const std::string doubled (2, quote);
    // Several blanks separate words as one does. Two tabs have an empty cell of a table between them.
    const auto isSkipped = [&] (char c) { return CuIsWhite (c) && (c != separator || c == ' '); };
    std::vector<std::string> items;
    while (true)
    {
        std::string item;
        std::size_t quoted = 0; // what came from between the marks keeps its blanks
        text.remove_prefix (std::ranges::find_if_not (text, isSkipped) - text.begin ());
        if (!text.empty () && text[0] == quote)
        {
            text.remove_prefix (1);
            for (bool isOpen = true; isOpen;)
            {
                const std::size_t end = std::min (text.find (quote), text.size ());
                isOpen = text.substr (end).starts_with (doubled); // which stands for one
                item += text.substr (0, end + (isOpen ? 1 : 0));
                text.remove_prefix (std::min (end + (isOpen ? 2 : 1), text.size ()));
            }
            quoted = item.size ();
        }
        const std::size_t end = std::min (text.find (separator), text.size ());
        item += text.substr (0, end);
        item.resize (std::max (quoted, CuTrimRight (item).size ()));
        items.push_back (std::move (item));
        if (end == text.size ())
            return items;
        text.remove_prefix (end + 1);
    }
}

std::vector<std::string> CuSplit (std::string_view text, char separator)
{
    std::vector<std::string> items;
    while (true)
    {
        const std::size_t end = std::min (text.find (separator), text.size ());
        items.emplace_back (text.substr (0, end));
        if (end == text.size ())
            return items;
        text.remove_prefix (end + 1);
    }
}
