#include "lab/scene/scene_check.h"

#include "geom2d/measure.h"
#include "lab/camera/projection.h"
#include "lab/expect.h"
#include "lab/match/headless_match.h"
#include "lab/scene/staged_scene.h"
#include "match/core/actors.h"
#include "match/core/hooks.h"
#include "pres/camera/camera.h"
#include "system/print.h"

namespace Lab
{
namespace
{

constexpr float kMetre = 52.49f, kHead = 92;

struct SceneTally
{
    int scripts = 0, frames = 0, framesWithHead = 0, closeFrames = 0;
    int eyesInBodies = 0, eyesUnderGround = 0, closeBodies = 0;
    int unfinished = 0, leftBehind = 0;
};

class SceneWatch
{
public:
    SceneWatch(SceneTally& tally, std::string name) : m_tally(tally), m_name(std::move(name)) {}

    void observe()
    {
        constexpr int kSettling = 3;
        constexpr float kClosest = 0.3f * kMetre, kNearEye = 0.5f * kMetre;
        const SceneMoment moment = NIS_currentMoment();
        if (moment.shot.empty() || moment.frame < kSettling)
            return;
        const CameraView& view = *CAMERA_state();
        m_tally.frames++;
        m_tally.eyesUnderGround += view.position.y < 10;
        bool headShown = false;
        std::vector<Vector3> places;
        for (const int body : moment.cast)
            if (body >= 0)
                places.push_back(match().actors->all[std::size_t(body)].getPosition());
        for (std::size_t i = 0; i < places.size(); i++)
        {
            headShown |= isInPicture(view, places[i] + Vector3{0, kHead, 0});
            m_tally.eyesInBodies +=
                view.position.y < 100 && MATCHMATH_planarDistance(places[i], view.position) < kNearEye;
            for (std::size_t other = 0; other < i; other++)
                if (MATCHMATH_planarDistance(places[i], places[other]) < kClosest)
                    complainAboutBodies(moment, i, other);
        }
        m_tally.framesWithHead += headShown;
    }

private:
    void complainAboutBodies(const SceneMoment& moment, std::size_t a, std::size_t b)
    {
        m_tally.closeBodies++;
        if (std::exchange(m_complained, moment.shot) != moment.shot)
            std::printf("%s, %s, frame %d: people %zu and %zu stand in one another\n", m_name.c_str(),
                        moment.shot.c_str(), moment.frame, b + 1, a + 1);
    }

    SceneTally& m_tally;
    std::string m_name, m_complained;
};

void playScene(HeadlessMatch& played, SceneTally& tally, const std::string& name, int side, int end)
{
    constexpr int kLongest = 3000;
    MATCH_hooks.cutScenes.stop();
    if (!stageScene(name, side, end))
        return;
    tally.scripts++;
    SceneWatch watch(tally, name);
    int step = 0;
    for (; step < kLongest && MATCH_hooks.cutScenes.isPlaying(); step++)
    {
        played.step();
        watch.observe();
    }
    tally.unfinished += step == kLongest;
    tally.leftBehind += (match().state.flags & kMatchFrozen) != 0;
}

} // namespace

bool checkScenes(const std::vector<std::string>& settings)
{
    constexpr int kStepsBefore = 300;
    const auto played = HeadlessMatch::enter(settings, Presentation::full);
    if (!played)
        return false;
    PRINT_enablechannel(PrintChannel::general, false);
    played->start(1);
    for (int step = 0; step < kStepsBefore; step++)
    {
        played->step();
        MATCH_hooks.cutScenes.stop();
    }
    std::vector<std::string> names;
    for (const CutSceneEntry& entry : MATCH_hooks.cutScenes.library())
        names.emplace_back(entry.name);
    SceneTally tally;
    for (const std::string& name : names)
        for (const int side : {0, 1})
            for (const int end : {0, 1})
                playScene(*played, tally, name, side, end);
    const auto percent = [&](int count) { return 100 * float(count) / float(std::max(tally.frames, 1)); };
    std::printf("%zu scripts, played %d times\n", names.size(), tally.scripts);
    bool good =
        expectWithin("frames with somebody's head in the picture, %", percent(tally.framesWithHead), 90, 100);
    good &= expectWithin("frames with the eye under the ground", float(tally.eyesUnderGround), 0, 0);
    good &= expectWithin("frames with the eye in a body", float(tally.eyesInBodies), 0, 0);
    good &=
        expectWithin("pairs of bodies in one another, % of the frames", percent(tally.closeBodies), 0, 0.5f);
    good &= expectWithin("scenes that never end", float(tally.unfinished), 0, 0);
    good &= expectWithin("matches left frozen", float(tally.leftBehind), 0, 0);
    return good;
}

} // namespace Lab
