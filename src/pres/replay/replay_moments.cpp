// The replays' part in a match, with or without a screen.

#include "pres/replay/replay_moments.h"

#include "match/core/hooks.h"
#include "pres/replay/director.h"
#include "pres/replay/highlights.h"
#include "pres/replay/replay_store.h"
#include "shell/moments.h"
#include "shell/state.h"

static void forgetMatch()
{
    HIGHLIGHT_reset();
    HIGHLIGHT_clearEvents();
    REPLAY_clearHighlights();
    REPLAY_resetBuffers();
    REPLAY_setSuspended(true);
}

void REPLAY_openForMatch()
{
    HIGHLIGHT_loadReplayScript("data/cmn/be/replayz.bin");
    HIGHLIGHT_registerEvents();
    forgetMatch();
    MATCH_hooks.replay.suspendRecording = REPLAY_setSuspended;
    MATCH_hooks.replay.isRecordingSuspended = [] { return !REPLAY_isRecording(); };
    MATCH_hooks.replay.resetBuffers = REPLAY_resetBuffers;
    MATCH_hooks.highlights = {.clear = forgetMatch,
                              .capture = [](const Highlight& highlight)
                              { REPLAY_captureHighlight(highlight); },
                              .goalValue = HIGHLIGHT_goalValue,
                              .followsHighlight = HIGHLIGHT_followsHighlight,
                              .first = REPLAY_firstHighlight,
                              .next = REPLAY_nextHighlight,
                              .startReplay = HIGHLIGHT_startReplay,
                              .stepReplay = HIGHLIGHT_stepScript,
                              .endReplay = HIGHLIGHT_reset};
}

void REPLAY_closeForMatch()
{
    forgetMatch();
    MATCH_hooks.replay = {};
    MATCH_hooks.highlights = {};
}

static const ShellStep kEnterReplays(MatchEntry::scripts, "replays",
                                     []
                                     {
                                         if (BE_exitReason == ExitReason::none)
                                             REPLAY_openForMatch();
                                     });
static const ShellStep kRecordStep(MatchStep::replay, "record", REPLAY_recordStep);
static const ShellStep kLeaveReplays(MatchEnd::replay, "replays", REPLAY_closeForMatch);
