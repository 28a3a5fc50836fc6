// The steps that the flow's sequences are made of. A step is called once a frame and returns true when it is
// complete. Parameters are named in brackets.
#pragma once

#include "match/flow/flow_state.h"

struct StepCall
{
    FlowChannel& channel;
    int param1, param2;
    bool skip; // the user has asked to skip this step, and it may be skipped

    // For steps that go through several stages, which an enum of their own names.
    template<class Stage>
    Stage stage() const
    {
        return Stage(channel.stage);
    }
    template<class Stage>
    void enter(Stage next) const
    {
        channel.stage = int(next);
        channel.stageBegan = channel.elapsed;
    }
    int framesInStage() const { return channel.elapsed - channel.stageBegan; }
};

// --- steps.cpp
bool FLOW_stepWait(const StepCall& call);      // (frames)
bool FLOW_stepShowScene(const StepCall& call); // (shown)
bool FLOW_stepPostFlowEvent(const StepCall& call);
// Lets the rules go on: they set up the restart, or close the period.
bool FLOW_stepEndPresentation(const StepCall& call);
bool FLOW_stepTransition(const StepCall& call); // (Transition)
// Sets up the restart once more, after a cut-scene has moved the players.
bool FLOW_stepRestartPlay(const StepCall& call);
// Lets a person choose one of four set plays with the stick.
bool FLOW_stepChooseSetPlay(const StepCall& call);
// Fades to black if there was a set play to choose. Otherwise the transition that began just before the
// choice still runs, and may uncover the restart.
bool FLOW_stepFadeAfterChoice(const StepCall& call);
bool FLOW_stepShowPopup(const StepCall& call); // (Popup)
bool FLOW_stepClosePopup(const StepCall& call);
bool FLOW_stepResetPopups(const StepCall& call);
bool FLOW_stepShowMatchScreen(const StepCall& call); // (MatchScreen)
bool FLOW_stepPendingSubstitutions(const StepCall& call);

// --- camera_steps.cpp
bool FLOW_stepCameraShot(const StepCall& call);    // (CameraShot, ShotChange)
bool FLOW_stepRestartCamera(const StepCall& call); // (ShotChange) the shot that suits the play state
bool FLOW_stepDefaultCamera(const StepCall& call);
bool FLOW_stepWaitForKick(const StepCall& call);
// (CloseUpSubject, frames) Shows a player's gesture in close-up.
bool FLOW_stepReactionShot(const StepCall& call);

// --- cut_scene_steps.cpp
bool FLOW_stepPlayCutScene(const StepCall& call); // (CutSceneKind) chooses and loads one
bool FLOW_stepWaitCutScene(const StepCall& call); // (repeat) starts it and waits for its end
bool FLOW_stepAfterCutScene(const StepCall& call);
// Stops all players and officials, and puts the ball out of sight.
bool FLOW_stepStandAll(const StepCall& call);

// --- replay_steps.cpp
bool FLOW_stepSuspendRecording(const StepCall& call);
bool FLOW_stepResetReplay(const StepCall& call);
bool FLOW_stepCaptureHighlight(const StepCall& call); // the moment that has stopped play
// (frames) Waits that long and keeps the noted moment of open play. If a goal, a save or a miss has come out
// of it meanwhile, that is kept instead, and this step ends at once: the stoppage must not wait for it.
bool FLOW_stepCaptureOpenPlay(const StepCall& call);
bool FLOW_stepCompactHighlights(const StepCall& call);
bool FLOW_stepInstantReplay(const StepCall& call);
// (behindScreen) Replays all stored highlights; behind a screen only as long as that is open.
bool FLOW_stepHighlightReel(const StepCall& call);
bool FLOW_stepReplayViewer(const StepCall& call);
