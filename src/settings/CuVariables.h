// The variables that texts can name between percent signs.
//
// Values come from the environment, from a table of built-in names, from the registry, where the name is a full path,
// and from INI files, where it is file|section|key.
#pragma once

#include "text/CuExpand.h"

namespace CuStuff
{
// Asked in the order environment, built-in, registry, INI files.
enum ExpandSources : unsigned
{
    FromEnvironment = 1,
    FromRegistry = 2,
    FromIni = 4,
    FromBuiltin = 8,
    AllSources = 15,
    ListFirst = 0x8000 // the caller's list is asked before the sources, not after them
};

std::string ExpandVariables (std::string_view text, unsigned sources, const CuNameValueList* list = nullptr,
                             char delimiter = '%');
std::optional<std::string> ExpandNested (std::string_view text, bool strict, unsigned sources);

std::optional<std::string> LookupVariable (std::string_view name, unsigned sources,
                                           const CuNameValueList* list = nullptr);

// The values of the built-in names stay those of their first use, the date and the time included.
void FillBuiltinVariables (bool refresh);
}
