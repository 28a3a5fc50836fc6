// What the presentation tells the renderer about each picture, and what it adds to the scene.

#include "pres/camera/camera.h"
#include "pres/cut_scene/engine.h"
#include "pres/hud/field_indicators.h"
#include "pres/hud/hud.h"
#include "pres/replay/replay_store.h"
#include "pres/transition/transition.h"
#include "render/match/picture.h"
#include "system/settings.h"

static void describePicture(ShownPicture& picture)
{
    const CameraView* const view = CAMERA_state();
    picture.view = view ? std::optional(*view) : std::nullopt;
    picture.shot = CAMERA_getShot();
    picture.style = CAMERA_getStyle();
    picture.kValue = PRES_kValue;
    picture.replay.reset();
    if (const std::optional<StatePair> states = REPLAY_getPlayback())
        picture.replay.emplace(*states);
    // The camera stays with a scene for some steps after its end.
    picture.sameHeight = picture.shot == CameraShot::cutScene && NIS_hasSameHeight();
}

static void drawOverScene()
{
    TRANSITION_update();
    if (VAR_getint("DEBUG_SHOW_NIS_INFO"))
        NIS_printNames();
}

[[maybe_unused]] static const bool s_areHooksSet = []
{
    RM_hooks = {.describe = describePicture,
                .nameChanged = HUD_refreshPlayerName,
                .placeAimMarker = HUD_updateBallAimMarker,
                .drawOverScene = drawOverScene};
    return true;
}();
