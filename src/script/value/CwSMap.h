// MAP: keys with their values, in the order in which they came.
//
// Entries lie in one row; from a few entries on, an index of their hashes finds the keys whose order is that of
// equality. Others are compared one by one: objects, as they may change, unless the script asks for FastAccess. For all
// other keys that is only felt in the order: those that come later then stand in front, and the row holds the map from
// its end.
//
// A removed entry leaves a gap. When there are more gaps than entries, they are closed; walks that are under way go on
// where they were.
#pragma once

#include "base/CuNamedList.h"
#include "script/value/CwSContainer.h"
#include "script/value/CwSMapIndex.h"
#include "script/value/CwSValueRow.h"

#include <cstdint>
#include <iterator>
#include <optional>
#include <span>
#include <string>

class CwSMap : public CwSContainer
{
public:
    static constexpr CwSType type = CwSType::Map;

    struct Entry
    {
        CwSValue key, value;

        bool IsGap () const noexcept { return key.GetType () == CwSType::Void; }
    };

    // The type of the whole map: CwSTypeDesc::InitMap (CwSType::String, CwSType::Any).
    explicit CwSMap (CwSTypeDesc mapType) : CwSContainer (mapType) {}

    CwSTypeDesc GetKeyType () const noexcept { return GetValueType ().GetKeyType (); }

    std::int64_t GetCount () const noexcept { return count_; }

    // The value of a key that has the key type already: null without a message when there is none. `Get` and the
    // others convert the key first and tell a failure by the flag.
    CwSValue* Find (const CwSValue& key, bool* failed = nullptr) { return ValueAt (FindPlace (key, failed)); }

    // The same for a map with keys of just this type.
    CwSValue* FindText (const CwSText& key) noexcept
    {
        // Scripts look for a key more than once in a row: to see whether it is there, to read and to change its value.
        return &key == lastText_ ? &Entries ()[lastFound_].value : SearchText (key);
    }
    CwSValue* FindFloat (double key);

    // The same for a map whose keys are numbers inside, as dates are.
    CwSValue* FindNumber (std::int64_t key) const noexcept { return ValueAt (SearchNumber (key)); }
    static constexpr bool IsNumberInside (CwSType type) noexcept
    {
        return type == CwSType::Integer || type == CwSType::Bool || type == CwSType::Date || type == CwSType::Time ||
               type == CwSType::DateTime || type == CwSType::IpAddress;
    }

    // For a key that is not there yet, both of the map's types.
    CwSValue& Add (CwSValue key, CwSValue value);

    CwSValue* GetValueAddress (CwSValue key, bool& failed);
    CwSValue* GetString (std::string_view key);

    bool Set (CwSValue key, CwSValue value);
    void SetString (std::string_view key, std::string_view value); // in a map of texts

    bool Remove (CwSValue key, bool* removed = nullptr); // a key that is not there is no failure
    void Clear () noexcept;

    enum class AddMode
    {
        Keep,
        Replace,
        ReplaceAtEnd
    };
    bool AddMap (const CwSMap& other, AddMode mode);
    bool CopyFrom (const CwSMap& source, CwSCopyFor whom = CwSCopyFor::AnyThread);

    // Above 1, keys that come from now on stand in front. False after a message for keys without a text.
    bool FastAccess (std::int64_t buckets);

    bool SortByValueLen (bool ascending); // by the length of the texts, then by the texts

    CuNameValueList ToNameValueList () const; // of a map of texts
    void FromNameValueList (const CuNameValueList& list);
    std::optional<std::string> PlainString (std::string_view equal, std::string_view delimiter) const;

    // For loops that run no script code and change nothing: for (const CwSMap::Entry& entry : map)
    class Iterator
    {
        using Place = CwSMapIndex::Place;

    public:
        using value_type = Entry;
        using difference_type = std::ptrdiff_t;

        Iterator () noexcept = default;
        Iterator (const CwSMap* map, Place place) noexcept : map_ (map), place_ (place) {}
        const Entry& operator* () const noexcept { return map_->Entries ()[place_]; }
        const Entry* operator->() const noexcept { return &**this; }
        Iterator& operator++ () noexcept
        {
            place_ = map_->SkipGaps (place_ + map_->step_);
            return *this;
        }
        Iterator operator++ (int) noexcept
        {
            const Iterator old = *this;
            ++*this;
            return old;
        }
        bool operator== (const Iterator& other) const noexcept { return place_ == other.place_; }

    private:
        const CwSMap* map_ = nullptr;
        Place place_ = none;
    };
    Iterator begin () const noexcept { return {this, first_}; }
    Iterator end () const noexcept { return {this, none}; }

    // A walk that a script's own code may interrupt, as FOR EACH does. It keeps the map alive, and ends when it is
    // destroyed; as an object it can lie in a value of the engine.
    class Walk : public CwSRefVar
    {
    public:
        static constexpr CwSType type = CwSType::Hidden;

        explicit Walk (CwSMap& map) noexcept;
        ~Walk () override;
        const Entry* Next () noexcept; // null at the end

    private:
        friend CwSMap;
        CwSRef<CwSMap> map_;
        Walk* other_;             // through the same map
        CwSMapIndex::Place next_; // where to look for the next entry
    };

    void VisitValues (Visitor& visitor) override;

private:
    using Place = CwSMapIndex::Place;
    static constexpr Place none = CwSMapIndex::none;

    Entry* Entries () const noexcept
    {
        static_assert (sizeof (Entry) == 2 * sizeof (CwSValue));
        return reinterpret_cast<Entry*> (const_cast<CwSValue*> (row_.data ()));
    }
    Place GetSize () const noexcept { return static_cast<Place> (row_.size () / 2); } // with gaps
    CwSValue* ValueAt (Place place) const noexcept { return place == none ? nullptr : &Entries ()[place].value; }
    Place SkipGaps (Place place) const noexcept
    {
        const auto size = static_cast<std::uint32_t> (GetSize ());
        while (static_cast<std::uint32_t> (place) < size && Entries ()[place].IsGap ())
            place += step_;
        return static_cast<std::uint32_t> (place) < size ? place : none;
    }
    template <class IsWanted>
    Place Search (IsWanted isWanted) const;
    CwSValue* Remember (Place found) noexcept;
    CwSValue* SearchText (const CwSText& key) noexcept;
    [[gnu::noinline]] CwSValue* SearchEqualText (const CwSText& key) noexcept;
    Place SearchNumber (std::int64_t key) const noexcept;
    Place SearchFloat (double key) const noexcept;
    Place FindPlace (const CwSValue& key, bool* failed);
    void RemovePlace (Place place);
    void Arrange (std::span<const Place> places, Place step);
    void BuildIndex ();

    CwSValueRow row_; // key, value, key, value
    CwSMapIndex index_;
    const CwSText* lastText_ = nullptr; // the key that was found last, if it is a text
    Place lastFound_ = none;
    Place first_ = none;
    Place step_ = 1; // from an entry to the next one in the map's order
    std::uint32_t count_ = 0;
    CwSType hashed_ = CwSType::Void; // the type of the keys, where it has a hash
    std::int64_t buckets_ = 0;
    Walk* walks_ = nullptr;
};

// A map of texts to texts.
class CwSPair : public CwSMap
{
public:
    CwSPair () : CwSMap (CwSTypeDesc::InitMap (CwSType::String, CwSType::String)) {}
};
