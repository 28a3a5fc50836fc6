// The render module RMBALLSHADOW places the ball's hard shadows and lights the ball.

#include "render/format/binding_table.h"
#include "render/match/scene_update.h"
#include "render/scene/model_light.h"
#include "render/scene/stadium_lighting.h"

namespace
{

float ballLightStrength(LightCode light)
{
    constexpr float kInSun = 1.132f, kInEvening = 1.012f, kWithoutSun = 0.652f;
    return light == LightCode::sun ? kInSun : light == LightCode::sunset ? kInEvening : kWithoutSun;
}

void RMBALLSHADOW_render(SGR::ModelSet& set, void*)
{
    SceneBall& ball = gMatchSetup.ball;
    for (int light = 0; light < kShadowLights; ++light)
        if (ball.bDrawShadow[light])
            ball.shadowTransform[light] = RM_shadowProjection(light, ball.position);
    set.shadowStrength = 1 - LIGHTS_getCoverage(ball.position, gStadiumLighting);
    SGR_setModelLight(set, LIGHTS_applyToModel(gStadiumLighting, ball.position),
                      ballLightStrength(gMatchSetup.lightCode));
}

const SceneModule kBallShadowModule({{"RMBALLSHADOW_render", RMBALLSHADOW_render}});

} // namespace
