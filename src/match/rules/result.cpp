#include "match/rules/result.h"

#include "match/core/events.h"
#include "match/core/match.h"
#include "match/core/periods.h"
#include "match/line_up/sheet.h"
#include "match/officials/referee.h"
#include "match/officials/signals.h"
#include "match/rules/state.h"
#include "system/settings.h"

bool RULES_isTieOverTwoLegs()
{
    return MATCH_getTieMode() == TieMode::twoLegs;
}

static int leaderOf(std::array<int, 2> scores)
{
    if (scores[0] == scores[1])
        return kNeitherTeam;
    return scores[1] > scores[0];
}

std::array<int, 2> RULES_getTieScores()
{
    const auto& teams = match().statistics.teams;
    std::array scores{teams[0].goals, teams[1].goals};
    if (!RULES_isTieOverTwoLegs())
        return scores;
    for (const int team : {0, 1})
        scores[team] += TEAMSHEET_get(team).firstLegGoals;
    const bool normalTime = match().state.nextPeriod <= kFirstExtraHalf;
    if (scores[0] == scores[1] && normalTime && VAR_getint("OPTIONS/AWAY_GOAL_RULE") == 1)
    {
        scores[0] += TEAMSHEET_get(0).firstLegGoals;
        scores[1] += teams[1].goals;
    }
    return scores;
}

void RULES_setAwayGoalRule(bool on)
{
    VAR_setint("OPTIONS/AWAY_GOAL_RULE", on);
}

int RULES_thresholdWinner(std::array<int, 2> scores)
{
    const int leader = leaderOf(scores);
    if (leader == kNeitherTeam)
        return kNeitherTeam;
    const int trailer = 1 - leader;
    const auto reached = [](int score, int threshold) { return threshold >= 0 && score >= threshold; };
    if (reached(scores[leader], TEAMSHEET_get(leader).winsLeadingWith))
        return leader;
    return reached(scores[trailer], TEAMSHEET_get(trailer).winsTrailingWith) ? trailer : kNeitherTeam;
}

int RULES_getThresholdWinner()
{
    return RULES_thresholdWinner(RULES_getTieScores());
}

PeriodOutcome RULES_decidePeriodOutcome()
{
    constexpr PeriodOutcome playOn{ResultKind::periodFollows, PlayState::anotherPeriod, kNeitherTeam};
    for (const int team : {0, 1})
        if (RULES_isTeamOut(team))
            return {ResultKind::matchOver, PlayState::abandoned, 1 - team};
    const PeriodKind kind = match().state.clock.kind;
    if (kind == PeriodKind::nextFollows)
        return playOn;
    if (const int leader = leaderOf(RULES_getTieScores()); leader != kNeitherTeam)
        return {ResultKind::matchOver, PlayState::fullTimeByRules, leader};
    if (kind == PeriodKind::last)
        return {ResultKind::matchOver, PlayState::fullTimeLevel, kNeitherTeam};
    return playOn;
}

bool RULES_isTeamOut(int team)
{
    return !match().state.isPractice() && STATS_isTeamReduced(team);
}

void RULES_setMatchResult(PeriodOutcome outcome)
{
    MatchState& state = match().state;
    state.resultKind = outcome.kind;
    state.endState = outcome.endState;
    state.resultTeam = state.restartTeam = outcome.team;
    if (outcome.endState == PlayState::anotherPeriod)
        return;
    if (state.clock.kind == PeriodKind::shootout)
        VAR_setint("OPTIONS/GAMEENDINPK", 1);
    state.clock.flags |= kClockResultFinal;
    EVENT_post(outcome.team == 0 ? GameEvent::wonByTeam0 : GameEvent::wonOtherwise);
}

// In a best-of-three final, a win in extra time is followed by a deciding game that starts at 0-0.
static void startDecidingGame()
{
    for (const int team : {0, 1})
        match().referee.scoreBeforeDecider[team] = std::exchange(match().statistics.teams[team].goals, 0);
    match().state.nextPeriod = kPeriodAfterExtraTime;
    RULES_setMatchResult({ResultKind::periodFollows, PlayState::anotherPeriod, kNeitherTeam});
}

static void RULES_decideLeagueResult()
{
    const int winner = RULES_isTieOverTwoLegs() ? RULES_getThresholdWinner() : leaderOf(RULES_getTieScores());
    if (winner == kNeitherTeam)
        return;
    const int period = match().state.clock.period;
    const bool extraTime = period >= kFirstExtraHalf && period < kPeriodAfterExtraTime;
    if (extraTime && VAR_getint("OPTIONS/BESTOF3FINALGAME"))
        return startDecidingGame();
    if (period >= kPeriodAfterExtraTime)
        VAR_setint("OPTIONS/GAMEENDINPK", 1);
    RULES_setMatchResult({ResultKind::matchOver, PlayState::fullTimeByRules, winner});
}

void RULES_decideMatchResult(int team)
{
    match().state.restartKind = PlayState::stoppage;
    if (VAR_getint("OPTIONS/LEAGUEGAME"))
        RULES_decideLeagueResult();
    else if (const int winner = RULES_getThresholdWinner(); winner != kNeitherTeam)
        RULES_setMatchResult({ResultKind::matchOver, PlayState::fullTimeByRules, winner});
    else
        RULES_setMatchResult({ResultKind::leaderWins, PlayState::fullTimeByGoals, team});
    const bool matchOver = match().state.clock.flags & kClockResultFinal;
    EVENT_post(GameEvent::timeIsUp, SignalEvent{REFEREE_getPosition(), matchOver}); // sounds the whistle
    REFEREE_setBehaviour(RefereeBehaviour::whistlePeriodEnd);
}
