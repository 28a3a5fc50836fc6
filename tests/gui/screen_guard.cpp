#include "gui/host/screen_guard.h"
#include "input/devices.h"
#include "input/machines.h"

#include <gtest/gtest.h>

TEST(ScreenGuard, holdsForPeopleWhoseTurnItIsNow)
{
    TestDevices devices;
    SCREENGUARD_end();
    FE_menuMachine = 1;
    EXPECT_TRUE(SCREENGUARD_isOn());
    SCREENGUARD_step();
    EXPECT_TRUE(SCREENGUARD_isOn());
    FE_menuMachine = 0;
    SCREENGUARD_end();
}

TEST(ScreenGuard, letsThroughWhoeverHasAsked)
{
    TestDevices devices;
    constexpr int kAsker = 2;
    SCREENGUARD_begin();
    SCREENGUARD_letThrough(kAsker);
    for (int controller = 0; controller < kPadsOfMachine; ++controller)
        EXPECT_EQ(SCREENGUARD_stops(controller), controller != kAsker);
    SCREENGUARD_begin(); // another screen, for which nobody has asked
    EXPECT_TRUE(SCREENGUARD_stops(kAsker));
    SCREENGUARD_end();
    EXPECT_FALSE(SCREENGUARD_stops(0));
}

TEST(ScreenGuard, lastsUntilSomebodyCanHaveSeenTheScreen)
{
    constexpr int kFramesToSee = 45, kFramesBetweenLetters = 12, kLongest = 600;
    const struct
    {
        const char* what;
        bool isWriting; // when the screen comes
        std::string typed;
        int lastThatCounts; // of these letters, from 1: it begins the time anew
    } kCases[] = {
        {"a screen over a match", false, "dddd", 0},
        {"a screen that covers a chat", true, "", 0},
        {"somebody writes on", true, "a match", 7},
        {"somebody has stopped writing, and presses a button", true, "adddddddd", 2},
    };
    for (const auto& expected : kCases)
    {
        TestDevices devices;
        CONTROLLERS_typing = expected.isWriting;
        SCREENGUARD_begin();
        CONTROLLERS_typing = false; // the new screen takes no text
        int frames = 0;
        for (; SCREENGUARD_isOn() && frames < kLongest; ++frames)
        {
            const std::size_t letter = std::size_t(frames / kFramesBetweenLetters);
            devices.state.typed.clear();
            if (frames % kFramesBetweenLetters == 0 && letter < expected.typed.size())
                devices.state.typed = char32_t(expected.typed[letter]);
            INPUTSYS_fetch();
            SCREENGUARD_step();
        }
        const int before =
            expected.lastThatCounts ? (expected.lastThatCounts - 1) * kFramesBetweenLetters + 1 : 0;
        EXPECT_EQ(frames, before + kFramesToSee) << expected.what;
    }
}
