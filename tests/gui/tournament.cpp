// Tournaments that people compose, through the requests of their screens.

#include "db/select.h"
#include "db/update.h"
#include "gui/front_end.h"
#include "gui/screens/match_set_up/controller_sides.h"
#include "input/devices.h"
#include "match/line_up/sheet.h"
#include "save/profiles.h"
#include "system/settings.h"
#include "tm/bridge/match_set_up.h"
#include "tm/control/control.h"
#include "tm/control/season_image.h"
#include "tm/season/match_type.h"

namespace
{

constexpr int kTeams[] = {1318, 1319, 1320, 1321, 1322, 1323, 1324, 1325, 1327, 1328, 1329,
                          1330, 1331, 1332, 1333, 1334, 1335, 1336, 1337, 1338, 1341, 1342,
                          1343, 1344, 1345, 1346, 1349, 1350, 1352, 1353, 1354, 1355};

struct Entry
{
    int format, size, users = 1, legs = 1, awayGoals = 0;
    int twice = 0; // a side that takes the first one's place, too
};

// Returns whether the tournament runs.
bool start(const Entry& entry)
{
    std::string arguments =
        "tournamentType=" + std::to_string(entry.format) + "&numTeams=" + std::to_string(entry.size) +
        "&numUserTeams=" + std::to_string(entry.users) + "&awayGoals=" + std::to_string(entry.awayGoals);
    for (const char* const name : {"fixtures", "knockout", "final"})
        arguments += std::string("&") + name + "=" + std::to_string(entry.legs);
    for (int i = 0; i < entry.size; ++i)
    {
        const int team = i == 0 && entry.twice ? entry.twice : kTeams[i % int(std::size(kTeams))];
        for (const char* const name : {"team", "userteam"})
            arguments += std::string("&") + name + std::to_string(i) + "=" + std::to_string(team);
    }
    send("game_set_tournament_options", arguments);
    return TM::CompetitionControl::get().hasSeason();
}

void end()
{
    send("game_mode_reset");
}

using Tournament = FrontEndTest;

} // namespace

TEST_F(Tournament, onlyTakesSizesAndSidesThatItHas)
{
    constexpr Entry kRefused[] = {{0, 8},  {1, 10},         {1, 2},     {2, 20},       {3, 8},
                                  {1, 33}, {1, 16, 9},      {1, 16, 0}, {1, 16, 1, 3}, {1, 16, 1, 1, 0, 1320},
                                  {1, 0},  {1, 10, 1, 2, 1}};
    for (const Entry& entry : kRefused)
        EXPECT_FALSE(start(entry)) << entry.format << " " << entry.size << " " << entry.users;
    EXPECT_EQ(VAR_getint("OPTIONS/AWAY_GOAL_RULE"), 0); // that of a refused one, too
    ASSERT_TRUE(start({2, 32, 8, 2, 1}));
    const FeArgs settings = ask("restore_tournament_settings");
    const std::pair<const char*, int> kWanted[] = {
        {"tournamentType", 2}, {"numteams", 32},       {"fixtures", 2},     {"awayGoals", 1},
        {"team0", kTeams[0]},  {"team31", kTeams[31]}, {"numUserTeams", 8}, {"userteam7", kTeams[7]}};
    for (const auto& [name, value] : kWanted)
        EXPECT_EQ(FEARGS_getInt(settings, name), value) << name;
    start({0, 4});
    EXPECT_EQ(FEARGS_getInt(ask("restore_tournament_settings"), "numteams"), 32); // the one that runs stays
    end();
    EXPECT_EQ(VAR_getint("OPTIONS/AWAY_GOAL_RULE"), 0);
}

TEST_F(Tournament, tellsWhichSideLacksElevenMen)
{
    ASSERT_TRUE(start({0, 4}));
    TM::Season& season = *TM::CompetitionControl::get().season();
    const int position = season.position(), side = season.at(position).awayTeamId == kTeams[0];
    const DB::RowSet1 squad = DB::Select("teamplayerlinks", {"teamid", kTeams[0]});
    for (std::size_t row = 10; row < squad.Count(); ++row)
        DB::FieldRef::FromKeyedTable("playerstasis", {"playerid", squad.GetIntByName(row, "playerid")})
            .Apply({DB::ColumnSet("injurydaysout", 90), DB::ColumnSet("injurytype", 1)});
    const FeArgs report = ask("quor_tournament_return_from_be");
    EXPECT_EQ(FEARGS_getIntOr(report, "forfeit", -1), side);
    EXPECT_EQ(FEARGS_getIntOr(report, "tournamentState", -1), 0);
    KIVINTEGRATION_doCommand("forfeit_next_user_game", "side=" + std::to_string(side));
    const TM::Fixture& lost = season.at(position);
    EXPECT_EQ(side == 0 ? lost.awayGoals : lost.homeGoals, 2);
    EXPECT_EQ(side == 0 ? lost.homeGoals : lost.awayGoals, 0);
}

// Several people share the machine, so each side keeps the profile that has led it, also in a saved season.
TEST_F(Tournament, remembersWhoLeadsEachSide)
{
    GUI::ProfileManager& manager = GUI::ProfileManager::Get();
    manager = {};
    for (const std::uint64_t id : {7, 8})
        manager.Profiles().emplace_back().id = id;
    ASSERT_TRUE(start({0, 4, 2}));
    const FeArgs next = ask("quor_tournament_get_next_teams");
    const bool isAway = FEARGS_getInt(next, "awayTeamId") == kTeams[1];
    const std::string leader =
        FEARGS_getInt(next, isAway ? "awayTeamId" : "homeTeamId") == kTeams[1] ? "leader1" : "leader0";
    EXPECT_EQ(FEARGS_getInt(ask("data_side_leaders"), leader), -2);
    send("data_seat_people", std::string("controller=0&profile=1&side=") + (isAway ? "1" : "0"));
    send("data_keep_leaders");
    const auto image = TM::saveSeason();
    end();
    ASSERT_TRUE(image && TM::loadSeason(*image, "test"));
    EXPECT_EQ(FEARGS_getInt(ask("data_side_leaders"), leader), 1);
    manager.Profiles().pop_back();
    EXPECT_EQ(FEARGS_getInt(ask("data_side_leaders"), leader), -2);
    send("data_seat_people", std::string("controller=0&profile=-1&side=") + (isAway ? "1" : "0"));
    send("data_keep_leaders");
    EXPECT_EQ(FEARGS_getInt(ask("data_side_leaders"), leader), -1);
    manager = {};
}

// In the second leg everybody belongs on the side that he has led in the first, even if he has led another
// one in between.
TEST_F(Tournament, remembersWithWhichControllerEachSideWasLed)
{
    TestDevices devices;
    devices.plug(10);
    INPUTSYS_fetch();
    using Sides = std::array<int, 2>; // of the keyboard and the first pad
    const auto remembered = []
    {
        const auto sideOf = [](const char* request) { return FEARGS_getIntOr(ask(request), "seatSide", -1); };
        return Sides{sideOf("data_side_leaders?controller=0"), sideOf("data_side_leaders?controller=1")};
    };
    const auto play = [](const Sides& sides)
    {
        for (std::size_t controller = 0; controller < sides.size(); ++controller)
            FE_controllerSides[controller].position = sides[controller];
        send("data_keep_leaders");
        TM::CompetitionControl::get().season()->recordUserResult({});
    };
    constexpr Sides kUnknown{0, 0}, kFirstLeg{1, 0}, kSecondLeg{0, 1};
    ASSERT_TRUE(start({1, 4, 4, 2}));
    EXPECT_EQ(remembered(), kUnknown);
    play(kFirstLeg);
    play(kFirstLeg); // of the other tie
    EXPECT_EQ(remembered(), kSecondLeg);
    const auto image = TM::saveSeason();
    end();
    ASSERT_TRUE(image && TM::loadSeason(*image, "test"));
    EXPECT_EQ(remembered(), kSecondLeg);
    end();
    ASSERT_TRUE(start({1, 4, 4, 2})); // perhaps with other people
    EXPECT_EQ(remembered(), kUnknown);
    FE_controllerSides.fill({});
}

// Whoever has just played presses on, but the next match is a friend's.
TEST_F(Tournament, keepsTheSeatOfTheFriendWhoseTurnItIs)
{
    constexpr int kFirstPad = 10, kSecondPad = 11; // the devices' ids
    TestDevices devices;
    devices.plug(kFirstPad);
    devices.plug(kSecondPad);
    INPUTSYS_fetch();
    FE_controllerSides.fill({});
    RAND_seed(6); // or the game would take this season for one of an earlier test, with other leaders
    ASSERT_TRUE(start({0, 4, 2, 2}));

    // Each pad leads a team, until the second pad's team is to play against the computer's.
    TM::FixtureInfo next;
    const auto sideOf = [&](int team)
    {
        return next.homeTeamId == team   ? FeControllerSide::kHome
               : next.awayTeamId == team ? FeControllerSide::kAway
                                         : FeControllerSide::kNone;
    };
    const auto isFirstAskedForFriend = []
    { return FEARGS_getInt(ask("data_side_leaders?controller=1"), "isForFriend") != 0; };
    for (bool hasFirstLed = false, hasSecondLed = false; TM::TMFE_nextUserFixture(next);
         TM::CompetitionControl::get().season()->recordUserResult({}))
    {
        const int first = sideOf(kTeams[0]), second = sideOf(kTeams[1]);
        EXPECT_EQ(isFirstAskedForFriend(), hasFirstLed && first == FeControllerSide::kNone);
        if (hasFirstLed && hasSecondLed && first == FeControllerSide::kNone)
            break;
        FE_controllerSides[1].position = first;
        FE_controllerSides[2].position = second;
        send("data_keep_leaders");
        hasFirstLed |= first != FeControllerSide::kNone;
        hasSecondLed |= second != FeControllerSide::kNone;
    }
    FE_controllerSides.fill({});
    ASSERT_NE(sideOf(kTeams[1]), FeControllerSide::kNone);

    const auto seatFor = [&](int asker)
    {
        const FeArgs reply = ask("data_side_leaders?controller=" + std::to_string(asker));
        EXPECT_EQ(FEARGS_getIntOr(reply, "seatSide", -1), sideOf(kTeams[1]));
        return FEARGS_getIntOr(reply, "seatController", -1);
    };
    EXPECT_EQ(seatFor(2), 2);
    EXPECT_EQ(seatFor(1), 2);
    EXPECT_EQ(seatFor(0), 0); // has led nobody yet, so he may be the same person
    devices.unplug(kFirstPad);
    INPUTSYS_fetch();
    EXPECT_EQ(seatFor(1), 1); // the second pad, which the menus now call the first
    devices.unplug(kSecondPad);
    devices.plug(kFirstPad);
    INPUTSYS_fetch();
    EXPECT_EQ(seatFor(1), 1); // the friend's pad is off, so the game asks whether he plays
    EXPECT_TRUE(isFirstAskedForFriend());
}

// Ties that are level after two legs: away goals decide them only where the player wants it.
TEST_F(Tournament, countsAwayGoalsInSimulatedTies)
{
    for (const int counts : {0, 1})
    {
        std::array<int, 2> decided{}; // by penalties, by away goals
        for (int round = 0; round < 10; ++round)
        {
            ASSERT_TRUE(start({1, 32, 1, 2, counts}));
            TM::Season& season = *TM::CompetitionControl::get().season();
            for (TM::FixtureInfo played; season.playNext(int(season.fixtureCount()), played);)
                if (played.isSecondLeg() && played.awayGoals != played.firstLegAwayGoals &&
                    played.firstLegHomeGoals + played.awayGoals ==
                        played.firstLegAwayGoals + played.homeGoals)
                    ++decided[played.homeShootout == played.awayShootout];
            const int winner = FEARGS_getInt(ask("quor_get_quor_mode_winner"), "teamId");
            EXPECT_EQ(std::ranges::count(kTeams, winner), 1);
            end();
        }
        EXPECT_GT(decided[counts], 5);
        EXPECT_EQ(decided[1 - counts], 0);
    }
}

// A second leg that is given up can level the tie. Whether away goals count then is the tournament's own
// rule, although the settings of the game don't tell it while a saved tournament is loaded.
TEST_F(Tournament, keepsItsWinnersWhenLoaded)
{
    ASSERT_TRUE(start({1, 4, 4, 2}));
    const auto season = [] { return TM::CompetitionControl::get().season(); };
    TM::FixtureInfo firstLeg;
    firstLeg.homeGoals = 1;
    firstLeg.awayGoals = 3;
    for (int tie = 0; tie < 2; ++tie)
        season()->recordUserResult(firstLeg);
    const int position = season()->position();
    season()->forfeitNext(0);                                   // 3-3 in all, so whoever has given up is out
    EXPECT_EQ(season()->at(position).winner, TM::Winner::home); // by the sides of the first leg
    const auto image = TM::saveSeason();
    end();
    ASSERT_TRUE(image && TM::loadSeason(*image, "test"));
    EXPECT_EQ(season()->at(position).winner, TM::Winner::home);
}

// A group of four before its last two matches. In one of them the side with two victories meets the one with
// two defeats. In the other the sides with three points meet, so only one of them can still get six.
TEST_F(Tournament, knowsWhoIsThroughAndWhoIsOut)
{
    constexpr int kMatchesBefore = 4;
    ASSERT_TRUE(start({2, 4, 4}));
    TM::Season& season = *TM::CompetitionControl::get().season();
    const int best = season.at(kMatchesBefore).homeTeamId, worst = season.at(kMatchesBefore).awayTeamId;
    while (season.position() < kMatchesBefore)
    {
        const TM::Fixture& match = season.at(season.position());
        TM::FixtureInfo result;
        result.homeGoals = match.homeTeamId == best || match.awayTeamId == worst;
        result.awayGoals = !result.homeGoals;
        season.recordUserResult(result);
    }
    ASSERT_TRUE(TM::startCompetitionFromFrontEnd());
    EXPECT_EQ(TEAMSHEET_get(0).outlook, (std::array{0, 0, 0, 0, 0, 1}));
    EXPECT_EQ(TEAMSHEET_get(1).outlook, (std::array{2, 3, 3, 3, 3, 3}));
}
