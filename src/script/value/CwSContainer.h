// What LIST, ARRAY, MAP and TABLE have in common: each holds its full type, so that nobody has to put it together, and
// every element has been converted to the element type.
//
// Element addresses are good until the container next changes, and script code may change it: never keep one across a
// call of the script. Positions count from 0 here and from 1 in scripts and messages.
#pragma once

#include "script/value/CwSValue.h"

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>

class CwSContainer : public CwSRefVar
{
public:
    CwSTypeDesc GetValueType () const noexcept { return type_; }                     // LIST OF STRING
    CwSTypeDesc GetElementType () const noexcept { return type_.GetElementType (); } // STRING; a MAP's values

protected:
    bool CheckTexts () const; // false, after a message, for elements that are no texts

    // Whether the elements of `source` are their own copies here: values of the same type that nobody changes.
    bool CanShare (const CwSContainer& source, CwSCopyFor whom) const noexcept;

    explicit CwSContainer (CwSTypeDesc type) : type_ (type)
    {
        SetCanHoldItself (type.Detail ().holdsAny && type.Type () != CwSType::ValueList);
    }

private:
    const CwSTypeDesc type_;
};

// What an argument of type ANY holds: messages name its type as the script's author sees it.
inline CwSValue CwSContentOf (CwSValue argument) noexcept
{
    argument.Unwrap ();
    return argument;
}

// The same for containers, except that an ANY which holds nothing stays one: it goes to every type, as its first value.
inline CwSValue CwSElementOf (const CwSValue& argument) noexcept
{
    return argument.GetEffectiveType () == CwSType::Void ? argument : CwSContentOf (argument);
}

// What containers share when they become texts. Each gives nothing after a message.
std::optional<std::string> CwSJoinPlain (std::span<const CwSValue> values, std::string_view delimiter);
// The message counts the values from 1; where some of them are one element, it names the first of these.
std::optional<std::string> CwSJoinTexts (unsigned flags, std::span<const CwSValue> values, int messageId,
                                         std::size_t perElement = 1);

// The text of an element; its own messages are dropped, since the container reports which one failed.
std::optional<std::string> CwSQuietText (unsigned flags, const CwSValue& value);
bool CwSFailDepth (int messageId); // values inside values without end
bool CwSFailElement (int messageId, std::size_t number, std::string_view type);
