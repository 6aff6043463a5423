#include "text/CuExpand.h"

#include "base/CuFail.h"

#include <algorithm>
#include <set>
#include <unordered_map>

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

// Names between marks. A value may bring the marks of variables behind it in the list, so all are replaced in turn; but
// few lines need that, and for the others only the variables are tried that they name.
class Markers
{
public:
    Markers (std::string_view open, std::string_view close, const CuNameValueList& list)
        : open_ (open), close_ (close), marks_ (std::string (open).append (close))
    {
        if (open.empty () || close.empty ())
            return;
        for (const auto& [name, value] : list)
        {
            places_.emplace (name, replacements_.size ());
            const bool hasMarks = value.find_first_of (marks_) != std::string::npos;
            replacements_.push_back ({CuFormat ("[*][*][*]", open, name, close), value, hasMarks});
            hasOddNames_ = hasOddNames_ || name.find (close) != std::string::npos;
        }
    }

    void Replace (std::string& line, bool spacing) const
    {
        if (replacements_.empty () || line.find (open_) == std::string::npos)
            return;
        std::set<std::size_t> named;
        const bool isPlain = !hasOddNames_ && FindNamed (line, named);
        CuStrVar text (std::move (line));
        const auto replace = [&] (const Replacement& each)
        { text.ReplaceAll (each.marker, each.value, false, spacing); };
        if (isPlain)
            for (const std::size_t place : named)
                replace (replacements_[place]);
        else
            std::ranges::for_each (replacements_, replace);
        line = text.Detach ();
    }

private:
    struct Replacement
    {
        std::string marker, value;
        bool hasMarks;
    };

    // Fails where a marker may appear that is not there yet.
    bool FindNamed (std::string_view line, std::set<std::size_t>& named) const
    {
        const auto isMark = [&] (std::size_t place)
        { return place < line.size () && marks_.find (line[place]) != std::string::npos; };
        std::size_t behind = 0;
        for (std::size_t at = line.find (open_); at != std::string_view::npos;)
        {
            const std::size_t name = at + open_.size (), end = line.find (close_, name);
            if (end == std::string_view::npos)
                return true;
            if (at != behind && isMark (at - 1))
                return false;
            at = line.find (open_, name);
            behind = end + close_.size ();
            if (at < behind || (at != behind && isMark (behind)))
                return false;
            const auto found = places_.find (line.substr (name, end - name));
            if (found == places_.end ())
                continue;
            if (replacements_[found->second].hasMarks)
                return false;
            named.insert (found->second);
        }
        return true;
    }

    std::string_view open_, close_;
    std::string marks_;
    std::vector<Replacement> replacements_;
    std::unordered_map<std::string_view, std::size_t, CuNameHash, CuNameEqual> places_; // by the names of the list
    bool hasOddNames_ = false;
};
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
    const Markers markers (open, close, list);
    for (std::string& line : lines)
        markers.Replace (line, spacing);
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
