// The goal nets: `lab view net` shows a shot as a strip, and `lab weather --check` measures how the cloth
// moves.

#include "forge/ground/art.h"
#include "lab/expect.h"
#include "lab/render/checks.h"
#include "lab/view/reference_shots.h"
#include "lab/view/view_checks.h"
#include "lab/view/view_sheets.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/core/match.h"
#include "pres/replay/replay_store.h"
#include "render/match/scene_update.h"
#include "render/modules/goal_nets.h"
#include "system/random.h"

namespace Lab
{

namespace
{

using Effects::RM_NET::Springnet, Effects::RM_NET::Vector3N;
using Forge::Picture;

constexpr float kShotSpeed = 25 * Forge::Ground::kMetre / 60; // 25 m/s in units per frame

// Shoots from the goal line, so that no keeper is in the way.
void shootIntoNet()
{
    // The height of 55 and the start 20 units before the line put the ball at the goal at positive
    // z, the one that viewOfGoal shows.
    BALL_reset({70, 55, match().pitch.halfLength - 20}, KeepHolder::no);
    BALL_launch({-1.5f, 1.2f, kShotSpeed}, 0, 0);
}

// Takes the replay out of suspension before the steps, because some callers start a playback
// afterwards. Returns null if the match can't be entered.
std::unique_ptr<ShownMatch> enterForShot(const std::vector<std::string>& settings)
{
    constexpr int kStepsBefore = 400;
    auto shown = ShownMatch::enter(settings);
    REPLAY_setSuspended(false);
    if (shown)
        shown->step(kStepsBefore);
    return shown;
}

// Looks from behind the goal line back at the net. All depths hang on the line, so the view fits a
// pitch of any length.
FixedView viewOfGoal()
{
    const float line = match().pitch.halfLength;
    return {{330, 175, line + 235}, {30, 50, line + 75}, 46};
}

std::vector<Picture> takeShotAtGoal(const Arguments& arguments)
{
    constexpr int kPictures = 12, kStepsBetween = 10;
    const auto shown = enterForShot(settingsForLight(LightCode::overcast, arguments.settings()));
    std::vector<Picture> tiles;
    if (!shown)
        return tiles;
    tiles.push_back(halvePicture(shown->picture(viewOfGoal())));
    shootIntoNet();
    // The first tile shows the net at rest. Eleven more follow ten steps apart, so the last one is
    // 110 steps after the shot.
    while (tiles.size() < kPictures)
    {
        shown->step(kStepsBetween);
        tiles.push_back(halvePicture(shown->picture(viewOfGoal())));
    }
    return tiles;
}

// Compares nodes of the same index, so both shapes must have equally many.
float farthestNode(const Vector3N& a, const Vector3N& b)
{
    float farthest = 0;
    for (std::size_t node = 0; node < a.size(); ++node)
    {
        const float distance = VEC3_distance(a[node], b[node]);
        farthest = distance <= farthest ? farthest : distance; // not-a-number is the farthest
    }
    return farthest;
}

bool checkShot(ViewCheck::Form)
{
    constexpr int kStepsOfMotion = 60;
    const auto shown = enterForShot({});
    if (!shown || !RMNET_getShape())
        return false;
    // A copy, as the shape that the pointer leads to changes with the steps below.
    const Vector3N still = *RMNET_getShape();
    shootIntoNet();
    float farthest = 0;
    for (int step = 0; step < kStepsOfMotion; ++step)
    {
        shown->step();
        // Keeps the largest distance of all steps, because the cloth swings back and its last
        // position alone would say little.
        farthest = std::max(farthest, farthestNode(still, *RMNET_getShape()));
    }
    return expectWithin("a shot of 25 m/s moves the net, units", farthest, 10, 100);
}

// Works on a net of its own and needs no match, so nothing but the hits and steps below moves it.
bool checkManyHits(ViewCheck::Form)
{
    constexpr int kHits = 1000, kMostStepsBetween = 6, kStepsUntilStill = 300;
    constexpr float kFastest = 50;
    Springnet net;
    const Vector3N still = net.positions();
    // A fixed seed, so that each run deals out the same numbers.
    Random15 random = {1};
    const auto between = [&](float least, float most)
    { return std::lerp(least, most, float(random.next()) / 32767); };
    float farthest = 0;
    for (int hit = 0; hit < kHits; ++hit)
    {
        net.applyImpact(
            {between(-210, 210), between(0, 140), between(-130, 0)},
            {between(-kFastest, kFastest), between(-kFastest, kFastest), between(-kFastest, kFastest)});
        // Takes 0 to 5 steps, so some hits land on cloth that hasn't moved since the hit before.
        for (int step = random.next() % kMostStepsBetween; step > 0; --step)
            net.step(1.0f / 60);
        farthest = std::max(farthest, farthestNode(still, net.positions()));
    }
    // 300 steps of a sixtieth of a second are the five seconds named below.
    for (int step = 0; step < kStepsUntilStill; ++step)
        net.step(1.0f / 60);
    // The first limit is wide and only catches cloth that flies apart. The second asks that it
    // comes back to within 5 units of its start.
    return expectWithin("after 1,000 hits no node has left by more than, units", farthest, 0, 1000) &
           expectWithin("and five seconds later none by more than", farthestNode(still, net.positions()), 0,
                        5);
}

// The still nets of the scene and the cloth that takes their place must look alike.
bool checkExchange(ViewCheck::Form)
{
    constexpr int kTolerance = 24;
    const auto shown = enterForShot(settingsForLight(LightCode::overcast, {"DISABLE_PLAYERS=1"}));
    if (!shown)
        return false;
    // Must come before the playback starts, while the still net is in the scene. No step runs
    // between the two pictures, and the players are disabled.
    const Picture still = shown->picture(viewOfGoal());
    if (!REPLAY_startPlayback()) // in replays the cloth is always drawn
        return false;
    const Picture settled = shown->picture(viewOfGoal());
    REPLAY_endPlayback();
    // The goal fills the middle of the view.
    int differing = 0, pixels = 0;
    for (int y = still.height / 4; y < still.height * 3 / 4; ++y)
        for (int x = still.width / 5; x < still.width * 4 / 5; ++x, ++pixels)
        {
            const auto at = std::size_t(y * still.width + x);
            differing += largestChannelDifference(still.pixels[at], settled.pixels[at]) > kTolerance;
        }
    return expectWithin("still and settled net differ, % of the goal's pixels",
                        100 * float(differing) / float(pixels), 0, 2);
}

// Jumps to and fro in a replay and expects the net to depend on the moment alone, not on the way
// there.
bool checkSeeking(ViewCheck::Form)
{
    constexpr std::int64_t kFrame = 0x10000;
    const auto shown = enterForShot({});
    if (!shown)
        return false;
    shootIntoNet();
    // More than the 60 frames that the check goes back, so that it stays within the time after the
    // shot.
    shown->step(90);
    if (!REPLAY_startPlayback())
        return false;
    // Moves by frames from the present moment, not to an absolute one. The scene has to be updated
    // before the shape is read, and the shape is returned as a copy that later seeks leave alone.
    const auto seek = [](int frames)
    {
        REPLAY_seek(frames * kFrame);
        RM_updateScene(0);
        return *RMNET_getShape();
    };
    // The order counts, since each seek starts where the last one ended: first the newest moment,
    // then 60 frames before it.
    const Vector3N newest = seek(0), first = seek(-60);
    seek(45);
    // From -60 the seek by 45 led to -15, and this one leads back to -60, the moment of the first
    // shape.
    const Vector3N second = seek(-45);
    for (int frame = 0; frame < 59; ++frame)
        seek(1);
    // The sixtieth single frame after the 59 of the loop, which ends at the newest moment again.
    const Vector3N played = seek(1);
    REPLAY_endPlayback();
    // The shapes must match exactly. The last expectation gives the others their worth: a net that
    // hung at rest would match at every moment.
    return expectWithin("seeking back twice: nodes apart, units", farthestNode(first, second), 0, 0) &
           expectWithin("played on or jumped to: nodes apart, units", farthestNode(newest, played), 0, 0) &
           expectWithin("the net of that moment is out of place by, units",
                        farthestNode(first, Springnet().positions()), 1, 100);
}

const ViewSheet kNetSheet("net", "two seconds of a shot into the net", takeShotAtGoal);
using Weather = ViewCheck::Subject;
const ViewCheck kShotCheck("nets: a shot moves the net", checkShot, Weather::weather);
const ViewCheck kHitsCheck("nets: many hits from any side", checkManyHits, Weather::weather);
const ViewCheck kExchangeCheck("nets: nothing jumps when cloth and still net change places", checkExchange,
                               Weather::weather);
const ViewCheck kSeekCheck("nets: a replay shows the same net at the same moment", checkSeeking,
                           Weather::weather);

} // namespace

} // namespace Lab
