// The conservative tackle (Task::tacklerFall): one player lunges at the ball. The ball is his only if his
// body really meets it, and whoever is in the way goes down.
#include "ai/player/receive/kick_starters.h"
#include "ai/player/tackle/duel_moves.h"
#include "ai/player/tackle/lunge_search.h"
#include "ai/player/tackle/tackle_events.h"
#include "ai/player/tackle/tackling.h"
#include "ai/player/tasks/task_table.h"
#include "ai/player/tasks/tasks.h"
#include "ai/team/levels.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/body/ball_hits.h"
#include "match/control/handover.h"
#include "match/core/attributes.h"
#include "system/random.h"
#include "system/settings.h"

namespace
{

enum class LungeStep
{
    begin = 0,
    finish = 2,    // plays the move to its end
    turnToBall = 3 // has missed: takes the move's exit that turns him to the ball
};

struct ConsTackleState
{
    int kickStamp, startKickStamp; // the ball's kick count, as last seen and at the start
    int endFrame, exitFrame, releaseFrame;
    float heading;
    MoveRef move;
    bool mirrored;
    PlayerRef target;
    Vector3 releasePoint; // where the ball is played when he gets it
    bool live;
    bool eventsPending;
    ControllerRef controller; // that steered him when he began, if any
    // If he has knocked his target down: the frame by which he must have got to the ball, unless the two part
    // sooner. Otherwise 0.
    int foulFrame;
};

bool doBodiesTouch(const MatchPlayer& player, const MatchPlayer& other)
{
    constexpr float kReach = 50;
    return MATCHMATH_octagonalDistance(PLAYER_getPosition(player), PLAYER_getPosition(other)) < kReach;
}

bool isInAttackingThird(const MatchPlayer& player)
{
    return FIELD_getThird(player.team->defendedEnd, PLAYER_getPosition(player).z) == Third::attacking;
}

// --- The start

// Tells whether the ball's holder evades the tackle, which he can only do soon after a turn.
bool AI_rollTackleDodge(const MatchPlayer& tackler)
{
    struct Odds
    {
        int window, sprintWindow; // frames since the turn
        int nearGoal, elsewhere;  // per cent
    };
    static constexpr Odds kByLevel[] = {
        {120, 80, 80, 90}, {80, 50, 50, 70}, {60, 20, 20, 50}, {30, 10, 6, 30}};
    static constexpr Odds kBetweenHumans = {30, 10, 10, 50};
    constexpr float kSlowest = 3, kSprint = 5.6f, kNearGoal = 1200;

    const MatchTeam& team = *tackler.team;
    const int level = DIFFICULTY_getLevel(team.index);
    const bool human = team.humanControllers > 0, bothHuman = human && team.opponent->humanControllers > 0;
    const PlayerRef holder = match().ball.controlPlayer;
    if ((human && !bothHuman && level == 0) || !holder || PLAYER_getSpeed(*holder) <= kSlowest)
        return false;
    // The higher the level, the less often the computer's tackles are dodged, and the more often a human's.
    const Odds& odds =
        bothHuman ? kBetweenHumans : kByLevel[human ? DifficultyState::kLevels - level : level];
    const int age = DUEL_now() - match().ball.lastTurnFrame;
    if (age > (PLAYER_getSpeed(*holder) > kSprint ? odds.sprintWindow : odds.window))
        return false;
    const bool nearGoal = FIELD_getDepth(team.defendedEnd, PLAYER_getPosition(tackler).z) < kNearGoal;
    const int chance = nearGoal ? odds.nearGoal : odds.elsewhere;
    return RAND_percent() < (age > odds.window / 2 ? chance / 2 : chance);
}

// Returns the factor by which the tackler's touch sends the ball farther than his move intends.
float AI_rollTouchPenalty(const MatchPlayer& tackler)
{
    static constexpr std::pair<const char*, const char*> kKeys[] = {
        {"POOR_TACKLING_MIN_TOUCH_PENALTY", "POOR_TACKLING_MAX_TOUCH_PENALTY"},
        {"AVERAGE_TACKLING_MIN_TOUCH_PENALTY", "AVERAGE_TACKLING_MAX_TOUCH_PENALTY"},
        {"GOOD_TACKLING_MIN_TOUCH_PENALTY", "GOOD_TACKLING_MAX_TOUCH_PENALTY"},
        {"VERY_GOOD_TACKLING_MIN_TOUCH_PENALTY", "VERY_GOOD_TACKLING_MAX_TOUCH_PENALTY"}};
    const auto [leastKey, mostKey] = kKeys[PLAYER_getAttributeGrade(tackler, Attribute::tackling)];
    const float least = VAR_getfloat(leastKey);
    return least + float(RAND_next16() % 1000) * 0.001f * (VAR_getfloat(mostKey) - least);
}

// In the middle of a feint the ball cannot be tackled.
bool isHolderFeinting()
{
    constexpr float kFirstFrame = 10, kLastFrame = 30;
    const PlayerRef holder = match().ball.controlPlayer;
    return holder && (AI_isPlayingKickMove(*holder) || AI_isDribbleKicking(*holder)) &&
           AI_moveProgress(*holder) > kFirstFrame && AI_moveProgress(*holder) < kLastFrame;
}

// Returns the turn up to which a human's dodged tackle still goes towards the ball.
float dodgeAllowance(const MatchPlayer& tackler, const MatchPlayer& holder)
{
    const int dribbling = PLAYER_getAttribute(holder, Attribute::dribbling);
    float degrees = dribbling > 75 ? 35 : 45;
    if (tackler.team->opponent->humanControllers > 0)
        degrees = dribbling > 80 ? 20 : 35;
    else if (DIFFICULTY_isTopLevel(tackler.team->index))
        degrees = dribbling > 75 ? 20 : 35;
    return MATCHMATH_degreesToTurns(degrees) * (PLAYER_hasTrait(holder, Attribute::greed) ? 0.8f : 1);
}

float turnOfMiss(const MatchPlayer& player, bool dodged, bool feinted)
{
    constexpr int kLookAhead = 8;
    constexpr float kWrongWay = 1.0f / 24;
    const float limit = MATCHMATH_degreesToTurns(
        std::min(isInAttackingThird(player) ? 10.0f : 40.0f, feinted ? 20.0f : 40.0f));
    const float toBall = PLAYER_angleToPoint(player, BALL_predictPosition(kLookAhead, Extend::yes));
    const float turn = std::clamp(MATCHMATH_wrapTurn(toBall - PLAYER_getFacing(player)), -limit, limit);
    const PlayerRef holder = match().ball.possessor;
    const bool fooled = dodged && (player.team->humanControllers == 0 ||
                                   (holder && std::fabs(turn) > dodgeAllowance(player, *holder)));
    return fooled ? -std::copysign(kWrongWay, turn) : turn;
}

ConsTackleState& playLunge(MatchPlayer& player, const Lunge& lunge, float touchPenalty)
{
    const BallState& ball = match().ball;
    const Animation::Sequence& move = *lunge.move;
    Animation::VORNActor& actor = ACTOR_of(player);
    actor.playSequence(move, lunge.facing, kDuelBlend, {.mirror = lunge.mirrored});
    actor.setPositionCorrection(lunge.slide.x, lunge.slide.z, float(lunge.contactFrame));
    player.tackle.target = ball.controlPlayer;
    AI_postTackleAttempt(player, ball.controlPlayer, TackleStyle::standing);

    const Animation::SequenceEvent* const release = move.findEvent(Animation::EventKind::ballRelease);
    const Vector3 push = release ? DUEL_releaseOffset(*release, lunge.facing, lunge.mirrored)
                                 : DUEL_travel(move, lunge.facing, lunge.mirrored);
    const std::span<const Animation::ItemLink> exits = DUEL_exitLinks(move);
    AITASK_set(player, Task::tacklerFall);
    return AITASK_data<ConsTackleState>(player) = {
               .kickStamp = ball.kickCount,
               .startKickStamp = ball.kickCount,
               .endFrame = DUEL_endOf(move),
               .exitFrame = DUEL_now() + (exits.empty() ? -1 : exits.front().time),
               .releaseFrame = release ? DUEL_now() + release->release.frames : DUEL_endOf(move),
               .heading = lunge.facing,
               .move = &move,
               .mirrored = lunge.mirrored,
               .releasePoint = actor.getPosition() + lunge.slide + push * touchPenalty,
               .eventsPending = true,
               .controller = player.controller};
}

// --- The task

KnockDown knockTargetDown(const MatchPlayer& player, ConsTackleState& state)
{
    constexpr float kSlowRun = 5;
    MatchPlayer& target = *state.target;
    const bool slow = PLAYER_getSpeed(target) < kSlowRun;
    const Animation::Sequence* const fall =
        DUEL_chooseFall(target, player, slow ? kFallJostled | kFallSlow : kFallJostled);
    if (!fall)
        return KnockDown::none;
    DUEL_playOut(target, *fall, PLAYER_getFacing(target), Task::injuredDown);
    if (match().ball.controlPlayer == target)
        match().ball.controlPlayer = nullptr;
    state.live = false;
    return KnockDown::stumble;
}

void tacklerFalls(MatchPlayer& player, const ConsTackleState& state, bool hard)
{
    player.tackle.live = false;
    if (const auto* fall = Animation::ANIM_findSequence(hard ? "TACKLER_FALL" : "TACKLER_FALL_LOW_IMPACT"))
        DUEL_playOut(player, *fall, state.heading, Task::injuredDown);
    else
        AITASK_start(player, Task::openPlay);
}

// Tells the referee that the tackler has met the man and not the ball. Play may be stopped inside the call.
// Whoever has lost his balance by then goes down, so that everybody sees the foul. A man who has kept it has
// hardly been touched, so nothing is reported.
void reportContact(MatchPlayer& player, MatchPlayer& target, TackleAttempt attempt, KnockDown knockDown)
{
    if (knockDown == KnockDown::none)
        return;
    if (const Animation::Sequence* const fall = DUEL_chooseFall(target, player, kFallFouled | kFallSlow))
        DUEL_playOut(target, *fall, PLAYER_getFacing(target), Task::injuredDown);
    player.tackle.attempt = attempt;
    AI_postFoulEvents(player, target, false, BODY_rollInjuryOnContact(target, player), knockDown);
}

// The tackler has run into the player who controls the ball. Either of them may go down, or both.
KnockDown collideWithHolder(MatchPlayer& player, ConsTackleState& state)
{
    constexpr float kFromBehind = 1.0f / 3, kRunning = 4, kHardImpact = 6;
    constexpr int kSettled = 50, kDawdling = 150; // frames of possession
    constexpr int kFramesToBall = 10;             // whoever takes longer has fouled
    MatchPlayer& target = *state.target;
    const BallState& ball = match().ball;
    const bool running = PLAYER_getSpeed(target) >= kRunning;
    const int heldFor = ball.possessor == target ? DUEL_now() - target.lastGainFrame : 0;
    KnockDown result = KnockDown::none;
    if (std::fabs(DUEL_angleFromBall(player, target)) >= kFromBehind)
    {
        if (!running || heldFor > kDawdling)
        {
            result = knockTargetDown(player, state);
            target.struckKickCount = -1;
        }
        tacklerFalls(player, state, true);
        reportContact(player, target, TackleAttempt::lunge, result);
    }
    else if (ball.kickCount != state.startKickStamp)
    {
        result = knockTargetDown(player, state);
        tacklerFalls(player, state, PLAYER_getSpeed(player) > kHardImpact);
        reportContact(player, target, TackleAttempt::plain, result);
    }
    else if (!isInAttackingThird(player) || !running || heldFor > kSettled)
    {
        result = knockTargetDown(player, state);
        state.foulFrame = result == KnockDown::none ? 0 : DUEL_now() + kFramesToBall;
    }
    return result;
}

KnockDown meetTarget(MatchPlayer& player, ConsTackleState& state)
{
    const MatchPlayer& target = *state.target;
    if (!doBodiesTouch(player, target))
        return KnockDown::none;
    if ((state.live || !target.tackle.live) && match().ball.controlPlayer == target)
        return collideWithHolder(player, state);
    const bool standsInTheWay =
        target.task == Task::injuredDown && ACTOR_of(target).getCurrentSequence().category != kCategoryFall;
    return standsInTheWay ? knockTargetDown(player, state) : KnockDown::none;
}

void takeBall(MatchPlayer& player, ConsTackleState& state, KnockDown knockDown)
{
    constexpr int kShortestPush = 5, kVictimPause = 20;
    BALL_kickByFlightTime(state.releasePoint, std::max(state.releaseFrame - DUEL_now(), kShortestPush),
                          player, 0, 0);
    player.struckKickCount = state.kickStamp = match().ball.kickCount;
    state.foulFrame = 0;
    if (std::exchange(state.eventsPending, false))
        AI_postTackleOutcome(player, player.tackle.target, TackleOutcome::ballWon, knockDown);
    if (state.target && !AITASK_isOutOfPlay(state.target->task))
        AITASK_start(*state.target, Task::injuredDown, {.arguments = {kVictimPause}});
    // While the ball was nobody's, a team-mate may have been sent after it, and control gone with him.
    if (state.controller && !player.controller)
        CONTROL_transferControl(*state.controller, player);
    BALL_setPossessor(player, Touch::plain);
}

// Plays the exit after which the player faces the ball most directly.
void takeBestExit(MatchPlayer& player, ConsTackleState& state)
{
    const Animation::ItemLink* best = nullptr;
    float bestFacing = 0, smallestError = 1;
    for (const Animation::ItemLink& link : DUEL_exitLinks(*DUEL_asSequence(state.move.get())))
        if (const Animation::Sequence* exit = DUEL_asSequence(link.target.item))
        {
            const float facing =
                PLAYER_getFacing(player) + (state.mirrored ? -link.facingChange : link.facingChange);
            const Vector3 end = PLAYER_getPosition(player) + DUEL_travel(*exit, facing, state.mirrored);
            const float toBall =
                MATCHMATH_heading(end, BALL_predictPosition(int(exit->length()), Extend::yes));
            const float error =
                MATCHMATH_absWrapTurn(facing + exit->getTurn(state.mirrored, 0, exit->length()) - toBall);
            if (error < smallestError)
                std::tie(best, bestFacing, smallestError) = std::tuple(&link, facing, error);
        }
    if (!best)
        return;
    const Animation::Sequence& exit = *DUEL_asSequence(best->target.item);
    ACTOR_of(player).playSequence(exit, MATCHMATH_wrapTurn(bestFacing), best->blendFrames,
                                  {.mirror = state.mirrored});
    if (!state.foulFrame && std::exchange(state.eventsPending, false))
        AI_postTackleEscape(player, player.tackle.target);
    state.move = &exit;
    state.endFrame = DUEL_endOf(exit);
    state.exitFrame = DUEL_now() - 1;
    // A ball that he meets on the way is taken along to where the move ends. The lunge's own point and frame
    // lie behind him by now, and the ball would be shot back there.
    state.releaseFrame = state.endFrame;
    state.releasePoint = PLAYER_getPosition(player) + DUEL_travel(exit, bestFacing, state.mirrored);
}

void stepLunge(MatchPlayer& player, ConsTackleState& state, KnockDown knockDown)
{
    switch (AITASK_step<LungeStep>(player))
    {
    case LungeStep::begin:
        state.live = true;
        if (const PlayerRef holder = match().ball.controlPlayer; holder && holder != player)
            state.target = holder;
        return AITASK_goToStep(player, LungeStep::finish);
    case LungeStep::turnToBall:
        if (DUEL_now() < state.exitFrame)
            return;
        takeBestExit(player, state);
        return AITASK_goToStep(player, LungeStep::finish);
    case LungeStep::finish:
        if (DUEL_now() < state.endFrame)
            return;
        if (state.eventsPending)
            AI_postTackleOutcome(player, player.tackle.target, TackleOutcome::moveEnded, knockDown);
        player.tackle.live = false;
        return DUEL_goOnAfter(player, *DUEL_asSequence(state.move.get()), state.mirrored);
    }
}

void AITASK_tacklerFall(MatchPlayer& player)
{
    static constexpr KickAssistance kOffLungingLeg = {
        .accuracy = 1.0f / 36, .tolerance = 1, .otherHeading = 1, .maxRise = 30, .percent = 80};
    constexpr float kDamping = 0.5f;
    auto& state = AITASK_data<ConsTackleState>(player);
    const KnockDown knockDown = state.target ? meetTarget(player, state) : KnockDown::none;
    if (player.task != Task::tacklerFall)
        return;
    player.tackle.live = state.live;
    if (std::exchange(state.kickStamp, match().ball.kickCount) != match().ball.kickCount)
        AITASK_goToStep(player, DUEL_now() <= state.exitFrame ? LungeStep::turnToBall : LungeStep::finish);

    // Two who lunge at each other do not take the ball from each other in every frame.
    const bool touched = DUEL_now() >= player.noStrikeFrame && !BALL_isInKeepersHands() &&
                         BODY_ballHitsPlayer(player, kOffLungingLeg, kDamping);
    if (player.task != Task::tacklerFall)
        return;
    if (touched)
        takeBall(player, state, knockDown);
    else if (state.foulFrame && (DUEL_now() >= std::min(state.foulFrame, state.endFrame) ||
                                 !doBodiesTouch(player, *state.target)))
    {
        state.foulFrame = 0;
        state.eventsPending = false;
        reportContact(player, *state.target, TackleAttempt::plain, KnockDown::stumble);
    }
    if (player.task == Task::tacklerFall) // taking the ball may have stopped play
        stepLunge(player, state, knockDown);
}

const TaskRegistration kLungeTask(Task::tacklerFall, {.run = AITASK_tacklerFall});

} // namespace

void AI_resolveTackle(MatchPlayer& player)
{
    const float touchPenalty = AI_rollTouchPenalty(player);
    if (!AI_keeperInPossession(player))
        return;
    player.tackle.lastLungeFrame = DUEL_now();
    AITASK_reset(player);

    const PlayerRef holder = match().ball.controlPlayer;
    const float slideSpeed = holder && holder->task == Task::shield ? 0.5f : 2;
    const std::optional<Lunge> lunge = LUNGE_find(player, slideSpeed, LungeChoice::firstOrSooner);
    const bool feinted = isHolderFeinting();
    const bool dodged = AI_rollTackleDodge(player);
    if (lunge && !dodged && !feinted && !isInAttackingThird(player))
        playLunge(player, *lunge, touchPenalty);
    else if (const Animation::Sequence* miss = LUNGE_missMove(player))
    {
        const float facing =
            MATCHMATH_wrapTurn(PLAYER_getFacing(player) + turnOfMiss(player, dodged, feinted));
        playLunge(player, {.move = miss, .mirrored = true, .facing = facing}, touchPenalty).target =
            holder == player ? nullptr : holder;
        AITASK_goToStep(player, LungeStep::turnToBall);
    }
    else
        return;
    AITASK_tacklerFall(player);
}
