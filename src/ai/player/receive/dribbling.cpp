#include "ai/player/receive/dribbling.h"

#include "ai/player/defence/organic.h"
#include "ai/player/receive/control_move.h"
#include "ai/player/receive/intent.h"
#include "ai/player/receive/reception.h"
#include "ai/player/receive/run_to_ball.h"
#include "ai/player/receive/touch.h"
#include "ai/player/tasks/tasks.h"
#include "ai/team/tactics/orders.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/body/dribble_node.h"
#include "match/core/attributes.h"
#include "match/core/movement.h"

using namespace Animation;

static void onDribbleTouch(DribbleNode&, MatchPlayer& player)
{
    ReceivePlan* plan = AI_receivePlan(player);
    if (!plan || AITASK_step<ReceiveStep>(player) != ReceiveStep::dribble)
        return;
    AI_recordDribbleTouch(player, *plan);
    AI_organicDefenceClearGuard();
    plan->kickCount = player.struckKickCount = match().ball.kickCount;
    plan->touchCount++;
    if (ReceivePlan* partner = plan->contestPartner ? AI_receivePlan(*plan->contestPartner) : nullptr)
        partner->kickCount = plan->kickCount;
    else
        plan->contestPartner = nullptr;
    BALL_setPossessor(player, Touch::plain);
}

static void onDribblePlan(DribbleNode& node, MatchPlayer& player, const DribblePlan& touch,
                          NodeRef<ClipNode>& input)
{
    constexpr float leastTurn = 1 / 12.0f;
    ReceivePlan* plan = AI_receivePlan(player);
    if (!plan)
        return;
    const int now = match().state.clock.frame;
    if (MATCHMATH_absWrapTurn(plan->wantedFacing - PLAYER_getFacing(player)) > leastTurn)
        match().ball.lastTurnFrame = now;
    if (plan->touchCount == 0 && !FIELD_isOnPitch(touch.pushTarget))
        AI_safetyKick(player, true);
    AI_organicDefenceSetGuard(touch.pushTarget, node.getFramesLeft() + touch.nextTouchFrame);
    if (input && input->getSequence().category == kCategoryFeint)
        plan->kickMoveEndFrame = now + int(input->getTimeLeft());
}

static constexpr DribbleCallbacks kReceiverCallbacks = {onDribbleTouch, onDribblePlan};

static void AI_setupDribbleNode(DribbleNode& node, const MatchPlayer& player)
{
    constexpr int bestGrade = 3;
    const bool keeperAtHome =
        player.isKeeper() && FIELD_isInPenaltyArea(PLAYER_getPosition(player), player.team->defendedEnd);
    node.setTurnLevel(keeperAtHome ? bestGrade : PLAYER_getAttributeGrade(player, Attribute::ballControl));
    node.setTouchLevel(keeperAtHome ? bestGrade : PLAYER_getAttributeGrade(player, Attribute::dribbling));
}

static void playDribbleNode(MatchPlayer& player, const NodeRef<DribbleNode>& node, float facing)
{
    const ReceivePlan& plan = *AI_receivePlan(player);
    AITASK_goToStep(player, ReceiveStep::dribble);
    if (!node)
        return;
    AI_setupDribbleNode(*node, player);
    node->setTargetSpeed(plan.wantedSpeed);
    node->setTargetFacing(plan.wantedFacing);
    AI_playBallNode(player, node, facing);
}

void AI_runOnWithBall(MatchPlayer& player, float speed, float phase)
{
    constexpr float slowest = 1;
    ReceivePlan& plan = *AI_receivePlan(player);
    plan.wantedSpeed = std::max(speed, slowest);
    plan.wantedFacing = PLAYER_getFacing(player);
    // The node may choose its first touch before the task has run again.
    if (player.controller)
        AI_followController(player, plan);
    playDribbleNode(player,
                    ANIM_allocNode<DribbleNode>(player, kReceiverCallbacks, speed, plan.wantedSpeed, phase),
                    PLAYER_getFacing(player));
}

void AI_startDribble(MatchPlayer& player, float speed, float phase, bool runNow)
{
    if (!AI_enterReceiveTask(player))
        return;
    AI_runOnWithBall(player, speed, phase);
    if (runNow)
        AITASK_receiveBall(player);
}

bool AI_startTrap(MatchPlayer& player, const ControlMove& trap, float facing)
{
    constexpr float farthest = 160;
    // The dribble node kicks before the ball has made the step of that frame.
    const Vector3 ball = BALL_predictPosition(trap.frames - 1, Extend::yes);
    const Vector3 start = trap.startFor(ball, facing);
    if (!trap || PLAYER_distanceTo(player, start) > farthest)
        return false;
    AI_claimBall(player);
    playDribbleNode(player,
                    ANIM_allocNode<DribbleNode>(player, kReceiverCallbacks, *trap.sequence, trap.makeNode()),
                    facing);
    AI_slideTo(player, start, trap.frames);
    ReceivePlan& plan = *AI_receivePlan(player);
    plan.touchFrame = match().state.clock.frame + trap.frames;
    AI_announceReception(player, plan.touchFrame, ball);
    return true;
}

static void AI_dribbleAfterMove(Actor& actor, NodeChange&, int number)
{
    MatchPlayer& player = *PlayerRef::fromNumber(number);
    if (player.task != Task::receiveBall)
        return;
    // A move that ends on the ground is followed by one that gets up.
    const ItemLink& link = ACTOR_of(player).getCurrentSequence().successorLink;
    if (link.kind == ItemLink::Kind::sequence)
        actor.setNode(actor.currentNode().makeSuccessor(), actor.getFacing(),
                      actor.currentNode().getBlendOutTime(), {AI_dribbleAfterMove, number});
    else
        AI_runOnWithBall(player, link.speed, link.phase);
}

void AI_gainBallAfterMove(MatchPlayer& player, int frames)
{
    ReceivePlan* plan = AI_enterReceiveTask(player);
    if (!plan)
        return;
    plan->touchFrame = match().state.clock.frame + frames;
    ACTOR_of(player).setFollowUp({AI_dribbleAfterMove, PlayerRef(player).number()});
    AITASK_receiveBall(player);
}

static bool needsCloseControl(const MatchPlayer& player)
{
    constexpr float pressedWithin = 320;
    const Vector3 position = PLAYER_getPosition(player);
    const auto presses = [&](PlayerRef opponent)
    { return TACTICS_isOnBall(*opponent) && PLAYER_distanceTo(*opponent, position) < pressedWithin; };
    return FIELD_getThird(player.team->defendedEnd, position.z) == Third::attacking ||
           std::ranges::any_of(player.team->opponent->onPitch(), presses);
}

// Tells whether a person's dribbler would push the ball over a line with one of his next two touches if he
// sprinted on, and not into the goal.
static bool runsOutOfPitch(const MatchPlayer& player, float course)
{
    constexpr float twoTouches = 480, roomBesidePost = 48;
    const Vector3 ahead = PLANE_offset(match().ball.position, twoTouches, course);
    const bool atGoal = std::fabs(ahead.x) < PitchModel::kGoalMouthHalfWidth + roomBesidePost;
    return player.controller && !FIELD_isOnPitch(ahead) && !atGoal;
}

// Returns how fast a dribbler who wants to run at `speed` comes to the kick that is planned for him. `turn`
// is the angle from his facing to the kick.
static float speedToKick(const MatchPlayer& player, const DribbleNode& node, float speed, float turn)
{
    constexpr float widestInSprint = 0.0625f, atHisFeet = 20;
    if (turn > widestInSprint)
        speed = std::min(speed, kDribbleJogSpeed);
    if (!player.controller || PLAYER_distanceTo(player, match().ball.position) <= atHisFeet)
        return speed;
    // A person's player goes after the ball whatever the stick does, or he would never kick it.
    return std::max({speed, kDribbleJogSpeed, node.getCatchUpSpeed()});
}

void AI_steerDribble(MatchPlayer& player)
{
    constexpr float widestKick = 0.375f, widestBeforeLine = 0.2f;
    VORNActor& actor = ACTOR_of(player);
    DribbleNode& node = *actor.currentNode().as<DribbleNode>();
    const ReceivePlan& plan = *AI_receivePlan(player);
    const bool lineAhead = runsOutOfPitch(player, actor.getNodeFacing());
    float facing = plan.wantedFacing, speed = plan.wantedSpeed;
    // Before a line he keeps the ball close, so that he can still turn or kick.
    if (lineAhead)
        speed = std::min(speed, kDribbleJogSpeed);
    if (plan.kick.planned && node.getActiveInput()->getKind() == NodeKind::moveGroup)
    {
        // He keeps his course for a kick that a move can play from there. For one to the side he checks, and
        // for one behind him he also turns. Before a line there is no room to keep his course.
        const float turn = MATCHMATH_absWrapTurn(plan.kick.direction - actor.getFacing());
        facing =
            turn < (lineAhead ? widestBeforeLine : widestKick) ? actor.getNodeFacing() : plan.kick.direction;
        speed = speedToKick(player, node, speed, turn);
    }
    node.setTargetFacing(facing);
    node.setTargetSpeed(speed);
    node.setBlend(needsCloseControl(player) ? 1 : 0);
    AI_setupDribbleNode(node, player);
    if (node.isTouchFound())
        AI_announceReception(player, match().state.clock.frame + std::max(node.getFramesLeft(), 0),
                             node.getTouchPoint());
}

bool AI_canControlBall(const MatchPlayer& player)
{
    const auto* node = ACTOR_of(player).currentNode().as<DribbleNode>();
    return node && node->getTouchCount() > 0;
}

bool AI_setTurnMode(MatchPlayer& player, bool on, int side, float value)
{
    auto* node = ACTOR_of(player).currentNode().as<DribbleNode>();
    ReceivePlan* plan = AI_receivePlan(player);
    if (!node || !plan)
        return false;
    node->setJostle(on, side);
    plan->turnMode = on;
    plan->turnSide = side;
    plan->turnValue = value;
    return true;
}

bool AI_turnIsNegative(const MatchPlayer& player, float direction)
{
    constexpr float nearlyAbout = 0.375f;
    const float heading = ACTOR_of(player).getNodeFacing();
    if (MATCHMATH_absWrapTurn(direction - heading) > nearlyAbout)
        direction = PLAYER_angleToBall(player);
    return MATCHMATH_wrapTurn(direction - heading) <= 0;
}
