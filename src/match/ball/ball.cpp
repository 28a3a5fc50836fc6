/*
 * Plays the simulated path back in match time and turns what happens on it into state changes and
 * events. BALL_update first extends the path, then takes one entry a frame: the entry's position
 * becomes the ball's, and its flags pass through a fixed row of handlers. BALL_stepHeld is the
 * other way to move the ball: it places it at a hand and sets `held`, at which BALL_update leaves
 * the path alone. An event's listener may kick the ball, so the handlers are stopped as soon as
 * the kick count changes.
 */
#include "match/ball/ball.h"

#include "ai/player/tasks/tasks.h"
#include "geom2d/measure.h"
#include "match/ball/flight.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/ball/tables.h"
#include "match/core/actors.h"
#include "match/core/events.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/pitch/conditions.h"
#include "match/rules/practice.h"
#include "system/settings.h"

void BALL_setConditions()
{
    BallState& ball = match().ball;
    ball.constants.maxSpeedXZ = VAR_getfloat("MAX_BALL_VELOCITY_XZ");
    ball.constants.maxSpeedY = VAR_getfloat("MAX_BALL_VELOCITY_Y");
    ball.constants.bumps = {VAR_getfloat("BUMPY_GROUND_MIN_XZ_VEL"), VAR_getfloat("BUMPY_GROUND_MAX_VEL_UP"),
                            VAR_getint("BUMPY_GROUND_TESTS_X"), VAR_getint("BUMPY_GROUND_TESTS_Z")};
    // Both reads rebuild the solver from drag, gravity and rolling, so it is right only after the
    // second one. The tables come last, when all constants are loaded.
    BALL_readFlightConstants();
    BALL_readWeatherConstants(MATCH_isRaining() ? Weather::rain : Weather::dry, ball);
    BALL_calculateTables();
}

void BALL_init()
{
    // Clearing the state wipes the constants too, so the conditions must be set after it.
    match().ball = {};
    BALL_setConditions();
    BALL_reset({}, KeepHolder::no);
    match().ball.kickCount = 0;
}

// --- what the ball meets as it steps on

static bool isPlayWatched()
{
    const MatchState& state = match().state;
    return state.playState == PlayState::open || state.playState == PlayState::freeKick ||
           state.clock.kind == PeriodKind::shootout;
}

// Net part n has flag bit n - 1, so the shifts by 4, 5 and 6 stand for parts 5 to 7: the roof and
// both sides, met from outside.
static void leavePitch(BallState& ball)
{
    // On a net's roof, or in its side from outside, it is out as well.
    constexpr std::uint32_t outerNet = kPathNetPart1 << 4 | kPathNetPart1 << 5 | kPathNetPart1 << 6;
    // Decided anew for each frame: the flag goes as soon as an entry is no longer out.
    ball.ballFlags &= ~kBallOut;
    if (!(ball.currentFlags & (kPathOut | outerNet)) || !isPlayWatched())
        return;
    for (MatchTeam& team : match().teams)
        team.designatedReceiver = nullptr;
    ball.ballFlags = (ball.ballFlags & ~kBallControlled) | kBallOut;
    // A mark holds the path frame of a happening and is negative if there is none. Marks are set
    // by the simulation, which runs ahead of the ball.
    if (ball.path.marks[PathMark::enteredNet] >= 0)
        ball.ballFlags |= kBallOutFromNet;
    ball.outPoint = ball.position;
    // One unit farther from the middle: a z of 1200 becomes 1201, and -1200 becomes -1201.
    ball.outPoint.z += ball.position.z > 0 ? 1.0f : -1.0f;
    EVENT_post(GameEvent::ballOut,
               PlayEvent{.player = ball.previousPossessor ? ball.previousPossessor
                                                          : match().teams[0].sheetGoalkeeper,
                         .position = ball.position});
}

static void meetNet(BallState& ball)
{
    // Shifts the part bits down to bit 0. Part 3 gives the value 4, which has two trailing zeros,
    // and adding 1 gives 3 again.
    const std::uint32_t parts = (ball.currentFlags & kPathNetParts) / kPathNetPart1;
    // Must be read before netState is overwritten below. The path repeats the part flags while the
    // net is near, so one visit to the net posts its events once.
    const bool first = ball.netState == NetContact::none;
    ball.netContactPart = parts ? std::countr_zero(parts) + 1 : 0;
    const NetContact contact = ball.currentFlags & kPathNetHolds ? NetContact::held : NetContact::touched;
    ball.netState = parts ? contact : NetContact::none;
    if (!parts || !first)
        return;
    // The previous velocity is that of the impact; the present one is already shortened by the
    // contact.
    const BallEvent event{
        .position = ball.position, .velocity = ball.previousVelocity, .netPart = ball.netContactPart};
    EVENT_post(GameEvent::netHit, event);
    EVENT_post(GameEvent::netBulges, event);
    ball.holder = nullptr;
    if (ball.possessor)
        BALL_clearPossessor(*ball.possessor);
}

static void meetGoalFrame(BallState& ball)
{
    constexpr int kSameHitFrames = 6;
    if (!(ball.currentFlags & (kPathPost | kPathBar)))
        return;
    // Each touch restarts the wait, even one that posts nothing: of touches at frames 100, 104 and
    // 108 only the first is told. A `last` of 0 means that there was none before.
    const int now = match().state.clock.frame, last = std::exchange(ball.frameHitFrame, now);
    // A ball that goes in off the post was not deflected.
    if (!BALL_isSecondPathMarkValid() && match().state.clock.kind != PeriodKind::shootout)
        BALL_setDeflection(kDeflectedByGoalFrame);
    // A ball that is pinned between a foot and the post touches the post again and again.
    if (last && now - last <= kSameHitFrames)
        return;
    const PlayerRef toucher = ball.lastToucher[match().state.restartTeam == 1];
    const FrameHitEvent event{toucher ? toucher->team->index : 0, toucher ? toucher->team->defendedEnd : 0};
    EVENT_post(ball.currentFlags & kPathPost ? GameEvent::postHit : GameEvent::barHit, event);
}

// A practice begins again when the ball comes down where its attempt is over.
static void endPracticeAttempt(const BallState& ball)
{
    const MatchState& state = match().state;
    const float x = std::fabs(ball.position.x), z = std::fabs(ball.position.z);
    const float goalArea = match().pitch.goalAreaLine;
    const PracticeMode mode = state.practiceMode;
    // An attempt gets more than 250 frames from the kick before a bounce can end it.
    if (!PRACTICE_isSetPiece(mode) || state.clock.frame - state.lastKickFrame <= 250)
        return;
    // z grows from the middle towards both goal lines, so a small z means that the ball fell
    // short. A corner is over when the ball lands short of the penalty area while still in play, a
    // set play when it lands 240 units short of the goal area, and other free kicks when it lands
    // short or wide of the goal area.
    if (PRACTICE_isCorner(mode))
    {
        if (z < match().pitch.penaltyAreaLine && !(ball.ballFlags & kBallOut) && !BALL_isFirstPathMarkValid())
            RULES_setUpPracticeCorner(true);
    }
    else if (PRACTICE_isSetPlay(mode) ? z < goalArea - 240
                                      : z < goalArea || x > PitchModel::kGoalAreaHalfWidth)
        RULES_setUpPracticeFreeKick(true);
}

static void tellBounce(BallState& ball)
{
    if (!(ball.currentFlags & kPathGround))
        return;
    MATCH_hooks.ballSplash(ball.position);
    EVENT_post(GameEvent::ballBounced, BallEvent{.position = ball.position,
                                                 .speed = ball.horizontalSpeed,
                                                 .possessed = bool(ball.possessor)});
    endPracticeAttempt(ball);
}

static void passBounce(BallState& ball)
{
    if (!(ball.currentFlags & kPathGround))
        return;
    ball.path.bounces.pop();
    ball.bouncesConsumed++;
    // The landing point moves on to the next predicted bounce. After the last one it stays until
    // the ball has passed its landing frame.
    if (const auto next = BALL_getNextOf(ball.path.bounces);
        next && !(ball.ballFlags & kBallKeepsLandingPoint))
        ball.landingPoint = {next->position.x, 0, next->position.z};
}

static void passApex(BallState& ball)
{
    if (ball.currentFlags & kPathApex)
    {
        ball.path.apexes.pop();
        if (const auto next = BALL_getNextOf(ball.path.apexes))
            ball.apexHeight = next->position.y;
    }
    if (ball.currentFlags & kPathRolling)
        ball.apexHeight = 0;
}

// Events during this call may lead to a kick, which replaces the rest of the old path.
static void advance(BallState& ball)
{
    BallPath& path = ball.path;
    // A copy, since a kick from one of the handlers may overwrite the ring.
    const BallPathEntry entry = path.ring[path.ringStart];
    ball.previousPosition = ball.position;
    ball.position = entry.position;
    // This is the way really covered in the frame, not the simulated velocity, so a step cut short
    // by a post shows as a slower one.
    ball.previousVelocity = std::exchange(ball.velocity, ball.position - ball.previousPosition);
    ball.horizontalSpeed = MATCHMATH_planarLength(ball.velocity);
    ball.currentFlags = entry.flags;

    const int kick = ball.kickCount;
    // leavePitch must come before tellBounce, because the end of a practice attempt depends on the
    // out flag of this same frame.
    for (const auto happening : {leavePitch, meetNet, meetGoalFrame, passApex, tellBounce, passBounce})
    {
        happening(ball);
        // The ring now holds the new path, and taking an entry off it here would lose that path's
        // first frame.
        if (ball.kickCount != kick)
            return;
    }
    path.ringStart = (path.ringStart + 1) % BallPath::kFrames;
    path.count--;
    // Gives back the room that simulateFrame took, so count and budget together stay the same.
    path.budget++;
    ball.pathBase++;
    if (path.count == 0)
    {
        // With ringLast at -1 the next simulated frame goes into slot 0.
        path.ringStart = 0;
        path.ringLast = -1;
    }
    if (ball.pathBase > ball.landingFrame) // also when it never leaves the ground
        ball.landingPoint = ball.position;
}

void BALL_update(int frames)
{
    BallState& ball = match().ball;
    if (ball.held)
    {
        // Remembered so that BALL_stepHeld still finds the hand if the holder is cleared in
        // between.
        ball.heldBy = ball.holder;
        return;
    }
    ball.heldBy = nullptr;
    // Simulates up to eight frames for each one played. At one frame a call the prediction gains
    // seven, until the budget is used up.
    BALL_extendPath(ball, 8 * frames);
    for (int i = 0; i < frames && ball.path.count > 0; i++)
        advance(ball);
    ball.heading = MATH_atan2(ball.velocity.x, ball.velocity.z);
    BALL_updateRoll();
}

// --- in somebody's hands

static bool isKeeperOutsideArea(const MatchPlayer& holder, Vector3 hand)
{
    // The hand counts, not the feet, and the area must be at his own end: the opponents' penalty
    // area is outside.
    return holder.isKeeper() && match().state.playState == PlayState::open &&
           !(FIELD_isInAnyPenaltyArea(hand) && FIELD_isInHalf(holder.team->defendedEnd, hand.z));
}

bool BALL_stepHeld()
{
    BallState& ball = match().ball;
    // Cleared first, so that with each early return below the ball is free to follow its path.
    ball.held = false;
    const PlayerRef holder = ball.holder ? ball.holder : ball.heldBy;
    if (!holder)
        return false;
    const auto hand = ACTOR_of(*holder).getBallInHand();
    // Somebody has the ball but it is not in a hand, so the answer is true while `held` stays
    // false.
    if (!hand)
        return true;
    if (isKeeperOutsideArea(*holder, hand->position))
    {
        BALL_clearPossessor(*holder);
        ball.holder = nullptr;
        AITASK_reset(*holder);
        return true;
    }
    // A ball's height is that of its lowest point.
    BALL_reset(hand->position - Vector3{0, BallState::kRadius, 0}, KeepHolder::yes);
    ball.orientation = QUAT_frommatrix(hand->bone);
    ball.held = true;
    return true;
}
