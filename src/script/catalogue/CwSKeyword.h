// The words of the language, and the quick way from a word of a script to its keyword.
//
// A keyword counts without regard to case. Reserved words cannot be names; the others, such as TO, mean something only
// where the grammar asks for them.
#pragma once

#include "base/CuChars.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <string_view>

// clang-format off
#define CwSReservedWords(Word)                                                                                    \
    Word (AND) Word (ANY) Word (ARRAY) Word (AS) Word (BINARY) Word (BINFILE) Word (BOOL) Word (CALL)             \
    Word (CALLBACK) Word (CALLZRP) Word (CASE) Word (CATCH) Word (CATCHALL) Word (CONST) Word (DATE)              \
    Word (DATETIME) Word (DEFAULT) Word (DIM) Word (DO) Word (DYNSTRUCT) Word (EACH) Word (ELSE) Word (ELSEIF)    \
    Word (END) Word (ENDALL) Word (ENDCALLBACK) Word (ENDFILEDESCRIPTION) Word (ENDFILEVERSION)                   \
    Word (ENDFINALLY) Word (ENDFOR) Word (ENDFUNCTION) Word (ENDIF) Word (ENDLOOP) Word (ENDREPOSITORY)           \
    Word (ENDSELECT) Word (ENDSTRUCT) Word (ENDTRY) Word (ENDUSING) Word (EXTENSIONDLL) Word (EXTENSIONDLLLIST)   \
    Word (EXTENSIONDLLPAT) Word (FFIND) Word (FILEDESCRIPTION) Word (FILEVERSION) Word (FINALLY) Word (FLOAT)     \
    Word (FOR) Word (FUNCTION) Word (GRAPHIC) Word (IF) Word (INIFILE) Word (INTEGER) Word (IPADDRESS)            \
    Word (IPADDRESS6) Word (KEY) Word (LIB) Word (LIBLIST) Word (LIBPAT) Word (LIST) Word (LOOP) Word (MAP)       \
    Word (MOD) Word (NEXT) Word (NOT) Word (OR) Word (PRIVATE) Word (REPOSITORY) Word (REPOSITORYLINK)            \
    Word (RETURN) Word (RFIND) Word (SELECT) Word (STRING) Word (STRUCT) Word (SUCCESS) Word (TABLE) Word (TIME)  \
    Word (TIMERULE) Word (TREE) Word (TRY) Word (UNTIL) Word (USES) Word (USING) Word (VERSION) Word (WHILE)      \
    Word (WMI)

#define CwSFurtherWords(Word)                                                                                     \
    Word (CASESENSITIVE) Word (CLEANUP) Word (DONTCOMPLAINMISSING) Word (FILTER) Word (GLOBAL) Word (IN)          \
    Word (OF) Word (STARTNODE) Word (STEP) Word (TO) Word (True) Word (False) Word (PowerShell)
// clang-format on

enum class CwSKeyword : std::uint8_t
{
    None,
#define CwSWord(word) word,
    CwSReservedWords (CwSWord) CwSFurtherWords (CwSWord)
#undef CwSWord
};

namespace CwSKeywords
{
#define CwSWord(word) #word,
inline constexpr std::string_view texts[] = {"", CwSReservedWords (CwSWord) CwSFurtherWords (CwSWord)};
#undef CwSWord

// The small form of every character that a word can have; 0 for all others, which end it.
inline constexpr std::array<char, 256> folded = []
{
    std::array<char, 256> table {};
    for (int code = 0; code < 256; ++code)
        if (CuIsWordChar (static_cast<char> (code)))
            table[code] = CuToLower (static_cast<char> (code));
    return table;
}();
constexpr char Fold (char c) noexcept
{
    return folded[static_cast<unsigned char> (c)];
}

// A table with a place of its own for every keyword: the first factor that gives one is taken.
struct Places
{
    static constexpr std::uint32_t size = 1024;
    std::uint32_t factor = 31;
    std::array<CwSKeyword, size> keywords {};

    constexpr std::uint32_t Step (std::uint32_t hash, char small) const noexcept
    {
        return hash * factor + static_cast<unsigned char> (small);
    }
    static constexpr std::uint32_t PlaceOf (std::uint32_t hash) noexcept { return (hash ^ hash >> 10) % size; }

    constexpr bool Fill () noexcept
    {
        keywords = {};
        for (std::size_t i = 1; i < std::size (texts); ++i)
        {
            std::uint32_t hash = 0;
            for (const char c : texts[i])
                hash = Step (hash, Fold (c));
            CwSKeyword& place = keywords[PlaceOf (hash)];
            if (place != CwSKeyword::None)
                return false;
            place = static_cast<CwSKeyword> (i);
        }
        return true;
    }
};
inline constexpr Places places = []
{
    Places result;
    while (!result.Fill ())
        result.factor += 2;
    return result;
}();
}

constexpr std::string_view CwSKeywordText (CwSKeyword keyword) noexcept
{
    return CwSKeywords::texts[static_cast<int> (keyword)];
}

constexpr bool CwSIsReserved (CwSKeyword keyword) noexcept
{
    return keyword != CwSKeyword::None && keyword < CwSKeyword::CASESENSITIVE;
}

// Reads the word that begins at `at`, a letter, and moves behind it. The text must end with a NUL.
inline CwSKeyword CwSReadWord (const char*& at) noexcept
{
    const char* const start = at;
    std::uint32_t hash = 0;
    while (const char small = CwSKeywords::Fold (*at))
        hash = CwSKeywords::places.Step (hash, small), ++at;

    const CwSKeyword keyword = CwSKeywords::places.keywords[CwSKeywords::Places::PlaceOf (hash)];
    const std::string_view text = CwSKeywordText (keyword);
    const bool equal = std::equal (text.begin (), text.end (), start, at,
                                   [] (char a, char b) { return CwSKeywords::Fold (a) == CwSKeywords::Fold (b); });
    return equal ? keyword : CwSKeyword::None;
}
