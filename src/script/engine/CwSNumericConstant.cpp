#include "script/engine/CwSNumericConstant.h"

#include "base/CuFail.h"
#include "base/CuInteger.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "script/catalogue/CwSCatalogue.h"
#include "script/engine/CwScript.h"
#include "script/extension/CwScriptExtDll.h"

namespace
{
constexpr int constantId = 14609;

// False after a message.
bool readConstant (std::string_view name, CwScript* engine, CwSValue& value)
{
    const CwSExtensions* const extensions = engine ? &engine->Host ().extensions : nullptr;
    const CwSConstDef* record = FindBuiltinConstant (name);
    if (!record && extensions)
        record = extensions->FindConstant (name);
    if (record)
        return EvaluateConstant (*record, engine, value);

    if (const auto constant = extensions ? extensions->FindLibraryConstant (name) : std::nullopt)
    {
        const CwSValue* const known = constant->library->GetValue (*constant->constant);
        if (known)
            value = *known;
        return known;
    }
    return CuFail (constantId, "[*][*]",
                   CuFormat ({"Undefinierte Konstante \"[*]\"", "Undefined constant \"[*]\""}, name),
                   extensions ? extensions->ExplainLoadFailures ({}) : std::string ());
}
}

std::optional<std::int64_t> GetNumericConstant (std::string_view text, CwScript* engine)
{
    std::uint64_t sum = 0; // wraps around
    for (const std::string& part : CuSplit (text, '+'))
    {
        const std::string_view term = CuTrim (part);
        std::size_t used = 0;
        const std::int64_t number = CuStrToSInt64 (term, &used, 0);
        if (used == term.size ())
        {
            sum += static_cast<std::uint64_t> (number);
            continue;
        }
        CwSValue value;
        if (!readConstant (term, engine, value))
            return std::nullopt;
        if (value.GetType () != CwSType::Integer)
        {
            CuFail (constantId,
                    {"Die Konstante \"[*]\" ist kein Zahlenwert.", "The constant \"[*]\" is not a number value."},
                    term);
            return std::nullopt;
        }
        sum += static_cast<std::uint64_t> (value.GetInteger ());
    }
    return static_cast<std::int64_t> (sum);
}
