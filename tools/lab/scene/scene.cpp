// lab scene: draws the cut-scenes as the game shows them, and checks that they are well staged.

#include "lab/expect.h"
#include "lab/lab.h"
#include "lab/replay/strip.h"
#include "lab/scene/scene_check.h"
#include "lab/scene/staged_scene.h"
#include "lab/view/shown_match.h"
#include "match/core/hooks.h"
#include "render/frame/renderer.h"

namespace Lab
{
namespace
{

// Draws one row of pictures for each script named, all in the same match, and prints the name of a
// shot when it begins. Returns false if a script is unknown or nothing was drawn.
bool drawScenes(const Arguments& arguments)
{
    constexpr int kStepsBefore = 400, kLongestScene = 3000;
    const auto shown = enterForStrip(arguments);
    if (!shown)
        return false;
    shown->step(5);
    MATCH_hooks.cutScenes.stop(); // the walk-out
    shown->step(kStepsBefore);
    Strip strip;
    const int apart = arguments.number("--apart", 30);
    for (const std::string& name : arguments.words())
    {
        // Ends whatever the match is showing, and also a previous scene that was still playing
        // after its 3000 steps.
        MATCH_hooks.cutScenes.stop();
        if (!stageScene(name, arguments.number("--side", 0), arguments.number("--end", 1)))
            return std::printf("lab scene: there is no script %s\n", name.c_str()), false;
        std::string shot;
        for (int step = 0; step < kLongestScene; step++)
        {
            shown->step();
            const SceneMoment moment = NIS_currentMoment();
            // The match has moved on by itself when the scene is over, so this step is neither
            // named nor drawn.
            if (!MATCH_hooks.cutScenes.isPlaying())
                break;
            if (std::exchange(shot, moment.shot) != moment.shot)
                std::printf("%s: %s\n", name.c_str(), moment.shot.c_str());
            // With the usual distance of 30, the pictures show steps 1, 31, 61 and so on.
            if (step % apart == 1)
                strip.add(shown->picture());
        }
        strip.endRow();
    }
    return !strip.isEmpty() && Forge::writePicture(strip.sheet(), arguments.value("--png"));
}

int showScene(const Arguments& arguments)
{
    if (arguments.has("--png"))
    {
        const bool drawn = drawScenes(arguments);
        // The renderer is shut down whether or not the drawing succeeded.
        SGR_shutdown();
        return drawn ? 0 : 1;
    }
    if (arguments.has("--check"))
        return checkScenes(arguments.settings()) ? 0 : 1;
    // The comma prints the hint first and then returns the code for wrong usage.
    return std::puts("lab scene: say NAME --png FILE, or --check"), kUsageError;
}

const Subject kSubject("scene", "cut-scenes, played by the match's own players",
                       {{"NAME ...", "scripts of content/scenes"},
                        {"--png FILE", "draws them as strips of pictures"},
                        {"--apart COUNT", "how many steps lie between two pictures"},
                        {"--side N", "whose scene it is: 0 home, 1 away"},
                        {"--end N", "at which end: 0 or 1"},
                        {"--seed N", "of the match"},
                        {"--check", "fails if a scene is badly cast, staged or filmed"},
                        kSettingsOption},
                       showScene);

} // namespace
} // namespace Lab
