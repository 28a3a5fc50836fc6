#include "match/rules/goals.h"

#include "ai/player/keeper/save_log.h"
#include "match/ball/kick.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/core/search.h"
#include "match/officials/referee.h"
#include "match/rules/clock.h"
#include "match/rules/practice.h"
#include "match/rules/state.h"

namespace
{
struct GoalCredit
{
    PlayerRef player;
    bool ownGoal = false;
};
} // namespace

static bool playsFor(PlayerRef player, int team)
{
    return player && player->team->index == team;
}

// Returns nobody if the ball's last touches leave the question open.
static GoalCredit creditByLastTouch(int team)
{
    const BallState& ball = match().ball;
    const int conceding = 1 - team;
    const auto parried = [&](PlayerRef player)
    { return player->isKeeper() && ball.kickContext == kKickContextParry; };
    if (playsFor(ball.possessor, conceding) && !parried(ball.possessor))
        return {ball.possessor, true};
    if (playsFor(ball.lastKicker, conceding) && parried(ball.lastKicker))
    {
        // The keeper could not keep it out: it counts for whoever sent it his way.
        const bool fromTeamMate = playsFor(ball.olderPossessor, conceding);
        return fromTeamMate ? GoalCredit{ball.olderPossessor, true} : GoalCredit{ball.lastToucher[team]};
    }
    if (playsFor(ball.possessor, team))
        return {ball.possessor};
    return {playsFor(ball.lastKicker, team) ? ball.lastKicker : PlayerRef()};
}

static GoalCredit findScorer(int team)
{
    const BallState& ball = match().ball;
    if (match().referee.shootout)
        return {match().state.shootoutKicker};
    if (const GoalCredit credit = creditByLastTouch(team); credit.player)
        return credit;
    // A mere deflection, which has no kick flags, leaves the goal with the attacker.
    if (ball.kickFlags == 0 && ball.lastToucher[team])
        return {ball.lastToucher[team]};
    for (const PlayerRef player : {ball.lastKicker, ball.possessor})
        if (playsFor(player, 1 - team))
            return {player, true};
    return {TEAM_findNearestPlayer(1 - team, ball.outPoint, {.unavailable = false}), true};
}

void RULES_judgeGoal(int team)
{
    MatchState& state = match().state;
    const GoalCredit credit = findScorer(team);
    match().referee.scoringTeam = team;
    state.scorer = credit.player;
    state.ownGoalPlayer = credit.ownGoal ? credit.player : PlayerRef();
    state.goalInView = {true, true};
    if (match().teams[team].humanControllers > 0)
        state.goalInView[1 - team] = false;
    EVENT_post(GameEvent::goalScored, AwardEvent{.kind = AwardKind::goal, .scoringTeam = team});
}

void RULES_announceGoal()
{
    const MatchState& state = match().state;
    const MatchPlayer& scorer = *state.scorer;
    const GoalEvent goal{.keeper = TEAM_getGoalkeeper(1 - match().referee.scoringTeam),
                         .scorer = scorer,
                         .scorerId = scorer.id,
                         .byTeam0 = scorer.team->index == 0,
                         .ownGoal = bool(state.ownGoalPlayer),
                         .end = scorer.team->opponent->defendedEnd};
    EVENT_post(match().referee.shootout ? GameEvent::shootoutGoalAnnounced : GameEvent::goalAnnounced, goal);
    EVENT_post(GameEvent::goalDetails, goal);
    // The fans cheer for the side that gets the goal, whoever put the ball in.
    EVENT_post(match().referee.scoringTeam == 0 ? GameEvent::goalByTeam0 : GameEvent::goalByTeam1);
}

void RULES_awardGoal()
{
    MatchState& state = match().state;
    const int team = match().referee.scoringTeam;
    GOALIE_logGoal();
    const bool penalty =
        state.previousPlayState == PlayState::penaltyKick && state.penaltyTaker == state.scorer;
    STATS_recordGoal(team, *state.scorer, bool(state.ownGoalPlayer), penalty);
    const bool golden = state.clock.kind == PeriodKind::goldenGoal;
    if (golden)
        state.clock.flags |= kClockStopped;
    state.restartTeam = state.isPractice() ? RULES_practiceTeam().index : 1 - team;
    RULES_announceGoal();
    match().ball.restartSpot = {};
    RULES_stopPlay(state.restartTeam, PlayState::kickOff);
    if (golden)
        match().referee.phase = RulesPhase::matchDecided;
    REFEREE_setBehaviour(RefereeBehaviour::afterGoal);
}
