/*
 * Keeps the entries of a script map in one row of alternating keys and values and finds them by
 * hash, by address or by comparison. A lookup through FindPlace picks the search by key type:
 * hashed_ names the type whose hash can be relied on, and Void there means comparing one by one.
 * Add appends without looking for duplicates, so Set and AddMap search first. Removal leaves a
 * gap, and Arrange later closes the gaps, giving new places to the index and to the walks under
 * way. The text found last is remembered by address, and that memory must be dropped whenever its
 * entry goes or moves.
 */
#include "script/value/CwSMap.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "script/value/CwSBinary.h"
#include "script/value/CwSDynStruct.h"
#include "script/value/CwSPiece.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <span>

namespace
{
// Below this, comparing all keys is faster than computing a hash.
constexpr std::size_t indexedFrom = 8;

// These types hold contents of their own that a script can change while the object serves as a
// key.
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

// The highest bits of the result depend on all of the number.
std::uint32_t mix (std::uint64_t number) noexcept
{
    // The product wraps at 64 bits, and the shift keeps its upper half.
    return number * 0x9E3779B97F4A7C15 >> 32;
}

std::uint32_t hashOf (double key) noexcept
{
    // Both zeros compare equal but differ in their sign bit; adding 0.0 turns -0 into 0, so equal
    // keys get equal hashes.
    return mix (std::bit_cast<std::uint64_t> (key + 0.0)); // -0 is 0
}

template <class Parts>
std::uint32_t mixAll (const Parts& parts) noexcept
{
    // Each part is mixed with the result so far, so the order counts: 1, 2 and 2, 1 go through
    // different steps.
    std::uint64_t hash = 0;
    for (const auto part : parts)
        hash = mix (hash ^ part);
    return static_cast<std::uint32_t> (hash);
}

std::uint32_t hashOf (const CwSValue& key) noexcept
{
    switch (key.GetEffectiveType ())
    {
    case CwSType::String: return key.GetText ().Hash ();
    case CwSType::Version: return mixAll (key.GetVersion ().parts);
    case CwSType::IpAddress6: return mixAll (key.GetIpAddress6 ().groups);
    case CwSType::Float: return hashOf (key.GetFloat ());
    case CwSType::Binary: return mixAll (std::span (key.Get<CwSBinary> ().Data ()));
    case CwSType::Struct:
    case CwSType::DynStruct:
    {
        std::uint64_t hash = 0;
        // Members without a reliable hash, such as a "not a number" or a nested object, are left
        // out. Structs that differ only there share a hash, and the comparison after the index
        // lookup tells them apart.
        for (const CwSValue& member : key.Get<CwSDynStruct> ().Values ())
            if (hasHash (member, false))
                hash = mix (hash ^ hashOf (member));
        return static_cast<std::uint32_t> (hash);
    }
    // Types that are numbers inside end here. SearchNumber and Add compute the same mix directly,
    // so the three must stay alike.
    default: return mix (static_cast<std::uint64_t> (key.GetInteger ()));
    }
}
}

// Goes through the row from its start, whatever the map's own order is. That is enough for an
// exact match, as a key should be there only once. Gaps are passed over before isWanted sees them,
// as their key has no usable value.
template <class IsWanted>
CwSMap::Place CwSMap::Search (IsWanted isWanted) const
{
    const Entry* const entries = Entries ();
    for (Place place = 0, size = GetSize (); place < size; ++place)
        if (!entries[place].IsGap () && isWanted (place))
            return place;
    return none;
}

// FindText trusts the pair kept here: if the address of the text matches, it takes the value at
// lastFound_ without another look. Both must therefore come from the same entry. The place is
// stored rather than a pointer to the entry, so it still holds when the row grows. Only for maps
// whose keys are texts.
CwSValue* CwSMap::Remember (Place found) noexcept
{
    if (found == none)
        return nullptr;
    Entry& entry = Entries ()[found];
    lastFound_ = found;
    lastText_ = &entry.key.GetText ();
    return &entry.value;
}

// Most texts that scripts look for came from the same place as the key, and are the very same object.
CwSValue* CwSMap::SearchText (const CwSText& key) noexcept
{
    // This first pass compares addresses only and reads no text. With an index, a single candidate
    // for the hash is tried. A miss proves nothing yet, as an equal text may be another object, so
    // SearchEqualText follows.
    if (!index_.IsThere ())
    {
        for (Place place = 0, size = GetSize (); place < size; ++place)
            if (!Entries ()[place].IsGap () && &Entries ()[place].key.GetText () == &key)
                return Remember (place);
    }
    else if (const Place likely = index_.First (key.Hash ());
             likely != none && &Entries ()[likely].key.GetText () == &key)
        return Remember (likely);
    return SearchEqualText (key);
}

CwSValue* CwSMap::SearchEqualText (const CwSText& key) noexcept
{
    const Entry* const entries = Entries ();
    const std::uint32_t hash = key.Hash ();
    const auto isEqual = [&] (Place place)
    {
        const CwSText& text = entries[place].key.GetText ();
        return CwSIsSameText (text, key) || text.Equals (key);
    };
    // Without an index the hashes are compared first, so that texts are compared in full only when
    // those agree.
    return Remember (index_.IsThere ()
                         ? index_.Find (hash, isEqual)
                         : Search ([&] (Place place)
                                   { return entries[place].key.GetText ().Hash () == hash && isEqual (place); }));
}

// Only for maps where hashed_ is a type that is a number inside: keys are compared as plain
// integers, without their type.
CwSMap::Place CwSMap::SearchNumber (std::int64_t key) const noexcept
{
    const Entry* const entries = Entries ();
    const auto isWanted = [&] (Place place) { return entries[place].key.GetInteger () == key; };
    return index_.IsThere () ? index_.Find (mix (key), isWanted) : Search (isWanted);
}

// A "not a number" would never match with ==, so callers keep it out. The two zeros match here as
// they do in hashOf.
CwSMap::Place CwSMap::SearchFloat (double key) const noexcept
{
    const Entry* const entries = Entries ();
    const auto isWanted = [&] (Place place) { return entries[place].key.GetFloat () == key; };
    return index_.IsThere () ? index_.Find (hashOf (key), isWanted) : Search (isWanted);
}

CwSValue* CwSMap::FindFloat (double key)
{
    // Any other case goes to Find, where Compare decides, as when the map holds keys without a
    // reliable hash.
    return hashed_ == CwSType::Float && !std::isnan (key) ? ValueAt (SearchFloat (key))
                                                          : Find (CwSValue::Float (key));
}

// Gives the place of a key that already has the key type, or none. The flag is only ever set,
// never cleared, so callers start it with false; without it a failed comparison looks like a
// missing key.
CwSMap::Place CwSMap::FindPlace (const CwSValue& key, bool* failed)
{
    const Entry* const entries = Entries ();
    if (const CwSType type = key.GetEffectiveType (); type == hashed_ && hasHash (key, buckets_ > 1))
    {
        // SearchText gives the address of the value, but each hit passes through Remember, so
        // lastFound_ is the place that belongs to it.
        if (type == CwSType::String)
            return SearchText (key.GetText ()) ? lastFound_ : none;
        if (type == CwSType::Float)
            return SearchFloat (key.GetFloat ());
        if (IsNumberInside (type))
            return SearchNumber (key.GetInteger ());
        if (index_.IsThere ())
        {
            // A failed comparison answers true to stop the search at once; the flag then keeps
            // that stop from being taken for a hit.
            bool hasFailed = false;
            const Place found = index_.Find (hashOf (key),
                                             [&] (Place place)
                                             {
                                                 const std::optional<int> order = entries[place].key.Compare (key);
                                                 hasFailed = !order;
                                                 return hasFailed || *order == 0;
                                             });
            if (hasFailed && failed)
                *failed = true;
            return hasFailed ? none : found;
        }
    }
    // Reached when the key's type is not the hashed one, when the key has no hash, or when there
    // is no index for a type without a search of its own. The walk follows the map's order, so the
    // first equal entry in that order wins.
    for (Place place = first_; place != none; place = SkipGaps (place + step_))
    {
        const std::optional<int> order = entries[place].key.Compare (key);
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

// Needs keys that all have a hash, which a hashed_ other than Void stands for. The row stays as it
// is; the index holds hashes and places.
void CwSMap::BuildIndex ()
{
    index_.Clear ();
    for (Place place = first_; place != none; place = SkipGaps (place + step_))
    {
        index_.MakeRoom ();
        index_.Add (hashOf (Entries ()[place].key), place);
    }
}

CwSValue& CwSMap::Add (CwSValue key, CwSValue value)
{
    const CwSType type = key.GetEffectiveType ();
    // A key of the hashed type needs no further check, except a float, which may be "not a
    // number", and an object, whose hash depends on FastAccess.
    if (type != hashed_ || type == CwSType::Float || isObject (type))
    {
        // With ANY as key type, the first key decides: no search with another type gets past it.
        const bool isHashed = hasHash (key, buckets_ > 1);
        // An empty map takes on the type of the new key. A key without a hash turns hashing off
        // for the whole map: after a "not a number" among floats, all keys are compared one by
        // one.
        if ((count_ == 0 && type != hashed_) || !isHashed)
        {
            hashed_ = isHashed ? type : CwSType::Void;
            index_.Clear ();
        }
    }
    // The hash must be computed before the key is moved into the row.
    std::uint32_t hash = 0;
    if (index_.IsThere ())
    {
        index_.MakeRoom ();
        hash = IsNumberInside (type) ? mix (static_cast<std::uint64_t> (key.GetInteger ())) : hashOf (key);
    }

    const Place place = GetSize ();
    row_.AddTwo (std::move (key), std::move (value));
    ++count_;
    // New entries stand at the end of the row in both directions. With step -1 the map is read
    // from that end, so the newest entry becomes the first: places 0, 1, 2 are walked as 2, 1, 0.
    if (first_ == none || step_ < 0)
        first_ = place;
    // The eighth entry brings the index, which takes in all entries at once; from then on each new
    // one is added singly.
    if (index_.IsThere ())
        index_.Add (hash, place);
    else if (count_ >= indexedFrom && hashed_ != CwSType::Void)
        BuildIndex ();
    // The reference points into the row, so it should not be kept across a further Add or a
    // removal.
    return Entries ()[place].value;
}

// The entries that are left, and how they lie in the row from now on. A walk goes on behind the entry where it is; if
// that one has been removed, behind the one before.
void CwSMap::Arrange (std::span<const Place> places, Place step)
{
    // Maps each old place to its new one, with none for entries that are dropped. Of four entries,
    // keeping 0, 2 and 3 gives 0, none, 1, 2.
    std::vector<Place> moved (GetSize (), none);
    CwSValueRow row;
    row.Reserve (2 * places.size ());
    for (const Place place : places)
    {
        Entry& entry = Entries ()[place];
        moved[place] = static_cast<Place> (row.size () / 2);
        row.Add (std::move (entry.key));
        row.Add (std::move (entry.value));
    }
    const auto newPlace = [&] (Place place) { return moved[place]; };
    const Place start = step > 0 ? 0 : static_cast<Place> (places.size ()) - 1;
    for (Walk* walk = walks_; walk; walk = walk->other_)
    {
        // Going back by the old step finds the entry the walk gave last, so step_ may change only
        // after this loop. If a walk has given place 2 of 0 to 3, and 1 and 2 are then removed, it
        // steps back to 0 and goes on at 1, where old place 3 now lies. With nothing left before
        // it, it begins at the start.
        Place last = walk->next_ - step_;
        while (std::cmp_less (last, moved.size ()) && last >= 0 && moved[last] == none)
            last -= step_;
        walk->next_ = std::cmp_less (last, moved.size ()) && last >= 0 ? moved[last] + step : start;
    }
    index_.Renumber (newPlace);
    row_.Swap (row);
    // Clearing the text is enough, as lastFound_ counts only while the text matches.
    lastText_ = nullptr;
    step_ = step;
    first_ = places.empty () ? none : start;
}

void CwSMap::RemovePlace (Place place)
{
    Entry& entry = Entries ()[place];
    // The index finds its entry by hash, so this has to happen while the key is still in place.
    if (index_.IsThere ())
        index_.Remove (hashOf (entry.key), place);
    // What they free may look at this map, which is in order by then.
    const CwSValue key = std::move (entry.key), value = std::move (entry.value);
    // The text may be freed now, and another one could later get the same address and be taken for
    // this key.
    if (place == lastFound_)
        lastText_ = nullptr;
    if (place == first_)
        first_ = SkipGaps (place + step_);
    --count_;

    constexpr std::uint32_t few = 8;
    // Closing gaps costs a pass over the whole row, so it waits until they outnumber the entries
    // by more than 8: with 10 entries left, a row of 28 places stays and one of 29 is closed up.
    if (std::cmp_less_equal (GetSize (), 2 * count_ + few))
        return;
    std::vector<Place> left;
    left.reserve (count_);
    for (Place each = 0; each < GetSize (); ++each)
        if (!Entries ()[each].IsGap ())
            left.push_back (each);
    Arrange (left, step_);
}

// Null with the flag unset means that the key is missing; with the flag set, the conversion or the
// comparison failed. The caller has to start the flag with false.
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
    // Both conversions come before the search, so a value that does not fit leaves the map
    // unchanged.
    if (!CwSValue::ConvertToType (0, key, GetKeyType ()) || !CwSValue::ConvertToType (0, value, GetElementType ()))
        return false;
    bool failed = false;
    // After a failed comparison nobody knows whether the key is there, so it is not added; it
    // might end up in the map twice.
    if (CwSValue* const known = Find (key, &failed))
        *known = std::move (value);
    else if (!failed)
        Add (std::move (key), std::move (value));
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
    // In an empty map no key can be found, so even one that cannot be converted is no failure.
    if (count_ == 0)
        return true;
    if (!CwSValue::ConvertToType (0, key, GetKeyType ()))
        return false;
    bool failed = false;
    const Place place = FindPlace (key, &failed);
    if (place == none)
        return !failed;
    RemovePlace (place);
    if (removed)
        *removed = true;
    return true;
}

void CwSMap::Clear () noexcept
{
    // The old entries are destroyed last, when the index, the count and the walks already describe
    // an empty map.
    const CwSValueRow removed = std::move (row_);
    index_.Clear ();
    lastText_ = nullptr;
    first_ = none;
    count_ = 0;
    // A forward walk starts again at place 0 and so meets entries that are added later; a backward
    // one ends.
    for (Walk* walk = walks_; walk; walk = walk->other_)
        walk->next_ = step_ > 0 ? 0 : none;
}

bool CwSMap::AddMap (const CwSMap& other, AddMode mode)
{
    if (&other == this)
        return true;
    // With identical types a known key needs no conversion, and its value is replaced where it
    // stands.
    const bool isSame = GetValueType ().IsIdentical (other.GetValueType ());
    for (const Entry& entry : other)
    {
        if (CwSValue* const known = isSame && mode == AddMode::Replace ? Find (entry.key) : nullptr)
        {
            *known = entry.value;
            continue;
        }
        CwSValue key = entry.key, value = entry.value;
        if (!CwSValue::ConvertToType (0, key, GetKeyType ()) ||
            !CwSValue::ConvertToType (0, value, GetElementType ()))
            return false;
        bool failed = false;
        const Place place = FindPlace (key, &failed);
        if (failed)
            return false;
        if (place != none && mode == AddMode::Replace)
            *ValueAt (place) = std::move (value);
        if (place != none && mode != AddMode::ReplaceAtEnd)
            continue;
        // Removing and adding again gives the entry the position of a new one. The place must not
        // be used afterwards, as RemovePlace may close gaps and renumber. Entries taken over
        // before a later failure stay.
        if (place != none)
            RemovePlace (place);
        Add (std::move (key), std::move (value));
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
    // A default value stands in for the keys, so the answer depends on the key type alone and is
    // the same for an empty map.
    CwSValue test = CwSValue::Default (GetKeyType ());
    if (!CwSValue::ConvertToType (0, test, CwSType::String))
        return CuFail (15971,
                       {"Diese Funktion kann nur für Maps aufgerufen werden, deren Schlüssel-Datentyp mit String "
                        "kompatibel ist.",
                        "This function may only be called for maps whose key data type is compatible to String."});
    buckets_ = buckets > 1 ? buckets : 0;
    // When the direction changes, the row is turned round so that the order of existing entries
    // stays: a, b, c becomes c, b, a and is read from its end. Only later entries stand in front.
    if (const Place step = buckets_ ? -1 : 1; step != step_)
    {
        std::vector<Place> places;
        for (Place place = GetSize () - 1; place >= 0; --place)
            if (!Entries ()[place].IsGap ())
                places.push_back (place);
        Arrange (places, step);
    }
    // Objects alone gain or lose their hash by this call; the index of other keys was already
    // renumbered by Arrange.
    if (const CwSType type = count_ ? begin ()->key.GetEffectiveType () : CwSType::Void; isObject (type))
    {
        hashed_ = buckets_ ? type : CwSType::Void;
        index_.Clear ();
        if (buckets_ && count_ >= indexedFrom)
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

// Entries go in one by one through SetString, so a name that occurs again overwrites the earlier
// value, and one that cannot be converted is left out silently.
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
        // The delimiter goes before each entry but the first, so "=" and ";" give a=1;b=2 with
        // none at the end.
        if (&entry != &*begin ())
            joined += delimiter;
        ((joined += *key) += equal) += *value;
    }
    return joined;
}

// Enters itself in the map's chain so that Arrange and Clear can correct next_. In a map without
// entries it starts at the end of the row, the very place where the next Add puts its entry.
CwSMap::Walk::Walk (CwSMap& map) noexcept
    : map_ (&map), other_ (std::exchange (map.walks_, this)), next_ (map.first_ == none ? map.GetSize () : map.first_)
{
}

CwSMap::Walk::~Walk ()
{
    // Following the address of each link lets the head of the chain and a later walk be taken out
    // in the same way.
    Walk** place = &map_->walks_;
    while (*place != this)
        place = &(*place)->other_;
    *place = other_;
}

const CwSMap::Entry* CwSMap::Walk::Next () noexcept
{
    // Gaps are skipped at the time of the call, so entries removed since the last one are not
    // given. At the end next_ stays where it is, and a forward walk can still find an entry
    // appended afterwards.
    const Place place = map_->SkipGaps (next_);
    if (place == none)
        return nullptr;
    next_ = place + map_->step_;
    const Entry& entry = map_->Entries ()[place];
    if (map_->hashed_ == CwSType::String) // most walks look at the value next
    {
        map_->lastFound_ = place;
        map_->lastText_ = &entry.key.GetText ();
    }
    return &entry;
}

void CwSMap::VisitValues (Visitor& visitor)
{
    // Keys are shown as well as values, since objects may be either; gaps are passed over.
    for (Place place = first_; place != none; place = SkipGaps (place + step_))
    {
        visitor.Visit ({&Entries ()[place].key, 1});
        visitor.Visit ({&Entries ()[place].value, 1});
    }
}
