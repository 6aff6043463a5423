#include "text/CuHtmlPage.h"

#include "base/CuStr.h"
#include "base/CuStrBuf.h"
#include "platform/names.h"
#include "platform/text.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <optional>
#include <vector>

namespace
{
enum class Role
{
    Unknown, // its text stays
    Hidden,  // its content is none of the text
    Block,
    Heading,
    Preformatted,
    Break,
    List,
    NumberedList,
    Item,
    Quote,
    Table,
    Row,
    Cell,
    Bold,
    Italic,
    Underlined
};

struct Element
{
    std::string_view name;
    Role role;
    bool isOfPages = false; // simple HTML has none
};

constexpr Element Elements[] = {
    {"address", Role::Block},
    {"article", Role::Block},
    {"aside", Role::Block},
    {"b", Role::Bold},
    {"blockquote", Role::Quote},
    {"body", Role::Block, true},
    {"br", Role::Break},
    {"caption", Role::Block},
    {"center", Role::Block},
    {"cite", Role::Italic},
    {"dd", Role::Block},
    {"div", Role::Block},
    {"dl", Role::Block},
    {"dt", Role::Block},
    {"em", Role::Italic},
    {"fieldset", Role::Block},
    {"figcaption", Role::Block},
    {"figure", Role::Block},
    {"footer", Role::Block},
    {"form", Role::Block},
    {"h1", Role::Heading, true},
    {"h2", Role::Heading, true},
    {"h3", Role::Heading, true},
    {"h4", Role::Heading, true},
    {"h5", Role::Heading, true},
    {"h6", Role::Heading, true},
    {"head", Role::Hidden, true},
    {"header", Role::Block},
    {"hr", Role::Block},
    {"html", Role::Block, true},
    {"i", Role::Italic},
    {"ins", Role::Underlined},
    {"li", Role::Item},
    {"main", Role::Block},
    {"math", Role::Hidden},
    {"nav", Role::Block},
    {"noscript", Role::Hidden},
    {"object", Role::Hidden},
    {"ol", Role::NumberedList},
    {"p", Role::Block},
    {"pre", Role::Preformatted},
    {"script", Role::Hidden, true},
    {"section", Role::Block},
    {"select", Role::Hidden},
    {"strong", Role::Bold},
    {"style", Role::Hidden, true},
    {"summary", Role::Block},
    {"svg", Role::Hidden},
    {"table", Role::Table, true},
    {"td", Role::Cell},
    {"template", Role::Hidden},
    {"textarea", Role::Hidden},
    {"th", Role::Cell},
    {"title", Role::Hidden, true},
    {"tr", Role::Row},
    {"u", Role::Underlined},
    {"ul", Role::List},
};

// The names of the characters from 160 on.
constexpr std::array<std::string_view, 96> LatinNames {
    "nbsp",   "iexcl",  "cent",   "pound",  "curren", "yen",    "brvbar", "sect",   "uml",    "copy",   "ordf",
    "laquo",  "not",    "shy",    "reg",    "macr",   "deg",    "plusmn", "sup2",   "sup3",   "acute",  "micro",
    "para",   "middot", "cedil",  "sup1",   "ordm",   "raquo",  "frac14", "frac12", "frac34", "iquest", "Agrave",
    "Aacute", "Acirc",  "Atilde", "Auml",   "Aring",  "AElig",  "Ccedil", "Egrave", "Eacute", "Ecirc",  "Euml",
    "Igrave", "Iacute", "Icirc",  "Iuml",   "ETH",    "Ntilde", "Ograve", "Oacute", "Ocirc",  "Otilde", "Ouml",
    "times",  "Oslash", "Ugrave", "Uacute", "Ucirc",  "Uuml",   "Yacute", "THORN",  "szlig",  "agrave", "aacute",
    "acirc",  "atilde", "auml",   "aring",  "aelig",  "ccedil", "egrave", "eacute", "ecirc",  "euml",   "igrave",
    "iacute", "icirc",  "iuml",   "eth",    "ntilde", "ograve", "oacute", "ocirc",  "otilde", "ouml",   "divide",
    "oslash", "ugrave", "uacute", "ucirc",  "uuml",   "yacute", "thorn",  "yuml"};

// From 0x3B1 on; those that begin with a capital are the capitals, from 0x391 on.
constexpr std::array<std::string_view, 25> GreekNames {
    "alpha", "beta",   "gamma",   "delta", "epsilon", "zeta",    "eta",  "theta", "iota",
    "kappa", "lambda", "mu",      "nu",    "xi",      "omicron", "pi",   "rho",   "sigmaf",
    "sigma", "tau",    "upsilon", "phi",   "chi",     "psi",     "omega"};

struct NamedCharacter
{
    std::string_view name;
    char32_t character;
};
constexpr NamedCharacter OtherNames[] = {
    {"amp", '&'},       {"lt", '<'},        {"gt", '>'},        {"quot", '"'},      {"apos", '\''},
    {"OElig", 0x152},   {"oelig", 0x153},   {"Scaron", 0x160},  {"scaron", 0x161},  {"fnof", 0x192},
    {"ensp", ' '},      {"emsp", ' '},      {"thinsp", ' '},    {"zwnj", 0},        {"zwj", 0},
    {"ndash", 0x2013},  {"mdash", 0x2014},  {"lsquo", 0x2018},  {"rsquo", 0x2019},  {"sbquo", 0x201A},
    {"ldquo", 0x201C},  {"rdquo", 0x201D},  {"bdquo", 0x201E},  {"dagger", 0x2020}, {"bull", 0x2022},
    {"hellip", 0x2026}, {"permil", 0x2030}, {"lsaquo", 0x2039}, {"rsaquo", 0x203A}, {"euro", 0x20AC},
    {"trade", 0x2122},  {"larr", 0x2190},   {"uarr", 0x2191},   {"rarr", 0x2192},   {"darr", 0x2193},
    {"minus", 0x2212},  {"infin", 0x221E},  {"ne", 0x2260},     {"le", 0x2264},     {"ge", 0x2265},
    {"check", 0x2713}};

constexpr char32_t NoBreakSpace = 0xA0, SoftHyphen = 0xAD, ByteOrderMark = 0xFEFF;

const Element* findElement (std::string_view name) noexcept
{
    const auto found = std::find_if (std::begin (Elements), std::end (Elements),
                                     [&] (const Element& element) { return CuStrIEqual (element.name, name); });
    return found == std::end (Elements) ? nullptr : found;
}

// What stands in a tag up to the first blank or slash.
std::string_view nameAt (std::string_view text) noexcept
{
    return text.substr (0, std::min (text.find_first_of (" \t\r\n/<>"), text.size ()));
}

// Writes simple HTML: each paragraph closes what it opens, and one list stands in no other.
class Writer
{
public:
    void Append (char32_t character)
    {
        if (character == 0 || character == SoftHyphen || character == ByteOrderMark)
            return;
        if (IsBlank (character))
        {
            hasBlank_ = true;
            return;
        }
        OpenParagraph ();
        const Styles styles {wanted_[Bold] > 0, wanted_[Italic] > 0, wanted_[Underlined] > 0};
        SetStyles ({styles[0] && written_[0], styles[1] && written_[1], styles[2] && written_[2]});
        if (hasBlank_ && !atStart_)
            text_.AppendChar (' '); // between the styles
        SetStyles (styles);
        lines_ += atStart_;
        hasBlank_ = atStart_ = false;
        AppendWritten (character);
    }

    // The next text begins on a line of its own.
    void EndLine () noexcept
    {
        if (isOpen_ && !atStart_ && !isNextCell_)
            ends_ = true;
    }

    void EndRow () noexcept
    {
        isNextCell_ = false;
        EndLine ();
    }

    void BreakLine ()
    {
        if (isOpen_ && !ends_)
            AppendBreak ();
    }

    // The next text follows in the same line, behind a mark.
    void StartCell () noexcept
    {
        if (isOpen_ && !atStart_)
        {
            ends_ = false;
            isNextCell_ = true;
        }
    }

    // How many lines with text there have been.
    int LineCount () const noexcept { return lines_; }

    void StartHeading ()
    {
        EndParagraph ();
        if (!text_.IsEmpty () && lists_ == 0)
            text_.Append ("<p><br></p>\n");
    }

    void StartList (bool isNumbered)
    {
        EndLine ();
        if (lists_++ > 0)
            return;
        EndParagraph ();
        isNumbered_ = isNumbered;
        quotedList_ = quotes_;
        AppendTags ("<blockquote>", quotedList_);
        text_.Append (isNumbered ? "<ol>\n" : "<ul>\n");
    }

    void EndList ()
    {
        if (lists_ == 0 || --lists_ > 0)
            return;
        EndParagraph ();
        text_.Append (isNumbered_ ? "</ol>" : "</ul>");
        AppendTags ("</blockquote>", quotedList_);
        text_.AppendChar ('\n');
    }

    void EndParagraph ()
    {
        if (!isOpen_)
            return;
        SetStyles ({});
        text_.Append (isItem_ ? "</li>\n" : "</p>");
        if (!isItem_)
        {
            AppendTags ("</blockquote>", quotedParagraph_);
            text_.AppendChar ('\n');
        }
        isOpen_ = ends_ = hasBlank_ = isNextCell_ = false;
    }

    void Quote (bool on) noexcept
    {
        constexpr int deepest = 20;
        EndLine ();
        quotes_ = std::clamp (quotes_ + (on ? 1 : -1), 0, deepest);
    }

    enum Style
    {
        Bold,
        Italic,
        Underlined
    };
    void Switch (Style style, bool on) noexcept { wanted_[style] = std::max (wanted_[style] + (on ? 1 : -1), 0); }

    std::string Detach ()
    {
        while (lists_ > 0)
            EndList ();
        EndParagraph ();
        return text_.Detach ();
    }

private:
    using Styles = std::array<bool, 3>;

    static constexpr bool IsBlank (char32_t character) noexcept
    {
        return character == ' ' || character == NoBreakSpace || (character >= '\t' && character <= '\r');
    }

    void AppendWritten (char32_t character)
    {
        switch (character)
        {
        case '"': return text_.Append ("&quot;");
        case '&': return text_.Append ("&amp;");
        case '<': return text_.Append ("&lt;");
        case '>': return text_.Append ("&gt;");
        default:
            if (character < 0x80)
                text_.AppendChar (static_cast<char> (character));
            else
                text_.AppendFormat ("&#[*];", static_cast<std::uint32_t> (character));
        }
    }

    void AppendTags (std::string_view tag, int count)
    {
        for (; count > 0; --count)
            text_.Append (tag);
    }

    void AppendBreak ()
    {
        text_.Append ("<br>");
        atStart_ = true;
        hasBlank_ = isNextCell_ = false;
    }

    void OpenParagraph ()
    {
        if (isOpen_ && ends_ && !isItem_)
            EndParagraph ();
        else if (isOpen_ && ends_)
            AppendBreak ();
        ends_ = false;
        if (isOpen_ && isNextCell_)
        {
            SetStyles ({});
            text_.Append (" | ");
            hasBlank_ = false;
        }
        isNextCell_ = false;
        if (isOpen_)
            return;
        isItem_ = lists_ > 0;
        if (!isItem_)
            AppendTags ("<blockquote>", quotedParagraph_ = quotes_);
        text_.Append (isItem_ ? "<li>" : "<p>");
        isOpen_ = atStart_ = true;
        hasBlank_ = false;
    }

    void SetStyles (const Styles& styles)
    {
        for (int style = Bold; style <= Underlined; ++style)
            if (styles[style] != written_[style])
            {
                const char letter = "biu"[style];
                text_.AppendFormat (styles[style] ? "<[*]>" : "</[*]>", letter);
                written_[style] = styles[style];
            }
    }

    CuStrVar text_;
    bool isOpen_ = false, isItem_ = false, atStart_ = false;    // the paragraph, and whether its line has no text yet
    bool ends_ = false, hasBlank_ = false, isNextCell_ = false; // what comes before the next character
    int quotes_ = 0, quotedParagraph_ = 0, quotedList_ = 0;
    int lists_ = 0, lines_ = 0;
    bool isNumbered_ = false;
    std::array<int, 3> wanted_ {};
    Styles written_ {};
};

class Page
{
public:
    explicit Page (std::string_view html) : html_ (html) {}

    std::string Simplify ()
    {
        while (!html_.empty ())
            if (html_[0] == '<')
                ReadTag ();
            else if (html_[0] == '&')
                ReadReference ();
            else
                ReadCharacter ();
        return writer_.Detach ();
    }

private:
    void Skip (std::size_t length) noexcept { html_.remove_prefix (std::min (length, html_.size ())); }

    void ReadCharacter ()
    {
        if (html_[0] == '\n' && preformatted_ > 0)
        {
            writer_.BreakLine ();
            return Skip (1);
        }
        if (const auto unit = platform::readEncodedUnit (html_))
        {
            writer_.Append (*unit);
            return Skip (platform::encodedLength);
        }
        writer_.Append (platform::unicodeOf (html_[0]));
        Skip (1);
    }

    // Names that we do not know are left out.
    void ReadReference ()
    {
        constexpr std::size_t longest = 32;
        const std::size_t end = html_.substr (0, longest).find (';');
        const std::string_view name = html_.substr (1, end == html_.npos ? 0 : end - 1);
        const std::optional<char32_t> character = CharacterOf (name);
        if (!character && (name.empty () || !std::all_of (name.begin (), name.end (), CuIsWordChar)))
            return ReadCharacter ();
        writer_.Append (character.value_or (0));
        Skip (end + 1);
    }

    static std::optional<char32_t> CharacterOf (std::string_view name)
    {
        if (name.starts_with ('#'))
        {
            const bool isHexadecimal = name.size () > 1 && CuToLower (name[1]) == 'x';
            const std::string_view digits = name.substr (isHexadecimal ? 2 : 1);
            std::uint32_t code = 0;
            const auto [end, error] =
                std::from_chars (digits.data (), digits.data () + digits.size (), code, isHexadecimal ? 16 : 10);
            const bool isRead = error == std::errc () && end == digits.data () + digits.size () && code <= 0x10FFFF;
            return isRead ? std::optional<char32_t> (code) : std::nullopt;
        }
        const auto latin = std::find (LatinNames.begin (), LatinNames.end (), name);
        if (latin != LatinNames.end ())
            return 160 + (latin - LatinNames.begin ());
        const auto greek = std::find (GreekNames.begin (), GreekNames.end (), CuStrLowerCopy (name));
        if (greek != GreekNames.end ())
            return (*greek == name ? 0x3B1 : 0x391) + (greek - GreekNames.begin ());
        for (const NamedCharacter& other : OtherNames)
            if (other.name == name)
                return other.character;
        return std::nullopt;
    }

    // Behind the tag's ">", which may also stand within the value of an attribute.
    static std::size_t endOfTag (std::string_view tag) noexcept
    {
        for (std::size_t at = 1; at < tag.size (); ++at)
            if (tag[at] == '>')
                return at + 1;
            else if (tag[at] == '=')
            {
                const std::size_t value = std::min (tag.find_first_not_of (" \t\r\n", at + 1), tag.size ());
                if (value == tag.size () || (tag[value] != '"' && tag[value] != '\''))
                    continue;
                const std::size_t end = tag.find (tag[value], value + 1);
                at = end == tag.npos ? at : end;
            }
        return tag.size ();
    }

    void ReadTag ()
    {
        if (html_.starts_with ("<!--"))
        {
            const std::size_t end = html_.find ("-->", 4);
            return Skip (end == html_.npos ? html_.size () : end + 3);
        }
        const char next = html_.size () > 1 ? html_[1] : '\0';
        if (next == '!' || next == '?')
            return Skip (endOfTag (html_));
        const bool isClosing = next == '/';
        const std::string_view name = nameAt (html_.substr (1 + isClosing));
        if (name.empty () || !CuIsLetter (name[0]))
            return ReadCharacter ();
        Skip (endOfTag (html_));
        const Element* const element = findElement (name);
        if (element && element->role == Role::Hidden && !isClosing)
            SkipContent (element->name);
        else if (element)
            Handle (*element, isClosing);
    }

    void SkipContent (std::string_view name)
    {
        for (std::size_t at = 0; (at = html_.find ("</", at)) != html_.npos; at += 2)
            if (CuStrIEqual (nameAt (html_.substr (at + 2)), name))
            {
                Skip (at);
                return Skip (endOfTag (html_));
            }
        // A head may end where the body begins; what else has no end has no content.
        if (const std::size_t body = name == "head" ? CuStrIStr (html_, "<body") : html_.npos; body != html_.npos)
            Skip (body);
    }

    void Handle (const Element& element, bool isClosing)
    {
        switch (element.role)
        {
        case Role::Block: return writer_.EndLine ();
        case Role::Heading:
            if (!isClosing)
                writer_.StartHeading ();
            writer_.EndLine ();
            return writer_.Switch (Writer::Bold, !isClosing);
        case Role::Preformatted: preformatted_ += isClosing ? -(preformatted_ > 0) : 1; return writer_.EndLine ();
        case Role::Break: return writer_.BreakLine ();
        case Role::List:
        case Role::NumberedList:
            return isClosing ? writer_.EndList () : writer_.StartList (element.role == Role::NumberedList);
        case Role::Item: return writer_.EndParagraph ();
        case Role::Quote: return writer_.Quote (!isClosing);
        case Role::Table:
            if (isClosing && !rows_.empty ())
                rows_.pop_back ();
            else if (!isClosing)
                rows_.push_back (writer_.LineCount ());
            return writer_.EndRow ();
        case Role::Row:
            if (!rows_.empty ())
                rows_.back () = writer_.LineCount ();
            return writer_.EndRow ();
        case Role::Cell:
            // Cells are put side by side as long as each of them is a line.
            if (isClosing)
                return;
            if (!rows_.empty () && writer_.LineCount () == rows_.back () + 1)
                return writer_.StartCell ();
            return writer_.EndLine ();
        case Role::Bold: return writer_.Switch (Writer::Bold, !isClosing);
        case Role::Italic: return writer_.Switch (Writer::Italic, !isClosing);
        case Role::Underlined: return writer_.Switch (Writer::Underlined, !isClosing);
        case Role::Unknown:
        case Role::Hidden: return;
        }
    }

    std::string_view html_;
    Writer writer_;
    int preformatted_ = 0;
    std::vector<int> rows_; // for each open table, how many lines there were before its row
};
}

bool CuIsHtmlPage (std::string_view html) noexcept
{
    for (std::size_t at = 0; (at = html.find ('<', at)) != html.npos;)
    {
        const std::string_view tag = html.substr (++at);
        const Element* const element = findElement (nameAt (tag));
        if ((element && element->isOfPages) || tag.starts_with ("!--") || CuStartsWith (tag, "!doctype"))
            return true;
    }
    return false;
}

std::string CuSimplifyHtmlPage (std::string_view html)
{
    return Page (html).Simplify ();
}
