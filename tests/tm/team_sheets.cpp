#include "tm/bridge/team_sheets.h"
#include "db/database.h"
#include "db/update.h"
#include "file/config.h"
#include "match/line_up/sheet.h"
#include "system/settings.h"

#include <gtest/gtest.h>

TEST(TeamSheets, takeThoseWhoCanPlay)
{
    CONFIG_load({});
    DB::LoadFrontEndDatabases();
    DB::SetLanguageDatabase("data/cmn/fe/eng.db");
    const int home = VAR_getint("HOME_TEAM"), away = VAR_getint("AWAY_TEAM");
    TM::buildTeamSheets(home, away);
    const TeamSheet before = TEAMSHEET_get(0);
    ASSERT_EQ(before.playerCount, 18);
    EXPECT_EQ(before.players[0].position, 0);
    EXPECT_LT(before.players[10].position, kPositionsOnPitch);
    EXPECT_TRUE(LINEUP_isOnBench(before.players[11].position));
    for (const int team : {0, 1})
    {
        TeamSheet& sheet = TEAMSHEET_get(team);
        EXPECT_FALSE(sheet.name15.empty());
        EXPECT_EQ(TEAMSHEET_findById(team, sheet.captainId).playerId, sheet.captainId);
        EXPECT_EQ(TEAMSHEET_findById(team, sheet.settings.takers[3]).playerId, sheet.settings.takers[3]);
        for (std::size_t i = 0; i < std::size_t(sheet.playerCount); i++)
            for (int skill = 0; skill <= int(Attribute::handling); skill++)
            {
                const int value = TEAMSHEET_store().attributes[team][i][skill];
                EXPECT_TRUE(value >= 1 && value <= 100) << sheet.players[i].displayName << ": " << value;
            }
    }

    const int injured = before.players[4].playerId, tired = before.players[5].playerId,
              suspended = before.players[6].playerId;
    VAR_setint("OPTIONS/SUSPENSIONS", 1);
    DB::FieldRef::FromKeyedTable("playerstasis", DB::Condition("playerid", injured))
        .Apply({DB::ColumnSet("injurydaysout", 9)});
    DB::FieldRef::FromKeyedTable("playerstasis", DB::Condition("playerid", suspended))
        .Apply({DB::ColumnSet("currentredcardcount", 1)});
    DB::FieldRef::FromKeyedTable("playerstats", DB::Condition("playerid", tired))
        .Apply({DB::ColumnSet("fatigue", 25)});
    TM::buildTeamSheets(home, away);
    DB::ResetAllTables();
    CONFIG_load({});
    const TeamSheet& sheet = TEAMSHEET_get(0);
    EXPECT_EQ(sheet.injuredCount, before.injuredCount + 1);
    EXPECT_EQ(sheet.suspendedCount, before.suspendedCount + 1);
    const auto listed = TEAMSHEET_get(0).listed();
    const auto placeOf = [&](int id)
    { return std::size_t(std::ranges::find(listed, id, &TeamSheetPlayer::playerId) - listed.begin()); };
    EXPECT_EQ(placeOf(injured), listed.size());
    EXPECT_EQ(placeOf(suspended), listed.size());
    // Others from the bench take their places.
    EXPECT_EQ(std::ranges::count_if(listed, [](const TeamSheetPlayer& one)
                                    { return one.position < kPositionsOnPitch; }),
              11);
    ASSERT_LT(placeOf(tired), listed.size());
    EXPECT_EQ(TEAMSHEET_store().attributes[0][placeOf(tired)][std::size_t(Attribute::freshness)], 75);
}
