// What containers take from the arguments of their methods.
#pragma once

#include "script/value/CwSContainer.h"

// The value itself, except that an ANY which holds nothing stays one: it goes to every type, as its first value.
inline CwSValue CwSElementOf (const CwSValue& argument) noexcept
{
    return argument.GetEffectiveType () == CwSType::Void ? argument : CwSContentOf (argument);
}
