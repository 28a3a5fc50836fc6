// A match of the season, before and after it is played.
#pragma once

#include "tm/control/definition.h"
#include "tm/script/calendar.h"

namespace TM
{

// The kind of a competition's stage.
enum class StageType : std::uint8_t
{
    friendlies = 1,
    league = 2,
    groupStage = 3,
    knockoutTie = 4,   // a single pair of teams
    knockoutRound = 5, // several pairs: slots 0 and 1, 2 and 3, and so on
    draw = 6,          // has no matches; it puts its teams into an order for the next stage
    openMatches = 7    // friendlies whose opponents the user chooses
};
constexpr bool isLeague(StageType type)
{
    return type == StageType::league || type == StageType::groupStage;
}
constexpr bool isKnockout(StageType type)
{
    return type == StageType::knockoutTie || type == StageType::knockoutRound;
}
constexpr bool isFriendly(StageType type)
{
    return type == StageType::friendlies || type == StageType::openMatches;
}

// How a winner is found if the match is level.
enum class TieKind : std::uint8_t
{
    drawStands = 0,
    extraTime = 1, // played matches end level after 90 minutes; simulated ones may get another goal
    oneMatch = 2,
    twoLegs = 3,
    shootout = 4, // always takes place, even if the match has a winner
    oneMatchToo = 5
};

enum class Round : std::uint8_t
{
    qualifying = 0,
    playOffs = 2,    // in a user's tournament: the round of 32
    finalGroups = 3, // in a user's tournament: the round of 16
    quarterFinals = 4,
    semiFinals = 5,
    final = 7
};

enum class Winner : std::uint8_t
{
    home = 0,
    away = 1,
    none = 255
};

struct Fixture
{
    int homeSlot = 0, awaySlot = 0; // indices in the group's list of teams
    int option = 0;
    int leg = 0; // 1 or 2 in a tie over two legs, otherwise 0
    int kickoffSlot = 0;
    SeasonDate date;

    bool homeIsUser = false, awayIsUser = false;
    int homeTeamId = 0, awayTeamId = 0; // 0 until the teams are known

    // The result.
    int homeGoals = 0, awayGoals = 0;
    int homeShootout = 0, awayShootout = 0;
    // For a second leg: the result of the first one. `home` is the team that was at home there.
    int firstLegHomeGoals = 0, firstLegAwayGoals = 0;
    bool extraGoal = false; // whether an extra goal decided a draw
    bool played = false;
    Winner winner = Winner::home; // in a second leg, `home` is the team that was at home in the first leg

    // Copied from its group:
    int competitionIndex = 0, groupNumber = 0, groupIndex = 0, stage = 0;
    Round round = Round::qualifying;
    TieKind tieKind = TieKind::drawStands;
    StageType stageType = StageType::league;

    // Its index in the schedule.
    int schedulePosition = 0;
    DateKey key = 0;
    int dayOffset = 0; // days since the season's first match
    bool opensCompetition = false;

    bool isUserFixture() const { return homeIsUser || awayIsUser; }
    bool hasBothTeams() const { return homeTeamId > 0 && awayTeamId > 0; }
    bool isSecondLeg() const { return tieKind == TieKind::twoLegs && leg == 2; }
    DateKey matchDay() const { return matchDayOf(key); }

    StoredResult stored() const
    {
        return {std::uint8_t(homeGoals), std::uint8_t(awayGoals), std::uint8_t(homeShootout),
                std::uint8_t(awayShootout), extraGoal};
    }
    void restore(const StoredResult& result)
    {
        homeGoals = result.homeGoals;
        awayGoals = result.awayGoals;
        homeShootout = result.homeShootout;
        awayShootout = result.awayShootout;
        extraGoal = result.mark != 0;
    }
};

// A team's place and figures in its table.
struct FixtureSide
{
    int rank = 0; // counted from 0
    int played = 0, wins = 0, draws = 0, losses = 0, points = 0;
};

// A fixture with additional facts for menus and matches.
struct FixtureInfo : Fixture
{
    bool valid = false;
    int competitionKind = 0; // such as kChampionshipKind
    int teamSide = 0;        // after a search for a team: its side, 0 home or 1 away
    FixtureSide home, away;
    int groupTeamCount = 0, groupQualifiers = 0, groupLegs = 0;
};

} // namespace TM
