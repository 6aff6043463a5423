// What the translators of both regular-expression syntaxes share: reading the pattern, and writing the language of the
// engine.
//
// Only a small and safe part of that language is written. Characters that could mean something are written by number,
// and a set of characters always as the plain list of its members, so nothing in a pattern can reach the engine's own
// extensions. Letters beyond ASCII find their other case here, since the engine knows none.
//
// Letters that code page 1252 lacks have several bytes in a text, but are one character here too. That makes a pattern
// slower, so there is another form of it for the texts that hold some.
#pragma once

#include <bitset>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

using CuRegexSet = std::bitset<256>;

CuRegexSet CuRegexRange (char first, char last);

// From pairs of first and last characters.
CuRegexSet CuRegexRanges (std::string_view pairs);

// What stands between brackets: a character, which can begin or end a range, or a whole class. Characters from 100 hex
// on are the letters that code page 1252 lacks, by their numbers; the others are bytes.
struct CuRegexMember
{
    CuRegexMember () = default;
    CuRegexMember (char32_t character) : single (character) {}
    CuRegexMember (const CuRegexSet& set) : set (set) {}

    CuRegexSet set;
    std::optional<char32_t> single;
};

struct CuRegexOptions
{
    bool caseSensitive = false, forOtherLetters = false;
};

class CuRegexTranslator
{
public:
    CuRegexTranslator (std::string_view pattern, CuRegexOptions options) : rest_ (pattern), options_ (options) {}

protected:
    bool AtEnd () const noexcept { return rest_.empty (); }
    bool NextIs (char c) const noexcept { return rest_.starts_with (c); }
    bool NextIsOneOf (std::string_view characters) const noexcept
    {
        return !rest_.empty () && characters.find (rest_[0]) != std::string_view::npos;
    }
    char32_t Take () noexcept;
    bool Skip (char c) noexcept;

    bool HasLetters () const noexcept { return !letters_.empty (); } // in what ReadSet has read

    void PutCharacter (char32_t character);
    void PutAny ();                                     // also a line end
    void PutSet (CuRegexSet set, bool negated = false); // with the letters that ReadSet has found
    void PutBackReference (int group);

    // Up to the closing bracket.
    template <class ReadMember, class BadRange>
    bool ReadSet (CuRegexSet& set, ReadMember readMember, BadRange badRange)
    {
        while (!AtEnd () && !NextIs (']'))
        {
            CuRegexMember first, last;
            if (!readMember (first))
                return false;
            set |= first.set;
            if (!first.single)
                continue;
            last = first;
            if (NextIs ('-') && rest_.size () >= 2 && rest_[1] != ']')
            {
                Take ();
                if (!readMember (last))
                    return false;
                if (!last.single || *first.single > *last.single)
                    return badRange ();
            }
            AddRange (set, *first.single, *last.single);
        }
        return true;
    }

    std::string_view rest_;
    std::string out_;
    int groups_ = 0;

private:
    void AddRange (CuRegexSet& set, char32_t first, char32_t last);
    void PutBytes (const CuRegexSet& set);

    CuRegexOptions options_;
    std::vector<std::pair<char32_t, char32_t>> letters_; // first and last ones
};

// The pattern for the engine; nothing for a wrong one, after the reason was reported.
std::optional<std::string> CuTranslateAtlRegex (std::string_view pattern, CuRegexOptions options);
std::optional<std::string> CuTranslateEcmaRegex (std::string_view pattern, CuRegexOptions options);

// What the engine itself can run out of.
bool CuReportAtlRegexTooLarge ();
bool CuReportEcmaRegexTooLarge ();
