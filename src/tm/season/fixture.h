// A match of the season, before and after it is played.
#pragma once

#include "tm/control/definition.h"
#include "tm/script/calendar.h"

namespace TM
{

// What a stage of a competition is.
enum class StageType : std::uint8_t
{
    friendlies = 1,
    league = 2,
    groupStage = 3,
    knockoutTie = 4,   // one pair of teams
    knockoutRound = 5, // several pairs, in the slots 0 and 1, 2 and 3, …
    draw = 6,          // no matches: it orders its teams and passes them on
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

// How a match is decided that nobody has won.
enum class TieKind : std::uint8_t
{
    drawStands = 0,
    extraTime = 1, // a draw may still stand after it
    oneMatch = 2,
    twoLegs = 3,
    shootout = 4, // always, also behind a decided match
    oneMatchToo = 5
};

enum class Round : std::uint8_t
{
    qualifying = 0,
    playOffs = 2,    // in a custom tournament the round of 32
    finalGroups = 3, // in a custom tournament the round of 16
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
    int homeSlot = 0, awaySlot = 0; // in the group's list of teams
    int option = 0;
    int leg = 0; // 1 and 2 in a tie over two legs
    int kickoffSlot = 0;
    SeasonDate date;

    bool homeIsUser = false, awayIsUser = false;
    int homeTeamId = 0, awayTeamId = 0; // 0 until they are known

    // The result.
    int homeGoals = 0, awayGoals = 0;
    int homeShootout = 0, awayShootout = 0;
    // In a second leg: the goals of the first leg, by its own home and away side.
    int firstLegHomeGoals = 0, firstLegAwayGoals = 0;
    bool extraGoal = false; // has decided a draw
    bool played = false;
    Winner winner = Winner::home; // in a second leg by the sides of the first leg

    // From its group.
    int competitionIndex = 0, groupNumber = 0, groupIndex = 0, stage = 0;
    Round round = Round::qualifying;
    TieKind tieKind = TieKind::drawStands;
    StageType stageType = StageType::league;

    // Its place in the schedule.
    int schedulePosition = 0;
    DateKey key = 0;
    int dayOffset = 0; // since the season's first match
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

// Where the two teams of a fixture stand.
struct FixtureSide
{
    int rank = 0; // from 0
    int played = 0, wins = 0, draws = 0, losses = 0, points = 0;
};

// A copy of a fixture with all that menus and matches want to know about it.
struct FixtureInfo : Fixture
{
    bool valid = false;
    int competitionKind = 0; // kChampionshipKind, …
    int teamSide = 0;        // of the team that was searched for: 0 home, 1 away
    FixtureSide home, away;
    int groupTeamCount = 0, groupQualifiers = 0, groupLegs = 0;
};

} // namespace TM
