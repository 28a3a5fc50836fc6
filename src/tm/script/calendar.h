// Dates of the competition. Days and months are counted from 0, and years from the season's first one, 2002.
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

// A date as an integer that increases with time. The six lowest bits contain the kick-off time's slot.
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

// Returns whether the numbers form a date. Those from a file may not.
constexpr bool isDate(const SeasonDate& date)
{
    constexpr int longestMonth = 31, months = 12, mostYears = 100;
    return date.day >= 0 && date.day < longestMonth && date.month >= 0 && date.month < months &&
           date.year >= 0 && date.year < mostYears;
}

// Returns the number of days since the start of the first year. It is used for the time between fixtures, and
// all years have 365 days.
int dayNumber(const SeasonDate& date);

struct KickoffTime
{
    int hour, minute;
};
constexpr KickoffTime kickoffTime(int slot)
{
    return {10 + slot % 4, 15 * (slot % 4)};
}

// A date of the real calendar, including leap years.
struct Date
{
    int day = 0, month = 0, year = kFirstYear;

    static Date of(const SeasonDate& date) { return {date.day, date.month, kFirstYear + date.year}; }
    SeasonDate seasonDate() const { return {day, month, year - kFirstYear}; }

    Weekday weekday() const;
    Weekday nextDay(); // advances by one day and returns its weekday

    // `earlier` must not be later than `later`.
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
