// lab transition: draws the fades and wipes between two shots.

#include "pres/transition/transition.h"
#include "lab/lab.h"
#include "lab/replay/strip.h"
#include "lab/view/shown_match.h"
#include "qvgl/state/screen_grab.h"
#include "render/frame/renderer.h"

namespace Lab
{
namespace
{

// Each row shows one transition from the open-play view to one behind the goal.
bool drawTransitions(const Arguments& arguments)
{
    constexpr int kStepsBefore = 200, kFramesApart = 6, kGrabWidth = 1024, kGrabHeight = 512;
    constexpr Transition kShown[] = {
        Transition::fadeFromBlack, Transition::fadeToBlack,     kCrossFade,         Transition::wipe,
        Transition::teamLogo,      Transition::competitionLogo, Transition::spiral, Transition::squares};
    const auto settings = Strip::settings();
    // The match is entered only if the renderer has started. Either failure leaves shown empty,
    // and the return comes before any texture is loaded.
    const auto shown = startMatchRenderer(settings) ? ShownMatch::enter(settings) : nullptr;
    if (!shown)
        return false;
    TRANSITION_loadTextures();
    shown->step(kStepsBefore);
    Strip strip;
    const FixedView behindGoal{{100, 200, 3300}, {0, 60, 2000}, 50};
    const FixedView fromTheSide{{3600, 1000, 0}, {0, 0, 600}, 24};
    for (const Transition kind : kShown)
    {
        shown->draw(fromTheSide);
        // The request stands between two draws of the same view, so whichever of them serves it,
        // the grab holds the side view and not the last row's view from behind the goal.
        SGR_requestScreenGrabAt(kGrabWidth, kGrabHeight);
        shown->draw(fromTheSide);
        // Each tile is the new shot with the transition six frames further on: 0, 6, 12 and so on.
        for (int tile = 0; tile < Strip::kColumns; tile++)
            strip.add(shown->picture(behindGoal, 1, [&] { TRANSITION_draw(kind, 0, tile * kFramesApart); }));
    }
    TRANSITION_purgeTextures();
    return Forge::writePicture(strip.sheet(), arguments.value("--png"));
}

int showTransition(const Arguments& arguments)
{
    // The comma prints the hint first and then makes kUsageError the result.
    if (!arguments.has("--png"))
        return std::puts("lab transition: say --png FILE"), kUsageError;
    const bool drawn = drawTransitions(arguments);
    // Runs whether or not the drawing succeeded, which is why the result is kept first. By then
    // drawTransitions has returned and its locals are gone.
    SGR_shutdown();
    return drawn ? 0 : 1;
}

const Subject kSubject("transition", "the fades and wipes between two shots",
                       {{"--png FILE", "draws each as a row of pictures"}}, showTransition);

} // namespace
} // namespace Lab
