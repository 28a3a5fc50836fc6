// The choice of moves with the ball, and the nodes' rules. lab actors --check covers dribbling and receiving.

#include "ai/player/receive/receive_plan.h"
#include "anim/match_animation.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/body/ball_control_moves.h"
#include "match/body/dribble_node.h"
#include "match/body/jostle_node.h"
#include "match/body/marking_node.h"
#include "match/two_teams.h"

using namespace Animation;

namespace
{

class BallAtFeet : public TwoTeams
{
protected:
    BallAtFeet() { begin(); }

    // Starts a dribble along +z from the centre spot, with the ball at rest that far ahead.
    NodeRef<DribbleNode> dribble(float ballAhead, float speed = 5.5f, float targetSpeed = 5.5f)
    {
        place(0, 5, 0, 0);
        BALL_reset({0, 0, ballAhead}, KeepHolder::no);
        const auto node =
            ANIM_allocNode<DribbleNode>(player(0, 5), DribbleCallbacks(), speed, targetSpeed, 0.0f);
        ACTOR_of(player(0, 5)).setNode(node, 0, 0);
        node->setTargetFacing(0);
        return node;
    }
};

} // namespace

TEST_F(BallAtFeet, finds_moves_by_direction_pace_and_foot)
{
    for (const float phase : {0.3f, 0.8f})
        for (int sector = 1; sector < 8; ++sector)
        {
            const auto* turn = ANIM_findTrap(false, DribbleClass::running, float(sector) / 8, phase);
            ASSERT_TRUE(turn) << sector << " at phase " << phase;
            EXPECT_LT(MATCHMATH_absWrapTurn(ANIM_getExitDirection(*turn) - float(sector) / 8), 1 / 16.0f);
        }
    EXPECT_FALSE(ANIM_findTrap(false, DribbleClass::sprinting, 0.25f, 0));
    constexpr std::uint32_t kPass = 0x2;
    EXPECT_EQ(ANIM_findBestSequence(kPass, 5, 0, false, 0)->name.substr(0, 8), "J_PASS_0");
    EXPECT_NE(ANIM_findSequenceByKey(kPass, 5, 0, 0.3f), ANIM_findSequenceByKey(kPass, 5, 0, 0.8f));
    const BankItem& waiting = *MOVEGROUP_find("TRAP_STAND");
    EXPECT_EQ(MOVEGROUP_selectByDirection(waiting, -0.27f, 6, 0x4)->name, "TRAP_STAND_90R");
    EXPECT_FALSE(MOVEGROUP_selectByDirection(waiting, 0, kCategoryFeint, 0));
}

TEST_F(BallAtFeet, a_feint_is_played_against_a_defender_who_stands_where_it_fits)
{
    const auto* move = ANIM_findSequence("FAKE_45_BASIC_CUT_1_L_2");
    AI_feintTable() = {{.id = FeintId::basicCut1Left,
                        .sequence = move,
                        .partner = ANIM_findSequence("FAKE_45_BASIC_CUT_1_L"),
                        .partnerExitFrame = 30,
                        .partnerOffset = {200, 0},
                        .partnerTurn = 0.5f,
                        .reactRange = 3}};
    MatchPlayer &dribbler = player(0, 5), &defender = player(1, 5);
    const auto node = dribble(move->findEvent(EventKind::ballContact)->contact.distance);
    place(1, 5, 20, 210);
    ACTOR_of(defender).stopSequence(true);
    ACTOR_of(defender).setFacing(0.5f);
    EXPECT_FALSE(ANIM_chooseBallControlMove(dribbler, 0.125f, true).feint); // he does not close him down
    defender.task = Task::organicDefence;
    EXPECT_FALSE(ANIM_chooseBallControlMove(dribbler, -0.125f, true).feint);
    EXPECT_EQ(ANIM_chooseBallControlMove(dribbler, 0.125f, false).opponent, defender);

    dribbler.task = Task::receiveBall;
    dribbler.taskScratch = {};
    AI_receivePlan(dribbler)->kickCount = match().ball.kickCount;
    node->requestTurn(0, 0.125f, false);
    node->setJostle(true, 1);
    node->update(1);
    EXPECT_TRUE(node->hasMoveRequest());
    node->setJostle(false, 0);
    node->update(1);
    EXPECT_EQ(node->getItem(), move);
    const FeintRecord& record = AITASK_data<ReceivePlan>(dribbler).feint;
    EXPECT_TRUE(record.active && record.defender == defender);
    EXPECT_EQ(record.frame, state.clock.frame + 30);
}

TEST_F(BallAtFeet, a_plain_push_leads_the_ball_by_fifteen_frames_and_the_reach)
{
    const auto node = dribble(60);
    node->update(1);
    EXPECT_TRUE(node->isTouchFound());
    const int foreseen = node->getFramesLeft();
    for (int frame = 0; frame < foreseen; ++frame)
        node->update(1);
    ASSERT_EQ(node->getTouchCount(), 1);
    EXPECT_NEAR(node->getPlan().pushTarget.z, node->getPosition().z + 82.5f + 72, 0.01f);
    EXPECT_EQ(match().ball.landingFrame, 21);
}

TEST_F(BallAtFeet, whoever_wants_to_stand_stops_a_ball_that_he_reaches_at_a_walk)
{
    const auto node = dribble(20, 2, 0);
    for (int frame = 0; frame < 60; ++frame)
        node->update(1);
    EXPECT_EQ(node->getTouchCount(), 1);
    EXPECT_EQ(match().ball.horizontalSpeed, 0);
    EXPECT_LT(node->getPosition().z, 40);
}

TEST_F(BallAtFeet, whoever_wants_to_stand_does_not_pull_a_ball_out_of_the_air)
{
    const auto node = dribble(10, 2, 0);
    BALL_reset({0, 50, 10}, KeepHolder::no);
    for (int frame = 0; frame < 10 && node->getTouchCount() == 0; ++frame)
        node->update(1);
    EXPECT_EQ(node->getTouchCount(), 1);
    EXPECT_EQ(match().ball.position.y, 50);
}

TEST_F(BallAtFeet, close_control_changes_at_most_every_three_seconds)
{
    const auto node = dribble(500);
    node->setBlend(1);
    state.clock.frame += 180;
    node->setBlend(0);
    EXPECT_EQ(node->getItem()->name, "DRIBBLE2_MOVEGROUP");
    ++state.clock.frame;
    node->setBlend(0);
    EXPECT_EQ(node->getItem()->name, "DRIBBLE_MOVEGROUP");
    EXPECT_EQ(node->copyDominantInput()->getKind(), NodeKind::moveGroup);
}

TEST_F(BallAtFeet, a_receiver_traps_no_earlier_than_he_may)
{
    BALL_reset({0, 0, 100}, KeepHolder::no);
    const auto node = ANIM_allocNode<MarkingNode>(player(0, 5), 2.0f, 0.0f, 30.0f);
    node->start({}, 0);
    int frames = 0;
    for (; node->getTimeLeft() > 0 && frames < 200; ++frames)
        node->update(1);
    EXPECT_GE(frames, 30);
    EXPECT_LT(frames, 200);
}

TEST_F(BallAtFeet, a_jostling_player_steps_on_the_spot)
{
    VORNActor& actor = ACTOR_of(player(0, 5));
    const Vector3 position = actor.getPosition();
    actor.setNode(ANIM_allocNode<JostleNode>(*ANIM_findMoveGroup("JOSTLE_TEST_MG"), 0.1f, 3.0f), 0, 0);
    const Vector3 foot = actor.getBoneWorldPosition(20).position;
    for (int frame = 0; frame < 10; ++frame)
        actor.advance(1);
    EXPECT_EQ(actor.getPosition(), position);
    EXPECT_GT(VEC3_distance(actor.getBoneWorldPosition(20).position, foot), 5);
}
