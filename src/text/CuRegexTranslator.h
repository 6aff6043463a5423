// What the translators of both regular-expression syntaxes share: reading the pattern, and writing the language of the
// engine.
//
// Only a small and safe part of that language is written. Characters that could mean something are written by number,
// and a set of characters always as the plain list of its members, so nothing in a pattern can reach the engine's own
// extensions. Letters beyond ASCII find their other case here, since the engine knows none.
#pragma once

#include <bitset>
#include <optional>
#include <string>
#include <string_view>

using CuRegexSet = std::bitset<256>;

CuRegexSet CuRegexRange (char first, char last);

// From pairs of first and last characters.
CuRegexSet CuRegexRanges (std::string_view pairs);

// What stands between brackets: a character, which can begin or end a range, or a whole class.
struct CuRegexMember
{
    CuRegexMember () = default;
    CuRegexMember (char c) : set (CuRegexRange (c, c)), single (c) {}
    CuRegexMember (const CuRegexSet& set) : set (set) {}

    CuRegexSet set;
    std::optional<char> single;
};

class CuRegexTranslator
{
public:
    CuRegexTranslator (std::string_view pattern, bool caseSensitive) : rest_ (pattern), caseSensitive_ (caseSensitive)
    {
    }

protected:
    bool AtEnd () const noexcept { return rest_.empty (); }
    bool NextIs (char c) const noexcept { return rest_.starts_with (c); }
    bool NextIsOneOf (std::string_view characters) const noexcept
    {
        return !rest_.empty () && characters.find (rest_[0]) != std::string_view::npos;
    }
    char Take () noexcept;
    bool Skip (char c) noexcept;

    void PutCharacter (char c);
    void PutSet (CuRegexSet set, bool negated = false);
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
            if (!first.single || !NextIs ('-') || rest_.size () < 2 || rest_[1] == ']')
                continue;
            Take ();
            if (!readMember (last))
                return false;
            if (!last.single || *first.single > *last.single)
                return badRange ();
            set |= CuRegexRange (*first.single, *last.single);
        }
        return true;
    }

    std::string_view rest_;
    std::string out_;
    int groups_ = 0;

private:
    bool caseSensitive_;
};

// The pattern for the engine; nothing for a wrong one, after the reason was reported.
std::optional<std::string> CuTranslateAtlRegex (std::string_view pattern, bool caseSensitive);
std::optional<std::string> CuTranslateEcmaRegex (std::string_view pattern, bool caseSensitive);

// What the engine itself can run out of.
bool CuReportAtlRegexTooLarge ();
bool CuReportEcmaRegexTooLarge ();
