/*
 * Converts between season dates, weekdays and day counts. Two calendars exist side by side: Date
 * steps through real months with leap days, while dayNumber() gives each year 365 days, so the two
 * can differ by a day across a 29 February.
 */
#include "tm/script/calendar.h"

#include <array>

namespace TM
{

static constexpr std::array kMonthLengths{31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
static constexpr int kDaysInWeek = 7, kMonths = 12;

static constexpr int monthLength(int month, int year)
{
    constexpr int february = 1;
    return kMonthLengths[month] + (month == february && year % 4 == 0);
}

// Day 0 of month 2 in year 0 gives 31 + 28 = 59, and so does 29 February (day 28 of month 1).
int dayNumber(const SeasonDate& date)
{
    constexpr int daysInYear = 365;
    int day = date.year * daysInYear + date.day;
    for (int month = 0; month < date.month; month++)
        day += kMonthLengths[month];
    return day;
}

Weekday firstWeekdayOfMonth(int yearsAfterFirst, int month)
{
    constexpr std::array firstOf2002{2, 5, 5, 1, 3, 6, 1, 4, 0, 2, 5, 0};
    int weekday = firstOf2002[month];
    for (int year = kFirstYear + 1; year <= kFirstYear + yearsAfterFirst; year++)
    {
        // A leap day shifts the weekdays of the months after it, and of January and February of the next
        // year.
        const bool leapDayBetween = month < 2 ? year % 4 == 1 : year % 4 == 0;
        // March 2004 starts from 5, becomes 6 for 2003 and (6 + 2) % 7 = 1 for 2004, a Monday.
        weekday = (weekday + (leapDayBetween ? 2 : 1)) % kDaysInWeek;
    }
    return Weekday(weekday);
}

Weekday Date::weekday() const
{
    return Weekday((int(firstWeekdayOfMonth(year - kFirstYear, month)) + day) % kDaysInWeek);
}

Weekday Date::nextDay()
{
    if (++day >= monthLength(month, year))
    {
        day = 0;
        if (++month == kMonths)
        {
            month = 0;
            year++;
        }
    }
    return weekday();
}

int Date::daysBetween(const SeasonDate& later, const SeasonDate& earlier)
{
    int days = 0;
    for (Date date = of(earlier); dateKey(date.seasonDate()) < dateKey(later); date.nextDay())
        days++;
    return days;
}

Date::Sundays Date::sundaysBetween(const SeasonDate& later, const SeasonDate& earlier)
{
    Sundays sundays;
    Date date = of(earlier);
    // nextDay() moves before the test, so `earlier` itself isn't counted but `later` is.
    for (int days = daysBetween(later, earlier); days > 0; days--)
        if (date.nextDay() == Weekday::sunday && ++sundays.count == 1)
            sundays.first = date.seasonDate();
    return sundays;
}

} // namespace TM
