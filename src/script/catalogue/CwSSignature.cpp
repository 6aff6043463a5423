/*
 * Turns the signature text of a built-in into typed parameters and keeps the outcome with the
 * record of the function. CwSSignature::Of answers from the record when it can; otherwise
 * ReadParams takes one parameter after another off the front of the text through
 * ParseSignatureParam, and the types are resolved afterwards. The finished object is published
 * through an atomic pointer.
 */
#include "script/catalogue/CwSSignature.h"

#include "base/CuFail.h"
#include "script/catalogue/CwSFuncDef.h"
#include "script/value/CwSStructMan.h"

#include <memory>

std::optional<CwSParam> ParseSignatureParam (std::string_view& signature, const CwSStructMan* structs)
{
    const auto invalid = [&]
    {
        CuFail (
            14711,
            {"Ungültiger Funktions-Prototyp an Position \"[*]\".", "Invalid function prototype at position \"[*]\"."},
            signature);
        return std::nullopt;
    };

    std::string_view rest = signature;
    if (rest.empty () || (rest[0] != 'M' && rest[0] != 'O'))
        return invalid ();
    CwSParam param;
    param.isMandatory = rest[0] == 'M';
    rest.remove_prefix (1);

    const std::optional<CwSTypeDesc> type = CwSTypeDesc::ParseCode (rest);
    if (!type)
        return invalid ();
    param.type = *type;

    if (!rest.empty () && rest[0] == '\'')
    {
        // For 'sFile' the closing apostrophe is found at 6: the name is 5 characters from 1 on,
        // and 7 are dropped.
        const std::size_t end = rest.find ('\'', 1);
        if (end == std::string_view::npos)
            return invalid ();
        // A view into the signature, whose text must therefore outlive the parameter.
        param.name = rest.substr (1, end - 1);
        rest.remove_prefix (end + 1);
    }
    if (structs && !param.type.Resolve (*structs))
        return std::nullopt;
    signature = rest;
    return param;
}

bool CwSSignature::ReadParams (std::string_view signature, const CwSStructMan* structs)
{
    while (!signature.empty () && signature != ".")
    {
        const auto param = ParseSignatureParam (signature, structs);
        if (!param)
            return false;
        params.push_back (*param);
    }
    isOpen = !signature.empty ();
    return true;
}

const CwSSignature& CwSSignature::Of (const CwSFuncDef& record, std::span<const CwSTypeDesc> structs)
{
    if (const CwSSignature* const known = record.compiled.load (std::memory_order_acquire))
        return *known;

    CwSStructMan known;
    for (const CwSTypeDesc type : structs)
        known.AddStruct (type);
    const CuMsgSuppress quiet;
    auto signature = std::make_unique<CwSSignature> ();
    // Read without structures, so an unknown one does not stop the reading; the types are resolved
    // below.
    signature->ReadParams (record.signature, nullptr);
    signature->result = CwSTypeDesc::InitFromCode (record.result).value_or (CwSTypeDesc ());
    signature->receiver = CwSTypeDesc::InitFromCode (record.receiver).value_or (CwSTypeDesc ());
    signature->result.Resolve (known);
    for (std::size_t i = 0; i < signature->params.size (); ++i)
    {
        signature->params[i].type.Resolve (known);
        // Bit i belongs to parameter i: a mask of 5 marks the first and the third.
        signature->params[i].isSecret = record.secret >> i & 1;
    }

    // Two threads may read the same signature at once: the first one's stays.
    const CwSSignature* first = nullptr;
    // On success the record takes over the object, hence the release; otherwise `first` now points
    // at the winner and this copy is freed.
    if (record.compiled.compare_exchange_strong (first, signature.get (), std::memory_order_acq_rel))
        return *signature.release ();
    return *first;
}
