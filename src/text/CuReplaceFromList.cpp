#include "text/CuReplaceFromList.h"

#include "platform/names.h"

#include <algorithm>
#include <map>
#include <tuple>

namespace
{
bool isSeparator (char c)
{
    return c == '\\' || c == ':';
}

// Characters are the same here when a search takes them for the same.
std::string folded (std::string_view text)
{
    std::string result (text);
    for (char& c : result)
        c = CuChangeCase<CuToLower> (c);
    return result;
}
}

CuStuff::VariableValues::VariableValues (const CuNameValueList& list, bool wholeComponents, char marker)
    : wholeComponents_ (wholeComponents), marker_ (marker)
{
    values_.reserve (list.Count ());
    for (const CuNameValueList::Entry& variable : list)
        if (!variable.value.empty ())
            values_.push_back ({folded (variable.value), &variable});
    std::ranges::sort (values_, {}, [] (const Value& value) { return std::tie (value.folded, value.variable); });
    // Of equal values the first one takes all places, unless a marker makes new ones.
    if (!isSeparator (marker))
        values_.erase (std::ranges::unique (values_, {}, &Value::folded).begin (), values_.end ());

    const Value* start = nullptr;
    for (Value& value : values_)
    {
        while (start && !value.folded.starts_with (start->folded))
            start = start->start;
        value.start = start;
        start = &value;
        ++from_[static_cast<unsigned char> (value.folded[0]) + 1];
    }
    for (std::size_t c = 1; c < from_.size (); ++c)
        from_[c] += from_[c - 1];
}

std::size_t CuStuff::VariableValues::Replace (std::string& text) const
{
    struct Match
    {
        const CuNameValueList::Entry* variable;
        std::size_t at;
    };
    std::vector<Match> matches;
    const std::string searched = folded (text);
    for (std::size_t at = 0; at < searched.size (); ++at)
    {
        const auto rest = std::string_view (searched).substr (at);
        const Value* const first = values_.data () + from_[static_cast<unsigned char> (rest[0])];
        const Value* const last = values_.data () + from_[static_cast<unsigned char> (rest[0]) + 1];
        const Value* const behind =
            first == last ? first : std::ranges::upper_bound (first, last, rest, {}, &Value::folded);
        for (const Value* value = behind == first ? nullptr : behind - 1; value; value = value->start)
            if (rest.starts_with (value->folded) && !platform::isInsideEncoded (text, at))
                matches.push_back ({value->variable, at});
    }
    std::ranges::sort (matches, {}, [] (const Match& match) { return std::tie (match.variable, match.at); });

    struct Replaced
    {
        std::size_t end;
        const std::string* name;
    };
    std::map<std::size_t, Replaced> replaced; // by their places in the text
    for (const auto& [variable, at] : matches)
    {
        const std::string& value = variable->value;
        const std::size_t end = at + value.size ();
        const auto next = replaced.lower_bound (end);
        const std::size_t free = next == replaced.begin () ? 0 : std::prev (next)->second.end;
        if (at < free)
            continue;
        if (wholeComponents_)
        {
            const char before = at == 0 ? '\\' : at == free ? marker_ : text[at - 1];
            const char after = end == text.size ()                             ? '\\'
                               : next != replaced.end () && next->first == end ? marker_
                                                                               : text[end];
            // A full path with slashes, "/srv" or "C:/srv", goes on behind one, perhaps its own last one. Elsewhere, as
            // in "text/plain", they divide no paths.
            const bool isFull = value.size () > 1 && (value.front () == '/' || value[1] == ':');
            const bool hasSlashes = isFull && value.find ('/') != value.npos;
            const bool goesOn = after == '\\' || (hasSlashes && (after == '/' || value.back () == '/'));
            if (!(isSeparator (before) || isSeparator (value.front ())) || !(goesOn || isSeparator (value.back ())))
                continue;
        }
        replaced.emplace_hint (next, at, Replaced {end, &variable->name});
    }
    if (replaced.empty ())
        return 0;

    std::string changed;
    std::size_t copied = 0;
    for (const auto& [at, part] : replaced)
    {
        changed.append (text, copied, at - copied) += marker_;
        (changed += *part.name) += marker_;
        copied = part.end;
    }
    text = std::move (changed.append (text, copied));
    return replaced.size ();
}
