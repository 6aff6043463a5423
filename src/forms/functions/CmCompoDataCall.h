// What the functions for handlers share: the way from a call to the form and the field that it means.
#pragma once

#include "base/CuFail.h"
#include "forms/form/CmCompoData.h"
#include "forms/form/CmCompoDataConn.h"
#include "script/engine/CwScript.h"
#include "script/value/CwSList.h"

#include <algorithm>
#include <initializer_list>
#include <optional>
#include <string_view>
#include <vector>

namespace CmCompoDataCall
{
inline constexpr int handlerError = 12264;

// In which handlers a function is allowed: one bit for each event; none: everywhere.
inline constexpr unsigned anywhere = 0;

constexpr unsigned bitOf (CmCompoDataEvent event)
{
    return 1u << static_cast<unsigned> (event);
}

inline constexpr unsigned brokers =
    bitOf (CmCompoDataEvent::TableInputBrokerToDlg) | bitOf (CmCompoDataEvent::TableInputBrokerFromDlg);
inline constexpr unsigned usual = bitOf (CmCompoDataEvent::Init) | bitOf (CmCompoDataEvent::Change) |
                                  bitOf (CmCompoDataEvent::CustomAction) | bitOf (CmCompoDataEvent::FindText) |
                                  bitOf (CmCompoDataEvent::Timer) | bitOf (CmCompoDataEvent::Finish);
inline constexpr unsigned changing = usual | bitOf (CmCompoDataEvent::ColumnTreeEvent);
inline constexpr unsigned writing = changing | brokers | bitOf (CmCompoDataEvent::FormatTextLink);

// Works on the form that the calling script belongs to. Scripts of no form get nothing, and no message.
template <class Work>
bool onForm (CwSCall& call, unsigned allowed, const Work& work)
{
    const auto* const extension = call.checkOnly ? nullptr : call.engine->Host ().extensions.Find<CmCompoDataExt> ();
    if (!extension)
        return true;
    return (allowed == anywhere || extension->CheckHandler (allowed)) && work (extension->Form ());
}

// ---- Arguments

inline std::optional<int> numberAt (const CwSCall& call, std::size_t place)
{
    return call.Has (place) ? std::optional (static_cast<int> (call[place].GetInteger ())) : std::nullopt;
}

inline std::vector<int> numbersAt (const CwSCall& call, std::size_t place)
{
    std::vector<int> numbers;
    if (call.Has (place))
        for (const CwSValue& item : call[place].Get<CwSList> ().Values ())
            numbers.push_back (static_cast<int> (item.GetInteger ()));
    return numbers;
}

// ---- Fields

using Kinds = std::initializer_list<const CwSetVarKind*>;
inline constexpr Kinds anyKind {};

inline bool failKind (const CmCompoDataField& field)
{
    return CuFail (handlerError,
                   {"Die angegebene Variable \"[*]\" ist nicht vom erwarteten Typ.",
                    "The specified variable \"[*]\" is not of the expected type."},
                   field.variable->config);
}

// Works on the field of this name, or on that whose handler runs.
template <class Work>
bool onNamedField (CwSCall& call, std::optional<std::string_view> name, unsigned allowed, Kinds kinds,
                   const Work& work)
{
    return onForm (call, allowed,
                   [&] (CmCompoData& form)
                   {
                       CmCompoDataField* const field = form.FindVarChecked (name);
                       if (!field)
                           return false;
                       const bool fits =
                           kinds.size () == 0 || std::ranges::find (kinds, field->variable->kind) != kinds.end ();
                       return fits ? work (form, *field) : failKind (*field);
                   });
}

// The first argument names it.
template <class Work>
bool onField (CwSCall& call, unsigned allowed, Kinds kinds, const Work& work)
{
    return onNamedField (call, call.GivenText (0), allowed, kinds, work);
}
}
