// What the match can ask the presentation for: camera shots, transitions, cut-scenes, popups and screens. The
// numbers are those that the presentation's tables and data files use.
#pragma once

#include "match/core/refs.h"
#include "system/state_hash.h"
#include "system/vector.h"

#include <cstdint>
#include <string_view>

// The near side is the one at +x.
enum class CameraShot : std::uint8_t
{
    openPlay = 0,
    openPlayFromTower = 1,
    throwInNear = 2,
    throwInFar = 3,
    goalKickLeftNear = 4,
    goalKickRightNear = 5,
    goalKickLeftFar = 6,
    goalKickRightFar = 7,
    cornerNear = 12,
    cornerFar = 13,
    cornerNearEnd = 14,
    cornerFarEnd = 15,
    cornerNearGoal = 16,
    cornerFarGoal = 17,
    freeKickRight = 18,
    freeKickLeft = 19,
    shortFreeKickRight = 20,
    shortFreeKickLeft = 21,
    freeKickToReceiver = 22,
    penalty = 23,
    shootoutPenalty = 24,
    closeUp = 25,
    closeUpOnTrack = 26,
    custom = 27, // the stages given to CAMERA_setOverride()
    cutScene = 28,
    orbit = 29,
    kickOff = 30,
    hold = 31, // keeps the last view
    matchFacts = 32,
    replayFocus = 33,
    walk = 34
};

enum class ShotChange : std::uint8_t
{
    cut,
    quiet, // selects the shot without announcing a cut
    blend,
    blendThroughWaypoint,
    blendOrCut // blends if both shots look about the same way, where a cut would seem to be a fault
};

enum class CloseUpSubject : std::uint8_t
{
    point = 0,
    beatenKeeper = 1,
    lastKicker = 2,
    scorerInCrowd = 3, // a wider frame, with the other players left in it
    offender = 4,
    fouledPlayer = 5,
    bestPlayer = 6,
    chosenPlayer = 7,
    nobody = 8,
    scorer = 10
};

struct ShotRequest
{
    CameraShot shot = CameraShot::openPlay;
    ShotChange change = ShotChange::cut;
    int blendTime = 0; // the camera's blend parameter; 0 leaves it as it is
    PlayerRef target;  // whom a corner's camera turns to, or CloseUpSubject::chosenPlayer
    CloseUpSubject subject = CloseUpSubject::lastKicker; // of a close-up
};

struct MatchCamera
{
    Vector3 eye, target;
    float fieldOfView = 0; // from left to right, in radians
};

enum class Transition : std::uint8_t
{
    fadeFromBlack = 1,
    fadeToBlack = 2,
    fadeToReplay = 3,
    wipe = 5,
    competitionLogo = 11,
    teamLogo = 13,
    fadeFromHighlights = 14,
    spiral = 19,
    squares = 20
};

enum class CutSceneKind : std::uint8_t
{
    walkOut = 1,
    periodEnd = 2,
    beforePenalty = 3,
    matchEnd = 4,
    goalCelebration = 5,
    foul = 6,
    substitutionProtest = 7,
    pitchInvasion = 8,
    corner = 9,
    freeKick = 12,
    injury = 13,
    beforeExtraTime = 15,
    substitution = 16,
    shootoutGoal = 17,
    shootoutMiss = 18
};

// One script of the cut-scene library.
struct CutSceneEntry
{
    std::string_view name;
    CutSceneKind kind = CutSceneKind::walkOut;
    int key = 0;      // the variant of the kind that it shows
    int priority = 0; // the lowest is chosen first
};

enum class CutSceneState : std::uint8_t
{
    idle,
    loading,
    ready, // loaded; waits to be started
    playing
};

enum class Popup : std::uint8_t
{
    commentators = 0,
    lastMeeting = 1,
    matchIntroduction = 2,
    standings = 3,
    cupRound = 4,
    score = 5,
    goal = 6,
    card = 7,
    injury = 8,
    playerOff = 9,
    playerOn = 10,
    shootoutKicker = 11,
    saves = 12, // of the keeper whose side has the ball
    shots = 13,
    corners = 14,
    possession = 15,
    abandoned = 16,
    homeKeeper = 17,
    awayKeeper = 18,
    bestPlayer = 19,
    passing = 20,
    halfTime = 21,
    finalScore = 22
};
inline constexpr int kPopups = 23;

// Whom a popup is about, where the match's state does not tell.
struct PopupSubject
{
    int team = 0;
    int playerId = 0;
    int injuryKind = 0;

    void addTo(StateHash& hash) const { hash.add(team, playerId, injuryKind); }
};

enum class HighlightKind : std::uint8_t
{
    nearMiss = 2,
    save = 3,
    woodwork = 4,
    goal = 5
};

// A moment that is to be stored for the highlight reel.
struct Highlight
{
    int frames = 0; // how far it reaches back
    int value = 0;  // 0..200; the least valuable are dropped first, and all chances before goals
    HighlightKind kind = HighlightKind::nearMiss;
    int team = 0;
    PlayerRef player;

    void addTo(StateHash& hash) const { hash.add(frames, value, kind, team, player); }
};

// The menus that open over the match, which stands still meanwhile.
enum class MatchScreen : std::uint8_t
{
    pause = 0,
    periodBreak = 1,
    draw = 2, // asks how a draw is to be decided
    fullTime = 3,
    blank = 4,
    disconnected = 5,
    outOfSync = 6,
    padMissing = 7,
    shootoutOrder = 8
};
