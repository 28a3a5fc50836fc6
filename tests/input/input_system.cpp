#include "input/input_system.h"
#include "input/devices.h"
#include "input/sides.h"

#include <gtest/gtest.h>

static constexpr std::uint8_t kEscape = 1, kEnter = 28, kDownArrow = 208, kD = 32;

TEST(InputSystem, aFullTableTakesTheNextPadWhenOneGoes)
{
    TestDevices devices;
    for (int id = 10; id < 15; ++id)
        devices.plug(id, "pad " + std::to_string(id));
    INPUTSYS_fetch();
    EXPECT_EQ(INPUTSYS_countpressed(0), 4); // the keyboard and three pads
    EXPECT_EQ(INPUT_getstate(2).name, "pad 11");
    EXPECT_EQ(INPUT_getstate(5).name, "pad 14");

    devices.unplug(11);
    INPUTSYS_fetch();
    EXPECT_EQ(INPUT_getstate(1).name, "pad 10"); // a player who goes on playing keeps his number
    EXPECT_EQ(INPUT_getstate(2).name, "pad 13");
    EXPECT_EQ(INPUT_getstate(3).name, "pad 12");
    EXPECT_FALSE(INPUT_getstate(4).active);

    devices.state.pads.clear();
    INPUTSYS_fetch();
    EXPECT_EQ(INPUTSYS_countpressed(0), 1);
}

TEST(InputSystem, menusCountAPressOnceAndRepeatDirections)
{
    TestDevices devices;
    int presses = 0, moves = 0;
    devices.state.keys[kD] = devices.state.keys[kDownArrow] = 1;
    for (int frame = 0; frame < 60; ++frame)
    {
        INPUTSYS_fetch();
        const int buttons = INPUTSYS_getcontrol(0, 0).buttons;
        presses += (buttons & Button::cross) != 0;
        moves += (buttons & Button::down) != 0;
    }
    EXPECT_EQ(presses, 1);
    EXPECT_EQ(moves, 1 + 6); // at once, then from 0.4 s on ten times a second

    // A match counts what is held. What leaves it is not a press in the menu behind.
    devices.state.keys[kEscape] = 1;
    INPUTSYS_setmode(InputMode::match);
    INPUTSYS_fetch();
    EXPECT_TRUE(INPUTSYS_getcontrol(0, 0).buttons & Button::cross);
    EXPECT_TRUE(INPUTSYS_getcontrol(0, 0).buttons & Button::start);
    INPUTSYS_setmode(InputMode::menu);
    for (int frame = 0; frame < 60; ++frame)
    {
        INPUTSYS_fetch();
        EXPECT_EQ(INPUTSYS_getcontrol(0, 0).buttons, 0); // neither is the direction in which somebody ran
    }
}

TEST(InputSystem, aKeyThatTypesIsNoButtonUntilItComesUp)
{
    TestDevices devices;
    const auto press = [&](std::uint8_t key, bool held, bool types)
    {
        CONTROLLERS_typing = types;
        devices.state.keys[key] = held;
        INPUTSYS_fetch();
        return INPUTSYS_getcontrol(0, 0).buttons;
    };
    EXPECT_EQ(press(kD, true, true), 0);
    EXPECT_EQ(press(kEnter, true, true), Button::cross); // ends the text, and leads to the next screen
    EXPECT_EQ(press(kEnter, false, false), 0);
    EXPECT_EQ(press(kD, true, false), 0);
    press(kD, false, false);
    EXPECT_EQ(press(kD, true, false), Button::cross);
}

TEST(InputSystem, menusTakeOneDirectionFromAStick)
{
    TestDevices devices;
    devices.plug(10);
    INPUTSYS_fetch();
    struct Push
    {
        int x, y; // in percent; y is positive downwards
        int expected;
    };
    constexpr Push kPushes[] = {
        {10, 10, 0},              // a worn stick at rest
        {60, 80, Button::down},   // aslant
        {75, 72, 0},              // the thumb slips
        {10, 45, 0},              // and lets go a little
        {0, 55, 0},               //
        {0, 10, 0},               //
        {0, -55, 0},              // then the stick swings back past its centre
        {0, -100, Button::up},    //
        {-100, -55, Button::left} // rolled on along the rim
    };
    for (const Push& push : kPushes)
    {
        devices.state.pads[0].axes = {std::int16_t(push.x * 327), std::int16_t(push.y * 327)};
        INPUTSYS_fetch();
        EXPECT_EQ(INPUTSYS_getcontrol(0, 1).buttons, push.expected) << push.x << ", " << push.y;
    }
    int steps = 0;
    for (int second = 0; second < 60; ++second)
        for (int frame = 0; frame < 60; ++frame)
        {
            INPUTSYS_fetch();
            steps += INPUTSYS_getcontrol(0, 1).buttons != 0;
        }
    EXPECT_LT(steps, 200); // a throttle that stays where it was pushed
}

TEST(InputSystem, aStickThatIsLetGoIsNotPushedBack)
{
    constexpr int kStep = 258; // a device's reading for one step of a PadBlock
    const struct
    {
        const char* what;
        std::vector<int> pushed, counts; // to the right in each frame, in steps of a PadBlock
    } kCases[] = {
        {"let go", {127, 90, 40, -76, -50, -25, 0}, {127, 90, 40, 0, 0, 0, 0}},
        {"let go after a gentle push", {0, 50, 51, 30, -30, 0}, {0, 50, 51, 30, 0, 0}},
        {"turned round", {127, 30, -40, -110, -50}, {127, 30, 0, -110, -50}},
        {"worn, never quite at its centre", {24, 24, 26, 127, 24, -20}, {0, 0, 26, 127, 0, 0}},
        {"turned round gently", {127, 0, -50, -50, -50, -50, -50}, {127, 0, 0, 0, 0, 0, -50}},
        {"pushed gently a moment later",
         {127, 0, 0, 0, 0, 0, 0, 0, 0, -50},
         {127, 0, 0, 0, 0, 0, 0, 0, 0, -50}},
    };
    for (const auto& expected : kCases)
        for (const int axis : {0, 2})
        {
            TestDevices devices;
            devices.plug(10);
            std::vector<int> counts;
            for (const int push : expected.pushed)
            {
                devices.state.pads[0].axes[std::size_t(axis)] = std::int16_t(push * kStep);
                INPUTSYS_fetch();
                counts.push_back(INPUTSYS_getpadaxis(1, axis) - kStickCentre);
            }
            EXPECT_EQ(counts, expected.counts) << expected.what << ", axis " << axis;
        }
}

TEST(InputSystem, aThumbThatRollsOverADirectionPadPressesOnce)
{
    TestDevices devices;
    devices.plug(10);
    PadDevice& pad = devices.state.pads[0];
    const auto press = [&](bool down, bool right)
    {
        pad.down = down;
        pad.right = right;
        INPUTSYS_fetch();
        return INPUTSYS_getcontrol(0, 1).buttons;
    };
    EXPECT_EQ(press(true, false), Button::down);
    EXPECT_EQ(press(true, true), 0);
    EXPECT_EQ(press(true, false), 0);
    EXPECT_EQ(press(true, true), 0);
    EXPECT_EQ(press(false, true), Button::right); // rolled on
    press(false, false);

    // The way in which somebody ran when a screen came presses nothing there.
    INPUTSYS_setmode(InputMode::match);
    press(true, false);
    EXPECT_EQ(press(true, true), Button::down | Button::right);
    INPUTSYS_setmode(InputMode::menu);
    EXPECT_EQ(press(false, true), 0);
}

TEST(InputSystem, noStepWithoutAFrameAndOthersCannotBreakOurs)
{
    TestDevices devices;
    devices.state.keys[kEnter] = 1;
    bool arrived = false;
    INPUTSYS_setexchange(
        [&](MachineBlock (*readOwn)()) -> std::optional<InputFrame>
        {
            const MachineBlock own = readOwn();
            if (!arrived)
                return std::nullopt;
            InputFrame frame{{own, own}};
            frame.machines[1].pads[0].cameraHeading = -32768;
            return frame;
        });
    EXPECT_FALSE(INPUTSYS_fetch());
    arrived = true;
    EXPECT_TRUE(INPUTSYS_fetch());
    EXPECT_EQ(INPUTSYS_getframe().machines[1].pads[0].cameraHeading, -511);
    EXPECT_TRUE(INPUTSYS_getsnapshot(4).values[8]); // the second machine's first controller: cross
    INPUTSYS_setexchange(nullptr);
}

TEST(InputSystem, controllersWalkBetweenTheSides)
{
    TestDevices devices;
    INPUTSYS_resetsides();
    const auto push = [&](bool PadDevice::*way)
    {
        for (const bool held : {true, false})
        {
            devices.state.pads[0].*way = held;
            INPUTSYS_fetch();
            INPUTSYS_updatesideselect();
        }
        return INPUTSYS_getside(0, 1);
    };
    devices.plug(1);
    EXPECT_EQ(push(&PadDevice::left), InputSide::home);
    EXPECT_EQ(push(&PadDevice::left), InputSide::home);
    EXPECT_EQ(push(&PadDevice::right), InputSide::none);
    EXPECT_EQ(push(&PadDevice::right), InputSide::away);
    EXPECT_EQ(INPUTSYS_getcommonside(0), InputSide::away);
    INPUTSYS_assignside(0, InputSide::home, 0);
    EXPECT_EQ(INPUTSYS_getcommonside(0), InputSide::none);
    INPUTSYS_swapsides();
    EXPECT_EQ(INPUTSYS_getside(0, 0), InputSide::away);

    devices.unplug(1);
    INPUTSYS_fetch();
    INPUTSYS_unassigninactive();
    EXPECT_EQ(INPUTSYS_getside(0, 1), InputSide::none);

    INPUTSYS_resetsides();
    for (int i = 0; i < 12; ++i)
        EXPECT_EQ(INPUTSYS_assignside(i / 4, InputSide::home, i % 4), i < 10);
    INPUTSYS_resetsides();
}

TEST(PadSnapshot, sticksAndCrossesSteerAlike)
{
    TestDevices devices;
    devices.plug(1);
    PadDevice& pad = devices.state.pads[0];
    using Values = std::array<std::int16_t, 4>;
    const auto stick = [&]
    {
        INPUTSYS_fetch();
        const PadSnapshot snapshot = INPUTSYS_getsnapshot(1);
        return std::pair(
            Values{snapshot.values[0], snapshot.values[1], snapshot.values[2], snapshot.values[3]},
            snapshot.values[23]);
    };
    pad.axes = {32767, -32768, 0, 32767};
    EXPECT_EQ(stick(), std::pair(Values({128, 128, 0, -127}), std::int16_t(4)));
    pad.left = pad.up = true;
    EXPECT_EQ(stick(), std::pair(Values({-1, 1, 0, -1}), std::int16_t(3)));

    // From a camera at the pitch's +x side, the stick pushed up leads towards -x.
    CONTROLLERS_setcameraheading(0.25f);
    INPUTSYS_fetch();
    EXPECT_EQ(INPUTSYS_getsnapshot(1).values[22], 512); // + a quarter turn for the stick: -0.25, which is -x
    CONTROLLERS_setcameraheading(0);
}
