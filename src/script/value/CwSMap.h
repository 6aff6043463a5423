// MAP: keys with their values, in the order in which they came.
//
// Entries lie in one array and are linked in map order; from a few entries on, an index of their hashes finds the keys
// whose order is that of equality. Others are compared one by one: objects, as they may change, unless the script asks
// for FastAccess. For all other keys that is only felt in the order: those that come later then stand in front.
//
// A walk through a map may meet changes: what is removed keeps its empty place until the last walk has ended.
#pragma once

#include "base/CuNamedList.h"
#include "script/value/CwSContainer.h"

#include <cstdint>
#include <iterator>
#include <optional>
#include <string>
#include <vector>

class CwSMap : public CwSContainer
{
public:
    static constexpr CwSType type = CwSType::Map;

    struct Entry
    {
        CwSValue key, value;
        std::uint32_t next, previous;
        bool removed;
    };

    // The type of the whole map: CwSTypeDesc::InitMap (CwSType::String, CwSType::Any).
    explicit CwSMap (CwSTypeDesc mapType) : CwSContainer (mapType) {}

    CwSTypeDesc GetKeyType () const noexcept { return GetValueType ().GetKeyType (); }

    std::int64_t GetCount () const noexcept { return count_; }

    // The value of a key that has the key type already: null without a message when there is none. `Get` and the
    // others convert the key first and tell a failure by the flag.
    CwSValue* Find (const CwSValue& key, bool* failed = nullptr)
    {
        // Most keys are texts, and where the first one is a text, all are.
        const bool isText = hashed_ == CwSType::String && key.Is (CwSType::String);
        const std::uint32_t place = isText ? FindText (key.GetText ()) : FindPlace (key, failed);
        return place == none ? nullptr : &entries_[place].value;
    }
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
    public:
        using value_type = Entry;
        using difference_type = std::ptrdiff_t;

        Iterator () noexcept = default;
        Iterator (const CwSMap* map, std::uint32_t place) noexcept : map_ (map), place_ (map->SkipRemoved (place)) {}
        const Entry& operator* () const noexcept { return map_->entries_[place_]; }
        const Entry* operator->() const noexcept { return &map_->entries_[place_]; }
        Iterator& operator++ () noexcept
        {
            place_ = map_->SkipRemoved (map_->entries_[place_].next);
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
        std::uint32_t place_ = none;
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
        CwSRef<CwSMap> map_;
        std::uint32_t place_ = none;
        bool begun_ = false;
    };

    void VisitValues (Visitor& visitor) override;

private:
    static constexpr std::uint32_t none = 0xFFFFFFFF;
    struct Slot
    {
        std::uint32_t hash, place;
    };

    std::uint32_t SkipRemoved (std::uint32_t place) const noexcept
    {
        while (place != none && entries_[place].removed)
            place = entries_[place].next;
        return place;
    }
    std::uint32_t FindPlace (const CwSValue& key, bool* failed);
    std::uint32_t FindText (const CwSText& key) const noexcept;
    void Insert (CwSValue key, CwSValue value);
    void RemovePlace (std::uint32_t place) noexcept;
    void Link (std::uint32_t place, bool atFront) noexcept;
    void Unlink (std::uint32_t place) noexcept;
    void EndWalk () noexcept;
    void BuildIndex ();
    void AddToIndex (std::uint32_t place) noexcept;
    void RemoveFromIndex (std::uint32_t place) noexcept;

    std::vector<Entry> entries_;
    std::vector<Slot> index_;        // open addressing; empty while the map is small or its keys have no hash
    CwSType hashed_ = CwSType::Void; // the type of the keys, where it has a hash
    std::uint32_t first_ = none, last_ = none;
    std::uint32_t free_ = none; // places to use again, linked by `next`
    std::uint32_t count_ = 0;
    std::uint32_t walks_ = 0;
    std::vector<std::uint32_t> emptied_; // places to free when the last walk has ended
    std::int64_t buckets_ = 0;
};

// A map of texts to texts.
class CwSPair : public CwSMap
{
public:
    CwSPair () : CwSMap (CwSTypeDesc::InitMap (CwSType::String, CwSType::String)) {}
};
