#include "script/value/CwSTypeDesc.h"

#include "base/CuDepthGuard.h"
#include "base/CuFail.h"
#include "base/CuMemPool.h"
#include "base/CuStr.h"
#include "script/value/CwSArray.h"
#include "script/value/CwSList.h"
#include "script/value/CwSMap.h"
#include "script/value/CwSStruct.h"
#include "script/value/CwSStructMan.h"
#include "script/value/CwSTable.h"

#include <algorithm>
#include <limits>
#include <mutex>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace
{
template <std::size_t index>
constexpr CwSTypeDetail plainType ()
{
    constexpr bool generic = index >= CwSTypeCount;
    constexpr CwSType type = static_cast<CwSType> (index % CwSTypeCount);
    constexpr bool valueList = type == CwSType::ValueList && !generic;
    return {.type = type,
            .generic = generic,
            .neverIdentical = generic,
            .holdsAny = valueList,
            .element = valueList ? &CwSPlainTypes[static_cast<int> (CwSType::Any)] : nullptr,
            .identity = &CwSPlainTypes[index]};
}

template <std::size_t... indexes>
constexpr std::array<CwSTypeDetail, sizeof...(indexes)> plainTypes (std::index_sequence<indexes...>)
{
    return {plainType<indexes> ()...};
}

bool sameMembers (std::span<const CwSMember> a, std::span<const CwSMember> b) noexcept
{
    return std::ranges::equal (a, b,
                               [] (const CwSMember& x, const CwSMember& y)
                               { return x.name == y.name && &x.type.Detail () == &y.type.Detail (); });
}

// From the first capital on, unless the name begins with one.
std::string_view shortName (std::string_view name) noexcept
{
    const auto capital = std::ranges::find_if (name, [] (char c) { return CuToLower (c) != c; }) - name.begin ();
    return capital == 0 ? std::string_view () : name.substr (capital);
}
}

constinit const std::array<CwSTypeDetail, 2 * CwSTypeCount> CwSPlainTypes =
    plainTypes (std::make_index_sequence<2 * CwSTypeCount> ());

// All types that have details, each once. They are never freed, since values anywhere may point at them.
class CwSTypeTable
{
public:
    static CwSTypeTable& Get ()
    {
        static CwSTypeTable& table = *new CwSTypeTable;
        return table;
    }

    CwSTypeDesc Find (const CwSTypeDetail& wanted)
    {
        const std::lock_guard lock (mutex_);
        return CwSTypeDesc (FindLocked (wanted));
    }

    // For structures with so many members that looking through them takes longer.
    int FindMember (const CwSTypeDetail& detail, std::string_view member)
    {
        const std::lock_guard lock (mutex_);
        auto& places = places_[&detail];
        const std::size_t unknown = places.empty () ? detail.members.size () : 0;
        for (std::size_t i = 0; i < unknown; ++i)
        {
            places.emplace (detail.members[i].name, i);
            if (!detail.members[i].shortName.empty ())
                places.emplace (detail.members[i].shortName, i);
        }
        const auto found = places.find (member);
        return found == places.end () ? -1 : static_cast<int> (found->second);
    }

private:
    struct Hash
    {
        std::size_t operator() (const CwSTypeDetail* detail) const noexcept
        {
            std::size_t hash = static_cast<std::size_t> (detail->type);
            const auto add = [&] (std::size_t part) { hash = (hash ^ part) * 0x9E3779B97F4A7C15; };
            add (reinterpret_cast<std::uintptr_t> (detail->element) >> 4);
            add (reinterpret_cast<std::uintptr_t> (detail->key) >> 4);
            for (std::uint32_t size : detail->sizes)
                add (size);
            add (std::hash<std::string_view> () (detail->name));
            for (const CwSMember& member : detail->members)
            {
                add (std::hash<std::string_view> () (member.name));
                add (reinterpret_cast<std::uintptr_t> (&member.type.Detail ()) >> 4);
            }
            return hash ^ hash >> 32;
        }
    };
    struct Equal
    {
        bool operator() (const CwSTypeDetail* a, const CwSTypeDetail* b) const noexcept
        {
            return a->type == b->type && a->element == b->element && a->key == b->key && a->sizes == b->sizes &&
                   a->name == b->name && sameMembers (a->members, b->members);
        }
    };

    const CwSTypeDetail* FindLocked (const CwSTypeDetail& wanted)
    {
        if (const auto known = types_.find (&wanted); known != types_.end ())
            return *known;

        CwSTypeDetail& detail = *pool_.New<CwSTypeDetail> ();
        detail.type = wanted.type;
        detail.sizes = wanted.sizes;
        detail.element = wanted.element;
        detail.key = wanted.key;
        detail.name = pool_.StrDup (wanted.name);
        CwSMember* const members =
            static_cast<CwSMember*> (pool_.Alloc (wanted.members.size () * sizeof (CwSMember)));
        for (std::size_t i = 0; i < wanted.members.size (); ++i)
        {
            const std::string_view name = pool_.StrDup (wanted.members[i].name);
            new (members + i) CwSMember {name, wanted.members[i].type, shortName (name)};
        }
        detail.members = {members, wanted.members.size ()};
        auto* const defaults = static_cast<CwSValue*> (pool_.Alloc (wanted.members.size () * sizeof (CwSValue)));
        for (std::size_t i = 0; i < wanted.members.size (); ++i)
        {
            const CwSType type = members[i].type.Type ();
            new (defaults + i) CwSValue;
            if (IsRefTypeCode (type))
                detail.holdsObjects = true;
            else
                defaults[i].InitFromType (type);
            defaults[i].MakePermanent ();
        }
        detail.defaults = defaults;

        const auto isAny = [] (const CwSTypeDetail* part) { return part && part->type == CwSType::Any; };
        detail.neverIdentical =
            (wanted.element && wanted.element->neverIdentical) || (wanted.key && wanted.key->neverIdentical);
        detail.holdsAny = isAny (wanted.element) || isAny (wanted.key) ||
                          std::ranges::any_of (detail.members, [] (const CwSMember& member)
                                               { return member.type.Type () == CwSType::Any; });
        detail.identity = FindIdentity (detail);
        types_.insert (&detail);
        return &detail;
    }

    // The type that stands for all that count as equal: without members, names in small letters.
    const CwSTypeDetail* FindIdentity (const CwSTypeDetail& detail)
    {
        const std::string name = CuStrLowerCopy (detail.name);
        CwSTypeDetail common {.type = detail.type,
                              .sizes = detail.sizes,
                              .element = detail.element ? detail.element->identity : nullptr,
                              .key = detail.key ? detail.key->identity : nullptr,
                              .name = name};
        return Equal () (&detail, &common) ? &detail : FindLocked (common);
    }

    std::mutex mutex_;
    CuMemPool pool_;
    std::unordered_set<const CwSTypeDetail*, Hash, Equal> types_;
    using Places = std::unordered_map<std::string_view, std::size_t, CuNameHash, CuNameEqual>;
    std::unordered_map<const CwSTypeDetail*, Places> places_; // of members, once somebody has looked for one
};

int CwSTypeDetail::FindMember (std::string_view member) const noexcept
{
    constexpr std::size_t many = 50;
    if (members.size () >= many)
        return CwSTypeTable::Get ().FindMember (*this, member);
    const auto found =
        std::ranges::find_if (members,
                              [&] (const CwSMember& each) {
                                  return CuStrIEqual (each.name, member) ||
                                         (!each.shortName.empty () && CuStrIEqual (each.shortName, member));
                              });
    return found == members.end () ? -1 : static_cast<int> (found - members.begin ());
}

CwSTypeDesc CwSTypeDesc::InitGenericContainer (CwSType type) noexcept
{
    return IsContainerTypeCode (type) ? CwSTypeDesc (&CwSPlainTypes[CwSTypeCount + static_cast<int> (type)])
                                      : CwSTypeDesc ();
}

CwSTypeDesc CwSTypeDesc::InitTree () noexcept
{
    return CwSTypeDesc (&CwSPlainTypes[static_cast<int> (CwSType::Tree)]);
}

CwSTypeDesc CwSTypeDesc::InitValueList (CwSTypeDesc element)
{
    if (element.Type () == CwSType::Any)
        return CwSTypeDesc (&CwSPlainTypes[static_cast<int> (CwSType::ValueList)]);
    return CwSTypeTable::Get ().Find ({.type = CwSType::ValueList, .element = element.detail_});
}

bool CwSTypeDesc::IsValidArray (const Sizes& sizes) noexcept
{
    constexpr std::uint64_t most = std::numeric_limits<std::int32_t>::max ();
    std::uint64_t count = sizes[0];
    for (std::size_t i = 1; i < sizes.size () && count <= most; ++i)
    {
        if (sizes[i] != 0 && sizes[i - 1] == 0)
            return false;
        count *= std::max<std::uint64_t> (sizes[i], 1);
    }
    return count != 0 && count <= most;
}

CwSTypeDesc CwSTypeDesc::InitArray (const Sizes& sizes, CwSTypeDesc element)
{
    if (!IsValidArray (sizes))
        return {};
    return CwSTypeTable::Get ().Find ({.type = CwSType::Array, .sizes = sizes, .element = element.detail_});
}

CwSTypeDesc CwSTypeDesc::InitList (CwSTypeDesc element)
{
    // Asked for all the time, so each type remembers its list.
    if (const CwSTypeDetail* const known = element.detail_->listOfThis.load (std::memory_order_acquire))
        return CwSTypeDesc (known);
    const CwSTypeDesc list = CwSTypeTable::Get ().Find ({.type = CwSType::List, .element = element.detail_});
    element.detail_->listOfThis.store (list.detail_, std::memory_order_release);
    return list;
}

CwSTypeDesc CwSTypeDesc::InitMap (CwSTypeDesc key, CwSTypeDesc value)
{
    return CwSTypeTable::Get ().Find ({.type = CwSType::Map, .element = value.detail_, .key = key.detail_});
}

CwSTypeDesc CwSTypeDesc::InitTable (CwSTypeDesc element, std::uint32_t columns)
{
    return CwSTypeTable::Get ().Find ({.type = CwSType::Table, .sizes = {columns}, .element = element.detail_});
}

CwSTypeDesc CwSTypeDesc::InitStructName (std::string_view name)
{
    return InitStruct (name, {});
}

CwSTypeDesc CwSTypeDesc::InitStruct (std::string_view name, std::span<const CwSMember> members)
{
    return CwSTypeTable::Get ().Find ({.type = CwSType::Struct, .name = name, .members = members});
}

CwSTypeDesc CwSTypeDesc::InitFromValue (const CwSValue& value)
{
    switch (value.GetType ())
    {
    case CwSType::NotGiven: return {};
    case CwSType::Tree: return InitTree ();
    case CwSType::Array:
    case CwSType::List:
    case CwSType::Map:
    case CwSType::Table:
    case CwSType::ValueList: return value.Get<CwSContainer> ().GetValueType ();
    case CwSType::Struct: break;
    default: return value.GetType ();
    }

    // The members count as what they hold now, which is nearly always what was declared.
    const CwSStruct& structure = value.Get<CwSStruct> ();
    std::vector<CwSMember> members (structure.Layout ().members.begin (), structure.Layout ().members.end ());
    for (std::size_t i = 0; i < members.size (); ++i)
        members[i].type = InitFromValue (structure.Values ()[i]);
    if (sameMembers (members, structure.Layout ().members))
        return structure.GetValueType ();
    return InitStruct (structure.GetTypeName (), members);
}

CwSTypeDesc CwSTypeDesc::GetElementType () const noexcept
{
    return detail_->element ? CwSTypeDesc (detail_->element) : CwSTypeDesc ();
}

CwSTypeDesc CwSTypeDesc::GetKeyType () const noexcept
{
    return detail_->key ? CwSTypeDesc (detail_->key) : CwSTypeDesc ();
}

CwSTypeDesc CwSTypeDesc::WithAnyElements (std::size_t count) const
{
    const std::uint32_t size = static_cast<std::uint32_t> (std::max<std::size_t> (count, 1));
    switch (detail_->generic ? Type () : CwSType::Void)
    {
    case CwSType::Array: return InitArray ({size}, CwSType::Any);
    case CwSType::List: return InitList (CwSType::Any);
    case CwSType::ValueList: return InitValueList ();
    case CwSType::Map: return InitMap (CwSType::Any, CwSType::Any);
    case CwSType::Table: return InitTable (CwSType::Any, size);
    default: return *this;
    }
}

bool CwSTypeDesc::Resolve (const CwSStructMan& structs)
{
    if (Type () == CwSType::Struct && !detail_->generic)
    {
        const CuDepthGuard depth; // a structure that contains itself is none
        if (detail_->members.empty ())
        {
            const std::optional<CwSTypeDesc> known = depth ? structs.FindStruct (detail_->name) : std::nullopt;
            if (!known)
                return CuFail (15938, {"Die Struktur \"[*]\" ist unbekannt", "Struct \"[*]\" is unknown"},
                               StripStructNameSuffix (detail_->name));
            *this = *known;
        }
        std::vector<CwSMember> members (detail_->members.begin (), detail_->members.end ());
        for (CwSMember& member : members)
            if (!member.type.Resolve (structs))
                return false;
        if (!sameMembers (members, detail_->members))
            *this = InitStruct (detail_->name, members);
        return true;
    }

    CwSTypeDesc key = GetKeyType (), element = GetElementType ();
    if ((detail_->key && !key.Resolve (structs)) || (detail_->element && !element.Resolve (structs)))
        return false;
    ReplaceParts (key, element);
    return true;
}

void CwSTypeDesc::RenameStructs (std::span<const std::pair<std::string, std::string>> names)
{
    if (Type () == CwSType::Struct && !detail_->generic)
    {
        std::vector<CwSMember> members (detail_->members.begin (), detail_->members.end ());
        for (CwSMember& member : members)
            member.type.RenameStructs (names);
        const auto renamed =
            std::ranges::find_if (names, [&] (const auto& pair) { return CuStrIEqual (pair.first, detail_->name); });
        *this = InitStruct (renamed == names.end () ? detail_->name : renamed->second, members);
        return;
    }

    CwSTypeDesc key = GetKeyType (), element = GetElementType ();
    if (detail_->key)
        key.RenameStructs (names);
    if (detail_->element)
        element.RenameStructs (names);
    ReplaceParts (key, element);
}

void CwSTypeDesc::ReplaceParts (CwSTypeDesc key, CwSTypeDesc element)
{
    if ((detail_->key && key.detail_ != detail_->key) || (detail_->element && element.detail_ != detail_->element))
        *this = CwSTypeTable::Get ().Find ({.type = Type (),
                                            .sizes = detail_->sizes,
                                            .element = element.detail_,
                                            .key = detail_->key ? key.detail_ : nullptr});
}
