#include "text/CuTokenizeRtf.h"

#include "base/CuBytePrint.h"
#include "base/CuFail.h"
#include "base/CuStr.h"

#include <charconv>
#include <limits>

namespace
{
class Reader
{
public:
    explicit Reader (std::string_view rtf) : rtf_ (rtf) {}

    std::optional<std::vector<CuRtfToken>> ReadAll ()
    {
        while (position_ < rtf_.size ())
            if (!ReadNext ())
            {
                CuFail (0,
                        {"Fehler in Zeile [*], Spalte [*] des RTF-Textes:",
                         "Error in line [*] column [*] of the RTF text:"},
                        line_, Column ());
                return std::nullopt;
            }
        Flush ();
        if (depth_ == 0)
            return std::move (tokens_);
        CuFail (17905,
                {"Die Gruppe in Zeile [*], Spalte [*] wird bis zum Ende des RTF-Textes nicht geschlossen.",
                 "The group in line [*], column [*] is not closed until the end of the RTF text."},
                groupLine_, groupColumn_);
        return std::nullopt;
    }

private:
    std::size_t Column () const noexcept { return position_ - lineStart_ + 1; }

    void Flush ()
    {
        if (!text_.empty ())
            tokens_.push_back ({.text = std::move (text_)});
        text_.clear ();
    }

    void Add (CuRtfToken token)
    {
        Flush ();
        tokens_.push_back (std::move (token));
    }

    bool ReadNext ()
    {
        switch (const char c = rtf_[position_])
        {
        case '{':
            if (depth_++ == 0)
            {
                groupLine_ = line_;
                groupColumn_ = Column ();
            }
            Add ({CuRtfToken::Kind::GroupOpen});
            break;
        case '}':
            if (depth_ == 0)
                return CuFail (17901, {"Ungültiges Gruppenende; es ist keine Gruppe geöffnet.",
                                       "Invalid group end; there is no open group."});
            --depth_;
            Add ({CuRtfToken::Kind::GroupClose});
            break;
        case '\n':
            ++line_;
            lineStart_ = position_ + 1;
            break;
        case '\\': return ReadControl ();
        default: text_ += c;
        }
        ++position_;
        return true;
    }

    bool ReadControl ()
    {
        constexpr std::string_view plain = "\\{}", symbols = "|~-_:*";
        const std::string_view rest = rtf_.substr (position_ + 1);
        const char next = rest.empty () ? '\0' : rest[0];
        if (next == '\'')
            return ReadCharacter (rest.substr (1, 2));
        if (rest.empty () || (plain.find (next) == plain.npos && symbols.find (next) == symbols.npos))
            return ReadWord (rest);
        if (plain.find (next) != plain.npos)
            text_ += next;
        else
            Add ({.kind = CuRtfToken::Kind::Symbol, .character = next});
        position_ += 2;
        return true;
    }

    bool ReadCharacter (std::string_view digits)
    {
        const std::optional<char> code = CuReadHexByte (digits);
        if (!code)
            return CuFail (17902, {"Erwarte zwei Hexzeichen.", "Expectin two hexcodes."});
        Add ({.kind = CuRtfToken::Kind::Character, .character = *code});
        position_ += 4;
        return true;
    }

    bool ReadWord (std::string_view rest)
    {
        std::size_t length = 0;
        while (length < rest.size () && CuIsLetter (rest[length]))
            ++length;
        if (length == 0)
            return CuFail (17903, {"Erwarte den Namen eines Befehls.", "Expecting a commands name."});
        CuRtfToken word {CuRtfToken::Kind::Word, std::string (rest.substr (0, length))};
        rest.remove_prefix (length);
        position_ += 1 + length;

        const bool isNegative = rest.starts_with ('-');
        if (isNegative && (rest.size () == 1 || !CuIsDigit (rest[1])))
            return CuFail (17904, {"Erwarte einen numerischen Parameter.", "Expectin a numeric parameter."});
        if (isNegative || (!rest.empty () && CuIsDigit (rest[0])))
        {
            int value = 0;
            const auto [end, error] = std::from_chars (rest.data (), rest.data () + rest.size (), value);
            if (error != std::errc ())
                value = isNegative ? std::numeric_limits<int>::min () : std::numeric_limits<int>::max ();
            word.parameter = value;
            position_ += end - rest.data ();
            rest.remove_prefix (end - rest.data ());
        }
        position_ += rest.starts_with (' ');
        if (CuStrIEqual (word.text, "tab"))
            text_ += '\t';
        else
            Add (std::move (word));
        return true;
    }

    std::string_view rtf_;
    std::size_t position_ = 0, lineStart_ = 0, line_ = 1;
    std::size_t depth_ = 0, groupLine_ = 0, groupColumn_ = 0; // of the outermost open group
    std::string text_;
    std::vector<CuRtfToken> tokens_;
};
}

std::optional<std::vector<CuRtfToken>> CuRtfTokensOf (std::string_view rtf)
{
    return Reader (rtf).ReadAll ();
}

std::optional<char32_t> CuRtfCharacterOf (std::string_view word) noexcept
{
    struct Name
    {
        std::string_view word;
        char32_t character;
    };
    constexpr Name names[] = {{"endash", 0x2013}, {"emdash", 0x2014},    {"lquote", 0x2018},    {"rquote", 0x2019},
                              {"bullet", 0x2022}, {"ldblquote", 0x201C}, {"rdblquote", 0x201D}, {"enspace", ' '},
                              {"emspace", ' '},   {"qmspace", ' '}};
    for (const Name& name : names)
        if (name.word == word)
            return name.character;
    return std::nullopt;
}

std::size_t CuRtfGroupEnd (CuRtfTokens tokens) noexcept
{
    std::size_t depth = 0;
    for (std::size_t at = 0; at < tokens.size (); ++at)
        if (tokens[at].kind == CuRtfToken::Kind::GroupOpen)
            ++depth;
        else if (tokens[at].kind == CuRtfToken::Kind::GroupClose && depth-- == 0)
            return at;
    return tokens.size ();
}
