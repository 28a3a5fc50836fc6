/*
 * Checks the names shown for a pad's buttons after the player has swapped some of them. Swaps
 * change the names for play, not for menus.
 */
#include "pres/hud/button_names.h"

#include "input/devices.h"
#include "pres/hud/text_atlas.h"

#include <gtest/gtest.h>

TEST(ButtonNames, followThePlayersChoiceAndThePadsLayout)
{
    constexpr int kPad = 1, kCircleAction = 1, kUpperButton = 1, kShoulder = 5;
    TestDevices devices;
    devices.plug(7);
    // The plugged pad has to be fetched before its buttons can be named.
    INPUTSYS_fetch();
    const auto name = [](Button::Mask button, ButtonUse use)
    { return HUD_nameButton(HUD_findButton(kPad, button, use), NameLength::cap); };
    EXPECT_EQ(name(Button::circle, ButtonUse::play), kPadButtonPictures[1]);
    // A swap is an exchange: circle takes the upper button, and triangle gets the one circle had.
    INPUTSYS_swappadmapping(kUpperButton, kCircleAction, kStandardPadClass);
    EXPECT_EQ(name(Button::circle, ButtonUse::play), kPadButtonPictures[0]);
    EXPECT_EQ(name(Button::triangle, ButtonUse::play), kPadButtonPictures[1]);
    EXPECT_EQ(name(Button::circle, ButtonUse::menu), kPadButtonPictures[1]);
    INPUTSYS_swappadmapping(kShoulder, kCircleAction, kStandardPadClass);
    EXPECT_EQ(name(Button::circle, ButtonUse::play), "L1");
    EXPECT_EQ(name(Button::start, ButtonUse::play), "Start");

    // Without the standard layout a button is named by its number, counted from one.
    devices.state.pads[0].standard = false; // nobody knows where its third button is
    EXPECT_EQ(name(Button::cross, ButtonUse::play), "3");
}
