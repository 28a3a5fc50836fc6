// The checks of `lab weather --check` that concern what lies in the air: rain, splashes and other particles.

#include "lab/expect.h"
#include "lab/render/checks.h"
#include "lab/view/reference_shots.h"
#include "lab/view/view_checks.h"
#include "match/core/hash.h"
#include "match/core/match.h"
#include "pres/replay/replay_store.h"
#include "qvgl/display/device_state.h"
#include "render/effects/match_particles.h"
#include "render/effects/rain.h"
#include "render/frame/configuration.h"
#include "render/match/scene_update.h"
#include "system/settings.h"

namespace Lab
{

namespace
{

using Form = ViewCheck::Form;
using Forge::Picture;

constexpr const char* kRainSwitch = "RMCONFIG_DATA/RMRAIN_ENABLED";

std::unique_ptr<ShownMatch> enterWeather(LightCode light)
{
    auto shown = ShownMatch::enter(settingsForLight(light));
    if (shown)
        shown->step(300);
    return shown;
}

float percentOfChangedPixels(const Picture& a, const Picture& b)
{
    int changed = 0;
    for (std::size_t i = 0; i < a.pixels.size(); ++i)
        changed += largestChannelDifference(a.pixels[i], b.pixels[i]) > 1;
    return 100 * float(changed) / float(a.pixels.size());
}

bool rainIsSeen(Form form)
{
    bool good = true;
    for (const LightCode light : {LightCode::rain, LightCode::nightRain})
    {
        if (form == Form::brief && light == LightCode::rain)
            continue;
        const auto shown = enterWeather(light);
        if (!shown)
            return false;
        const auto view = findReferenceShot("broadcast")->view();
        for (int i = 0; i < RMRAIN_countPicturesUntilAllFall(); ++i)
            shown->draw(view);
        const Picture wet = shown->picture(view);
        VAR_pushint(kRainSwitch, 0);
        RMCONFIG_callListeners();
        const Picture dry = shown->picture(view);
        VAR_popint(kRainSwitch);
        good &= expectWithin("pixels that the drops change, %", percentOfChangedPixels(wet, dry), 0.5f, 10);
    }
    return good;
}

// Makes the ball splash, draws two pictures, and returns the particles that this adds.
std::vector<Particle> splash(ShownMatch& shown, Vector3 place)
{
    RMPARTICLES_ballSplash(place);
    shown.step();
    shown.draw(findReferenceShot("broadcast")->view());
    std::vector<Particle> particles = RMPARTICLES_getParticles();
    std::erase_if(particles, [&](const Particle& one) { return VEC3_distance(one.position, place) > 200; });
    return particles;
}

bool dryWeatherStaysDry(Form)
{
    const auto shown = enterWeather(LightCode::night);
    if (!shown)
        return false;
    std::size_t drops = 0, splashes = 0;
    for (const RenderConfig quality : {RenderConfig::high, RenderConfig::low, RenderConfig::high})
    {
        RMCONFIG_setActive(quality);
        shown->draw();
        splashes += splash(*shown, {0, 2, 0}).size();
        drops += RMRAIN_getDrops().size();
    }
    return expectWithin("drops in dry weather", float(drops), 0, 0) &
           expectWithin("particles of splashes", float(splashes), 0, 0);
}

bool splashesStartWhereTheBallIs(Form)
{
    const auto shown = enterWeather(LightCode::nightRain);
    if (!shown)
        return false;
    constexpr Vector3 kFirst = {0, 2, 0}, kSecond = {500, 2, -700};
    shown->draw();
    const std::vector<Particle> first = splash(*shown, kFirst), second = splash(*shown, kSecond),
                                again = splash(*shown, kFirst);
    const auto countAt = [](const std::vector<Particle>& particles, Vector3 place)
    { return float(std::ranges::count(particles, place, &Particle::position)); };
    return expectWithin("particles that start at a bounce", countAt(first, kFirst), 20, 100) &
           expectWithin("at another one", countAt(second, kSecond), countAt(first, kFirst),
                        countAt(first, kFirst)) &
           expectWithin("at the first place again", countAt(again, kFirst), countAt(first, kFirst),
                        countAt(first, kFirst));
}

// Returns how many of the drops have risen since then. Those that left the box below or above do not count.
float percentRisen(const std::vector<RainDrop>& before)
{
    int risen = 0;
    const std::span<const RainDrop> drops = RMRAIN_getDrops();
    for (std::size_t i = 0; i < drops.size(); ++i)
    {
        const float way = drops[i].head.y - before[i].head.y;
        risen += way > 0 && way < 0.5f;
    }
    return 100 * float(risen) / float(drops.size());
}

bool rainFollowsTheClock(Form)
{
    const auto shown = enterWeather(LightCode::nightRain);
    if (!shown)
        return false;
    REPLAY_resetBuffers();
    REPLAY_setSuspended(false);
    for (int i = 0; i < RMRAIN_countPicturesUntilAllFall(); ++i)
    {
        shown->step();
        shown->draw();
    }
    const auto copyDrops = []
    { return std::vector<RainDrop>(RMRAIN_getDrops().begin(), RMRAIN_getDrops().end()); };
    const std::vector<RainDrop> paused = copyDrops();
    shown->draw();
    const bool stood =
        std::memcmp(paused.data(), RMRAIN_getDrops().data(), paused.size() * sizeof(RainDrop)) == 0;
    bool good = expectWithin("drops that move in a pause", stood ? 0 : 1, 0, 0);

    REPLAY_startPlayback();
    shown->draw();
    const std::vector<RainDrop> atEnd = copyDrops();
    REPLAY_seek(-2 * 65536);
    shown->draw();
    good &= expectWithin("drops that rise as a replay runs back, %", percentRisen(atEnd), 60, 100);
    REPLAY_endPlayback();
    return good;
}

bool particlesShareDraws(Form)
{
    constexpr std::size_t kParticles = ParticleSystemExtension::kQuadsOfDraw + 1;
    const auto shown = enterWeather(LightCode::sun);
    ParticleSystemExtension system;
    if (!shown || !system.Create(kParticles))
        return false;
    for (std::size_t i = 0; i < kParticles; ++i)
        system.Emit(1)->size = 1;
    unsigned draws = 0;
    shown->picture({}, 1,
                   [&]
                   {
                       const unsigned before = QVGL::GetStatDrawCalls();
                       system.Draw();
                       draws = QVGL::GetStatDrawCalls() - before;
                   });
    return expectWithin("draws of 2,731 particles", float(draws), 2, 2);
}

bool rainLeavesMatchAlone(Form form)
{
    constexpr int kBriefSteps = 1200, kStepsOfPicture = 200;
    const std::vector<std::string> settings = settingsForLight(LightCode::nightRain);
    const auto isOver = [&](const auto& played, int step)
    { return form == Form::brief ? step == kBriefSteps : played.isOver(); };
    std::uint64_t hash = 0;
    if (const auto played = HeadlessMatch::enter(settings))
    {
        played->start(ShownMatch::kSeed);
        for (int step = 0; !isOver(*played, step); ++step)
            played->step();
        hash = MATCH_hash();
    }
    const auto shown = ShownMatch::enter(settings);
    for (int step = 0; shown && !isOver(*shown, step); ++step)
    {
        shown->step();
        if (step % kStepsOfPicture == 0)
            shown->draw();
    }
    return expectWithin("matches in night rain that a picture changes", !shown || MATCH_hash() != hash, 0, 0);
}

// Returns the processor time of a broadcast picture in milliseconds, that of the software driver included.
float measurePicture(LightCode light)
{
    constexpr int kPictures = 25;
    const auto shown = enterWeather(light);
    if (!shown)
        return INFINITY;
    const auto view = findReferenceShot("broadcast")->view();
    for (int i = 0; i < RMRAIN_countPicturesUntilAllFall(); ++i)
        shown->draw(view);
    const std::clock_t before = std::clock();
    for (int i = 0; i < kPictures; ++i)
        shown->draw(view);
    return float(std::clock() - before) * 1000 / CLOCKS_PER_SEC / kPictures;
}

bool rainIsCheap(Form form)
{
    if (form == Form::brief) // other tests run beside the short form
        return true;
    float dry = INFINITY, wet = INFINITY;
    for (int i = 0; i < 3; ++i)
    {
        dry = std::min(dry, measurePicture(LightCode::night));
        wet = std::min(wet, measurePicture(LightCode::nightRain));
    }
    return expectWithin("time of a picture in night rain, % of a dry one", 100 * wet / dry, 50, 125);
}

using enum ViewCheck::Subject;
const ViewCheck kSeenCheck("air: rain is seen", rainIsSeen, weather);
const ViewCheck kDryCheck("air: dry weather has neither drops nor splashes", dryWeatherStaysDry, weather);
const ViewCheck kSplashCheck("air: splashes start where the ball is", splashesStartWhereTheBallIs, weather);
const ViewCheck kClockCheck("air: rain stops in a pause and rises as a replay runs back", rainFollowsTheClock,
                            weather);
const ViewCheck kDrawsCheck("air: particles share their draws", particlesShareDraws, weather);
const ViewCheck kCostCheck("air: rain costs little", rainIsCheap, weather);
const ViewCheck kRainHashCheck("air: a match in night rain is the same without a picture",
                               rainLeavesMatchAlone, weather);

} // namespace

} // namespace Lab
