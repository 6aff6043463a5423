// Reads the texts in two languages at the start of a configuration file.
#include "settings/CwCfgReader.h"

#include "base/CuBytePrint.h"

#include <algorithm>
#include <utility>

namespace
{
constexpr int badBlock = 10702;

template <class... Arguments>
bool fail (const CuText& pattern, const Arguments&... arguments)
{
    return CuFail (badBlock, pattern, arguments...);
}

// What a backslash and the characters behind it stand for; moves behind them. Unknown ones stand for themselves.
bool readEscaped (std::string_view& rest, std::string& text)
{
    constexpr std::string_view names = "\"\\nrt", characters = "\"\\\n\r\t";
    const char name = rest.size () > 1 ? rest[1] : '\0';
    if (name == 'x')
    {
        const std::string_view digits = rest.substr (2, 2);
        const std::optional<char> code = CuReadHexByte (digits);
        if (!code)
            return fail ({"Unbekannter Hexcode \"\\x[*]\".", "Unknown hexcode \"\\x[*]\"."}, digits);
        text += *code;
        rest.remove_prefix (4);
        return true;
    }
    const std::size_t known = names.find (name);
    if (known == std::string_view::npos)
        text += '\\';
    text += known == std::string_view::npos ? name : characters[known];
    rest.remove_prefix (2);
    return true;
}
}

bool CwCfgLines::Next ()
{
    const auto isLineEnd = [] (char c) { return c == '\n' || c == '\r'; };
    if (rest_.empty ())
        return false;
    line_ = {rest_.begin (), std::ranges::find_if (rest_, isLineEnd)};
    rest_.remove_prefix (line_.size ());
    const bool isPair = rest_.starts_with ("\r\n") || rest_.starts_with ("\n\r");
    rest_.remove_prefix (std::min<std::size_t> (rest_.size (), isPair ? 2 : 1));
    ++number_;
    return true;
}

bool CwCfgMessageReader::NextLine ()
{
    do
        if (!lines_.Next ())
            return false;
    while ((rest_ = CuTrim (lines_.Line ())).empty ());
    return true;
}

bool CwCfgMessageReader::Read ()
{
    bool ok = true;
    while (ok && NextLine ())
    {
        if (rest_ == "]")
            return true;
        ok = ReadLine ();
    }
    if (ok)
        fail ({"Erwarte das Ende der Pseudo-Sektion \"[[*]\".", "Missing end of pseudo section \"[[*]\"."},
              CwCfgMessageBlock.substr (1));
    return CuFail (0, {"Fehler in Zeile [*]:", "Error in line [*]:"}, lines_.Number ());
}

bool CwCfgMessageReader::ReadLine ()
{
    if (rest_.starts_with ("//"))
        return ReadBlockMark ();
    const bool isGerman = CuStartsWith (rest_, "MSG_DE");
    if (!isGerman && !CuStartsWith (rest_, "MSG_EN"))
        return fail (
            {"Die Zeile enthält nicht erkannten zusätzlichen Text.", "The line contains unknown additional text."});
    rest_.remove_prefix (6);
    return ReadMessage (isGerman);
}

bool CwCfgMessageReader::ReadBlockMark ()
{
    using Block = CwCfgMessage::Block;
    const bool isInside = next_ != Block::None;
    if (rest_ == "// SCStart" || rest_ == "// SCStart Wizard")
    {
        next_ = rest_.ends_with ("Wizard") ? Block::FirstOfWizard : Block::First;
        return !isInside || fail ({"Verschachtelter Shortcut-Bereich.", "Nested shortcut block."});
    }
    if (rest_ == "// SCEnd")
    {
        next_ = Block::None;
        return isInside || fail ({"Ende des Shortcut-Bereichs ohne vorhergehenden Anfang.",
                                  "End of shortcut block without beginning."});
    }
    if (rest_.starts_with ("// DE:") || rest_.starts_with ("// EN:"))
        return isInside || fail ({"Zusammenfassung der Tastatur-Shortcuts außerhalb eines Shortcut-Bereichs.",
                                  "Summary of keyboard shortcuts outside of shortcut block."});
    return fail (
        {"Die Zeile enthält nicht erkannten zusätzlichen Text.", "The line contains unknown additional text."});
}

bool CwCfgMessageReader::ReadMessage (bool isGerman)
{
    CwCfgMessage message;
    std::string text;
    std::uint32_t qualifiers = 0;
    if (!ReadId (message.name))
        return false;
    if (isGerman && messages_.Find (message.name))
        return fail ({"Die Id \"[*]\" wurde bereits verwendet.", "The id \"[*]\" is already in use."}, message.name);
    if (!isGerman && !(last_ && CuStrIEqual (last_->name, message.name)))
        return fail ({"Ein englischer Text muß direkt hinter dem deutschen Text mit derselben Id eingefügt werden.",
                      "The english text has to follow directly after the german text with the same id."});
    if (!ReadText (text) || !ReadQualifiers (qualifiers))
        return false;
    if (!isGerman)
    {
        last_->english = std::move (text);
        last_->englishQualifiers = qualifiers;
        return true;
    }
    message.german = std::move (text);
    message.germanQualifiers = qualifiers;
    message.block = next_;
    if (next_ != CwCfgMessage::Block::None)
        next_ = CwCfgMessage::Block::Further;
    last_ = &messages_.Add (std::move (message));
    return true;
}

// "(", the id and ","
bool CwCfgMessageReader::ReadId (std::string& id)
{
    rest_ = CuSkipBlanks (rest_);
    if (!rest_.starts_with ('('))
        return fail ({"Erwarte eine ( hinter dem Sprach-Präfix.", "Expecting ( after the language prefix."});
    rest_ = CuSkipBlanks (rest_.substr (1));
    const char first = rest_.empty () ? '\0' : CuToLower (rest_.front ());
    if (first < 'a' || first > 'z')
        return fail ({"Erwarte die Id dieses Textes.", "Expecting the text id."});
    id.assign (rest_.begin (), std::ranges::find_if_not (rest_, CuIsWordChar));
    rest_ = CuSkipBlanks (rest_.substr (id.size ()));
    if (!rest_.starts_with (','))
        return fail ({"Erwarte ein , hinter der Text-Id.", "Expecting a , after the text id."});
    rest_.remove_prefix (1);
    return true;
}

// One or several quoted texts, on one or several lines, and ")"
bool CwCfgMessageReader::ReadText (std::string& text)
{
    for (;;)
    {
        rest_ = CuSkipBlanks (rest_);
        if (!ReadQuoted (text))
            return false;
        rest_ = CuSkipBlanks (rest_);
        if (rest_.starts_with (')'))
        {
            rest_.remove_prefix (1);
            return true;
        }
        if (rest_.empty ())
        {
            if (!NextLine ())
                return fail ({"Erwarte eine ) hinter dem Text.", "Expecting ) after the text."});
        }
        else if (!rest_.starts_with ('"'))
            return fail ({"Die Zeile endet mit nicht erkanntem zusätzlichem Text: \"[*]\"",
                          "The line ends with unknown additional text: \"[*]\""},
                         rest_);
    }
}

bool CwCfgMessageReader::ReadQuoted (std::string& text)
{
    if (!rest_.starts_with ('"'))
        return fail ({"Erwarte ein \" am Anfang des Textes.", "Expecting a \" at the beginning of the text."});
    rest_.remove_prefix (1);
    while (!rest_.empty () && rest_.front () != '"')
    {
        if (rest_.front () == '\\' && rest_.size () > 1)
        {
            if (!readEscaped (rest_, text))
                return false;
            continue;
        }
        text += rest_.front ();
        rest_.remove_prefix (1);
    }
    if (rest_.empty ())
        return fail ({"Fehlendes \" am Ende des Textes.", "Missing \" at the end of the text."});
    rest_.remove_prefix (1);
    return true;
}

bool CwCfgMessageReader::ReadQualifiers (std::uint32_t& qualifiers)
{
    while (!(rest_ = CuSkipBlanks (rest_)).empty ())
    {
        const std::string_view name (rest_.begin (), std::ranges::find_if (rest_, CuIsBlank));
        const auto isThis = [&] (std::string_view known) { return CuStrIEqual (known, name); };
        const auto found = std::ranges::find_if (CwCfgMessage::qualifierNames, isThis);
        if (found == std::end (CwCfgMessage::qualifierNames))
            return fail (
                {"Unbekannter Qualifier \"[*]\" am Ende der Zeile.", "Unknown qualifier \"[*]\" at the line's end."},
                rest_);
        qualifiers |= 1u << (found - std::begin (CwCfgMessage::qualifierNames));
        rest_.remove_prefix (name.size ());
    }
    return true;
}
