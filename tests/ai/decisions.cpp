// What `lab decide`, `lab shots` and `lab assist` do not check: the course of a decision, first touches, bad
// tuning values, interceptions, and the limits of a human's kicks.
#include "ai/player/receive/receive_plan.h"
#include "ai/team/decide/decide.h"
#include "ai/team/decide/execute.h"
#include "ai/team/decide/ground_pass.h"
#include "ai/team/decide/snapshot.h"
#include "ai/team/tuning.h"
#include "lab/decide/situations.h"
#include "match/assist/interception.h"
#include "match/assist/pass.h"
#include "match/assist/shot.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/control/cues.h"
#include "match/control/handover.h"
#include "match/control/stick.h"
#include "match/core/movement.h"
#include "system/settings.h"

#include <gtest/gtest.h>

using namespace Lab;

namespace
{

class OnTheBall : public testing::Test
{
protected:
    MatchPlayer& arrange(std::string_view name) { return stage.arrange(*findSituation(name)); }
    MatchPlayer& arrangeForHuman(std::string_view name, float stick)
    {
        MatchPlayer& player = arrange(name);
        // A test may arrange a second situation, so the controller is assigned only if it doesn't
        // have a player yet.
        if (!match().controllers[0].player)
            CONTROL_assignController(0, player.team->index);
        // The stick is a heading in turns from straight ahead, so 0.1 is 36 degrees to one side
        // and 0.5 points backwards.
        player.controller->smoothedDirection = stage.turnedHeading(stick);
        CONTROL_forceDirection(*player.controller, stage.turnedHeading(stick), 10);
        return player;
    }
    static KickPlan& kickOf(MatchPlayer& player) { return AI_receivePlan(player)->kick; }
    static void decideFully(MatchPlayer& player, int touches)
    {
        // A decision is spread over three calls, so fewer would leave the kick unplanned.
        for (int call = 0; call < 3; call++)
            CPUAI_decide(player, true, touches, nullptr);
    }

    SituationStage stage{0, {}};
};

TEST_F(OnTheBall, ADecisionTakesThreeCallsOfTheSamePlayer)
{
    MatchPlayer& striker = arrange("open-goal");
    // The defender's call discards the striker's two calls before it. If they still counted, he
    // would have more than three by the end of the loop, and the kick would be planned.
    for (MatchPlayer* player : {&striker, &striker, &stage.defender(kLeftStopper), &striker, &striker})
        EXPECT_EQ(CPUAI_decide(*player, true, 3, nullptr), Decision::kickOrWait);
    EXPECT_FALSE(kickOf(striker).planned);
    CPUAI_decide(striker, true, 3, nullptr);
    EXPECT_EQ(kickOf(striker).kind, KickKind::shot);
}

TEST_F(OnTheBall, AHighBallIsHeadedAtGoalOrAwayButControlledInSpace)
{
    // With KickKind::none no kick is planned, so the player takes the ball down.
    const std::pair<std::string_view, KickKind> cases[] = {
        {"one-on-one", KickKind::shot}, {"own-area", KickKind::lofted}, {"breakaway", KickKind::none}};
    for (const auto& [name, kind] : cases)
    {
        MatchPlayer& player = arrange(name);
        match().ball.apexHeight = 200;
        decideFully(player, 0);
        EXPECT_EQ(kickOf(player).kind, kind) << name;
    }
}

TEST_F(OnTheBall, AnyTuningValuesGiveAKickToARealPoint)
{
    for (const char* name :
         {"MIN_USER_LOB_DIST", "MAX_USER_LOB_DIST", "MIN_USER_LOBTHROUGH_DIST", "MAX_USER_LOBTHROUGH_DIST"})
        VAR_setint(name, 0);
    const auto fill = []<class Record>(Record& record, int value)
    {
        // Overwrites every int-sized word of a record. The bits of INT_MAX and -1 make a NaN of
        // any float field, and a record whose size isn't a multiple of an int's doesn't compile.
        std::array<int, sizeof(Record) / sizeof(int)> words;
        words.fill(value);
        record = std::bit_cast<Record>(words);
    };
    for (const int value : {INT_MAX, INT_MIN, -1, 0})
        for (const Situation& situation : situations())
        {
            MatchPlayer& player = stage.arrange(situation);
            CpuTeamTuning& tuning = match().tuning[player.team->index];
            fill(tuning.values, value);
            fill(tuning.teamSets, value);
            tuning.playerSets = {};
            decideFully(player, 3);
            // One coordinate that is infinite or not a number is enough to make the length so too.
            EXPECT_TRUE(std::isfinite(VEC3_length(kickOf(player).target))) << situation.name << value;
        }
}

TEST_F(OnTheBall, ALobToAWideForwardStaysOnHisWing)
{
    for (const float x : {-1500.0f, 1500.0f})
    {
        MatchPlayer& player = arrange("long-ball");
        MatchPlayer& forward = stage.attacker(kLeftStriker);
        stage.stand(forward, {x, 0, 1300}, 0);
        CPUAI_executeOption(player, OptionContext(player, false),
                            {.kind = OPTION_LOB_PASS, .receiver = forward});
        // Dividing by x lets one test serve both wings: a target at -900 for a forward at -1500
        // gives 0.6, and one across the middle gives a negative number.
        EXPECT_GT(stage.turned(kickOf(player).target).x / x, 0.5f);
    }
}

TEST_F(OnTheBall, ABackPassNeedsAKeeperOnHisFeetAndBesideTheGoal)
{
    const struct
    {
        float keeperX;
        Task task;
        bool offered;
    } cases[] = {
        {-450, Task::keeperAlert, true}, {-450, Task::keeperRecover, false}, {0, Task::keeperAlert, false}};
    for (const auto& each : cases)
    {
        MatchPlayer &stopper = arrange("room-ahead"), &keeper = stage.attacker(kKeeper);
        stage.stand(stopper, {0, 0, -2400}, 0.4f);
        stage.stand(keeper, {each.keeperX, 0, -3000}, 0);
        keeper.task = each.task;
        // The snapshot comes after the placing and the task, so that the option is built from
        // them.
        CPUAI_takeSnapshot(stopper);
        const auto pass = CPUAI_buildGroundPassOption(OptionContext(stopper, false), 0, 800, false);
        // No pass at all and a pass to somebody else both count as not offered.
        EXPECT_EQ(pass && pass->receiver == keeper, each.offered) << each.keeperX << ", " << int(each.task);
    }
}

TEST_F(OnTheBall, APassIsCutOutByWhoeverCanReachItsPath)
{
    const struct
    {
        const char* what;
        float defenderX;
        bool lofted;
        Task task;
        bool cutOut;
    } cases[] = {{"beside the path", 90, false, Task::openPlay, true},
                 {"far from it", 600, false, Task::openPlay, false},
                 {"under a lob", 0, true, Task::openPlay, false},
                 {"on the ground", 90, false, Task::knockedDown, false}};
    for (const auto& each : cases)
    {
        MatchPlayer& passer = arrange("breakaway");
        MatchPlayer &receiver = stage.attacker(kRightStriker), &defender = stage.defender(kLeftStopper);
        const Vector3 target{200, 0, 2600};
        stage.stand(receiver, target, 0.5f);
        stage.stand(defender, {200 + each.defenderX, 0, 1950}, 0.5f);
        defender.task = each.task;
        const int frames = each.lofted ? 85 : 70;
        if (each.lofted)
            BALL_kickWithCurl(stage.turned(target), frames, passer, kKickPass, {});
        else
            BALL_kickToTarget(stage.turned(target), frames, passer, kKickPass);
        BALL_clearPossessor(passer);
        // The ball is kicked directly, so the test itself must say who is expected to get it, when
        // and where.
        match().state.expected = {receiver, match().state.clock.frame + frames, stage.turned(target)};
        EXPECT_EQ(ASSIST_predictInterceptor(*defender.team), each.cutOut ? PlayerRef(defender) : nullptr)
            << each.what;
    }
}

TEST_F(OnTheBall, AHumansPassGoesIntoSpaceWithNobodyThereAndIsNotRepeated)
{
    MatchPlayer& player = arrangeForHuman("breakaway", 0.1f);
    ASSIST_smartPass(player);
    EXPECT_FALSE(kickOf(player).receiver);
    EXPECT_NEAR(PLAYER_distanceTo(player, kickOf(player).target),
                16 * (VAR_getfloat("MIN_USER_PASS_DIST") + 0.4f * VAR_getfloat("MAX_USER_PASS_DIST")), 1);

    // The plan is cleared so that planned shows whether the next call made a new one. After 19
    // frames it must not, after 19 + 1 = 20 it must.
    kickOf(player) = {};
    match().state.clock.frame += 19;
    ASSIST_smartPass(player);
    EXPECT_FALSE(kickOf(player).planned);
    match().state.clock.frame += 1;
    ASSIST_smartPass(player);
    EXPECT_TRUE(kickOf(player).planned);
}

TEST_F(OnTheBall, AHumansShotIsBentIntoTheGoalOnlyFromNearIt)
{
    MatchPlayer& player = arrangeForHuman("edge-of-box", 0);
    const auto degreesFor = [&](float stickDegrees)
    {
        // The aim comes back as a heading on the pitch. It is turned into the stage's frame and
        // then converted from turns to degrees.
        return 360 * stage.turnedHeading(
                         ASSIST_aimShot(player, stage.turnedHeading(stickDegrees / 360), 0.6f).value());
    };
    constexpr float postDegrees = 13.3f;
    for (const float side : {-1.0f, 1.0f})
    {
        // A stick almost straight ahead is bent outwards, from 1 degree to more than 2, and one at
        // 40 degrees is bent back inside the post at 13.3. Multiplying by side lets the same
        // limits serve left and right.
        EXPECT_GT(side * degreesFor(side * 1), 2);
        EXPECT_LT(side * degreesFor(side * 12), postDegrees);
        EXPECT_LT(side * degreesFor(side * 40), postDegrees);
    }
    // Between a narrower cone and 45 degrees the shot just misses, and beyond that it goes where it is aimed.
    VAR_pushint("SHOT_ASSISTED_ANGLE", 20);
    VAR_pushint("SHOT_NEARMISS_ANGLE", 12);
    // 35 degrees lies between the cone of 20 and the limit of 45, so the shot must pass 0 to 10
    // degrees outside the post, at 13.3 to 23.3.
    EXPECT_NEAR(degreesFor(35), postDegrees + 5, 5);
    for (const float side : {-1.0f, 1.0f})
        EXPECT_NEAR(side * degreesFor(side * 70), 70, 0.01f);
    // Each push needs its pop, or what follows would run with the narrow cone.
    VAR_popint("SHOT_NEARMISS_ANGLE");
    VAR_popint("SHOT_ASSISTED_ANGLE");

    // With his back to the goal he passes or lobs.
    for (const auto& [gauge, kind] :
         {std::pair(0.4f, KickKind::groundPass), std::pair(0.8f, KickKind::lofted)})
    {
        arrangeForHuman("edge-of-box", 0.5f);
        ACTOR_of(player).setFacing(stage.turnedHeading(0.5f));
        match().gauges[player.team->index].value = gauge;
        ASSIST_userShot(player);
        EXPECT_EQ(kickOf(player).kind, kind);
    }
}

} // namespace
