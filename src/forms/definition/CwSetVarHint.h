// A hint on how a field is filled in, for those that ask for one. Its kind adds what its definition says.
#pragma once

#include "base/CuFormat.h"

#include <optional>
#include <string>
#include <utility>

struct CwSetVarVar;

class CwSetVarHint
{
public:
    static std::string Of (const CwSetVarVar& variable);

    // Lines stand below each other.
    template <class... Arguments>
    void Add (const CuText& pattern, const Arguments&... arguments)
    {
        if (!text_.empty ())
            text_ += '\n';
        CuAppendFormat (text_, pattern, arguments...);
    }
    template <class Value>
    void AddRange (const std::optional<Value>& min, const std::optional<Value>& max)
    {
        if (min && max)
            Add ({"Wertebereich: [*] - [*]", "Range: [*] - [*]"}, *min, *max);
        else if (min)
            Add ({"Untergrenze: [*]", "Lower value: [*]"}, *min);
        else if (max)
            Add ({"Obergrenze: [*]", "Upper value: [*]"}, *max);
    }
    void AddColors ();
    void AddDoubleClick ();
    void Continue (const CuText& text); // the last line

private:
    std::string text_;
};
