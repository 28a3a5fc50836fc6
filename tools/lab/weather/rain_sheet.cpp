// lab view rain: what lies in the air, in pictures.

#include "lab/view/reference_shots.h"
#include "lab/view/view_sheets.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "pres/replay/replay_store.h"

namespace Lab
{

namespace
{

using Forge::Picture;

constexpr int kStepsBefore = 600;
constexpr int kPicturesOfRain = 25; // until all drops are in the air

// Draws the picture after each of so many steps, as the game does, and returns the last one.
Picture watch(ShownMatch& shown, const std::optional<FixedView>& view, int steps)
{
    for (int step = 1; step < steps; ++step)
    {
        shown.step();
        shown.draw(view);
    }
    shown.step();
    return shown.picture(view);
}

std::unique_ptr<ShownMatch> enterLight(const Arguments& arguments, LightCode light)
{
    auto shown = ShownMatch::enter(settingsForLight(light, arguments.settings()));
    if (shown)
        shown->step(kStepsBefore);
    return shown;
}

std::optional<Vector3> s_bounce;
void (*s_splash)(Vector3) = nullptr;

// Plays until the ball bounces on a wet pitch, and shows the splash from the main camera's place.
Picture takeSplash(ShownMatch& shown)
{
    constexpr int kSplashSteps = 7;
    shown.draw();
    s_bounce.reset();
    s_splash = std::exchange(MATCH_hooks.ballSplash,
                             [](Vector3 position)
                             {
                                 s_bounce = position;
                                 s_splash(position);
                             });
    while (!s_bounce || std::fabs(s_bounce->z) > 2000)
    {
        s_bounce.reset();
        shown.step();
    }
    MATCH_hooks.ballSplash = s_splash;
    const FixedView closeUp = {findReferenceShot("broadcast")->view()->eye, *s_bounce, 3, true};
    return watch(shown, closeUp, kSplashSteps);
}

// Looks along the pitch from just above it, in a replay.
Picture takeGrass(ShownMatch& shown)
{
    const Vector3 eye = {200, 30, 150};
    REPLAY_resetBuffers();
    REPLAY_setSuspended(false);
    shown.step(10);
    REPLAY_startPlayback();
    Picture picture = shown.picture(FixedView{eye, eye + Vector3{-300, -40, 120}, 40});
    REPLAY_endPlayback();
    return picture;
}

// The home supporters' torches burn in the east and the north.
std::vector<Picture> takeRainSheet(const Arguments& arguments)
{
    std::vector<Picture> tiles;
    for (const LightCode light : {LightCode::rain, LightCode::nightRain, LightCode::night})
    {
        const auto shown = enterLight(arguments, light);
        if (!shown)
            return {};
        tiles.push_back(watch(*shown, findReferenceShot("broadcast")->view(), kPicturesOfRain));
        tiles.push_back(watch(*shown, findReferenceShot("bowl")->view(), kPicturesOfRain));
        tiles.push_back(light == LightCode::night ? takeGrass(*shown) : takeSplash(*shown));
    }
    return tiles;
}

const ViewSheet kRainSheet("rain", "rain by day and night, a night without it; splashes, and blades of grass",
                           takeRainSheet);

} // namespace

} // namespace Lab
