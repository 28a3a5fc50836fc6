#include "match/core/events.h"

#include "system/print.h"

#include <array>

// The payload that each event is posted with; those that stand nowhere have none.
template<class Payload>
static constexpr std::size_t kIndexOf = EventPayload(Payload{}).index();

static std::size_t payloadOf(GameEvent event)
{
    using enum GameEvent;
    switch (event)
    {
    case foulContact:
    case foulAwarded:
    case playedOn:
    case tackleWon:
    case tackleOutcome:
    case tackleFoul:
    case tackleFoulOutcome:
    case tackleMissed:
    case advantageOver:
        return kIndexOf<ContactEvent>;
    case goalAnnounced:
    case shootoutGoalAnnounced:
    case goalDetails:
        return kIndexOf<GoalEvent>;
    case outForGoalKick:
    case outForCorner:
    case outForThrowIn:
    case goalScored:
    case ballReleased:
    case ballTaken:
    case throwInIntoGoal:
        return kIndexOf<AwardEvent>;
    case ballBounced:
    case netHit:
    case netBulges:
        return kIndexOf<BallEvent>;
    case postHit:
    case barHit:
        return kIndexOf<FrameHitEvent>;
    case timeIsUp:
    case periodWhistle:
    case throwInSignal:
    case cornerSignal:
    case goalKickSignal:
    case restartWhistle:
        return kIndexOf<SignalEvent>;
    case substitution:
        return kIndexOf<LineUpEvent>;
    case periodStarted:
        return kIndexOf<PeriodEvent>;
    case shotMissed:
        return kIndexOf<ShotMissedEvent>;
    case foulCalled:
        return kIndexOf<CardEvent>;
    case restartSetUp:
    case receiverPicked:
    case kickOffTaken:
    case crowdCue:
    case flowCue:
    case transitionStarted:
    case commentaryCue:
    case highlightReel:
    case presentationCue:
    case directorCue:
        return kIndexOf<CueEvent>;
    case sceneCommand:
        return kIndexOf<SceneCommandEvent>;
    case matchScreenShown:
    case matchScreenClosed:
        return kIndexOf<ScreenEvent>;
    case playStopped:
    case playerInjured:
    case tackleMade:
    case ballGained:
    case ballLost:
    case ballOut:
    case setPieceStruck:
    case bodyContact:
    case ballReceived:
    case ballHandled:
    case kickMade:
    case keeperContest:
    case keeperContestAgain:
    case penaltyRunUp:
    case penaltyStruck:
    case possessionChangedSides:
    case throwInTaken:
    case throwInReleased:
    case freeKickDelivered:
    case setPieceDelivered:
    case shortRestartTaken:
    case scoringRangeReached:
    case scoringRangeNoted:
    case fellForward:
    case fellBackward:
    case substitutionAnnounced:
    case substitutionReaction1:
    case substitutionReaction2:
    case keeperStruck:
    case deflected:
    case assistedPass:
    case playerInvolved:
    case knockedDown:
        return kIndexOf<PlayEvent>;
    default:
        return 0;
    }
}

static std::array<std::array<EventHandler, 7>, kGameEvents> g_listeners{};

bool EVENT_register(GameEvent event, EventHandler handler)
{
    for (EventHandler& place : g_listeners[std::size_t(event)])
    {
        if (!place)
            place = handler;
        if (place == handler)
            return true;
    }
    return false;
}

void EVENT_post(GameEvent event, const EventPayload& payload)
{
    if (payload.index() != 0 && payload.index() != payloadOf(event))
        ERROR_report("EVENT_post - event %d has another payload\n", int(event));
    for (const EventHandler handler : g_listeners[std::size_t(event)])
    {
        if (!handler)
            return;
        handler(event, payload);
    }
}

void EVENT_clearAll()
{
    g_listeners = {};
}
