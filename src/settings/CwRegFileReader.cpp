// Reads registry files.
//
// The reader takes one logical line after the other: physical lines joined at a closing backslash, without comments. A
// line that opens a section names a key; every other line belongs to the value that is being read. The first error ends
// the reading, and nothing of the file is handed out: half a file would leave a program half set up.
#include "base/CuFail.h"
#include "base/CuInteger.h"
#include "base/CuStr.h"
#include "files/CuFile.h"
#include "files/CuStoredText.h"
#include "platform/files/files.h"
#include "settings/CuVariables.h"
#include "settings/CwRegFile.h"

#include <algorithm>
#include <unordered_map>

namespace
{
using CwReg::ReadOptions;

constexpr CuText invalidEntry {R"(Ungültiger Eintrag in Zeile [*] der Datei "[*]": [*].)",
                               R"(Invalid entry in line [*] of file "[*]": [*].)"};
constexpr CuText invalidCode {R"(Ungültiger Steuercode in Zeile [*] der Datei "[*]".)",
                              R"(Invalid control code in line [*] of file "[*]".)"};

constexpr CuText noQuoteBefore {R"(Fehlendes " am Anfang des Wertes)", R"(Missing quote (") at beginning of value)"};
constexpr CuText noQuoteBehind {R"(Fehlendes " am Ende des Wertes)", R"(Missing quote (") at end of value)"};
constexpr CuText unexpectedEntry {"Unbekannter oder unerwarteter Eintrag", "Unknown or unexpected entry"};
constexpr CuText noEqualSign {"Fehlendes = hinter dem Eintragsnamen",
                              "Missing equality sign (=) after name of entry"};
constexpr CuText dataBehind {"Hinter dem Wert wurden zusätzliche Daten gefunden", "Additional data after value"};
constexpr CuText unknownType {"Unbekannter Typ", "Unknown type"};

struct TypeName
{
    std::string_view name;
    std::uint32_t type;
    int base;
};

// The types of the program's own format.
constexpr TypeName typeNames[] = {
    {"REG_SZ", CwReg::Sz, 0},
    {"REG_EXPAND_SZ", CwReg::ExpandSz, 0},
    {"REG_MULTI_SZ", CwReg::MultiSz, 0},
    {"REG_DWORD", CwReg::DWord, 16},
    {"REG_DWORD_HEX", CwReg::DWord, 16},
    {"REG_DWORD_DEC", CwReg::DWord, 10},
    {"REG_BINARY", CwReg::Binary, 16},
    {"REG_BINARY_HEX", CwReg::Binary, 16},
    {"REG_BINARY_DEC", CwReg::Binary, 10},
    {"REG_DWORD_BIG_ENDIAN", CwReg::DWordBigEndian, 16},
    {"REG_LINK", CwReg::Link, 16},
    {"REG_QWORD", CwReg::QWord, 16},
    {"REG_QWORD_HEX", CwReg::QWord, 16},
    {"REG_QWORD_DEC", CwReg::QWord, 10},
    {"REG_NONE", CwReg::None, 16},
};

// Takes `start` off the text, whatever its case.
bool take (std::string_view& text, std::string_view start)
{
    if (!CuStartsWith (text, start))
        return false;
    text.remove_prefix (start.size ());
    return true;
}

std::optional<std::uint64_t> wholeNumber (std::string_view text, int base)
{
    std::size_t used = 0;
    const std::uint64_t number = CuStrToInt64 (text, &used, base);
    return used == text.size () ? std::optional (number) : std::nullopt;
}

class Reader
{
public:
    Reader (std::string_view file, std::string_view text, const ReadOptions& options)
        : file_ (file), rest_ (text), options_ (options)
    {
    }

    std::optional<CwRegTree> Read ();

private:
    enum class Format
    {
        Regedit4,
        Regedit5,
        Own
    };

    struct ValueForm
    {
        std::uint32_t type;
        bool isNumber = false; // one, not a list of bytes
        bool wide = false;     // texts are UTF-16
    };

    bool ReadHeader ();
    bool ReadKey (std::string_view line);
    bool ReadRegeditEntry (std::string_view line, CwRegFileEntry& entry);
    bool ReadRegeditValue (std::string_view text, CwRegFileEntry& entry);
    bool ReadRegeditText (std::string_view text, CwRegValue& value);
    std::optional<ValueForm> TakeForm (std::string_view& text) const;
    bool ReadData (const ValueForm& form, std::string_view text, CwRegValue& value);
    bool ReadOwnEntry (std::string_view line, CwRegFileEntry& entry);
    bool ReadOwnValue (const TypeName& type, std::string_view text, bool escaped, CwRegValue& value);
    bool ReadOwnTexts (std::string_view text, bool escaped, CwRegValue& value);

    bool NextPhysicalLine (std::string& line);
    bool NextLogicalLine (std::string& line);
    bool TakeField (std::string_view& line, std::string_view field, bool& escaped);
    bool TakeQuoted (std::string_view& text, std::string& result, bool escaped = false);
    bool TakeEscape (std::string_view& text, std::string& result);
    bool TakeName (std::string_view& text, std::string& name);
    bool ReadBytes (std::string_view text, int base, std::string& bytes);
    std::string Expand (std::string_view text) const;

    template <class... Arguments>
    bool Fail (int id, const CuText& pattern, const Arguments&... arguments)
    {
        return CuFail (id, pattern, lineNumber_, file_, arguments...);
    }

    std::string_view file_;
    std::string_view rest_; // of the text
    const ReadOptions& options_;
    Format format_ = Format::Regedit4;
    unsigned lineNumber_ = 0;

    CwRegTree tree_;
    std::size_t current_ = 0;
    std::unordered_map<std::string, std::size_t, CuNameHash, CuNameEqual> known_[2]; // kept keys, deleted keys
};

bool Reader::NextPhysicalLine (std::string& line)
{
    if (rest_.empty ())
        return false;
    const std::size_t end = std::min (rest_.find ('\n'), rest_.size ());
    line = CuTrimRight (CuSkipBlanks (rest_.substr (0, end)));
    rest_.remove_prefix (std::min (end + 1, rest_.size ()));
    ++lineNumber_;
    if (options_.progress)
        options_.progress (CuFormat (options_.progressPattern.empty () ? CuText ("Lese Zeile [*]", "Reading line [*]")
                                                                       : CuText (options_.progressPattern),
                                     lineNumber_));
    return true;
}

bool Reader::NextLogicalLine (std::string& line)
{
    const auto isSkipped = [&]
    { return line.empty () || (format_ == Format::Own && (line.starts_with (';') || line.starts_with ("//"))); };
    do
        if (!NextPhysicalLine (line))
            return false;
    while (isSkipped ());

    // A comment may hide a list of bytes, whose lines break behind a comma. One that ends with a path hides nothing
    // more.
    if (line.starts_with (';') && !line.ends_with (",\\"))
        return true;
    for (std::string next; line.ends_with ('\\'); line += next)
    {
        line.pop_back ();
        if (!NextPhysicalLine (next))
            return true;
    }
    return true;
}

bool Reader::ReadHeader ()
{
    std::string line;
    if (!NextLogicalLine (line))
        return true;
    if (CuStrIEqual (line, CwReg::RegFileHeader (true)))
        format_ = Format::Regedit4;
    else if (CuStrIEqual (line, CwReg::regedit5Header))
        format_ = Format::Regedit5;
    else if (CuStrIEqual (line, CwReg::RegFileHeader (false)))
        format_ = Format::Own;
    else
        return CuFail (10552,
                       {R"(Die Datei "[*]" liegt in der unbekannten Version "[*]" vor.)",
                        R"(Unknown version "[2]" in file "[1]".)"},
                       file_, line);
    return true;
}

std::optional<CwRegTree> Reader::Read ()
{
    if (!ReadHeader ())
        return std::nullopt;
    for (std::string line; NextLogicalLine (line);)
    {
        if (line.starts_with (';'))
            continue;
        if (line.starts_with ('['))
        {
            if (!ReadKey (line))
                return std::nullopt;
            continue;
        }
        if (tree_.empty ())
        {
            Fail (10552, {R"(Zeile [*] der Datei "[*]" ist keinem Schlüssel zugeordnet.)",
                          R"(Line [*] in file "[*]" does not belong to any registry key.)"});
            return std::nullopt;
        }
        CwRegFileEntry entry;
        if (!(format_ == Format::Own ? ReadOwnEntry (line, entry) : ReadRegeditEntry (line, entry)))
            return std::nullopt;
        entry.position = lineNumber_;
        if (!tree_[current_].deleted)
            tree_[current_].entries.push_back (std::move (entry));
    }

    if (!options_.asInFile)
        CwReg::SortTree (tree_);
    return std::move (tree_);
}

bool Reader::ReadKey (std::string_view line)
{
    if (!line.ends_with (']'))
        return Fail (10552, {R"(Fehlende abschließende ] am Ende von Zeile [*] in Datei "[*]".)",
                             R"(Missing closing ] at the end of line [*] in file "[*]".)"});
    const bool deleted = line.starts_with ("[-");
    line = line.substr (deleted ? 2 : 1);
    line.remove_suffix (1);
    std::string name = format_ == Format::Own ? Expand (line) : std::string (line);
    if (options_.mergeKeys)
    {
        const auto [known, isNew] = known_[deleted].try_emplace (name, tree_.size ());
        current_ = known->second;
        if (!isNew)
            return true;
    }
    current_ = tree_.size ();
    tree_.push_back ({std::move (name), {}, deleted});
    return true;
}

std::string Reader::Expand (std::string_view text) const
{
    // Variables may hold texts as they stand in files, with their quotes doubled.
    const auto lookUp = [&] (std::string_view name) -> std::optional<std::string>
    {
        auto value = CuStuff::LookupVariable (name, options_.sources ? options_.sources : CuStuff::AllSources,
                                              options_.variables);
        if (value)
            for (std::size_t at = 0; (at = value->find ("\"\"", at)) != std::string::npos; ++at)
                value->erase (at, 1);
        return value;
    };
    return CuStuff::ExpandPercentVars (text, lookUp, {.escape = true}).value_or (std::string (text));
}

// A backslash before a character that needs none stays: hand-written files have paths like this.
bool Reader::TakeQuoted (std::string_view& text, std::string& result, bool escaped)
{
    if (!text.starts_with ('"'))
        return Fail (10552, invalidEntry, noQuoteBefore);
    text.remove_prefix (1);
    const bool isOwn = format_ == Format::Own;
    while (!text.empty ())
    {
        const char c = text.front ();
        const char next = text.size () > 1 ? text[1] : '\0';
        text.remove_prefix (1);
        if (c == '"' && !(isOwn && next == '"'))
            return true;
        if (isOwn && escaped && c == '\\')
        {
            if (!TakeEscape (text, result))
                return false;
            continue;
        }
        const bool isPair = isOwn ? c == '"' : c == '\\' && (next == '"' || next == '\\');
        result += isPair ? next : c;
        if (isPair)
            text.remove_prefix (1);
    }
    return Fail (10552, invalidEntry, noQuoteBehind);
}

// What follows a backslash in "XEntry" and "XValue".
bool Reader::TakeEscape (std::string_view& text, std::string& result)
{
    constexpr std::string_view codes = "\\nrt", characters = "\\\n\r\t";
    const char code = text.empty () ? '\0' : text.front ();
    if (const std::size_t index = codes.find (code); index != std::string_view::npos)
    {
        result += characters[index];
        text.remove_prefix (1);
        return true;
    }
    const std::size_t count = code == 'x' ? 2 : code == 'u' ? 4 : 0;
    const std::string_view digits = text.substr (std::min<std::size_t> (1, text.size ()), count);
    if (count == 0 || digits.size () != count ||
        digits.find_first_not_of ("0123456789ABCDEFabcdef") != std::string_view::npos)
        return Fail (10552, invalidCode);
    result += static_cast<char> (CuStrToInt64 (digits, nullptr, 16));
    text.remove_prefix (1 + count);
    return true;
}

bool Reader::ReadBytes (std::string_view text, int base, std::string& bytes)
{
    while (!text.empty ())
    {
        const std::size_t length = std::min (text.find (','), text.size ());
        const auto number = wholeNumber (CuTrimRight (text.substr (0, length)), base);
        if (!number || *number > 255)
            return Fail (10553,
                         {R"(Ungültiger Binärwert in Zeile [*] der Datei "[*]": "[*]")",
                          R"(Invalid binary value in line [*] of file "[*]": "[*]")"},
                         text);
        bytes += static_cast<char> (*number);
        text = CuSkipBlanks (text.substr (std::min (length + 1, text.size ())));
    }
    return true;
}

// Names hold what the editor's quotes cannot as the bytes of a text, like values.
bool Reader::TakeName (std::string_view& text, std::string& name)
{
    if (take (text, "@"))
        return true;
    if (!take (text, "hex(1):"))
        return TakeQuoted (text, name);
    const std::size_t end = std::min (text.find ('='), text.size ());
    std::string bytes;
    CwRegValue value;
    if (!ReadBytes (text.substr (0, end), 16, bytes) || !value.SetFromRaw (CwReg::Sz, bytes, true))
        return false;
    name = value.Text ();
    text.remove_prefix (end);
    return true;
}

bool Reader::ReadRegeditEntry (std::string_view line, CwRegFileEntry& entry)
{
    if (!TakeName (line, entry.name))
        return false;
    line = CuSkipBlanks (line);
    if (!take (line, "="))
        return Fail (10552, invalidEntry, noEqualSign);
    line = CuSkipBlanks (line);
    entry.deleted = line == "-";
    return entry.deleted || ReadRegeditValue (line, entry);
}

// What stands before the data of a value. No text before it means a text between quotes, or something unknown.
std::optional<Reader::ValueForm> Reader::TakeForm (std::string_view& text) const
{
    const bool wide = format_ == Format::Regedit5;
    if (take (text, "hex:"))
        return ValueForm {.type = CwReg::Binary};
    if (take (text, "dword:"))
        return ValueForm {.type = CwReg::DWord, .isNumber = true};
    if (take (text, "hex(2):"))
        return ValueForm {.type = CwReg::ExpandSz, .wide = wide};
    if (take (text, "hex(7):"))
        return ValueForm {.type = CwReg::MultiSz, .wide = wide};
    const std::size_t end = text.find ("):");
    std::string_view digits = text.substr (0, end);
    if (end == std::string_view::npos || !take (digits, "hex(") || digits.empty ())
        return std::nullopt;
    const auto type = wholeNumber (digits, 16);
    if (!type || *type > UINT32_MAX)
        return std::nullopt;
    text.remove_prefix (end + 2);
    return ValueForm {.type = static_cast<std::uint32_t> (*type), .wide = true};
}

bool Reader::ReadRegeditValue (std::string_view text, CwRegFileEntry& entry)
{
    const auto form = TakeForm (text);
    const auto read = [&]
    { return form ? ReadData (*form, text, entry.value) : ReadRegeditText (text, entry.value); };
    if (!options_.tolerant || text.empty ())
        return read ();
    CuMsgSuppress quiet;
    if (!read ())
    {
        entry.placeholder = text;
        entry.value.SetFromRaw (form ? form->type : CwReg::Sz, "");
    }
    return true;
}

bool Reader::ReadRegeditText (std::string_view text, CwRegValue& value)
{
    if (!text.starts_with ('"'))
        return Fail (10552, invalidEntry, unknownType);
    std::string read;
    if (!TakeQuoted (text, read))
        return false;
    value = CwRegValue::FromText (read);
    return CuSkipBlanks (text).empty () || Fail (10552, invalidEntry, dataBehind);
}

bool Reader::ReadData (const ValueForm& form, std::string_view text, CwRegValue& value)
{
    if (form.isNumber)
    {
        const auto number = wholeNumber (text, 16);
        value = CwRegValue::FromNumber (number.value_or (0));
        return (number && *number <= UINT32_MAX) || Fail (10552, invalidEntry, dataBehind);
    }
    std::string bytes;
    return ReadBytes (text, 16, bytes) && (value.SetFromRaw (form.type, bytes, form.wide) || Fail (0, invalidCode));
}

// Takes "Field =" off the line; a leading X says that its text has escapes.
bool Reader::TakeField (std::string_view& line, std::string_view field, bool& escaped)
{
    escaped = field != "Type" && take (line, "X");
    if (!take (line, field))
        return Fail (10554, invalidEntry, unexpectedEntry);
    line = CuSkipBlanks (line);
    if (!take (line, "="))
        return Fail (10554, invalidEntry, noEqualSign);
    line = CuSkipBlanks (line);
    return true;
}

bool Reader::ReadOwnEntry (std::string_view line, CwRegFileEntry& entry)
{
    bool escaped;
    if (!TakeField (line, "Entry", escaped))
        return false;
    entry.deleted = take (line, "-");
    line = CuSkipBlanks (line);
    if (!take (line, "@"))
    {
        std::string name;
        if (!TakeQuoted (line, name, escaped))
            return false;
        entry.name = Expand (name);
    }
    if (!CuSkipBlanks (line).empty ())
        return Fail (10554, invalidEntry, dataBehind);
    if (entry.deleted)
        return true;

    std::string typeLine, valueLine;
    std::string_view typeText, valueText;
    const auto next = [this] (std::string& text) // nothing where the file has lost its end
    { return NextLogicalLine (text) || Fail (10554, invalidEntry, unexpectedEntry); };
    if (!next (typeLine) || !TakeField (typeText = typeLine, "Type", escaped))
        return false;
    TypeName type {"", 0, 16};
    if (const auto found = std::ranges::find_if (typeNames, [&] (const TypeName& known)
                                                 { return CuStrIEqual (known.name, typeText); });
        found != std::end (typeNames))
        type = *found;
    else
    {
        std::optional<std::uint64_t> number;
        if (take (typeText, "REG_UNKNOWN") && take (typeText = CuSkipBlanks (typeText), "(") &&
            typeText.ends_with (')'))
            number = wholeNumber (typeText.substr (0, typeText.size () - 1), 10);
        if (!number || *number > UINT32_MAX)
            return Fail (10554, invalidEntry, unknownType);
        type.type = static_cast<std::uint32_t> (*number);
    }
    return next (valueLine) && TakeField (valueText = valueLine, "Value", escaped) &&
           ReadOwnValue (type, valueText, escaped, entry.value);
}

bool Reader::ReadOwnValue (const TypeName& type, std::string_view text, bool escaped, CwRegValue& value)
{
    switch (type.type)
    {
    case CwReg::Sz:
    case CwReg::ExpandSz:
    {
        std::string read;
        if (!TakeQuoted (text, read, escaped))
            return false;
        value = CwRegValue::FromText (Expand (read), type.type);
        return text.empty () || Fail (10554, invalidEntry, dataBehind);
    }
    case CwReg::MultiSz: return ReadOwnTexts (text, escaped, value);
    case CwReg::DWord:
    case CwReg::DWordBigEndian:
    case CwReg::QWord:
    {
        const auto number = wholeNumber (Expand (text), type.base);
        if (!number || (type.type != CwReg::QWord && *number > UINT32_MAX))
            return Fail (10554, invalidEntry, dataBehind);
        value = CwRegValue::FromNumber (*number, type.type);
        if (type.type == CwReg::DWordBigEndian) // written from its lowest byte on
            value.SetFromRaw (type.type, CwRegValue::FromNumber (*number).GetRawData ());
        return true;
    }
    default:
    {
        std::string bytes;
        if (!ReadBytes (text, type.base, bytes))
            return false;
        value = CwRegValue::FromBytes (bytes, type.type);
        return true;
    }
    }
}

bool Reader::ReadOwnTexts (std::string_view text, bool escaped, CwRegValue& value)
{
    value = CwRegValue::FromTexts ({});
    while (!text.empty ())
    {
        std::string item;
        if (!TakeQuoted (text, item, escaped))
            return false;
        value.AddMultiString (Expand (item));
        text = CuSkipBlanks (text);
        if (text.empty ())
            return true;
        if (!take (text, ","))
            return Fail (10554, invalidEntry, dataBehind);
        text = CuSkipBlanks (text);
    }
    return true;
}
}

std::optional<CwRegTree> CwReg::ReadRegFile (std::string_view file, const ReadOptions& options)
{
    const auto bytes = platform::readFile ({std::string (file)});
    if (!bytes)
    {
        CuFail (10301,
                {R"(Beim Öffnen der Eingabedatei "[*]" ist ein Fehler aufgetreten: [*])",
                 R"(Couldn't open the input file "[*]": [*])"},
                file, CuSysError ("CreateFile"));
        return std::nullopt;
    }
    // The reader of text files says which character the program cannot hold, and where. It would take tabs for blanks.
    const bool isAscii = std::ranges::all_of (*bytes, [] (char c) { return c < 0x80; });
    const auto text =
        isAscii || CuFile::ReadAllLines (file) ? CuStuff::LoadStoredFile (*bytes, file, nullptr, true) : std::nullopt;
    return text ? Reader (file, *text, options).Read () : std::nullopt;
}
