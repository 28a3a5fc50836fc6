// The close-up of one player: along a camera track that belongs to his present move, or else from in front of
// him, or by zooming in from where the camera stands.

#include "ai/player/tasks/tasks.h"
#include "anim/match_animation.h"
#include "match/core/actors.h"
#include "match/core/events.h"
#include "match/core/search.h"
#include "match/flow/player_points.h"
#include "match/rules/state.h"
#include "pres/camera/stages.h"

namespace
{

// The aim arrives in half the eye's time, so the camera has turned before it reaches the track.
constexpr int kTrackBlendFrames = 30, kTrackTargetBlendFrames = 15;

CloseUpSubject closeUpKind()
{
    // Read afresh each time, so a new subject changes the framing of a running close-up, whose
    // player stays the one found at its start.
    return CloseUpSubject(g_camera.param(CameraParam::closeUpSubject));
}

// These close-ups cut straight to a tight frame, which shows the player alone.
bool isPortrait(CloseUpSubject kind)
{
    using enum CloseUpSubject;
    return kind == lastKicker || kind == fouledPlayer || kind == bestPlayer || kind == scorer;
}

// Returns whether the camera stands in front of the player, to show his gestures. A fouled player lies on the
// ground, where that would not show his face.
bool showsFace(CloseUpSubject kind)
{
    return isPortrait(kind) && kind != CloseUpSubject::fouledPlayer;
}

// Returns where the camera stands, relative to the player: in front of him, on the side from which the match
// is filmed. Where that lies off the pitch, it moves round him.
Vector3 findPortraitEye(const MatchPlayer& player)
{
    constexpr float kDistance = 430, kHeight = 95; // units
    // In turns from his facing: about 29, 58 and 90 degrees on the filmed side, then the same on
    // the other. If none lies on the pitch, the last one is kept.
    constexpr float kOffCentre[] = {0.08f, 0.16f, 0.25f, -0.08f, -0.16f, -0.25f};
    const Vector3 at = PLAYER_getPosition(player);
    const float facing = ACTOR_of(player).getFacing();
    // Wrapping keeps the side right across the zero heading: facing 0.9 with the camera at 0.1
    // gives -0.8, which wraps to 0.2, and so side 1.
    const float side =
        MATCHMATH_wrapTurn(MATCHMATH_heading(at, g_camera.placement.view.position) - facing) < 0 ? -1 : 1;
    Vector3 eye;
    for (const float angle : kOffCentre)
    {
        eye = MATCHMATH_fromHeading(facing + side * angle, kDistance, kHeight);
        if (FIELD_isOnPitch(at + eye))
            break;
    }
    return eye;
}

template<class Visit>
void forEachOtherPlayer(Visit visit)
{
    for (const MatchTeam& team : match().teams)
        for (const PlayerRef player : team.onPitch())
            if (player != g_camera.closeUp.player)
                visit(*player);
}

const Animation::SceneKeys* findCameraTrack(const MatchPlayer& player)
{
    // Tracks are found by name alone: that of the running sequence with _CAMERA after it.
    return Animation::ANIM_findItem<Animation::SceneKeys>(
        Animation::ANIM_getGlobalBank(), ACTOR_of(player).getCurrentSequence().name + "_CAMERA");
}

bool CAMERA_canUseTrackCam()
{
    const PlayerRef player = g_camera.closeUp.player;
    if (!player || !findCameraTrack(*player))
        return false;
    const float clearance = MATCHMATH_feetToUnits(float(g_camera.param(CameraParam::closeUpClearance)));
    const Vector3 at = PLAYER_getPosition(*player);
    bool clear = AI_clampToPitch(at, clearance) == at;
    forEachOtherPlayer(
        [&](const MatchPlayer& other)
        {
            const Vector3 apart = PLAYER_getPosition(other) - at;
            // The free area is a square: with a clearance of 5 feet, a player 3 feet away in x and
            // 6 in z does not block it, but one nearer than 5 in both does.
            clear &= std::fabs(apart.x) >= clearance || std::fabs(apart.z) >= clearance;
        });
    return clear;
}

// Call this only after CAMERA_canUseTrackCam has agreed, as player and track are used without a
// check. The camera joins the track at the move's present time, not at its beginning.
void CAMERA_startTrackCam()
{
    CloseUpState& closeUp = g_camera.closeUp;
    const Animation::VORNActor& actor = ACTOR_of(*closeUp.player);
    const Animation::Sequence& move = actor.getCurrentSequence();
    const float time = actor.getNodeValue();
    const bool mirror = actor.isPlayingMirrored();

    // The track is staged where the move began.
    const PlaneHeading way = move.getDisplacement(0, time, time, mirror);
    // Undoes what the move has done so far: a player who faces 0.3 after turning by 0.1 began at
    // 0.2. The displacement's heading counts from his present facing.
    const Animation::ScenePlacement stage{
        actor.getPosition() - MATCHMATH_fromHeading(actor.getFacing() + way.heading, way.distance),
        actor.getFacing() - move.getTurn(mirror, 0, time), mirror};
    closeUp.track = Animation::SceneTrack(findCameraTrack(*closeUp.player), stage);
    closeUp.track.advance(time);
    closeUp.length = int(move.length() - time);
    closeUp.blendFrom = g_camera.placement.view;
    // The blend heads for where the track will be about when it ends, because the track moves on
    // meanwhile.
    closeUp.blendTo = CAMERA_viewOnTrack(closeUp.track, time + kTrackBlendFrames);
}

// Tells whether the player must go on lying where his injury has put him.
bool isHeldDown(const MatchPlayer& player)
{
    return player.task == Task::injuredDown ||
           (player.task == Task::injuryStoppage && player.injuryLockFrames > 0 &&
            match().state.playState == PlayState::open);
}

// The next restart puts the players back on the pitch.
void clearPicture()
{
    // This changes the match and not just the picture: the others get a new position and, unless
    // an injury holds them down, a new task.
    constexpr int kTaskFrames = 10;
    forEachOtherPlayer(
        [&](MatchPlayer& player)
        {
            if (!isHeldDown(player))
            {
                AITASK_start(player, Task::injuredDown);
                player.subStateFrames = kTaskFrames;
            }
            ACTOR_of(player).setPosition(kOutOfSight);
        });
}

void CAMERA_startProceduralCam()
{
    constexpr int kFramesWithoutPlayer = 15;
    CloseUpState& closeUp = g_camera.closeUp;
    closeUp.progress = 0;
    // An empty eye leaves the camera where it stands; one left over would place it as in the last
    // close-up.
    closeUp.eye.reset();
    if (closeUp.player && showsFace(closeUpKind()))
        closeUp.eye = findPortraitEye(*closeUp.player);
    closeUp.length =
        closeUp.player ? int(ACTOR_of(*closeUp.player).getCurrentSequence().length()) : kFramesWithoutPlayer;
    if (closeUp.player && isPortrait(closeUpKind()))
        clearPicture();
}

// Returns the value at `frame` of a cubic curve from `start` to `end` that takes `length` frames.
float easeOntoTrack(float start, float end, float frame, float length)
{
    // The coefficients reduce to start + (end - start) * (3t^2 - 2t^3) with t = frame / length, so
    // the value sets off and arrives at zero speed. From 0 to 100 in 30 frames it is about 25.9 at
    // frame 10 and 50 at frame 15.
    const float slope = (end - start) / length, g = 3 * slope / (2 * length);
    const float b = (-3 * slope - length * g) / (1.5f * length), k = g - b / 2;
    return start + frame * (slope - length * (b + 2 * k) / 3 + frame * (k + frame * (b - k) / (3 * length)));
}

struct Framing
{
    Vector3 point;
    float width = 0; // of the picture at that point
    float share = 1; // of the way there that this update goes
};

std::optional<Framing> advanceFraming()
{
    constexpr int kHipBone = 1, kChestBone = 3;
    CloseUpState& closeUp = g_camera.closeUp;
    const CloseUpSubject kind = closeUpKind();
    // The share grows with each update and applies to the gap still left, so the move starts
    // gently: with 0.006 it covers 0.6% of the gap, then 1.2% of the rest.
    const auto advance = [&](float change)
    { return closeUp.progress = std::min(closeUp.progress + change, 1.0f); };
    if (kind == CloseUpSubject::point && closeUp.point)
        return Framing{*closeUp.point, 560, advance(0.006f)};
    if (!closeUp.player)
        return {};
    const Animation::VORNActor& actor = ACTOR_of(*closeUp.player);
    // The fixed height of 80 keeps the aim from bobbing with his movements.
    if (!isPortrait(kind))
        return Framing{{actor.getPosition().x, 80, actor.getPosition().z}, 400, advance(0.003f)};

    // Portraits jump on their first update; the |= keeps a cut that is already flagged.
    g_cameraHasCut |= closeUp.frame == 0;
    if (kind == CloseUpSubject::fouledPlayer)
        return Framing{actor.getBoneWorldPosition(kHipBone).position, 128};
    // The frame tightens during the second half.
    const float late = 2 * float(closeUp.frame) / float(std::max(closeUp.length, 1)) - 1;
    // With a length of 100 the width is 112 up to frame 50, 100 at frame 75 and 88 from frame 100.
    return Framing{actor.getBoneWorldPosition(kChestBone).position, 112 - 24 * std::clamp(late, 0.0f, 1.0f)};
}

} // namespace

PlayerRef CAMERA_findPlayer(CloseUpSubject kind)
{
    const MatchState& state = match().state;
    const BallState& ball = match().ball;
    switch (kind)
    {
    case CloseUpSubject::point:
    case CloseUpSubject::nobody:
        return {};
    case CloseUpSubject::beatenKeeper:
        // An own goal beats the keeper of the player's own team, any other goal the keeper of the
        // scorer's opponents. With neither player known, team 0 is taken.
        return TEAM_getGoalkeeper(state.ownGoalPlayer ? state.ownGoalPlayer->team->index
                                  : state.scorer      ? state.scorer->team->opponent->index
                                                      : 0);
    case CloseUpSubject::scorerInCrowd:
    case CloseUpSubject::scorer:
        return state.scorer;
    case CloseUpSubject::offender:
        return match().foul.offender;
    case CloseUpSubject::fouledPlayer:
        return match().foul.victim;
    case CloseUpSubject::bestPlayer:
        return MATCHTRACK_findBestOnPitch();
    case CloseUpSubject::chosenPlayer:
        return g_camera.playerParam(CameraParam::closeUpPlayer);
    default:
        return ball.controlPlayer ? ball.controlPlayer
               : ball.possessor   ? ball.possessor
                                  : ball.previousPossessor;
    }
}

// Returns the mode really started, since a track that cannot be used gives way to the procedural
// close-up. The player is found first because both kinds read him.
PlacementMode CAMERA_startCloseUp(PlacementMode wanted)
{
    CloseUpState& closeUp = g_camera.closeUp;
    closeUp.player = CAMERA_findPlayer(closeUpKind());
    closeUp.startKValue = PRES_kValue;
    closeUp.finished = false;
    closeUp.frame = 0;
    if (wanted == PlacementMode::closeUpOnTrack && CAMERA_canUseTrackCam())
    {
        CAMERA_startTrackCam();
        return wanted;
    }
    CAMERA_startProceduralCam();
    return PlacementMode::closeUp;
}

void CAMERA_updateTrackCam(CameraView& view)
{
    CloseUpState& closeUp = g_camera.closeUp;
    closeUp.track.advance(1);
    view = CAMERA_viewOnTrack(closeUp.track, closeUp.track.time());

    const auto ease = [&](float& value, float start, float end, int length)
    {
        if (closeUp.frame <= length)
            value = easeOntoTrack(start, end, float(closeUp.frame), float(length));
    };
    const CameraView &from = closeUp.blendFrom, &to = closeUp.blendTo;
    for (const auto axis : {&Vector3::x, &Vector3::y, &Vector3::z})
    {
        ease(view.position.*axis, from.position.*axis, to.position.*axis, kTrackBlendFrames);
        ease(view.target.*axis, from.target.*axis, to.target.*axis, kTrackTargetBlendFrames);
    }
    for (const auto field :
         {&CameraView::roll, &CameraView::fieldOfView, &CameraView::near, &CameraView::far})
        ease(view.*field, from.*field, to.*field, kTrackBlendFrames);
    CAMERA_computeAngles(view);
    // Frames count from 0, so with a length of 70 the 71st update finishes it.
    closeUp.finished = closeUp.frame++ >= closeUp.length;
}

void CAMERA_updateProceduralCam(CameraView& view)
{
    constexpr int kLongest = 600, kCloseUpKValue = -190;
    constexpr float kRoomBeforeSubject = 80, kWobbleStrength = 2;
    CloseUpState& closeUp = g_camera.closeUp;
    // With nothing to frame the view stays still, but frames are counted all the same, so the
    // close-up ends.
    if (const std::optional<Framing> framing = advanceFraming())
    {
        if (closeUp.eye)
            view.position = ACTOR_of(*closeUp.player).getPosition() + *closeUp.eye;
        view.target += (framing->point - view.target) * framing->share;
        const float distance = VEC3_distance(view.position, view.target);
        view.fieldOfView +=
            (CAMERA_fieldOfViewFor(framing->width, distance) - view.fieldOfView) * framing->share;
        // Keeps the near plane at least 80 units in front of the subject: at a distance of 430 it
        // is at most 350.
        view.near = std::min(g_camera.transition.output.near, distance - kRoomBeforeSubject);
        view.far = g_camera.transition.output.far;
        g_camera.kValue = CAMERA_blendKValues(closeUp.startKValue, kCloseUpKValue, framing->share);
        CAMERA_computeAngles(view);
        CAMERA_applyWobble(view, g_camera.transition.changed, kWobbleStrength);
    }
    // However long the move, the close-up ends at frame 600, ten seconds at 60 updates a second.
    closeUp.finished = closeUp.frame++ >= std::min(closeUp.length, kLongest);
    if (closeUp.finished && closeUpKind() == CloseUpSubject::fouledPlayer)
        EVENT_post(GameEvent::refereeDone);
}
