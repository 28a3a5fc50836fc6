// lab view rain: what lies in the air, in pictures.

#include "lab/view/reference_shots.h"
#include "lab/view/view_sheets.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/core/search.h"
#include "pres/replay/replay_store.h"
#include "render/effects/match_particles.h"
#include "render/effects/rain.h"

namespace Lab
{

namespace
{

using Forge::Picture;

constexpr int kStepsBefore = 600;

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

bool isAnybodyNear(Vector3 place)
{
    constexpr float kNear = 200; // units
    return std::min(TEAM_findNearestPlayer(0, place).distance, TEAM_findNearestPlayer(1, place).distance) <
           kNear;
}

// Plays until the ball bounces on a wet pitch with nobody near, and shows the splash over the others' heads.
Picture takeSplash(ShownMatch& shown)
{
    constexpr int kSplashSteps = 4;
    shown.draw();
    s_bounce.reset();
    s_splash = std::exchange(MATCH_hooks.ballSplash,
                             [](Vector3 position)
                             {
                                 s_bounce = position;
                                 s_splash(position);
                             });
    while (!s_bounce || std::fabs(s_bounce->z) > 2000 || isAnybodyNear(*s_bounce))
    {
        s_bounce.reset();
        shown.step();
    }
    MATCH_hooks.ballSplash = s_splash;
    // Particles that start within 1,200 units of the camera are transparent.
    const FixedView closeUp = {*s_bounce + Vector3{1200, 700, 0}, *s_bounce, 6, true};
    return watch(shown, closeUp, kSplashSteps);
}

// Looks up to the red torch in the stand, once its smoke has spread.
Picture takeTorch(ShownMatch& shown)
{
    constexpr int kSmokeSteps = 200;
    const Vector3 eye = {0, 200, 0};
    const auto isRed = [](const Particle& particle)
    {
        const std::uint32_t colour = particle.birthColour;
        return (colour >> 16 & 255) > 200 && (colour >> 8 & 255) < 100;
    };
    FixedView view = {eye, {0, 400, 4000}, 12};
    for (int step = 0; step < kSmokeSteps; ++step)
    {
        shown.step();
        if (step % 4 == 3) // time that passes between two pictures counts up to a tenth of a second
            shown.draw(view);
    }
    const std::vector<Particle> particles = RMPARTICLES_getParticles();
    if (const auto smoke = std::ranges::find_if(particles, isRed); smoke != particles.end())
        view.target = smoke->position;
    return shown.picture(view);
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

std::vector<Picture> takeRainSheet(const Arguments& arguments)
{
    std::vector<Picture> tiles;
    for (const LightCode light : {LightCode::rain, LightCode::nightRain, LightCode::night})
    {
        const auto shown = enterLight(arguments, light);
        if (!shown)
            return {};
        const bool isDry = light == LightCode::night;
        tiles.push_back(isDry ? takeTorch(*shown)
                              : watch(*shown, findReferenceShot("broadcast")->view(),
                                      RMRAIN_countPicturesUntilAllFall()));
        tiles.push_back(watch(*shown, findReferenceShot("bowl")->view(), RMRAIN_countPicturesUntilAllFall()));
        tiles.push_back(isDry ? takeGrass(*shown) : takeSplash(*shown));
    }
    return tiles;
}

const ViewSheet
    kRainSheet("rain",
               "rain by day and by night, with a splash; torches and lamps in a dry night; blades of grass",
               takeRainSheet);

} // namespace

} // namespace Lab
