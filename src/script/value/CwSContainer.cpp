/*
 * Provides what the container types share: the test whether elements may be copied by assignment,
 * two ways to join elements into one text, and the messages about elements. CwSJoinPlain puts a
 * delimiter between the plain texts and escapes nothing; CwSJoinTexts gets each text through
 * CwSQuietText and escapes it, so that a reader can split the result again.
 */
#include "script/value/CwSContainer.h"

#include "base/CuFail.h"
#include "base/CuListText.h"

#include <vector>

bool CwSContainer::CheckTexts () const
{
    return GetElementType ().Type () == CwSType::String ||
           CuFail (15931,
                   {"Diese Operation kann nur auf Container des Basisdatentyps [*] angewendet werden.",
                    "This operation can be performed only on containers with base data type [*]."},
                   GetTypeCodeName (CwSType::String));
}

bool CwSContainer::CanShare (const CwSContainer& source, CwSCopyFor whom) const noexcept
{
    const CwSType type = GetElementType ().Type ();
    // Texts, versions and IPv6 addresses may be assigned only when the copy stays on this thread;
    // for any other thread they take the slower way through CopyFrom. Numbers may be assigned in
    // both cases.
    const bool isShared = type == CwSType::String || type == CwSType::Version || type == CwSType::IpAddress6;
    return type == source.GetElementType ().Type () && type != CwSType::Any && !IsRefTypeCode (type) &&
           (!isShared || whom == CwSCopyFor::ThisThread);
}

std::optional<std::string> CwSJoinPlain (std::span<const CwSValue> values, std::string_view delimiter)
{
    // This only estimates the space: texts of other types are not counted, and there is one
    // delimiter too many. "ab" and "c" with a comma reserve 5 for the 4 that are needed.
    std::size_t length = 0;
    for (const CwSValue& value : values)
        length += delimiter.size () + (value.Is (CwSType::String) ? value.GetString ().size () : 0);
    std::string joined;
    joined.reserve (length);
    for (const CwSValue& value : values)
    {
        // The address tells the first element from the rest, so an empty first text still gets a
        // delimiter behind it.
        if (&value != values.data ())
            joined += delimiter;
        if (value.Is (CwSType::String))
        {
            joined += value.GetString ();
            continue;
        }
        const std::optional<std::string> text = value.FormatPlain ();
        if (!text)
            return std::nullopt;
        joined += *text;
    }
    return joined;
}

std::optional<std::string> CwSJoinTexts (unsigned flags, std::span<const CwSValue> values, int messageId,
                                         std::size_t perElement)
{
    std::vector<std::string> texts;
    texts.reserve (values.size ());
    for (const CwSValue& value : values)
    {
        const std::optional<std::string> text = CwSQuietText (flags, value);
        if (!text)
        {
            // The number of texts so far is the index of the failing value. With 2 per element,
            // indexes 4 and 5 both give 5, the number of the key: 5 / 2 * 2 + 1.
            CwSFailElement (messageId, texts.size () / perElement * perElement + 1,
                            GetTypeCodeName (CwSType::String));
            return std::nullopt;
        }
        texts.push_back (*text);
    }
    // No elements give an empty text, which readList and readMap take as an empty container.
    return values.empty () ? std::string () : CuJoinEscaped (texts, '|', '\\', true);
}

std::optional<std::string> CwSQuietText (unsigned flags, const CwSValue& value)
{
    if (value.Is (CwSType::String))
        return std::string (value.GetString ());
    const CuMsgSuppress quiet;
    // Conversion changes a value in place, so it gets a copy.
    CwSValue text = value;
    if (!CwSValue::ConvertToType (flags, text, CwSType::String))
        return std::nullopt;
    return std::string (text.GetString ());
}

bool CwSFailDepth (int messageId)
{
    return CuFail (messageId, {"Die Werte sind zu tief verschachtelt.", "The values are nested too deeply."});
}

bool CwSFailElement (int messageId, std::size_t number, std::string_view type)
{
    return CuFail (messageId,
                   {"Das [*]. Element des Containers kann nicht in einen Wert vom Typ [*] konvertiert werden.",
                    "Container element #[*] cannot be converted into a value of type [*]."},
                   number, type);
}
