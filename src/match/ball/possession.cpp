/*
 * Tracks who has the ball and keeps events, pass statistics, team flags and the history of earlier
 * possessors in step with it. A gain goes through BALL_setPossessor, which announces a change of
 * sides first and calls changePossessor only for a new player; a loss goes through
 * BALL_clearPossessor, which moves the player into the history. Both work on the shared
 * match().ball, and announceChangeOfSides and countPass read the old possessor there, so they have
 * to run before it is overwritten. The remaining functions answer queries on that state or put the
 * ball at rest.
 */
#include "match/ball/possession.h"

#include "ai/player/keeper/keeper.h"
#include "ai/player/keeper/save_log.h"
#include "ai/player/receive/chances.h"
#include "ai/player/receive/dribbling.h"
#include "ai/player/set_piece/set_pieces.h"
#include "ai/player/tasks/task_table.h"
#include "ai/player/tasks/tasks.h"
#include "match/ball/flight.h"
#include "match/ball/kick.h"
#include "match/core/actors.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/rules/advantage.h"
#include "match/rules/restart_spot.h"
#include "match/statistics/statistics.h"

static bool isInOuterThird(const MatchPlayer& player)
{
    // The third is measured from the end that the player's own team defends, so two opponents
    // standing side by side can get different answers.
    return FIELD_getThird(player.team->defendedEnd, PLAYER_getPosition(player).z) == Third::defensive;
}

static void announceChangeOfSides(const MatchPlayer& player)
{
    // ball.possessor is still the former one here. His flag is considered only when the new player
    // is not in such a third himself, so the two flags exclude each other.
    BallState& ball = match().ball;
    std::uint32_t flags = 0;
    if (match().state.playState == PlayState::open)
        flags = kEventOpenPlay;
    if (isInOuterThird(player))
        flags |= kEventPlayerInOuterThird;
    else if (ball.possessor && isInOuterThird(*ball.possessor))
        flags |= kEventPossessorInOuterThird;
    const int team = player.team->index;
    EVENT_post(
        GameEvent::possessionChangedSides,
        PlayEvent{.player = player, .flags = flags, .team = team, .position = PLAYER_getPosition(player)});
    ball.lastPossessionTeam = team;
}

static void countPass(const MatchPlayer& player)
{
    // Works out whom the ball came from: the current possessor, or for a loose ball the last
    // kicker, if his kick was a pass. Example: A passes and is cleared as possessor; team-mate B
    // gains the ball, so A gets a completed pass, while an opponent gaining it gives A a failed
    // one.
    const BallState& ball = match().ball;
    if (ball.kickFlags && ball.possessor != player)
        STATS_countBallReceived(player);
    // A passer gives the ball up as he kicks it.
    const bool pass = ball.kickFlags & kKickPass;
    const PlayerRef from = ball.possessor ? ball.possessor : pass ? ball.lastKicker : nullptr;
    if (from && from->team == player.team)
    {
        if (pass && from != player)
            STATS_countCompletedPass(*from, player);
        // The ball stayed in the team, so the pass memory survives; it is cleared when the ball
        // changes teams or has no known source.
        return;
    }
    STATS_clearPassMemory();
    if (from && pass)
        STATS_countFailedPass(*from);
}

// The team's flag tells whether it has the ball in play; a keeper who picks up a loose ball does not.
static void notePossession(MatchPlayer& player)
{
    // Needs the history already shifted by changePossessor. A keeper leaves his team's flag as it
    // was if there is a previous possessor, so after his gain both flags may be false.
    MatchTeam& team = *player.team;
    team.focusPlayer = player;
    team.designatedReceiver = team.opponent->designatedReceiver = nullptr;
    team.opponent->possession = false;
    if (!player.isKeeper())
        team.possession = true;
    else if (!match().ball.previousPossessor)
        team.possession = false;
}

static void changePossessor(MatchPlayer& player)
{
    BallState& ball = match().ball;
    MatchState& state = match().state;
    GOALIE_logPossession();
    ball.possessionChangeFrame = state.clock.frame;
    if (player.team->offsideRegistered)
        RULES_onPossession(player);
    // Has to come before the possessor is replaced, since the passer is found from the old value.
    countPass(player);
    // Taking the ball from B, who had it from A, leaves B as previous and A as older. If B instead
    // lets it go and regains it himself, the release has made B previous and A older, so A is
    // moved back and B does not appear as his own predecessor.
    if (ball.possessor)
    {
        ball.olderPossessor = ball.previousPossessor;
        ball.previousPossessor = ball.possessor;
        if (ball.holder == ball.possessor)
            ball.holder = nullptr;
    }
    else if (ball.previousPossessor == player)
        ball.previousPossessor = ball.olderPossessor;
    ball.possessor = ball.controlPlayer = player;

    state.lastRestartTaker = state.penaltyTaker = state.ledPassReceiver = state.restartTarget = nullptr;
    // The marker's taker is kept while a set piece is active, in practice modes and outside open
    // play.
    if (state.playState == PlayState::open && state.practiceMode == PracticeMode::none &&
        !SETPIECE_isActive())
        state.marker.taker = nullptr;
    state.lastTouch = player;
    player.possessionCounter = 0;
    player.lastGainFrame = state.clock.frame;
    state.possessionFrames = 0;
    GOALIE_forgetWarnings();
    notePossession(player);
}

void BALL_setPossessor(MatchPlayer& player, Touch touch)
{
    BallState& ball = match().ball;
    // Compares with the last team that had the ball, not with the current possessor, so a team
    // that loses the ball and regains it first causes no change of sides.
    if (player.team->index != ball.lastPossessionTeam)
        announceChangeOfSides(player);
    if (ball.possessor != player && AI_isInScoringRange(player))
    {
        const PlayEvent event{.player = player, .team = player.team->index};
        EVENT_post(GameEvent::scoringRangeReached, event);
        EVENT_post(GameEvent::scoringRangeNoted, event);
    }
    // Updated even if the player already has the ball: a second call with Touch::plain takes it
    // out of a keeper's hands without changing the possessor.
    ball.ballFlags =
        touch == Touch::controlled ? ball.ballFlags | kBallControlled : ball.ballFlags & ~kBallControlled;
    if (ball.possessor != player)
        changePossessor(player);
    EVENT_post(GameEvent::ballGained, PlayEvent{.player = player});
}

void BALL_clearPossessor(MatchPlayer& player, bool dropTeamFlags)
{
    BallState& ball = match().ball;
    // A late call for a player who has already lost the ball must not disturb the new possessor.
    if (ball.possessor != player)
        return;
    GOALIE_forgetWarnings();
    // Both events go out while ball.possessor still names the player.
    EVENT_post(GameEvent::ballReleased, AwardEvent{.player = player});
    EVENT_post(GameEvent::ballLost, PlayEvent{.player = player});
    ball.olderPossessor = ball.previousPossessor;
    ball.previousPossessor = player;
    ball.possessor = nullptr;
    if (ball.controlPlayer == player)
        ball.controlPlayer = nullptr;
    ball.ballFlags &= ~kBallControlled;
    match().state.possessionFrames = 0;
    if (ball.holder == player)
        ball.holder = nullptr;

    MatchTeam& team = *player.team;
    const bool other = dropTeamFlags && ball.lastKicker != player;
    // A kick that ends possession clears both teams' flags whatever dropTeamFlags says. Otherwise
    // a keeper more than 50 frames into his sub-state gives his team the flag.
    if (ball.kickFlags & kKickEndsPossession || other)
        team.possession = team.opponent->possession = false;
    else if (player.isKeeper() && player.subStateFrames > 50)
        team.possession = true;
}

int BALL_getPossessingTeam()
{
    const PlayerRef possessor = match().ball.possessor;
    return possessor ? possessor->team->index : kNeitherTeam;
}

int BALL_getControllingTeam()
{
    const PlayerRef control = match().ball.controlPlayer;
    return match().ball.possessor ? BALL_getPossessingTeam() : control ? control->team->index : kNeitherTeam;
}

bool BALL_isPossessor(PlayerRef player)
{
    // Without the null test, a null player would match the null possessor of a loose ball.
    return player && match().ball.possessor == player;
}

bool BALL_isPossessorOrControl(PlayerRef player)
{
    return player && (match().ball.possessor == player || match().ball.controlPlayer == player);
}

bool BALL_isInKeepersHands()
{
    const BallState& ball = match().ball;
    return ball.possessor && ball.possessor->isKeeper() && ball.ballFlags & kBallControlled;
}

void BALL_setDeflection(int kind)
{
    match().ball.deflectionKind = kind;
    match().ball.deflectionFlags = match().ball.kickFlags;
}

void BALL_reset(Vector3 point, KeepHolder keep)
{
    // Leaves the possessor and his history alone; BALL_placeForPeriod clears those itself.
    BallState& ball = match().ball;
    ball.landingOffset = {};
    ball.lastKicker = nullptr;
    ball.netState = NetContact::none;
    ball.netContactPart = 0;
    ball.ballFlags = (ball.ballFlags & ~(kBallOutFromNet | kBallKeepsLandingPoint)) | kBallReset;
    if (keep == KeepHolder::no)
        ball.holder = nullptr;
    ball.position = ball.resetPoint = ball.landingPoint = ball.headerPoint = point;
    BALL_launch({}, 0, 0, 0);
}

// Where a period begins. In penalty practice the referee names the next spot, and the ball lies on the last.
static Vector3 findPeriodSpot()
{
    BallState& ball = match().ball;
    MatchState& state = match().state;
    if (state.clock.kind != PeriodKind::shootout)
        return ball.position;
    if (state.gameMode != GameMode::penaltyPractice)
        return {};
    state.focus = {};
    // Returns the spot stored by the previous call and stores the new one for the next: if S1 is
    // stored and the referee names S2, the ball goes to S1 now and to S2 next time.
    return std::exchange(ball.restartSpot, REFEREE_findRestartPosition(PlayState::shootoutKick));
}

void BALL_placeForPeriod()
{
    BallState& ball = match().ball;
    // Cleared directly rather than through BALL_clearPossessor, so no loss events are posted and
    // the team flags stay as they are.
    ball.possessor = ball.previousPossessor = ball.olderPossessor = nullptr;
    ball.lastPossessionTeam = -1;
    BALL_setExternalPathDriver(false);
    BALL_unfreezeCollisions();
    BALL_reset(findPeriodSpot(), KeepHolder::no);
    // Copied after the reset, so that these match the new spot and not where the ball was before.
    ball.previousPosition = ball.outPoint = ball.position;
    ball.ballFlags &= ~kBallInOtherGoal;
    ball.lastToucher = {};
    ball.orientation = ball.spinRotation = {};
}

void AITASK_takePossession(MatchPlayer& player)
{
    if (!BALL_isPossessor(player) || match().state.playState != PlayState::open)
        return AITASK_reset(player);
    // Leaves the task in place, so that a later run can finish the job once the sequence has
    // ended.
    if (ACTOR_of(player).isPlayingSequence())
        return;
    AITASK_reset(player);
    // With the kick flags gone, the next change of possessor does not count this ball as received
    // or passed from the earlier kick.
    match().ball.kickFlags = 0;
    BALL_setPossessor(player, Touch::plain);
    AI_startDribble(player, PLAYER_getSpeed(player), ACTOR_of(player).getPhase(), false);
}

static const TaskRegistration kTakePossessionTask(Task::takePossession, {.run = AITASK_takePossession});
