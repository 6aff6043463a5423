// The names of months and weekdays, whole and short; weeks begin on Sunday here.
#pragma once

#include "base/CuText.h"

#include <array>

inline constexpr std::array<CuText, 12> CuMonthNames {{{"Januar", "January"},
                                                       {"Februar", "February"},
                                                       {"März", "March"},
                                                       {"April", "April"},
                                                       {"Mai", "May"},
                                                       {"Juni", "June"},
                                                       {"Juli", "July"},
                                                       {"August", "August"},
                                                       {"September", "September"},
                                                       {"Oktober", "October"},
                                                       {"November", "November"},
                                                       {"Dezember", "December"}}};

inline constexpr std::array<CuText, 12> CuMonthShortNames {{{"Jan", "Jan"},
                                                            {"Feb", "Feb"},
                                                            {"Mrz", "Mar"},
                                                            {"Apr", "Apr"},
                                                            {"Mai", "May"},
                                                            {"Jun", "Jun"},
                                                            {"Jul", "Jul"},
                                                            {"Aug", "Aug"},
                                                            {"Sep", "Sep"},
                                                            {"Okt", "Oct"},
                                                            {"Nov", "Nov"},
                                                            {"Dez", "Dec"}}};

inline constexpr std::array<CuText, 7> CuWeekdayNames {{{"Sonntag", "Sunday"},
                                                        {"Montag", "Monday"},
                                                        {"Dienstag", "Tuesday"},
                                                        {"Mittwoch", "Wednesday"},
                                                        {"Donnerstag", "Thursday"},
                                                        {"Freitag", "Friday"},
                                                        {"Samstag", "Saturday"}}};

inline constexpr std::array<CuText, 7> CuWeekdayShortNames {
    {{"So", "Sun"}, {"Mo", "Mon"}, {"Di", "Tue"}, {"Mi", "Wed"}, {"Do", "Thu"}, {"Fr", "Fri"}, {"Sa", "Sat"}}};
