#include "platform/devices.h"
#include "platform/window.h"

#include <SDL.h>
#include <gtest/gtest.h>

// The real road from the system's events and pads; the pad is one that the system only pretends to have.
TEST(Devices, shortPressesCountAndPadsComeAndGo)
{
    WINDOW_useNoScreen();
    const auto window = WINDOW_open("test", 640, 480, WindowStyle::framed);
    ASSERT_TRUE(window);
    // Pads must work although this window has no focus.
    SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1");
    PLATFORM_openDevices();
    PLATFORM_readDevices();

    SDL_Event event{};
    event.type = SDL_KEYDOWN;
    event.key.keysym.scancode = SDL_SCANCODE_RCTRL;
    SDL_PushEvent(&event);
    event = {};
    event.type = SDL_TEXTINPUT;
    std::strcpy(event.text.text, "\xC3\xA9\xE2\x82\xAC"); // e with an accent, the euro sign
    SDL_PushEvent(&event);
    WINDOW_pump();
    EXPECT_EQ(PLATFORM_readDevices().keys[157], 1);
    EXPECT_EQ(PLATFORM_readDevices().keys[157], 0);
    event.type = SDL_TEXTINPUT;
    SDL_PushEvent(&event);
    EXPECT_EQ(PLATFORM_readDevices().typed, U"\u00E9\u20AC");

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
        SDL_JoystickUpdate();
    }
    SDL_JoystickSetVirtualAxis(pad, SDL_CONTROLLER_AXIS_TRIGGERRIGHT, 32767);
    SDL_JoystickUpdate();
    EXPECT_EQ(PLATFORM_readDevices().pads.back().buttons, 0b1000'0100u);
    EXPECT_EQ(PLATFORM_readDevices().pads.back().buttons, 0b1000'0000u);

    SDL_JoystickDetachVirtual(device);
    WINDOW_pump();
    EXPECT_EQ(PLATFORM_readDevices().pads.size(), padsBefore);
    PLATFORM_closeDevices();
}
