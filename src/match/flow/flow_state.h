// What the match flow remembers: the queued sequences, and what their steps need to know.
#pragma once

#include "match/core/presentation.h"
#include "system/state_hash.h"

#include <array>
#include <optional>

enum class FlowSequence : std::uint8_t; // sequences.h

// A queue of sequences, of which the first one runs.
struct FlowChannel
{
    static constexpr int kCapacity = 14;

    std::array<FlowSequence, kCapacity> queue{}; // a ring
    int head = 0, queued = 0;
    int stepIndex = 0;  // in the running sequence
    int elapsed = 0;    // frames in the running step
    int stage = 0;      // the step's own progress, from 0
    int stageBegan = 0; // the value of `elapsed` when the stage was entered
    bool skip = false;  // the user has asked to skip the running step

    bool isActive() const { return queued > 0; }
    // Returns a sequence by its place in the queue; 0 is the running one.
    FlowSequence& at(int place) { return queue[std::size_t((head + place) % kCapacity)]; }

    void addTo(StateHash& hash) const
    {
        hash.add(queue, head, queued, stepIndex, elapsed, stage, stageBegan, skip);
    }
};

// An injury that is announced when the next free kick or penalty is set up.
struct InjuryNote
{
    PlayerRef player;
    PopupSubject subject;

    void addTo(StateHash& hash) const { hash.add(player, subject); }
};

// A player who is called off, and gets a cut-scene for it.
struct Farewell
{
    enum class Scene : std::uint8_t
    {
        due,
        running,
        over
    };

    PlayerRef player;        // his place in the match, which the substitute takes
    int outId = 0, inId = 0; // player ids; `inId` is 0 if he protests and stays until the next stoppage
    Scene scene = Scene::due;

    void addTo(StateHash& hash) const { hash.add(player, outId, inId, scene); }
};

// A substitution without a cut-scene.
struct HeldCaption
{
    int team = 0, outId = 0, inId = 0; // player ids

    void addTo(StateHash& hash) const { hash.add(team, outId, inId); }
};

// What a linked match shows about its pauses. It differs between machines, so it is not hashed.
struct OnlineState
{
    int screenFrames = 0;      // until the open screen closes by itself; 0 if it does not
    int extraScreenFrames = 0; // by which presses can still put that off
    bool disconnectHandled = false, outOfSyncHandled = false;
    std::optional<int> refusedFrame; // when this machine asked for a pause and had none left
};

struct FlowState
{
    static constexpr int kPausesPerSide = 3; // online

    std::array<FlowChannel, 2> channels{};
    int idleFrames = 0; // since a step was last completed
    bool hasRun = false;
    bool startAnnounced = false; // in this period
    bool sceneHidden = false;
    bool playHeld = false; // a restart that is already set up waits for a cut-scene

    bool gestureBegan = false; // a close-up has something to show
    bool cutSceneStopped = false;
    std::optional<CutSceneKind> cutScene; // the last one that was queued
    int substitutionScenes = 0;           // counts them, to vary the cast
    PlayerRef substituted;                // whom the next of them is about
    std::array<Farewell, 6> farewells{};  // in the order of their scenes
    int farewellCount = 0;
    std::array<HeldCaption, 6> heldCaptions{};
    int heldCaptionCount = 0;
    PlayerRef tenseKicker; // the last one who had a cut-scene before his shoot-out kick
    bool lastShootoutKickScored = false;

    bool setPieceContest = false;                    // the camera stays on the box until the contest is over
    int watchedKickCount = 0;                        // the ball's count before the set piece was kicked
    bool restartPending = false;                     // from its set-up until play stops again
    std::array<int, 4> setPlayTexts{-1, -1, -1, -1}; // text ids of the four plays to choose from

    Highlight pendingHighlight;  // the moment that has stopped play
    Highlight openPlayHighlight; // a header or a ball off the goal frame; no frames if there is none
    bool highlightPlays = false;
    bool replayCommented = false;
    bool cardPopupShown = false;
    std::array<InjuryNote, 5> injuries{};
    int injuryCount = 0;

    std::optional<MatchScreen> screen; // the one that is open
    std::array<int, 2> pausesUsed{};
    std::array<std::optional<int>, 2> pauseRequests{}; // the machine that waits for its side to have the ball
    OnlineState online;

    void addTo(StateHash& hash) const
    {
        hash.add(channels, idleFrames, hasRun, startAnnounced, sceneHidden, playHeld, gestureBegan,
                 cutSceneStopped, cutScene, substitutionScenes, substituted, farewells, farewellCount,
                 heldCaptions, heldCaptionCount, tenseKicker, lastShootoutKickScored, setPieceContest,
                 watchedKickCount, restartPending, setPlayTexts, pendingHighlight, openPlayHighlight,
                 highlightPlays, replayCommented, cardPopupShown, injuries, injuryCount, screen, pausesUsed,
                 pauseRequests);
    }
};
