// The picture's part in the game's match.

#include "file/loader.h"
#include "match/core/hooks.h"
#include "match/core/modes.h"
#include "render/frame/configuration.h"
#include "render/frame/renderer.h"
#include "render/match/driver.h"
#include "render/match/frame_capture.h"
#include "render/match/kits.h"
#include "render/match/scene_setup.h"
#include "render/match/scene_update.h"
#include "render/people/player_module.h"
#include "shell/clock.h"
#include "shell/moments.h"
#include "shell/state.h"
#include "system/settings.h"

namespace
{

// While a match is entered: whether it goes ahead, and can be drawn.
bool isPictureWanted()
{
    return BE_exitReason == ExitReason::none && SGR_isInitialised();
}

// A failed start sends the user back to the front end. The changed exit reason also makes
// isPictureWanted false for steps that ask later.
void finishScene()
{
    if (!RM_init())
        BE_exitReason = ExitReason::frontEnd;
}

void startScenePeriod()
{
    MATCH_hooks.replay.resetBuffers();
    RM_reloadSceneNow();
}

// The scene must be updated before it is rendered. The clock's fraction tells the update where
// between two steps this picture lies.
void drawMatchPicture()
{
    RMCONFIG_followQualityOption();
    RM_updateDirtyPlayers();
    RM_updateScene(CLOCK_get().fraction());
    RM_render();
}

// Both functions are template arguments, so each combination is a plain function that needs no
// stored state. The condition is tested when the step runs, not when it is set up, and a result of
// the call is dropped.
template<bool (*condition)(), auto call>
void runIf()
{
    if (condition())
        call();
}

const ShellStep kColourStep(FrontEndEntry::colours, "kit colours", RM_loadColourTable);
// Runs without a condition. It clears the match set-up, so it has to come before the scene set-up
// below.
const ShellStep kKitStep(MatchEntry::loader, "kits", RM_setupKits);
const ShellStep kSetUpStep(MatchEntry::weather, "scene set-up",
                           runIf<isPictureWanted, RM_setupPitchAndCrowd>);
const ShellStep kLoadStep(MatchEntry::scene, "scene", runIf<isPictureWanted, RM_loadScene>);
const ShellStep kFilesStep(MatchEntry::loadFiles, "files", [] { System::AsynchLoader::get().loadAll(); });
const ShellStep kFinishStep(MatchEntry::loaded, "scene", runIf<isPictureWanted, finishScene>);
const ShellStep kCleanKitsStep(MatchStart::kits, "clean kits", runIf<RM_hasScene, RMPLAYER_resetKitDirt>);
const ShellStep kPeriodStep(PeriodStart::scene, "scene", runIf<RM_hasScene, startScenePeriod>);
const ShellStep kPictureStep(Picture::scene, "match", runIf<RM_hasScene, drawMatchPicture>);
const ShellStep kPosesStep(MatchEnd::poses, "captured poses", RM_closeFrameCapture);
// Asks for an initialised renderer and not for a scene, unlike the steps that draw.
const ShellStep kExitStep(MatchEnd::scene, "scene", runIf<SGR_isInitialised, RM_exit>);

} // namespace
