// What `lab tactics --check` does not show: single behaviours, short-handed sides, the help for a human, and
// the features that are off in matches.
#include "ai/team/tactics/tactics.h"
#include "ai/player/tasks/tasks.h"
#include "ai/team/formation/slots.h"
#include "ai/team/tactics/human_help.h"
#include "ai/team/tactics/marking.h"
#include "ai/team/tactics/one_two.h"
#include "ai/team/tactics/pressing.h"
#include "ai/team/tactics/proximity.h"
#include "ai/team/tactics/state.h"
#include "ai/team/tactics/support.h"
#include "ai/team/tactics/view.h"
#include "anim/match_animation.h"
#include "input/input_system.h"
#include "lab/decide/situations.h"
#include "match/ball/possession.h"
#include "match/body/body_parts.h"
#include "match/control/control_state.h"
#include "match/control/handover.h"
#include "match/control/stick.h"
#include "match/core/besim.h"
#include "match/core/debug_switches.h"
#include "match/line_up/line_up.h"

#include <gtest/gtest.h>

using namespace Lab;

namespace
{

class Tactics : public testing::Test
{
protected:
    // The right half has the ball at that place, and both teams stand in their lines around the middle.
    MatchPlayer& arrange(float x, float z, std::vector<Placing> attackers = {},
                         std::vector<Placing> defenders = {})
    {
        attackers.push_back({kRightHalf, x, z});
        MatchPlayer& owner = stage.arrange({.holder = kRightHalf,
                                            .attackers = {-1000, 0, 1200, attackers},
                                            .defenders = {1700, 800, -400, defenders}});
        FORMATION_buildSlots(PlayState::open, true);
        return owner;
    }
    // Runs the tactics alone, so that nobody moves.
    static void think(int frames = 6)
    {
        for (int i = 0; i < frames; i++)
        {
            match().state.clock.frame++;
            TACTICS_update();
        }
    }
    int countDefenders(auto holds) const
    {
        return int(std::ranges::count_if(TACTICS_outfield(stage.team(Side::defenders)),
                                         [&](PlayerRef player) { return holds(*player); }));
    }
    TeamPlan& defencePlan() { return tactics.plans[stage.team(Side::defenders).index]; }
    MatchController& control(MatchPlayer& player)
    {
        CONTROL_assignController(0, player.team->index);
        CONTROL_transferControl(match().controllers[0], player);
        return match().controllers[0];
    }

    SituationStage stage{0, {"OPTIONS/DIFFICULTY_LEVEL=3"}};
    TacticsState& tactics = match().tactics;
};

TEST_F(Tactics, ThePresserKeepsHisRoleUntilAnotherIsClearlyBetterPlaced)
{
    arrange(0, 300, {}, {{kRightHalf, 300, 800}, {kLeftHalf, -400, 800}});
    MatchPlayer &first = stage.defender(kRightHalf), &second = stage.defender(kLeftHalf);
    for (const auto& [x, presser] : {std::pair{-400, &first}, {-220, &first}, {0, &second}})
    {
        stage.stand(second, {float(x), 0, x ? 800.0f : 520.0f}, 0.5f);
        think();
        EXPECT_EQ(TACTICS_roleOf(*presser).kind, RoleKind::press) << x;
    }
}

TEST_F(Tactics, ThePresserComesNearerTheLongerTheOwnerKeepsTheBall)
{
    const MatchPlayer &owner = arrange(0, 300), &presser = stage.defender(kRightHalf);
    match().ball.possessionChangeFrame = match().state.clock.frame;
    const float atFirst = TACTICS_closingDistance(presser, owner);
    match().state.clock.frame += 6000;
    EXPECT_GT(atFirst, 100);
    EXPECT_GE(TACTICS_closingDistance(presser, owner), 54 * 0.8f);
    EXPECT_LE(TACTICS_closingDistance(presser, owner), 54 * 1.5f);
}

TEST_F(Tactics, TheDefenceSettingDecidesHowTightlyTheyMarkAndWhetherTwoPress)
{
    const struct
    {
        DefenceSetting setting;
        float nearest, farthest;
        int closingDown;
    } cases[] = {{DefenceSetting::standOff, 100, 400, 1},
                 {DefenceSetting::normal, 80, 150, 1},
                 {DefenceSetting::press, 50, 80, 2}};
    for (const auto& [setting, nearest, farthest, closingDown] : cases)
    {
        defencePlan().defenceSetting = setting;
        arrange(0, -1400, {}, {{kRightStriker, 200, -1000}, {kLeftStriker, -600, -900}});
        think();
        EXPECT_EQ(countDefenders([](MatchPlayer& player)
                                 { return TACTICS_getTargetMode(player) == TargetMode::closeDown; }),
                  closingDown);
        MatchPlayer &marker = stage.defender(kRightStopper), &man = stage.attacker(kLeftStriker);
        TACTICS_markAttacker(marker, man);
        const float gap = PLAYER_distanceTo(man, TACTICS_getTarget(marker));
        EXPECT_TRUE(gap > nearest - 1 && gap < farthest + 1) << gap;
    }
}

TEST_F(Tactics, AFullBackTucksInForACentralDefenderWhoHasSteppedOut)
{
    arrange(0, 300);
    think();
    const MatchPlayer &stopper = stage.defender(kRightStopper), &back = stage.defender(kRightBack);
    const Vector3 gap = TACTICS_ordersOf(stopper).formationTarget;
    TACTICS_roleOf(back) = {};
    TACTICS_setTarget(gap + stage.turned({0, 0, -600}), stopper, TargetMode::closeDown);
    TACTICS_coverDrawnDefender(*back.team);
    EXPECT_EQ(TACTICS_getTargetMode(back), TargetMode::tuckIn);
    EXPECT_NEAR(TACTICS_getTarget(back).x, gap.x, 1);
}

TEST_F(Tactics, AttackersGetOnsideTargetsAndFillTheBoxForACross)
{
    arrange(0, 600, {},
            {{kRightStopper, 400, 900},
             {kLeftStopper, -400, 900},
             {kRightBack, 1300, 900},
             {kLeftBack, -1300, 900}});
    think();
    for (const PlayerRef player : TACTICS_outfield(stage.team(Side::attackers)))
        EXPECT_LE(stage.turned(TACTICS_ordersOf(*player).formationTarget).z, 900);

    arrange(1700, 2700, {{kRightStriker, 0, 1700}});
    for (const PlayerRef player : TACTICS_outfield(stage.team(Side::attackers)))
        ACTOR_of(*player).setMoveTarget(PLAYER_getPosition(*player), true);
    think(2);
    EXPECT_EQ(stage.attacker(kRightStriker).task, Task::runToPoint);
    EXPECT_TRUE(FIELD_isInAnyPenaltyArea(stage.attacker(kRightStriker).runTarget));
}

TEST_F(Tactics, ShortHandedSidesGetOrdersOnThePitchWithAndWithoutAnOwner)
{
    MatchPlayer& owner = arrange(0, 300);
    for (int players = 10; players >= 7; players--)
    {
        for (MatchTeam& team : match().teams)
            LINEUP_removePlayer(team, *team.players[players]);
        match().state.clock.frame += 100; // the stoppage
        for (const bool owned : {true, false})
        {
            owned ? BALL_setPossessor(owner, Touch::plain) : BALL_clearPossessor(owner);
            FORMATION_buildSlots(PlayState::open, true);
            think();
            EXPECT_EQ(countDefenders(TACTICS_isOnBall) > 0, owned);
            for (const MatchTeam& team : match().teams)
                for (const PlayerRef player : TACTICS_outfield(team))
                    EXPECT_TRUE(FIELD_isOnPitch(TACTICS_getTarget(*player)));
        }
    }
}

TEST_F(Tactics, TwoPlayersSentToOneSpotAreGivenTargetsApart)
{
    for (const float sign : {1.0f, -1.0f})
    {
        arrange(0, 300, {{kLeftBack, 1000, -1000}, {kLeftStopper, 1000 + 20 * sign, -1000 + 20 * sign}});
        MatchPlayer &first = stage.attacker(kLeftBack), &second = stage.attacker(kLeftStopper);
        ACTOR_of(first).setMoveTarget({}, true);
        ACTOR_of(second).setMoveTarget({5 * sign, 0, 5 * sign}, true);
        TACTICS_proximityStep(first);
        TACTICS_proximityStep(second);
        EXPECT_NEAR(MATCHMATH_planarDistance(TACTICS_getTarget(first), TACTICS_getTarget(second)), 40, 0.1);
    }
}

TEST_F(Tactics, ARunLeadsPastAKeeperOnTheGround)
{
    constexpr float away = 120, leastGap = 24;
    MatchPlayer &keeper = stage.defender(kKeeper), &runner = stage.attacker(kLeftStriker);
    stage.stand(keeper, {0, 0, 2800}, 0);
    const auto& dive = *Animation::ANIM_findSequence("STRIP_0L_SUCCESS");
    ACTOR_of(keeper).playSequence(dive, 0, 0);
    ACTOR_of(keeper).advance(50);
    const Animation::WorldBones pose = ACTOR_of(keeper).getPoseMatrices();
    const Vector3 hips = BODY_bonePosition(pose, 0), head = BODY_bonePosition(pose, 5);
    for (int eighth = 0; eighth < 8; eighth++)
    {
        const float heading = float(eighth) / 8;
        const Vector3 from = PLANE_offset(hips, -away, heading),
                      beyond = PLANE_offset(hips, 3 * away, heading);
        ACTOR_of(runner).setPosition({from.x, 0, from.z});
        const Vector3 way = TACTICS_passFallenKeeper(runner, beyond);
        for (const Vector3 part : {hips, head})
        {
            const float off = MATCHMATH_heading(from, way) - MATCHMATH_heading(from, part);
            EXPECT_GT(MATCHMATH_planarDistance(from, part) * std::fabs(MATH_sin(off)), leastGap) << eighth;
        }
        EXPECT_EQ(MATCHMATH_planarDistance(TACTICS_passFallenKeeper(runner, hips), hips), 0) << eighth;
    }
}

TEST_F(Tactics, TheNetGuardKeepsTargetsOutOfTheNetAndOffThePosts)
{
    const float line = match().pitch.halfLength, post = PitchModel::kGoalMouthHalfWidth;
    const struct
    {
        Vector3 from, target, expected;
    } cases[] = {{{0, 0, 0}, {0, 0, line - 100}, {0, 0, line - 100}},
                 {{400, 0, line + 60}, {100, 0, line + 60}, {0, 0, line}},
                 {{post, 0, line + 100}, {post + 2, 0, line + 200}, {post + 2, 0, line}},
                 {{post - 10, 0, line - 10}, {post + 100, 0, line - 10}, {post + 100, 0, line - 75}}};
    for (const auto& [from, target, expected] : cases)
    {
        MatchPlayer& player = stage.attacker(kLeftStriker);
        stage.stand(player, from, 0);
        ACTOR_of(player).setMoveTarget(stage.turned(target), true);
        TACTICS_netGuard(player);
        EXPECT_LT(MATCHMATH_planarDistance(stage.turned(ACTOR_of(player).getMoveTarget()), expected), 1)
            << from.x;
    }
}

TEST_F(Tactics, ControlMovesToTheBestDefenderAsTheSettingsAllow)
{
    const struct
    {
        SwitchKind kind;
        float strength;
        bool midfieldLocked;
        std::optional<Role> expected;
    } cases[] = {{SwitchKind::manual, 1, false, kRightHalf},
                 {SwitchKind::manual, 1, true, kRightStopper},
                 {SwitchKind::automatic, 1, false, kRightHalf},
                 {SwitchKind::automatic, 0, false, {}}};
    for (const auto& [kind, strength, midfieldLocked, expected] : cases)
    {
        arrange(400, 500);
        MatchPlayer& human = stage.defender(kLeftStriker);
        MatchController& controller = control(human);
        controller.lockedGroups[std::size_t(PositionGroup::midfield)] = midfieldLocked;
        match().state.clock.frame += 200;
        EXPECT_EQ(TACTICS_autoSwitch(human, kind, strength), expected.has_value());
        EXPECT_EQ(controller.player->slot, expected.value_or(kLeftStriker));
        match().state.clock.frame++;
        EXPECT_EQ(TACTICS_recentAutoSwitch(*controller.player), expected.has_value());
    }
}

TEST_F(Tactics, APressMadeBeforeThePersonSawAnAutomaticSwitchDoesNotSwitchAgain)
{
    const struct
    {
        int framesSinceSwitch;
        std::uint16_t age; // of the press, which has come over a link
        bool switches;
    } cases[] = {{10, 0, false}, {30, 0, true}, {30, 14, false}};
    for (const auto& [framesSinceSwitch, age, switches] : cases)
    {
        arrange(400, 500);
        MatchController& controller = control(stage.defender(kLeftStriker));
        match().state.clock.frame += 200;
        ASSERT_TRUE(TACTICS_autoSwitch(*controller.player, SwitchKind::automatic));
        match().state.clock.frame += framesSinceSwitch;
        INPUTSYS_setexchange([&](MachineBlock (*)()) { return InputFrame{{MachineBlock{.age = age}}}; });
        INPUTSYS_fetch();
        EXPECT_EQ(TACTICS_autoSwitch(*controller.player), switches) << framesSinceSwitch << ' ' << age;
    }
    INPUTSYS_setexchange(nullptr);
    INPUTSYS_fetch();
}

TEST_F(Tactics, AHumanWhoCallsGetsASecondDefenderAndKeepsHisPlayer)
{
    constexpr std::int16_t stickPad = 4;
    arrange(400, 500);
    MatchController& controller = control(stage.defender(kLeftStriker));
    // Somebody else on the side presses nothing. His player comes first in the line-up.
    CONTROL_assignController(1, controller.player->team->index);
    CONTROL_transferControl(match().controllers[1], stage.defender(kRightBack));
    match().controllers[1].lockedGroups.fill(true); // so that he keeps him
    auto& values = controller.snapshots[controller.current].values;
    values[std::size_t(PadAction::style)] = stickPad;
    values[std::size_t(PadAction::L2)] = 1;
    think(30);
    EXPECT_EQ(controller.player->slot, kLeftStriker);
    EXPECT_EQ(TACTICS_getTargetMode(stage.defender(kRightHalf)), TargetMode::calledSecondDefender);
    EXPECT_EQ(match().control.prompt.text(), "L2 : call 2nd defender");
}

TEST_F(Tactics, AWideSupporterRunsBehindTheLineOnceTheHolderHasFacedHim)
{
    MatchPlayer& holder = arrange(-1000, 300, {{kRightBack, -1500, 700}});
    MatchPlayer& back = stage.attacker(kRightBack);
    back.team->attacking = true;
    tactics.support = {.possessionTeam = back.team->index, .possessionFrames = 300};
    EXPECT_FALSE(SUPPORT_canStart(back));
    tactics.settings.supportRuns = true;
    ASSERT_TRUE(SUPPORT_canStart(back));
    SUPPORT_addPlayer(back);
    for (int frame = 1; frame <= 32; frame++)
    {
        SUPPORT_update();
        ASSERT_EQ(back.task, Task::supportRun);
        EXPECT_EQ(SUPPORT_order(back)->running, frame > 30);
    }
    EXPECT_GT(stage.turned(SUPPORT_order(back)->point).z, 1700);
    BALL_clearPossessor(holder);
    BALL_setPossessor(stage.defender(kLeftBack), Touch::plain);
    SUPPORT_update();
    EXPECT_EQ(back.task, Task::openPlay);
    EXPECT_FALSE(SUPPORT_order(back));
}

TEST_F(Tactics, AOneTwoComesBackToThePasserFartherUpThePitch)
{
    MatchPlayer& passer =
        arrange(0, -1400, {{kLeftHalf, 350, -900}}, {{kRightStriker, 1500, 300}, {kLeftStriker, -1500, 300}});
    match().debug.frozenTeams = 1 << passer.team->opponent->index;
    MatchController& controller = control(passer);
    controller.smoothedDirection = PLAYER_angleToPoint(passer, PLAYER_getPosition(stage.attacker(kLeftHalf)));
    CONTROL_forceDirection(controller, controller.smoothedDirection, 10);
    ONETWO_start(passer, OneTwoRecord::Kind::ground);
    for (int frame = 0; frame < 300 && !(tactics.oneTwo.returnMade && match().ball.possessor == passer);
         frame++)
        BE_step();
    EXPECT_EQ(match().ball.possessor, passer);
    EXPECT_EQ(match().ball.previousPossessor, stage.attacker(kLeftHalf));
    EXPECT_GT(stage.turned(PLAYER_getPosition(passer)).z, -1100);
    BE_step();
    EXPECT_FALSE(ONETWO_isRunning());
}

TEST_F(Tactics, TheOffsideRunStopsShortOfTheLineAndEndsWithItsTime)
{
    arrange(0, 300);
    MatchPlayer& runner = stage.attacker(kLeftStriker);
    runner.runTarget = stage.turned({400, 0, 2500});
    runner.runDuration = 2;
    AITASK_set(runner, Task::cpuOffsideRun, {.runNow = true});
    EXPECT_NEAR(stage.turned(ACTOR_of(runner).getMoveTarget()).z, 1700 - 144, 1);
    PLAYER_runCallbacks(runner);
    EXPECT_EQ(runner.task, Task::openPlay);
}

TEST_F(Tactics, TheSnapshotFollowsTheOwnerAndNoticesANewDifficulty)
{
    const MatchPlayer& owner = arrange(0, 300);
    const PositioningSnapshot& snapshot = tactics.snapshot;
    EXPECT_EQ(snapshot.tuning.regular.sprint, 863);
    for (const bool changed : {true, false})
    {
        TACTICS_snapshotPlayers();
        EXPECT_EQ(snapshot.difficultyChanged, changed);
    }
    EXPECT_EQ(snapshot.sameTeamRefreshes, 1);
    EXPECT_TRUE(snapshot.teams[owner.team->index].players[owner.slot].ownsBall);
}

} // namespace
