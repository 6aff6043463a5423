// What differs between two versions of a tree.
//
// Nodes correspond when they are siblings with the same key: an attribute that the caller names, or their name. Of
// several siblings with one key, as the elements of a JSON array, the first corresponds to the first, and so on. The
// walk keeps one level for each pair of sibling chains that it is in, so that its depth costs no stack.
#include "script/value/CwSTree.h"

#include "base/CuStr.h"

#include <unordered_map>
#include <utility>

namespace
{
constexpr auto top = CwSTreeNodes::top;
using Place = CwSTreeNodes::Place;
using Key = std::optional<std::string_view>;

Key given (const CwSTreeNodes::Text& text) noexcept
{
    return text ? Key (text.View ()) : std::nullopt;
}

// Exactly, no key is an empty one; otherwise it is like no other.
struct Keys
{
    bool exact;

    std::size_t operator() (const Key& key) const noexcept
    {
        return exact ? std::hash<std::string_view> () (key.value_or ("")) : key ? CuNameHash () (*key) : 0;
    }
    bool operator() (const Key& a, const Key& b) const noexcept
    {
        if (exact)
            return a.value_or ("") == b.value_or ("");
        return a.has_value () == b.has_value () && CuStrIEqual (a.value_or (""), b.value_or (""));
    }
};

using Index = std::unordered_map<Key, std::size_t, Keys, Keys>;

struct Level
{
    Place fresh;                        // the next node of the new tree
    std::vector<Place> old;             // the siblings in the old tree
    Index byKey;                        // the next of them to compare with
    std::vector<std::size_t> namesakes; // for each of them, the next one with its key; itself for the last
    std::vector<bool> matched;
    std::size_t next = 0; // among the old ones, once the new ones are done
};
}

std::vector<CwSTree::Delta> CwSTree::GetDelta (const CwSTree& old, std::string_view idAttribute,
                                               std::span<const std::string> compare, bool caseSensitive) const
{
    const Keys keys {caseSensitive};
    const auto nameOf = [] (const CwSTreeNodes& nodes, Place place)
    { return nodes[place].IsText () ? std::nullopt : given (nodes[place].text); };
    const auto keyOf = [&] (const CwSTreeNodes& nodes, Place place)
    { return idAttribute.empty () ? nameOf (nodes, place) : given (nodes.GetAttribute (place, idAttribute)); };

    const auto differences = [&] (Place place, Place before)
    {
        static const std::string name[1]; // an empty one stands for the name
        std::vector<std::string> found;
        for (const std::string& each : compare.empty () ? std::span<const std::string> (name) : compare)
            if (!keys (each.empty () ? nameOf (nodes_, place) : given (nodes_.GetAttribute (place, each)),
                       each.empty () ? nameOf (old.nodes_, before) : given (old.nodes_.GetAttribute (before, each))))
                found.push_back (each);
        return found;
    };

    std::vector<Level> levels;
    const auto enter = [&] (Place fresh, Place oldFirst)
    {
        if (!fresh && !oldFirst)
            return;
        Level level {fresh, {}, Index (0, keys, keys), {}, {}};
        for (Place place = oldFirst; place; place = old.nodes_[place].next)
            level.old.push_back (place);
        level.namesakes.resize (fresh ? level.old.size () : 0);
        for (std::size_t i = level.namesakes.size (); i-- > 0;)
            level.namesakes[i] =
                std::exchange (level.byKey.try_emplace (keyOf (old.nodes_, level.old[i]), i).first->second, i);
        level.matched.resize (level.old.size ());
        levels.push_back (std::move (level));
    };

    std::vector<Delta> result;
    enter (nodes_.First (top), old.nodes_.First (top));
    while (!levels.empty ())
    {
        Level& level = levels.back ();
        if (const Place place = level.fresh)
        {
            level.fresh = nodes_[place].next;
            const auto match = level.byKey.find (keyOf (nodes_, place));
            if (match == level.byKey.end ())
            {
                result.push_back ({0, nodes_.HandleOf (place), {}});
                enter (nodes_.First (place), top);
                continue;
            }
            const std::size_t number = match->second;
            match->second = level.namesakes[number];
            const Place before = level.old[number];
            level.matched[number] = true;
            if (std::vector<std::string> found = differences (place, before); !found.empty ())
                result.push_back ({old.nodes_.HandleOf (before), nodes_.HandleOf (place), std::move (found)});
            enter (nodes_.First (place), old.nodes_.First (before));
        }
        else if (level.next == level.old.size ())
            levels.pop_back ();
        else if (const std::size_t number = level.next++; !level.matched[number])
        {
            result.push_back ({old.nodes_.HandleOf (level.old[number]), 0, {}});
            enter (top, old.nodes_.First (level.old[number]));
        }
    }
    return result;
}
