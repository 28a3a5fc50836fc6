// How the match tells everything around it what happened. Posting calls all listeners of an event at once, in
// the order of registration. Listeners above the match (commentary, crowd, cameras, highlights) register at
// match entry; all are forgotten at its end.
//
//     EVENT_register(GameEvent::postHit, [](GameEvent, const EventPayload& payload) { … });
//     EVENT_post(GameEvent::postHit, FrameHitEvent{team, end});
#pragma once

#include "match/core/presentation.h"
#include "match/core/refs.h"
#include "system/vector.h"

#include <array>
#include <cstdint>
#include <variant>

// Data files name events by these numbers. The gaps are numbers that nothing posts.
enum class GameEvent : std::uint8_t
{
    playResumed = 0, // a restart was taken
    foulWhistle = 1,
    playStopped = 2,
    timeIsUp = 3,
    periodWhistle = 4,
    substitution = 6,
    lineUpsReady = 7,
    restartSetUp = 8,
    restartAimed = 9,
    restartAimedLong = 10,
    receiverPicked = 11,
    setPlayRunWon = 12,
    setPlayRunDecided = 13,
    playerInjured = 14,
    skipRequested = 15,
    shootoutKickOver = 16,
    shotMissed = 17,
    cutSceneStopped = 19,
    sceneCommand = 23, // to the trophy and whatever else takes part in a cut-scene
    tackleMade = 24,
    matchStarted = 25,
    periodStarted = 26,
    ballGained = 27,
    ballLost = 28,
    goalKickAfterNearMiss = 29,
    cornerAfterHighlight = 30,
    cornerAwarded = 31,
    cornerForTeam0 = 32,
    cornerForTeam1 = 33,
    goalKickAwarded = 34,
    throwInAwarded = 35,
    goalAnnounced = 36,
    shootoutGoalAnnounced = 37,
    shootoutKickMissed = 38,
    flowStep = 39,
    matchFrozen = 41,
    stoppageShown = 42, // the presentation of a stoppage has ended, so the rules may continue
    periodOver = 43,
    restartTaken = 44,
    shootoutKickTaken = 45,
    // The restart or goal that follows from the ball leaving the pitch.
    outForGoalKick = 46,
    outForCorner = 47,
    outForThrowIn = 48,
    goalScored = 49,
    ballReleased = 50,
    ballTaken = 51,
    offsideSnapshot = 52,
    foulContact = 53,
    foulAwarded = 54,
    ballOut = 55,
    throwInSignal = 56,
    cornerSignal = 57,
    goalKickSignal = 58,
    postHit = 59,
    barHit = 60,
    ballBounced = 62,
    netHit = 63,
    netBulges = 64,
    setPieceStruck = 65,
    bodyContact = 71,
    ballReceived = 75,
    ballHandled = 76, // received, or struck at a set piece
    kickMade = 78,
    keeperContest = 79,
    keeperContestAgain = 80,
    keeperDistributes = 81,
    kickOffTaken = 82,
    penaltyRunUp = 83,
    penaltyStruck = 84,
    possessionChangedSides = 85,
    setPieceTakerReady = 86,
    setPieceContest = 87,
    setPieceFinished = 88,
    throwInTaken = 89,
    throwInReleased = 90,
    setPieceKicked = 91,
    freeKickDelivered = 92,
    setPieceDelivered = 93,
    shortRestartTaken = 94,
    addedTimeBegins = 96,
    restartWhistle = 97,
    scoringRangeReached = 98,
    scoringRangeNoted = 99,
    assistedPass = 101,
    foulCalled = 102,
    advantageWatched = 103,
    advantageOver = 104,
    playedOn = 105,
    tackleWon = 106,
    tackleOutcome = 107,
    tackleFoul = 108,
    foulFromBehind = 109,
    tackleFoulOutcome = 110,
    fellForward = 111,
    fellBackward = 112,
    fellHard = 113,
    tackleMissed = 114,
    goalDetails = 115,
    goalByTeam0 = 116,
    goalByTeam1 = 117,
    throwInIntoGoal = 118,
    substitutionAnnounced = 119,
    keeperStruck = 120,
    deflected = 121,
    playerInvolved = 122, // as one of the wall, when a free kick is taken
    knockedDown = 123,
    highlightStarted = 124,
    replayEnded = 125,
    matchSetUp = 127,
    refereeDone = 129,
    crowdCue = 130,
    highlightShown = 131,
    highlightDone = 132,
    noCutSceneFound = 134,
    flowCue = 136,
    transitionStarted = 137,
    cameraCut = 140,
    foulCallDone = 142,
    optionsChanged = 143,
    // What the flow shows, for the commentary.
    goalReplayed = 145,
    offsideReplayed = 146,
    foulReplayed = 147,
    chanceReplayed = 148,
    shooterTracked = 149, // in a close-up with a camera track
    scorerTracked = 150,
    bigChanceMissed = 152,
    smallGoalScored = 153,
    shooterShown = 154, // in a plain close-up
    scorerShown = 155,
    animationCue = 156,
    cameraChosen = 157,
    commentaryCue = 158,
    directorCue = 159, // from a replay's script
    sketchStarted = 160,
    highlightReel = 161,
    matchScreenShown = 162,
    matchScreenClosed = 163,
    presentationCue = 164,
    replayViewerOpened = 165,
    replayViewerMoved = 166,
    replayViewerClosed = 167,
    speechStarted = 168,
    speechEnded = 169,
    wonByTeam0 = 170,
    wonOtherwise = 171,
    armsRaised = 172,
    armsLowered = 173,
    outInOpenPlay = 174,
    substitutionReaction1 = 175,
    substitutionReaction2 = 176,
    foulCallDoneWithInjury = 177,
    tensePenalty = 178,
    headerPlanned = 179,
    flowEnded = 180,
};
inline constexpr int kGameEvents = 182;

// The payload of most events that concern one player.
struct PlayEvent
{
    PlayerRef player;
    PlayerRef other;
    int subKind = 0;
    int value = 0;
    std::uint32_t flags = 0; // PlayEventFlag
    int team = 0;
    Vector3 position;
    float speed = 0; // of the ball
};
enum PlayEventFlag : std::uint32_t
{
    kEventPlayerInOuterThird = 0x400,
    kEventPossessorInOuterThird = 0x800,
    kEventOpenPlay = 0x1000
};

// A contact between two players, which the rules judge and the commentary reports.
struct ContactEvent
{
    PlayerRef offender, victim;
    float victimFacing = 0, offenderFacing = 0; // at the contact, in turns
    int contactValue = 0;
    int tackleKind = 0;
    int outcome = 0;
    bool flagA = false, flagB = false;
};

struct GoalEvent
{
    PlayerRef keeper, scorer;
    int scorerId = 0;
    bool byTeam0 = false, ownGoal = false;
    int end = 0; // of the goal
};

enum class AwardKind : std::uint8_t
{
    none = 0,
    throwIn = 1,
    corner = 2,
    goalKick = 3,
    goal = 6
};

// The ball went out of play, or possession changed in open play.
struct AwardEvent
{
    AwardKind kind = AwardKind::none;
    int team = 0; // who takes the restart
    int scoringTeam = 0;
    PlayerRef player;
};

struct BallEvent
{
    Vector3 position;
    Vector3 velocity = {}; // of a ball that hits a net: before the contact, in units per frame
    float speed = 0;
    int netPart = 0;
    bool possessed = false;
};

// The ball hit a post or the bar: the team that shot, and the end of the goal.
struct FrameHitEvent
{
    int team = 0, end = 0;
};

struct SignalEvent // a whistle or signal of the referee
{
    Vector3 position;
    bool matchOver = false;
};

struct LineUpEvent
{
    int team = 0, outId = 0, inId = 0;
};

struct PeriodEvent
{
    bool shootout = false;
    int period = 0;
};

struct ShotMissedEvent // distances in feet; negative inside the goal frame
{
    int wide = 0, over = 0;
};

enum class CardShown : std::uint8_t
{
    none = 1,
    yellow = 2,
    secondYellow = 3,
    red = 4
};

struct CardEvent
{
    CardShown card = CardShown::none;
    int team = 0;
};

struct ScreenEvent // a screen over the match
{
    MatchScreen kind = MatchScreen::pause;
    int pauses = 0, allowedPauses = 0;
};

struct CueEvent
{
    int code = 0;
    PlayerRef player;
    int value = 0;
};

struct SceneCommandEvent
{
    int type = 0;
    std::array<int, 3> arguments{};
};

using EventPayload = std::variant<std::monostate, PlayEvent, ContactEvent, GoalEvent, AwardEvent, BallEvent,
                                  FrameHitEvent, SignalEvent, LineUpEvent, PeriodEvent, ShotMissedEvent,
                                  CardEvent, ScreenEvent, CueEvent, SceneCommandEvent>;
// Each event is posted with one of these payload types, or with none; events.cpp has the table.
using EventHandler = void (*)(GameEvent event, const EventPayload& payload);

// Adds a listener. Returns false if the event has seven already. Registering a listener twice has no effect.
bool EVENT_register(GameEvent event, EventHandler handler);
void EVENT_post(GameEvent event, const EventPayload& payload = {});
void EVENT_clearAll();

// The codes of GameEvent::commentaryCue that the flow and the computer's manager post.
enum class CommentaryCue : std::uint8_t
{
    teamAttacks = 17,
    teamDefends = 18,
    teamHoldsLead = 22,
    bigGoal = 23,
    smallGoal = 24,
    normalGoal = 25,
    foulReplay = 27,
    offsideReplay = 28,
    saveReplay = 29,
    nearMissReplay = 30,
    noHighlights = 33,
    highlightsPlay = 34
};
inline void EVENT_post158(CommentaryCue cue)
{
    EVENT_post(GameEvent::commentaryCue, CueEvent{int(cue)});
}

// Returns the payload as the given type, or a default value if the event was posted without one.
template<class Payload>
Payload EVENT_read(const EventPayload& payload)
{
    const Payload* held = std::get_if<Payload>(&payload);
    return held ? *held : Payload{};
}
