/*
 * Drives an animated actor through its nodes and compares where he ends up with what the clips
 * themselves say. Most tests give him a sequence or a course, advance whole frames, and then look
 * at the current node, the position, the facing or the pose. They cover the handing over from node
 * to node, cross-fades, the shared node pool, steered turns, linked partners, recorded frames and
 * planned moves. Facings are fractions of a turn, so 0.25 is a quarter, and heading 0 points along
 * z.
 */
#include "anim/actor/linked_sequences.h"
#include "anim/actor/locomotion_tables.h"
#include "anim/match_animation.h"
#include "anim/node/node_record.h"
#include "anim/node/targeted_move_node.h"

#include <gtest/gtest.h>

using namespace Animation;

namespace
{

class Actors : public testing::Test
{
protected:
    // Has to stay the first member: the look-ups below need the loaded animations, and since
    // members are destroyed in reverse order, the actor and his world are gone before the data is
    // shut down.
    struct Loaded
    {
        Loaded() { EXPECT_TRUE(ANIM_initMatchAnimation()); }
        ~Loaded() { ANIM_shutdownMatchAnimation(); }
    } loaded;
    ActorWorld world;
    VORNActor actor{world};
    // Turns him by 0.25, or by -0.25 when mirrored.
    const Sequence& turn = *ANIM_findSequence("JOG_TURN_90L_A");
    const MoveGroup& run = *ANIM_findMoveGroup("PHASE_MOVEGROUP");

    void advance(int frames)
    {
        while (frames-- > 0)
            actor.advance(1);
    }
    // Advances until another node is current. Holding a reference keeps the old node out of the
    // pool; otherwise a new one could get the same address and the change would go unnoticed. The
    // limit of 1000 ends the loop for a node that does not finish.
    void finishNode()
    {
        const NodeRef<> node(&actor.currentNode());
        for (int frame = 0; frame < 1000 && &actor.currentNode() == node.get(); frame++)
            actor.advance(1);
    }
};

} // namespace

TEST_F(Actors, theNextNodeStartsWithinTheFrameInWhichTheLastEnds)
{
    for (const bool mirror : {false, true})
    {
        actor.setPosition({});
        // At this rate the turn lasts 10.25 frames: it still plays after 10, and the eleventh
        // frame spends 0.25 on the rest of it and 0.75 on the next node. Hence the actor must be
        // 0.75 of a frame's way past the end of the clip.
        actor.playSequence(turn, 0, 0, {.rate = turn.length() / 10.25f, .mirror = mirror});
        advance(10);
        EXPECT_TRUE(actor.isPlayingSequence());
        actor.setSpeed(turn.successorLink.speed);
        // A far target straight along the new heading keeps the remaining way on a line, so that
        // its length can be compared.
        actor.setMoveTarget({mirror ? -1e5f : 1e5f, 0, 0}, false);
        advance(1);
        ASSERT_TRUE(actor.isInLocomotion());
        const Vector3 end = turn.getRootPosition(turn.length(), mirror);
        EXPECT_NEAR(MATCHMATH_planarDistance(actor.getPosition(), end), 0.75f * turn.successorLink.speed,
                    0.05f);
        EXPECT_NEAR(actor.getNodeFacing(), mirror ? -0.25f : 0.25f, 0.01f);
    }
}

TEST_F(Actors, aFollowUpMayGiveANodeOrSetOneOrLeaveItToTheSuccessor)
{
    // Way 0 hands the node back, way 1 sets it on the actor, and way 2 does neither, so the node
    // is dropped and the sequence's own successor, the move group, follows. In no case is the new
    // node current while the follow-up still runs.
    const auto followUp = [](Actor& self, NodeChange& next, int way)
    {
        const auto node = ANIM_allocNode<SequenceInstance>(*ANIM_findSequence("M_STAND"));
        if (way == 0)
            next.node = node;
        if (way == 1)
            self.setNode(node, 0, 0);
        EXPECT_NE(&self.currentNode(), node.get());
    };
    for (const auto& [way, name] : {std::pair{0, "M_STAND"}, {1, "M_STAND"}, {2, "PHASE_MOVEGROUP"}})
    {
        actor.playSequence(turn, 0, 0, {}, {followUp, way});
        finishNode();
        EXPECT_EQ(actor.currentNode().getItem()->name, name);
    }
}

TEST_F(Actors, aCrossFadeThatIsCutShortGoesOnInTheNextOne)
{
    const AnimNode* const first = &actor.currentNode();
    actor.playSequence(turn, 0, 10);
    advance(4);
    actor.playSequence(turn, 0, 10);
    // The second change came four frames into a fade of ten. What was on screen then, the old node
    // with 0.4 of the turn, becomes a blend that the new turn fades in over.
    const auto* const fade = actor.root().secondary()->as<BlendNode>();
    ASSERT_TRUE(fade);
    EXPECT_EQ(fade->secondary().get(), first);
    EXPECT_FLOAT_EQ(fade->weight(), 0.4f);

    // It takes up one fade only. After that, a node below half weight is dropped by the next one.
    advance(4);
    actor.playSequence(turn, 0, 10);
    EXPECT_EQ(actor.root().secondary().get(), fade);
    // These are the blend, the two nodes it mixes, and the newest turn. Once the last fade is
    // over, only that turn is left.
    EXPECT_EQ(world.nodes.inUse(), 4);
    advance(10);
    EXPECT_EQ(world.nodes.inUse(), 1);
}

TEST_F(Actors, aNodeMayBeReplacedFromInsideItsOwnUpdate)
{
    // A node that has the actor play something else, without a fade, in the middle of its own
    // update. It must outlive the call, as it goes on using its members afterwards, so two nodes
    // are in use until it returns.
    struct Replaced final : MoveGroupNode
    {
        Replaced(const MoveGroup& group, VORNActor& by) : MoveGroupNode(group, {.speed = 5}), owner(by) {}
        void update(float frames) override
        {
            MoveGroupNode::update(frames);
            owner.playSequence(*ANIM_findSequence("M_STAND"), 0, 0);
            EXPECT_EQ(SequenceInstancePool::current().inUse(), 2) << "this node still lives";
        }
        VORNActor& owner;
    };
    actor.setNode(ANIM_allocNode<Replaced>(run, actor), 0, 0);
    actor.setSpeed(5);
    advance(1);
    EXPECT_TRUE(actor.isPlayingSequence());
    // The step made before the replacement still counts: one frame at speed 5.
    EXPECT_NEAR(actor.getPosition().z, 5, 0.01f);
    EXPECT_EQ(world.nodes.inUse(), 1);
}

TEST_F(Actors, keepTheirNodeWhileThePoolIsEmpty)
{
    actor.playSequence(turn, 0, 0);
    std::vector<NodeRef<>> others;
    // Takes nodes until the pool gives out none. With the one the actor holds, the 199 make 200.
    while (const auto node = ANIM_allocNode<MoveGroupNode>(run))
        others.push_back(node);
    EXPECT_EQ(others.size(), 199u);
    // Stopping needs a new node, and there is none. The turn therefore stays current, resting at
    // its end for as long as the pool is empty, and the change is made in the first frame after
    // nodes are returned.
    actor.stopSequence(true);
    advance(200);
    EXPECT_EQ(&actor.getCurrentSequence(), &turn);
    EXPECT_LT(VEC3_distance(actor.getPosition(), turn.getRootPosition(turn.length(), false)), 0.1f);
    others.clear();
    advance(1);
    EXPECT_TRUE(actor.isInLocomotion());
}

TEST_F(Actors, aTransitionEndsOnCourse)
{
    for (const float wanted : {0.2f, 0.31f, -0.34f, 0.46f})
    {
        actor.setSpeed(5.5f);
        actor.setMoveTarget({0, 0, 1e6f}, false);
        actor.setTargetFacing(0.0f);
        // Long enough for the turn of the previous round to be over, so each one starts from a
        // steady run along heading 0.
        advance(200);
        // None of these headings is a quarter or a half turn, and still the node that follows must
        // face the wanted way. The target is far off, so his own movement hardly alters the
        // heading towards it.
        actor.setMoveTarget(MATCHMATH_fromHeading(wanted, 1e6f), false);
        actor.setTargetFacing(wanted);
        advance(1);
        ASSERT_EQ(actor.getCurrentSequence().category, kCategoryTransition) << wanted;
        finishNode();
        EXPECT_NEAR(actor.getNodeFacing(), wanted, 0.03f); // the dampers have had one step already
    }
}

TEST_F(Actors, aSteeredTurnLeadsToANewTargetAndItsStandingFootStays)
{
    constexpr float kStanding = 4, kMostShift = 1.5f; // height of a sole's middle, and its way in a frame
    // Takes the middle between an ankle and the bone after it as the place of the sole, in world
    // space, so that a sliding foot shows as movement.
    const auto soles = [&]
    {
        const WorldBones& bones = actor.getPoseMatrices();
        const auto jointOf = [&](int bone) { return MAT4_transformpoint({}, bones[std::size_t(bone)]); };
        const auto soleOf = [&](int ankle) { return (jointOf(ankle) + jointOf(ankle + 1)) / 2; };
        return std::array{soleOf(kLeftAnkleBone), soleOf(kRightAnkleBone)};
    };
    // Left alone, the turn would end at 0.25. The headings ask for as much as half a turn of
    // difference from that, and the change comes at two different moments of the clip.
    for (const float heading : {-0.25f, 0.0f, 0.4f, 0.5f})
        for (const int changedAt : {9, 12})
        {
            actor.setPosition({});
            actor.playSequence(turn, 0, 0);
            advance(changedAt);
            actor.setMoveTarget(MATCHMATH_fromHeading(heading, 1e5f), false);
            float largestShift = 0;
            while (actor.isPlayingSequence())
            {
                const auto before = soles();
                // Steering has to be asked for in each frame, before the advance that it should
                // affect.
                actor.steerSequence();
                advance(1);
                const auto after = soles();
                for (const std::size_t foot : {0, 1})
                    if (std::max(before[foot].y, after[foot].y) < kStanding)
                        largestShift =
                            std::max(largestShift, MATCHMATH_planarDistance(before[foot], after[foot]));
            }
            EXPECT_LT(largestShift, kMostShift) << heading << " from frame " << changedAt;
            // Allows 30 degrees of error, measured the short way round so that 0.5 and -0.5 are
            // the same heading.
            EXPECT_LT(MATCHMATH_absWrapTurn(actor.getFacing() - heading), 1 / 12.0f) << changedAt;
        }
}

TEST_F(Actors, aTurnThatIsTakenBackAtOnceCostsNoSpeed)
{
    // Sets the course and the facing together and steers in each frame, as a running player would
    // be controlled.
    const auto runTo = [&](float heading, int frames)
    {
        actor.setMoveTarget(MATCHMATH_fromHeading(heading, 1e6f), false);
        actor.setTargetFacing(heading);
        for (int frame = 0; frame < frames; frame++)
        {
            actor.steerSequence();
            advance(1);
        }
    };
    actor.setSpeed(5.5f);
    runTo(0, 200);
    // Four frames of asking for a half turn are enough to start a turning sequence. Taking the
    // request back must then end it within a single frame, at the full 5.5.
    runTo(0.5f, 4);
    ASSERT_TRUE(actor.isPlayingSequence());
    runTo(0, 1);
    EXPECT_TRUE(actor.isInLocomotion());
    EXPECT_FLOAT_EQ(actor.getSpeed(), 5.5f);
}

TEST_F(Actors, restartingKeepsTheFacingAndIdlesWaitForTheKickOff)
{
    world.awaitsKickOff = true;
    actor.setFacing(0.3f);
    // Stopping twice in a row shows that the facing also survives a stop when there is nothing
    // left to stop.
    actor.stopSequence(true);
    actor.stopSequence(true);
    advance(1);
    EXPECT_FLOAT_EQ(actor.getFacing(), 0.3f);
    // A speed alone does not get him out of the idle while the world awaits the kick-off: the idle
    // repeats for 1000 frames, and the first frame after the flag is cleared sets him moving.
    actor.setSpeed(3);
    advance(1000);
    EXPECT_EQ(actor.getCurrentSequence().name, "DEFAULT_IDLE");
    EXPECT_GT(world.idleRepeats, 0);
    world.awaitsKickOff = false;
    advance(1);
    EXPECT_TRUE(actor.isInLocomotion());
}

TEST_F(Actors, theHeadTurnsWithinItsLimitsAndReturns)
{
    for (int frame = 0; frame < 20; frame++)
    {
        // The point is high up and behind him, far past both limits, so yaw and pitch should rest
        // exactly on them.
        actor.lookAt({-10, 1000, -100});
        advance(1);
    }
    EXPECT_FLOAT_EQ(actor.writeRecord().lookYaw, -0.15f);
    EXPECT_FLOAT_EQ(actor.writeRecord().lookPitch, -0.1f);
    // Without further calls of lookAt() the head goes back by itself, and has arrived at exactly 0
    // after 8 frames.
    advance(8);
    EXPECT_EQ(actor.writeRecord().lookYaw, 0);
}

TEST_F(Actors, theBallIsInTheHandOnlyWhileTheMoveHoldsIt)
{
    const Sequence& throwIn = *ANIM_findSequence("KI_THROW_IN");
    for (const bool mirror : {false, true})
    {
        // The clip's ball positions are compared directly with the world's, which needs the actor
        // to start each round at the origin.
        actor.setPosition({});
        actor.playSequence(throwIn, 0, 0, {.mirror = mirror});
        advance(10);
        ASSERT_TRUE(actor.getBallInHand());
        EXPECT_LT(VEC3_distance(actor.getBallInHand()->position, throwIn.getSecondPointPosition(10, mirror)),
                  5);
        // Goes one frame past the release. If that were at frame 40, these would be 31 steps on
        // top of the first 10.
        advance(throwIn.findEvent(EventKind::ballRelease)->frame - 10 + 1);
        EXPECT_FALSE(actor.getBallInHand());
    }
}

TEST_F(Actors, linkedSequencesSlideThePartnerToHisPlace)
{
    const Sequence &first = *ANIM_findSequence("KICKOFF_01"), &second = *ANIM_findSequence("KICKOFF_01_2");
    const PlaneHeading layout = first.bank->getDisplacementBetween(first.id, second.id);
    VORNActor partner(world);
    // Some way off his place in the layout, so that the four frames of correction have a distance
    // to make up.
    partner.setPosition({50, 0, 70});
    actor.setFacing(0.25f);
    ANIM_playLinkedSequences(std::array{&actor, &partner}, first, {.correctionFrames = 4, .mirror = true});
    // Read before any frame has passed: the partner is turned at once, and only his position is
    // corrected gradually. Mirroring reverses the turn between the two clips, hence the plus sign
    // in the check.
    const float facing = partner.getFacing();
    EXPECT_NEAR(MATCHMATH_wrapTurn(facing - 0.25f + first.bank->getTurnBetween(first.id, second.id)), 0,
                1e-5f);
    for (int frame = 0; frame < 4; frame++)
        partner.advance(1);
    // His place is where the mirrored layout puts him, seen from the actor at the origin facing
    // 0.25, plus the way his own clip covers in those four frames.
    const PlaneHeading own = second.getDisplacement(0, 4, 0, true);
    const Vector3 expected = PLANE_offset(MATCHMATH_fromHeading(0.25f - layout.heading, layout.distance),
                                          own.distance, facing + own.heading);
    EXPECT_LT(VEC3_distance(partner.getPosition(), expected), 0.01f);
}

TEST_F(Actors, recordsAreInterpolatedAcrossTheEndOfALoop)
{
    AnimHandleCache handles(ANIM_getPoseEngine());
    // Blends the first record half way into the third and expects the pose of the second. The foot
    // is compared because it depends on the joints above it, so an error in any of those would
    // show there.
    const auto expectHalfWay = [&](auto before, auto middle, auto after)
    {
        std::array<FrameRecord, 3> frames;
        RecordWriter(frames[0]).write(before);
        RecordWriter(frames[1]).write(middle);
        RecordWriter(frames[2]).write(after);
        const auto foot = [](const Pose& pose)
        { return MAT4_transformpoint({}, POSE_boneWorldMatrix(21, {}, pose)); };
        EXPECT_LT(VEC3_distance(foot(ANIM_evaluatePoseAt(frames[0], &frames[2], 0.5f, handles)),
                                foot(ANIM_evaluatePoseAt(frames[1], nullptr, 0, handles))),
                  0.01f);
    };
    // Phase and headings must take the short way over the wrap: from 0.8 to 0.1 the middle is
    // 0.95, not 0.45, and from 0.45 to -0.45 it is 0.5, not 0.
    expectHalfWay(MoveGroupRecord{run.id, 5, 0.8f, 0.45f, 0.45f},
                  MoveGroupRecord{run.id, 6, 0.95f, 0.5f, 0.5f},
                  MoveGroupRecord{run.id, 7, 0.1f, -0.45f, -0.45f});
    // From 2 before the end to 6 after the start are 8 frames, so half way is 4 further on, at
    // frame 2 of the next round.
    expectHalfWay(SequenceRecord{turn.id, 1, turn.length() - 2, 0}, SequenceRecord{turn.id, 1, 2, 0},
                  SequenceRecord{turn.id, 1, 6, 0});
}

TEST_F(Actors, plansOfTargetedMoves)
{
    struct Case
    {
        const char* what;
        MoveRequest request;
        float duration; // -1: no plan
    };
    // With the cap of 8, the first move spends 20 frames on each ramp, covering 80 apiece, and 30
    // on the 240 between: 70 in all. A distance of 40 allows only a peak of 4, after 10 frames,
    // and 10 more to stop. From speed 6 with 9 to go, an even stop averages 3 and takes 3 frames.
    const Case cases[] = {
        {"two ramps and a cruise", {.distance = 400}, 70},
        {"too short for the cap", {.distance = 40}, 20},
        {"too short to brake gently", {.start = {.speed = 6}, .distance = 9}, 3},
        {"on time", {.distance = 400, .duration = 100.5f}, 100.5f},
        {"too little time", {.distance = 400, .duration = 60}, -1},
        {"less time than the turn takes",
         {.start = {.moveDirection = 0.5f, .speed = 6}, .distance = 60, .duration = 20},
         -1},
    };
    for (const Case& test : cases)
    {
        const auto move = ANIM_allocNode<TargetedMoveNode>(run);
        // The cap goes first because the plan is made from it.
        move->setSpeedCap(8);
        ASSERT_EQ(move->initMoveRequest(test.request), test.duration > 0) << test.what;
        EXPECT_NEAR(move->getDuration(), std::max(test.duration, 0.0f), 0.01f) << test.what;
        actor.setNode(move, 0, 0);
        // Two frames more than the plan takes. A move without a plan has duration 0, and the actor
        // must leave it just as promptly.
        advance(int(move->getDuration()) + 2);
        EXPECT_NE(&actor.currentNode(), move.get()) << test.what;
    }
    for (const float side : {-0.1f, 0.1f})
    {
        // The end heading lies slightly to either side of the start. The first turn should stay
        // small both times and not go nearly all the way round to reach it.
        const auto plan = ANIM_planMove(run, {.end = {side, side, 0, 6}, .distance = 300}, 8);
        EXPECT_LT(std::fabs(plan->firstTurn.sweep), 0.05f) << "who starts from rest does not spin round";
    }
}
