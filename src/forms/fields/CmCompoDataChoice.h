// What people choose from in combo boxes, lists and radio buttons: texts, each of which stands for a value.
#pragma once

#include "forms/definition/CwSetVarKind.h"
#include "script/catalogue/CwSFuncDef.h"

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct CmCompoDataChoice
{
    enum class Search
    {
        Standard,
        ListStart,
        ListAny,
        AutoComplete
    };

    std::vector<std::string> display, values; // equally many
    Search search = Search::Standard;
    bool isSorted = false, isSingle = false, hasAutoAction = false;
    char delimiter = '|';
    int lines = 5; // 0: as many as there is room for
    int max = 0;

    // Above 0, `display` and `values` are one name each: that of a data global with the list. So many entries or more
    // are shown behind a button.
    int virtualCount = 0;

    // ---- From a definition. What is wrong is reported to the keys.

    explicit CmCompoDataChoice (CwSetVarKeys& keys);
    void ReadEntries (CwSetVarKeys& keys, std::string_view display, std::string_view values);
    void ReadRequiredEntries (CwSetVarKeys& keys); // values may be empty, but have to be there

    // ---- Entries; places are counted from 0, and -1 is none

    // False, after a message, where the two lists do not fit.
    bool SetEntries (std::string_view display, std::string_view values);
    int PlaceOf (std::string_view value) const;
    std::optional<std::string> ValueAt (int place) const;

    // For kinds of which one entry is chosen.
    static std::optional<std::string> ValueOfOne (const CwSetVarVar& variable, const CwSetVarInput& input);
    static CwSetVarRaw StateOfOne (const CwSetVarVar& variable, const std::string* value);

    int Width (const CwSetVarLayoutMetrics& metrics, const CuTxt::Measure& textWidth) const; // of the widest text
    unsigned SortedStyle () const;

    // ---- For handlers: new entries in a field of one of these kinds. `fill` puts them into its control.
    static bool Change (CwSCall& call, std::initializer_list<const CwSetVarKind*> kinds,
                        void (*fill) (CmCompoDataField& field));
};
