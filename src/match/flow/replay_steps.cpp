// The flow's steps that record and show replays.

#include "ai/team/messages.h"
#include "match/core/events.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/flow/flow_state.h"
#include "match/flow/steps.h"
#include "match/rules/state.h"
#include "system/settings.h"

// The commentator speaks when a replay has run this long.
static constexpr int kReplayCommentFrames = 100;

bool FLOW_stepSuspendRecording(const StepCall&)
{
    MATCH_hooks.replay.suspendRecording(true);
    return true;
}

bool FLOW_stepResetReplay(const StepCall&)
{
    MATCH_hooks.replay.resetBuffers();
    return true;
}

bool FLOW_stepCaptureHighlight(const StepCall&)
{
    MATCH_hooks.highlights.capture(match().flow.pendingHighlight);
    return true;
}

bool FLOW_stepCaptureOpenPlay(const StepCall& call)
{
    Highlight& moment = match().flow.openPlayHighlight;
    if (moment.frames > 0 && call.channel.elapsed <= call.param1)
        return false;
    if (moment.frames > 0)
        MATCH_hooks.highlights.capture(std::exchange(moment, {}));
    return true;
}

bool FLOW_stepCompactHighlights(const StepCall&)
{
    MATCH_hooks.highlights.compact();
    return true;
}

bool FLOW_stepReplayViewer(const StepCall&)
{
    MATCH_hooks.replay.openViewer();
    return true;
}

// Returns nothing for a goal, whose replay has a line of its own.
static std::optional<CommentaryCue> cueOfReplay()
{
    const MatchState& state = match().state;
    if (state.playState == PlayState::afterGoal)
        return {};
    if (state.playState == PlayState::offsideCalled)
        return CommentaryCue::offsideReplay;
    if (state.playState == PlayState::foulCalled)
        return CommentaryCue::foulReplay;
    return state.restartKind == PlayState::cornerKick ? CommentaryCue::saveReplay
                                                      : CommentaryCue::nearMissReplay;
}

static void announceReplay()
{
    constexpr int kUntilCancelled = 16959; // frames
    const PlayState play = match().state.playState;
    if (play != PlayState::offsideCalled)
        return EVENT_post(play == PlayState::foulCalled ? GameEvent::foulReplayed
                                                        : GameEvent::chanceReplayed);
    EVENT_post(GameEvent::offsideReplayed);
    AIMSG_post(nullptr, kUntilCancelled, AiMessageType::offsideLine, match().foul.position.z);
}

bool FLOW_stepInstantReplay(const StepCall& call)
{
    enum class Stage
    {
        start,
        play
    };
    constexpr int kGoalCommentFrames = 150;
    const HighlightHooks& highlights = MATCH_hooks.highlights;
    if (call.stage<Stage>() == Stage::start)
    {
        if (call.skip || !highlights.startReplay(ReplaySource::lastMoments))
            return true;
        match().flow.replayCommented = false;
        announceReplay();
        call.enter(Stage::play);
    }
    if (call.skip || highlights.stepReplay())
    {
        AIMSG_cancel(nullptr, AiMessageType::offsideLine);
        highlights.endReplay();
        return true;
    }
    const auto cue = cueOfReplay();
    if (call.framesInStage() > (cue ? kReplayCommentFrames : kGoalCommentFrames) &&
        !std::exchange(match().flow.replayCommented, true))
        cue ? EVENT_post158(*cue) : EVENT_post(GameEvent::goalReplayed);
    return false;
}

static void endReel(Transition transition)
{
    MATCH_hooks.startTransition(transition, 0);
    EVENT_post(GameEvent::highlightReel, CueEvent{.code = false});
}

bool FLOW_stepHighlightReel(const StepCall& call)
{
    enum class Stage
    {
        begin,
        startNext,
        play
    };
    const HighlightHooks& highlights = MATCH_hooks.highlights;
    FlowState& flow = match().flow;
    const bool cutShort = call.skip || (call.param1 && !flow.screen) || VAR_getint("SUPER_SOAK");
    if (call.stage<Stage>() == Stage::begin)
    {
        if (cutShort)
            return true;
        if (!highlights.first())
        {
            EVENT_post158(CommentaryCue::noHighlights);
            return true;
        }
        // The commentator speaks when the first highlight is nearly over. If it is the only one, he doesn't
        // announce it.
        flow.replayCommented = !highlights.next();
        highlights.first(); // plays first again
        EVENT_post(GameEvent::highlightReel, CueEvent{.code = true});
        call.enter(Stage::startNext);
    }
    if (cutShort)
    {
        highlights.endReplay();
        endReel(Transition::fadeToBlack);
        return true;
    }
    // The next one begins in the step in which the last one ends, or the match would flash up between them.
    do
    {
        if (call.stage<Stage>() == Stage::startNext && highlights.startReplay(ReplaySource::storedHighlight))
            call.enter(Stage::play);
        if (call.stage<Stage>() == Stage::play && !highlights.stepReplay())
        {
            if (call.channel.elapsed > kReplayCommentFrames && !std::exchange(flow.replayCommented, true))
                EVENT_post158(CommentaryCue::highlightsPlay);
            return false;
        }
        highlights.endReplay();
        call.enter(Stage::startNext);
    } while (highlights.next());
    endReel(Transition::fadeFromHighlights);
    return true;
}
