/*
 * Frees, sets, lengthens and deep-copies script values where that needs the heap or the concrete
 * class of an object. The type code in the head decides how the shared payload is cast, so code
 * and payload have to change together. Deep copies recurse: the members of a structure come back
 * to CwSValue::CopyFrom, which builds the result aside and puts it in place only when all of it
 * worked. A copy for another thread goes through UnshareTypes after that.
 */
#include "script/value/CwSValue.h"

#include "base/CuDepthGuard.h"
#include "base/CuFail.h"
#include "script/value/CwSArray.h"
#include "script/value/CwSList.h"
#include "script/value/CwSMap.h"
#include "script/value/CwSStruct.h"
#include "script/value/CwSTable.h"

#include <bit>

namespace
{
// Values too large for the payload. They never change, so sharing them is copying them.
template <class Content>
struct Box final : CwSCounted
{
    explicit Box (const Content& content) : content (content) {}
    const Content content;
};

// The new container gets the type of the source before its elements. After a failure the
// half-filled container stays in `copy`, which the caller drops.
template <class Container>
bool copyContainer (const CwSValue& source, CwSValue& copy, CwSCopyFor whom)
{
    const Container& container = source.Get<Container> ();
    return copy.Create<Container> (container.GetValueType ()).CopyFrom (container, whom);
}

// Members go through CwSValue::CopyFrom one by one, so nested structures count towards its depth
// limit. The first failure ends the loop.
bool copyStruct (const CwSStruct& source, CwSValue& copy, CwSCopyFor whom)
{
    const std::span<CwSValue> values = copy.Create<CwSStruct> (source).Values ();
    for (std::size_t i = 0; i < values.size (); ++i)
        if (!values[i].CopyFrom (source.Values ()[i], whom))
            return false;
    return true;
}

// Objects of another thread are none of this one's business.
class Disown final : public CwSRefVar::Visitor
{
public:
    // GetEffectiveType looks through ANY, so a LIST wrapped in one is reached too. VisitValues
    // hands the values inside an object back to this method; the guard taken on each level bounds
    // the recursion.
    void Visit (std::span<CwSValue> values) override
    {
        const CuDepthGuard depth;
        for (CwSValue& value : values)
            if (IsRefTypeCode (value.GetEffectiveType ()) && depth)
            {
                value.GetObject ().SetCanHoldItself (false);
                value.GetObject ().VisitValues (*this);
            }
    }
};
}

// Release calls this once the last share is gone. A Box is no CwSRefVar, so a boxed type without a
// case of its own would be cast to the wrong class in the default branch.
void CwSValue::Free (CwSType type, CwSCounted* shared) noexcept
{
    switch (type)
    {
    case CwSType::String: return CwSText::Free (static_cast<CwSText*> (shared));
    case CwSType::Version: delete static_cast<Box<CwSVersion>*> (shared); return;
    case CwSType::IpAddress6: delete static_cast<Box<CuIp6Addr>*> (shared); return;
    default: CwSRefVar::Dispose (static_cast<CwSRefVar*> (shared));
    }
}

void CwSValue::SetVersion (const CwSVersion& version)
{
    // The box is filled before Put releases the old payload, so `version` may refer to the content
    // of this value's own box. AddRef takes the share that ownsBit stands for.
    auto* const box = new Box<CwSVersion> (version);
    box->AddRef ();
    Put (HeadOf (CwSType::Version) | ownsBit, Payload {.shared = box});
}

const CwSVersion& CwSValue::GetVersion () const noexcept
{
    return static_cast<const Box<CwSVersion>&> (*payload_.shared).content;
}

void CwSValue::SetIpAddress (CuIp4Addr address) noexcept
{
    *this = {CwSType::IpAddress, Payload {.integer = std::bit_cast<std::uint32_t> (address)}};
}

CuIp4Addr CwSValue::GetIpAddress () const noexcept
{
    return std::bit_cast<CuIp4Addr> (static_cast<std::uint32_t> (payload_.integer));
}

void CwSValue::SetIpAddress6 (const CuIp6Addr& address)
{
    auto* const box = new Box<CuIp6Addr> (address);
    box->AddRef ();
    Put (HeadOf (CwSType::IpAddress6) | ownsBit, Payload {.shared = box});
}

const CuIp6Addr& CwSValue::GetIpAddress6 () const noexcept
{
    return static_cast<const Box<CuIp6Addr>&> (*payload_.shared).content;
}

void CwSValue::Append (std::string_view piece)
{
    if (piece.empty ())
        return;
    // With a count of 1 no other value can see the change. The text may come back at another
    // address, hence the assignment. The shared empty text is not owned and takes the other way.
    if (Owns () && payload_.shared->RefCount () == 1)
    {
        payload_.shared = CwSText::Append (static_cast<CwSText*> (payload_.shared), piece);
        return;
    }
    // The old text has to live until both parts are copied, since `piece` may lie in it; the
    // assignment at the end gives up the share. "ab" and "c" get room for 3 characters.
    const std::string_view old = GetString ();
    CwSText* const text = CwSText::NewRoom (old.size () + piece.size ());
    std::copy (piece.begin (), piece.end (), std::copy (old.begin (), old.end (), text->Data ()));
    *this = CwSValue (text);
}

void CwSValue::MakePermanent () noexcept
{
    // The result is not used: the hash is asked for here, while the constant still belongs to one
    // thread.
    if (Content () == CwSType::String)
        GetText ().Hash ();
    // The share taken earlier is never given back, so the count cannot reach 0 through this value
    // or its copies, and the payload stays.
    head_ &= ~ownsBit;
}

CwSValue CwSValue::Default (CwSTypeDesc type)
{
    if (CwSIsNumber (type.Type ()))
        return {type.Type (), Payload {}};
    CwSValue value;
    value.InitFromType (type);
    return value;
}

void CwSValue::InitFromType (CwSTypeDesc type)
{
    // A container object is created from its element type, which a generic type does not have.
    if (type.IsGenericContainer ())
        type = type.WithAnyElements ();
    switch (type.Type ())
    {
    case CwSType::Void: return SetVoid ();
    case CwSType::String: return SetString ({});
    case CwSType::Float: return SetFloat (0);
    case CwSType::Date: return SetDate (0);
    case CwSType::Time: return SetTime (0);
    case CwSType::DateTime: return SetDateTime (0);
    case CwSType::Version: return SetVersion ({});
    case CwSType::Bool: return SetBool (false);
    case CwSType::IpAddress: return SetIpAddress ({});
    case CwSType::IpAddress6: return SetIpAddress6 ({});
    // A VOID wrapped once: the head is 0x10000.
    case CwSType::Any: return SetAny (CwSValue ());
    case CwSType::DynStruct: Create<CwSDynStruct> (); return;
    case CwSType::Array: Create<CwSArray> (type); return;
    case CwSType::List: Create<CwSList> (type); return;
    case CwSType::Map: Create<CwSMap> (type); return;
    case CwSType::Table: Create<CwSTable> (type); return;
    case CwSType::Struct: Create<CwSStruct> (type); return;
    // Create would give the value the code of CwSList itself, so the code is passed along here.
    case CwSType::ValueList: return SetObject (new CwSList (type), CwSType::ValueList);
    default: break;
    }
    // Types without a case above are looked up among the registered object kinds. INTEGER has no
    // case either and gets its 0 below.
    if (const CwSObjectKind* const kind = CwSObjectKind::Find (type.Type ()))
        SetObject (kind->create (), type.Type ());
    else
        SetInteger (0);
}

bool CwSValue::CopyFrom (const CwSValue& source, CwSCopyFor whom)
{
    // Content ignores ANY, and the assignment takes the wrapping along. For AnyThread even a text
    // goes on to the switch and gets characters of its own.
    if (!IsRefTypeCode (source.Content ()) && whom == CwSCopyFor::ThisThread)
    {
        *this = source;
        return true;
    }
    // Containers and structures recurse through here, so nesting that is too deep ends in an error
    // and not in a stack overflow.
    const CuDepthGuard depth;
    if (!depth)
        return CwSFailDepth (15964);

    // Filling a separate value keeps this one unchanged after a failure, and keeps the source
    // alive if it lies inside this value.
    CwSValue copy;
    bool ok = true;
    switch (const CwSType type = source.Content ())
    {
    case CwSType::String: copy.SetString (source.GetString ()); break;
    case CwSType::Version: copy.SetVersion (source.GetVersion ()); break;
    case CwSType::IpAddress6: copy.SetIpAddress6 (source.GetIpAddress6 ()); break;
    case CwSType::DynStruct: ok = copy.Create<CwSDynStruct> ().CopyFrom (source.Get<CwSDynStruct> (), whom); break;
    case CwSType::Array: ok = copyContainer<CwSArray> (source, copy, whom); break;
    case CwSType::List: ok = copyContainer<CwSList> (source, copy, whom); break;
    case CwSType::ValueList:
        ok = copyContainer<CwSList> (source, copy, whom);
        // Create has set the code of a LIST; only the head is rewritten, and the object and its
        // share stay.
        copy.head_ = HeadOf (type) | ownsBit;
        break;
    case CwSType::Map: ok = copyContainer<CwSMap> (source, copy, whom); break;
    case CwSType::Table: ok = copyContainer<CwSTable> (source, copy, whom); break;
    case CwSType::Struct: ok = copyStruct (source.Get<CwSStruct> (), copy, whom); break;
    default:
        // Numbers, dates and the like are complete in head and payload. Other objects copy
        // themselves, and a null from MakeCopy means that their kind cannot be copied.
        if (!IsRefTypeCode (type))
            copy = source;
        else if (CwSRefVar* const object = source.GetObject ().MakeCopy ())
            copy.SetObject (object, type);
        else
            return CuFail (
                15964,
                {"Werte des Typs \"[*]\" können nicht kopiert werden.", "Values of type \"[*]\" cannot be copied."},
                GetContainerKeyword (type));
    }
    if (!ok)
        return false;
    // Most cases above start from the bare content, so a LIST wrapped twice gets its 0x20000 back
    // here. Plain values already carry the count; OR leaves it, where adding would double it.
    copy.head_ |= source.head_ & anyMask;
    *this = std::move (copy);
    return true;
}

void CwSValue::UnshareTypes () noexcept
{
    Disown disown;
    disown.Visit ({this, 1});
}

// HasType has compared the type codes before, which makes the casts below valid. For a generic
// container or a TREE the code alone is enough.
bool CwSValue::HasContainerType (CwSTypeDesc type) const noexcept
{
    if (type.IsGenericContainer () || type.Type () == CwSType::Tree)
        return true;
    if (type.Type () == CwSType::Struct)
        return Get<CwSStruct> ().GetValueType ().IsIdentical (type);
    return Get<CwSContainer> ().GetValueType ().IsIdentical (type);
}
