// Public holidays of Germany: on a fixed day, by their distance from Easter, or on the day of penance.
//
// Which of them are days off depends on the federal state, and on the year: states add days by law, for good or just
// once. A list is computed for one year at a time; scripts may bring lists of their own.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct CuHoliday
{
    enum class Rule
    {
        Fixed,
        Easter,
        Penance // the Wednesday before 23 November
    };
    enum class Work
    {
        FullDay,
        HalfDay,
        Free
    };

    struct Law // makes it a day off in these states too
    {
        std::uint32_t states;
        int firstYear, lastYear;
    };

    int id = 0;
    std::string name;
    Rule rule = Rule::Fixed;
    int ruleDay = 0, ruleMonth = 0;
    int easterOffset = 0;
    std::uint32_t states = 0;
    std::span<const Law> laws;
    Work preset = Work::FullDay; // another value holds in every state

    // In the computed year; a day that only laws have made a holiday has none where they do not hold:
    int day = 0, month = 0;
    std::uint32_t statesThen = 0;
    Work work = Work::FullDay;
};

class CuHolidayList
{
public:
    static constexpr std::uint32_t allStates = 0x7FFFFFFF;

    // The holidays that the program knows.
    static CuHolidayList Build ();

    void AddFixed (int id, std::string_view name, int day, int month, std::uint32_t states,
                   CuHoliday::Work preset = {});
    void AddEaster (int id, std::string_view name, int offset, std::uint32_t states, CuHoliday::Work preset = {});
    void AddPenance (int id, std::string_view name, std::uint32_t states, CuHoliday::Work preset = {});

    // Finds the day of each holiday, and whether people work on it in one of these states.
    void ComputeYear (int year, std::uint32_t states);

    // The first holiday on that day of the computed year, if there is one.
    const CuHoliday* Find (int day, int month) const noexcept;

    const std::vector<CuHoliday>& Holidays () const noexcept { return holidays_; }

private:
    std::vector<CuHoliday> holidays_;
};
