// Dates. They know neither the clock nor a time zone, so linked machines agree on them. A field may be set
// beyond its end: 32 January is 1 February.

#include "kiv/script/classes.h"
#include "kiv/value/convert.h"

#include <chrono>

namespace
{

namespace Time = std::chrono;

// In the order of the constructor's arguments.
enum Field
{
    kYear,
    kMonth, // from 0
    kDay,
    kHours,
    kMinutes,
    kSeconds,
    kWeekday // from Sunday; follows from the others
};
using Fields = std::array<std::int64_t, 7>;

constexpr int kYearZero = 1900;

Fields fieldsOf(const KivDate& date)
{
    const Time::sys_seconds moment{Time::seconds(date.seconds)};
    // Rounds down, not towards zero, so the time of day is not negative before 1970 either: -1
    // second is 31 December 1969, 23:59:59.
    const auto midnight = Time::floor<Time::days>(moment);
    const Time::year_month_day day(midnight);
    const Time::hh_mm_ss time(moment - midnight);
    return {int(day.year()),
            unsigned(day.month()) - 1,
            unsigned(day.day()),
            time.hours().count(),
            time.minutes().count(),
            time.seconds().count(),
            Time::weekday(midnight).c_encoding()};
}

// Takes year * 12 + month, with January as 0: 24001 is February 2000. The month must not be
// negative, as the remainder would then name no month; `set` sees to that.
std::int64_t secondsAt(std::int64_t month) // since the year 0
{
    const Time::sys_days first = Time::year(int(month / 12)) / int(month % 12 + 1) / 1;
    return Time::sys_seconds(first).time_since_epoch().count();
}

// Ignores the weekday, which fieldsOf works out anew from the seconds.
void set(KivDate& date, const Fields& f)
{
    constexpr std::int64_t kLastMonth = 10'000 * 12;
    // Months beyond a year carry over: year 2001 with month 14 is 24026, which is March 2002. The
    // limits are January of the year 0 and January of the year 10000.
    const std::int64_t month = std::clamp<std::int64_t>(f[kYear] * 12 + f[kMonth], 0, kLastMonth);
    // From the day down, everything is plain seconds from the start of the month, so fields may be
    // too large or negative: hour -1 is 23 o'clock on the day before. 64 bits hold this for any
    // 32-bit fields.
    const std::int64_t rest = (((f[kDay] - 1) * 24 + f[kHours]) * 60 + f[kMinutes]) * 60 + f[kSeconds];
    // Limited again, because days or hours can lead out of the range that the month was kept in.
    // This also keeps the year within what std::chrono::year can hold.
    date.seconds = std::clamp(secondsAt(month) + rest, secondsAt(0), secondsAt(kLastMonth));
}

// `from` is taken off the field: getYear gives 105 in 2005.
template<Field field, int from = 0>
KivValuePtr get(KivDate& date, KivArguments)
{
    return KivMakeInteger(std::int32_t(fieldsOf(date)[field]) - from);
}

// Values up to `lastShort` count from 1900.
template<Field field, std::int64_t lastShort = INT64_MIN>
KivValuePtr change(KivDate& date, KivArguments a)
{
    // The other fields stay as they are and the whole is worked out again, so a day that the new
    // month lacks runs on: setMonth(1) on 31 January 2001 gives 3 March.
    Fields fields = fieldsOf(date);
    const std::int64_t value = KivToInteger(a[0]);
    // setYear(99) gives 1999 and setYear(100) gives 2000, but 101 stays the year 101. With the
    // default limit no 32-bit value is short, so the other setters take theirs as they are.
    fields[field] = value <= lastShort ? value + kYearZero : value;
    if (a.count)
        set(date, fields);
    return nullptr;
}

template<KivValuePtr (*method)(KivDate&, KivArguments)>
constexpr auto of = KivMethodOf<KivDate, method>;

constexpr KivMethod kMethods[] = {
    {"getFullYear", of<get<kYear>>},
    {"getYear", of<get<kYear, kYearZero>>},
    {"getMonth", of<get<kMonth>>},
    {"getDate", of<get<kDay>>},
    {"getDay", of<get<kWeekday>>},
    {"getHours", of<get<kHours>>},
    {"getMinutes", of<get<kMinutes>>},
    {"getSeconds", of<get<kSeconds>>},
    {"getMilliseconds", [](KivValue&, KivArguments) { return KivMakeInteger(0); }},
    {"setFullYear", of<change<kYear>>},
    {"setYear", of<change<kYear, 100>>},
    {"setMonth", of<change<kMonth>>},
    {"setDate", of<change<kDay>>},
    {"setHours", of<change<kHours>>},
    {"setMinutes", of<change<kMinutes>>},
    {"setSeconds", of<change<kSeconds>>},
    {"setMilliseconds", KivDoNothing}};

} // namespace

KivValuePtr KivDateMethod(const KivName& name)
{
    return KivNativeOf(KivFindRow(kMethods, name, KivCase::any));
}

KivValuePtr KivMakeDate(KivArguments arguments)
{
    // Without arguments this is noon on 1 January 1900, as the year 0 is a short one below.
    Fields fields = {0, 0, 1, 12, 0, 0};
    // Stops before kWeekday: six arguments count at most, and further ones are ignored.
    for (int i = 0; i < std::min<int>(arguments.count, kWeekday); ++i)
        fields[i] = KivToInteger(arguments[i]);
    // Here 99 is the last short year, while setYear takes 100 as short too. Negative years are
    // moved as well: -1 becomes 1899.
    if (fields[kYear] < 100)
        fields[kYear] += kYearZero;
    const KivPtr date = new KivDate;
    set(*date, fields);
    return date;
}

KivString KivDateToString(const KivDate& date)
{
    const Fields f = fieldsOf(date);
    char text[64];
    // The names lie three letters apart without separators, so weekday 6 starts at 18, "Sat". The
    // day fills three places and brings its own space: "Sat Jan  1 12:00:00 2000".
    std::snprintf(text, sizeof text, "%.3s %.3s%3d %02d:%02d:%02d %d",
                  &"SunMonTueWedThuFriSat"[f[kWeekday] * 3],
                  &"JanFebMarAprMayJunJulAugSepOctNovDec"[f[kMonth] * 3], int(f[kDay]), int(f[kHours]),
                  int(f[kMinutes]), int(f[kSeconds]), int(f[kYear]));
    return text;
}
