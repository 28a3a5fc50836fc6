/*
 * Holds the table of difficulty values in the match state and derives from it the numbers the
 * players' decisions use. A row stands for a level, with one set of rows for matches in which both
 * sides have people and another for the rest. Values are read either as they stand, moved towards
 * the next level by a team's weight, or moved back towards the level before by its overall skill.
 * The table has to be loaded before any of these reads. Two random moods for shots are kept beside
 * it.
 */
#include "ai/team/levels.h"

#include "match/core/match.h"
#include "match/line_up/sheet.h"
#include "system/random.h"
#include "system/settings.h"

using enum DifficultyColumn;

static constexpr int kLevels = DifficultyState::kLevels;
// The order is the row order: all levels of the first set, then the same levels of the second.
// `currentRow` relies on this when it adds `kLevels`.
static constexpr std::array<std::string_view, 2 * kLevels> kSections = {
    "CPUBG", "CPUAM", "CPUPR", "CPUWC", "USERBG", "USERAM", "USERPR", "USERWC"};

// Each key names its column, so the order here is free. A column without an entry is not filled by
// loading.
static constexpr std::pair<DifficultyColumn, std::string_view> kKeys[] = {
    {cpuBadDribblePercent, "CPU_BAD_DRIBBLE_PERCENT"},
    {cpuBadPassPercent, "CPU_BAD_PASS_PERCENT"},
    {cpuBadShotPercent, "CPU_BAD_SHOT_PERCENT"},
    {cpuAvoidTacklePercent, "CPU_AVOID_TACKLE_PERCENT"},
    {cpuSetPlayAggression, "CPU_SETPLAY_AGGRESSION"},
    {cpuSetPlayAccuracy, "CPU_SETPLAY_ACCURACY"},
    {cpuTackleDistance, "CPU_TACKLE_DIST"},
    {cpuCloseDownRateOwnThird, "CPU_CLOSEDOWN_RATE_OWNTHIRD"},
    {cpuCloseDownRateTheirThird, "CPU_CLOSEDOWN_RATE_THEIRTHIRD"},
    {cpuCloseDownPerSecondOwnThird, "CPU_CLOSEDOWN_DIST_PER_SECOND_OWNTHIRD"},
    {cpuCloseDownPerSecondTheirThird, "CPU_CLOSEDOWN_DIST_PER_SECOND_THEIRTHIRD"},
    {cpuInterceptSkill, "CPU_INTERCEPT_SKILL"},
    {cpuGoalieSkill, "CPU_GOALIE_SKILL"},
    {cpuBadMarkBallPercent, "CPU_BAD_MARKBALL_PERCENT"},
    {cpuBadMarkPlayerPercent, "CPU_BAD_MARKPLAYER_PERCENT"},
    {cpuMarkDistanceHalf, "CPU_MARKDIST_HALF"},
    {cpuMarkDistanceThird, "CPU_MARKDIST_THIRD"},
    {cpuMarkDistance18Yards, "CPU_MARKDIST_18YARDS"},
    {cpuMarkDistanceGoal, "CPU_MARKDIST_GOAL"},
    {humanTackleDistance, "HUMAN_TACKLE_DIST"},
    {humanInterceptSkill, "HUMAN_INTERCEPT_SKILL"},
    {humanCloseDownRateOwnThird, "HUMAN_CLOSEDOWN_RATE_OWNTHIRD"},
    {humanCloseDownRateTheirThird, "HUMAN_CLOSEDOWN_RATE_THEIRTHIRD"},
    {humanCloseDownPerSecondOwnThird, "HUMAN_CLOSEDOWN_DIST_PER_SECOND_OWNTHIRD"},
    {humanCloseDownPerSecondTheirThird, "HUMAN_CLOSEDOWN_DIST_PER_SECOND_THEIRTHIRD"},
    {humanGoalieSkill, "HUMAN_GOALIE_SKILL"},
    {humanBadMarkBallPercent, "HUMAN_BAD_MARKBALL_PERCENT"},
    {humanBadMarkPlayerPercent, "HUMAN_BAD_MARKPLAYER_PERCENT"},
    {humanMarkDistanceHalf, "HUMAN_MARKDIST_HALF"},
    {humanMarkDistanceThird, "HUMAN_MARKDIST_THIRD"},
    {humanMarkDistance18Yards, "HUMAN_MARKDIST_18YARDS"},
    {humanMarkDistanceGoal, "HUMAN_MARKDIST_GOAL"},
};

// How far a side falls back towards the level before, by its overall skill.
static constexpr std::array<float, 20> kSkillFactors = {0.40f, 0.39f, 0.38f, 0.37f, 0.36f, 0.35f, 0.34f,
                                                        0.33f, 0.32f, 0.31f, 0.25f, 0.23f, 0.21f, 0.19f,
                                                        0.17f, 0.14f, 0.11f, 0.08f, 0.05f, 0.02f};

static int& cell(int row, DifficultyColumn column)
{
    // Nothing checks the row here. Callers must pass one inside the table, as `currentRow` does
    // for a valid level.
    return match().difficulty.rows[row][std::size_t(column)];
}

static bool hasPeople(int team)
{
    return match().teams[team].humanControllers > 0;
}

int DIFFICULTY_getLevel()
{
    return std::clamp(VAR_getint("OPTIONS/DIFFICULTY_LEVEL"), 0, kLevels - 1);
}

int DIFFICULTY_getLevel(int team)
{
    // A side's own level replaces the one from the options, and unlike that one it is not clamped.
    const int own = match().difficulty.sideLevels[team];
    return own == DifficultyState::kOptionsLevel ? DIFFICULTY_getLevel() : own;
}

static int currentRow(int team)
{
    // The second set applies only if both sides have people. A person against the computer still
    // uses the first set, for both teams.
    return DIFFICULTY_getLevel(team) + (hasPeople(0) && hasPeople(1) ? kLevels : 0);
}

void DIFFICULTY_loadLevels()
{
    for (std::size_t row = 0; row < kSections.size(); row++)
        for (const auto& [column, key] : kKeys)
            cell(int(row), column) = VAR_getint(std::string(kSections[row]) + "/" + std::string(key));
    // Loading fills the whole table, so all its rows come into use, even if fewer were before.
    DIFFICULTY_setRowCount(kSections.size());
}

int DIFFICULTY_rowValue(DifficultyColumn column, int team)
{
    return cell(currentRow(team), column);
}

// Beyond the last level the value goes on in its direction, by two fifths of itself.
static float stepUp(int row, DifficultyColumn column)
{
    const int value = cell(row, column);
    // The remainder keeps the last level of the first set from running on into the first level of
    // the second.
    if (row % kLevels != kLevels - 1)
        return float(cell(row + 1, column)) - float(value);
    const int before = cell(row - 1, column);
    // If the last two levels are 30 and 50, the step is +20 and a weight of 1 gives 70. If they
    // are 50 and 30, it is -12 and gives 18.
    return value == before ? 0 : (value > before ? 0.4f : -0.4f) * float(value);
}

// Before the first level lies 0 for a value that rises with the level, else 100.
static float stepDown(int row, DifficultyColumn column)
{
    const int value = cell(row, column);
    // The first level has none before it, so the next one shows the direction. With 20 followed by
    // 30 the step is 0 - 20 = -20; with 60 followed by 50 it is 100 - 60 = 40. Equal levels count
    // as falling.
    const int before = row % kLevels != 0 ? cell(row - 1, column) : cell(row + 1, column) > value ? 0 : 100;
    return float(before) - float(value);
}

int DIFFICULTY_value(DifficultyColumn column, int team)
{
    const int row = currentRow(team);
    // Weight 0 gives the row's own value and 1 that of the next level. The conversion cuts off the
    // fraction.
    return int(float(cell(row, column)) + stepUp(row, column) * match().difficulty.weights[team]);
}

int DIFFICULTY_skillScaledValue(int team, DifficultyColumn column)
{
    const int row = currentRow(team);
    const int skill = std::clamp(TEAMSHEET_get(team).overallSkill, 0, int(kSkillFactors.size()) - 1);
    // The weaker the side, the further it falls back. With 50 at this level and 30 at the one
    // before, a skill of 10 has the factor 0.25 and gives 50 - 5 = 45. The team's weight plays no
    // part.
    return int(float(cell(row, column)) + stepDown(row, column) * kSkillFactors[skill]);
}

void DIFFICULTY_setWeight(int team, float weight)
{
    // The weight is not limited here; above 1 it carries values past the next level.
    match().difficulty.weights[team] = weight;
}

static int scaledFor(int team, DifficultyColumn cpu, DifficultyColumn human)
{
    // The column depends on this team alone, whereas the row depends on both: a computer side
    // facing people reads its own columns.
    return DIFFICULTY_skillScaledValue(team, hasPeople(team) ? human : cpu);
}

MarkDistances DIFFICULTY_markDistances(int team)
{
    // The values are passed by position, so their order must match the result type.
    return {scaledFor(team, cpuMarkDistanceHalf, humanMarkDistanceHalf),
            scaledFor(team, cpuMarkDistanceThird, humanMarkDistanceThird),
            scaledFor(team, cpuMarkDistance18Yards, humanMarkDistance18Yards),
            scaledFor(team, cpuMarkDistanceGoal, humanMarkDistanceGoal)};
}

DefenceValues DIFFICULTY_defenceValues(int team)
{
    return {scaledFor(team, cpuTackleDistance, humanTackleDistance),
            scaledFor(team, cpuCloseDownRateOwnThird, humanCloseDownRateOwnThird),
            scaledFor(team, cpuCloseDownRateTheirThird, humanCloseDownRateTheirThird),
            scaledFor(team, cpuCloseDownPerSecondOwnThird, humanCloseDownPerSecondOwnThird),
            scaledFor(team, cpuCloseDownPerSecondTheirThird, humanCloseDownPerSecondTheirThird),
            scaledFor(team, cpuBadMarkBallPercent, humanBadMarkBallPercent),
            scaledFor(team, cpuBadMarkPlayerPercent, humanBadMarkPlayerPercent)};
}

// The factors are those for a draw and for leads of 1, 2, 3 and more.
static float scaledByLead(int team, DifficultyColumn column, const std::array<float, 5>& factors)
{
    const auto& teams = match().statistics.teams;
    const int lead = teams[team].goals - teams[1 - team].goals;
    const float share = float(DIFFICULTY_value(column, team)) * 0.01f;
    // A side that is behind keeps its full share. This test must come before the conversion to an
    // unsigned index, which would turn a negative lead into a huge number.
    return lead < 0 ? share : share * factors[std::min(std::size_t(lead), factors.size() - 1)];
}

float DIFFICULTY_leadScaledFactor(const MatchPlayer& player)
{
    const float factor =
        scaledByLead(player.team->index, cpuSetPlayAccuracy, {0.75f, 0.5f, 0.3f, 0.15f, 0.05f});
    // A value of 80 gives 0.8 * 0.3 = 0.24 at a lead of 2. At a lead of 4 it gives 0.04, which is
    // raised to 0.2.
    return std::clamp(factor, 0.2f, 0.9f);
}

float DIFFICULTY_leadScaledFactorB(const MatchPlayer& player)
{
    const float factor =
        scaledByLead(player.team->index, cpuSetPlayAggression, {0.9f, 0.85f, 0.8f, 0.75f, 0.7f});
    // The upper limit matters mainly to a side that is behind: a value of 100 gives 1, cut to
    // 0.95.
    return std::clamp(factor, 0.2f, 0.95f);
}

void DIFFICULTY_rollShotMoods()
{
    // The two ranges do not overlap, so a roll sets at most one mood; 40 to 90 sets neither.
    const int roll = RAND_next16() % 101;
    match().difficulty.shotBoost = roll < 40;
    match().difficulty.shotDamp = roll > 90;
}

static int shotsOfMatch()
{
    return match().statistics.teams[0].shots + match().statistics.teams[1].shots;
}

bool DIFFICULTY_shotBoostActive()
{
    // The shots of both teams count together, so the boost ends with the third shot of the match,
    // whoever takes it.
    return match().difficulty.shotBoost && shotsOfMatch() < 3;
}

bool DIFFICULTY_shotDampActive()
{
    // From the fifth shot on the damping holds in every match, whatever was rolled.
    return match().difficulty.shotDamp || shotsOfMatch() >= 5;
}

static bool isInUse(int row)
{
    return row >= 0 && row < DIFFICULTY_getRowCount();
}

int DIFFICULTY_getValue(int row, DifficultyColumn column)
{
    return isInUse(row) ? cell(row, column) : -1;
}

bool DIFFICULTY_setValue(int row, DifficultyColumn column, int value)
{
    // A row outside those in use is left alone, and the result tells the caller so.
    if (isInUse(row))
        cell(row, column) = value;
    return isInUse(row);
}

int DIFFICULTY_getRowCount()
{
    return match().difficulty.rowCount;
}

void DIFFICULTY_setRowCount(int rows)
{
    // Only the upper end is limited. A count of 0 or less leaves no row in use for
    // `DIFFICULTY_getValue` and `DIFFICULTY_setValue`; the cells keep their contents, and the
    // other reads ignore the count.
    match().difficulty.rowCount = std::min(rows, int(kSections.size()));
}
