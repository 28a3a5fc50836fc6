#include "platform/devices.h"
#include "platform/window.h"

#include <SDL.h>
#include <gtest/gtest.h>

// The real road from the system's events and pads; the pads are ones that the system only pretends to have.
class Devices : public testing::Test
{
protected:
    void SetUp() override
    {
        WINDOW_useNoScreen();
        m_window = WINDOW_open("test", 640, 480, WindowStyle::framed);
        ASSERT_TRUE(m_window);
        // Pads must work although this window has no focus.
        SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1");
        PLATFORM_openDevices();
        PLATFORM_readDevices();
    }
    void TearDown() override { PLATFORM_closeDevices(); }

private:
    std::unique_ptr<Window> m_window;
};

TEST_F(Devices, shortPressesCountAndPadsComeAndGo)
{
    SDL_Event event{};
    event.type = SDL_KEYDOWN;
    event.key.keysym.scancode = SDL_SCANCODE_RCTRL;
    SDL_PushEvent(&event);
    WINDOW_pump();
    EXPECT_EQ(PLATFORM_readDevices().keys[157], 1);
    EXPECT_EQ(PLATFORM_readDevices().keys[157], 0);

    const std::size_t padsBefore = PLATFORM_readDevices().pads.size();
    const int device = SDL_JoystickAttachVirtual(SDL_JOYSTICK_TYPE_GAMECONTROLLER, 6, 15, 0);
    ASSERT_GE(device, 0) << SDL_GetError();
    WINDOW_pump();
    ASSERT_EQ(PLATFORM_readDevices().pads.size(), padsBefore + 1);
    const int id = PLATFORM_readDevices().pads.back().id;
    SDL_Joystick* pad = SDL_JoystickFromInstanceID(id);
    for (const Uint8 held : {1, 0}) // between two readings
    {
        SDL_JoystickSetVirtualButton(pad, SDL_CONTROLLER_BUTTON_A, held);
        SDL_JoystickSetVirtualButton(pad, SDL_CONTROLLER_BUTTON_DPAD_LEFT, held);
        SDL_JoystickUpdate();
    }
    SDL_JoystickSetVirtualAxis(pad, SDL_CONTROLLER_AXIS_TRIGGERRIGHT, 32767);
    SDL_JoystickUpdate();
    const PadDevice tapped = PLATFORM_readDevices().pads.back(),
                    released = PLATFORM_readDevices().pads.back();
    EXPECT_EQ(tapped.buttons, 0b1000'0100u);
    EXPECT_EQ(released.buttons, 0b1000'0000u);
    EXPECT_TRUE(tapped.left && !released.left);
    // A finger that trembles on a trigger, just where it begins to count
    int presses = 0;
    std::uint32_t held = released.buttons;
    for (const int pulled : {0, 11900, 12100, 11900, 12100, 11900})
    {
        SDL_JoystickSetVirtualAxis(pad, SDL_CONTROLLER_AXIS_TRIGGERRIGHT, Sint16(2 * pulled - 32768));
        SDL_JoystickUpdate();
        const std::uint32_t before = std::exchange(held, PLATFORM_readDevices().pads.back().buttons);
        presses += held > before;
    }
    EXPECT_EQ(presses, 1);

    SDL_JoystickDetachVirtual(device);
    WINDOW_pump();
    EXPECT_EQ(PLATFORM_readDevices().pads.size(), padsBefore);
}

TEST_F(Devices, typedTextIsReadOnce)
{
    // Newer systems have SDL 3 behind the interface of SDL 2, which then gives patch numbers from 50 on. It
    // crashes on a text event that a program has made.
    constexpr int kFirstPatchOnSdl3 = 50;
    SDL_version version;
    SDL_GetVersion(&version);
    if (version.patch >= kFirstPatchOnSdl3)
        GTEST_SKIP();
    SDL_Event event{};
    event.type = SDL_TEXTINPUT;
    std::strcpy(event.text.text, "\xC3\xA9\xE2\x82\xAC"); // e with an accent, the euro sign
    SDL_PushEvent(&event);
    EXPECT_EQ(PLATFORM_readDevices().typed, U"\u00E9\u20AC");
    EXPECT_EQ(PLATFORM_readDevices().typed, U"");
}

// A steering wheel whose second axis is a pedal, which rests at its end.
struct Wheel
{
    static constexpr Sint16 kPressed = -32768, kReleased = 32767;

    SDL_JoystickID id = -1;
    Sint16 turned = 0, pedal = kReleased;

    static void update(void* self)
    {
        const Wheel& wheel = *static_cast<Wheel*>(self);
        if (SDL_Joystick* const joystick = SDL_JoystickFromInstanceID(wheel.id))
        {
            SDL_JoystickSetVirtualAxis(joystick, 0, wheel.turned);
            SDL_JoystickSetVirtualAxis(joystick, 1, wheel.pedal);
        }
    }
};

TEST_F(Devices, aPedalIsNoStick)
{
    for (const auto type : {SDL_JOYSTICK_TYPE_WHEEL, SDL_JOYSTICK_TYPE_GAMECONTROLLER})
    {
        Wheel wheel;
        SDL_VirtualJoystickDesc description{};
        description.version = SDL_VIRTUAL_JOYSTICK_DESC_VERSION;
        description.type = Uint16(type);
        description.naxes = 6;
        description.nbuttons = 15;
        description.userdata = &wheel;
        description.Update = Wheel::update;
        const int device = SDL_JoystickAttachVirtualEx(&description);
        ASSERT_GE(device, 0) << SDL_GetError();
        wheel.id = SDL_JoystickGetDeviceInstanceID(device);

        // Returns both axes after so many readings with the pedal there.
        const auto hold = [&](Sint16 pedal, int readings)
        {
            wheel.pedal = pedal;
            std::array<std::int16_t, 2> axes{};
            while (readings-- > 0)
            {
                WINDOW_pump();
                const PadDevice& pad = PLATFORM_readDevices().pads.back();
                EXPECT_EQ(pad.standard, type == SDL_JOYSTICK_TYPE_GAMECONTROLLER);
                axes = {pad.axes[0], pad.axes[1]};
            }
            return axes;
        };
        using Axes = std::array<std::int16_t, 2>;
        EXPECT_EQ(hold(Wheel::kReleased, 50), Axes({0, 0}));
        wheel.turned = 20000;
        EXPECT_EQ(hold(0, 5), Axes({20000, 0})); // on its way
        EXPECT_EQ(hold(Wheel::kPressed, 50), Axes({20000, 0}));
        EXPECT_EQ(hold(Wheel::kReleased, 50), Axes({20000, 0}));
        // A stick that somebody was holding when it was plugged in comes back to its centre.
        hold(300, 50);
        EXPECT_EQ(hold(Wheel::kReleased, 1), Axes({20000, Wheel::kReleased}));
        SDL_JoystickDetachVirtual(device);
        WINDOW_pump();
        PLATFORM_readDevices();
    }
}
