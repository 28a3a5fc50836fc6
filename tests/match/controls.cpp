#include "ai/player/keeper/keeper_state.h"
#include "ai/player/receive/receive_plan.h"
#include "input/devices.h"
#include "match/ball/kick.h"
#include "match/control/bindings.h"
#include "match/control/buttons.h"
#include "match/control/context.h"
#include "match/control/control_state.h"
#include "match/control/controllers.h"
#include "match/control/cues.h"
#include "match/control/gauges.h"
#include "match/control/handover.h"
#include "match/control/queries.h"
#include "match/control/restart_aim.h"
#include "match/control/sniper.h"
#include "match/control/stick.h"
#include "two_teams.h"

namespace
{

constexpr std::int16_t kKeys = 3, kStick = 4; // pad styles

ButtonBinding g_binding; // of every button
std::vector<std::string> g_started;
float g_power = 0;
PenaltyAim g_aim;

void kick(MatchPlayer& player)
{
    g_started.push_back("kick");
    g_power = match().gauges[player.team->index].value;
}

class Controls : public TwoTeams
{
protected:
    Controls()
    {
        begin();
        state.playState = PlayState::open;
        state.clock.framesThisStep = 1;
        CONTROL_assignController(0, 0);
        set(PadAction::style, kStick);
        g_started.clear();
    }
    void set(PadAction action, int value) { pad.values[std::size_t(action)] = std::int16_t(value); }
    void push(int style, int x, int y)
    {
        set(PadAction::style, style);
        set(PadAction::stickX, x);
        set(PadAction::stickY, y);
    }
    void step(int frames = 1)
    {
        for (int i = 0; i < frames; i++)
        {
            state.clock.frame++;
            controller.current = 1 - controller.current;
            controller.snapshots[controller.current] = pad;
            CONTROL_hideMenuPresses(controller);
            CONTROL_updateStick(controller);
            CONTROL_updateButtonList(controller,
                                     [](ControlContext, ButtonKey, MatchPlayer&) { return g_binding; });
        }
    }
    void hold(PadAction button, int frames)
    {
        set(button, 1);
        step(frames);
        set(button, 0);
        step();
    }

    MatchController& controller = match().controllers[0];
    PadSnapshot pad;
};

} // namespace

TEST_F(Controls, TheStickGivesAHeadingThroughTheCamera)
{
    const struct
    {
        int style, x, y, camera;
        float magnitude, direction;
    } cases[] = {{kKeys, 1, 1, 0, 1, 0.125f},       {kStick, 10, 5, 0, 0, 0},
                 {kStick, 0, 64, 0, 0.504f, 0.25f}, {kKeys, 0, 1, 384, 1, -0.375f},
                 {kStick, -127, 0, -256, 1, 0.25f}, {9, 100, 100, 0, 0, 0}};
    for (const auto& c : cases)
    {
        push(c.style, c.x, c.y);
        set(PadAction::cameraHeading, c.camera);
        step();
        EXPECT_NEAR(controller.stickMagnitude, c.magnitude, 0.001) << c.x << " " << c.y;
        EXPECT_NEAR(CONTROL_getRunDirection(controller).value_or(0), c.direction, 1e-6) << c.x << " " << c.y;
    }
}

TEST_F(Controls, SmallTurnsAreSmoothedAndLargeOnesSnap)
{
    push(kKeys, 1, 0);
    step(200);
    push(kStick, 127, 46); // 20 degrees
    step(10);
    EXPECT_NEAR(controller.smoothedDirection * 360, 10, 0.01);
    step(20);
    EXPECT_FLOAT_EQ(controller.smoothedDirection, controller.stickDirection);
    push(kKeys, 0, 1);
    step();
    EXPECT_EQ(controller.smoothedDirection, 0.25f);
    push(kKeys, 1, 1); // the commonest turn on keys
    step();
    EXPECT_EQ(controller.smoothedDirection, 0.125f);
}

TEST_F(Controls, TapHoldAndReset)
{
    g_binding = {CONTROL_tapOrHoldHandler, kick, [](MatchPlayer&) { g_started.push_back("hold"); }};
    hold(PadAction::L2, 10);
    hold(PadAction::L2, 30);
    EXPECT_EQ(g_started, (std::vector<std::string>{"kick", "hold"}));

    set(PadAction::L2, 1);
    step(3);
    CONTROL_resetButton(controller, ButtonKey::L2);
    hold(PadAction::L2, 30);
    EXPECT_EQ(g_started.size(), 2u) << "an abandoned press starts nothing";
}

TEST_F(Controls, ThePressThatClosesAMenuStartsNothingInTheMatch)
{
    constexpr std::uint8_t kEnter = 28;
    TestDevices devices;
    devices.state.keys[kEnter] = 1;
    INPUTSYS_fetch();
    CONTROL_ignoreHeldButtons();
    CONTROL_assignController(0, 1); // a change of sides in the menu
    g_binding = {CONTROL_buttonHandler, kick};
    hold(PadAction::cross, 10);
    EXPECT_TRUE(g_started.empty());
    EXPECT_FALSE(CONTROL_isKickoffButtonReleased(*controller.player));
    hold(PadAction::cross, 10);
    EXPECT_EQ(g_started.size(), 1u);
    EXPECT_TRUE(CONTROL_isKickoffButtonReleased(*controller.player));
}

TEST_F(Controls, AGaugeKicksAtTheReleaseOrWhenFull)
{
    g_binding = {POWERUP_gaugeHandler, kick};
    hold(PadAction::circle, 18);
    EXPECT_NEAR(g_power, 0.5, 0.02);
    EXPECT_EQ(POWERUP_getRecentKick(*controller.player), g_power);
    EXPECT_TRUE(match().keepers[1].ballReleaseFlag);
    EXPECT_FALSE(match().gauges[0].active);

    set(PadAction::circle, 1);
    step(45);
    EXPECT_EQ(g_started.size(), 2u);
    EXPECT_EQ(g_power, 1);

    VAR_setint("FLAT_POWERUP", 0);
    g_binding.handler = POWERUP_shotGaugeHandler;
    hold(PadAction::square, 8);
    EXPECT_EQ(g_started.size(), 2u) << "the graded gauge ignores a tap";
    VAR_setint("FLAT_POWERUP", 1);
}

TEST_F(Controls, AGaugeReleasesBeforeThePassArrives)
{
    MatchPlayer& receiver = *controller.player;
    receiver.task = Task::receiveBall;
    match().ball.controlPlayer = receiver;
    state.expected = {receiver, state.clock.frame + 15};
    g_binding = {POWERUP_gaugeHandler, kick};
    set(PadAction::circle, 1);
    step(4);
    EXPECT_TRUE(g_started.empty());
    step();
    EXPECT_EQ(g_power, 0.4f);
    EXPECT_TRUE(match().control.firstTimeKick);
}

TEST_F(Controls, AKickThatIsPressedAfterAPassIsTheReceivers)
{
    MatchPlayer &passer = *controller.player, &receiver = player(0, 7);
    BallState& ball = match().ball;
    passer.task = receiver.task = Task::receiveBall;
    AITASK_data<ReceivePlan>(passer).kick = {.planned = true, .kind = KickKind::groundPass};
    controller.lastKick = {.kicker = passer, .key = ButtonKey::cross};
    ball.possessor = ball.controlPlayer = passer;
    g_binding = {POWERUP_gaugeHandler, kick};
    hold(PadAction::circle, 10);
    step(20);
    EXPECT_TRUE(g_started.empty());

    passer.task = Task::openPlay;
    place(0, 7, 500, 500);
    ball.possessor = nullptr;
    ball.controlPlayer = receiver;
    ball.lastKicker = passer;
    ball.pathBase = 20;
    AITASK_data<ReceivePlan>(receiver).arrivalFrame = state.clock.frame + 60;
    CONTROL_transferControl(controller, receiver);
    step(15);
    EXPECT_TRUE(g_started.empty()) << "the ball is still far away";
    step(10);
    EXPECT_EQ(g_started.size(), 1u);
    EXPECT_NEAR(g_power, 0.28f, 0.02f) << "the gauge has stood still";
}

TEST_F(Controls, AKickForAnOpponentsBallWaitsForItUnlessThePersonTapsOn)
{
    constexpr int kFramesUntilThere = 80, kLongAgo = 40;
    const struct
    {
        int kickedBefore; // frames before the press
        bool isLost, waits;
        std::size_t kicks;
    } cases[] = {{kLongAgo, false, true, 1}, {kLongAgo, true, true, 0}, {5, false, false, 1}};
    MatchPlayer& receiver = *controller.player;
    BallState& ball = match().ball;
    receiver.task = Task::receiveBall;
    ACTOR_of(receiver).setPosition({});
    ball.lastKicker = player(1, 7);
    g_binding = {CONTROL_kickHandler, kick};
    for (const auto& c : cases)
    {
        step(kLongAgo); // the last press is over
        g_started.clear();
        ball.possessor = nullptr;
        ball.pathBase = c.kickedBefore;
        AITASK_data<ReceivePlan>(receiver).arrivalFrame = state.clock.frame + kFramesUntilThere;
        hold(PadAction::cross, 5);
        EXPECT_EQ(g_started.empty(), c.waits);
        if (c.isLost)
            ball.possessor = player(1, 8);
        step(kFramesUntilThere);
        EXPECT_EQ(g_started.size(), c.kicks);
    }
}

TEST_F(Controls, TheHighBallButtonPlaysAnOpponentsHighBallUnlessItIsMeantForASlide)
{
    constexpr float apex = 500;
    MatchPlayer& receiver = *controller.player;
    receiver.task = Task::receiveBall;
    BALL_kickLob({0, 0, 1000}, apex, player(1, 7), 0, true);
    ButtonState button{.key = ButtonKey::square,
                       .binding =
                           CONTROL_dispatchBinding(ControlContext::defending, ButtonKey::square, receiver),
                       .player = receiver};
    ASSERT_TRUE(button.binding.handler);
    EXPECT_TRUE(button.binding.handler(button, true)) << "a press for a slide ends at once";
    button.sender = player(1, 7);
    EXPECT_FALSE(button.binding.handler(button, true)) << "the gauge fills";
}

TEST_F(Controls, AShotAtACrossWaitsUntilTheDivingHeaderIsDue)
{
    constexpr int kFramesUntilDue = 30;
    MatchPlayer& striker = *controller.player;
    BallState& ball = match().ball;
    striker.task = Task::receiveBall;
    ACTOR_of(striker).setPosition({});
    ball.controlPlayer = striker;
    ball.lastKicker = player(0, 7);
    ball.pathBase = 20;
    controller.lastKick.frame = -100; // the press doesn't belong to the pass
    ReceivePlan& plan = AITASK_data<ReceivePlan>(striker);
    plan.headerKind = CrossKind::divingHeader;
    plan.touchFrame = state.clock.frame + kFramesUntilDue;
    plan.arrivalFrame = plan.touchFrame + 5;
    g_binding = {CONTROL_kickHandler, kick};
    hold(PadAction::circle, 5);
    step(kFramesUntilDue - kTooEarlyForHeader - 6);
    EXPECT_TRUE(g_started.empty()) << "he would throw himself too early";
    step();
    EXPECT_EQ(g_started.size(), 1u);
}

TEST_F(Controls, ADribblerKeepsHisButtonsWhileAnOpponentSeemsToBeFirstAtTheBall)
{
    const PlayerRef dribbler = controller.player, opponent = player(1, 7);
    match().ball.possessor = dribbler;
    for (const PlayerRef next : {dribbler, opponent, PlayerRef()})
    {
        match().ball.controlPlayer = next;
        EXPECT_EQ(ASSIST_chooseControlContext(*dribbler), ControlContext::ballCarrier);
    }
}

TEST_F(Controls, ACallForARunWaitsForThePassAndEndsWithTheBallLost)
{
    BallState& ball = match().ball;
    MatchPlayer& passer = *controller.player;
    passer.task = Task::receiveBall;
    g_binding = {CONTROL_callHandler, kick};
    for (const bool isLost : {false, true})
    {
        AITASK_data<ReceivePlan>(passer).kick = {.planned = true, .kind = KickKind::groundPass};
        ball.possessor = ball.controlPlayer = passer;
        g_started.clear();
        hold(PadAction::L2, 5);
        EXPECT_TRUE(g_started.empty()) << "he hasn't passed yet";

        AITASK_data<ReceivePlan>(passer).kick = {};
        if (isLost)
            ball.possessor = ball.controlPlayer = player(1, 7);
        step(2);
        EXPECT_EQ(g_started.size(), isLost ? 0u : 1u);
    }
}

TEST_F(Controls, AChargingShotFollowsControlToThePlayerUnderTheBall)
{
    place(0, 7, 500, 500);
    match().ball.apexHeight = 200;
    match().ball.landingPoint = {500, 0, 500};
    match().ball.path.marks[PathMark::firstBounce] = 60;
    g_binding = {POWERUP_shotGaugeHandler, kick};
    hold(PadAction::circle, 20);
    EXPECT_EQ(controller.player, player(0, 7));
    EXPECT_TRUE(POWERUP_getRecentKick(player(0, 7)));
}

TEST_F(Controls, KeysAndStickAimAPenaltyAlike)
{
    g_binding = {.handler = POWERUP_penaltyGaugeHandler,
                 .aimedAction = [](MatchPlayer&, PenaltyAim aim) { g_aim = aim; }};
    for (const auto& [style, full] : {std::pair(kKeys, 1), std::pair(kStick, 127)})
    {
        push(style, full, -full);
        hold(PadAction::circle, 18);
        EXPECT_NEAR(g_aim.x, PitchModel::kGoalMouthHalfWidth / 2, 3);
        EXPECT_NEAR(g_aim.y, PitchModel::kCrossbarHeight / 4, 2);
    }
}

TEST_F(Controls, TwoControllersSwapAndNeverShareAPlayer)
{
    CONTROL_assignController(3, 0);
    const PlayerRef first = controller.player, second = match().controllers[3].player;
    EXPECT_EQ(CONTROL_getTeamController(match().teams[0], 5), match().controllers[3]);
    CONTROL_switchToTeamController(*second, 0);
    EXPECT_EQ(controller.player, second);
    EXPECT_EQ(first->controller, match().controllers[3]);
    CONTROL_transferControl(controller, player(1, 4));
    EXPECT_EQ(controller.player, second) << "not to an opponent";

    place(0, 8, 10, 0);
    place(0, 9, 50, 0);
    CONTROL_giveToNearestForRestart();
    EXPECT_EQ(controller.player, player(0, 8));
    EXPECT_EQ(match().controllers[3].player, player(0, 9));
    EXPECT_EQ(match().teams[0].humanControllers, 2);
}

TEST_F(Controls, AModifierCountsForTheKickOfWhoeverHoldsIt)
{
    CONTROL_assignController(3, 0);
    const MatchPlayer &own = *controller.player, &other = *match().controllers[3].player;
    set(PadAction::L1, 1);
    step();
    EXPECT_TRUE(CONTROL_teamAction12(own));
    EXPECT_FALSE(CONTROL_teamAction12(other));
}

TEST_F(Controls, TheTacticsMenuReadsTheStickInSteps)
{
    set(PadAction::L1, 1);
    set(PadAction::R2, 1);
    for (const auto& [style, x, choice] : {std::array{4, 64, 0}, {4, 65, 1}, {4, -65, -1}, {3, 1, 1}})
    {
        push(style, x, 0);
        step();
        EXPECT_EQ(CONTROL_getActionAxis(*controller.player, StickAxis::horizontal), choice) << x;
    }
}

TEST_F(Controls, TheAimAndTheMarkerOfAThrowInStayWithinTheirLimits)
{
    const float line = match().pitch.halfWidth;
    state.playState = state.restartKind = PlayState::throwIn;
    match().ball.position = match().ball.restartSpot = {line, 0, 100};
    place(0, 5, line, 100);
    CONTROL_setUpHumanRestart(player(0, 5), 0, Announce::no);
    ASSERT_EQ(controller.player, player(0, 5));
    const auto aimFor = [&](int frames)
    {
        for (int i = 0; i < frames; i++)
        {
            step();
            CONTROL_updateRestartAim(player(0, 5));
            CONTROL_updateMarkerCursor();
        }
    };
    const RestartAimState& aim = match().control.restartAim;
    push(kKeys, 1, 0);
    aimFor(11);
    EXPECT_NEAR(aim.heading, -0.25 - 40.0 / 1024, 1e-5) << "the aim turns gradually";
    push(kKeys, 1, -1);
    aimFor(300);
    EXPECT_FLOAT_EQ(aim.heading, -0.45833334f);
    EXPECT_FLOAT_EQ(aim.elevation, 1.0f / 120);
    EXPECT_EQ(state.marker.point, (Vector3{line - 1440, 0, 100 + 960}));
}

TEST_F(Controls, SniperCandidatesComeFromTheFrontUnlessThePasserIsDeep)
{
    const std::array codes = {0, 3, 4, 6, 7, 14, 16, 17, 18, 27, 30};
    for (int i = 0; i < 11; i++)
        player(0, i).positionCode = codes[i];
    const auto slots = [&](float z)
    {
        place(0, 1, 0, match().teams[0].defendedEnd ? z : -z);
        std::vector<int> result;
        for (const PlayerRef mate : SNIPER_pickCandidates(player(0, 1)))
            result.push_back(mate->slot);
        return result;
    };
    EXPECT_EQ(slots(0), (std::vector{9, 10, 6}));
    EXPECT_EQ(slots(2500), (std::vector{6, 7, 2}));
}
