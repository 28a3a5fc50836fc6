#include "db/update.h"
#include "match/core/search.h"
#include "match/line_up/line_up.h"
#include "match/line_up/squad.h"
#include "match/line_up/substitutions.h"
#include "match/rules/state.h"
#include "tm/bridge/team_sheets.h"
#include "two_teams.h"

using Substitution = TwoTeams;

TEST_F(Substitution, isAskedForWithdrawnAndCarriedOut)
{
    begin();
    const int position = player(0, 5).positionCode;
    EXPECT_TRUE(SUBST_swapPlayers(0, 105, 106)); // both on the pitch
    EXPECT_EQ(player(0, 6).positionCode, position);
    EXPECT_EQ(SUBST_getRemaining(0), 3);

    EXPECT_TRUE(SUBST_swapPlayers(0, 111, 106));
    EXPECT_TRUE(SUBST_swapPlayers(0, 107, 112));
    // This substitute is already waiting to replace another player.
    EXPECT_FALSE(SUBST_swapPlayers(0, 108, 112));
    EXPECT_FALSE(SUBST_swapPlayers(0, 108, 999));
    EXPECT_TRUE(SUBST_swapPlayers(0, 108, 113));
    EXPECT_FALSE(SUBST_swapPlayers(0, 109, 114)); // no substitutions are left
    EXPECT_EQ(SUBST_cancelSwap(113, 0), 1);
    EXPECT_TRUE(SUBST_isSwapPair(0, 112, 107));

    SUBST_findSwap(0, 107)->reaction = SwapReaction::protest;
    SUBST_performPending();
    EXPECT_EQ(player(0, 6).id, 111);
    EXPECT_EQ(TEAMSHEET_getRoleCode(0, 111), position);
    EXPECT_TRUE(SUBST_isUnavailableUnswapped(106, 0));
    EXPECT_FALSE(SUBST_swapPlayers(0, 109, 106)); // a player who was substituted can't return
    EXPECT_EQ(player(0, 7).id, 107);
    SUBST_performPending();
    EXPECT_EQ(player(0, 7).id, 112);
    EXPECT_FALSE(SUBST_hasPending());

    SUBST_swapPlayers(0, 109, 114);
    EXPECT_TRUE(LINEUP_removePlayer(match().teams[0], player(0, 9)));
    EXPECT_EQ(SUBST_getRemaining(0), 1); // a sending-off withdraws the substitution
}

TEST_F(Substitution, nobodyComesOnForAPlayerWhoIsToBeSentOff)
{
    begin();
    SUBST_swapPlayers(0, 105, 111);
    STATS_setCard(player(0, 5), Card::red);
    SUBST_performPending();
    EXPECT_EQ(player(0, 5).id, 105);
    EXPECT_EQ(SUBST_getRemaining(0), 3);
}

TEST_F(Substitution, whoeverGoesInGoalStaysThereInAnotherFormation)
{
    begin();
    EXPECT_TRUE(SUBST_swapPlayers(0, 105, 100));
    LINEUP_assignTeamToFormation(match().teams[0]);
    EXPECT_TRUE(TEAM_findPlayerById(0, 105)->isKeeper());
    EXPECT_FALSE(TEAM_findPlayerById(0, 100)->isKeeper());
}

TEST_F(Substitution, whoeverChangesPlacesWithTheKeeperGuardsTheGoal)
{
    begin();
    state.playState = PlayState::open;
    for (const int keeper : {1, 0})
    {
        SUBST_swapPlayers(0, 100, 101);
        for (int step = 0; step < 60; step++)
            BE_stepsim();
        EXPECT_EQ(player(0, keeper).task, Task::keeperAlert);
        EXPECT_NE(player(0, 1 - keeper).task, Task::keeperAlert);
    }
}

TEST_F(Substitution, askedForInTheBreakIsCarriedOutBeforeTheRestart)
{
    begin();
    SUBST_swapPlayers(0, 107, 112);
    SUBST_findSwap(0, 107)->reaction = SwapReaction::protest;
    BESIM_startHalf();
    EXPECT_EQ(player(0, 7).id, 112);
    EXPECT_FALSE(SUBST_hasPending());
}

TEST_F(Substitution, isRefusedFromTheLastWhistleBeforeAShootoutOn)
{
    begin();
    state.periods[state.nextPeriod].kind = PeriodKind::shootout;
    EXPECT_EQ(SUBST_getRemaining(0), 3);
    state.clock.flags |= kClockPeriodOver;
    EXPECT_EQ(SUBST_getRemaining(0), 0);
    EXPECT_FALSE(SUBST_swapPlayers(0, 107, 112));
}

TEST_F(Substitution, theComputerReplacesAnInjuredPlayerByTheMostAlike)
{
    begin();
    TEAMSHEET_get(1).players[12].preferredPosition = 30;
    TEAMSHEET_get(1).players[13].preferredPosition = player(1, 2).positionCode;
    player(1, 2).flags |= kPlayerUnavailable;
    BE_stepsim();
    SUBST_performPending();
    EXPECT_EQ(player(1, 2).id, 213);
    EXPECT_FALSE(player(1, 2).flags & kPlayerUnavailable);
}

TEST(Squad, anAutomaticLineUpReplacesWhoMayNotPlay)
{
    CONFIG_load({});
    DB::LoadFrontEndDatabases();
    const int team = VAR_getint("HOME_TEAM");
    const auto lineUp = [&]
    {
        LINEUP_buildAutomaticLineup(team);
        TM::buildTeamSheets(team, team);
        return TEAMSHEET_get(0);
    };
    const auto set = [](const char* table, int id, const char* column, int value) {
        DB::FieldRef::FromKeyedTable(table, DB::Condition("playerid", id))
            .Apply({DB::ColumnSet(column, value)});
    };
    const TeamSheet before = lineUp();
    const int keeper = before.players[0].playerId, banned = before.players[4].playerId;
    const int outfield = LINEUP_countAvailableOutfield(team);
    set("playerstasis", keeper, "injurydaysout", 5);
    set("playerstasis", banned, "currentyellowcardcount", 2);
    EXPECT_EQ(LINEUP_countAvailableOutfield(team), outfield - 1);

    const TeamSheet after = lineUp();
    EXPECT_EQ(after.playerCount, 18);
    EXPECT_EQ(after.players[0].preferredPosition, kKeeperPosition);
    for (int i = 0; i < after.playerCount; i++)
    {
        EXPECT_TRUE(after.players[i].playerId != keeper && after.players[i].playerId != banned);
        EXPECT_EQ(after.players[i].position, before.players[i].position) << i;
        EXPECT_TRUE(i == 0 || i > 10 || after.players[i].preferredPosition != kKeeperPosition);
    }
    VAR_setint("OPTIONS/SUSPENSIONS", 0);
    EXPECT_TRUE(LINEUP_isPlayerAvailable(banned));

    DB::FieldRef::FromTable("teamplayerlinks", DB::Condition("teamid", team))
        .Apply({DB::ColumnSet("jerseynumber", 98)});
    LINEUP_makeJerseyNumbersUnique(team);
    std::set<int> numbers;
    for (const TeamSheetPlayer& player : TeamSheet(lineUp()).players)
        EXPECT_TRUE(player.playerId < 0 || numbers.insert(player.jerseyNumber).second);
    DB::ResetAllTables();
}
