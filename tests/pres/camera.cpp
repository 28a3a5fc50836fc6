/*
 * Tests the cameras from their text descriptions to the picture of a running match. Texts are
 * compiled to bytes, parsed into a library of entries and evaluated for a point. The Camera
 * fixture enters a headless match and advances the camera step by step, counting cut events on the
 * way. Shots, styles and subjects are set first and show their effect in the steps that follow.
 * Entries, settings and the view matrix are shared state, so tests clear or set what they depend
 * on.
 */
#include "pres/camera/camera.h"
#include "forge/cameras/cameras.h"
#include "forge/forge.h"
#include "forge/motion/skeleton.h"
#include "lab/camera/projection.h"
#include "lab/match/headless_match.h"
#include "match/core/actors.h"
#include "match/core/events.h"
#include "match/core/hooks.h"
#include "match/rules/state.h"
#include "pres/camera/lens.h"
#include "render/frame/projection.h"
#include "system/settings.h"

#include <gtest/gtest.h>

namespace
{

// The name given here heads the compiler's messages, which is how the faulty texts below are found
// by line.
std::vector<std::byte> compile(const std::string& text)
{
    return Forge::compileCameras(text, "test", {4000, 6000});
}

// The entry "close" takes its offset from "follows" and replaces only the framing.
constexpr const char* kThreeKinds = R"(fov = 30
fixed "follows"
    offset = 10, 5, 0
framed "close" like "follows"
    frame = 4
    third.x = 1
grid "glides"
    eye = W + back, 20, z / 2
    target = clamp(x, -10, 10), 0, z
    back = 2 * (3 + 2)
)";

TEST(CameraLibrary, EvaluatesEachKindOfEntry)
{
    using Motion::kUnitsPerMetre;
    PRES_freeDataFiles();
    ASSERT_TRUE(PRES_parseDataFile(compile(kThreeKinds), "test"));
    const Vector3 point{1500, 0, -700};

    const CameraView follows = PRES_evaluateEntry(PRES_findEntry("follows"), point);
    EXPECT_LT(VEC3_distance(follows.position, point + Vector3{10, 5, 0} * kUnitsPerMetre), 0.01f);
    EXPECT_NEAR(follows.heading, CAMERA_degrees(90), 1e-5);

    const CameraView close = PRES_evaluateEntry(PRES_findEntry("close"), point);
    EXPECT_NEAR(Lab::project(close, point)->x, 1 / 3.0, 0.01);
    // The frame of 4 m replaces the 30 degrees set at the top: half of it, 2 m, seen from
    // hypot(10, 5) = 11.18 m gives an angle of about 20.3 degrees.
    EXPECT_NEAR(close.fieldOfView, 2 * std::atan(2 / std::hypot(10, 5)), 1e-4);

    const CameraView glides = PRES_evaluateEntry(PRES_findEntry("glides"), point);
    // W is half of the 4000 given to the compiler and back is 2 * (3 + 2) = 10 m; z / 2 is -700 /
    // 2 = -350.
    EXPECT_LT(VEC3_distance(glides.position, {2000 + 10 * kUnitsPerMetre, 20 * kUnitsPerMetre, -350}), 1);
    // The point's x of 1500 lies beyond the clamp, so the target stops at 10 m.
    EXPECT_LT(VEC3_distance(glides.target, {10 * kUnitsPerMetre, 0, -700}), 1);
    // An unknown name leaves the last view standing. Evaluated for this point, "glides" itself
    // would have z = 0 instead of -350.
    EXPECT_EQ(PRES_evaluateEntry(PRES_findEntry("absent"), {}).position, glides.position);
}

TEST(CameraLibrary, RefusesDamagedFilesWholeAndFaultyTextsByLine)
{
    // Entries of an earlier test would spoil the count of 0 expected below.
    PRES_freeDataFiles();
    const std::vector<std::byte> file = compile(kThreeKinds);
    // Keeps the messages about the damaged files out of the test's output.
    testing::internal::CaptureStdout();
    for (const std::size_t length : {std::size_t(3), std::size_t(100), std::size_t(400), file.size() - 1})
        EXPECT_FALSE(PRES_parseDataFile(std::span(file).first(length), "test")) << length;
    testing::internal::GetCapturedStdout();
    EXPECT_EQ(PRES_entryCount(), 0);

    // In turn: a value that needs itself, an open bracket, an unknown name, a division by zero,
    // two values for one, and no equals sign. Each is put on the third line, hence "test:3".
    for (const char* line :
         {"fov = fov + 1", "fov = (1", "fov = wide", "fov = 1 / 0", "fov = 1, 2", "fov 30"})
        try
        {
            compile("fixed \"a\"\n eye = 1, 2, 3\n" + std::string(line));
            ADD_FAILURE() << line;
        }
        catch (const Forge::Error& error)
        {
            EXPECT_TRUE(std::string_view(error.what()).starts_with("test:3")) << error.what();
        }
}

class Camera : public testing::Test
{
protected:
    void SetUp() override
    {
        m_match = Lab::HeadlessMatch::enter({});
        m_match->start(1);
        CAMERA_setShot(CameraShot::matchFacts, ShotChange::cut);
        run(1);
        // The cut into the first shot is over by now, so tests count from zero.
        s_cuts = 0;
        EVENT_register(GameEvent::cameraCut, [](GameEvent, const EventPayload&) { s_cuts++; });
    }
    // Returns where the camera is after the last step.
    static Vector3 run(int steps)
    {
        for (int step = 0; step < steps; step++)
            CAMERA_step(kCameraStepTime);
        return CAMERA_state()->position;
    }

    // Static because the event handler captures nothing and so cannot reach the fixture.
    static inline int s_cuts = 0;
    std::unique_ptr<Lab::HeadlessMatch> m_match;
};

TEST_F(Camera, CutsAtOnceAndBlendsOverTheGivenTime)
{
    const Vector3 start = run(1);
    ASSERT_TRUE(CAMERA_pushState());
    CAMERA_setShot(CameraShot::openPlay, ShotChange::cut);
    // The call alone announces nothing; the event comes with the steps. The quiet change that
    // follows adds none, so the count ends at 1.
    EXPECT_EQ(s_cuts, 0);
    const Vector3 end = run(1);
    CAMERA_setShot(CameraShot::openPlay, ShotChange::quiet);
    run(1);
    EXPECT_EQ(s_cuts, 1);

    ASSERT_TRUE(CAMERA_popState());
    // One push allows one pop.
    EXPECT_FALSE(CAMERA_popState());
    CAMERA_setParam(CameraParam::blendTime, 20);
    CAMERA_setShot(CameraShot::openPlay, ShotChange::blend);
    EXPECT_LT(VEC3_distance(run(1), start), 1);
    // 65 steps into the blend the camera is about halfway, and after 165 it has arrived.
    EXPECT_NEAR(VEC3_distance(run(64), start) / VEC3_distance(end, start), 0.5, 0.1);
    EXPECT_LT(VEC3_distance(run(100), end), 5);
    EXPECT_EQ(s_cuts, 1);
}

TEST_F(Camera, AMovingPictureNeitherStopsNorSwingsRoundWhenItBlends)
{
    // Enough steps for the camera to be moving when the blend begins.
    constexpr int kIntoSweep = 150;
    CAMERA_setShot(CameraShot::kickOff, ShotChange::cut);
    Vector3 last = run(kIntoSweep);
    // Runs one step and returns the distance covered; the exchange keeps the new position for the
    // next call.
    const auto moved = [&]
    {
        const Vector3 before = std::exchange(last, run(1));
        return VEC3_distance(before, last);
    };
    const float speed = moved();
    s_cuts = 0;
    CAMERA_setShot(CameraShot::openPlay, ShotChange::blendOrCut);
    // A blend from a standstill would drop below half the speed in these first steps.
    for (int step = 0; step < 10; step++)
        EXPECT_GT(moved(), speed / 2) << step;
    EXPECT_EQ(s_cuts, 0);

    CAMERA_setShot(CameraShot::penalty, ShotChange::cut);
    run(1);
    // Forgets the cut to the penalty shot itself, so that only the next change counts. The same
    // request that blended from the kick-off has to cut from here.
    s_cuts = 0;
    CAMERA_setShot(CameraShot::openPlay, ShotChange::blendOrCut);
    run(1);
    EXPECT_EQ(s_cuts, 1);
}

TEST_F(Camera, APortraitFramesItsPlayerAloneAndEnds)
{
    MatchPlayer& scorer = match().players[9];
    // The shot is told only which kind of subject to show; the player himself comes from the match
    // state.
    match().state.scorer = scorer;
    CAMERA_setParam(CameraParam::closeUpSubject, int(CloseUpSubject::scorer));
    CAMERA_setShot(CameraShot::closeUpOnTrack, ShotChange::cut); // his move has no track
    run(1);
    // Tests a point 70 units above each player's position: it must be in the picture for the
    // scorer and outside it for all the others.
    for (const MatchPlayer& player : match().players)
        EXPECT_EQ(Lab::isInPicture(*CAMERA_state(), PLAYER_getPosition(player) + Vector3{0, 70, 0}),
                  &player == &scorer);
    const float towardsCamera = MATCHMATH_heading(PLAYER_getPosition(scorer), CAMERA_state()->position);
    // 0.26 radians is about 15 degrees. Wrapping the difference keeps two headings on either side
    // of the full turn close together.
    EXPECT_LE(MATCHMATH_absWrapTurn(towardsCamera - ACTOR_of(scorer).getFacing()), 0.26f) << "his back";
    EXPECT_FALSE(CAMERA_isPlayerCamFinished());
    run(601);
    EXPECT_TRUE(CAMERA_isPlayerCamFinished());
}

TEST_F(Camera, ACloseUpTakesTheChosenPlayerAndCanHandOverToPlay)
{
    const MatchPlayer& chosen = match().players[15];
    // Goes through the match's hooks instead of calling the camera directly.
    MATCH_hooks.camera.setShot(
        {.shot = CameraShot::closeUp, .target = chosen, .subject = CloseUpSubject::chosenPlayer});
    run(601); // it zooms in slowly
    EXPECT_LT(VEC3_distance(CAMERA_state()->target, PLAYER_getPosition(chosen) + Vector3{0, 80, 0}), 5);
    EXPECT_EQ(CAMERA_getShot(), CameraShot::closeUp);
    // The close-up stays, even after 601 steps, until the follow-up is enabled; then one step is
    // enough to return to play.
    CAMERA_enableCloseUpFollowUp();
    run(1);
    EXPECT_EQ(CAMERA_getShot(), CameraShot::openPlay);
}

TEST_F(Camera, ALongLensKeepsThePitchBelowAHighBallInThePicture)
{
    constexpr int kLongestLens = 10;
    // The ball is 1400 units up, and the point tested below lies on the pitch right under it.
    match().ball.position = {300, 1400, 600};
    using enum CameraStyle;
    for (const CameraStyle style : {broadcast, endToEnd, action, side, tele})
    {
        CAMERA_setStyleLevelA(style, kLongestLens);
        CAMERA_setStyle(style);
        CAMERA_setShot(CameraShot::openPlay, ShotChange::cut);
        run(200);
        EXPECT_TRUE(Lab::isInPicture(*CAMERA_state(), {300, 0, 600})) << int(style);
    }
}

TEST_F(Camera, AReplayLeavesTheDevelopersSchemeAsItIs)
{
    // Has to be set before CAMERA_initForMatch, so that the match begins with this style and the
    // push and pop have something to preserve.
    VAR_setint("CAMERA_SCHEME", int(CameraStyle::tower));
    CAMERA_initForMatch();
    MATCH_hooks.camera.pushState();
    MATCH_hooks.camera.popState();
    EXPECT_EQ(CAMERA_getStyle(), CameraStyle::tower);
}

TEST(CameraLens, BlursMoreTheFurtherSomethingLiesFromTheFocus)
{
    const float focus = 10 * Motion::kUnitsPerMetre, metre = Motion::kUnitsPerMetre;
    // 50 mm² × 1 m / (11 m / 2 × 9.95 m)
    EXPECT_NEAR(PRES_lensNearLimit(focus, metre, 50), 50.0 * 50 * 1000 / (5500 * 9950), 1e-4);
    // Here the distance is 10 - 1 = 9 m, halved to 4500 mm, which gives about 0.056 against 0.046
    // above. The 9950 is the focus distance less the 50 mm of the lens.
    EXPECT_NEAR(PRES_lensFarLimit(focus, metre, 50), 50.0 * 50 * 1000 / (4500 * 9950), 1e-4);
    EXPECT_EQ(PRES_lensNearLimit(focus, 0, 50), 0);
}

TEST_F(Camera, TheDebugViewLooksAtItsPlayerAndTellsHisDepth)
{
    const MatchPlayer& offender = match().players[13];
    match().foul.offender = offender;
    CAMERA_selectDebugSubject(CloseUpSubject::offender);
    const CameraView view = CAMERA_debugView().value();
    EXPECT_EQ(view.target, PLAYER_getPosition(offender));

    Matrix44 fromNearSide;
    fromNearSide.SetTranslation(0, 0, -700);
    SGR_setViewMatrix(fromNearSide);
    // The view moves z = 300 to 300 - 700 = -400; depth is counted as positive in front of the
    // camera, hence 400.
    EXPECT_NEAR(PRES_viewDepth({10, 20, 300}), 400, 0.01f);
    // The view matrix is global and would otherwise carry over into later tests.
    SGR_setViewMatrix(Matrix44());
}

} // namespace
