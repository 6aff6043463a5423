/*
 * Builds a table of names and kinds from the header's macro, which one function searches, giving
 * null for an unknown name, and the other joins with commas in the macro's order.
 */
#include "forms/fields/CmCompoDataKinds.h"

#include "base/CuStr.h"

#include <algorithm>

namespace
{
struct Type
{
    std::string_view name;
    const CwSetVarKind* kind;
};
#define KIND(name) {#name, &CmCompoDataKinds::name},
constexpr Type types[] = {CM_COMPO_DATA_KINDS (KIND)};
#undef KIND
}

const CwSetVarKind* FindSetVarType (std::string_view name)
{
    const auto found =
        std::ranges::find_if (types, [name] (const Type& type) { return CuStrIEqual (type.name, name); });
    return found == std::end (types) ? nullptr : found->kind;
}

std::string ListSetVarTypes ()
{
    std::string list;
    for (const Type& type : types)
        (list += list.empty () ? "" : ", ") += type.name;
    return list;
}
