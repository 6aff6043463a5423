// A list of named values: names count without regard to case, and the order of entry is kept.
#pragma once

#include "base/CuStr.h"

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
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
        const auto found = std::find_if (entries_.begin (), entries_.end (),
                                         [&] (const Entry& entry) { return CuStrIEqual (entry.name, name); });
        return found == entries_.end () ? nullptr : &found->value;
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
            *known = std::move (value);
        else
            entries_.push_back ({std::string (name), std::move (value)});
    }

    bool Remove (std::string_view name)
    {
        const auto found = std::find_if (entries_.begin (), entries_.end (),
                                         [&] (const Entry& entry) { return CuStrIEqual (entry.name, name); });
        if (found == entries_.end ())
            return false;
        entries_.erase (found);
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

    void Clear () noexcept { entries_.clear (); }
    std::size_t Count () const noexcept { return entries_.size (); }
    auto begin () const noexcept { return entries_.begin (); }
    auto end () const noexcept { return entries_.end (); }

private:
    std::vector<Entry> entries_;
};

using CuNameValueList = CuNamedList<std::string>;
