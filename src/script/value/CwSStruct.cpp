/*
 * Gives structures their memory, keeps dropped ones for the next use, and reads a structure from
 * its text. The values lie directly behind the object in one block, so allocation, release and the
 * count of bytes at rest all use SizeWith. New calls Wake when its type has a structure at rest;
 * delete offers those with ANY members to Rest before it destroys them. Wake and Rest keep the
 * type's list and atRest in step.
 */
#include "script/value/CwSStruct.h"

#include "base/CuFail.h"
#include "base/CuListText.h"
#include "platform/sync.h"

#include <algorithm>
#include <bit>

std::size_t CwSStruct::SizeWith (std::size_t members) noexcept
{
    static_assert (sizeof (CwSStruct) == sizeof (CwSDynStruct)); // whose values begin there
    return sizeof (CwSStruct) + members * sizeof (CwSValue);
}

void* CwSStruct::operator new (std::size_t, Members members)
{
    return CwSTextPool::TakeAny (SizeWith (members.count));
}

void CwSStruct::operator delete (void* memory, Members members) noexcept
{
    CwSTextPool::GiveAny (memory, SizeWith (members.count));
}

// The destructor has not run when this is entered, so Rest can still keep the object whole.
void CwSStruct::operator delete (CwSStruct* structure, std::destroying_delete_t) noexcept
{
    if (structure->Layout ().holdsAny && structure->Rest ())
        return;
    // Read before the destructor ends the object: the pool must get back the size that was taken.
    const Members room {structure->Room ()};
    structure->~CwSStruct ();
    operator delete (static_cast<void*> (structure), room);
}

// ---- Structures at rest
//
// Each type knows one, and the first member of each leads to the next. Types belong to all threads, so nothing rests
// once the program has a second one.

namespace
{
#ifdef VELANTIS_SANITIZED
constexpr std::size_t mostAtRest = 0;
#else
constexpr std::size_t mostAtRest = 16 << 20; // bytes, which nothing else can use
#endif
constinit std::size_t atRest = 0;
}

// Needs a type with one at rest, which New has tested. Null makes New allocate one instead.
CwSStruct* CwSStruct::Wake (const CwSTypeDetail& type) noexcept
{
    if (!platform::hasOneThread ())
        return nullptr;
    CwSStruct* const structure = type.resting;
    CwSValue& first = structure->Values ().front ();
    // The link must be read before the default value overwrites it. The other members have had
    // their defaults since Rest.
    type.resting = std::bit_cast<CwSStruct*> (first.GetInteger ());
    __builtin_prefetch (type.resting);
    type.defaults->LendTo (&first);
    atRest -= SizeWith (type.members.size ());
    structure->EndRest ();
    structure->SetCanHoldItself (true); // a search that frees a structure takes it from the register
    return structure;
}

bool CwSStruct::Rest () noexcept
{
    const CwSTypeDetail& type = Layout ();
    const std::span<CwSValue> values = Values ();
    const std::size_t size = SizeWith (values.size ());
    if (type.holdsObjects || atRest + size > mostAtRest || !platform::hasOneThread ())
        return false;
    std::copy_n (type.defaults, values.size (), values.begin ());
    // The newest goes to the front of the list: if A rests and then B, the type leads to B and B's
    // first value to A, so Wake gives B first. The link goes in after the defaults, which would
    // overwrite it.
    values.front ().SetInteger (std::bit_cast<std::int64_t> (std::exchange (type.resting, this)));
    atRest += size;
    BeginRest ();
    return true;
}

bool CwSStruct::CopyFrom (const CwSStruct& source, CwSCopyFor whom)
{
    if (source.GetTypeName () != GetTypeName ())
        return CuFail (15963,
                       {"Eine Struktur vom Typ \"[*]\" kann nicht in eine Struktur vom Typ \"[*]\" kopiert werden.",
                        "A struct of type \"[*]\" cannot be copied into a struct of type \"[*]\"."},
                       StripStructNameSuffix (source.GetTypeName ()), StripStructNameSuffix (GetTypeName ()));
    return CwSDynStruct::CopyFrom (source, whom);
}

bool ParseStructValue (unsigned flags, std::string_view text, CwSValue& result, bool dynamic)
{
    constexpr int invalid = 15916;
    if (dynamic && text.empty ()) // one whose members were never defined
    {
        result.Create<CwSDynStruct> ();
        return true;
    }
    const std::vector<std::string> items = CuSplitEscaped (text, '|', '\\', true);
    // A name, then three items for each member: "P|I|x|5|S|s|ab" has 7 items, and 7 % 3 is 1. A
    // name alone is refused.
    if (items.size () == 1 || items.size () % 3 != 1)
        return CuFail (invalid, {"Ungültiger Struct-Wert \"[*]\"", "Invalid struct value \"[*]\""}, text);

    // ANY members were written with their types.
    flags |= flags & ConvUntypedMembers ? ConvParseText : ConvParseText | ConvTypedAny;
    std::vector<CwSMember> members;
    std::vector<CwSValue> values;
    for (std::size_t i = 1; i < items.size (); i += 3)
    {
        const std::optional<CwSTypeDesc> type = CwSTypeDesc::InitFromCode (items[i]);
        if (!type || !type->SuitsText (items[i + 2]))
            return CuFail (invalid,
                           {"Die Typ-Beschreibung des [*]. Struktur-Elements ist ungültig.",
                            "Type description of struct element #[*] is invalid."},
                           members.size () + 1);
        members.push_back ({items[i + 1], *type});
        // The member is in the list by now, so the size of the list is its number; the message
        // above had to add 1.
        if (!CwSValue::ConvertToType (flags, values.emplace_back (CwSValue::String (items[i + 2])), *type))
            return CuFail (invalid,
                           {"Das [*]. Struktur-Element konnte nicht konvertiert werden.",
                            "Could not convert struct element #[*]."},
                           members.size ());
    }

    // Filled apart and moved at the end, so a member that fails leaves result as it was.
    CwSValue value;
    CwSDynStruct* structure;
    if (dynamic)
        (structure = &value.Create<CwSDynStruct> ())->InitMembers (members);
    else
        structure = &value.Create<CwSStruct> (CwSTypeDesc::InitStruct (items[0], members));
    for (std::size_t i = 0; i < values.size (); ++i)
        structure->Values ()[i] = values[i];
    result = std::move (value);
    return true;
}
