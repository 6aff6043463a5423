// The types that extension libraries describe. Each record becomes a type, or nothing after a message.
#pragma once

#include "script/extension/QtzExtension.h"
#include "script/value/CwSTypeDesc.h"

#include <optional>

class CwSStructMan;

std::optional<CwSTypeDesc> InitFromExtDesc (const CwSExtTypeV2& record, const CwSStructMan& structs);
std::optional<CwSTypeDesc> InitFromExtDesc (const CwSExtTypeV3& record, const CwSStructMan& structs);
std::optional<CwSTypeDesc> InitFromExtDesc (const CwSExtTypeV4& record, const CwSStructMan& structs);
