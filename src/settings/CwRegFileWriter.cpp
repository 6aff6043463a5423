// Registry keys and values as the lines of a registry file.
//
// Whatever is written reads back as it was. Characters that a text file may lose or that its reader may take for others
// are escaped in the program's own format; the registry editor's formats have no escapes for them, so such a text is
// written as the list of its bytes, which every reader of these files knows.
#include "base/CuBytePrint.h"
#include "base/CuFormat.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "platform/text.h"
#include "settings/CwRegFile.h"

#include <algorithm>

namespace
{
bool isPlainOrGerman (char c)
{
    constexpr std::string_view german = "ÄÖÜßäöü";
    return c < 0x80 ? c >= ' ' : german.find (c) != std::string_view::npos;
}

// Whether the reader of text files, who has to guess the encoding, finds these very characters again.
bool survivesTextFile (std::string_view text)
{
    const auto isAscii = [] (char c) { return c >= ' ' && c < 0x80; };
    if (std::ranges::all_of (text, isAscii))
        return true;
    std::string converted (text);
    CuOemToAnsiInPlace (converted);
    return converted == text && !platform::isUtf8 (text) &&
           std::ranges::none_of (text, [] (char c) { return c < ' '; });
}

std::string hexNumber (std::uint64_t number, std::uint16_t digits)
{
    return CuFormat ("[*]", CuSpec {digits, CuSpec::Hexadecimal | CuSpec::ZeroFill}, number);
}

std::string regeditText (std::string_view text)
{
    if (survivesTextFile (text))
        return CwReg::QuoteText (text, CwReg::QuoteStyle::Regedit);
    return "hex(1):" + CuHexBytes (CwRegValue::FromText (text).GetRawData (true), ",");
}

std::string regeditValue (const CwRegValue& value, bool wide, CwReg::Entry valueText)
{
    const std::uint32_t type = value.Type ();
    if (type == CwReg::Sz)
        return valueText ? std::string (*valueText) : regeditText (value.Text ());

    const bool isText = type == CwReg::ExpandSz || type == CwReg::MultiSz;
    const std::string prefix = type == CwReg::DWord ? "dword:"
                               : type == CwReg::Binary
                                   ? "hex:"
                                   : CuFormat ("hex([*]):", CuSpec {0, CuSpec::Hexadecimal}, type);
    if (valueText)
        return prefix + std::string (*valueText);
    return prefix + (type == CwReg::DWord ? hexNumber (value.Number (), 8)
                                          : CuHexBytes (value.GetRawData (wide && isText), ","));
}

// The text with references in the place of the variables' values; what stands between them is written by `write`.
template <class Write>
std::string insertVariables (std::string_view text, const CuStuff::VariableValues* variables, const Write& write)
{
    if (!variables)
        return write (text);
    std::string marked (text), result;
    variables->Replace (marked);
    bool isName = false;
    for (const std::string& piece : CuSplit (marked, CwReg::VariableMarker))
    {
        result += isName ? '%' + piece + '%' : write (piece);
        isName = !isName;
    }
    return result;
}

std::string quoteOwn (std::string_view text, bool escaped, const CuStuff::VariableValues* variables)
{
    const auto write = [escaped] (std::string_view piece)
    {
        using enum CwReg::QuoteStyle;
        const std::string quoted = CwReg::QuoteText (piece, escaped ? OwnEscaped : Own);
        return quoted.substr (1, quoted.size () - 2);
    };
    return '"' + insertVariables (text, variables, write) + '"';
}

std::string doublePercent (std::string_view text)
{
    std::string doubled;
    for (const char c : text)
        doubled.append (c == '%' ? 2 : 1, c);
    return doubled;
}

struct OwnText
{
    std::string text;
    bool escaped = false;
};

OwnText ownValue (const CwRegValue& value, const CuStuff::VariableValues* variables)
{
    switch (value.Type ())
    {
    case CwReg::Sz:
    case CwReg::ExpandSz:
    {
        const bool escaped = CwReg::NeedsEscape (value.Text ());
        return {quoteOwn (value.Text (), escaped, variables), escaped};
    }
    case CwReg::MultiSz:
    {
        const CwRegValue::Texts texts = value.AllTexts ();
        OwnText list {"", std::ranges::any_of (texts, CwReg::NeedsEscape)};
        for (const std::string& text : texts)
            (list.text += list.text.empty () ? "" : ", ") += quoteOwn (text, list.escaped, variables);
        return list;
    }
    case CwReg::DWord: return {hexNumber (value.Number (), 8)};
    case CwReg::QWord: return {hexNumber (value.Number (), 16)};
    // From the lowest byte on, as files have always held it.
    case CwReg::DWordBigEndian:
        return {CuHexBytes (CwRegValue::FromNumber (value.Number (), CwReg::DWord).GetRawData ())};
    default: return {CuHexBytes (value.GetRawData (), ", ")};
    }
}

std::string fieldLine (std::string_view field, const OwnText& text)
{
    return CuFormat ("  [*][*]=[*]", text.escaped ? "X" : "", field, text.text);
}
}

bool CwReg::NeedsEscape (std::string_view text)
{
    return !std::ranges::all_of (text, isPlainOrGerman);
}

std::string CwReg::QuoteText (std::string_view text, QuoteStyle style)
{
    std::string quoted = "\"";
    for (const char c : text)
    {
        const bool escaped = style == QuoteStyle::OwnEscaped;
        if (style == QuoteStyle::Regedit)
            (quoted += c == '"' || c == '\\' ? "\\" : "") += c;
        else if (c == '"' || c == '%')
            (quoted += c) += c;
        else if (escaped && c == '\r')
            quoted += "\\r";
        else if (escaped && c == '\n')
            quoted += "\\n";
        else if (escaped && c == '\t')
            quoted += "\\t";
        else if (escaped && c == '\\')
            quoted += "\\\\";
        else if (escaped && !isPlainOrGerman (c))
            (quoted += "\\x") += CuHexBytes ({&c, 1});
        else
            quoted += c;
    }
    return quoted += '"';
}

std::string CwReg::RegFileHeader (bool regeditFormat)
{
    return regeditFormat ? "REGEDIT4" : "Morvane Scripting Registry file 1.0";
}

void CwReg::FormatValueLines (std::string_view entry, const CwRegValue& value, Lines& lines, unsigned flags,
                              const CuStuff::VariableValues* variables, Entry valueText)
{
    const bool isDeletion = flags & Deletion;
    if (flags & RegeditFormat)
    {
        const std::string name = entry.empty () ? "@" : regeditText (entry);
        lines.push_back (name + '=' + (isDeletion ? "-" : regeditValue (value, flags & WideTexts, valueText)));
        return;
    }

    OwnText name {"@", NeedsEscape (entry)};
    if (!entry.empty ())
        name.text = quoteOwn (entry, name.escaped, flags & VariablesInEntries ? variables : nullptr);
    if (isDeletion)
        name.text.insert (0, 1, '-');
    lines.push_back (fieldLine ("Entry", name));
    if (!isDeletion)
    {
        lines.push_back (fieldLine ("Type", {TypeName (value.Type (), true)}));
        lines.push_back (
            fieldLine ("Value", valueText ? OwnText {std::string (*valueText)} : ownValue (value, variables)));
    }
    lines.emplace_back ();
}

bool CwReg::FormatKeyLines (std::string_view key, Entry entry, Lines& lines, unsigned flags,
                            const CuStuff::VariableValues* variables, const CwRegValue* value, Entry valueText)
{
    std::optional<CwRegValue> stored;
    if (entry && !value && !(flags & Deletion))
    {
        stored = QueryAnyValue (key, entry);
        if (!stored)
            return false;
        value = &*stored;
    }
    if (flags & WithKeyLine)
    {
        std::string name = ParseKeyPath (key);
        if (!(flags & RegeditFormat))
            name = insertVariables (name, flags & VariablesInKeys ? variables : nullptr, doublePercent);
        lines.emplace_back ();
        lines.push_back (CuFormat (!entry && flags & Deletion ? "[-[*]]" : "[[*]]", name));
    }
    if (entry)
        FormatValueLines (*entry, value ? *value : CwRegValue (), lines, flags, variables, valueText);
    return true;
}

bool CwReg::ExportKey (std::string_view key, Lines& lines, unsigned flags, const CuStuff::VariableValues* variables,
                       const ShowProgress& progress, std::string_view progressPattern)
{
    if (flags & Deletion)
        return true;
    if (progress)
        progress (progressPattern.empty () ? std::string (key) : CuFormat (progressPattern, key));

    CwRegEnum enumerator;
    std::optional<std::string> name;
    if (!enumerator.OpenValues (key) || !enumerator.NextValue (name))
        return false;
    unsigned valueFlags = flags | WithKeyLine;
    if (!name && !FormatKeyLines (key, {}, lines, valueFlags, variables))
        return false;
    while (name)
    {
        if (!FormatKeyLines (key, *name, lines, valueFlags, variables) || !enumerator.NextValue (name))
            return false;
        valueFlags = flags & ~WithKeyLine;
    }

    if (!(flags & Recursive))
        return true;
    if (!enumerator.OpenSubkeys (key))
        return false;
    while (const auto subkey = enumerator.NextSubkey ())
        if (!ExportKey (CuFormat ("[*][*]", key, CuPathPiece {*subkey}), lines, flags, variables, progress,
                        progressPattern))
            return false;
    return true;
}
