#include "text/CuBom.h"

#include "base/CuFail.h"

#include <array>

using namespace std::string_view_literals;

namespace
{
struct Encoding
{
    std::string_view name, mark;
};

constexpr std::array<Encoding, 12> encodings {{
    {"ANSI", ""},
    {"UTF-8", "\xEF\xBB\xBF"},
    {"UTF-16 (LE)", "\xFF\xFE"},
    {"UTF-16 (BE)", "\xFE\xFF"},
    {"UTF-32 (LE)", "\xFF\xFE\0\0"sv},
    {"UTF-32 (BE)", "\0\0\xFE\xFF"sv},
    {"UTF-7", "\x2B\x2F\x76\x2B"},
    {"UTF-1", "\xF7\x64\x4C"},
    {"UTF_EBCDIC", "\xDD\x73\x66\x73"},
    {"SCSU", "\x0E\xFE\xFF"},
    {"BOCU-1", "\xFB\xEE\x28"},
    {"GB 18030", "\x84\x31\x95\x33"},
}};

const Encoding* find (CuBom encoding)
{
    const auto index = static_cast<std::size_t> (encoding);
    return index < encodings.size () ? &encodings[index] : nullptr;
}
}

CuFoundBom CuDetectBom (std::string_view data)
{
    const bool isText = !data.empty () && data[0] >= ' ' && data[0] < 0x80 && data[0] != '+';
    if (isText) // like most; no mark begins so
        return {CuBom::Ansi, 0};
    constexpr std::string_view utf7 = "\x2B\x2F\x76", utf7Ends = "\x38\x39\x2B\x2F";
    if (data.size () > utf7.size () && data.starts_with (utf7) && utf7Ends.find (data[3]) != std::string_view::npos)
        return {CuBom::Utf7, 4};

    // The longest mark that fits, since that of UTF-32 begins with that of UTF-16.
    CuFoundBom found {CuBom::Ansi, 0};
    for (std::size_t i = 0; i < encodings.size (); ++i)
        if (const std::string_view mark = encodings[i].mark; mark.size () > found.length && data.starts_with (mark))
            found = {static_cast<CuBom> (i), mark.size ()};
    return found;
}

std::string_view CuBomBytes (CuBom encoding)
{
    const Encoding* const known = find (encoding);
    return known ? known->mark : std::string_view ();
}

std::string_view CuEncodingName (CuBom encoding)
{
    const Encoding* const known = find (encoding);
    return known ? known->name : "???";
}

bool CuReportBadEncoding (CuBom encoding, std::string_view file)
{
    if (file.empty ())
        return CuFail (13408,
                       {"Die Daten liegen in der Zeichenkodierung \"[*]\" vor, die von diesem Programm nicht "
                        "unterstützt wird.",
                        "The data uses the \"[*]\" encoding, which is not supported by this program."},
                       CuEncodingName (encoding));
    return CuFail (13408,
                   {"Die Datei \"[*]\" liegt in der Zeichenkodierung \"[*]\" vor, die von diesem Programm nicht "
                    "unterstützt wird.",
                    "The file \"[*]\" uses the \"[*]\" encoding, which is not supported by this program."},
                   file, CuEncodingName (encoding));
}
