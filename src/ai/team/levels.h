// How good the computer's players are at each level of difficulty (content/settings/levels.table), and how
// that bends to the strength of a side and to the score.
#pragma once

#include "match/core/refs.h"
#include "system/state_hash.h"

#include <array>

// `cpu` is for a side without people, `human` for the computer's players beside people.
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
    static constexpr int kLevels = 4;

    // The levels for matches with a computer's side, then those for people on both sides.
    std::array<std::array<int, std::size_t(DifficultyColumn::count)>, 2 * kLevels> rows{};
    int rowCount = 0;
    std::array<float, 2> weights{};           // by team: how far it plays towards the next level
    bool shotBoost = false, shotDamp = false; // the match's mood

    void addTo(StateHash& hash) const { hash.add(rows, rowCount, weights, shotBoost, shotDamp); }
};

void DIFFICULTY_loadLevels(); // at match entry
int DIFFICULTY_getLevel();    // 0..3, as the options have it now

int DIFFICULTY_rowValue(DifficultyColumn column);
int DIFFICULTY_value(DifficultyColumn column, int team);            // towards the next level, by its weight
int DIFFICULTY_skillScaledValue(int team, DifficultyColumn column); // towards the one before, for a weak side
void DIFFICULTY_setWeight(int team, float weight);

// Scaled by the side's skill, from the columns that fit who plays it.
struct MarkDistances // feet, by where the ball is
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

// At set plays a side that leads tries less hard.
float DIFFICULTY_leadScaledFactor(const MatchPlayer& player);  // accuracy, 0.2..0.9
float DIFFICULTY_leadScaledFactorB(const MatchPlayer& player); // aggression, 0.2..0.95

// In some matches the first shots go in more easily, in a few less; after five shots always less.
void DIFFICULTY_rollShotMoods(); // at match start
bool DIFFICULTY_shotBoostActive();
bool DIFFICULTY_shotDampActive();

// The table itself. A row that is not in use reads -1 and takes nothing.
int DIFFICULTY_getValue(int row, DifficultyColumn column);
bool DIFFICULTY_setValue(int row, DifficultyColumn column, int value);
int DIFFICULTY_getRowCount();
void DIFFICULTY_setRowCount(int rows);
