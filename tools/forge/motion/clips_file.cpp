// Makes data/cmn/be/moai.viv, the pose archive: all clips that the game plays.

#include "forge/motion/generate.h"

namespace Motion
{

static void build(const Forge::Place& place)
{
    std::vector<Clip> clips;
    for (Recording& recording : generateRecordings(place))
        clips.push_back(std::move(recording.clip));
    place.write("data/cmn/be/moai.viv", encodeClips(readBody(place), clips));
}

static const Forge::Format kFormat = {
    .name = "clips",
    .summary = "the motion of bodies, generated from content/motion",
    .sources = {"content/motion"},
    .build = build,
    .command = nullptr,
};
static const Forge::Registration kRegistered(kFormat);

} // namespace Motion
