// The match's set-up and the small render modules, in a real match on a device that draws nothing.

#include "ai/team/messages.h"
#include "file/config.h"
#include "file/loader.h"
#include "lab/view/shown_match.h"
#include "match/core/actors.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/line_up/line_up.h"
#include "match/line_up/sheet.h"
#include "match/pitch/conditions.h"
#include "platform/gpu/fake.h"
#include "pres/cut_scene/engine.h"
#include "pres/hud/hud.h"
#include "qvgl/display/device_state.h"
#include "render/format/binding_table.h"
#include "render/frame/projection.h"
#include "render/frame/renderer.h"
#include "render/frame/view_volume.h"
#include "render/match/driver.h"
#include "render/match/frame_capture.h"
#include "render/match/kits.h"
#include "render/match/scene_setup.h"
#include "render/match/scene_update.h"
#include "render/modules/crowd.h"
#include "render/modules/score_clock.h"
#include "render/scene/model_set.h"
#include "system/settings.h"

#include <gtest/gtest.h>

namespace
{

class MatchPicture : public testing::Test
{
protected:
    void SetUp() override { ASSERT_TRUE(Lab::startMatchRenderer({}, std::make_unique<FakeGpuSystem>())); }
    void TearDown() override
    {
        shown.reset();
        SGR_shutdown();
        CONFIG_load({});
        gMatchSetup = {};
    }
    bool enter(const std::vector<std::string>& settings = {})
    {
        return bool(shown = Lab::ShownMatch::enter(settings));
    }

    std::unique_ptr<Lab::ShownMatch> shown;
};

TEST_F(MatchPicture, settingsChooseModelLightAndWeather)
{
    using enum LightCode;
    ASSERT_TRUE(enter());
    const struct
    {
        int stadium, lighting, weather, forcedModel;
        int model;
        LightCode light;
    } cases[] = {{43, 0, 1, 0, 200, sun}, // no rain from a clear sky
                 {43, 1, 0, 0, 250, overcast}, {43, 1, 1, 0, 250, rain},    {43, 2, 1, 0, 300, nightRain},
                 {43, 3, 1, 0, 350, sunset},   {43, 0, 0, 301, 301, night}, {999, 2, 1, 0, 222, sun},
                 {43, 9, 1, 0, 222, sun},      {43, 2, 0, 7, 222, sun}};
    for (const auto& [stadium, lighting, weather, forcedModel, model, light] : cases)
    {
        VAR_setint("STADIUM", stadium);
        VAR_setint("LIGHTING", lighting);
        VAR_setint("OPTIONS/WEATHER", weather);
        VAR_setint("STADIUM_MODEL", forcedModel);
        const MatchConditions conditions = RM_setupWeather();
        EXPECT_EQ(conditions.stadiumModel, model);
        EXPECT_EQ(RM_lightCodeOf(conditions), light) << model;
        EXPECT_EQ(VAR_getint("OPTIONS/WEATHER"), light == rain || light == nightRain) << model;
    }
}

TEST_F(MatchPicture, aMissingSceneRefusesTheMatch)
{
    EXPECT_FALSE(enter({"USER_DEFINED_SCENE=data/nowhere.cs"}));
    EXPECT_FALSE(RM_hasScene());
    EXPECT_TRUE(enter());
}

TEST_F(MatchPicture, kitsGetWetAtTheIntervalOfARainyMatch)
{
    ASSERT_TRUE(enter({"LIGHTING=1", "OPTIONS/WEATHER=1"}));
    TEAMSHEET_get(0).wetKit = TEAMSHEET_get(1).wetKit = 1;
    EVENT_post(GameEvent::matchScreenShown, ScreenEvent{MatchScreen::pause});
    EXPECT_EQ(RM_getOutfieldKit(1).nDryWet, 0);
    EVENT_post(GameEvent::matchScreenShown, ScreenEvent{MatchScreen::periodBreak});
    EXPECT_EQ(RM_getOutfieldKit(1).nDryWet, 1);
}

TEST_F(MatchPicture, everySideHasBanners)
{
    ASSERT_TRUE(enter());
    const auto fileOf = [](int side)
    {
        const SceneStadium& stadium = gMatchSetup.stadium;
        return "banners/side_" + std::to_string(stadium.nBanner[side]) + "_" +
               std::to_string(stadium.nBannerColour[side][0]) + "_" +
               std::to_string(stadium.nBannerColour[side][1]) + ".fsh";
    };
    const std::string nations = fileOf(0);
    TEAMSHEET_get(0).genericKitId = 0; // as the sides have that a user puts together
    RM_setupPitchAndCrowd();
    EXPECT_NE(fileOf(0), nations);
    for (const std::string& file : {nations, fileOf(0), fileOf(1)})
        EXPECT_TRUE(System::AsynchLoader::get().fileExists(file)) << file;
}

TEST_F(MatchPicture, recordsFollowTheirPlayersAfterASendingOff)
{
    ASSERT_TRUE(enter());
    shown->step(600);
    MatchTeam& home = match().teams[0];
    LINEUP_removePlayer(home, *home.players[3]);
    shown->step();
    shown->draw();
    EXPECT_EQ(std::ranges::count(gMatchSetup.player, 1, &ScenePlayer::bOnField), kScenePeople - 1);
    for (const PlayerRef player : home.onPitch())
    {
        const ScenePlayer& person = gMatchSetup.player[player.number()];
        EXPECT_EQ(person.playerId, player->id);
        EXPECT_LT(VEC3_distance(person.position, PLAYER_getPosition(*player)), 0.01f);
    }

    // The HUD's messages name players by their slots, which have moved.
    const PlayerRef moved = home.players[5];
    static std::string name;
    gHudObserver = [](HudElementId element, const HudItem& item, HudBox)
    {
        if (item.isText() && (element == HudElementId::nameBarLeft || element == HudElementId::nameBarRight))
            name = item.text;
    };
    match().state.playState = PlayState::open;
    AIMSG_post(moved, 1, AiMessageType::playerPanel, 0, 0, 0, 0);
    shown->draw();
    gHudObserver = nullptr;
    EXPECT_EQ(name, TEAMSHEET_findById(0, moved->id).displayName);
}

TEST_F(MatchPicture, aCutSceneShowsItsNamesOnRequest)
{
    shown = Lab::ShownMatch::enter({}, Lab::ShownMatch::kSeed, Lab::Presentation::full);
    ASSERT_TRUE(shown);
    while (NIS_currentMoment().shot.empty())
        shown->step();
    const auto countPolygons = [&]
    {
        shown->draw();
        return QVGL::GetStatPolygons();
    };
    const std::uint32_t withoutNames = countPolygons();
    VAR_setint("DEBUG_SHOW_NIS_INFO", 1);
    const SceneMoment moment = NIS_currentMoment();
    EXPECT_EQ(countPolygons() - withoutNames,
              2 * (std::string("Script: Sequence: ") + moment.script + moment.shot).size());
}

TEST_F(MatchPicture, whoeverReplacesADismissedKeeperWearsHisKit)
{
    ASSERT_TRUE(enter());
    shown->step(600);
    MatchTeam& home = match().teams[0];
    LINEUP_removePlayer(home, *home.players[0]);
    shown->step();
    shown->draw();
    EXPECT_EQ(RM_getPersonOfActor(0).playerId, home.players[0]->id);
    EXPECT_EQ(RM_getPersonOfActor(0).kit, SceneKitIndex::homeKeeper);
}

TEST_F(MatchPicture, officialsDontWearBlackAgainstANavySide)
{
    constexpr int kTurquoiseKit = 6079, kNavyTeam = 1336;
    ASSERT_TRUE(enter({"HOME_TEAM=" + std::to_string(kNavyTeam)}));
    for (int draw = 0; draw < 8; ++draw)
    {
        RM_setupKits();
        EXPECT_EQ(RM_getKit(SceneKitIndex::officials).kitID, kTurquoiseKit);
    }
}

TEST_F(MatchPicture, aGoalMovesOneCrowdAndCalmsTheOther)
{
    ASSERT_TRUE(enter());
    while (match().state.playState != PlayState::open)
        shown->step();
    EVENT_post(GameEvent::postHit, FrameHitEvent{});
    EVENT_post(GameEvent::goalByTeam0);
    shown->step(210);
    EXPECT_TRUE(RM_isCrowdExcited(0));
    EXPECT_FALSE(RM_isCrowdExcited(1));
    const auto frameOf = [](int side)
    {
        return std::string(
            TextureCodeText(TextureCode(gMatchSetup.crowd.group[side].nAnimationFrame[1])).c_str());
    };
    EXPECT_TRUE(frameOf(0) >= "hi00" && frameOf(0) <= "hi09") << frameOf(0);
    EXPECT_TRUE(frameOf(1) >= "lo00" && frameOf(1) <= "lo03") << frameOf(1);
}

TEST_F(MatchPicture, boardsScrollOnePageAndRest)
{
    ASSERT_TRUE(enter());
    const Model& stadium = *SGR_getModel(*SGR_findModelSet("std"), "sta")->model;
    const auto symbol =
        std::ranges::find_if(stadium.GetSymbols(), [](const ModelSymbol& candidate)
                             { return System::matchesWildcard("*::*::UVOffset0", candidate.name.get()); });
    ASSERT_NE(symbol, stadium.GetSymbols().end());
    shown->step();
    shown->draw();
    const int start = match().state.clock.frame;
    for (const auto& [frame, page] : {std::pair{60, 0.5f}, {121, 1}, {900, 1}, {901, 1}, {961, 1.5f}})
    {
        while (match().state.clock.frame < start + frame)
            shown->step();
        shown->draw();
        EXPECT_NEAR(symbol->items<Vector4>()[0].y * 3, page, 0.01f) << frame;
    }
}

TEST_F(MatchPicture, aRollingBallTurnsForwards)
{
    ASSERT_TRUE(enter());
    const BallState& ball = match().ball;
    for (int rolling = 0; rolling < 30; shown->step())
        rolling = !ball.possessor && ball.position.y < 1 && ball.horizontalSpeed > 3 ? rolling + 1 : 0;
    Matrix44 before = gMatchSetup.ball.transform;
    before.Invert();
    const Vector3 top = MAT4_transformpoint(gMatchSetup.ball.position + Vector3{0, 1, 0}, before);
    RM_updateScene(6554);
    const Vector3 moved = MAT4_transformpoint(top, gMatchSetup.ball.transform) - gMatchSetup.ball.position;
    EXPECT_GT(moved.x * ball.velocity.x + moved.z * ball.velocity.z, 0);
}

TEST_F(MatchPicture, aCaughtBallGlidesIntoTheHands)
{
    ASSERT_TRUE(enter());
    constexpr float flight = 150, hands = 130, mostAtOnce = 5;
    BallState& ball = match().ball;
    const auto shownHeight = [&](float height, bool held)
    {
        ball.position = {0, height, 0};
        ball.held = held;
        return RM_captureFrameState(nullptr, false).ballPosition.y;
    };
    float last = 0;
    for (int step = 0; step < 2; step++)
        last = shownHeight(flight, false);
    for (int step = 0; step < 20; step++)
    {
        const float now = shownHeight(hands, true);
        EXPECT_NEAR(last, now, mostAtOnce) << step;
        last = now;
    }
    EXPECT_EQ(last, hands);
    EXPECT_EQ(shownHeight(flight, false), flight);
}

TEST_F(MatchPicture, clockAndScoreTexts)
{
    const struct
    {
        int seconds, home, away;
        const char *time, *score;
    } cases[] = {{307, 3, 1, "5:07", " 3 - 1 "},
                 {3599, 123, 0, "59:59", "99 - 0 "},
                 {6000, 0, 10, "100:00", " 0 - 10"}};
    SGR::ModelSet set;
    SCENEBIND_lookup("RMCLOCK_init")->function(set, nullptr);
    for (const auto& [seconds, home, away, time, score] : cases)
    {
        gMatchSetup.presentation = {
            .scoreShown = 1, .elapsedSeconds = seconds, .teams = {{"", home}, {"", away}}};
        SCENEBIND_lookup("RMCLOCK_render")->function(set, nullptr);
        EXPECT_EQ(RMCLOCK_getTexts().time, time);
        EXPECT_EQ(RMCLOCK_getTexts().combined, score);
    }
}

TEST_F(MatchPicture, shadowsFallAwayFromTheLight)
{
    const struct
    {
        bool night;
        Vector3 light, shadowOfHead;
    } cases[] = {{false, {1, 2, 0}, {50, 0, 0}},
                 {true, {100, 1000, 500}, {100, 0, -50}},
                 {false, {}, {100, 0, 0}},          // no shadow file
                 {true, {900, 0, 0}, {100, 0, 0}}}; // a lamp on the ground
    for (const auto& [night, light, shadowOfHead] : cases)
    {
        gMatchSetup.isNight = night;
        gMatchSetup.lighting.shadowLights[2] = light;
        EXPECT_LT(VEC3_distance(MAT4_transformpoint({0, 100, 0}, RM_shadowProjection(2, {100, 0, 0})),
                                shadowOfHead),
                  0.01f);
    }
}

TEST_F(MatchPicture, boxesOutsideTheViewAreCulled)
{
    SGR_beginFrame(FrameClear::no);
    SGR_setViewMatrix(DEBUGCAM_makeview({{0, 0, 1000}}));
    SGR_setPerspective({90, 10, 2000});
    const ViewPlanes planes = KivAuxComputeViewPlanes();
    EXPECT_TRUE(KivAuxBoxVisible(planes, {-9000, -1, -1}, {9000, 1, 1})); // no corner is in view
    EXPECT_TRUE(KivAuxBoxVisible(planes, {990, 0, 0}, {1100, 1, 1}));
    EXPECT_FALSE(KivAuxBoxVisible(planes, {1010, 0, 0}, {1100, 1, 1}));
    EXPECT_FALSE(KivAuxBoxVisible(planes, {0, 760, 0}, {1, 800, 1}));
    EXPECT_FALSE(KivAuxBoxVisible(planes, {0, 0, 995}, {1, 1, 3000}));
    EXPECT_FALSE(KivAuxBoxVisible(planes, {0, 0, -2000}, {1, 1, -1010}));
}

TEST(Text, aNameIsCutBetweenCharacters)
{
    char field[4];
    System::copyUtf8(field, "aböc");
    EXPECT_STREQ(field, "ab");
}

} // namespace
