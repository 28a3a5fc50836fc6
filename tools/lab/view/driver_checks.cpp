// The checks of `lab view --check` that concern the render driver: the picture follows the match, smoothly
// and without changing it, and costs no more than it may.

#include "app/display.h"
#include "lab/expect.h"
#include "lab/memory/bytes_in_use.h"
#include "lab/render/checks.h"
#include "lab/view/reference_shots.h"
#include "lab/view/view_checks.h"
#include "match/core/hash.h"
#include "match/core/match.h"
#include "pres/transition/transition.h"
#include "qvgl/display/device_state.h"
#include "render/frame/configuration.h"
#include "render/frame/projection.h"
#include "render/match/scene_update.h"
#include "system/settings.h"

#include <set>

namespace Lab
{

namespace
{

using Form = ViewCheck::Form;

// For checks that do not look at the pixels.
std::unique_ptr<ShownMatch> enterSmall(std::vector<std::string> settings = {})
{
    settings.insert(settings.end(), {"DISPLAY/WIDTH=356", "DISPLAY/HEIGHT=200"});
    return ShownMatch::enter(settings);
}

// Plays the same number of steps once without any picture and once at each quality, then compares
// the hashes of the match. The brief form plays 6 * 200 = 1200 steps each time, the full one
// 20000.
bool pictureLeavesMatchAlone(Form form)
{
    const int pictures = form == Form::brief ? 6 : 100;
    constexpr int kStepsBetween = 200;
    std::uint64_t withoutPicture = 0;
    if (const auto played = HeadlessMatch::enter({}))
    {
        played->start(ShownMatch::kSeed);
        for (int step = 0; step < pictures * kStepsBetween; ++step)
            played->step();
        // The hash takes no argument and reads the match in progress, so it has to be taken before
        // this scope ends the headless match.
        withoutPicture = MATCH_hash();
    }
    int differing = 0;
    for (const char* quality : {"OPTIONS/QUALITY=0", "OPTIONS/QUALITY=1", "OPTIONS/QUALITY=2"})
    {
        const auto shown = enterSmall({quality});
        for (int picture = 0; shown && picture < pictures; ++picture)
        {
            shown->step(kStepsBetween);
            shown->draw({}, 0.5f);
        }
        // A match that could not be entered counts as differing, so a failed start cannot pass for
        // an equal hash.
        differing += !shown || MATCH_hash() != withoutPicture;
    }
    return expectWithin("qualities whose match has another hash", float(differing), 0, 0);
}

// Plays at least one step, then goes on until the ball is free, in open play, above heading height
// and still rising at 4 or more. Callers thus get a ball with some of its flight ahead.
void playUntilBallFlies(ShownMatch& shown)
{
    do
        shown.step();
    while (match().state.playState != PlayState::open || match().ball.possessor ||
           match().ball.position.y < BallState::kHeaderHeight || match().ball.velocity.y < 4);
}

bool ballMovesInEachPicture(Form)
{
    constexpr int kPictures = 72;
    // A picture advances the match by 60 / 144, about 0.417 of a step, so many pictures fall
    // between two steps and only interpolation can move the ball in them.
    constexpr double kStepsPerPicture = 60.0 / 144;
    const auto shown = enterSmall();
    if (!shown)
        return false;
    playUntilBallFlies(*shown);

    std::vector<float> distances;
    Vector3 last;
    for (int picture = 0, steps = 0; picture < kPictures; ++picture)
    {
        const double time = picture * kStepsPerPicture;
        // Plays the whole steps that are due and leaves the rest as a fraction, in 65536ths of a
        // step. Picture 5 is at 2.083 steps: two steps have been played by then and the fraction
        // passed on is 5461.
        for (; steps < int(time); ++steps)
            shown->step();
        RM_updateScene(std::int32_t((time - steps) * 65536));
        const Vector3 position = MAT4_transformpoint({}, gMatchSetup.ball.transform);
        // The first picture has no predecessor, so it only fills the last position. 72 pictures
        // give 71 distances.
        if (const Vector3 before = std::exchange(last, position); picture > 0)
            distances.push_back(VEC3_distance(position, before));
    }
    float largestChange = 0;
    // Each way is set against the one before it: 10 units followed by 10.5 is a change of 5 %. A
    // picture that repeated or skipped a position would stand out here.
    for (std::size_t i = 1; i < distances.size(); ++i)
        largestChange = std::max(largestChange, std::abs(distances[i] / distances[i - 1] - 1));
    // The single & evaluates both expectations, so the second is judged even when the first has
    // failed.
    return expectWithin("shortest way of the ball in a picture, units", std::ranges::min(distances), 1, 30) &
           expectWithin("largest change from one way to the next, %", 100 * largestChange, 0, 10);
}

// Returns the width of the ball, divided by its height, in a picture that shows it from right above.
float ballProportion(ShownMatch& shown)
{
    constexpr float kDistance = 100, kDegrees = 18;
    shown.draw(); // moves the ball to where it will be in the pictures
    const Vector3 ball = gMatchSetup.ball.position;
    // The camera stands one unit to the side, which keeps its line of sight from being exactly
    // vertical.
    const FixedView view = {ball + Vector3{1, kDistance, 0}, ball, kDegrees};
    const Forge::Picture with = shown.picture(view);
    // No step is played between the two pictures, so the ball's switch is the only thing set
    // differently for them. It must be set back, because the next screen shape uses the same
    // match.
    gMatchSetup.ball.bEnable = 0;
    const Forge::Picture without = shown.picture(view);
    gMatchSetup.ball.bEnable = 1;
    // Counts the different columns and rows in which the pictures differ. 60 columns and 60 rows
    // give 1, while 60 and 58 give 1.034, beyond the tolerance of 0.02. If nothing differs, the
    // result is 0, which fails too.
    std::set<int> columns, rows;
    for (int pixel = 0; pixel < std::ssize(with.pixels); ++pixel)
        if (with.pixels[pixel] != without.pixels[pixel])
        {
            columns.insert(pixel % with.width);
            rows.insert(pixel / with.width);
        }
    return float(columns.size()) / float(std::max(rows.size(), std::size_t(1)));
}

bool ballIsRoundOnEveryScreen(Form)
{
    constexpr float kTolerance = 0.02f;
    const auto shown = ShownMatch::enter(settingsForLight(LightCode::overcast));
    if (!shown)
        return false;
    playUntilBallFlies(*shown);
    bool good = true;
    for (const auto& [name, width, height] : {std::tuple("5:4", 1280, 1024),
                                              {"4:3", 1024, 768},
                                              {"16:10", 1280, 800},
                                              {"16:9", 1280, 720},
                                              {"21:9", 1720, 720}})
    {
        VAR_setint("DISPLAY/WIDTH", width);
        VAR_setint("DISPLAY/HEIGHT", height);
        // Both sizes have to be set before this call, so that the mode changes once, to the
        // complete new size.
        APP_setdisplaymode();
        good &= expectWithin((std::string("the ball's width for its height at ") + name).c_str(),
                             ballProportion(*shown), 1 - kTolerance, 1 + kTolerance);
    }
    return good;
}

// The sketches over a replay are placed after the picture, while a transition may still run.
bool transitionsKeepThePerspective(Form)
{
    const auto shown = enterSmall();
    if (!shown)
        return false;
    // The textures have to be there before the callback below draws with them, and are released
    // once the picture is taken.
    TRANSITION_loadTextures();
    shown->draw();
    // The plain draw comes first, so that this is the angle of the default view. The picture below
    // uses the same view, which leaves the transition as the only cause of a difference.
    const float before = SGR_getPerspective().fieldOfView;
    shown->picture({}, 1, [] { TRANSITION_draw(Transition::fadeToBlack, 0, 1); });
    TRANSITION_purgeTextures();
    return expectWithin("degrees by which a transition changes the field of view",
                        SGR_getPerspective().fieldOfView - before, -0.01f, 0.01f);
}

struct GroundLook
{
    Forge::Picture picture; // from behind a goal
    int flags = 0;          // that spectators wave
};

// Shows the ground after the quality has been changed during a match.
GroundLook lookAfterChange(int before, int quality)
{
    constexpr int kStepsBefore = 60;
    const auto shown = ShownMatch::enter({"OPTIONS/QUALITY=" + std::to_string(before)});
    if (!shown)
        return {};
    shown->step(kStepsBefore);
    shown->draw();
    VAR_setint("OPTIONS/QUALITY", quality);
    RMCONFIG_followQualityOption();
    GroundLook look = {.picture = shown->picture(findReferenceShot("goal")->view())};
    for (const SceneSmallFlags::Flag& flag : gMatchSetup.smallFlags.aFlag)
        look.flags += flag.nWhichFlag != 0;
    return look;
}

bool qualityChangesAtOnce(Form)
{
    constexpr int kLow = 0, kHigh = 2, kVisible = 8; // quality; steps of a colour channel
    bool good = true;
    // Both directions are tried, since raising the quality has to add what lowering it has to take
    // away.
    for (const auto& [before, quality] : {std::pair(kLow, kHigh), {kHigh, kLow}})
    {
        const GroundLook changed = lookAfterChange(before, quality),
                         begun = lookAfterChange(quality, quality);
        const std::size_t pixels = begun.picture.pixels.size();
        // An empty picture means that a match could not be entered. Pictures of unequal size could
        // not be compared pixel by pixel.
        if (pixels == 0 || changed.picture.pixels.size() != pixels)
            return false;
        int different = 0;
        for (std::size_t i = pixels / 2; i < pixels; ++i) // the crowd, above, is in motion
            different +=
                largestChannelDifference(changed.picture.pixels[i], begun.picture.pixels[i]) > kVisible;
        std::printf("quality %d, changed to %d, beside a match that began with %d\n", before, quality,
                    quality);
        // Only half of the pixels were compared, hence 200 and not 100: 1000 differing pixels in a
        // picture of 100000 are 2 % of its lower half. The number of flags must be equal, as both
        // limits are the same.
        good &= expectWithin("  pixels of the grass that differ, %", 200 * float(different) / float(pixels),
                             0, 1) &
                expectWithin("  flags in the stands", float(changed.flags), float(begun.flags),
                             float(begun.flags));
    }
    return good;
}

bool matchesLeaveNoMemory(Form)
{
    std::vector<std::size_t> left;
    // The first and the last match have the same light, so their remains can be compared. What the
    // first match leaves for good is in both figures and cancels out, while anything that grows
    // with each match shows.
    for (const LightCode light : {LightCode::sun, LightCode::nightRain, LightCode::sun})
    {
        auto shown = enterSmall(settingsForLight(light));
        if (!shown)
            return false;
        shown->step(100);
        shown->draw();
        // The match has to be gone before the bytes are counted, otherwise its own memory would be
        // included.
        shown.reset();
        left.push_back(bytesInUse());
    }
    return expectWithin("bytes that the second and third match leave", float(left[2]) - float(left[0]), 0, 0);
}

bool broadcastKeepsItsBudget(Form)
{
    constexpr float kMostTriangles = 130'000, kMostDraws = 500;
    bool good = true;
    float fewestTriangles = 0;
    for (const std::string quality : {"0", "1", "2"})
    {
        const auto shown = ShownMatch::enter({"OPTIONS/QUALITY=" + quality});
        if (!shown)
            return false;
        shown->step(900);
        shown->draw(findReferenceShot("broadcast")->view());
        const auto triangles = float(QVGL::GetStatPolygons());
        // Each quality must draw more triangles than the one before it, as well as stay under the
        // limit. If quality 0 draws 50000, quality 1 passes with 50001 to 130000.
        good &= expectWithin(("triangles at quality " + quality).c_str(), triangles, fewestTriangles + 1,
                             kMostTriangles) &
                expectWithin("draws", float(QVGL::GetStatDrawCalls()), 1, kMostDraws);
        fewestTriangles = triangles;
    }
    return good;
}

const ViewCheck kHashCheck("driver: the match is the same without a picture and at each quality",
                           pictureLeavesMatchAlone);
const ViewCheck kSmoothCheck("driver: at 144 pictures a second a flying ball moves in each",
                             ballMovesInEachPicture);
const ViewCheck kShapeCheck("driver: the ball is round on every screen", ballIsRoundOnEveryScreen);
const ViewCheck kTransitionCheck("driver: a transition leaves the perspective as it was",
                                 transitionsKeepThePerspective);
const ViewCheck kQualityCheck("driver: a change of quality counts at once", qualityChangesAtOnce);
const ViewCheck kMemoryCheck("driver: three matches leave memory as one does", matchesLeaveNoMemory);
const ViewCheck kBudgetCheck("driver: the broadcast shot keeps its budget", broadcastKeepsItsBudget);

} // namespace

} // namespace Lab
