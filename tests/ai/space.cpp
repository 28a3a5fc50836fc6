#include "ai/team/space/space.h"
#include "ai/player/receive/reach.h"
#include "ai/points.h"
#include "match/line_up/line_up.h"
#include "match/two_teams.h"

namespace
{

// Four players and the away keeper on the pitch, the others beside it. The home side plays towards +z.
//
//     z  2400         keeper
//        1000    wing (-800)   back (800)
//       -1000    mate (-800)   forward (900)       wing and mate are at home
class Space : public TwoTeams
{
protected:
    Space()
    {
        begin();
        match().teams[0].defendedEnd = 0;
        match().teams[1].defendedEnd = 1;
        place(0, 1, -800, -1000);
        place(0, 2, -800, 1000);
        place(1, 0, 0, 2400);
        place(1, 1, 800, 1000);
        place(1, 2, 900, -1100);
    }
    MatchPlayer &mate = player(0, 1), &wing = player(0, 2);
    MatchPlayer &keeper = player(1, 0), &back = player(1, 1), &forward = player(1, 2);
};

} // namespace

TEST_F(Space, partitionsAreMadeInTurn)
{
    const Vector3 spot{-100, 0, -100};
    EXPECT_FALSE(AISPACE_ownerAt(2, spot));
    EXPECT_FALSE(AISPACE_regionForwardPoint(wing));
    EXPECT_EQ(AISPACE_ownerAtPlayer(wing), back); // the nearest
    AISPACE_updatePartitions();
    EXPECT_EQ(AISPACE_ownerAt(2, spot), mate);

    place(0, 2, -100, -50);
    place(1, 2, -100, -200);
    // Home, away and both: combined is next, from the old places.
    const std::array<PlayerRef, 3> owners[] = {
        {mate, forward, mate}, {wing, forward, mate}, {wing, forward, mate}, {wing, forward, wing}};
    for (const auto& expected : owners)
    {
        BESIM_setPartitionsEnabled(false);
        AISPACE_updatePartitions();
        BESIM_setPartitionsEnabled(true);
        AISPACE_updatePartitions();
        for (const int side : {0, 1, 2})
            EXPECT_EQ(AISPACE_ownerAt(side, spot), expected[side]);
    }
}

TEST_F(Space, whoHasLeftHasNoRegion)
{
    AISPACE_rebuildAll();
    LINEUP_removePlayer(match().teams[0], mate);
    AISPACE_rebuildAll();
    EXPECT_FALSE(AISPACE_regionPointNearGoal(mate));
    EXPECT_EQ(AISPACE_ownerAt(0, {-800, 0, -1000}), wing);
}

TEST_F(Space, neighbours)
{
    AISPACE_rebuildAll();
    EXPECT_TRUE(AISPACE_regionsTouch(Partition::combined, wing, keeper));
    EXPECT_FALSE(AISPACE_regionsTouch(Partition::combinedOutfield, wing, keeper));
    EXPECT_FALSE(AISPACE_regionsTouch(Partition::combined, wing, forward));
    EXPECT_EQ(AISPACE_nearestNeighbour(wing), back);
    EXPECT_TRUE(AISPACE_nearestTouchingMate(Partition::combined, wing, back).direct);
    EXPECT_EQ(AISPACE_nearestTouchingMate(Partition::combined, mate, keeper).between, back);
}

TEST_F(Space, cornersAndExits)
{
    using enum ExitSearch::Direction;
    AISPACE_rebuildAll();
    EXPECT_TRUE(isAt(AISPACE_regionForwardPoint(wing), -2150, 2699));
    EXPECT_TRUE(isAt(AISPACE_regionPointNearGoal(wing), 0, 1471));
    EXPECT_TRUE(isAt(AISPACE_regionForwardPoint(forward), -77, -3200)); // of two on the line
    EXPECT_TRUE(isAt(AISPACE_regionPointNearPlayer(wing), 0, 1471));

    const Vector3 target{500, 0, 1000};
    const BoundaryPoint exit = AISPACE_regionExit(wing, target);
    EXPECT_TRUE(isAt(exit.point, 0, 1000));
    EXPECT_TRUE(isAt(AISPACE_regionExit(wing, target, {.direction = behind}).point, -2150, 1000));
    EXPECT_TRUE(isAt(AISPACE_regionExit(wing, target, {.direction = either, .ignoredEdge = exit.edge}).point,
                     -2150, 1000));
    const BoundaryPoint none = AISPACE_regionExit(wing, target, {.ignoredEdge = exit.edge});
    EXPECT_TRUE(isAt(none.point, -800, 1000));
    EXPECT_EQ(none.edge, kVoronoiNone);

    EXPECT_EQ(AISPACE_goalLineShare(wing, 400), 200);
    EXPECT_EQ(AISPACE_goalLineShare(mate, 400), 0);
}

TEST_F(Space, reach)
{
    ACTOR_of(wing).setCruiseSpeed(4);
    ACTOR_of(wing).setMaxSpeed(8);
    EXPECT_EQ(AI_timeToReach(wing, {-500, 0, 1000}), 80);

    // On the way from the wing to the goal, about as far from both.
    place(1, 1, 0, 1600);
    const Vector3 met = AI_pursuitPoint(back, wing);
    EXPECT_TRUE(isAt(met, -800 * (3200 - met.z) / 2200, met.z));
    EXPECT_NEAR(VEC3_distance(met, PLAYER_getPosition(back)) / VEC3_distance(met, PLAYER_getPosition(wing)),
                1.05, 0.06);

    match().ball.position = {0, 0, -3200 + 1.2f * PitchModel::kGoalMouthHalfWidth};
    EXPECT_NEAR(std::fabs(AI_goalMouthAngles(wing).direction), 0.5, 1e-4);
    EXPECT_NEAR(AI_goalMouthAngles(wing).halfOpening, 0.125, 1e-4);

    // With his back to the goal he still makes for it.
    place(0, 2, 0, 0);
    ACTOR_of(wing).setFacing(0.5f);
    EXPECT_TRUE(isAt(TACTICS_zoneTarget(wing, ZoneReach::longest), 0, 960));
    EXPECT_TRUE(isAt(TACTICS_zoneTarget(wing, ZoneReach::near), 0, 256));

    for (const auto& [z, within] : {std::pair(-100.0f, true), {-140.0f, false}, {20.0f, false}})
    {
        place(1, 1, 5, z);
        EXPECT_EQ(AISPACE_inTackleReach(wing, back), within) << z;
    }
}

TEST(Cones, widenFromTheirApex)
{
    const Vector3 apex{100, 0, 0}, base{100, 0, 1000};
    const auto holds = [](const VoronoiDiagram& cone, float x) {
        return AISPACE_regionContains(0, cone, {x, 0, 500});
    };
    EXPECT_TRUE(holds(AISPACE_buildCone(apex, base, 10), 135));
    EXPECT_FALSE(holds(AISPACE_buildCone(apex, base, 10), 145));
    EXPECT_TRUE(holds(AISPACE_buildConeByDistance(apex, base, 10), -290));
    EXPECT_FALSE(holds(AISPACE_buildConeByDistance(apex, base, 10), -310));
    EXPECT_FALSE(holds(AISPACE_buildConeByDistance(apex, base, 0), 100));
}
