#include "forge/hud/hud.h"
#include "match/core/match.h"
#include "match/restarts/kick_displays.h"
#include "pres/hud/field_indicators.h"
#include "pres/hud/layout.h"
#include "render/scene/match_setup.h"
#include "system/memory.h"

#include <gtest/gtest.h>

namespace
{

TEST(Hud, AnchorsKeepToTheirEdgesAndTheHudFollowsSmallAndLargeScreens)
{
    struct Case
    {
        int width, height;
        HudPoint anchor, expected; // the second in screen pixels
    };
    for (const Case& c : {Case{1024, 768, {-200, -200}, {120, 728}}, Case{1024, 768, {0, 0}, {512, 240}},
                          Case{1024, 768, {0, -150}, {512, 678}}, Case{1024, 768, {200, 200}, {904, 40}},
                          Case{2048, 1536, {-200, -200}, {240, 1456}}, Case{720, 360, {200, 200}, {630, 30}}})
    {
        const HudScreen screen = HUD_measureScreen(c.width, c.height, {20, 20, c.width - 40, c.height - 40});
        const HudPoint at = HUD_placeAnchor(c.anchor, screen);
        EXPECT_EQ(at.x * screen.scale, c.expected.x);
        EXPECT_EQ(at.y * screen.scale, c.expected.y);
    }
}

TEST(Hud, TheSpinningBallShowsWhileAFreeKickIsAimed)
{
    const ScenePresentation before = gMatchSetup.presentation;
    ScenePresentation& shown = gMatchSetup.presentation;
    struct Case
    {
        MeterPhase phase;
        bool popups, replay, halted, expected;
    };
    for (const Case& c : {Case{MeterPhase::aiming, true, false, false, true},
                          Case{MeterPhase::none, true, false, false, false},
                          Case{MeterPhase::rising, false, false, false, false},
                          Case{MeterPhase::rising, true, true, false, false},
                          Case{MeterPhase::rising, true, false, true, false}})
    {
        match().freeKickAim.phase = c.phase;
        match().state.flags = c.halted * kMatchHalted;
        shown.popupsAllowed = c.popups;
        shown.replayState = c.replay;
        HUD_updateBallAimMarker();
        EXPECT_EQ(gMatchSetup.ball.bEnableHUD, c.expected);
    }
    match().freeKickAim = {};
    match().state.flags = 0;
    gMatchSetup.presentation = before;
}

TEST(Hud, AFileGivesItsGroupsAndNamesWhatItLacks)
{
    const std::vector<std::byte> written =
        Forge::compileHud("group HD_CLOCK 20 30\n"
                          "  quad 7 0 0 10 4 fill FF0000FF times 2 across 12\n"
                          "group hd_powerr 620 30 mirrors HD_CLOCK\n",
                          "test");
    const auto load = [&](std::size_t length, std::string& message)
    {
        auto* const file = static_cast<std::byte*>(MEM_alloc("test", length));
        std::copy_n(written.begin(), length, file);
        testing::internal::CaptureStdout();
        const HudLayout layout = HUD_onFileLoaded({file, length});
        message = testing::internal::GetCapturedStdout();
        MEM_free(file);
        return layout;
    };
    std::string message;
    const HudElement mirrored = load(written.size(), message).elements[std::size_t(HudElementId::powerRight)];
    ASSERT_EQ(mirrored.primitives.size(), 2u);
    EXPECT_EQ(mirrored.anchor.x, 300);
    EXPECT_EQ(mirrored.primitives[1].id, 8);
    EXPECT_EQ(mirrored.primitives[1].x, -17);
    EXPECT_TRUE(message.find("hd_sniper") != message.npos && message.find("hd_clock") == message.npos)
        << message;

    EXPECT_TRUE(load(written.size() - 64, message).textureCodes.empty());
    EXPECT_NE(message.find("indctors.hud is damaged"), message.npos);
}

} // namespace
