// Dates as the database holds them: days since 1 January 1900. The competition counts its own days otherwise.
#pragma once

#include <chrono>
#include <cstdint>

namespace DB
{

constexpr std::int32_t DateToDayNumber(int day, int month, int year)
{
    const std::chrono::sys_days date = std::chrono::year(year) / month / day;
    const std::chrono::sys_days origin = std::chrono::year(1900) / 1 / 1;
    return std::int32_t((date - origin).count());
}

// Whole years. Without a competition that runs, the day is 15 April 2004.
constexpr std::int32_t AgeInYears(std::int32_t birthdate, std::int32_t day = DateToDayNumber(15, 4, 2004))
{
    return std::int32_t((double(day) - birthdate + 1) / 365.25);
}

} // namespace DB
