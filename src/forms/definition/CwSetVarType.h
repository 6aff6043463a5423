// The types that definitions name, and how the keys are read that only they have.
#pragma once

#include "forms/definition/CwSetVarKind.h"

#include <string>
#include <string_view>

class CwSetVarKeys;

struct CwSetVarType
{
    std::string_view name;
    CwSetVarKind kind;

    // Reports what is wrong to the keys, which keep it.
    CwSetVarKindData (*read) (CwSetVarKeys& keys);

    bool canBeRequired = true; // else an empty value is always allowed
};

// Without regard to case.
const CwSetVarType* FindSetVarType (std::string_view name);

std::string ListSetVarTypes (); // "Bool, Button", for messages

// The readers, by what they read.
namespace CwSetVarRead
{
CwSetVarKindData Combo (CwSetVarKeys& keys);
CwSetVarKindData EditCombo (CwSetVarKeys& keys);
CwSetVarKindData List (CwSetVarKeys& keys);
CwSetVarKindData Radio (CwSetVarKeys& keys);
CwSetVarKindData Tree (CwSetVarKeys& keys);
CwSetVarKindData ColumnTree (CwSetVarKeys& keys);
CwSetVarKindData Table (CwSetVarKeys& keys);
CwSetVarKindData TableInput (CwSetVarKeys& keys);
CwSetVarKindData TableState (CwSetVarKeys& keys);
CwSetVarKindData TableEx (CwSetVarKeys& keys);
CwSetVarKindData Explorer (CwSetVarKeys& keys);
}
