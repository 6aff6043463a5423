// The value that scripts compute with: every variable, argument, element and constant is one.
//
// It takes 16 bytes: a head and a payload. Numbers, dates and addresses lie in the payload; texts, versions and objects
// lie on the heap and are shared. The head is a single word that holds the type, one bit "owns a share of the payload",
// which is all that copying and releasing look at, and how many times the value is wrapped in ANY: an ANY is no holder
// of its own, so that wrapping and unwrapping only count. A constant that several threads read owns nothing
// (MakePermanent).
#pragma once

#include "base/CuVersion4.h"
#include "script/value/CwSText.h"
#include "script/value/CwSTypeDesc.h"

#include <array>
#include <compare>
#include <concepts>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

struct CwSVersion
{
    std::array<std::uint64_t, 4> parts {}; // most significant first

    auto operator<=> (const CwSVersion&) const = default;
};

// How far a conversion goes. Strict without any: texts are then read as BINARY only.
inline constexpr unsigned ConvParseText = 1;      // read texts into values of other types
inline constexpr unsigned ConvCheckOnly = 2;      // test the rules, and give a default value of the new type
inline constexpr unsigned ConvTypedAny = 4;       // an ANY and its text carry the type: "I|5"
inline constexpr unsigned ConvUntypedMembers = 8; // but not inside the text of a structure

// Who will use a deep copy. Texts never change while they are shared, so a copy that stays on this thread shares them;
// one that may leave it cannot.
enum class CwSCopyFor
{
    AnyThread,
    ThisThread
};

class CwSValue
{
public:
    constexpr CwSValue () noexcept = default; // VOID
    CwSValue (const CwSValue& other) noexcept : head_ (other.head_), payload_ (other.payload_) { Retain (); }
    CwSValue (CwSValue&& other) noexcept : head_ (std::exchange (other.head_, 0)), payload_ (other.payload_) {}
    ~CwSValue () { Release (head_, payload_); }
    CwSValue& operator= (const CwSValue& other) noexcept
    {
        other.Retain ();
        Put (other.head_, other.payload_);
        return *this;
    }
    CwSValue& operator= (CwSValue&& other) noexcept
    {
        const Payload payload = other.payload_;
        Put (std::exchange (other.head_, 0), payload);
        return *this;
    }

    // A STRING of a new text, for callers that write its characters themselves.
    explicit CwSValue (CwSText* text) noexcept : head_ (HeadOf (CwSType::String) | ownsBit), payload_ {.shared = text}
    {
        text->AddRef ();
    }

    static CwSValue Integer (std::int64_t value) noexcept { return {CwSType::Integer, Payload {.integer = value}}; }
    static CwSValue Float (double value) noexcept { return {CwSType::Float, Payload {.number = value}}; }
    static CwSValue Bool (bool value) noexcept { return {CwSType::Bool, Payload {.integer = value}}; }
    static CwSValue String (std::string_view text)
    {
        return text.empty () ? CwSValue (CwSType::String, Payload {.shared = &CwSText::Empty ()})
                             : CwSValue (CwSText::New (text));
    }
    static CwSValue Date (std::uint64_t time) noexcept { return {CwSType::Date, Payload {.time = time}}; }
    static CwSValue Time (std::uint64_t time) noexcept { return {CwSType::Time, Payload {.time = time}}; }
    static CwSValue DateTime (std::uint64_t time) noexcept { return {CwSType::DateTime, Payload {.time = time}}; }
    static CwSValue NotGiven () noexcept { return {CwSType::NotGiven, Payload {}}; }
    static CwSValue Default (CwSTypeDesc type);

    void SetVoid () noexcept { *this = CwSValue (); }
    void SetInteger (std::int64_t value) noexcept { *this = Integer (value); }
    void SetFloat (double value) noexcept { *this = Float (value); }
    void SetBool (bool value) noexcept { *this = Bool (value); }
    void SetString (std::string_view text) { *this = String (text); }
    void SetDate (std::uint64_t time) noexcept { *this = Date (time); }
    void SetTime (std::uint64_t time) noexcept { *this = Time (time); }
    void SetDateTime (std::uint64_t time) noexcept { *this = DateTime (time); }
    void SetVersion (const CwSVersion& version);
    void SetIpAddress (CuIp4Addr address) noexcept;
    void SetIpAddress6 (const CuIp6Addr& address);

    // LIST, MAP and all other objects: the value takes a share of the object. A VALUELIST is a CwSList too.
    template <std::derived_from<CwSRefVar> Object>
    void SetObject (Object* object, CwSType type = Object::type) noexcept
    {
        object->AddRef ();
        *this = CwSValue (HeadOf (type) | ownsBit, Payload {.shared = object});
    }

    // Sets the value to a new object: CwSList& list = result.Create<CwSList> (type).
    template <std::derived_from<CwSRefVar> Object, class... Arguments>
    Object& Create (Arguments&&... arguments)
    {
        Object* object;
        if constexpr (requires { Object::New (std::forward<Arguments> (arguments)...); })
            object = Object::New (std::forward<Arguments> (arguments)...);
        else
            object = new Object (std::forward<Arguments> (arguments)...);
        SetObject (object);
        return *object;
    }

    // An ANY that holds `value`, which may itself be one.
    void SetAny (const CwSValue& value) noexcept { (*this = value).Wrap (); }
    void Wrap () noexcept { head_ += anyUnit; }
    void Unwrap () noexcept { head_ -= IsAny () ? anyUnit : 0; }
    void UnwrapAll () noexcept { head_ &= ~anyMask; }

    bool IsAny () const noexcept { return head_ & anyMask; }
    CwSType GetType () const noexcept { return IsAny () ? CwSType::Any : Content (); }

    // The type of the innermost value of an ANY; an argument that was not given counts as VOID.
    CwSType GetEffectiveType () const noexcept
    {
        return Content () == CwSType::NotGiven ? CwSType::Void : Content ();
    }
    bool Is (CwSType type) const noexcept
    {
        return type == CwSType::Any ? IsAny () : (head_ & (typeMask | anyMask)) == HeadOf (type);
    }
    bool IsGiven () const noexcept { return IsAny () || GetEffectiveType () != CwSType::Void; }

    // Readers, for a value of that type or an ANY that holds one.
    std::int64_t GetInteger () const noexcept { return payload_.integer; }
    double GetFloat () const noexcept { return payload_.number; }
    bool GetBool () const noexcept { return payload_.integer; }
    std::uint64_t GetTime () const noexcept { return payload_.time; } // of DATE, TIME and DATETIME
    const CwSText& GetText () const noexcept { return static_cast<const CwSText&> (*payload_.shared); }
    std::string_view GetString () const noexcept { return GetText ().View (); }
    const CwSVersion& GetVersion () const noexcept;
    CuIp4Addr GetIpAddress () const noexcept;
    const CuIp6Addr& GetIpAddress6 () const noexcept;
    template <std::derived_from<CwSRefVar> Object>
    Object& Get () const noexcept
    {
        return static_cast<Object&> (*payload_.shared);
    }
    CwSRefVar& GetObject () const noexcept { return Get<CwSRefVar> (); }

    // For engine code that knows the type: writes a number over one of the same type.
    void PutInteger (std::int64_t value) noexcept { payload_.integer = value; }
    void PutFloat (double value) noexcept { payload_.number = value; }

    // Lengthens a STRING; in place when nobody else holds the text. The piece may be a part of it.
    void Append (std::string_view piece);

    // True when both hold the very same text or object.
    bool SharesWith (const CwSValue& other) const noexcept
    {
        return Owns () && other.Owns () && payload_.shared == other.payload_.shared;
    }

    // From now on no copy counts its share: for constants, which live as long as the process and are read by engines on
    // several threads. Not for objects that can change.
    void MakePermanent () noexcept;

    // Puts the value's bits at `place` without counting. The copy serves as an argument while this value stays as it
    // is; it is neither changed nor destroyed.
    void LendTo (void* place) const noexcept { new (place) CwSValue (head_, payload_); }

    // The default value of a type; containers come empty, arrays and structures with default elements.
    void InitFromType (CwSTypeDesc type);

    // True when ConvertToType would change nothing.
    bool HasType (CwSTypeDesc type) const noexcept
    {
        return GetType () == type.Type () && (!IsContainerTypeCode (type.Type ()) || HasContainerType (type));
    }

    // Turns the value into one of the given type; false after a message, and then the value is of no use.
    static bool ConvertToType (unsigned flags, CwSValue& value, CwSTypeDesc type)
    {
        return value.HasType (type) || Convert (flags, value, type);
    }

    // A deep copy, which shares nothing with the source that can change. False after a message; then this value stays.
    bool CopyFrom (const CwSValue& source, CwSCopyFor whom = CwSCopyFor::AnyThread);

    // Lets a value go to another thread after CopyFrom: its objects no longer belong to this one.
    void UnshareTypes () noexcept;

    // Negative, 0 or positive; nothing, after a message, for values that have no common order.
    std::optional<int> Compare (const CwSValue& other) const;

    // The text for people, where ConvertToType gives the one that can be read back. Nothing after a message.
    std::optional<std::string> FormatPlain () const;

private:
    union Payload
    {
        std::int64_t integer = 0;
        double number;
        std::uint64_t time;
        CwSCounted* shared;
    };
    static constexpr std::uint64_t typeMask = 0xFF, ownsBit = 0x100, anyUnit = 0x10000, anyMask = 0xFFFF0000;

    static constexpr std::uint64_t HeadOf (CwSType type) noexcept { return static_cast<std::uint64_t> (type); }
    CwSValue (std::uint64_t head, Payload payload) noexcept : head_ (head), payload_ (payload) {}
    CwSValue (CwSType type, Payload payload) noexcept : head_ (HeadOf (type)), payload_ (payload) {}

    bool Owns () const noexcept { return head_ & ownsBit; }
    CwSType Content () const noexcept { return static_cast<CwSType> (head_ & typeMask); }
    void Retain () const noexcept
    {
        if (Owns ())
            payload_.shared->AddRef ();
    }
    static void Release (std::uint64_t head, Payload payload) noexcept
    {
        if (head & ownsBit && payload.shared->DropRef ())
            Free (static_cast<CwSType> (head & typeMask), payload.shared);
    }
    static void Free (CwSType type, CwSCounted* shared) noexcept;

    // The old payload goes last: what it frees may look at this value.
    void Put (std::uint64_t head, Payload payload) noexcept
    {
        const std::uint64_t oldHead = std::exchange (head_, head);
        Release (oldHead, std::exchange (payload_, payload));
    }
    bool HasContainerType (CwSTypeDesc type) const noexcept;
    static bool Convert (unsigned flags, CwSValue& value, CwSTypeDesc type);

    std::uint64_t head_ = 0;
    Payload payload_;
};

static_assert (sizeof (CwSValue) == 16);
