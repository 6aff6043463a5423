// A list of named values: names count without regard to case, and the order of entry is kept.
//
// Most lists are short and simply looked through. A long one has an index, since scripts fill lists with many thousands
// of names.
#pragma once

#include "base/CuStr.h"

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

template <class Value>
class CuNamedList
{
public:
    struct Entry
    {
        std::string name;
        Value value;
    };

    // What happens to a name that both lists hold.
    enum class MergeMode
    {
        KeepOwn,
        Replace,
        ReplaceAtEnd
    };

    Value* Find (std::string_view name)
    {
        const std::size_t place = PlaceOf (name);
        return place == entries_.size () ? nullptr : &entries_[place].value;
    }
    const Value* Find (std::string_view name) const { return const_cast<CuNamedList*> (this)->Find (name); }

    std::optional<Value> Get (std::string_view name) const
    {
        const Value* const value = Find (name);
        return value ? std::optional<Value> (*value) : std::nullopt;
    }

    void Set (std::string_view name, Value value)
    {
        if (Value* const known = Find (name))
        {
            *known = std::move (value);
            return;
        }
        entries_.push_back ({std::string (name), std::move (value)});
        constexpr std::size_t worthAnIndex = 50;
        if (entries_.size () >= worthAnIndex)
            for (std::size_t i = places_.size (); i < entries_.size (); ++i)
                places_.emplace (CuNameHash () (entries_[i].name), i);
    }

    bool Remove (std::string_view name)
    {
        const std::size_t place = PlaceOf (name);
        if (place == entries_.size ())
            return false;
        entries_.erase (entries_.begin () + static_cast<std::ptrdiff_t> (place));
        places_.clear (); // until the next new name
        return true;
    }

    void Merge (const CuNamedList& other, MergeMode mode)
    {
        if (&other == this)
            return;
        for (const auto& [name, value] : other.entries_)
        {
            Value* const own = Find (name);
            if (own && mode == MergeMode::KeepOwn)
                continue;
            if (own && mode == MergeMode::ReplaceAtEnd)
                Remove (name);
            Set (name, value);
        }
    }

    void Clear () noexcept
    {
        entries_.clear ();
        places_.clear ();
    }
    std::size_t Count () const noexcept { return entries_.size (); }
    auto begin () const noexcept { return entries_.begin (); }
    auto end () const noexcept { return entries_.end (); }

private:
    // The number of entries where there is no such name.
    std::size_t PlaceOf (std::string_view name) const
    {
        const auto isNamed = [name] (const Entry& entry) { return CuStrIEqual (entry.name, name); };
        if (places_.size () < entries_.size ())
            return static_cast<std::size_t> (std::ranges::find_if (entries_, isNamed) - entries_.begin ());
        for (auto [at, last] = places_.equal_range (CuNameHash () (name)); at != last; ++at)
            if (isNamed (entries_[at->second]))
                return at->second;
        return entries_.size ();
    }

    std::vector<Entry> entries_;
    std::unordered_multimap<std::size_t, std::size_t> places_; // by the names' hashes; complete or not used
};

using CuNameValueList = CuNamedList<std::string>;
