/*
 * Passes the pitch's settings to the shared scene set-up and to the renderer. The step and the
 * line module write fields of gMatchSetup, while the two camera operations change the near plane
 * and put it back, so they must enclose whatever is to be drawn with the changed one.
 */
#include "render/modules/pitch.h"

#include "render/format/binding_table.h"
#include "render/match/driver.h"
#include "render/match/picture.h"
#include "render/scene/model_textures.h"

namespace
{

// Looking the textures up reports those that are missing.
void RMPITCH_init(SGR::ModelSet& set, void*)
{
    if (const SGRTEX::TextureSet* textures = SGSM_getTextureSet(set, 0))
        for (const char* name : {"detl", "dtl2"})
            SGRTEX_getTexture(*textures, SGRTEX_code(name));
}

void RMLINE_render(SGR::ModelSet&, void*)
{
    gMatchSetup.stadium.bPitchLineEnable = 1;
}

void RMCAMERAOP_setForPitch(SGR::ModelSet&, void*)
{
    constexpr float kPitchNear = 20;
    // The near plane is changed only in this local copy. RMCAMERAOP_resetToDefault undoes it by
    // setting what RM_getPerspective returns.
    Perspective perspective = RM_getPerspective();
    perspective.nearPlane = kPitchNear;
    SGR_setPerspective(perspective);
}

void RMCAMERAOP_resetToDefault(SGR::ModelSet&, void*)
{
    SGR_setPerspective(RM_getPerspective());
}

const SceneModule kPitchModules({{"RMPITCH_init", RMPITCH_init},
                                 {"RMPITCH_render", SCENEBIND_doNothing},
                                 {"RMPITCH_purge", SCENEBIND_doNothing},
                                 {"RMLINE_init", SCENEBIND_doNothing},
                                 {"RMLINE_render", RMLINE_render},
                                 {"RMLINE_purge", SCENEBIND_doNothing},
                                 {"RMCAMERAOP_setForPitch", RMCAMERAOP_setForPitch},
                                 {"RMCAMERAOP_resetToDefault", RMCAMERAOP_resetToDefault}});

} // namespace

void RMPITCH_step()
{
    ScenePitch& pitch = gMatchSetup.pitch;
    for (int axis = 0; axis < 3; ++axis)
        pitch.detailtransform[axis][axis] = 1;
    // A kValue of 0 in the picture counts as not set, and the default takes its place.
    pitch.nPS2KValue = gPicture.kValue ? gPicture.kValue : kDefaultKValue;
}
