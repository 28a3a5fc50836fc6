// The calls that the match makes into the layers above it. The presentation, the commentary and the link fill
// them at start-up. A hook that nobody has filled does nothing, and whatever waits for it ends at once.
#pragma once

#include "match/core/presentation.h"

#include <optional>
#include <span>

struct CameraHooks
{
    // Both return nothing while there is no camera.
    std::optional<MatchCamera> (*view)() = [] { return std::optional<MatchCamera>(); };
    std::optional<CameraShot> (*shot)() = [] { return std::optional<CameraShot>(); };
    void (*setShot)(const ShotRequest& request) = [](const ShotRequest&) {};
    // Stops a free kick's shot from following taker and ball, until the next shot. Called as a run-up begins.
    void (*holdSubject)() = [] {};
    bool (*isCloseUpFinished)() = [] { return true; };
    bool (*looksAlongPitch)() = [] { return false; }; // the user has chosen the end-to-end style
    void (*pushState)() = [] {};
    // Restores the pushed state, then applies the camera options that were changed meanwhile.
    void (*popState)() = [] {};
};

struct CutSceneHooks
{
    void (*update)() = [] {}; // once a step
    CutSceneState (*state)() = [] { return CutSceneState::idle; };
    std::span<const CutSceneEntry> (*library)() = [] { return std::span<const CutSceneEntry>(); };
    // Begins to load the script. Returns false if the engine refuses it.
    bool (*queue)(const CutSceneEntry& script) = [](const CutSceneEntry&) { return false; };
    // Starts the script that is ready. With `repeat` it plays over and over until it is stopped.
    void (*start)(bool repeat) = [](bool) {};
    void (*stop)() = [] {};
    void (*restorePlayers)() = [] {};

    // The ball stands still while a cut-scene plays.
    bool isPlaying() const { return state() == CutSceneState::playing; }
};

struct PopupHooks
{
    void (*enqueue)(Popup popup, const PopupSubject& subject) = [](Popup, const PopupSubject&) {};
    void (*close)() = [] {}; // the one on screen; the next one follows
    void (*reset)() = [] {}; // closes all
};

struct ReplayHooks
{
    void (*suspendRecording)(bool suspended) = [](bool) {};
    bool (*isRecordingSuspended)() = [] { return true; };
    void (*resetBuffers)() = [] {};
    void (*openViewer)() = [] {};
};

enum class ReplaySource
{
    lastMoments,
    storedHighlight // the one that first() and next() have moved to
};

struct HighlightHooks
{
    void (*clear)() = [] {}; // forgets the events of the last match
    void (*capture)(const Highlight& highlight) = [](const Highlight&) {};
    void (*compact)() = [] {};
    // Returns the worth of the team's goal, 0..200. With `missed` it is a goal that nearly fell.
    int (*goalValue)(int team, bool missed) = [](int, bool) { return 0; };
    // Tells whether the team's last two notable events were less than two seconds apart, as a shot and its
    // save are.
    bool (*followsHighlight)(int team) = [](int) { return false; };

    // Move through the stored highlights. Both return false when there is no further one.
    bool (*first)() = [] { return false; };
    bool (*next)() = [] { return false; };
    // Chooses a replay script and starts it. Returns false if there is none.
    bool (*startReplay)(ReplaySource source) = [](ReplaySource) { return false; };
    // Plays one step of the replay. Returns true when the replay has ended.
    bool (*stepReplay)() = [] { return true; };
    void (*endReplay)() = [] {};
};

// The competition that the match belongs to.
enum class CompetitionForm
{
    none, // the match stands alone
    season,
    tournament,
    custom
};
struct CompetitionHooks
{
    CompetitionForm (*form)() = [] { return CompetitionForm::none; };
    bool (*isUserTeam)(int teamId) = [](int) { return false; }; // one that people play throughout it
};

// The commentary's director. It also sets phases and points of the tracker, so it runs in every match.
struct CommentaryHooks
{
    void (*enterMatch)() = [] {}; // begins to listen to the events
    void (*startMatch)() = [] {}; // the random numbers have been seeded
    void (*update)() = [] {};     // once a step, after the tracker
};

// The connection to other machines.
struct LinkHooks
{
    bool (*isActive)() = [] { return false; };
    bool (*isOnlineMatch)() = [] { return false; }; // through the lobby, where pauses are limited
    int (*localMachine)() = [] { return 0; };
    // Hands over two functions that the link calls, from any thread, when a peer is lost and when the
    // machines' states differ.
    void (*watch)(void (*onDisconnect)(), void (*onOutOfSync)()) = [](void (*)(), void (*)()) {};
    void (*stop)() = [] {};
    void (*endPause)() = [] {};
};

struct MatchHooks
{
    CameraHooks camera;
    CutSceneHooks cutScenes;
    PopupHooks popups;
    ReplayHooks replay;
    HighlightHooks highlights;
    CompetitionHooks competition;
    CommentaryHooks commentary;
    LinkHooks link;
    void (*startTransition)(Transition kind, int team) = [](Transition, int) {}; // whose logo it may show
    void (*ballSplash)(Vector3 position) = [](Vector3) {}; // the ball has met the ground
    bool (*isPadMissing)(int controller) = [](int) { return false; };
    // Tells whether the match belongs to a competition with a season, rather than standing alone.
    bool (*isPartOfSeason)() = [] { return false; };
};
inline MatchHooks MATCH_hooks;
