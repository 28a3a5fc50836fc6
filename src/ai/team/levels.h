// The skill of computer-controlled players at each level of difficulty (content/settings/levels.table), and
// its adjustment for a team's strength and for the score.
#pragma once

#include "match/core/refs.h"
#include "system/state_hash.h"

#include <array>

// The `cpu` columns apply to a team without human players, the `human` columns to the computer-controlled
// team-mates of human players.
enum class DifficultyColumn : std::uint8_t
{
    cpuBadDribblePercent,
    cpuBadPassPercent,
    cpuBadShotPercent,
    cpuAvoidTacklePercent,
    cpuSetPlayAggression,
    cpuSetPlayAccuracy,
    cpuTackleDistance,
    cpuCloseDownRateOwnThird,
    cpuCloseDownRateTheirThird,
    cpuCloseDownPerSecondOwnThird,
    cpuCloseDownPerSecondTheirThird,
    cpuInterceptSkill,
    cpuGoalieSkill,
    cpuBadMarkBallPercent,
    cpuBadMarkPlayerPercent,
    cpuMarkDistanceHalf,
    cpuMarkDistanceThird,
    cpuMarkDistance18Yards,
    cpuMarkDistanceGoal,
    humanTackleDistance = 21,
    humanInterceptSkill,
    humanCloseDownRateOwnThird,
    humanCloseDownRateTheirThird,
    humanCloseDownPerSecondOwnThird,
    humanCloseDownPerSecondTheirThird,
    humanGoalieSkill,
    humanBadMarkBallPercent,
    humanBadMarkPlayerPercent,
    humanMarkDistanceHalf,
    humanMarkDistanceThird,
    humanMarkDistance18Yards,
    humanMarkDistanceGoal,
    count
};

struct DifficultyState
{
    static constexpr int kLevels = 4, kOptionsLevel = -1;

    // Four rows for matches against the computer, then four for matches with humans on both sides.
    std::array<std::array<int, std::size_t(DifficultyColumn::count)>, 2 * kLevels> rows{};
    int rowCount = 0;
    std::array<float, 2> weights{}; // by team: the share by which values move towards the next level
    // By team: a level of its own in place of the options'. Only the league of tools/lab sets it.
    std::array<int, 2> sideLevels{kOptionsLevel, kOptionsLevel};
    bool shotBoost = false, shotDamp = false; // see DIFFICULTY_rollShotMoods

    void addTo(StateHash& hash) const { hash.add(rows, rowCount, weights, sideLevels, shotBoost, shotDamp); }
};

void DIFFICULTY_loadLevels();      // at match entry
int DIFFICULTY_getLevel();         // 0 to 3, from the options
int DIFFICULTY_getLevel(int team); // of the computer's players in that team
inline bool DIFFICULTY_isTopLevel(int team)
{
    return DIFFICULTY_getLevel(team) == DifficultyState::kLevels - 1;
}

int DIFFICULTY_rowValue(DifficultyColumn column, int team);
// Returns the current level's value, interpolated towards the next level by the team's weight.
int DIFFICULTY_value(DifficultyColumn column, int team);
// Returns the current level's value, interpolated towards the level below if the team is weak.
int DIFFICULTY_skillScaledValue(int team, DifficultyColumn column);
void DIFFICULTY_setWeight(int team, float weight);

// These values are scaled by the team's skill, and come from the `cpu` or `human` columns according to who
// plays the team.
struct MarkDistances // in feet, by the zone that the ball is in
{
    int half, third, eighteenYards, goal;
};
struct DefenceValues
{
    int tackleDistance;
    int closeDownRateOwnThird, closeDownRateTheirThird;
    int closeDownPerSecondOwnThird, closeDownPerSecondTheirThird;
    int badMarkBallPercent, badMarkPlayerPercent;
};
MarkDistances DIFFICULTY_markDistances(int team);
DefenceValues DIFFICULTY_defenceValues(int team);

// Factors for set plays, which fall as the player's team takes the lead.
float DIFFICULTY_leadScaledFactor(const MatchPlayer& player);  // accuracy, 0.2..0.9
float DIFFICULTY_leadScaledFactorB(const MatchPlayer& player); // aggression, 0.2..0.95

// Some matches are randomly made easier for the first shots to score (boost), and a few harder (damp). After
// five shots the damping always applies.
void DIFFICULTY_rollShotMoods(); // at match start
bool DIFFICULTY_shotBoostActive();
bool DIFFICULTY_shotDampActive();

// Direct access to the table. A row that is not in use reads as -1 and cannot be written.
int DIFFICULTY_getValue(int row, DifficultyColumn column);
bool DIFFICULTY_setValue(int row, DifficultyColumn column, int value);
int DIFFICULTY_getRowCount();
void DIFFICULTY_setRowCount(int rows);
