#include "match/ball/possession.h"
#include "ai/player/move_groups.h"
#include "ai/player/tasks/tasks.h"
#include "anim/match_animation.h"
#include "geom2d/measure.h"
#include "match/ball/ball.h"
#include "match/ball/kick.h"
#include "match/body/ball_hits.h"
#include "match/two_teams.h"

class Possession : public TwoTeams
{
protected:
    Possession()
    {
        begin();
        EVENT_post(GameEvent::restartTaken);
        told.clear();
        for (const GameEvent event : {GameEvent::possessionChangedSides, GameEvent::scoringRangeReached,
                                      GameEvent::ballGained, GameEvent::ballReleased, GameEvent::ballLost})
            EVENT_register(event, [](GameEvent what, const EventPayload&) { told.push_back(what); });
    }
    std::vector<GameEvent> takeTold() { return std::exchange(told, {}); }

    static inline std::vector<GameEvent> told;
    BallState& ball = match().ball;
};

TEST_F(Possession, gainsAndLossesAreTold)
{
    using enum GameEvent;
    using Events = std::vector<GameEvent>;
    MatchPlayer &first = player(0, 4), &striker = player(0, 9), &opponent = player(1, 4);
    const float goal = -match().pitch.goalLineZ[first.team->defendedEnd];
    place(0, 4, 0, -goal / 2);
    place(0, 9, 0, goal * 0.9f);
    BALL_setPossessor(first, Touch::controlled);
    EXPECT_EQ(takeTold(), (Events{possessionChangedSides, ballGained}));
    BALL_clearPossessor(striker); // has not got it
    EXPECT_EQ(takeTold(), Events{});
    BALL_clearPossessor(first);
    BALL_setPossessor(striker, Touch::controlled);
    EXPECT_EQ(takeTold(), (Events{ballReleased, ballLost, scoringRangeReached, ballGained}));
    BALL_setPossessor(opponent, Touch::plain);
    EXPECT_EQ(takeTold(), (Events{possessionChangedSides, ballGained}));
    EXPECT_EQ(ball.previousPossessor, PlayerRef(striker));
    EXPECT_EQ(ball.olderPossessor, PlayerRef(first));
    EXPECT_FALSE(ball.ballFlags & kBallControlled);
}

TEST_F(Possession, aKeeperKeepsTheBallInHisAreaOnly)
{
    MatchPlayer& keeper = player(0, 0);
    const float line = match().pitch.goalLineZ[keeper.team->defendedEnd];
    ACTOR_of(keeper).playMoveGroup(*Animation::MOVEGROUP_find("KEEPER_WITH_BALL_MG"), 0);
    const auto holds = [&](float z)
    {
        place(0, 0, 0, z);
        BALL_setPossessor(keeper, Touch::controlled);
        ball.holder = keeper;
        BALL_stepHeld();
        return ball.held && BALL_isPossessor(keeper);
    };
    EXPECT_TRUE(holds(line * 0.9f));
    EXPECT_GT(ball.position.y, 0);
    EXPECT_FALSE(holds(line * 0.5f));
    EXPECT_FALSE(holds(-line * 0.9f));

    BALL_setPossessor(keeper, Touch::controlled);
    AITASK_takePossession(keeper);
    EXPECT_EQ(keeper.task, Task::receiveBall);
}

TEST_F(Possession, aFootSendsTheBallOn)
{
    MatchPlayer& kicker = player(0, 9);
    const BodyContact foot{{0, 0, 1}, {0, 0, 15}, 0.5f, 0.9f};
    BALL_reset({}, KeepHolder::no);
    ASSERT_TRUE(BALL_kickComputed(kicker, foot, {}));
    EXPECT_FLOAT_EQ(ball.velocity.z, 22.5f);
    EXPECT_EQ(ball.lastKicker, PlayerRef(kicker));
    const int kicks = ball.kickCount;
    EXPECT_FALSE(BALL_kickComputed(kicker, foot, {})); // the ball is faster than the foot
    EXPECT_EQ(ball.kickCount, kicks);

    // Help turns the kick until it goes where it was meant to, as long as it can.
    BALL_reset({}, KeepHolder::no);
    const KickAssistance help{
        .accuracy = 0.1f, .heading = 0.05f, .tolerance = 0.01f, .maxRise = 20, .percent = 100};
    ASSERT_TRUE(BALL_kickAssisted(kicker, foot, {}, help));
    EXPECT_NEAR(MATH_atan2(ball.velocity.x, ball.velocity.z), 0.05f, 0.01f);
}

TEST_F(Possession, aReboundIsNeitherShotNorPass)
{
    MatchPlayer& defender = player(0, 3);
    AI_placeStanding(defender, {0, 0, 100}, 0.5f);
    BESIM_advanceActors(1);
    BALL_reset({}, KeepHolder::no);
    BALL_kickWithVelocity({0, 2, 20}, player(1, 9), kKickShot, 0, 0);
    for (int frame = 0; frame < 10 && !BODY_ballHitsPlayer(defender, kPlainRebound); frame++)
        BALL_update(1);
    EXPECT_EQ(ball.lastKicker, PlayerRef(defender));
    EXPECT_EQ(ball.kickFlags, 0u);
}

// Which way the ball's top goes, seen along its flight.
static float turningOf(const BallState& ball)
{
    const Vector3 ahead = VEC3_normalize({ball.velocity.x, 0, ball.velocity.z});
    const Quaternion spin = ball.spinRotation;
    return VEC3_dot(VEC3_cross({spin.x, spin.y, spin.z}, {0, 1, 0}), ahead);
}

TEST_F(Possession, theBallRollsForwardsAndFliesWithBackspin)
{
    BALL_reset({}, KeepHolder::no);
    BALL_launch({5, 0, 8}, 0, 0);
    for (int i = 0; i < 20; i++)
        BALL_update(1);
    EXPECT_GT(turningOf(ball), 0);
    BALL_reset({}, KeepHolder::no);
    BALL_launch({5, 9, 8}, 0, 0.8f);
    EXPECT_LT(turningOf(ball), 0);
}
