// Byte-order marks: which encoding the first bytes of a text announce.
//
// The program reads and writes the first four encodings. The others are known so that a file in one of them is refused
// by name and not taken for something else.
#pragma once

#include <cstddef>
#include <string_view>

enum class CuBom
{
    Ansi,
    Utf8,
    Utf16Le,
    Utf16Be,
    Utf32Le,
    Utf32Be,
    Utf7,
    Utf1,
    UtfEbcdic,
    Scsu,
    Bocu1,
    Gb18030
};

struct CuFoundBom
{
    CuBom encoding;
    std::size_t length; // of the mark
};

CuFoundBom CuDetectBom (std::string_view data);

// The mark to write in front of a text; empty where there is none.
std::string_view CuBomBytes (CuBom encoding);
std::string_view CuEncodingName (CuBom encoding);

// Reports that this program cannot read the file; without a name, "the data". Returns false.
bool CuReportBadEncoding (CuBom encoding, std::string_view file = {});
