#include "ai/player/tackle/slide.h"

#include "ai/player/receive/reception.h"
#include "ai/player/tackle/duel_moves.h"
#include "ai/player/tackle/tackle_events.h"
#include "ai/player/tasks/task_table.h"
#include "ai/player/tasks/tasks.h"
#include "ai/team/levels.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/body/ball_hits.h"
#include "match/body/body_parts.h"
#include "match/control/handover.h"
#include "match/core/attributes.h"
#include "match/rules/state.h"
#include "system/random.h"
#include "system/settings.h"

namespace
{

using Animation::EventKind;

constexpr int kSlideArgument = 1, kStripArgument = 3; // of the task

enum class SlideStep
{
    begin,
    slide,
    gather // a strip has won the ball, which is on its way into the hands
};

struct SlideState
{
    MoveRef move;
    bool mirrored, isStrip;
    PlayerRef target;
    int endFrame, exitFrame;
    int windowStart, windowEnd; // in which his legs can bring the target down
    int kickStampAtStart;
    bool ballTouched, contactDone;
    bool foulIfNoBall;

    // Only a move with a release event takes the ball: it plays it to where the hands will be.
    bool mayWinBall;
    Vector3 releasePoint;
    int releaseFrame, handsFrame;
};

struct SlideMove
{
    const Animation::Sequence* move;
    bool mirrored;
};

// The move depends on whether the ball comes towards the player, crosses his way or runs from him.
SlideMove AI_chooseSlideMove(const MatchPlayer& player, bool strip)
{
    static constexpr std::string_view kSlides[] = {"SLIDETACKLE_0L", "SLIDETACKLE_90L", "SLIDETACKLE_180L"};
    static constexpr std::string_view kStrips[] = {"STRIP_0L_SUCCESS", "STRIP_90L_SUCCESS",
                                                   "STRIP_180L_SUCCESSFUL"};
    const float approach = MATCHMATH_wrapTurn(PLAYER_angleToBall(player) + 0.5f - match().ball.heading);
    const int sector = (std::fabs(approach) >= 0.125f) + (std::fabs(approach) >= 0.375f);
    return {Animation::ANIM_findSequence((strip ? kStrips : kSlides)[sector]),
            sector == 0 ? approach < 0 : approach > 0};
}

// Slides the player towards the place from which his move meets the ball, and returns that slide.
Vector3 AI_slideCorrection(const MatchPlayer& player, const SlideMove& slide, float facing, bool strip)
{
    constexpr float kStripSpeed = 8, kSkilledSpeed = 6, kPlainSpeed = 4;
    const Animation::SequenceEvent* const contact = slide.move->findEvent(EventKind::ballContact);
    if (!contact)
        return {};
    const std::optional<ExpectedReception> touch = AI_pendingReception();
    const bool meetsTouch = strip && touch && touch->arrivalFrame <= DUEL_now() + contact->frame;
    const Vector3 ball = meetsTouch ? touch->point : BALL_predictPosition(contact->frame, Extend::yes);
    const PlaneHeading gap = PLANE_distanceheading(
        ball, PLAYER_getPosition(player) + AI_contactOffset(*contact, facing, slide.mirrored));
    const bool skilled = !strip && RAND_next16() % 100 < PLAYER_getAttribute(player, Attribute::tackling);
    const float speed = strip ? kStripSpeed : skilled ? kSkilledSpeed : kPlainSpeed;
    const Vector3 offset =
        MATCHMATH_fromHeading(gap.heading, std::min(gap.distance, speed * float(contact->frame)));
    ACTOR_of(player).setPositionCorrection(offset.x, offset.z, contact->frame);
    return offset;
}

void timeSlideMove(SlideState& state, const Animation::Sequence& move)
{
    constexpr int kNeverWithinMove = 10; // frames after its end
    const std::span<const Animation::ItemLink> exits = DUEL_exitLinks(move);
    const Animation::SequenceEvent* const window = move.findEvent(EventKind::bodyContact);
    state.move = &move;
    state.endFrame = DUEL_endOf(move);
    state.exitFrame = exits.empty() ? state.endFrame + kNeverWithinMove : DUEL_now() + exits.front().time;
    state.windowStart = window ? DUEL_now() + window->frame : 0;
    state.windowEnd = window ? DUEL_now() + window->lastFrame : -1;
}

void planGathering(SlideState& state, const Animation::Sequence& move, Vector3 start, float facing)
{
    const Animation::SequenceEvent* const release = move.findEvent(EventKind::ballRelease);
    if (!release)
        return;
    const Animation::SequenceEvent* hands = move.findEvent(EventKind::ballInHand);
    if (!hands)
        hands = move.findEvent(EventKind::ballInOtherHand);
    state.mayWinBall = true;
    state.releasePoint = start + DUEL_releaseOffset(*release, facing, state.mirrored);
    state.releaseFrame = DUEL_now() + release->release.frames;
    state.handsFrame = hands ? DUEL_now() + hands->frame : state.releaseFrame;
}

void beginSlide(MatchPlayer& player, SlideState& state)
{
    const BallState& ball = match().ball;
    const bool strip = player.taskArguments[0] == kStripArgument;
    const SlideMove slide = AI_chooseSlideMove(player, strip);
    if (!slide.move)
        return AITASK_start(player, Task::openPlay);
    const PlayerRef control = ball.controlPlayer == player ? nullptr : ball.controlPlayer;
    state = {.mirrored = slide.mirrored,
             .isStrip = strip,
             .target = player.tackle.target ? player.tackle.target : control,
             .kickStampAtStart = ball.kickCount};
    timeSlideMove(state, *slide.move);

    const float facing = PLAYER_angleToBall(player);
    player.tackle.approachBearing =
        ball.possessor ? MATCHMATH_absWrapTurn(facing - PLAYER_getFacing(*ball.possessor)) : 0.5f;
    ACTOR_of(player).playSequence(*slide.move, facing, kDuelBlend, {.mirror = slide.mirrored});
    const Vector3 correction = AI_slideCorrection(player, slide, facing, strip);
    planGathering(state, *slide.move, PLAYER_getPosition(player) + correction, facing);
    constexpr int kStripsPerFoul = 10;
    state.foulIfNoBall = !strip || RAND_next16() % kStripsPerFoul == 0;
    AITASK_goToStep(player, SlideStep::slide);
    AI_postTackleAttempt(player, state.target, TackleStyle::sliding);
}

// From its exit on the move cannot win the ball any more, and the player gets up.
void leaveSlideMove(MatchPlayer& player, SlideState& state)
{
    state.mayWinBall = false;
    const std::span<const Animation::ItemLink> exits = DUEL_exitLinks(*DUEL_asSequence(state.move.get()));
    const Animation::Sequence* const exit =
        exits.empty() ? nullptr : DUEL_asSequence(exits.front().target.item);
    if (!exit)
        return;
    const Animation::ItemLink& link = exits.front();
    const float facing = PLAYER_getFacing(player) + (state.mirrored ? -link.facingChange : link.facingChange);
    ACTOR_of(player).playSequence(*exit, MATCHMATH_wrapTurn(facing), link.blendFrames,
                                  {.mirror = state.mirrored});
    timeSlideMove(state, *exit);
}

struct TackleeReaction
{
    const Animation::Sequence* move;
    KnockDown kind;
};

TackleeReaction AI_chooseTackleeReaction(const MatchPlayer& victim, const MatchPlayer& tackler,
                                         bool ballFirst, bool injured)
{
    const bool stumbles =
        RAND_next16() % 100 < VAR_getint(ballFirst ? "CLEAN_STUMBLE_CHANCE" : "FOUL_STUMBLE_CHANCE");
    if (injured)
        return {DUEL_chooseFall(victim, tackler, kFallOverSlide), KnockDown::injury};
    if (stumbles)
        return {DUEL_chooseFall(victim, tackler, kFallStumble), KnockDown::stumble};
    return {DUEL_chooseFall(victim, tackler, ballFirst ? kFallOverSlide : kFallTripped), KnockDown::fall};
}

bool legsMeetTarget(const MatchPlayer& player, const SlideState& state)
{
    constexpr float kFarthest = 160; // spares posing the two bodies
    return state.target && !state.contactDone && DUEL_now() >= state.windowStart &&
           DUEL_now() <= state.windowEnd && DUEL_distance(player, *state.target) < kFarthest &&
           BODY_testBodyContact(ACTOR_of(*state.target).getPoseMatrices(),
                                ACTOR_of(player).getPoseMatrices());
}

void bringTargetDown(MatchPlayer& player, SlideState& state)
{
    MatchPlayer& target = *state.target;
    state.contactDone = true;
    const std::optional<Injury> injury = BODY_rollInjuryOnContact(target, player);
    const TackleeReaction reaction =
        AI_chooseTackleeReaction(target, player, state.ballTouched, injury.has_value());
    // Only a foul injures. After a clean tackle the victim merely falls, though he plays the same move.
    if (state.ballTouched || !state.foulIfNoBall)
        AI_postTackleOutcome(player, target, TackleOutcome::moveEnded,
                             reaction.kind == KnockDown::injury ? KnockDown::fall : reaction.kind);
    else
        AI_postFoulEvents(player, target, true, injury, reaction.kind);
    if (reaction.move)
        DUEL_playOut(target, *reaction.move, PLAYER_getFacing(target), Task::knockedDown);
    if (match().ball.controlPlayer == target)
        match().ball.controlPlayer = nullptr;
}

// A ball that has been kicked since the start is too fast to hold, or catches a weaker keeper out.
bool hasBallEscaped(const MatchPlayer& player, const SlideState& state)
{
    constexpr float kTooFast = 20;
    const BallState& ball = match().ball;
    const bool weakKeeper =
        player.isKeeper() && player.team->humanControllers == 0 && !DIFFICULTY_isTopLevel(player.team->index);
    return ball.kickCount != state.kickStampAtStart && (weakKeeper || ball.horizontalSpeed > kTooFast);
}

bool slideMeetsBall(MatchPlayer& player, const SlideState& state)
{
    // A loose ball may have struck him already, in the test of all players at the end of the last frame.
    if (!state.ballTouched && player.struckKickCount == match().ball.kickCount &&
        match().contest.lastBodyHitFrame == DUEL_now() - 1)
        return true;
    if (BALL_isInKeepersHands())
        return false;
    if (!state.target)
        return BODY_ballHitsPlayer(player);
    return BODY_ballHitsPlayer(player, {.accuracy = 1.0f / 12,
                                        .tolerance = 1,
                                        .otherHeading = DUEL_bearing(*state.target, player),
                                        .otherTolerance = 1.0f / 12,
                                        .maxRise = 5,
                                        .percent = 100});
}

void scoopBall(MatchPlayer& player, const SlideState& state)
{
    BALL_kickWithCurl(state.releasePoint, std::max(state.releaseFrame - DUEL_now(), 1), player, 0, {});
    player.noStrikeFrame = state.endFrame;
    if (state.target)
    {
        state.target->noStrikeFrame = state.endFrame;
        if (!AITASK_isOutOfPlay(state.target->task))
            AITASK_reset(*state.target);
    }
    AITASK_goToStep(player, SlideStep::gather);
    BALL_setPossessor(player, Touch::plain);
}

void slideAtBall(MatchPlayer& player, SlideState& state)
{
    constexpr int kStripLockOut = 20; // frames in which the ball passes through the target
    const bool mayWinBall = state.mayWinBall && !hasBallEscaped(player, state);
    const bool touches = slideMeetsBall(player, state);
    if (player.task != Task::tackleContact)
        return;
    state.mayWinBall = mayWinBall;
    if (touches)
    {
        state.ballTouched = true;
        if (state.target)
            state.target->noStrikeFrame =
                std::max(state.target->noStrikeFrame, DUEL_now() + (state.isStrip ? kStripLockOut : 0));
        if (mayWinBall)
            return scoopBall(player, state);
    }
    if (DUEL_now() < state.endFrame)
        return;
    if (!state.ballTouched && !state.contactDone)
        AI_postTackleEscape(player, state.target);
    AITASK_start(player, Task::openPlay);
}

void AITASK_tackleContact(MatchPlayer& player)
{
    auto& state = AITASK_data<SlideState>(player);
    const SlideStep step = AITASK_step<SlideStep>(player);
    if (step == SlideStep::begin)
        return beginSlide(player, state);
    if (step == SlideStep::slide && DUEL_now() == state.exitFrame)
        leaveSlideMove(player, state);
    if (legsMeetTarget(player, state))
        bringTargetDown(player, state);
    if (player.task != Task::tackleContact) // the referee has stopped play
        return;
    if (step == SlideStep::slide)
        slideAtBall(player, state);
    else if (match().ball.possessor != player)
        AITASK_goToStep(player, SlideStep::slide);
    else if (DUEL_now() >= state.handsFrame)
    {
        CONTROL_giveControlToPlayer(player);
        DUEL_gatherBall(player);
    }
}

const TaskRegistration kSlideTask(Task::tackleContact, {.run = AITASK_tackleContact});

bool mayStartTackleAttempt(const MatchPlayer& player, TackleAttempt kind)
{
    const bool isDown = player.task == Task::injuryStoppage || player.task == Task::injuredDown ||
                        player.task == Task::knockedDown;
    return match().state.playState == PlayState::open &&
           match().referee.behaviour != RefereeBehaviour::callFoul && !isDown && !AI_isMoveLocked(player) &&
           !AITASK_hasFlag(player.task, kTaskChallenge) && match().ball.possessor != player &&
           player.tackle.nextAttemptFrame <= DUEL_now() &&
           !(player.flags & kPlayerUnavailable && kind == TackleAttempt::hard);
}

// Returns the frames that a computer player pauses after an attempt.
int AI_tackleCooldown(const MatchTeam& team, TackleAttempt kind)
{
    static constexpr int kAfterPlain[] = {180, 180, 150, 120}, kAfterSlide[] = {230, 230, 175, 132};
    if (kind == TackleAttempt::lunge || kind == TackleAttempt::strip)
        return 0;
    return (kind == TackleAttempt::plain ? kAfterPlain : kAfterSlide)[std::size_t(team.controlMode)];
}

} // namespace

PlayerRef AI_opponentBallHolder(PlayerRef player)
{
    const PlayerRef holder = match().ball.possessor;
    return holder && player && holder->team == player->team ? nullptr : holder;
}

bool AI_startTackleAttempt(MatchPlayer& player, TackleAttempt kind)
{
    const bool slides = kind == TackleAttempt::slide || kind == TackleAttempt::strip;
    if (!mayStartTackleAttempt(player, kind) || (!slides && !AI_opponentBallHolder(player)))
        return false;
    player.tackle.attempt = kind;
    player.tackle.target = AI_opponentBallHolder(player);
    if (player.team->humanControllers == 0)
        player.tackle.nextAttemptFrame = DUEL_now() + AI_tackleCooldown(*player.team, kind);
    if (slides)
        AITASK_set(
            player, Task::tackleContact,
            {.runNow = true, .arguments = {kind == TackleAttempt::strip ? kStripArgument : kSlideArgument}});
    else
        AITASK_set(player, Task::runTackle, {.runNow = true});
    return true;
}

void AI_startSlideAt(MatchPlayer& player, const MatchPlayer& target)
{
    player.tackle.attempt = TackleAttempt::slide;
    player.tackle.target = target;
    AITASK_set(player, Task::tackleContact, {.arguments = {kSlideArgument}});
}
