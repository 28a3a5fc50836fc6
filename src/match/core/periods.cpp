/*
 * Builds the table of periods that decides how long each part of a match lasts, who kicks off and
 * what follows it. BESIM_setMatchLength() settles the tie mode first, turns it into period kinds,
 * then fills in lengths and kick-offs and applies the test overrides last. The tie mode lives in
 * the options, so setting it here also changes what MATCH_getTieMode() returns later.
 * BESIM_addShootout() changes the finished table during a match.
 */
#include "match/core/periods.h"

#include "match/core/match.h"
#include "match/core/setup.h"
#include "system/random.h"
#include "system/settings.h"

namespace
{

using Kinds = std::array<PeriodKind, 3>; // of the second half and the two extra periods

Kinds kindsFor(TieMode tieMode)
{
    constexpr PeriodKind level = PeriodKind::nextIfLevel, next = PeriodKind::nextFollows;
    constexpr Kinds golden{level, PeriodKind::goldenGoal, PeriodKind::goldenGoal};
    constexpr Kinds penalties{level, PeriodKind::shootout, PeriodKind::shootout};
    constexpr Kinds ordinary{level, next, level}, silver{level, level, level};
    // A league game gets the golden goal kinds whatever the tie mode says.
    if (tieMode == TieMode::goldenGoal || tieMode == TieMode::askForDecider ||
        VAR_getint("OPTIONS/LEAGUEGAME"))
        return golden;
    switch (tieMode)
    {
    case TieMode::shootout:
        return penalties;
    case TieMode::silverGoal:
        return silver;
    case TieMode::extraTime:
        return ordinary;
    case TieMode::twoLegs:
        // The enum value is the index, so this list must keep the order of afterTwoLegs.
        return std::array{ordinary, silver, golden, penalties}[std::size_t(MATCH_setup.afterTwoLegs)];
    default:
        return {PeriodKind::last, PeriodKind::last, PeriodKind::last};
    }
}

// A situation may begin in extra time. It is then played to its end, even if a draw otherwise stands after
// the second half or leads to a shoot-out at once.
void playExtraTime(Kinds& kinds)
{
    auto& [secondHalf, firstExtra, secondExtra] = kinds;
    if (firstExtra != PeriodKind::shootout && firstExtra != PeriodKind::last)
        return;
    // Worked out before firstExtra is overwritten, as it depends on the old value. Three times
    // last becomes last, nextFollows, last; the penalties row becomes nextIfLevel, nextFollows,
    // nextIfLevel.
    secondExtra = firstExtra == PeriodKind::last ? PeriodKind::last : PeriodKind::nextIfLevel;
    firstExtra = PeriodKind::nextFollows;
}

void setLengths(std::array<MatchPeriod, kPeriods>& periods)
{
    const int half = VAR_getint("OPTIONS/HALF_LENGTH");
    const bool league = VAR_getint("OPTIONS/LEAGUEGAME");
    for (std::size_t i = 0; i < 2; i++)
    {
        periods[i].minutes = 45;
        periods[i].length = half * 60;
        periods[i + 2].minutes = league ? 5 : 15;
        // Lengths are in seconds, minutes are what the clock shows for them. With a half of 4,
        // extra periods last 80 seconds, or 27 in a league game, where 26.67 is rounded.
        periods[i + 2].length = league ? int(float(half) * 6.6666665f + 0.5f) : half * 20;
        periods[i + 4].minutes = league ? 10 : 0;
        periods[i + 4].length = league ? 2 * periods[i + 2].length : 0;
    }
}

// For tests and long runs.
void overrideLengths(std::array<MatchPeriod, kPeriods>& periods)
{
    // Zero means no override. The soak test's 10 seconds win over HALF_SECONDS.
    int length = VAR_exists("HALF_SECONDS") ? std::max(VAR_getint("HALF_SECONDS"), 5) : 0;
    if (VAR_getint("SUPER_SOAK") && !VAR_getint("SUPER_SOAK_NORMAL_LENGTH"))
        length = 10;
    if (length)
        for (MatchPeriod& period : periods)
            period.length = length;
}

} // namespace

TieMode MATCH_getTieMode()
{
    return TieMode(VAR_getint("OPTIONS/TIEMODE"));
}

void MATCH_setTieMode(TieMode mode)
{
    VAR_setint("OPTIONS/TIEMODE", int(mode));
}

void BESIM_setMatchLength()
{
    auto& periods = match().state.periods;
    periods = {};
    if (match().state.practiceMode == PracticeMode::timed)
    {
        periods[kFirstHalf] = {4, PeriodKind::last, 240, 1, 0};
        return overrideLengths(periods);
    }
    if (match().state.matchMode == MatchMode::situation)
        MATCH_setTieMode(TieMode(VAR_getint("SITUATION/TIEMODE")));
    if (VAR_getint("AUTOSMOKE_90MIN"))
        MATCH_setTieMode(TieMode::drawStands);
    else if (VAR_getint("DEBUG_SHOOTOUT"))
    {
        MATCH_setTieMode(TieMode::shootout);
        // This survives the loop below, which writes kinds from the second period on.
        periods[kFirstHalf].kind = PeriodKind::shootout;
    }
    Kinds kinds = kindsFor(MATCH_getTieMode());
    if (match().state.matchMode == MatchMode::situation && VAR_getint("SITUATION/HALF") >= kFirstExtraHalf)
        playExtraTime(kinds);
    for (std::size_t i = 0; i < kinds.size(); i++)
        periods[i + 1].kind = kinds[i];
    periods[kPeriodAfterExtraTime].kind = periods[kPeriodAfterExtraTime + 1].kind =
        VAR_getint("OPTIONS/LEAGUEFINALGAME") ? PeriodKind::goldenGoal : PeriodKind::shootout;
    periods[kPeriods - 1].kind = PeriodKind::shootout;
    setLengths(periods);
    // A random team, 0 or 1, kicks off first and the teams then alternate: 1, 0, 1, 0 and so on.
    const int first = RAND_next16() % 2 == 0;
    for (std::size_t i = 0; i < 6; i++)
    {
        periods[i].firstHalfSides = i % 2 == 0;
        periods[i].kickOffTeam = i % 2 == 0 ? first : 1 - first;
    }
    periods[kPeriods - 1].kickOffTeam = 1;
    overrideLengths(periods);
}

void BESIM_addShootout()
{
    MatchState& state = match().state;
    // Does nothing once the match is past the last entry of the table.
    if (state.nextPeriod < int(state.periods.size()))
        state.periods[state.nextPeriod] = {0, PeriodKind::shootout, 0, 0, 1};
}

bool DEMO_halflimitreached()
{
    // Periods count from 0, so a limit of 1 is reached during the first period.
    return VAR_getint("DEMO_MODE") && match().state.clock.period + 1 >= VAR_getint("DEMO_MAX_HALVES");
}
