#include "text/CwXml.h"

#include "base/CuChars.h"
#include "base/CuFail.h"
#include "base/CuStr.h"
#include "platform/names.h"
#include "platform/text.h"
#include "text/CuTextConvert.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <utility>

namespace
{
struct Encoding
{
    std::string_view name;
    int codePage; // 0: texts are taken as they are
};

constexpr int Latin1 = 28591, Utf8 = CuStuff::Utf8CodePage;
constexpr Encoding Encodings[] = {{"ISO-8859-1", Latin1}, {"ISO-8859-2", 28592},  {"ISO-8859-3", 28593},
                                  {"ISO-8859-4", 28594},  {"ISO-8859-5", 28595},  {"ISO-8859-6", 28596},
                                  {"ISO-8859-7", 28597},  {"ISO-8859-8", 28598},  {"ISO-8859-9", 28599},
                                  {"ISO-8859-13", 28603}, {"ISO-8859-15", 28605}, {"UTF-7", 65000},
                                  {"UTF-8", Utf8},        {"UTF-16", 0}};

struct Entity
{
    std::string_view reference;
    char character;
};

constexpr Entity Entities[] = {{"&amp;", '&'}, {"&lt;", '<'}, {"&gt;", '>'}, {"&quot;", '"'}, {"&apos;", '\''}};

std::string listOfNames (const auto& names)
{
    std::string list;
    for (const auto& name : names)
        (list += list.empty () ? "<" : "\n<").append (name) += '>';
    return list;
}

class Reader
{
public:
    Reader (std::string_view text, CwXmlDoc& document, CwXmlEmptyTexts emptyTexts)
        : text_ (text), document_ (document), emptyTexts_ (emptyTexts)
    {
    }

    bool ReadAll ()
    {
        for (;;)
        {
            const bool isBlank = CuIsWhite (Next ());
            const int line = line_;
            if (!SkipBlanks ())
                return false;
            document_.SetBlank (isBlank && line == line_);
            token_ = position_;
            if (AtEnd ())
                break;
            if (!ReadToken ())
                return false;
        }
        if (open_.empty ())
            return true;
        std::reverse (open_.begin (), open_.end ());
        const std::string list = listOfNames (open_);
        if (open_.size () == 1)
            return Fail (17011,
                         {"Das folgende Element wird bis zum Dateiende nicht geschlossen: [*]",
                          "The following element is not closed until the end of the file: [*]"},
                         list);
        return Fail (17011,
                     {"Die folgenden [*] Elemente werden bis zum Dateiende nicht geschlossen: [*]",
                      "The following [*] elements are not closed until the end of the file: [*]"},
                     open_.size (), list);
    }

private:
    bool AtEnd () const noexcept { return position_ == text_.size (); }
    char Next () const noexcept { return AtEnd () ? '\0' : text_[position_]; }
    bool StartsWith (std::string_view part) const noexcept { return text_.substr (position_).starts_with (part); }

    bool Skip (std::string_view part) noexcept
    {
        if (!StartsWith (part))
            return false;
        position_ += part.size ();
        return true;
    }

    void MoveTo (std::size_t position) noexcept
    {
        line_ += static_cast<int> (std::count (text_.begin () + position_, text_.begin () + position, '\n'));
        position_ = position;
    }

    // Comments count as blanks.
    bool SkipBlanks ()
    {
        for (;;)
        {
            MoveTo (std::min (text_.find_first_not_of (" \t\r\n", position_), text_.size ()));
            if (!StartsWith ("<!--"))
                return true;
            const std::size_t end = text_.find ("-->", position_ + 4);
            if (end == std::string_view::npos)
            {
                token_ = position_;
                return Fail (17001, {"Unerwartetes Dateiende in einem Kommentar.",
                                     "Unexpected end of file found in comment."});
            }
            MoveTo (end + 3);
        }
    }

    bool ReadToken ()
    {
        if (Skip ("]]>"))
        {
            inSection_ = false;
            return true;
        }
        if (Next () != '<')
            return ReadCharacters ();
        if (rootSeen_ && open_.empty ())
            return Fail (17031, {"Auf der obersten Ebene des XML-Baums darf nur ein Element stehen.",
                                 "There may be only one element in the root of the XML tree."});
        if (Skip ("</"))
            return ReadEndTag ();
        if (IsDeclaration ())
            return ReadDeclaration ();
        if (Skip ("<![CDATA["))
        {
            inSection_ = true;
            return true;
        }
        ++position_;
        return ReadStartTag ();
    }

    bool IsDeclaration () const noexcept
    {
        const std::string_view rest = text_.substr (position_);
        return rest.size () > 5 && CuStartsWith (rest, "<?xml") && CuIsWhite (rest[5]);
    }

    std::optional<std::string_view> ReadName ()
    {
        if (!CuIsLetter (Next ()))
        {
            Fail (17003, {"Der Name eines Elements wird erwartet.", "Expecting the name of an element."});
            return std::nullopt;
        }
        const std::size_t end = std::min (text_.find_first_of (" \t\r\n/>", position_), text_.size ());
        const std::string_view name = text_.substr (position_, end - position_);
        position_ = end;
        return name;
    }

    bool ReadEndTag ()
    {
        if (!SkipBlanks ())
            return false;
        const auto name = ReadName ();
        if (!name || !SkipBlanks ())
            return false;
        if (!Skip (">"))
            return Fail (17009, EndMarkerExpected);
        if (open_.empty ())
            return Fail (17010, {"Das Element kann nicht geschlossen werden, da es keine passende Anfangsmarke gibt.",
                                 "The element cannot be closed, since there is no matching opening tag."});
        if (open_.back () != *name)
            return Fail (
                17002,
                {"Die Endemarke des Elements <[*]> wird erwartet.", "Expecting the closing tag for element <[*]>."},
                open_.back ());
        open_.pop_back ();
        document_.CloseElement ();
        return true;
    }

    bool ReadDeclaration ()
    {
        position_ += 5;
        const int codePage = std::exchange (codePage_, Latin1); // of what is in the declaration
        std::vector<CwXmlNode::Attribute> attributes;
        if (!ReadAttributes (attributes))
            return false;
        codePage_ = codePage;
        for (const auto& [name, value] : attributes)
            if (CuStrIEqual (name, "encoding") && !UseEncoding (value))
                return false;
        return Skip ("?>") || Fail (17007, EndMarkerExpected);
    }

    bool UseEncoding (const std::string& name)
    {
        const auto found =
            std::find_if (std::begin (Encodings), std::end (Encodings),
                          [&] (const Encoding& encoding) { return CuStrIEqual (encoding.name, name); });
        if (found == std::end (Encodings))
            return Fail (17032, "Unbekannte Zeichenkodierung \"[*]\".", name);
        codePage_ = found->codePage;
        return true;
    }

    bool ReadStartTag ()
    {
        const int line = line_;
        const auto name = ReadName ();
        if (!name)
            return false;
        rootSeen_ = true;
        CwXmlNode& element = document_.OpenElement (*name, line);
        if (!ReadAttributes (element.attributes))
            return false;
        if (Skip ("/>"))
        {
            document_.CloseElement ();
            return true;
        }
        if (!Skip (">"))
            return Fail (17007, EndMarkerExpected);
        open_.emplace_back (*name);
        if (emptyTexts_ == CwXmlEmptyTexts::Keep && StartsWith ("</"))
            document_.AddText ({}, line_, true);
        return true;
    }

    // With the blanks behind them.
    bool ReadAttributes (std::vector<CwXmlNode::Attribute>& attributes)
    {
        for (;;)
        {
            if (!SkipBlanks ())
                return false;
            if (!CuIsLetter (Next ()))
                return true;
            token_ = position_;
            const auto isNameCharacter = [] (char c) { return CuIsWordChar (c) || c == '-' || c == '.' || c == ':'; };
            while (isNameCharacter (Next ()))
                ++position_;
            const std::string_view name = text_.substr (token_, position_ - token_);
            if (!SkipBlanks ())
                return false;
            if (!Skip ("="))
                return Fail (17004, {"Nach dem Namen des Attributs wird ein Gleichheitszeichen erwartet.",
                                     "Expecting an equals sign after the attribute's name."});
            if (!SkipBlanks ())
                return false;
            const char quote = Next ();
            if (quote != '"' && quote != '\'')
                return Fail (17005, {"Der Wert des Attributs muss in Anführungszeichen (\") stehen.",
                                     "Expecting the attribut's value, enclosed in \" marks."});
            ++position_;
            const std::size_t end = text_.find (quote, position_);
            if (end == std::string_view::npos)
                return Fail (17006, {"Unerwartetes Dateiende in einem Attribut.",
                                     "Unexpected end of file found in attribute."});
            auto value = ReadText (end);
            if (!value)
                return false;
            ++position_;
            attributes.push_back ({std::string (name), std::move (*value)});
        }
    }

    bool ReadCharacters ()
    {
        std::size_t end = std::min (text_.find ('<', position_), text_.size ());
        if (inSection_)
            end = std::min (text_.substr (0, end).find ("]]>", position_), end);
        const int line = line_;
        const auto text = ReadText (end);
        if (!text)
            return false;
        return document_.AddText (*text, line) || Fail (17015, {"Der Text steht außerhalb eines Elements.",
                                                                "The text was found outside of any element."});
    }

    // What stands before `end`, in the program's code page and with its references replaced.
    std::optional<std::string> ReadText (std::size_t end)
    {
        std::string text (text_.substr (position_, end - position_));
        MoveTo (end);
        std::replace_if (text.begin (), text.end (), CuIsWhite, ' ');
        if (codePage_ != 0 && !ConvertText (text))
        {
            Fail (17035, {"Ein Zeichen konnte mit der angegebenen Kodierung nicht konvertiert werden.",
                          "Could not convert a character with the given encoding."});
            return std::nullopt;
        }
        return ReplaceReferences (text);
    }

    // Letters that the program's code page lacks stay what they are, see platform/names.h.
    bool ConvertText (std::string& text) const
    {
        if (codePage_ == Latin1) // has no letter that code page 1252 lacks
            return true;
        if (codePage_ == Utf8)
        {
            text = CuStuff::ConvertFromUtf8 (text);
            return true;
        }
        const auto units = platform::decodeText (text, codePage_, true);
        text.clear ();
        for (const char16_t unit : units.value_or (u""))
            platform::appendCharacter (text, unit);
        return units.has_value ();
    }

    std::optional<std::string> ReplaceReferences (std::string_view text)
    {
        std::string result;
        while (!text.empty ())
        {
            const std::size_t plain = std::min (text.find ('&'), text.size ());
            result += text.substr (0, plain);
            text.remove_prefix (plain);
            if (text.empty ())
                break;
            const auto entity =
                std::find_if (std::begin (Entities), std::end (Entities),
                              [&] (const Entity& entity) { return text.starts_with (entity.reference); });
            if (entity != std::end (Entities))
            {
                result += entity->character;
                text.remove_prefix (entity->reference.size ());
            }
            else if (const std::size_t digits = NumberStart (text); digits == 0)
            {
                result += '&';
                text.remove_prefix (1);
            }
            else if (!AppendNumbered (result, text, digits))
                return std::nullopt;
        }
        return result;
    }

    // Where the digits of "&#65;" or "&#x41;" begin; 0 for what is no reference.
    static std::size_t NumberStart (std::string_view text) noexcept
    {
        if (text.size () > 2 && text[1] == '#' && CuIsDigit (text[2]))
            return 2;
        const bool hexadecimal = text.size () > 3 && text[1] == '#' && CuToLower (text[2]) == 'x';
        return hexadecimal && std::isxdigit (static_cast<unsigned char> (text[3])) ? 3 : 0;
    }

    // A zero would end the text for those who read it. Letters that the program's code page lacks stay what they are.
    bool AppendNumbered (std::string& result, std::string_view& text, std::size_t digits)
    {
        constexpr std::uint32_t last = 0x10FFFF;
        std::uint32_t code = 0;
        const char* const end = text.data () + text.size ();
        const auto number = std::from_chars (text.data () + digits, end, code, digits == 3 ? 16 : 10);
        if (number.ec != std::errc () || number.ptr == end || *number.ptr != ';' || code == 0 || code > last)
        {
            const std::size_t shown = platform::nameCharsLength (text, 5);
            return Fail (17008, {"Ungültige Escape-Sequenz \"[*]\".", "Invalid escape sequence \"[*]\"."},
                         std::string (text.substr (0, shown)) + (text.size () > shown ? "..." : ""));
        }
        platform::appendCharacter (result, code);
        text.remove_prefix (number.ptr + 1 - text.data ());
        return true;
    }

    // The place where the token begins, then the line and the error.
    template <class... Arguments>
    bool Fail (int id, const CuText& pattern, Arguments&&... arguments)
    {
        const std::size_t start = std::min (text_.find_first_not_of (" \t\r\n", token_), text_.size ());
        std::string place (text_.substr (start, 40));
        std::replace_if (place.begin (), place.end (), CuIsWhite, ' ');
        if (place.empty ())
            CuFail (0, {"Position: am Dateiende", "Position: at the file's end"});
        else
            CuFail (0, "Position: \"[*]\"", place);
        return CuFail (id, {"Zeile [*]: [*]", "Line [*]: [*]"}, line_, CuFormat (pattern, arguments...));
    }

    static constexpr CuText EndMarkerExpected {"Das Endezeichen des Elements wird erwartet.",
                                               "Expecting the end marker of the element."};

    std::string_view text_;
    CwXmlDoc& document_;
    CwXmlEmptyTexts emptyTexts_;
    std::size_t position_ = 0;
    std::size_t token_ = 0; // where errors point
    int line_ = 1;
    int codePage_ = Utf8;
    std::vector<std::string> open_;
    bool rootSeen_ = false;
    bool inSection_ = false; // of characters, "<![CDATA["
};
}

const std::string* CwXmlNode::GetAttribute (std::string_view wanted) const
{
    const auto found =
        std::find_if (attributes.begin (), attributes.end (),
                      [&] (const Attribute& attribute) { return CuStrIEqual (attribute.name, wanted); });
    return found == attributes.end () ? nullptr : &found->value;
}

const std::string* CwXmlNode::GetRequiredAttribute (std::string_view wanted, bool& failed) const
{
    const std::string* const value = GetAttribute (wanted);
    if (!value)
        failed = !CuFail (17029,
                          {"Das Attribut \"[*]\" wird im Element \"[*]\" in Zeile [*] erwartet.",
                           "Expecting attribute \"[*]\" within element \"[*]\" in line [*]."},
                          wanted, name, line);
    return value;
}

CwXmlNode& CwXmlDoc::OpenElement (std::string_view name, int line)
{
    CwXmlNode& element = nodes_.emplace_back ();
    element.name = name;
    element.line = line;
    element.followsBlank = isAfterBlank_;
    open_.push_back (&element);
    return element;
}

void CwXmlDoc::CloseElement ()
{
    if (open_.size () < 2)
        return;
    const CwXmlNode* const closed = open_.back ();
    open_.pop_back ();
    open_.back ()->children.push_back (closed);
}

bool CwXmlDoc::AddText (std::string_view text, int line, bool force)
{
    if (text.empty () && !force)
        return true;
    if (open_.empty ())
        return CuFail (0, "Text: \"[*]\"", text);
    auto& siblings = open_.back ()->children;
    const bool joins = !siblings.empty () && siblings.back ()->IsText ();
    if (joins)
    {
        nodes_.back ().text += text;
        return true;
    }
    CwXmlNode& node = nodes_.emplace_back ();
    node.text = text;
    node.line = line;
    node.followsBlank = isAfterBlank_;
    siblings.push_back (&node);
    return true;
}

bool XmlReadDocument (std::string_view text, CwXmlDoc& document, CwXmlEmptyTexts emptyTexts)
{
    return Reader (text, document, emptyTexts).ReadAll ();
}

std::optional<std::size_t> CwXmlCheckRoot (const CwXmlNode* root, std::initializer_list<std::string_view> expected,
                                           CwXmlEmptyRoot emptyRoot)
{
    const auto refuse = [] (auto&&... failure)
    {
        CuFail (failure...);
        return std::nullopt;
    };
    if (!root)
        return refuse (17014, CuText {"Keine XML-Daten vorhanden.", "Empty XML data."});
    const auto found = std::find_if (expected.begin (), expected.end (),
                                     [&] (std::string_view name) { return CuStrIEqual (name, root->name); });
    if (found == expected.end () && expected.size () == 1)
        return refuse (17015,
                       CuText {"Ungültiges Wurzelelement \"[*]\"; erwartet wird das Element \"[*]\".",
                               "Invalid root element \"[*]\"; expecting element \"[*]\"."},
                       root->name, *expected.begin ());
    if (found == expected.end ())
        return refuse (
            17015,
            CuText {"Ungültiges Wurzelelement \"[*]\"; erwartet wird eines der [*] folgenden Elemente:\n[*]",
                    "Invalid root element \"[*]\"; expecting one of the [*] following elements:\n[*]"},
            root->name, expected.size (), listOfNames (expected));
    if (root->children.empty () && emptyRoot == CwXmlEmptyRoot::Refuse)
        return refuse (17017,
                       CuText {"Innerhalb des Elements \"[*]\" werden Daten erwartet.",
                               "Expecting some data within the element \"[*]\"."},
                       root->name);
    return found - expected.begin ();
}
