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
        {0, -55, Button::up},     //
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
