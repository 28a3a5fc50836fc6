#include "match/rules/shootout.h"

#include "ai/player/keeper/save_log.h"
#include "ai/team/formation/slots.h"
#include "match/ball/possession.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/core/player_frame.h"
#include "match/core/search.h"
#include "match/line_up/sheet.h"
#include "match/officials/referee.h"
#include "match/officials/referee_movement.h"
#include "match/officials/signals.h"
#include "match/rules/clock.h"
#include "match/rules/goals.h"
#include "match/rules/restart_spot.h"
#include "match/rules/result.h"
#include "match/rules/state.h"
#include "system/settings.h"

// The chosen kickers who are on the pitch come first; the others follow from the forwards back to the keeper.
static void RULES_buildShootoutOrder(const MatchTeam& team)
{
    ShootoutState& shootout = match().shootout;
    auto& order = shootout.order[team.index];
    auto end = order.begin();
    const auto append = [&](PlayerRef player)
    {
        if (player && std::find(order.begin(), end, player) == end)
            *end++ = player;
    };
    for (const int place :
         std::span(shootout.chosenOrder[team.index]).first(shootout.chosenCount[team.index]))
        append(TEAM_findPlayerById(team.index, TEAMSHEET_get(team.index).players[place].playerId));
    for (const PlayerRef player : team.onPitch() | std::views::reverse)
        append(player);
}

static void callNextKicker()
{
    MatchState& state = match().state;
    ShootoutState& shootout = match().shootout;
    const int team = shootout.kickingTeam, other = 1 - team;
    const int kickers = std::max(match().teams[team].playerCount, 1);
    shootout.marks[team][shootout.round % ShootoutState::kKicks] = KickMark::next;
    shootout.winsIfScored = shootout.goals[other] + shootout.remaining[other] < shootout.goals[team] + 1;
    shootout.losesIfMissed = shootout.goals[team] + shootout.remaining[team] - 1 < shootout.goals[other];
    state.previousShootoutKicker = state.shootoutKicker;
    state.shootoutKicker = shootout.order[team][shootout.round % kickers];
}

void RULES_startPenaltyShootout()
{
    constexpr int first = 1;
    MatchState& state = match().state;
    ShootoutState& shootout = match().shootout;
    shootout = {.remaining = {ShootoutState::kKicks, ShootoutState::kKicks},
                .firstTeam = first,
                .kickingTeam = first,
                .chosenOrder = shootout.chosenOrder,
                .chosenCount = shootout.chosenCount};
    for (const MatchTeam& team : match().teams)
        RULES_buildShootoutOrder(team);
    state.shootoutKicker = nullptr;
    callNextKicker();
    state.restartTeam = first;
    state.restartKind = PlayState::shootoutKick;
    state.focus = {};
    match().ball.restartSpot = RULES_computeRestartSpot(PlayState::shootoutKick);
    BALL_reset(match().ball.restartSpot, KeepHolder::no);
    if (const PlayerRef keeper = TEAM_getGoalkeeper(1 - first))
        PLAYER_resetForSituation(*keeper, FORMATION_slotTarget(*keeper, PlayState::shootoutKick));
    match().referee.phase = RulesPhase::restart;
    RULES_setPlayState(first, PlayState::beforePeriod);
}

bool RULES_setShootoutKickers(int team, std::span<const int> sheetPlaces)
{
    if ((team != 0 && team != 1) || sheetPlaces.size() > MatchTeam::kPlayers)
        return false;
    for (const int place : sheetPlaces)
        if (place < 0 || place >= TEAMSHEET_get(team).playerCount ||
            std::ranges::count(sheetPlaces, place) > 1)
            return false;
    std::ranges::copy(sheetPlaces, match().shootout.chosenOrder[team].begin());
    match().shootout.chosenCount[team] = int(sheetPlaces.size());
    if (match().referee.shootout)
        RULES_startPenaltyShootout();
    return true;
}

static bool isShootoutKickOver()
{
    constexpr int longestKick = 150;
    constexpr float wellClear = 48, pastPost = 16;
    const BallState& ball = match().ball;
    const float wide = std::fabs(ball.position.x) - PitchModel::kGoalMouthHalfWidth;
    if (wide > wellClear || std::fabs(ball.position.z) > match().pitch.halfLength + wellClear ||
        ball.horizontalSpeed == 0 || match().referee.frames > longestKick)
        return true;
    if (ball.possessor && ball.possessor->team->index != match().shootout.kickingTeam)
        return true;
    const bool touched = ball.previousPossessor && ball.previousPossessor != match().state.shootoutKicker;
    return touched && (wide > pastPost || ball.position.z * ball.velocity.z < 0);
}

void REFEREE_watchShootoutKick()
{
    if (match().state.playState != PlayState::shootoutKickInPlay || !isShootoutKickOver())
        return;
    REFEREE_endBehaviour();
    EVENT_post(GameEvent::outForThrowIn); // in a shoot-out, every ball out of play is a miss
}

static int findShootoutWinner()
{
    const ShootoutState& shootout = match().shootout;
    for (const int team : {0, 1})
        if (shootout.goals[1 - team] + shootout.remaining[1 - team] < shootout.goals[team])
            return team;
    return kNeitherTeam;
}

// The winner gets one goal on the match's score.
static void creditShootoutWinner(int winner)
{
    auto& teams = match().statistics.teams;
    if (VAR_getint("OPTIONS/LEAGUEGAME") && VAR_getint("OPTIONS/BESTOF3FINALGAME"))
        teams[0].goals = teams[1].goals = 0;
    teams[winner].goals++;
}

std::array<int, 2> RULES_getGoalsInPlay()
{
    const ShootoutState& shootout = match().shootout;
    std::array<int, 2> goals{};
    for (const int team : {0, 1})
        goals[team] = match().statistics.teams[team].goals -
                      (shootout.decided && shootout.goals[team] > shootout.goals[1 - team]);
    return goals;
}

static void passTurn()
{
    ShootoutState& shootout = match().shootout;
    if (shootout.remaining == std::array{0, 0})
        shootout.remaining = {1, 1};
    shootout.kickingTeam = 1 - shootout.kickingTeam;
    if (shootout.kickingTeam == shootout.firstTeam && ++shootout.round % ShootoutState::kKicks == 0)
        shootout.marks = {};
    callNextKicker();
}

// Records the kick. Returns the winner, or kNeitherTeam while the shoot-out goes on.
static int RULES_shootoutKick(bool scored)
{
    MatchState& state = match().state;
    ShootoutState& shootout = match().shootout;
    const int team = shootout.kickingTeam;
    state.flags =
        team == 0 ? state.flags | kMatchShootoutTeam0Kicks : state.flags & ~kMatchShootoutTeam0Kicks;
    shootout.remaining[team]--;
    shootout.goals[team] += scored;
    shootout.marks[team][shootout.round % ShootoutState::kKicks] =
        scored ? KickMark::scored : KickMark::missed;
    match().statistics.shootoutKicks.add({team, state.shootoutKicker->id, shootout.round, scored});
    const int winner = findShootoutWinner();
    if (winner == kNeitherTeam)
        passTurn();
    else
    {
        shootout.decided = true;
        shootout.winsIfScored = shootout.losesIfMissed = false;
        state.previousShootoutKicker = state.shootoutKicker;
        state.clock.flags |= kClockStopped;
        creditShootoutWinner(winner);
    }
    state.restartTeam = shootout.kickingTeam;
    return winner;
}

static void endShootout(int winner)
{
    RULES_stopPlay(match().state.restartTeam, PlayState::stoppage);
    match().referee.phase = RulesPhase::matchDecided;
    RULES_decideMatchResult(winner);
}

void RULES_shootoutMissed()
{
    const int winner = RULES_shootoutKick(false);
    EVENT_post(GameEvent::goalKickSignal, SignalEvent{REFEREE_getPosition()});
    EVENT_post(GameEvent::shootoutKickOver);
    if (winner != kNeitherTeam)
        return endShootout(winner);
    RULES_stopPlay(match().state.restartTeam, PlayState::shootoutKick);
    REFEREE_setRestartTarget(PlayState::shootoutKick);
    REFEREE_setBehaviour(RefereeBehaviour::waitAfterAward);
    EVENT_post(GameEvent::shootoutKickMissed);
}

void RULES_shootoutScored()
{
    GOALIE_logGoal();
    const int winner = RULES_shootoutKick(true);
    RULES_announceGoal();
    if (winner != kNeitherTeam)
        return endShootout(winner);
    RULES_stopPlay(match().state.restartTeam, PlayState::shootoutKick);
    REFEREE_setBehaviour(RefereeBehaviour::afterGoal);
}
