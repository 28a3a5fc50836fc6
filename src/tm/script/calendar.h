// The competition's dates. Days and months count from 0 and years from the season's first, which is 2002.
#pragma once

#include <cstdint>

namespace TM
{

inline constexpr int kFirstYear = 2002;

enum class Weekday
{
    sunday,
    monday,
    tuesday,
    wednesday,
    thursday,
    friday,
    saturday
};

struct SeasonDate
{
    int day = 0, month = 0, year = 0;

    bool operator==(const SeasonDate&) const = default;
};

// A date as one number, in the order of the calendar. The six bits below the day hold the kick-off slot.
using DateKey = std::int32_t;
constexpr DateKey dateKey(const SeasonDate& date, int kickoffSlot = 0)
{
    return kickoffSlot | date.day << 6 | date.month << 11 | date.year << 15;
}
constexpr DateKey matchDayOf(DateKey key)
{
    return key & ~63;
}
constexpr SeasonDate dateOf(DateKey key)
{
    return {key >> 6 & 31, key >> 11 & 15, key >> 15};
}

// Tells whether the numbers can be a date: those of a file may be anything.
constexpr bool isDate(const SeasonDate& date)
{
    constexpr int longestMonth = 31, months = 12, mostYears = 100;
    return date.day >= 0 && date.day < longestMonth && date.month >= 0 && date.month < months &&
           date.year >= 0 && date.year < mostYears;
}

// Counts the days since the start of the first year, for the time between fixtures. Every year has 365.
int dayNumber(const SeasonDate& date);

struct KickoffTime
{
    int hour, minute;
};
constexpr KickoffTime kickoffTime(int slot)
{
    return {10 + slot % 4, 15 * (slot % 4)};
}

// A day of the calendar that people use, with its leap years.
struct Date
{
    int day = 0, month = 0, year = kFirstYear;

    static Date of(const SeasonDate& date) { return {date.day, date.month, kFirstYear + date.year}; }
    SeasonDate seasonDate() const { return {day, month, year - kFirstYear}; }

    Weekday weekday() const;
    Weekday nextDay(); // moves on by a day and returns its weekday

    // The second date is not later than the first.
    static int daysBetween(const SeasonDate& later, const SeasonDate& earlier);

    struct Sundays
    {
        int count = 0;
        SeasonDate first;
    };
    static Sundays sundaysBetween(const SeasonDate& later, const SeasonDate& earlier);
};
Weekday firstWeekdayOfMonth(int yearsAfterFirst, int month);

} // namespace TM
