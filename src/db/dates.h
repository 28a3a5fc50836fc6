// Dates as the database stores them: days since 1 January 1900. Competitions count their days differently.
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

// The default day, 15 April 2004, is the current one while no competition runs.
constexpr std::int32_t AgeInYears(std::int32_t birthdate, std::int32_t day = DateToDayNumber(15, 4, 2004))
{
    return std::int32_t((double(day) - birthdate + 1) / 365.25);
}

} // namespace DB
