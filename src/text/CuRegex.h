// Regular expressions in two syntaxes, chosen by each caller.
//
// The older one, which settings and file searches know as "MFC/ATL", captures in braces, groups in parentheses and has
// short forms of its own, such as \w for a whole word. The other one is that of ECMAScript. Both are translated to the
// language of one engine; a pattern that would take for ever on some text ends with an error.
#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class CuRegex
{
public:
    // One of the syntaxes must be chosen. Without CaseSensitive, small and capital letters are the same.
    enum Flags : unsigned
    {
        Atl = 1,
        Ecma = 2,
        CaseSensitive = 0x10000
    };

    // False, and an empty object, for a pattern that is wrong; why is reported.
    bool Compile (std::string_view pattern, unsigned flags);
    void Clear () noexcept;

    // Whether the whole text matches; then the captured groups are added to `groups`. An empty object matches nothing.
    // False only when the engine gave up, which is reported.
    bool Match (std::string_view text, bool& matched, std::vector<std::string>* groups = nullptr) const;

    struct Found
    {
        std::size_t position, length;
    };

    // The first place in the text that matches. False only when the engine gave up. Whoever searches a long text many
    // times may know that it holds no letters which code page 1252 lacks.
    bool Search (std::string_view text, std::optional<Found>& found, bool mayHaveLetters = true) const;

private:
    struct Engine;

    bool Execute (std::string_view text, bool hasLetters, unsigned options, std::vector<Found>& groups) const;

    std::shared_ptr<const Engine> engine_; // shared by copies
};

// Compiles a pattern of the older syntax and matches one text. False when either failed.
bool CuRegexMatchText (std::string_view pattern, std::string_view text, bool& matched,
                       std::vector<std::string>* groups = nullptr, bool caseSensitive = false);
