#include "ai/player/receive/reception.h"

#include "ai/player/move_groups.h"
#include "ai/player/receive/control_move.h"
#include "ai/player/situation.h"
#include "ai/player/tasks/tasks.h"
#include "anim/actor/locomotion_tables.h"
#include "match/ball/possession.h"
#include "match/core/movement.h"

using namespace Animation;

std::optional<ExpectedReception> AI_pendingReception()
{
    const ExpectedReception& expected = match().state.expected;
    if (!expected.receiver || expected.arrivalFrame < match().state.clock.frame)
        return {};
    return expected;
}

PlayerRef AI_teamReceiver(int team)
{
    return TEAM_findPlayerInTask(match().teams[team], Task::receiveBall);
}

// Returns the earlier of the two teams' announced receptions, of those whose moment has not passed.
static std::optional<ExpectedReception> AI_findEarliestReception()
{
    const int now = match().state.clock.frame;
    std::optional<ExpectedReception> earliest;
    for (const int team : {0, 1})
        if (const PlayerRef receiver = AI_teamReceiver(team))
            if (const ReceivePlan& plan = *AI_receivePlan(*receiver);
                plan.arrivalFrame >= std::max(now, 1) &&
                (!earliest || plan.arrivalFrame < earliest->arrivalFrame))
                earliest = ExpectedReception{receiver, plan.arrivalFrame, plan.arrivalPoint, now};
    return earliest;
}

static PlayerRef makePending(const ExpectedReception& reception)
{
    match().state.expected = reception;
    return match().ball.controlPlayer = reception.receiver;
}

PlayerRef AI_announceReception(MatchPlayer& player, int arrivalFrame, Vector3 point)
{
    if (ReceivePlan* plan = AI_receivePlan(player))
    {
        plan->arrivalFrame = arrivalFrame;
        plan->arrivalPoint = point;
    }
    const auto earliest = AI_findEarliestReception();
    return makePending(earliest && earliest->arrivalFrame < arrivalFrame
                           ? *earliest
                           : ExpectedReception{player, arrivalFrame, point, match().state.clock.frame});
}

void AI_cancelPendingReception(const MatchPlayer& player)
{
    if (match().state.expected.receiver == player)
        match().state.expected = {};
}

ReceivePlan* AI_enterReceiveTask(MatchPlayer& player)
{
    AITASK_set(player, Task::receiveBall, {.force = true});
    if (player.task != Task::receiveBall)
        return nullptr;
    BallState& ball = match().ball;
    player.taskScratch = {};
    ReceivePlan& plan = AITASK_data<ReceivePlan>(player);
    plan.kickCount = player.struckKickCount = ball.kickCount;
    plan.entryFrame = match().state.clock.frame;
    plan.wantedFacing = PLAYER_angleToPoint(player, TEAM_attackedGoal(*player.team));
    plan.wantedSpeed = kDribbleJogSpeed;
    match().state.receptionStarting = true;
    if (!ball.controlPlayer)
        ball.controlPlayer = player;
    return &plan;
}

void AI_endReceiveTask(MatchPlayer& player, int waitFrames)
{
    constexpr int framesUntilStruck = 2;
    BallState& ball = match().ball;
    const bool hadControl = ball.controlPlayer == player;
    ACTOR_of(player).setFollowUp({});
    AI_cancelPendingReception(player);
    player.struckKickCount = 0;
    player.noStrikeFrame = std::max(player.noStrikeFrame, match().state.clock.frame + framesUntilStruck);
    AITASK_start(player, waitFrames > 0 ? Task::injuredDown : Task::openPlay, {.arguments = {waitFrames}});
    BALL_clearPossessor(player);
    if (!hadControl)
        return;
    ball.controlPlayer = ball.possessor;
    if (const auto next = AI_findEarliestReception())
        makePending(*next);
}

// Tells whether the node is one of the loops in which a player waits for the ball.
static bool isWaitingLoop(const AnimNode& node)
{
    const auto* clip = node.as<SequenceInstance>();
    return clip && (clip->getSequence().name == "TRAP_STAND" ||
                    AI_isInChain(clip->getSequence(), "SHIELD_TRAP_STAND") ||
                    AI_isInChain(clip->getSequence(), "2PLAYER_HEADER_JOSTLE"));
}

bool AI_mustFinishMove(const MatchPlayer& player)
{
    const VORNActor& actor = ACTOR_of(player);
    const AnimNode& node = actor.currentNode();
    return node.getKind() == NodeKind::speedBlend ||
           (AI_isMoveLocked(player) && !isWaitingLoop(node) &&
            actor.getCurrentSequence().category != kCategoryTransition);
}

void AI_abortReception(MatchPlayer& player)
{
    if (player.task == Task::receiveBall)
        AI_endReceiveTask(player, AI_mustFinishMove(player) ? int(AI_moveRemaining(player)) : 0);
}

void AI_claimBall(MatchPlayer& player)
{
    const ReceivePlan* plan = AI_receivePlan(player);
    if (!plan)
        return;
    for (const MatchTeam& team : match().teams)
        for (const PlayerRef other : team.onPitch())
            if (other != player && other != plan->contestPartner)
                AI_abortReception(*other);
    match().ball.controlPlayer = player;
}

void AI_clearPartnerLinks(const MatchPlayer& receiver)
{
    for (MatchPlayer& other : match().players)
        if (ReceivePlan* plan = AI_receivePlan(other); plan && plan->kick.receiver == receiver)
        {
            plan->kick.receiver = nullptr;
            plan->kick.mode = ReceiverMode::none;
            plan->kick.receiverUnplanned = plan->kick.started;
        }
}

void AI_releasePartner(MatchPlayer& passer)
{
    const ReceivePlan* plan = AI_receivePlan(passer);
    if (!plan || !plan->kick.started || plan->kick.receiverUnplanned || !plan->kick.receiver)
        return;
    if (ReceivePlan* waiting = AI_receivePlan(*plan->kick.receiver))
        waiting->kickCount = -1;
}

static void leaveBallNode(const MatchPlayer& player)
{
    constexpr float blend = 4;
    VORNActor& actor = ACTOR_of(player);
    const AnimNode& node = actor.currentNode();
    if (node.getKind() == NodeKind::dribble)
        actor.setNodeAtOnce(node.copyDominantInput());
    else if (const auto* run = node.as<TargetedMoveNode>())
        actor.setNodeAtOnce(run->makeMoveGroupNode());
    else if (node.getKind() == NodeKind::marking)
        MOVEGROUP_start(player, kRunGroup, blend);
    else if (isWaitingLoop(node))
        MOVEGROUP_start(player, kWalkGroup, blend);
}

void MOVEGROUP_startDefault(MatchPlayer& player)
{
    constexpr float ahead = 320;
    VORNActor& actor = ACTOR_of(player);
    actor.setFollowUp({});
    leaveBallNode(player);
    if (match().state.playState != PlayState::freeKick)
    {
        const float toBall = PLAYER_angleToBall(player);
        actor.setMoveTarget(PLANE_offset(actor.getPosition(), ahead, toBall), true);
        actor.setTargetFacing(toBall);
        actor.setSpeed(actor.getSpeed());
    }
    AI_cancelPendingReception(player);
}
