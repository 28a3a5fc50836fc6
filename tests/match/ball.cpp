#include "match/ball/ball.h"
#include "geom2d/measure.h"
#include "match/ball/flight.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/ball/tables.h"
#include "match/pitch/boards.h"
#include "match/pitch_and_ball.h"

class Ball : public PitchAndBall
{
};

static constexpr Vector3 kFrom{300, 0, -900}, kTarget{-500, 0, 700};

TEST_F(Ball, goesWhereItWasPredicted)
{
    BALL_reset(kFrom, KeepHolder::no);
    BALL_launch({3, 7, 20}, 0.02f, 0.3f);
    std::vector<Vector3> expected;
    for (int frame = 1; frame <= 300; frame += 7)
        expected.push_back(BALL_predictPosition(frame, Extend::yes));
    play(1);
    for (const Vector3 position : expected)
    {
        EXPECT_EQ(ball.position, position);
        play(7);
    }
}

TEST_F(Ball, kicksArriveInTime)
{
    struct Case
    {
        const char* name;
        int frames;
        float miss;
        std::function<void(int frames)> kick;
    };
    const Case cases[] = {
        {"rolled", 90, 20, [](int n) { BALL_kickToTarget(kTarget, n, {}, 0); }},
        {"lofted", 100, 20, [](int n) { BALL_kickByFlightTime(kTarget, n, {}, 0, 0); }},
        {"lofted with curl", 100, 25, [](int n) { BALL_kickByFlightTime(kTarget, n, {}, -kCurlSpin, 0); }},
        {"curled", 80, 20,
         [](int n) { BALL_kickWithCurl(kTarget, n, {}, 0, {.spin = 0.02f, .corrects = true}); }},
        {"lobbed", BALL_framesForLob(kFrom, kTarget, 400), 30,
         [](int) { BALL_kickLob(kTarget, 400, {}, 0, true); }},
        {"bounced once", 110, 60, [](int n) { BALL_kickWithCurl(kTarget, n, {}, 0, {.bounces = true}); }},
    };
    for (const Case& c : cases)
    {
        BALL_reset(kFrom, KeepHolder::no);
        c.kick(c.frames);
        EXPECT_LT(MATCHMATH_planarDistance(BALL_predictPosition(c.frames, Extend::yes), kTarget), c.miss)
            << c.name;
    }
    // Beyond the path there is nothing to aim by, and no reason to kick harder.
    BALL_reset(kFrom, KeepHolder::no);
    BALL_kickByFlightTime(kTarget, 550, {}, 0, 0);
    EXPECT_LT(ball.horizontalSpeed, 36);
    // The shortest lofted kicks have a record, too.
    EXPECT_GT(ball.tables.kicks[14].verticalSpeed, 0);
}

TEST_F(Ball, meetsWhatStandsInItsWay)
{
    struct Case
    {
        Vector3 from, velocity;
        std::uint32_t must, mustNot;
        bool staysUp;
    };
    const Case cases[] = {
        {{0, 0, 2380}, {7.1f, 3, 28}, kPathPost, kPathEnteredGoal, false},
        {{0, 0, -2380}, {0, 8.1f, -28}, kPathBar, kPathEnteredGoal, false},
        {{60, 0, 2580}, {0, 6.6f, 25}, kPathEnteredGoal | kPathNetHolds, kPathBar, false},
        {{0, 0, -2580}, {4, 1, -20}, kPathEnteredGoal | kPathNetHolds, 0, false},
        {{0, 400, 3264}, {0, 0, 0}, kPathNetPart1 << 4, kPathEnteredGoal, true}, // onto the net's roof
        {{17, 360, 3236}, {-2.8f, -6.4f, 2.9f}, kPathNetPart1 << 4, kPathEnteredGoal, true},
        {{500, 0, 3320}, {-12, 1, 0}, kPathNetPart1 << 6, kPathEnteredGoal, false},
        {{0, 180, 3196.9f}, {0, 0, 0}, kPathBar, kPathEnteredGoal, false}, // onto the bar, and off it again
    };
    for (const Case& c : cases)
    {
        BALL_reset(c.from, KeepHolder::no);
        BALL_launch(c.velocity, 0, 0, BallPath::kFrames);
        std::uint32_t flags = 0;
        for (int frame = 1; frame <= BallPath::kFrames; frame++)
            flags |= BALL_predictPositionEx(frame, Extend::no).flags;
        const Vector3 end = ball.path.position;
        const testing::Message where = testing::Message() << "from " << c.from.x << ", " << c.from.z;
        EXPECT_EQ(flags & c.must, c.must) << where << std::hex << " flags " << flags;
        EXPECT_FALSE(flags & c.mustNot) << where;
        EXPECT_EQ(end.y > 90, c.staysUp) << where;
        // A ball off the woodwork has lost so much speed that it stays in this half.
        EXPECT_FALSE(flags & (kPathPost | kPathBar) && end.z * c.from.z < 0) << where;
        // What is in the net stays there.
        EXPECT_TRUE(!(flags & kPathEnteredGoal) || std::fabs(end.z) > match().pitch.halfLength) << where;
    }
}

TEST_F(Ball, aGoalKickCarriesAsFarAsARealOne)
{
    constexpr float metre = 52.5f;
    BALL_reset({0, 0, -2944}, KeepHolder::no);
    BALL_launch({0, 23, 22}, 0, 0); // a goal kick
    const float flight = (BALL_getPathMarkPoint(PathPoint::landing)->z + 2944) / metre;
    EXPECT_TRUE(flight > 48 && flight < 62) << flight;
}

TEST_F(Ball, canBeDrivenFromOutside)
{
    const auto heightAfter = [&](int frames)
    {
        BALL_reset({0, 300, 0}, KeepHolder::no);
        BALL_launch({}, 0, 0, 0);
        return BALL_predictPosition(frames, Extend::yes).y;
    };
    const int now = match().state.clock.frame;
    BALL_setExternalPathDriver(true);
    BALL_setFlightWindows({}, {now, 20, 0});
    EXPECT_EQ(heightAfter(20), 300); // without gravity for so long
    EXPECT_LT(heightAfter(40), 300);
    BALL_freezeCollisions();
    EXPECT_LT(heightAfter(200), 0); // through the ground
    BALL_placeForPeriod();
    EXPECT_LT(heightAfter(20), 300);
    EXPECT_GE(heightAfter(200), 0);
}

TEST_F(Ball, damagedTablesAreRefused)
{
    const auto read = [](const BallTables& tables, std::size_t bytes = sizeof(BallTables))
    { return BALL_readTables(std::as_bytes(std::span(&tables, 1)).first(bytes)); };
    BallTables tables = ball.tables;
    tables.kicks[100].reach = 1;
    EXPECT_TRUE(read(tables));
    EXPECT_EQ(ball.tables.kicks[100].reach, 1);
    EXPECT_FALSE(read(tables, sizeof tables - 20));
    tables.speed[200] = 0xFFFF; // more than for a shorter time
    EXPECT_FALSE(read(tables));
}

TEST_F(Ball, aDamagedBoardFileLeavesNoBoards)
{
    std::vector<std::uint32_t> file(11, 0); // one object without faces
    file[2] = 1;
    EXPECT_TRUE(FIELD_initCollisionGeometry(std::as_bytes(std::span(file))));
    file[9] = 1000; // vertices that are not there
    EXPECT_FALSE(FIELD_initCollisionGeometry(std::as_bytes(std::span(file))));
    EXPECT_FALSE(FIELD_initCollisionGeometry({}));
    FIELD_freeCollisionGeometry();
}

TEST_F(Ball, liesStillWhenItHasRolledOut)
{
    for (const float rise : {0.0f, 0.051f}) // the second bounces as softly as a ball can
    {
        BALL_reset({}, KeepHolder::no);
        BALL_launch({5, rise, 5}, 0, 0);
        play(1200);
        const Vector3 rest = ball.position;
        EXPECT_EQ(BALL_predictPosition(100, Extend::yes), rest) << rise;
        play(60);
        EXPECT_EQ(ball.position, rest) << rise;
        EXPECT_GT(rest.x, 200);
    }
}
