// Texts that stand for values of scripts. Definitions describe trees and tables by them, and the value of such a field
// is one.
#pragma once

#include "base/CuNamedList.h"
#include "forms/definition/CwSetVarVar.h"
#include "forms/form/CmCompoDataField.h"
#include "script/value/CwSTypeDesc.h"
#include "script/value/CwSValue.h"

#include <string>
#include <string_view>
#include <vector>

namespace CmCompoDataLiteral
{
// The value that a key of the definition stands for. False after a message that names the key.
bool convert (const char* key, std::string_view text, CwSTypeDesc type, CwSValue& value);

// The same for lists and a map; an empty text is one without items.
bool readTexts (const char* key, std::string_view text, std::vector<std::string>& texts);
bool readNumbers (const char* key, std::string_view text, std::vector<int>& numbers);
bool readNamedTexts (const char* key, std::string_view text, CuNameValueList& texts);

// The value of a field, and its text. What cannot be converted is empty.
CwSValue valueOf (std::string_view text, CwSTypeDesc type);
std::string textOf (CwSValue value);

// For controls of which such a text says what is chosen or entered in them.
template <class Control>
void readRows (const CmCompoDataField& field, CwSetVarInput& input)
{
    input.value = static_cast<Control*> (field.Main ())->GetRows (field.variable->requiredMessage, input.complaint);
}

template <class Control>
void writeRows (CmCompoDataField& field, const CwSetVarRaw& state)
{
    static_cast<Control*> (field.Main ())->SetRows (std::get<std::string> (state));
}
}
