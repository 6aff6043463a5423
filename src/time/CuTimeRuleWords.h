// The words of time rules, which their writer and their reader share.
#pragma once

#include "time/CuDateNames.h"

#include <algorithm>
#include <array>

namespace CuTimeRuleWords
{
enum class KindWord
{
    Daily,
    Weekly,
    MonthlyFixed,
    MonthlyDyn,
    YearlyFixed,
    YearlyDyn
};

inline constexpr std::array<CuText, 6> kindWords {{{"Täglich", "Daily"},
                                                   {"Wöchentlich", "Weekly"},
                                                   {"MonatlichFest", "MonthlyFixed"},
                                                   {"MonatlichDyn", "MonthlyDyn"},
                                                   {"JährlichFest", "YearlyFixed"},
                                                   {"JährlichDyn", "YearlyDyn"}}};

// The last one stands for 0, the others for 1 to 5.
inline constexpr std::array<CuText, 6> ordinalWords {{{"Erster", "First"},
                                                      {"Zweiter", "Second"},
                                                      {"Dritter", "Third"},
                                                      {"Vierter", "Fourth"},
                                                      {"Fünfter", "Fifth"},
                                                      {"Letzter", "Last"}}};

// Rules begin their weeks on Monday.
inline constexpr auto ruleWeekdays = []
{
    auto names = CuWeekdayNames;
    std::rotate (names.begin (), names.begin () + 1, names.end ());
    return names;
}();
}
