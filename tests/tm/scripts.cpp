#include "file/files.h"
#include "forge/competition/round_robin.h"
#include "system/random.h"
#include "tm/script/career_tables.h"
#include "tm/script/script_file.h"

#include <gtest/gtest.h>

#include <map>

static std::vector<std::byte> bytesOf(std::initializer_list<int> values)
{
    std::vector<std::byte> bytes;
    for (const int value : values)
        bytes.push_back(std::byte(value));
    return bytes;
}

TEST(CompetitionScript, isReadAsItIsWritten)
{
    // Two groups. The codes 10 and 2 have no meaning and no value.
    const auto file = bytesOf({1, 0, 0, 0, 0, 6, 2, 1, 14, 32, 2, 0,   3, 5, 3, 10, 12, 4, 13, 1,  0,
                               7, 1, 8, 0, 1, 0, 0, 5, 1,  8,  1, 254, 0, 7, 5, 6,  12, 2, 8,  255});
    const auto script = TM::ScriptFile::read(file, "test");
    ASSERT_TRUE(script);
    const TM::CompetitionScript& competition = *script->competition(0);
    EXPECT_EQ(competition.header.kind, 14);
    ASSERT_EQ(competition.groups.size(), 2u);
    EXPECT_EQ(competition.groups[0].group.groupNumber, 3);
    EXPECT_EQ(competition.groups[0].group.teamCount(), 4u);
    ASSERT_EQ(competition.groups[0].fixtures.size(), 1u);
    EXPECT_EQ(competition.groups[0].fixtures[0].date, (TM::SeasonDate{0, 8, 1}));
    EXPECT_EQ(competition.groups[1].group.stageType, TM::StageType::draw);
    EXPECT_EQ(script->competition(1), nullptr);
}

TEST(CompetitionScript, isRefusedWhenDamaged)
{
    const std::string text = FILE_readtext("data/cmn/fe/quor2004.trm").value();
    const std::vector file(reinterpret_cast<const std::byte*>(text.data()),
                           reinterpret_cast<const std::byte*>(text.data() + text.size()));
    ASSERT_TRUE(TM::ScriptFile::read(file, "test"));
    for (std::size_t size = 0; size + 1 < file.size(); size += 7)
        EXPECT_FALSE(TM::ScriptFile::read(std::span(file).first(size), "cut"));
    // Whatever is written over it, reading ends.
    Random32 random;
    random.seed(1);
    for (int i = 0; i < 300; i++)
    {
        auto damaged = file;
        for (int byte = 0; byte < 4; byte++)
            damaged[random.next() % damaged.size()] = std::byte(random.next());
        TM::ScriptFile::read(damaged, "damaged");
    }
}

TEST(CompetitionScript, letsEverybodyMeetEverybody)
{
    for (const int teams : {4, 5, 20})
        for (const int legs : {1, 2})
        {
            std::map<std::pair<int, int>, int> met;
            std::map<std::pair<int, int>, int> rounds; // by round and team
            std::map<int, int> home;
            for (const Forge::Pairing& one : Forge::roundRobin(teams, legs))
            {
                met[{std::min(one.home, one.away), std::max(one.home, one.away)}]++;
                home[one.home]++;
                for (const int team : {one.home, one.away})
                    EXPECT_EQ(++(rounds[{one.round, team}]), 1);
            }
            EXPECT_EQ(int(met.size()), teams * (teams - 1) / 2);
            for (const auto& [pair, times] : met)
                EXPECT_EQ(times, legs);
            for (const auto& [team, times] : home)
                EXPECT_NEAR(times, legs * (teams - 1) / 2.0, legs == 2 ? 0 : 1) << team;
        }
}

TEST(Calendar, knowsLeapYearsAndSundays)
{
    const struct
    {
        TM::Date date;
        int day, month, year;
        TM::Weekday weekday;
    } kCases[] = {{{27, 1, 2004}, 28, 1, 2004, TM::Weekday::sunday},
                  {{27, 1, 2003}, 0, 2, 2003, TM::Weekday::saturday},
                  {{30, 11, 2002}, 0, 0, 2003, TM::Weekday::wednesday}};
    for (const auto& expected : kCases)
    {
        TM::Date date = expected.date;
        EXPECT_EQ(date.nextDay(), expected.weekday);
        EXPECT_TRUE(date.day == expected.day && date.month == expected.month && date.year == expected.year);
    }
    EXPECT_EQ(TM::Date::daysBetween({0, 0, 1}, {0, 0, 0}), 365);
    const auto sundays = TM::Date::sundaysBetween({7, 8, 0}, {30, 7, 0});
    EXPECT_EQ(sundays.count, 2);
    EXPECT_EQ(sundays.first, (TM::SeasonDate{0, 8, 0}));
}

TEST(CareerTables, areReplacedOneByOne)
{
    const TM::xTable defaults;
    const auto stream = defaults.write();
    EXPECT_EQ(stream.size(), 293u);
    TM::xTable tables;
    tables.shortValues[0] = 1;
    EXPECT_TRUE(tables.read(stream, "test"));
    EXPECT_EQ(tables, defaults);
    EXPECT_TRUE(tables.read(bytesOf({1, 0, 0, 1, 0x86, 0xA0}), "test"));
    EXPECT_EQ(tables.valueBands[0], 100000);
    EXPECT_EQ(tables.valueBands[1], 1000);
    EXPECT_FALSE(tables.read(bytesOf({9, 0, 0, 0, 0, 0}), "test"));
}
