/*
 * Times the posing of players and the drawing of their kit text in a real match on a fake GPU. A
 * shared fixture starts the renderer, plays and draws the match once, and leaves a frame open for
 * the loop. Its destructor takes these down in the opposite order.
 */
#include "hot_path.h"
#include "lab/view/shown_match.h"
#include "platform/gpu/fake.h"
#include "render/format/binding_table.h"
#include "render/match/picture.h"
#include "render/people/kit_text.h"
#include "render/people/player_module.h"
#include "system/print.h"

namespace
{

// A match in open play, with a frame open and everybody on the screen.
struct PeopleOnScreen
{
    PeopleOnScreen()
    {
        PRINT_enablechannel(PrintChannel::general, false);
        // The match is entered only if the renderer has started, as the second half of the
        // condition is skipped otherwise.
        if (!Lab::startMatchRenderer({}, std::make_unique<FakeGpuSystem>()) ||
            !(shown = Lab::ShownMatch::enter({})))
            std::abort();
        shown->step(1200);
        shown->draw(Lab::FixedView{{6000, 4000, 0}, {}, 60}, 0.5f);
        SGR_beginFrame(FrameClear::no);
    }
    ~PeopleOnScreen()
    {
        SGR_endFrame();
        // Released by hand, since a member would otherwise outlive this body and so the renderer.
        shown.reset();
        SGR_shutdown();
        PRINT_enablechannel(PrintChannel::general, true);
    }

    std::unique_ptr<Lab::ShownMatch> shown;
};

} // namespace

HOT_PATH("people: 25 posed between two steps", at_most(200, "us"))
{
    const PeopleOnScreen scene;
    const ModuleFunction render = SCENEBIND_lookup("RMPLAYER_render")->function;
    gPicture.sameHeight = true; // nothing resets the transforms here, so each call would stretch them more
    for (auto _ : state)
        for (int index = 0; index < kScenePeople; ++index)
        {
            // Cleared before each call, so that a flag found set after the loop shows that the
            // last round did pose that player.
            gMatchSetup.player[index].posed = 0;
            render(*RMPLAYER_getModelSet(index), &gMatchSetup.player[index]);
        }
    gPicture.sameHeight = false;
    if (!std::ranges::all_of(gMatchSetup.player, &ScenePlayer::posed))
        state.SkipWithError("not everybody is on the screen");
}

HOT_PATH("people: names and numbers of 22", at_most(10, "ms"))
{
    const PeopleOnScreen scene;
    for (auto _ : state)
        RMPLAYER_updateAllKitText();
}
