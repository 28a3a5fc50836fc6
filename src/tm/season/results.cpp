#include "tm/season/results.h"

#include "db/select.h"
#include "system/settings.h"
#include "tm/control/control.h"
#include "tm/control/random.h"

namespace TM
{

namespace
{

constexpr int kMostGoals = 6, kMostAdvantage = 9;

// For each difference between attack and defence: how many per cent of the teams score at most 0, 1, ... 6
// goals. Two neighbouring differences share a row; the middle row is for -1, 0 and 1.
constexpr int kGoalRows[][kMostGoals + 1] = {
    {95, 97, 99, 100, 100, 100, 100}, // -9 and -8
    {80, 90, 96, 99, 100, 100, 100},  {60, 85, 94, 98, 100, 100, 100},
    {40, 75, 90, 97, 100, 100, 100},  {30, 60, 77, 87, 97, 99, 100}, // -1 to 1
    {25, 60, 80, 92, 97, 99, 100},    {10, 40, 80, 94, 97, 99, 100},
    {5, 25, 60, 90, 95, 99, 100},     {1, 3, 33, 70, 88, 98, 100}}; // 8 and 9

constexpr int kShootoutScores[][2] = {{0, 3}, {3, 0}, {1, 4}, {4, 1}, {1, 4}, {4, 1}, {3, 5},
                                      {5, 3}, {4, 5}, {5, 4}, {5, 6}, {6, 5}, {6, 7}, {7, 6},
                                      {7, 8}, {8, 7}, {8, 9}, {9, 8}, {3, 5}, {5, 3}, {4, 5},
                                      {5, 4}, {3, 5}, {5, 3}, {4, 5}, {5, 4}, {3, 5}, {5, 3}};

int goalsFor(int advantage)
{
    advantage = std::clamp(advantage, -kMostAdvantage, kMostAdvantage);
    constexpr int evenRow = 4;
    const auto& row = kGoalRows[evenRow + advantage / 2];
    const int percent = Random::get().below(100);
    int goals = 0;
    while (goals < kMostGoals && percent >= row[goals])
        goals++;
    return goals;
}

struct Strength
{
    int attack = 0, defence = 0;
};

Strength strengthOf(int teamId)
{
    constexpr int endOfStrong = 18, beginOfWeak = 32; // limits of the teams' world rank
    const DB::RowSet team = DB::Select("teams", {"teamid", teamId});
    if (team.Count() != 1)
        return {};
    const int rank = team.GetFirstIntByName("rank");
    const int bonus = rank < endOfStrong ? 1 : rank >= beginOfWeak ? -1 : 0;
    return {team.GetFirstIntByName("attackskill") + bonus, team.GetFirstIntByName("defendskill") + bonus};
}

void drawShootout(Fixture& fixture)
{
    const auto& score = kShootoutScores[Random::get().below(int(std::size(kShootoutScores)))];
    fixture.homeShootout = score[0];
    fixture.awayShootout = score[1];
}

void addGoal(Fixture& fixture, bool home)
{
    ++(home ? fixture.homeGoals : fixture.awayGoals);
    fixture.extraGoal = true;
}

// In a tournament of the user's own, he decides this. The competition's definition tells it, because the mode
// and the settings of the game are still those of before while a saved tournament is loaded.
bool doAwayGoalsCount()
{
    const TmControlImpl& definition = CompetitionControl::get().definition();
    return definition.definition != kCustomDefinition || definition.customOptions.awayGoals != 0;
}

void settleDraw(Fixture& fixture)
{
    const int percent = Random::get().below(100);
    const bool level = fixture.homeGoals == fixture.awayGoals;
    switch (fixture.tieKind)
    {
    case TieKind::oneMatch:
    case TieKind::oneMatchToo:
        if (level && percent < 50)
            addGoal(fixture, percent < 25);
        else if (level)
            drawShootout(fixture);
        break;
    case TieKind::extraTime:
        if (level && percent < 60)
            addGoal(fixture, percent < 20);
        break;
    case TieKind::twoLegs:
        if (fixture.isSecondLeg() &&
            fixture.firstLegHomeGoals + fixture.awayGoals == fixture.firstLegAwayGoals + fixture.homeGoals &&
            (fixture.awayGoals == fixture.firstLegAwayGoals || !doAwayGoalsCount()))
            drawShootout(fixture);
        break;
    case TieKind::shootout:
        drawShootout(fixture);
        break;
    case TieKind::drawStands:
        break;
    }
}

// For tests: the setting RESULT determines all simulated matches. With 0 the home side wins 6-0, with 1 the
// away side; with 2 they all end 6-6.
bool takeForcedResult(Fixture& fixture)
{
    if (!VAR_exists("RESULT"))
        return false;
    constexpr int homeWins = 0, awayWins = 1, draw = 2;
    const int result = VAR_getint("RESULT");
    fixture.homeGoals = result == homeWins || result == draw ? kMostGoals : 0;
    fixture.awayGoals = result == awayWins || result == draw ? kMostGoals : 0;
    return true;
}

} // namespace

void simulateResult(Fixture& fixture)
{
    if (!takeForcedResult(fixture))
    {
        const Strength home = strengthOf(fixture.homeTeamId), away = strengthOf(fixture.awayTeamId);
        fixture.homeGoals = goalsFor(home.attack - away.defence);
        fixture.awayGoals = goalsFor(away.attack - home.defence);
        fixture.homeShootout = fixture.awayShootout = 0;
        fixture.extraGoal = false;
        settleDraw(fixture);
    }
    setWinner(fixture);
}

// Returns by how many goals the first leg's home side leads after both legs. If it is level, a shoot-out
// decides, or else the away goals. Only a second leg that was given up can leave all of them level: then its
// winner is through.
static int leadOverTwoLegs(const Fixture& fixture)
{
    const int goals =
        fixture.firstLegHomeGoals + fixture.awayGoals - fixture.firstLegAwayGoals - fixture.homeGoals;
    const int shootout = fixture.awayShootout - fixture.homeShootout;
    const int awayGoals = doAwayGoalsCount() ? fixture.awayGoals - fixture.firstLegAwayGoals : 0;
    for (const int lead : {goals, shootout, awayGoals})
        if (lead)
            return lead;
    return fixture.awayGoals - fixture.homeGoals;
}

void setWinner(Fixture& fixture)
{
    fixture.played = true;
    int lead = 0;
    if (fixture.isSecondLeg())
        lead = leadOverTwoLegs(fixture);
    else
    {
        lead = fixture.homeGoals - fixture.awayGoals;
        const bool drawMayStand =
            fixture.tieKind == TieKind::drawStands || fixture.tieKind == TieKind::extraTime;
        if (!lead && !drawMayStand)
            lead = fixture.homeShootout - fixture.awayShootout;
    }
    fixture.winner = lead > 0 ? Winner::home : lead < 0 ? Winner::away : Winner::none;
}

} // namespace TM
