// What a built-in takes and gives back, read from its signature.
//
// A signature is a row of parameters: "M" (the call must give it) or "O" (it may), the code of the type, and the name
// between apostrophes. "MS'sFile'OI'iFlags'" takes a text sFile and perhaps a number iFlags. A "." at the end stands
// for any number of further arguments.
#pragma once

#include "script/value/CwSTypeDesc.h"

#include <optional>
#include <span>
#include <string_view>
#include <vector>

class CwSStructMan;
struct CwSFuncDef;

struct CwSParam
{
    CwSTypeDesc type;
    std::string_view name; // empty when it has none; listings then show "x"
    bool isMandatory = false;
    bool isSecret = false; // no message may show the argument
};

struct CwSSignature
{
    CwSTypeDesc result;   // VOID where nothing is returned
    CwSTypeDesc receiver; // VOID for a global function
    std::vector<CwSParam> params;
    bool isOpen = false; // any further arguments may follow

    // The signature of a built-in, read when somebody first asks for it, and kept. Any thread may ask. An extension
    // brings the structures that its functions name.
    static const CwSSignature& Of (const CwSFuncDef& record, std::span<const CwSTypeDesc> structs = {});

    // Reads the parameters. With `structs`, the structures in their types must be known there. False after a message.
    bool ReadParams (std::string_view signature, const CwSStructMan* structs);
};

// Takes one parameter from the front of a signature; nothing after a message, and then the text stays as it was.
std::optional<CwSParam> ParseSignatureParam (std::string_view& signature, const CwSStructMan* structs);
