#include "ai/team/levels.h"
#include "ai/team/tuning.h"
#include "file/folder.h"
#include "match/core/setup.h"
#include "match/two_teams.h"

using Levels = TwoTeams;
using enum DifficultyColumn;

TEST_F(Levels, everyColumnHasItsValues)
{
    for (int row = 0; row < 8; row++)
        for (int column = 0; column < int(count); column++)
            EXPECT_EQ(DIFFICULTY_getValue(row, DifficultyColumn(column)) > 0, column != 19 && column != 20)
                << column;
    EXPECT_EQ(DIFFICULTY_getValue(8, cpuGoalieSkill), -1);
    EXPECT_FALSE(DIFFICULTY_setValue(-1, cpuGoalieSkill, 1));
}

TEST_F(Levels, valuesLeanToTheNeighbouringLevel)
{
    const int values[] = {30, 20, 10, 5, 50, 60, 70, 70};
    for (int row = 0; row < 8; row++)
        DIFFICULTY_setValue(row, cpuBadPassPercent, values[row]);
    DIFFICULTY_setWeight(1, 1);
    const struct
    {
        int level, people, skill;
        int strong, weak; // by the weight, and by the skill
    } kCases[] = {
        {0, 0, 0, 20, 58}, {1, 0, 10, 10, 22}, {3, 0, 99, 3, 5},
        {9, 0, -1, 3, 7},  {0, 1, 0, 60, 30},  {3, 1, 0, 70, 70},
    };
    for (const auto& expected : kCases)
    {
        VAR_setint("OPTIONS/DIFFICULTY_LEVEL", expected.level);
        match().teams[0].humanControllers = 1;
        match().teams[1].humanControllers = expected.people;
        TEAMSHEET_get(1).overallSkill = expected.skill;
        EXPECT_EQ(DIFFICULTY_value(cpuBadPassPercent, 0), DIFFICULTY_rowValue(cpuBadPassPercent, 0));
        EXPECT_EQ(DIFFICULTY_value(cpuBadPassPercent, 1), expected.strong);
        EXPECT_EQ(DIFFICULTY_skillScaledValue(1, cpuBadPassPercent), expected.weak);
    }
}

TEST_F(Levels, theScoreAndTheShotsCount)
{
    begin();
    DIFFICULTY_setValue(DIFFICULTY_getLevel(), cpuSetPlayAccuracy, 80);
    match().statistics.teams[1].goals = 1;
    for (const auto& [goals, factor] : {std::pair(0, 0.8f), {1, 0.6f}, {2, 0.4f}, {9, 0.2f}})
    {
        match().statistics.teams[0].goals = goals;
        EXPECT_FLOAT_EQ(DIFFICULTY_leadScaledFactor(player(0, 5)), factor);
    }
    match().difficulty.shotBoost = true;
    match().difficulty.shotDamp = false;
    for (int shots = 0; shots < 7; shots++)
    {
        EXPECT_EQ(DIFFICULTY_shotBoostActive(), shots < 3);
        EXPECT_EQ(DIFFICULTY_shotDampActive(), shots >= 5);
        STATS_recordShot(player(shots % 2, 9), true);
    }
}

TEST_F(Levels, tuningIsLaidInLayers)
{
    const TestFolder folder;
    folder.write("AI/tm7.ini", "OPTION_VALUE_CROSS = 77\n[NORMAL]\nCPU_PASS_PERCENT = 90");
    folder.write("pl103.ini", "[NORMAL]\nCPU_DRIBBLE_PERCENT = 5");
    folder.write("pl104.ini", "[NORMAL]\nCPU_DRIBBLE_PERCENT = 6\nbroken");
    // Out of range, so that the sanitizer would report an overflow.
    folder.write("pl105.ini", "[NORMAL]\nCPU_DRIBBLE_PERCENT = -2147483648");
    TEAMSHEET_get(0).teamId = 7;
    TEAMSHEET_get(0).initialSettings.attack = 1;
    TEAMSHEET_get(1).initialSettings.attack = 3; // no style
    VAR_setcommandline({"NORMAL/CPU_SHOT_DIST=1234"});
    const CpuOptionSet plain = CPUAI_captureOptionSet(Mentality::normal, 0);
    const auto before = std::filesystem::current_path();
    std::filesystem::current_path(folder.path(""));
    begin();
    std::filesystem::current_path(before);

    const CpuOptionSet& team = match().tuning[0].teamSets[std::size_t(Mentality::normal)];
    EXPECT_GT(team.lobPass, plain.lobPass); // long balls
    EXPECT_EQ(team.pass, 90);
    EXPECT_EQ(team.shot, 10 - team.dribble);
    EXPECT_EQ(team.shotDistance, 1234);
    EXPECT_EQ(match().tuning[0].values.cross, 77);
    EXPECT_EQ(CPUAI_getOptionSet(player(0, 3)).dribble, 5);
    EXPECT_EQ(CPUAI_getOptionSet(player(0, 3)).pass, 90);
    EXPECT_EQ(CPUAI_getOptionSet(player(0, 4)).dribble, team.dribble);
    player(0, 3).id = 115; // a substitute
    EXPECT_EQ(CPUAI_getOptionSet(player(0, 3)).dribble, team.dribble);

    // One side's tuning doesn't affect the other side.
    EXPECT_EQ(CPUAI_getOptionSet(player(1, 3)).pass, plain.pass);
    EXPECT_EQ(CPUAI_getOptionSet(player(1, 3)).lobPass, plain.lobPass);
    EXPECT_NE(match().tuning[1].values.cross, 77);
    for (const CpuOptionSet& set : match().tuning[1].teamSets)
        EXPECT_GT(std::min({set.dribble, set.pass, set.shot, set.sprintDribble, set.dribbleSafe,
                            set.shotDistance, set.shotAngle, set.lobPass, set.throughPass, set.clearance,
                            set.groundPass, set.groundPassSafe}),
                  0);
    VAR_setcommandline({});
}

TEST_F(Levels, aDamagedTuningArchiveLeavesTheDefaults)
{
    const TestFolder folder;
    folder.write(kTuningArchive, "BIGF and then nothing");
    const auto before = std::filesystem::current_path();
    std::filesystem::current_path(folder.path(""));
    begin();
    std::filesystem::current_path(before);
    EXPECT_GT(match().tuning[1].values.maxOptionValue, 0);
}
