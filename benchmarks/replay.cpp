/*
 * Times the recording of a step and the seeking within a recorded clip. Both first play 900 steps
 * of a match and keep it alive while the loop runs.
 */
#include "hot_path.h"
#include "lab/match/headless_match.h"
#include "pres/replay/replay_store.h"

namespace
{

constexpr int kStepsOfPlay = 900;

std::unique_ptr<Lab::HeadlessMatch> playABit()
{
    auto played = Lab::HeadlessMatch::enter({}, Lab::Presentation::full);
    played->start(1);
    for (int step = 0; step < kStepsOfPlay; step++)
        played->step();
    return played;
}

} // namespace

HOT_PATH("replay: recording a step", at_most(5, "us"))
{
    const auto played = playABit();
    REPLAY_setSuspended(false);
    for (auto _ : state)
        REPLAY_recordStep();
}

HOT_PATH("replay: seeking 60 frames", at_most(200, "us"))
{
    const auto played = playABit();
    constexpr int kFrames = 400;
    REPLAY_setSuspended(false);
    // The match isn't stepped here, so the 400 frames record the same moment.
    for (int frame = 0; frame < kFrames; frame++)
        REPLAY_recordStep();
    ReplayClip clip;
    REPLAY_copyRecent(kFrames, clip);
    ReplayPosition position(clip);
    // In 16.16 fixed point, a frame being 0x10000. The sign flips after each seek, so the position
    // swings to and fro and doesn't drift off the clip.
    std::int64_t distance = -60 * 0x10000;
    for (auto _ : state)
    {
        position.seek(distance);
        distance = -distance;
    }
}
