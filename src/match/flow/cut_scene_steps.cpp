// The flow's steps that play cut-scenes and tidy up after them.

#include "ai/player/tasks/tasks.h"
#include "anim/match_animation.h"
#include "match/ball/possession.h"
#include "match/core/actors.h"
#include "match/core/events.h"
#include "match/core/hooks.h"
#include "match/flow/cut_scene_choice.h"
#include "match/flow/flow_state.h"
#include "match/flow/steps.h"

static void abortCutScene()
{
    EVENT_post(GameEvent::noCutSceneFound);
    MATCH_hooks.popups.close();
    MATCH_hooks.cutScenes.stop();
}

// Returns false if there is no cut-scene to wait for.
static bool queueCutScene(CutSceneKind kind)
{
    const CutSceneEntry* const script = FLOW_findCutScene(kind);
    if (!script)
        EVENT_post(GameEvent::noCutSceneFound);
    if (script && MATCH_hooks.cutScenes.queue(*script))
    {
        match().flow.cutScene = kind;
        return true;
    }
    MATCH_hooks.cutScenes.stop();
    return false;
}

bool FLOW_stepPlayCutScene(const StepCall& call)
{
    enum class Stage
    {
        awaitEngine,
        load
    };
    FlowState& flow = match().flow;
    flow.cutSceneStopped = false;
    // Otherwise the restart could be taken while the script is still loading.
    flow.playHeld |= match().state.playState <= PlayState::shootoutKick;
    if (call.stage<Stage>() == Stage::awaitEngine)
    {
        if (MATCH_hooks.cutScenes.state() != CutSceneState::idle)
            return false;
        call.enter(Stage::load);
        return !queueCutScene(CutSceneKind(call.param1));
    }
    if (call.skip)
        abortCutScene();
    return call.skip || MATCH_hooks.cutScenes.state() != CutSceneState::loading;
}

bool FLOW_stepWaitCutScene(const StepCall& call)
{
    enum class Stage
    {
        play,
        skipped
    };
    const CutSceneHooks& scenes = MATCH_hooks.cutScenes;
    MATCH_hooks.replay.suspendRecording(true);
    if (call.skip && call.stage<Stage>() == Stage::play)
    {
        abortCutScene();
        call.enter(Stage::skipped);
    }
    if (!call.skip && std::exchange(match().flow.cutSceneStopped, false))
        return true;
    if (!call.skip && scenes.state() == CutSceneState::ready)
        scenes.start(call.param1);
    return scenes.state() == CutSceneState::idle;
}

bool FLOW_stepAfterCutScene(const StepCall& call)
{
    constexpr int kCasts = 22;
    FlowState& flow = match().flow;
    // The scene behind the choice of a set play does not end by itself.
    if (MATCH_hooks.cutScenes.state() != CutSceneState::idle)
        MATCH_hooks.cutScenes.stop();
    MATCH_hooks.cutScenes.restorePlayers();
    const auto shown = std::exchange(flow.cutScene, {});
    if (shown == CutSceneKind::substitutionProtest || shown == CutSceneKind::substitution)
        flow.substitutionScenes = (flow.substitutionScenes + 1) % kCasts;
    return FLOW_stepStandAll(call);
}

bool FLOW_stepStandAll(const StepCall&)
{
    for (const MatchTeam& team : match().teams)
        for (const PlayerRef player : team.onPitch())
            AITASK_reset(*player);
    for (Animation::VORNActor& actor : match().actors->all)
    {
        actor.setMoveTarget(actor.getPosition(), true);
        actor.setSpeed(0);
        actor.playSequence(*Animation::ANIM_findSequence("M_STAND"), actor.getFacing(), 0);
    }
    BALL_reset(kOutOfSight, KeepHolder::no);
    return true;
}
