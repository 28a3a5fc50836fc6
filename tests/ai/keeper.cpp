// The goalkeeper's decisions, one situation at a time. `lab keeper --check` covers shots, crosses and
// distribution in bulk.

#include "ai/player/keeper/keeper.h"

#include "ai/player/keeper/distribution.h"
#include "ai/player/keeper/keeper_view.h"
#include "ai/player/keeper/pick_up.h"
#include "ai/player/keeper/placement.h"
#include "ai/player/move_groups.h"
#include "ai/player/tasks/tasks.h"
#include "file/folder.h"
#include "lab/keeper/goal_drill.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/control/handover.h"
#include "system/settings.h"

#include <fstream>
#include <gtest/gtest.h>

namespace
{

// Returns the point that far in front of the keeper's goal line, in his team frame.
Vector3 beforeGoal(float x, float depth)
{
    // Depth 0 is the goal line, and z falls towards midfield. drill.turned makes a place on the
    // pitch of it for either team.
    return {x, 0, match().pitch.halfLength - depth};
}

// Returns the frames that it took, or 1000 if it never came about.
int stepUntil(Lab::GoalDrill& drill, auto done)
{
    // The condition is tested before each step, so the result is 0 if it holds already.
    int frames = 0;
    for (; frames < 1000 && !done(); frames++)
        drill.step();
    return frames;
}

TEST(Keeper, TakesTheSamePlaceAtBothEnds)
{
    struct Case
    {
        const char* what;
        float x, depth, wantedX, leastDepth, mostDepth;
    };
    constexpr Case cases[] = {{"straight ahead", 0, 1500, 0, 144, 192},
                              {"dead zone: at the near post", 1500, 100, 217, 32, 32},
                              {"middle third", 0, 3200, 0, 320, 320},
                              {"far third", 0, 6000, 0, 640, 640}};
    Lab::GoalDrill drill;
    for (const Case& c : cases)
        for (const int team : {0, 1})
        {
            SCOPED_TRACE(c.what);
            drill.setUp(team, beforeGoal(c.x, c.depth));
            // Turning the place back into the team's frame lets both ends share the same expected
            // numbers.
            const Vector3 place = drill.turned(PLAYER_getPosition(drill.keeper()));
            EXPECT_NEAR(place.x, c.wantedX, 8);
            EXPECT_GE(match().pitch.halfLength - place.z, c.leastDepth - 8);
            EXPECT_LE(match().pitch.halfLength - place.z, c.mostDepth + 8);

            // A fast ball leads him equally far in every direction.
            match().ball.velocity = drill.turned({-30, 0, 30});
            const Vector3 lead = drill.turned(GOALIE_anticipate({}, drill.keeper(), 1));
            EXPECT_FLOAT_EQ(lead.x, -lead.z);
        }
}

TEST(Keeper, StandsBesideTheWall)
{
    Lab::GoalDrill drill;
    drill.setUp(0, beforeGoal(300, 1200));
    // Seen from the ball at x = 300 and depth 1200, the wall from 280 to 180 at depth 720 covers
    // the goal line from x = 250 to 0: the line is 1200 / 480 = 2.5 times as far as the wall, so
    // the offsets of 20 and 120 grow to 50 and 300. The keeper therefore belongs at a negative x.
    match().state.wall = {drill.turned(beforeGoal(280, 720)), {}, drill.turned(beforeGoal(180, 720))};
    const Vector3 place = drill.turned(GOALIE_wallTarget(drill.keeper()));
    EXPECT_NEAR(place.x, -53, 3); // towards the far post, which the wall leaves open
    EXPECT_NEAR(match().pitch.halfLength - place.z, 46, 3);
}

TEST(Keeper, ChargesALoneForwardAndReturnsWhenHeHasGone)
{
    Lab::GoalDrill drill({"OPTIONS/DIFFICULTY_LEVEL=2"});
    drill.setUp(0, beforeGoal(0, 1400));
    EXPECT_EQ(drill.keeper().task, Task::keeperAlert);
    drill.setUp(0, beforeGoal(0, 800));
    EXPECT_EQ(drill.keeper().task, Task::keeperCharge);
    // The ball goes far away while he is charging. He must not turn back at once, but after more
    // than 5 frames and at most commitFrames.
    BALL_reset(drill.turned(beforeGoal(0, 2000)), KeepHolder::no);
    const int frames = stepUntil(drill, [&] { return drill.keeper().task == Task::keeperAlert; });
    EXPECT_GT(frames, 5);
    EXPECT_LE(frames, GOALIE_tuning().commitFrames);
    // The settings outlast the drill, so the level is set again for the tests that follow.
    VAR_setint("OPTIONS/DIFFICULTY_LEVEL", 1);
}

TEST(Keeper, TakesABackPassWithHisFeet)
{
    Lab::GoalDrill drill;
    for (const bool fromMate : {false, true})
    {
        drill.setUp(0, beforeGoal(100, 1100));
        const MatchPlayer& passer = fromMate ? *drill.keeper().team->onPitch().back() : drill.opponent();
        BALL_kickToTarget(drill.turned(beforeGoal(0, 250)), 120, passer, kKickPass);
        // Both kicks count as played by foot, so the only difference is whose they are.
        BALL_setDeflection(kDeflectedByFoot);
        ASSERT_LT(stepUntil(drill, [&] { return match().ball.possessor == drill.keeper(); }), 200);
        // He can't go on to his next task while the move that takes the ball is playing. The extra
        // step after it lets him choose.
        stepUntil(drill, [&] { return !AI_isMoveLocked(drill.keeper()); });
        drill.step();
        EXPECT_EQ(BALL_isInKeepersHands(), !fromMate);
        EXPECT_EQ(drill.keeper().task, fromMate ? Task::receiveBall : Task::keeperWithBall);
    }
}

TEST(Keeper, GathersABallAtHisFeetInsideHisAreaAndKicksItOutside)
{
    Lab::GoalDrill drill;
    for (const float depth : {400.0f, 1000.0f})
    {
        drill.setUp(1, beforeGoal(0, 2000));
        MatchPlayer& keeper = drill.keeper();
        AI_placeStanding(keeper, drill.turned(beforeGoal(0, depth)), GOALIE_upfieldHeading(keeper));
        BALL_reset(drill.turned(beforeGoal(10, depth + 70)), KeepHolder::no);
        ASSERT_TRUE(GOALIE_tryPickUp(keeper));
        // With the ball in his hands he gets keeperWithBall, and after a kick the ball has no
        // possessor. Either ends the wait.
        stepUntil(drill, [&] { return keeper.task == Task::keeperWithBall || !match().ball.possessor; });
        const bool inside = depth < PitchModel::kPenaltyAreaDepth;
        EXPECT_EQ(match().ball.holder == keeper, inside);
        // In the team frame his goal is at positive z, so a ball kicked upfield has a negative z
        // velocity.
        EXPECT_EQ(drill.turned(match().ball.velocity).z < -20, !inside);
    }
}

TEST(Keeper, AHumanMayDropTheBallAndPuntsWhenHisTimeIsUp)
{
    Lab::GoalDrill drill;
    for (const bool drops : {false, true})
    {
        drill.setUp(0, {});
        MatchPlayer& keeper = drill.keeper();
        CONTROL_assignController(0, 0);
        CONTROL_giveControlToPlayer(keeper);
        BALL_reset(PLAYER_getPosition(keeper), KeepHolder::no);
        GOALIE_takeBallInHands(keeper);
        drill.step();
        if (drops)
            GOALIE_juggleStart(keeper);
        // Without a drop he holds the ball until longestHoldFrames are over and must then
        // distribute it. After a drop the task must change to receiveBall within that time.
        const int frames = stepUntil(drill, [&] { return keeper.task != Task::keeperWithBall; });
        EXPECT_EQ(keeper.task, drops ? Task::receiveBall : Task::keeperDistribute);
        EXPECT_EQ(frames > GOALIE_tuning().longestHoldFrames, !drops);
        EXPECT_EQ(BALL_isInKeepersHands(), !drops);
        // Leaves no human in control for the next round or test.
        CONTROL_assignController(0, kNeitherTeam);
    }
}

TEST(Keeper, DropsASaveWhenTheShotIsDeflected)
{
    Lab::GoalDrill drill;
    for (const int deflectedAfter : {1, 12, 30})
    {
        const Lab::DrillShot shot = {beforeGoal(0, 1600), beforeGoal(170, 0), 34, 1};
        drill.setUp(0, shot.from);
        drill.launch(shot);
        BALL_steerShotToKeeper(drill.opponent(), ShotKick::plain, shot.power, 1);
        ASSERT_TRUE(GOALIE_stateOf(drill.keeper()).plan.savePending);
        for (int frame = 0; frame < deflectedAfter; frame++)
            drill.step();
        // A new kick makes the plan for the old one void. He must then return to keeperAlert
        // without the ball and with no save pending.
        BALL_kickToTarget({}, 200, drill.opponent(), 0);
        drill.step();
        EXPECT_LT(stepUntil(drill, [&] { return drill.keeper().task == Task::keeperAlert; }), 200);
        EXPECT_FALSE(match().ball.possessor);
        EXPECT_FALSE(GOALIE_stateOf(drill.keeper()).plan.savePending);
    }
}

// The shots of `lab keeper` all come within reach of a keeper who is at his place.
TEST(Keeper, OutOfPlaceHeDivesAtFullStretchOrInVain)
{
    // The first keeper is near enough for a full dive, the second is 400 to the wrong side, and
    // the third stands 600 off his line under a ball that comes in at height 100.
    const std::tuple<Vector3, Lab::DrillShot, SaveOutcome, const char*> cases[] = {
        {beforeGoal(-40, 80),
         {beforeGoal(0, 1100), beforeGoal(185, 0), 32, 0.8f},
         SaveOutcome::saved,
         "PARRY_RIGHT_4"},
        {beforeGoal(-400, 80),
         {beforeGoal(0, 700), beforeGoal(185, 0), 32, 0.8f},
         SaveOutcome::beaten,
         "NOCHANCE3_RIGHT"},
        {beforeGoal(0, 600),
         {beforeGoal(0, 1400), beforeGoal(0, 0) + Vector3{0, 100, 0}, 14, 0.8f},
         SaveOutcome::beaten,
         "NOCHANCE7"}};
    Lab::GoalDrill drill;
    for (const int team : {0, 1})
        for (const auto& [place, shot, outcome, move] : cases)
        {
            drill.setUp(team, shot.from);
            MatchPlayer& keeper = drill.keeper();
            AI_placeStanding(keeper, drill.turned(place),
                             MATCHMATH_heading(drill.turned(place), drill.turned(shot.from)));
            // The rest of his state has to agree with the new place, or the move could be chosen
            // from the facing and steps of the old one.
            GOALIE_stateOf(keeper).facingToThreat = PLAYER_getFacing(keeper);
            GOALIE_noteStepDirection(keeper, StepDirection::standing);
            drill.launch(shot);
            // The kick is marked as dealt with, so that he doesn't also react to it himself and
            // replace the move chosen here.
            GOALIE_stateOf(keeper).ignoredKick = match().ball.kickCount;
            GOALIE_chooseSaveMove(keeper, outcome);
            stepUntil(drill, [&] { return keeper.task == Task::keeperStepToTarget; });
            const std::string_view played = ACTOR_of(keeper).getCurrentSequence().name;
            EXPECT_NE(played.find(move), played.npos) << played;
            EXPECT_LT(stepUntil(drill, [&] { return keeper.task == Task::keeperAlert; }), 200) << move;
        }
}

TEST(Keeper, ASideWithoutOneIsShotAtAllTheSame)
{
    Lab::GoalDrill drill;
    const Lab::DrillShot shot = {beforeGoal(0, 900), beforeGoal(0, 0), 34, 0.8f};
    drill.setUp(0, shot.from);
    // Takes the position from the keeper, so that his side has none.
    drill.keeper().positionCode = kPositionUnassigned;
    drill.launch(shot);
    const int kick = match().ball.kickCount;
    BALL_steerShotToKeeper(drill.opponent(), ShotKick::plain, shot.power, 1);
    // With no keeper to steer to, the shot must stay as it was launched, so no kick may be added.
    EXPECT_EQ(match().ball.kickCount, kick);
    EXPECT_EQ(GOALIE_shotLineClass(drill.opponent()), ShotLineClass::nearKeeper);
}

TEST(Keeper, LogsTheFirstOutcomeOfEachShot)
{
    const TestFolder folder;
    const std::string path = folder.path("saves.txt");
    Lab::GoalDrill drill;
    VAR_setstring("GOALIE_SAVE_LOG", path);
    GOALIE_openSaveLog();
    match().state.clock.frame = 7;
    // The save settles the shot, so the stoppage adds nothing, and the goal belongs to no shot and
    // is logged as GarbageGoal. The 7 in both lines is the clock's frame.
    GOALIE_logShot(LoggedShot::upgraded);
    GOALIE_logSaved();
    GOALIE_logStoppage();
    GOALIE_logGoal();
    VAR_unset("GOALIE_SAVE_LOG");
    // Opening the log again without a path closes the file, so that all of it is there to read.
    GOALIE_openSaveLog();
    std::ifstream file(path);
    EXPECT_EQ(std::string(std::istreambuf_iterator<char>(file), {}),
              "Shot: Upgraded, Saved, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 7\nGarbageGoal: 7\n");
}

} // namespace
