#include "script/value/CwSMap.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "script/value/CwSBinary.h"
#include "script/value/CwSDynStruct.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <span>

namespace
{
// Below this, comparing all keys is faster than computing a hash.
constexpr std::size_t indexedFrom = 8;

bool isObject (CwSType type) noexcept
{
    return type == CwSType::Binary || type == CwSType::Struct || type == CwSType::DynStruct;
}

// A "not a number" equals all others. Objects may change while they are keys, and are found by what they were when they
// came; so their hash counts only where the script asks for it.
bool hasHash (const CwSValue& key, bool withObjects) noexcept
{
    const CwSType type = key.GetEffectiveType ();
    switch (type)
    {
    case CwSType::Float: return !std::isnan (key.GetFloat ());
    case CwSType::String:
    case CwSType::Integer:
    case CwSType::Bool:
    case CwSType::Date:
    case CwSType::Time:
    case CwSType::DateTime:
    case CwSType::Version:
    case CwSType::IpAddress:
    case CwSType::IpAddress6: return true;
    default: return withObjects && isObject (type);
    }
}

// Every bit counts: some keys differ in their highest ones only, as numbers read from big-endian data do.
std::uint32_t mix (std::uint64_t number) noexcept
{
    number ^= number >> 32;
    number *= 0x9E3779B97F4A7C15;
    return static_cast<std::uint32_t> (number ^ number >> 32);
}

template <class Parts>
std::uint32_t mixAll (const Parts& parts) noexcept
{
    std::uint64_t hash = 0;
    for (const auto part : parts)
        hash = mix (hash ^ part);
    return static_cast<std::uint32_t> (hash);
}

// Nothing after a message: some objects cannot be compared.
std::optional<bool> isSame (const CwSValue& a, const CwSValue& b)
{
    if (a.GetEffectiveType () == CwSType::String)
        return a.GetText ().Equals (b.GetText ());
    const std::optional<int> order = a.Compare (b);
    return order ? std::optional (*order == 0) : std::nullopt;
}

std::uint32_t hashOf (const CwSValue& key) noexcept
{
    switch (key.GetEffectiveType ())
    {
    case CwSType::String: return key.GetText ().Hash ();
    case CwSType::Version: return mixAll (key.GetVersion ().parts);
    case CwSType::IpAddress6: return mixAll (key.GetIpAddress6 ().groups);
    case CwSType::Float: return mix (std::bit_cast<std::uint64_t> (key.GetFloat () + 0.0)); // -0 is 0
    case CwSType::Binary: return mixAll (std::span (key.Get<CwSBinary> ().Data ()));
    case CwSType::Struct:
    case CwSType::DynStruct:
    {
        std::uint64_t hash = 0;
        for (const CwSValue& member : key.Get<CwSDynStruct> ().Values ())
            if (hasHash (member, false))
                hash = mix (hash ^ hashOf (member));
        return static_cast<std::uint32_t> (hash);
    }
    default: return mix (static_cast<std::uint64_t> (key.GetInteger ()));
    }
}
}

std::uint32_t CwSMap::FindText (const CwSText& key) const noexcept
{
    const std::size_t mask = index_.size () - 1;
    if (index_.empty ())
    {
        std::uint32_t place = SkipRemoved (first_);
        while (place != none && !entries_[place].key.GetText ().Equals (key))
            place = SkipRemoved (entries_[place].next);
        return place;
    }
    const std::uint32_t hash = key.Hash ();
    for (std::size_t i = hash & mask;; i = (i + 1) & mask)
        if (const Slot slot = index_[i];
            slot.place == none || (slot.hash == hash && entries_[slot.place].key.GetText ().Equals (key)))
            return slot.place;
}

std::uint32_t CwSMap::FindPlace (const CwSValue& key, bool* failed)
{
    if (!index_.empty () && key.GetEffectiveType () == hashed_ && hasHash (key, buckets_ > 1))
    {
        const std::uint32_t hash = hashOf (key);
        for (std::size_t i = hash & (index_.size () - 1);; i = (i + 1) & (index_.size () - 1))
        {
            const Slot slot = index_[i];
            if (slot.place == none)
                return none;
            if (slot.hash != hash)
                continue;
            const std::optional<bool> same = isSame (entries_[slot.place].key, key);
            if (!same && failed)
                *failed = true;
            if (same.value_or (true))
                return same ? slot.place : none;
        }
    }
    for (std::uint32_t place = SkipRemoved (first_); place != none; place = SkipRemoved (entries_[place].next))
    {
        const std::optional<int> order = entries_[place].key.Compare (key);
        if (order && *order == 0)
            return place;
        if (!order)
        {
            if (failed)
                *failed = true;
            return none;
        }
    }
    return none;
}

void CwSMap::AddToIndex (std::uint32_t place) noexcept
{
    const std::uint32_t hash = hashOf (entries_[place].key);
    std::size_t i = hash & (index_.size () - 1);
    while (index_[i].place != none)
        i = (i + 1) & (index_.size () - 1);
    index_[i] = {hash, place};
}

void CwSMap::BuildIndex ()
{
    std::size_t size = 2 * indexedFrom;
    while (size < 2 * entries_.size ())
        size *= 2;
    index_.assign (size, {0, none});
    for (std::uint32_t place = SkipRemoved (first_); place != none; place = SkipRemoved (entries_[place].next))
        AddToIndex (place);
}

void CwSMap::Insert (CwSValue key, CwSValue value)
{
    // With ANY as key type, the first key decides: no search with another type gets past it.
    if (const CwSType type = key.GetEffectiveType ();
        (count_ == 0 && type != hashed_) || !hasHash (key, buckets_ > 1))
    {
        hashed_ = hasHash (key, buckets_ > 1) ? type : CwSType::Void;
        index_.clear ();
    }

    std::uint32_t place = free_;
    if (place != none)
    {
        free_ = entries_[place].next;
        entries_[place] = {std::move (key), std::move (value), none, none, false};
    }
    else
    {
        place = static_cast<std::uint32_t> (entries_.size ());
        entries_.push_back ({std::move (key), std::move (value), none, none, false});
    }
    Link (place, buckets_ > 1);
    ++count_;

    if (!index_.empty () && 4 * entries_.size () <= 3 * index_.size ())
        AddToIndex (place);
    else if (entries_.size () >= indexedFrom && hashed_ != CwSType::Void)
        BuildIndex ();
}

void CwSMap::Link (std::uint32_t place, bool atFront) noexcept
{
    Entry& entry = entries_[place];
    entry.previous = atFront ? none : last_;
    entry.next = atFront ? first_ : none;
    (entry.previous == none ? first_ : entries_[entry.previous].next) = place;
    (entry.next == none ? last_ : entries_[entry.next].previous) = place;
}

void CwSMap::Unlink (std::uint32_t place) noexcept
{
    Entry& entry = entries_[place];
    (entry.previous == none ? first_ : entries_[entry.previous].next) = entry.next;
    (entry.next == none ? last_ : entries_[entry.next].previous) = entry.previous;
    entry.next = std::exchange (free_, place);
}

void CwSMap::RemoveFromIndex (std::uint32_t place) noexcept
{
    if (index_.empty ())
        return;
    const std::size_t mask = index_.size () - 1;
    std::size_t gap = hashOf (entries_[place].key) & mask;
    while (index_[gap].place != place)
        gap = (gap + 1) & mask;

    // Whoever stands further from its own slot than the gap moves up, so that no search ends too early.
    for (std::size_t i = (gap + 1) & mask; index_[i].place != none; i = (i + 1) & mask)
        if (((i - index_[i].hash) & mask) >= ((i - gap) & mask))
        {
            index_[gap] = index_[i];
            gap = i;
        }
    index_[gap] = {0, none};
}

void CwSMap::RemovePlace (std::uint32_t place) noexcept
{
    RemoveFromIndex (place);
    Entry& entry = entries_[place];
    entry.removed = true;
    --count_;
    if (walks_ == 0)
        Unlink (place);
    else
        emptied_.push_back (place);
    // What they free may look at this map, which is in order by now.
    const CwSValue key = std::move (entry.key), value = std::move (entry.value);
}

void CwSMap::EndWalk () noexcept
{
    if (--walks_ != 0)
        return;
    for (const std::uint32_t place : emptied_)
        Unlink (place);
    emptied_.clear ();
}

CwSValue* CwSMap::GetValueAddress (CwSValue key, bool& failed)
{
    if (CwSValue::ConvertToType (0, key, GetKeyType ()))
        return Find (key, &failed);
    failed = true;
    return nullptr;
}

CwSValue* CwSMap::GetString (std::string_view key)
{
    const CuMsgSuppress quiet;
    bool failed = false;
    return GetValueAddress (CwSValue::String (key), failed);
}

bool CwSMap::Set (CwSValue key, CwSValue value)
{
    if (!CwSValue::ConvertToType (0, key, GetKeyType ()) || !CwSValue::ConvertToType (0, value, GetElementType ()))
        return false;
    bool failed = false;
    if (CwSValue* const known = Find (key, &failed))
        *known = std::move (value);
    else if (!failed)
        Insert (std::move (key), std::move (value));
    return !failed;
}

void CwSMap::SetString (std::string_view key, std::string_view value)
{
    const CuMsgSuppress quiet;
    Set (CwSValue::String (key), CwSValue::String (value));
}

bool CwSMap::Remove (CwSValue key, bool* removed)
{
    if (removed)
        *removed = false;
    if (count_ == 0)
        return true;
    if (!CwSValue::ConvertToType (0, key, GetKeyType ()))
        return false;
    bool failed = false;
    const std::uint32_t place = FindPlace (key, &failed);
    if (place == none)
        return !failed;
    RemovePlace (place);
    if (removed)
        *removed = true;
    return true;
}

void CwSMap::Clear () noexcept
{
    if (walks_ != 0)
    {
        for (std::uint32_t place = SkipRemoved (first_); place != none; place = SkipRemoved (entries_[place].next))
            RemovePlace (place);
        return;
    }
    const std::vector<Entry> removed = std::move (entries_);
    entries_.clear ();
    index_.clear ();
    first_ = last_ = free_ = none;
    count_ = 0;
}

bool CwSMap::AddMap (const CwSMap& other, AddMode mode)
{
    if (&other == this)
        return true;
    for (const Entry& entry : other)
    {
        CwSValue key = entry.key, value = entry.value;
        if (!CwSValue::ConvertToType (0, key, GetKeyType ()) ||
            !CwSValue::ConvertToType (0, value, GetElementType ()))
            return false;
        bool failed = false;
        const std::uint32_t place = FindPlace (key, &failed);
        if (failed)
            return false;
        if (place != none && mode == AddMode::Replace)
            entries_[place].value = std::move (value);
        if (place != none && mode != AddMode::ReplaceAtEnd)
            continue;
        if (place != none)
            RemovePlace (place);
        Insert (std::move (key), std::move (value));
    }
    return true;
}

bool CwSMap::CopyFrom (const CwSMap& source, CwSCopyFor whom)
{
    if (&source == this)
        return true;
    Clear ();
    if (!FastAccess (source.buckets_))
        return false;
    for (const Entry& entry : source)
    {
        CwSValue key, value;
        if (!key.CopyFrom (entry.key, whom) || !value.CopyFrom (entry.value, whom) ||
            !Set (std::move (key), std::move (value)))
            return false;
    }
    return true;
}

bool CwSMap::FastAccess (std::int64_t buckets)
{
    CwSValue test = CwSValue::Default (GetKeyType ());
    if (!CwSValue::ConvertToType (0, test, CwSType::String))
        return CuFail (15971,
                       {"Diese Funktion kann nur für Maps aufgerufen werden, deren Schlüssel-Datentyp mit String "
                        "kompatibel ist.",
                        "This function may only be called for maps whose key data type is compatible to String."});
    buckets_ = buckets > 1 ? buckets : 0;
    if (const CwSType type = count_ ? begin ()->key.GetEffectiveType () : CwSType::Void; isObject (type))
    {
        hashed_ = buckets_ ? type : CwSType::Void;
        index_.clear ();
        if (buckets_ && entries_.size () >= indexedFrom)
            BuildIndex ();
    }
    return true;
}

CuNameValueList CwSMap::ToNameValueList () const
{
    CuNameValueList list;
    for (const Entry& entry : *this)
        list.Set (entry.key.GetString (), std::string (entry.value.GetString ()));
    return list;
}

void CwSMap::FromNameValueList (const CuNameValueList& list)
{
    Clear ();
    for (const auto& [name, value] : list)
        SetString (name, value);
}

std::optional<std::string> CwSMap::PlainString (std::string_view equal, std::string_view delimiter) const
{
    std::string joined;
    for (const Entry& entry : *this)
    {
        const std::optional<std::string> key = entry.key.FormatPlain (), value = entry.value.FormatPlain ();
        if (!key || !value)
            return std::nullopt;
        if (&entry != &*begin ())
            joined += delimiter;
        ((joined += *key) += equal) += *value;
    }
    return joined;
}

CwSMap::Walk::Walk (CwSMap& map) noexcept : map_ (&map)
{
    ++map.walks_;
}

CwSMap::Walk::~Walk ()
{
    map_->EndWalk ();
}

const CwSMap::Entry* CwSMap::Walk::Next () noexcept
{
    if (place_ != none || !begun_)
        place_ = map_->SkipRemoved (begun_ ? map_->entries_[place_].next : map_->first_);
    begun_ = true;
    return place_ == none ? nullptr : &map_->entries_[place_];
}

void CwSMap::VisitValues (Visitor& visitor)
{
    for (std::uint32_t place = SkipRemoved (first_); place != none; place = SkipRemoved (entries_[place].next))
    {
        visitor.Visit (entries_[place].key);
        visitor.Visit (entries_[place].value);
    }
}
