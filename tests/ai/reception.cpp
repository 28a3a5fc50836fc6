// What `lab rally` does not check: who is sent after a loose ball, which requests the kick starters refuse,
// the pending reception between two teams, and what becomes of a pass that is never played.
#include "ai/player/receive/reception.h"

#include "ai/player/receive/ball_reach.h"
#include "ai/player/receive/dribbling.h"
#include "ai/player/receive/kick_starters.h"
#include "ai/player/receive/pass_planning.h"
#include "ai/player/tasks/forward_run.h"
#include "ai/player/tasks/tasks.h"
#include "lab/decide/situations.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/core/movement.h"

#include <gtest/gtest.h>

using namespace Lab;

namespace
{

// The attackers play towards +z. All but the players that a test places stand in a row at one goal line.
class Reception : public testing::Test
{
protected:
    Reception()
    {
        stage.arrange(*findSituation("breakaway"));
        for (MatchPlayer& player : match().players)
            stage.stand(player, {float(PlayerRef(player).number() - 11) * 100, 0, -3000}, 0);
        BALL_reset({}, KeepHolder::no);
        match().ball.possessor = match().ball.previousPossessor = match().ball.controlPlayer = nullptr;
    }
    ReceivePlan& dribble(MatchPlayer& player, Vector3 place)
    {
        stage.stand(player, place, 0);
        BALL_reset(stage.turned(place + Vector3{0, 0, 20}), KeepHolder::no);
        AI_startDribble(player, 0, 0, false);
        return *AI_receivePlan(player);
    }
    static int now() { return match().state.clock.frame; }

    SituationStage stage{0, {}};
    MatchPlayer &striker = stage.attacker(kRightStriker), &winger = stage.attacker(kLeftWinger);
    MatchPlayer& stopper = stage.defender(kLeftStopper);
};

TEST_F(Reception, ALooseBallIsFetchedByWhoeverGetsThereFirst)
{
    const struct
    {
        const char* what;
        Vector3 striker, stopper, ballRollsTo;
        float stopperFacing;
        PlayerRef first;
        int listed;
    } cases[] = {{"nearer to a ball at rest", {0, 0, -200}, {0, 0, 900}, {}, 0.5f, striker, 1},
                 {"in the path of a pass", {0, 0, -200}, {0, 0, 900}, {0, 0, 1200}, 0.5f, stopper, 1},
                 {"as near, but turned away", {0, 0, -300}, {0, 0, 300}, {}, 0, striker, 2},
                 {"at rest far from everybody", {0, 0, -2400}, {0, 0, 2500}, {}, 0.5f, striker, 0}};
    for (const auto& each : cases)
    {
        SCOPED_TRACE(each.what);
        stage.stand(striker, each.striker, 0);
        stage.stand(stopper, each.stopper, each.stopperFacing);
        BALL_reset({}, KeepHolder::no);
        if (each.ballRollsTo != Vector3{})
            BALL_kickToTarget(stage.turned(each.ballRollsTo), 70, nullptr, 0);
        const BallReachList list = AI_evaluateBallReach();
        EXPECT_EQ(list.count, each.listed);

        match().ball.controlPlayer = nullptr;
        match().state.clock.frame += 10;
        BESIM_updateFreeBall();
        EXPECT_EQ(match().ball.controlPlayer, each.first);
        EXPECT_TRUE(!each.first || each.first->task == Task::receiveBall);
    }
}

TEST_F(Reception, APlannedKickIsReplacedOnlyByItsOwnKindAndAFarShotNeedsTime)
{
    const KickPlan& kick = dribble(striker, {}).kick;
    EXPECT_FALSE(kick.receiver || AI_receivePlan(striker)->contestPartner);
    AI_startPoweredKick(striker, 0, 1);
    EXPECT_FALSE(kick.planned);

    AI_startLoftedKick(striker, {900, 0, 0}, 80, 0, striker);
    AI_startGroundPass(striker, {0, 0, 500}, 40);
    EXPECT_EQ(kick.kind, KickKind::lofted);
    EXPECT_FALSE(kick.receiver);
    AI_startLoftedKick(striker, {-900, 0, 0}, 70);
    EXPECT_EQ(kick.frames, 70);

    dribble(striker, {});
    match().state.clock.frame += 40;
    AI_startPoweredKick(striker, 0, 1);
    EXPECT_EQ(kick.kind, KickKind::shot);

    // Another task's variables are left alone.
    AI_startLoftedKick(winger, {900, 0, 0}, 80);
    EXPECT_FALSE(AITASK_data<ReceivePlan>(winger).kick.planned);
}

TEST_F(Reception, TheEarlierOfTwoReceptionsIsPendingUntilItEnds)
{
    AI_enterReceiveTask(striker);
    AI_enterReceiveTask(stopper);
    EXPECT_EQ(AI_announceReception(stopper, now() + 20, {}), stopper);
    EXPECT_EQ(AI_announceReception(striker, now() + 30, {}), stopper);
    AI_abortReception(stopper);
    EXPECT_EQ(AI_pendingReception()->receiver, striker);
    EXPECT_EQ(match().ball.controlPlayer, striker);
    match().state.clock.frame += 31;
    EXPECT_FALSE(AI_pendingReception());
}

TEST_F(Reception, TheReceiverIsCalledOffWhenThePassIsNeverPlayed)
{
    for (const bool tackled : {false, true})
    {
        dribble(striker, {});
        stage.stand(winger, {0, 0, 900}, 0.5f);
        AI_startGroundPass(striker, PLAYER_getPosition(winger), 50, winger, ReceiverMode::toFeet);
        striker.team->humanControllers = 1; // the computer leaves the plan alone
        AITASK_receiveBall(striker);
        ASSERT_TRUE(AI_plannedTouch(striker));
        ASSERT_EQ(winger.task, Task::receiveBall);
        if (tackled)
            BALL_kickToTarget({500, 0, 0}, 50, stopper, 0);
        else
            AITASK_reset(striker);
        AITASK_receiveBall(winger);
        EXPECT_EQ(winger.task, Task::openPlay);
    }
}

TEST_F(Reception, ThePasserIsNotSentToChallengeForHisOwnLob)
{
    stage.stand(striker, {}, 0);
    stage.stand(stopper, {0, 0, 500}, 0.5f);
    ReceivePlan& plan = *AI_enterReceiveTask(striker);
    plan.touchFrame = now() + 60; // by then, he could be under the ball himself
    AI_startLoftedKick(striker, PLAYER_getPosition(stopper), 120, 0, stopper);
    AI_planPassReception(striker, plan);
    EXPECT_EQ(plan.kick.receiver, stopper);
    EXPECT_TRUE(AI_receivePlan(stopper)->awaitsKick);
}

TEST_F(Reception, OnlyAFreeComputerPlayerIsSentOnAForwardRun)
{
    dribble(striker, {});
    BALL_setPossessor(striker, Touch::plain);
    stage.stand(winger, {}, 0);
    const Vector3 far = {0, 0, 800};
    for (MatchPlayer* refused : {&striker, &stage.attacker(kKeeper)})
    {
        AI_cpuRunOffside(*refused, far);
        EXPECT_NE(refused->task, Task::runToPoint);
    }
    AI_cpuRunOffside(winger, {0, 0, 47});
    EXPECT_NE(winger.task, Task::runToPoint);
    for (MatchPlayer* runner : {&winger, &stopper})
    {
        AI_cpuRunOffside(*runner, far);
        EXPECT_EQ(runner->task, Task::runToPoint);
        EXPECT_EQ(runner->timedCallback == TimedCallback::armUpForRun, runner->team == striker.team);
    }
}

} // namespace
