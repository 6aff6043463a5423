#include "text/CuRegexTokenize.h"

#include "base/CuFail.h"
#include "platform/text.h"

bool CuRegexRule::Set (std::string_view pattern, unsigned flags, int newId)
{
    id = newId;
    regex.Clear ();
    if (flags & CuRegex::Atl)
        return CuFail (13409, {"MFC/ATL-Ausdrücke können hier nicht verwendet werden.",
                               "MFC/ATL expressions cannt be used here."});
    return regex.Compile (pattern, flags) && Set (regex, newId);
}

bool CuRegexRule::Set (const CuRegex& compiled, int newId)
{
    id = newId;
    regex = compiled;
    return id > 0 || CuFail (13409, {"Als Id muß eine positive Ganzzahl angegeben werden.",
                                     "Please specify a positive integer value as id."});
}

std::optional<std::vector<CuRegexToken>> CuRegexTokenize (std::string_view text, std::span<const CuRegexRule> rules)
{
    std::vector<CuRegexToken> tokens;
    if (rules.empty ())
        return tokens;

    // Where each rule matches next; searched again only when the text before has been used up.
    std::vector<std::optional<CuRegex::Found>> next (rules.size ());
    const bool hasLetters = platform::hasOtherLetters (text);
    std::size_t position = 0;
    while (position < text.size ())
    {
        std::optional<std::size_t> winner;
        for (std::size_t i = 0; i < rules.size (); ++i)
        {
            if (!next[i] || next[i]->position < position)
            {
                std::optional<CuRegex::Found> found;
                if (!rules[i].regex.Search (text.substr (position), found, hasLetters))
                    return std::nullopt;
                next[i] = found ? CuRegex::Found {position + found->position, found->length}
                                : CuRegex::Found {text.size (), 0};
            }
            if (next[i]->length > 0 && (!winner || next[i]->position < next[*winner]->position))
                winner = i;
        }

        const CuRegex::Found match = winner ? *next[*winner] : CuRegex::Found {text.size (), 0};
        if (match.position > position)
            tokens.push_back ({0, std::string (text.substr (position, match.position - position))});
        if (!winner)
            break;
        tokens.push_back ({rules[*winner].id, std::string (text.substr (match.position, match.length))});
        position = match.position + match.length;
        next[*winner].reset ();
    }
    return tokens;
}
