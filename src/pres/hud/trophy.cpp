// The scene's render module RMTROPHY: shows the cup in place of the ball while a cut-scene asks for it.

#include "match/core/actors.h"
#include "match/core/events.h"
#include "match/core/hooks.h"
#include "render/format/binding_table.h"
#include "render/scene/model_light.h"
#include "render/scene/stadium_lighting.h"

namespace
{

int g_framesAfterScene = 0;

void showTrophy(bool shown)
{
    gMatchSetup.trophy.bRender = shown;
    gMatchSetup.ball.bEnable = !shown;
    g_framesAfterScene = 0;
}

void RMTROPHY_onEvent(GameEvent, const EventPayload& payload)
{
    if (const int value = EVENT_read<SceneCommandEvent>(payload).arguments[0]; value == 0 || value == 1)
        showTrophy(value);
}

void RMTROPHY_init(SGR::ModelSet&, void*)
{
    gMatchSetup.trophy.transform = Matrix44();
    EVENT_register(GameEvent::sceneCommand, RMTROPHY_onEvent);
}

void RMTROPHY_render(SGR::ModelSet& set, void*)
{
    constexpr int kSpecialCup = 666, kLingerFrames = 30;
    constexpr float kSpecialCupScale = 0.55f;
    SceneTrophy& trophy = gMatchSetup.trophy;
    if (!trophy.bRender)
        return;
    const float scale = trophy.nWhichTrophy == kSpecialCup ? kSpecialCupScale : 1;
    const Vector3 ball = gMatchSetup.ball.position;
    trophy.transform = Matrix44::Compose({scale, scale, scale}, {}, {});
    if (const PlayerRef holder = match().ball.possessor)
        MAT4_rotatey(trophy.transform, PLAYER_getFacing(*holder));
    MAT4_translate(trophy.transform, ball - Vector3{0, BallState::kRadius, 0});
    SGR_setModelLight(set, LIGHTS_applyToModel(gStadiumLighting, ball), gStadiumLighting.irradianceScale);

    if (MATCH_hooks.cutScenes.state() != CutSceneState::idle)
        g_framesAfterScene = 0;
    else if (++g_framesAfterScene > kLingerFrames)
        showTrophy(false);
}

const SceneModule kTrophyModule({{"RMTROPHY_init", RMTROPHY_init}, {"RMTROPHY_render", RMTROPHY_render}});

} // namespace
