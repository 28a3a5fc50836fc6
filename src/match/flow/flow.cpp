#include "match/flow/flow.h"

#include "match/core/events.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/flow/online.h"
#include "match/flow/screens.h"
#include "match/flow/stoppages.h"
#include "system/print.h"
#include "system/settings.h"

static FlowChannel& channelOf(Channel channel)
{
    return match().flow.channels[std::size_t(channel)];
}

static void FLOW_registerEvents()
{
    FLOW_registerStoppageEvents();
    FLOW_registerPresentationEvents();
}

void FLOW_init()
{
    FLOW_resetSession();
    FLOW_registerEvents();
    FLOW_watchLink();
}

void FLOW_resetSession()
{
    MATCH_hooks.cutScenes.stop(); // that of a match which is played again
    match().flow = {};
    MATCH_hooks.highlights.clear();
    VAR_setfloat("CROWD_ATTENDANCE_PERCENT", 100);
}

// Removes the last waiting sequence that only presents something or, if there is none, the last one.
static void makeRoom(FlowChannel& channel)
{
    int place = channel.queued - 1;
    while (place > 0 && FLOW_isNeeded(channel.at(place)))
        place--;
    if (place == 0) // the running sequence stays
        place = channel.queued - 1;
    PRINT_message("FLOW_queueSequence - the queue is full: sequence %d gives way\n", int(channel.at(place)));
    for (channel.queued--; place < channel.queued; place++)
        channel.at(place) = channel.at(place + 1);
}

void FLOW_queueSequence(FlowSequence sequence, Channel which)
{
    FlowChannel& channel = channelOf(which);
    if (channel.queued == FlowChannel::kCapacity)
    {
        if (!FLOW_isNeeded(sequence))
            return PRINT_message("FLOW_queueSequence - the queue is full: sequence %d is dropped\n",
                                 int(sequence));
        makeRoom(channel);
    }
    channel.at(channel.queued++) = sequence;
}

bool FLOW_isQueued(FlowSequence sequence, Channel which)
{
    FlowChannel& channel = channelOf(which);
    for (int place = 0; place < channel.queued; place++)
        if (channel.at(place) == sequence)
            return true;
    return false;
}

static void beginStep(FlowChannel& channel, int index)
{
    channel.stepIndex = index;
    channel.elapsed = channel.stage = channel.stageBegan = 0;
    channel.skip = false;
}

void FLOW_popSequence(Channel which)
{
    FlowChannel& channel = channelOf(which);
    VORN_ASSERT(channel.isActive());
    channel.queued--;
    channel.head = (channel.head + 1) % FlowChannel::kCapacity;
    beginStep(channel, 0);
}

void FLOW_skipSteps()
{
    for (FlowChannel& channel : match().flow.channels)
        channel.skip = channel.isActive();
}

// Runs steps until one has to wait.
static void runChannel(Channel which, int frames)
{
    FlowChannel& channel = channelOf(which);
    while (channel.isActive())
    {
        const FlowSteps steps = FLOW_getSequence(channel.at(0));
        const FlowStep& step = steps[channel.stepIndex];
        if (!step.handler({channel, step.param1, step.param2, step.passSkip && channel.skip}))
        {
            channel.elapsed += frames;
            return;
        }
        match().flow.idleFrames = 0;
        if (channel.stepIndex + 1 < std::ssize(steps))
            beginStep(channel, channel.stepIndex + 1);
        else
            FLOW_popSequence(which);
    }
}

// Returns the share of the two halves that has been played; more than 1 in extra time.
static float sharePlayed()
{
    const MatchState& state = match().state;
    return float(state.clock.matchTime) /
           float(std::max(state.periods[kFirstHalf].length + state.periods[kSecondHalf].length, 1));
}

// Spectators leave a one-sided match early: from 90 % of it at a lead of two, 85 % at three, and so on.
static void driftCrowd()
{
    constexpr float kEarlierPerGoal = 0.05f, kStayingPerFrame = 0.999945f;
    const int lead = std::abs(match().statistics.teams[0].goals - match().statistics.teams[1].goals);
    if (lead >= 2 && match().state.clock.period >= kSecondHalf &&
        sharePlayed() > 1 - kEarlierPerGoal * float(lead))
        VAR_setfloat("CROWD_ATTENDANCE_PERCENT", VAR_getfloat("CROWD_ATTENDANCE_PERCENT") * kStayingPerFrame);
}

void FLOW_runSteps(int frames)
{
    constexpr float kUnderWayShare = 0.005f;
    FlowState& flow = match().flow;
    flow.idleFrames++;
    flow.hasRun = true;
    runChannel(Channel::main, frames);
    runChannel(Channel::side, frames);
    // The cut-scene engine lifts the freeze when its scene ends, which is before the restart is set up again.
    if (flow.playHeld)
        match().state.flags |= kMatchFrozen;
    if (!flow.startAnnounced && sharePlayed() > kUnderWayShare)
    {
        flow.startAnnounced = true;
        EVENT_post(GameEvent::flowStep);
    }
    driftCrowd();
    FLOW_onOnlineCheck();
    if (!(match().state.flags & kMatchHalted) && FLOW_isPadMissing() && !VAR_getint("IS_ONLINE_FLOW"))
        EVENT_post(GameEvent::skipRequested);
}

bool FLOW_isChannelActive()
{
    return std::ranges::any_of(match().flow.channels, &FlowChannel::isActive);
}

bool FLOW_isChannel0Active()
{
    return channelOf(Channel::main).isActive();
}

bool FLOW_isSceneShown()
{
    return match().flow.hasRun && !match().flow.sceneHidden;
}

bool FLOW_isPlayShown()
{
    const MatchState& state = match().state;
    return match().flow.hasRun && MATCH_hooks.cutScenes.state() == CutSceneState::idle &&
           !match().flow.highlightPlays &&
           (!(state.clock.flags & kClockStopped) || state.playState == PlayState::shootoutKick);
}
