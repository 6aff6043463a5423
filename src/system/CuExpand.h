// Variables in texts: a name between two percent signs stands for its value.
//
// Values come from the environment, from a table of built-in names, from the registry, where the name is a full path, and
// from INI files, where it is file|section|key.
// A variable that names itself, directly or through others, is unknown inside its own value, so that every expansion
// ends.
#pragma once

#include "base/CuNamedList.h"

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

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

using VariableLookup = std::function<std::optional<std::string> (std::string_view name)>;

struct ExpandRules
{
    char delimiter = '%';
    bool escape = false;    // two delimiters stand for one
    bool strict = false;    // an unknown name is an error; otherwise the reference stays as it is
    bool recursive = false; // values are expanded as well
};

// Nothing only where the rules are strict; the reason is among the thread's messages then.
std::optional<std::string> ExpandPercentVars (std::string_view text, const VariableLookup& lookup,
                                              const ExpandRules& rules);

std::string ExpandVariables (std::string_view text, unsigned sources, const CuNameValueList* list = nullptr,
                             char delimiter = '%');
std::optional<std::string> ExpandNested (std::string_view text, bool strict, unsigned sources);

std::optional<std::string> LookupVariable (std::string_view name, unsigned sources,
                                           const CuNameValueList* list = nullptr);

// The values of the built-in names stay those of their first use, the date and the time included.
void FillBuiltinVariables (bool refresh);

// Puts the list's values in the place of their names between two marks, without regard to case. With `spacing`, a value
// that begins with "=" is kept apart from an assignment's own "=" before it. Each line ends with a line feed afterwards.
void ReplaceMarkers (std::string& text, std::string_view open, std::string_view close, const CuNameValueList& list,
                     bool spacing);
void ReplaceMarkersInLines (std::vector<std::string>& lines, std::string_view open, std::string_view close,
                            const CuNameValueList& list, bool spacing);
}
