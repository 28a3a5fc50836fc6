// The flow's steps that direct the camera.

#include "match/core/events.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/flow/flow_state.h"
#include "match/flow/steps.h"
#include "match/line_up/sheet.h"

static CameraShot goalKickShot(bool nearSide)
{
    const PlayerRef keeper = match().teams[match().state.restartTeam].sheetGoalkeeper;
    if (keeper && TEAMSHEET_findById(keeper->team->index, keeper->id).leftFooted)
        return nearSide ? CameraShot::goalKickLeftNear : CameraShot::goalKickLeftFar;
    return nearSide ? CameraShot::goalKickRightNear : CameraShot::goalKickRightFar;
}

static CameraShot freeKickShot()
{
    const PlayerRef taker = match().state.marker.taker;
    const bool right = match().state.restartEnd == 1;
    if (taker && taker->task == Task::shortFreeKick)
        return right ? CameraShot::shortFreeKickRight : CameraShot::shortFreeKickLeft;
    if (taker && taker->task == Task::setPieceReceiver)
        return CameraShot::freeKickToReceiver;
    return right ? CameraShot::freeKickRight : CameraShot::freeKickLeft;
}

static CameraShot shotOfPlayState()
{
    const bool nearSide = match().ball.restartSpot.x > 0;
    switch (match().state.playState)
    {
    case PlayState::kickOff:
        return CameraShot::kickOff;
    case PlayState::throwIn:
        return nearSide ? CameraShot::throwInNear : CameraShot::throwInFar;
    case PlayState::cornerKick:
        return nearSide ? CameraShot::cornerNear : CameraShot::cornerFar;
    case PlayState::goalKick:
        return goalKickShot(nearSide);
    case PlayState::penaltyKick:
        return CameraShot::penalty;
    case PlayState::freeKick:
        return freeKickShot();
    case PlayState::shootoutKick:
        return CameraShot::shootoutPenalty;
    default:
        return CameraShot::openPlay;
    }
}

// Tenths of a second. The camera has a long way from a kick-off or a corner to open play.
static constexpr int kBlendTime = 15, kShortBlendTime = 10;

bool FLOW_stepCameraShot(const StepCall& call)
{
    MATCH_hooks.camera.setShot(
        {.shot = CameraShot(call.param1), .change = ShotChange(call.param2), .blendTime = kBlendTime});
    return true;
}

bool FLOW_stepRestartCamera(const StepCall& call)
{
    const auto change = ShotChange(call.param1);
    if (const CameraShot shot = shotOfPlayState(); MATCH_hooks.camera.shot() != shot)
        MATCH_hooks.camera.setShot(
            {.shot = shot,
             .change = change,
             .blendTime = change == ShotChange::blendOrCut ? kBlendTime : kShortBlendTime});
    return true;
}

bool FLOW_stepDefaultCamera(const StepCall&)
{
    if (match().state.playState == PlayState::open && MATCH_hooks.camera.shot() != CameraShot::openPlay)
    {
        MATCH_hooks.camera.setShot(
            {.shot = CameraShot::openPlay, .change = ShotChange::blendOrCut, .blendTime = kBlendTime});
        match().flow.watchedKickCount = 0;
    }
    return true;
}

bool FLOW_stepWaitForKick(const StepCall& call)
{
    constexpr int kPatienceFrames = 200;
    const BallState& ball = match().ball;
    if (ball.kickCount == match().flow.watchedKickCount && !(ball.ballFlags & kBallOut) &&
        call.channel.elapsed <= kPatienceFrames)
        return false;
    match().flow.watchedKickCount = 0;
    return true;
}

static void showCloseUp(CloseUpSubject subject)
{
    MATCH_hooks.camera.setShot(
        {.shot = CameraShot::closeUp, .change = ShotChange::quiet, .subject = subject});
    const bool onTrack = MATCH_hooks.camera.shot() == CameraShot::closeUpOnTrack;
    if (subject == CloseUpSubject::scorer)
        EVENT_post(onTrack ? GameEvent::scorerTracked : GameEvent::scorerShown);
    else if (subject == CloseUpSubject::lastKicker)
        EVENT_post(onTrack ? GameEvent::shooterTracked : GameEvent::shooterShown);
}

bool FLOW_stepReactionShot(const StepCall& call)
{
    enum class Stage
    {
        awaitGesture,
        awaitRecorder, // the close-up hides the other players, which a replay must not show
        show
    };
    constexpr int kPatienceFrames = 120;
    const CameraHooks& camera = MATCH_hooks.camera;
    const int elapsed = call.channel.elapsed;
    if (!camera.shot() || call.skip)
        return true;
    if (call.stage<Stage>() == Stage::show)
        return elapsed > call.param2 && (camera.shot() != CameraShot::closeUp || camera.isCloseUpFinished());
    if (elapsed > kPatienceFrames)
        return true;
    if (call.stage<Stage>() == Stage::awaitGesture)
    {
        if (std::exchange(match().flow.gestureBegan, false))
            call.enter(Stage::awaitRecorder);
    }
    else if (MATCH_hooks.replay.isRecordingSuspended())
    {
        showCloseUp(CloseUpSubject(call.param1));
        call.enter(Stage::show);
    }
    return false;
}
