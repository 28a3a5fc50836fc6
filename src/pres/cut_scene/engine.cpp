#include "pres/cut_scene/engine.h"

#include "match/ball/possession.h"
#include "match/core/besim.h"
#include "match/core/events.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/pitch/conditions.h"
#include "pres/cut_scene/conditions.h"
#include "pres/cut_scene/scene_state.h"
#include "render/frame/overlays.h"
#include "system/settings.h"

namespace
{

using namespace Animation;

void startShot(const SceneNode& node)
{
    g_scene->shotName = g_scene->library.text(node.shot.name);
    g_scene->shot = g_scene->library.findShot(g_scene->shotName);
    if (!g_scene->shot)
        return;
    const SceneShot& shot = *g_scene->shot;
    g_scene->frame = node.shot.startFrame;
    g_scene->lastFrame = node.shot.endFrame;
    g_scene->nextCue = 0;
    g_scene->sameHeight = shot.sameHeight;
    NIS_settleSide(shot, g_scene->script->kind);
    NIS_placeShot(shot, g_scene->script->kind);
    NIS_endShot();
    NIS_enterPeople(shot);
    if (shot.ball)
        BALL_reset(g_scene->placement.place(*shot.ball), KeepHolder::no);
    g_scene->ball.begin(shot, g_scene->placement, g_scene->cast.actors, g_scene->frame, g_scene->lastFrame);
    MATCH_hooks.camera.setShot({.shot = CameraShot::cutScene});
}

void finishScene()
{
    const bool repeats = g_scene->hold && g_scene->script;
    g_scene->shot = nullptr;
    g_scene->view.reset();
    g_scene->state = repeats ? SceneStage::preparing : SceneStage::idle;
    if (repeats)
        return NIS_endShot();
    g_scene->script = nullptr;
    NIS_restorePlayers();
    EVENT_post(GameEvent::cutSceneStopped);
}

void playStep()
{
    while (!g_scene->shot)
    {
        if (g_scene->nextNode == g_scene->selection.size())
            return finishScene();
        const SceneNode& node = *g_scene->selection[g_scene->nextNode++];
        if (node.type == SceneNode::Type::transition)
        {
            MATCH_hooks.startTransition(Transition(node.transition.kind), 0); // a fade, which shows no logo
            return;
        }
        startShot(node);
    }
    // A sequence that was queued before the scene may still change the camera.
    if (MATCH_hooks.camera.shot() != CameraShot::cutScene)
        MATCH_hooks.camera.setShot({.shot = CameraShot::cutScene});
    const SceneShot& shot = *g_scene->shot;
    while (g_scene->nextCue < shot.cues.size() && shot.cues[g_scene->nextCue].frame <= g_scene->frame)
        NIS_applyCue(shot.cues[g_scene->nextCue++]);
    NIS_movePeople();
    g_scene->ball.update();
    NIS_carryCup();
    NIS_updateView();
    if (++g_scene->frame >= g_scene->lastFrame)
        g_scene->shot = nullptr;
}

// Returns the player by whom a script chooses its shots.
PlayerRef findSubject(CutSceneKind kind, PlayerRef bestPlayer)
{
    switch (kind)
    {
    case CutSceneKind::goalCelebration:
        return NIS_findCast(SceneCasting::charged, 0);
    case CutSceneKind::foul:
        return NIS_findCast(SceneCasting::offender, 0);
    case CutSceneKind::corner:
    case CutSceneKind::freeKick:
        return NIS_findCast(SceneCasting::taker, 0);
    case CutSceneKind::injury:
        return NIS_findCast(SceneCasting::injured, 0);
    default:
        return bestPlayer;
    }
}

void prepare()
{
    const PlayerRef bestPlayer = NIS_findCast(SceneCasting::bestPlayer, 0);
    const SceneContext context{.subject = findSubject(g_scene->script->kind, bestPlayer),
                               .bestPlayer = bestPlayer,
                               .night = Lighting(VAR_getint("LIGHTING")) == Lighting::night};
    g_scene->selection = NIS_selectShots(g_scene->script->roots, context);
    g_scene->nextNode = 0;
    g_scene->shotName.clear();
    g_scene->sameHeight = false;
    g_scene->roles.clear();
    g_scene->state = g_scene->hold ? SceneStage::playing : SceneStage::waiting;
}

} // namespace

void NIS_createEngine()
{
    g_scene = std::make_unique<SceneEngine>();
    g_scene->library.load();
    MATCH_hooks.cutScenes = {.update = NIS_update,
                             .state = NIS_getState,
                             .library = [] { return g_scene->library.entries(); },
                             .queue = NIS_queueScript,
                             .start = [](bool repeat) { NIS_forceStart(repeat); },
                             .stop = NIS_stop,
                             .restorePlayers = NIS_restorePlayers};
}

void NIS_destroyEngine()
{
    if (g_scene)
        NIS_stop();
    MATCH_hooks.cutScenes = {};
    g_scene.reset();
}

void NIS_update()
{
    if (g_scene->state == SceneStage::preparing)
        prepare();
    else if (g_scene->state == SceneStage::playing)
        playStep();
}

CutSceneState NIS_getState()
{
    switch (g_scene ? g_scene->state : SceneStage::idle)
    {
    case SceneStage::preparing:
        return g_scene->hold ? CutSceneState::playing : CutSceneState::loading;
    case SceneStage::waiting:
        return CutSceneState::ready;
    case SceneStage::playing:
        return CutSceneState::playing;
    default:
        return CutSceneState::idle;
    }
}

bool NIS_queueScript(const CutSceneEntry& entry)
{
    std::vector<SceneScript>& scripts = g_scene->library.scripts();
    const auto found = std::ranges::find(scripts, entry.name, &SceneScript::name);
    if (g_scene->state != SceneStage::idle || found == scripts.end())
        return false;
    g_scene->script = &*found;
    g_scene->script->timesShown++;
    g_scene->occasion.reset();
    g_scene->state = SceneStage::preparing;
    return true;
}

bool NIS_forceStart(bool hold)
{
    if (g_scene->state != SceneStage::waiting)
        return false;
    BESIM_freeze();
    g_scene->hold = hold;
    g_scene->state = SceneStage::playing;
    return true;
}

void NIS_stop()
{
    g_scene->hold = false;
    if (g_scene->state == SceneStage::playing || g_scene->state == SceneStage::preparing)
        finishScene();
    g_scene->state = SceneStage::idle;
    g_scene->script = nullptr;
}

void NIS_restorePlayers()
{
    NIS_endShot();
    for (VORNActor& actor : match().actors->all)
        actor.resetDampers();
    BESIM_unfreeze();
}

std::optional<CameraView> NIS_cameraView()
{
    return g_scene ? g_scene->view : std::nullopt;
}

bool NIS_hasSameHeight()
{
    return g_scene && g_scene->sameHeight;
}

SceneMoment NIS_currentMoment()
{
    if (!g_scene || !g_scene->shot || !g_scene->script)
        return {};
    const SceneShot& shot = *g_scene->shot;
    const auto next = std::ranges::find_if(shot.camera, [](const SceneCameraKey& key)
                                           { return key.frame > g_scene->frame; });
    return {.script = g_scene->script->name,
            .shot = g_scene->shotName,
            .frame = g_scene->frame,
            .people = shot.people,
            .cast = g_scene->cast.actors,
            .watched = (next == shot.camera.begin() ? next : std::prev(next))->targetOf,
            .side = g_scene->side};
}

void NIS_printNames()
{
    constexpr int kLeft = 45, kScriptTop = 45, kSequenceTop = 60; // pixels
    if (!g_scene || g_scene->state != SceneStage::playing)
        return;
    SGR_printAt(kLeft, kScriptTop, "Script: %s", g_scene->script->name.c_str());
    SGR_printAt(kLeft, kSequenceTop, "Sequence: %s", g_scene->shotName.c_str());
}
