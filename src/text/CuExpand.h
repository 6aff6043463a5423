// Variables in texts: a name between two percent signs stands for its value.
//
// A variable that names itself, directly or through others, is unknown inside its own value, so that every expansion
// ends. Which variables there are is known to settings/CuVariables.h.
#pragma once

#include "base/CuNamedList.h"

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace CuStuff
{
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

// Puts the list's values in the place of their names between two marks, without regard to case. With `spacing`, a value
// that begins with "=" is kept apart from an assignment's own "=" before it. Each line ends with a line feed
// afterwards.
void ReplaceMarkers (std::string& text, std::string_view open, std::string_view close, const CuNameValueList& list,
                     bool spacing);
void ReplaceMarkersInLines (std::vector<std::string>& lines, std::string_view open, std::string_view close,
                            const CuNameValueList& list, bool spacing);
}
