#include "ai/player/receive/kick_starters.h"

#include "ai/player/keeper/keeper.h"
#include "ai/player/receive/dribbling.h"
#include "ai/player/receive/pass_planning.h"
#include "ai/player/receive/reception.h"
#include "ai/player/receive/touch.h"
#include "ai/player/tackle/shield.h"
#include "ai/team/decide/shot_target.h"
#include "ai/team/tactics/one_two.h"
#include "match/assist/interception.h"
#include "match/body/dribble_node.h"
#include "match/core/movement.h"
#include "match/core/search.h"
#include "system/random.h"
#include "system/settings.h"

using namespace Animation;

bool AI_isPlayingKickMove(const MatchPlayer& player)
{
    return ACTOR_of(player).getCurrentSequence().category == kCategoryFeint;
}

bool AI_isDribbleKicking(const MatchPlayer& player)
{
    const auto* dribble = ACTOR_of(player).currentNode().as<DribbleNode>();
    const NodeRef<> input = dribble ? dribble->getActiveInput() : nullptr;
    return input && input->getItem()->category == kCategoryFeint;
}

static bool isFeinting(const MatchPlayer& player)
{
    return AI_isPlayingKickMove(player) || AI_isDribbleKicking(player);
}

bool AI_mayPlanKick(const MatchPlayer& player)
{
    return !isFeinting(player) && (player.task == Task::receiveBall || player.task == Task::shield ||
                                   player.task == Task::jostleTest);
}

// Returns the player's plan if a kick of this kind may be written into it.
static ReceivePlan* planOpenFor(MatchPlayer& player, KickKind kind)
{
    ReceivePlan* plan = isFeinting(player) ? nullptr : AI_receivePlan(player);
    return plan && !plan->kick.started && (!plan->kick.planned || plan->kick.kind == kind) ? plan : nullptr;
}

static KickPlan kickTowards(const MatchPlayer& player, KickKind kind, Vector3 target, int frames)
{
    return {.planned = true,
            .planFrame = match().state.clock.frame,
            .kind = kind,
            .target = target,
            .frames = std::clamp(frames, 1, BallPath::kFrames - 1),
            .direction = PLAYER_angleToPoint(player, target)};
}

// Takes a shielding player back into the reception task. Returns whether he was shielding.
static bool leaveShieldToKick(MatchPlayer& player)
{
    if (player.task != Task::shield)
        return false;
    if (AI_isPlayingKickMove(player))
        AI_startReception(player);
    else
        AI_startDribble(player, PLAYER_getSpeed(player), ACTOR_of(player).getPhase(), false);
    return true;
}

void AI_startGroundPass(MatchPlayer& player, Vector3 target, int frames, PlayerRef receiver,
                        ReceiverMode mode, LeadForcing forcing)
{
    if ((player.task == Task::shield || player.task == Task::jostleTest) &&
        AI_startShieldPass(player, target, frames, receiver))
        return;
    ReceivePlan* plan = planOpenFor(player, KickKind::groundPass);
    if (!plan)
        return;
    plan->kick = kickTowards(player, KickKind::groundPass, target, frames);
    if (!receiver || receiver == player)
        return;
    plan->kick.receiver = receiver;
    plan->kick.mode = mode;
    plan->kick.forcing = forcing;
}

// Moves the target of a kick into space aside, if the ball would otherwise fly at a player who stands before
// it.
static Vector3 aimPastBystander(const MatchPlayer& kicker, Vector3 target)
{
    constexpr float clearance = 1 / 36.0f;
    const PlayerRef bystander = ASSIST_forceTeammateAdvantage(kicker, target, OpponentHandicap::yes);
    if (!bystander)
        return target;
    const Vector3 from = PLAYER_getPosition(kicker);
    const PlaneHeading kick = PLANE_distanceheading(target, from);
    const PlaneHeading toHim = PLANE_distanceheading(PLAYER_getPosition(*bystander), from);
    const float angle = MATCHMATH_wrapTurn(kick.heading - toHim.heading);
    if (toHim.distance >= kick.distance || std::fabs(angle) >= clearance)
        return target;
    return PLANE_offset({from.x, target.y, from.z}, kick.distance,
                        toHim.heading + std::copysign(clearance, angle));
}

void AI_startLoftedKick(MatchPlayer& player, Vector3 target, int frames, float curl, PlayerRef receiver,
                        CrossKind kind)
{
    leaveShieldToKick(player);
    ReceivePlan* plan = planOpenFor(player, KickKind::lofted);
    if (!plan)
        return;
    if (receiver == player)
        receiver = nullptr;
    KickPlan& kick = plan->kick;
    kick =
        kickTowards(player, KickKind::lofted, receiver ? target : aimPastBystander(player, target), frames);
    kick.curl = curl;
    kick.receiver = receiver;
    kick.mode = receiver ? ReceiverMode::toFeet : ReceiverMode::none;
    kick.crossKind = kind;
    kick.intoRun = true;
    ONETWO_onLoftedKick(player, receiver);
}

// Tells whether the player may shoot from that far away although he has only just got the ball. The computer
// decides anew in each frame, and so shoots a little later. A person's shot would be lost: he presses once.
// Only from very far away it has to follow a pass, because people tap on for a tackle after they have won the
// ball.
static bool mayShootAtOnce(const MatchPlayer& player, float distance)
{
    constexpr float near = 1200, far = 1920;
    const PlayerRef passer = match().ball.previousPossessor;
    const bool isPass = passer && passer->team == player.team, isPersons = bool(player.controller);
    return distance <= near || (isPass && isPersons) || ((isPass || isPersons) && distance < far);
}

void AI_startPoweredKick(MatchPlayer& player, float direction, float loft)
{
    constexpr int settledFrames = 40;
    constexpr float aimHeight = 32;
    const bool shielded = leaveShieldToKick(player);
    ReceivePlan* plan = planOpenFor(player, KickKind::shot);
    if (!plan)
        return;
    const Vector3 goal = {0, aimHeight, TEAM_attackedGoal(*player.team).z};
    const bool isSettled = shielded || match().state.clock.frame - plan->entryFrame >= settledFrames;
    if (!isSettled && !mayShootAtOnce(player, PLAYER_distanceTo(player, goal)))
        return;
    plan->kick = kickTowards(player, KickKind::shot, goal, 0);
    plan->kick.direction = direction;
    plan->kick.loft = loft;
    CPUAI_setShotTarget(player, plan->wantedSpeed, direction, plan->touchCount, loft);
    if (const PlayerRef keeper = TEAM_getGoalkeeper(player.team->opponent->index);
        keeper && match().state.playState == PlayState::open)
        GOALIE_warnOfShot(player, *keeper, direction);
}

void AI_requestDribbleTurn(MatchPlayer& player, float direction, bool useController, FeintId kind)
{
    constexpr int fakeShotFrames = 20, feintFrames = 100;
    ReceivePlan* plan = AI_receivePlan(player);
    auto* node = ACTOR_of(player).currentNode().as<DribbleNode>();
    if (!plan || !node || plan->turnMode || isFeinting(player))
        return;
    node->requestTurn(PLAYER_getFacing(player), direction, useController, kind);
    const bool fakeShot = kind == FeintId::fakeShotLeft || kind == FeintId::fakeShotRight;
    plan->kickMoveEndFrame = match().state.clock.frame + (fakeShot ? fakeShotFrames : feintFrames);
}

void AI_startFirstTouch(MatchPlayer& player, Vector3 target, int frames, PlayerRef receiver, KickKind kind)
{
    if (isFeinting(player))
        return;
    ReceivePlan plan = {.touchFrame = match().state.clock.frame,
                        .kick = kickTowards(player, kind, target, frames)};
    plan.wantedFacing = plan.kick.direction = MATCHMATH_heading(match().ball.position, target);
    plan.kick.receiver = receiver;
    plan.kick.mode = receiver ? ReceiverMode::toFeet : ReceiverMode::none;
    AI_planPassReception(player, plan);
    AI_performTouch(player, plan);
}

int AI_passFrames(float distance, Vector3 from)
{
    constexpr float slowestFull = 20, speedPerPercent = 0.05f, fromTheAir = 15, inTheAir = 16;
    constexpr float fullLength = 560, slowest = 10;
    float speed = slowestFull + float(RAND_percent()) * speedPerPercent;
    if (from.y > inTheAir)
        speed = fromTheAir;
    else if (distance < fullLength)
        speed = std::max(speed * distance / fullLength, slowest);
    return int(distance / speed * VAR_getfloat("PASS_SPEED"));
}

int AI_loftFrames(Vector3 from, Vector3 to)
{
    constexpr float apexShare = 0.2f;
    constexpr int step = 5, longest = 300;
    const float distance = MATCHMATH_planarDistance(from, to);
    // A short lob from or to a height is above its apex already; it is never faster than a pass.
    int frames = std::max(AI_passFrames(distance, match().ball.position), step);
    while (frames < longest &&
           BALL_apexHeightForFlight(from.y, to.y, float(frames + step)) < apexShare * distance)
        frames += step;
    return frames;
}
