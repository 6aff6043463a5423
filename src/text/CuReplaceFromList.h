// Puts variables back into a text: "C:\Windows\a.txt" becomes "%WinDir%\a.txt".
//
// Scripts have many variables, and many texts for the same ones: the values are sorted once, so that each place of a
// text finds those that begin there without a look at the others.
#pragma once

#include "base/CuNamedList.h"

#include <array>
#include <cstddef>
#include <string>
#include <vector>

namespace CuStuff
{
class VariableValues
{
public:
    // The list must outlive this object. With `wholeComponents`, only values that are one or several whole names of a
    // path are replaced.
    VariableValues (const CuNameValueList& list, bool wholeComponents, char marker = '%');
    VariableValues (const VariableValues&) = delete;

    // Replaces values by their names between two markers, in the order of the list; tells how many times. Names already
    // put in stay as they are.
    std::size_t Replace (std::string& text) const;

private:
    struct Value
    {
        std::string folded;
        const CuNameValueList::Entry* variable;
        const Value* start = nullptr; // the longest other value that this one begins with
    };

    std::vector<Value> values_;            // sorted
    std::array<std::size_t, 257> from_ {}; // where the values with a first character begin
    bool wholeComponents_;
    char marker_;
};

inline std::size_t ReplaceFromList (std::string& text, const CuNameValueList& list, bool wholeComponents,
                                    char marker = '%')
{
    return VariableValues (list, wholeComponents, marker).Replace (text);
}
}
