#include "ai/player/receive/touch.h"

#include "ai/player/keeper/keeper.h"
#include "ai/player/receive/control_move.h"
#include "ai/player/receive/header_duel.h"
#include "ai/player/receive/reception.h"
#include "ai/player/tackle/jostle.h"
#include "ai/player/tasks/tasks.h"
#include "ai/team/decide/shot_kick.h"
#include "ai/team/space/space.h"
#include "match/assist/interception.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/body/dribble_tables.h"
#include "match/control/queries.h"
#include "match/core/attributes.h"
#include "match/core/events.h"
#include "match/core/movement.h"

using namespace Animation;

void AI_recordDribbleTouch(const MatchPlayer& player, const ReceivePlan& plan)
{
    constexpr float aboveThigh = 48;
    if (plan.touchCount > 0)
        return;
    const Vector3 ball = match().ball.position;
    EVENT_post(ball.y > aboveThigh ? GameEvent::ballReceived : GameEvent::ballHandled,
               PlayEvent{.player = player,
                         .subKind = int(plan.incomingFlags),
                         .team = player.team->index,
                         .position = ball,
                         .speed = plan.incomingSpeed});
}

static std::uint32_t AI_touchFlags(KickKind kind, const Sequence* move)
{
    auto flags = std::uint32_t(kind);
    if (move && AI_isAerialMove(*move))
        flags |= move->flags & kMoveVolley ? kTouchInAir | kTouchVolley : kTouchInAir;
    if (move && AI_isInChain(*move, "S_SHOT_FOOTHH_180"))
        flags |= kTouchOverheadKick;
    if (move && AI_isInChain(*move, "JOG_PASS_180"))
        flags |= kTouchBackHeel;
    if (move && AI_isInChain(*move, "DIVE_HEADER"))
        flags |= kTouchDivingHeader;
    return flags;
}

// Returns what BallState::deflectionKind records of the touch.
static int AI_touchClass(const Sequence* move)
{
    constexpr int withoutMove = 1024, inTheAir = 1, onTheGround = 30;
    return !move ? withoutMove : AI_isAerialMove(*move) ? inTheAir : onTheGround;
}

static std::uint32_t AI_shotStyle(const MatchPlayer& player, const ReceivePlan& plan, const Sequence& move)
{
    constexpr std::uint32_t chip = 0x20, outOfSprint = 0x40, fromNear = 0x200, withOutside = 0x2000;
    std::uint32_t style = 0;
    const auto add = [&](bool condition, std::uint32_t flags) { style |= condition ? flags : 0; };
    add(plan.touchCount == 0, kShotFirstTouch);
    if (move.category != kCategoryBallTouch)
    {
        add(move.flags & kMoveHeader, kShotHeader | kShotDrivenHeader);
        add(move.flags & kMoveVolley, kShotHeader);
        return style;
    }
    add(bool(move.flags & kTouchMirrored) == PLAYER_isLeftFooted(player), kShotPreferredFoot);
    add(plan.kick.curl > 0, kShotSpinPositive);
    add(plan.kick.curl < 0, kShotSpinNegative);
    add(move.flags & withOutside, kShotLessSpin);
    add(move.flags & chip, kShotPlaced);
    add(move.flags & outOfSprint, kShotOffBalance);
    add(move.flags & fromNear, kShotSoft);
    return style;
}

// Returns the flags for GameEvent::kickMade.
static std::uint32_t strikeShot(MatchPlayer& player, const ReceivePlan& plan, const Sequence* move)
{
    const KickPlan& kick = plan.kick;
    CPUAI_executeShot(player, kick.direction, kick.direction, kick.loft,
                      move ? AI_shotStyle(player, plan, *move) : 0);
    const ShotLineClass line = GOALIE_shotLineClass(player);
    const std::uint32_t flags = CPUAI_shotEventFlags(player);
    if (line == ShotLineClass::atKeeper)
        return flags | kShotLineAtKeeper;
    return line == ShotLineClass::awayFromKeeper ? flags | kShotLineAwayFromKeeper : flags;
}

// A header or volley sends the ball on with the pace that it bounces off with. Returns false when the ball
// moves away too fast to be struck.
static bool playSpinKick(const MatchPlayer& player, const KickPlan& kick, std::uint32_t flags)
{
    constexpr float widestSwing = 110 / 360.0f, swingSpeed = 4, restitution = 0.6f, grip = 0.6f;
    constexpr float passLength = 640, hardestPass = 2, lobLength = 1280, hardestLob = 2.5f;
    constexpr float passRise = 20 / 360.0f, lobRise = 25 / 360.0f, backwardRise = 30 / 360.0f;
    constexpr float lobBoost = 8, steepestLob = 10;
    const bool lofted = kick.kind == KickKind::lofted;
    const PlaneHeading way = PLANE_distanceheading(kick.target, match().ball.position);
    const bool backward = MATCHMATH_absWrapTurn(way.heading - PLAYER_getFacing(player)) > widestSwing;
    const auto [rise, level] = MATH_sincos(backward ? backwardRise : lofted ? lobRise : passRise);
    const Vector3 normal = MATCHMATH_fromHeading(way.heading, level, rise);
    const Vector3 swing =
        MATCHMATH_fromHeading(backward ? PLAYER_getFacing(player) : way.heading, level, rise);
    const float power = lofted ? std::clamp(way.distance / lobLength, 1.0f, hardestLob)
                               : std::clamp(way.distance / passLength, 1.0f, hardestPass);
    auto result = BALL_kickFromContact({normal, swing * swingSpeed, restitution, grip},
                                       {.power = power, .heading = way.heading});
    if (!result)
        return false;
    if (lofted)
        result->velocity.y = std::min(result->velocity.y + lobBoost, steepestLob);
    BALL_kickWithVelocity(result->velocity, player, flags, 0, 0);
    return true;
}

// A cross that nobody has hindered is headed with more pace.
static void noteFreeCross(const MatchPlayer& player)
{
    constexpr float unhindered = 288;
    const Vector3 position = PLAYER_getPosition(player);
    if (!CONTROL_isInCrossingZone(position, *player.team))
        return;
    if (const PlayerRef rival = AISPACE_ownerAtPlayer(player);
        rival && PLAYER_distanceTo(*rival, position) > unhindered)
        match().ball.lastUnaimedLoftKick = match().ball.kickCount;
}

static void strikePass(MatchPlayer& player, const KickPlan& kick)
{
    const bool toSomebody = kick.receiver && kick.receiver->team == player.team;
    const std::uint32_t flags = toSomebody ? kKickPass : std::uint32_t(kick.kind);
    if (kick.deflected && playSpinKick(player, kick, flags))
        return;
    if (kick.kind == KickKind::groundPass)
        return BALL_kickToTarget(kick.target, kick.frames, player, flags);
    BALL_kickWithCurl(kick.target, kick.frames, player, flags, {.spin = kick.curl, .corrects = true});
    noteFreeCross(player);
}

static void noteBallIsPlayed(MatchPlayer& waiting)
{
    ReceivePlan& plan = *AI_receivePlan(waiting);
    plan.kickCount = waiting.struckKickCount = match().ball.kickCount;
    plan.awaitsKick = false;
}

// Tells a receiver who is already on his way that this kick is the one he waits for. Returns false when the
// ball does not come where he expects it.
static bool confirmReception(MatchPlayer& receiver)
{
    constexpr float tolerance = 48;
    ReceivePlan* plan = AI_receivePlan(receiver);
    if (!plan)
        return false;
    const Vector3 point = BALL_predictPosition(plan->meetFrame - match().state.clock.frame, Extend::yes);
    if (VEC3_distance(point, plan->meetPoint) > tolerance)
        return false;
    noteBallIsPlayed(receiver);
    if (AI_contestPartnerPlan(receiver))
        noteBallIsPlayed(*plan->contestPartner);
    AI_announceReception(receiver, plan->meetFrame, point);
    return true;
}

static void sendReceiver(const MatchPlayer& kicker, const KickPlan& kick)
{
    const PlayerRef receiver =
        kick.receiver ? kick.receiver : ASSIST_findReceiverNearPoint(kicker, kick.target);
    if (!receiver)
        return;
    if (receiver->team == kicker.team)
        kicker.team->designatedReceiver = receiver;
    if (kick.receiver && AI_isLockedInJostle(*receiver))
    {
        match().ball.controlPlayer = receiver;
        return AI_startShieldTrap(*receiver, kick.frames);
    }
    if (kick.receiverUnplanned || !confirmReception(*receiver))
        AI_startReception(*receiver, kick.kind == KickKind::groundPass && !kick.deflected ? kick.frames : 0);
}

static int reportedPower(const KickPlan& kick)
{
    constexpr int groundPass = 40, lofted = 80;
    const int percent = std::clamp(int(kick.loft * 100), 0, 100);
    return percent > 0 || kick.kind == KickKind::shot ? percent
           : kick.kind == KickKind::lofted            ? lofted
                                                      : groundPass;
}

void AI_performTouch(MatchPlayer& player, ReceivePlan plan)
{
    BallState& ball = match().ball;
    const KickPlan& kick = plan.kick;
    const auto* move = static_cast<const Sequence*>(plan.touchSequence.get());
    // Throws are no kicks, and the taker of a free kick reports it himself.
    const bool reported = player.task != Task::throwIn && player.task != Task::keeperDistribute &&
                          player.task != Task::shortFreeKick;
    PlayEvent event = {.player = player,
                       .other = kick.receiver,
                       .subKind = int(AI_touchFlags(kick.kind, move)),
                       .value = reportedPower(kick),
                       .team = player.team->index,
                       .position = ball.position};
    if (move)
        AI_recordDribbleTouch(player, plan);
    BALL_setPossessor(player, Touch::plain);
    if (kick.kind == KickKind::shot)
        event.flags = strikeShot(player, plan, move);
    else
        strikePass(player, kick);
    event.speed = ball.horizontalSpeed;
    BALL_setDeflection(AI_touchClass(move));
    BALL_clearPossessor(player);

    // With the plan gone, leaving the task does not call the receiver off.
    if (ReceivePlan* own = AI_receivePlan(player))
        own->kick = {};
    AI_abortReception(player);
    player.struckKickCount = ball.kickCount;
    if (kick.kind != KickKind::shot)
        sendReceiver(player, kick);
    if (reported)
        EVENT_post(GameEvent::kickMade, event);
}
