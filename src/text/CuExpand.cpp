#include "text/CuExpand.h"

#include "base/CuFail.h"

#include <algorithm>

namespace
{
// Values inside values; a chain of different variables that is longer than this is a mistake too.
constexpr std::size_t deepest = 32;

class Expander
{
public:
    Expander (const CuStuff::VariableLookup& lookup, const CuStuff::ExpandRules& rules)
        : lookup_ (lookup), rules_ (rules)
    {
    }

    bool Expand (std::string& out, std::string_view text)
    {
        while (true)
        {
            const std::size_t open = text.find (rules_.delimiter);
            out += text.substr (0, open);
            if (open == std::string_view::npos)
                return true;
            text.remove_prefix (open + 1);
            if (rules_.escape && text.starts_with (rules_.delimiter))
            {
                out += rules_.delimiter;
                text.remove_prefix (1);
                continue;
            }
            const std::size_t length = text.find (rules_.delimiter);
            if (length == std::string_view::npos)
                return Unfinished (out, text);
            if (!Reference (out, text.substr (0, length)))
                return false;
            text.remove_prefix (length + 1);
        }
    }

private:
    bool Unfinished (std::string& out, std::string_view rest)
    {
        if (rules_.strict)
            return CuFail (10610,
                           {"Die Variable \"[*]\" wird nicht korrekt mit '%' abgeschlossen.",
                            "Missing closing '%' for variable \"[*]\"."},
                           rest);
        (out += rules_.delimiter) += rest;
        return true;
    }

    bool Reference (std::string& out, std::string_view name)
    {
        const auto value = IsKnown (name) ? lookup_ (name) : std::nullopt;
        if (value && !rules_.recursive)
        {
            out += *value;
            return true;
        }
        if (value)
        {
            names_.push_back (name);
            const bool expanded = Expand (out, *value);
            names_.pop_back ();
            return expanded;
        }
        if (rules_.strict)
            return CuFail (
                10611,
                {"Die Variable \"[*]\" ist unbekannt und kann nicht ersetzt werden.", "Unknown variable \"[*]\"."},
                name);
        ((out += rules_.delimiter) += name) += rules_.delimiter;
        return true;
    }

    bool IsKnown (std::string_view name) const
    {
        return names_.size () < deepest &&
               std::ranges::none_of (names_, [&] (std::string_view outer) { return CuStrIEqual (outer, name); });
    }

    const CuStuff::VariableLookup& lookup_;
    const CuStuff::ExpandRules& rules_;
    std::vector<std::string_view> names_; // whose values are being expanded
};

struct Replacement
{
    std::string marker, value;
};

std::vector<Replacement> makeReplacements (std::string_view open, std::string_view close, const CuNameValueList& list)
{
    std::vector<Replacement> replacements;
    if (!open.empty () && !close.empty ())
        for (const auto& [name, value] : list)
            replacements.push_back ({CuFormat ("[*][*][*]", open, name, close), value});
    return replacements;
}
}

std::optional<std::string> CuStuff::ExpandPercentVars (std::string_view text, const VariableLookup& lookup,
                                                       const ExpandRules& rules)
{
    std::string result;
    if (!Expander (lookup, rules).Expand (result, text))
        return std::nullopt;
    return result;
}

void CuStuff::ReplaceMarkersInLines (std::vector<std::string>& lines, std::string_view open, std::string_view close,
                                     const CuNameValueList& list, bool spacing)
{
    const std::vector<Replacement> replacements = makeReplacements (open, close, list);
    for (std::string& line : lines)
    {
        CuStrVar text (std::move (line));
        for (const auto& [marker, value] : replacements)
            text.ReplaceAll (marker, value, false, spacing);
        line = text.Detach ();
    }
}

void CuStuff::ReplaceMarkers (std::string& text, std::string_view open, std::string_view close,
                              const CuNameValueList& list, bool spacing)
{
    std::vector<std::string> lines;
    for (std::string_view rest = text; !rest.empty ();)
    {
        const std::size_t length = std::min (rest.find ('\n'), rest.size ());
        lines.emplace_back (rest.substr (0, length));
        rest.remove_prefix (std::min (length + 1, rest.size ()));
    }
    ReplaceMarkersInLines (lines, open, close, list, spacing);
    text.clear ();
    for (const std::string& line : lines)
        (text += line) += '\n';
}
