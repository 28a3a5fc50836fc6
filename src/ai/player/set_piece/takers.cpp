// The run-ups, and the second taker (Task::setPieceTaker), who rolls the ball into the first one's way.

#include "ai/player/set_piece/takers.h"

#include "ai/player/receive/reception.h"
#include "ai/player/tackle/duel_moves.h"
#include "ai/team/messages.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/core/attributes.h"
#include "match/core/events.h"
#include "match/core/hooks.h"
#include "match/restarts/kick_displays.h"

namespace
{

// He stays in `wait` until SETPIECE_releaseSecondTaker moves him on, and in `followThrough` until
// play opens or the set play is broken up.
enum class SecondTakerStep
{
    wait,
    released,
    runUp,
    followThrough
};

// AI_startSetPlaySecondTaker fills this and the release adjusts it. SETPIECE_kickPoint reads the
// lay-off point from here, so the first taker's run-up depends on it too.
struct SecondTakerTask
{
    RunUp runUp;
    int startFrame;
    Vector3 layOffPoint;
    int rollFrames; // 0 if his move does not play the ball
};

// Returns the offset on the ground from where the player starts the move to where it meets the
// ball. A move without a contact event gives zero, which puts his start on the kick point itself.
Vector3 runUpReach(const RunUp& runUp)
{
    const auto* contact = SETPIECE_sequence(runUp.move).findEvent(Animation::EventKind::ballContact);
    const Vector3 reach = contact ? AI_contactOffset(*contact, runUp.facing, runUp.mirrored) : Vector3{};
    return {reach.x, 0, reach.z};
}

PlayerRef findSecondTaker()
{
    for (const PlayerRef player : match().teams[match().state.restartTeam].onPitch())
        if (player->task == Task::setPieceTaker)
            return player;
    return {};
}

// Sends the ball so that it takes rollFrames to reach the lay-off point. The event reports a fixed
// power, whatever the speed of the roll.
void layBallOff(const MatchPlayer& player, const SecondTakerTask& task)
{
    constexpr int kReportedPower = 50;
    BALL_kickToTarget(task.layOffPoint, task.rollFrames, player, kKickPass);
    EVENT_post(GameEvent::kickMade, PlayEvent{.player = player,
                                              .subKind = int(KickKind::groundPass),
                                              .value = kReportedPower,
                                              .team = player.team->index,
                                              .position = match().ball.position});
}

void AITASK_setPlaySecondTaker(MatchPlayer& player)
{
    SecondTakerTask& task = AITASK_data<SecondTakerTask>(player);
    if (SETPIECE_isBrokenUp() || match().state.playState == PlayState::open)
        return AITASK_finish(player);
    ACTOR_of(player).lookAt(match().ball.position);
    switch (AITASK_step<SecondTakerStep>(player))
    {
    case SecondTakerStep::wait:
        return AI_setHeadingValue(player, task.runUp.facing);
    case SecondTakerStep::released:
        if (SETPIECE_now() < task.startFrame)
            return;
        SETPIECE_playRunUp(player, task.runUp, match().ball.position);
        return AITASK_goToStep(player, SecondTakerStep::runUp);
    case SecondTakerStep::runUp:
        if (SETPIECE_now() < task.runUp.kickFrame)
            return;
        if (task.rollFrames > 0)
            layBallOff(player, task);
        return AITASK_goToStep(player, SecondTakerStep::followThrough);
    case SecondTakerStep::followThrough:
        AI_standStill(player);
        return AI_faceBall(player);
    }
}

const TaskRegistration kSecondTakerTask(Task::setPieceTaker, {.run = AITASK_setPlaySecondTaker});

} // namespace

const Animation::Sequence& SETPIECE_pickKickSequence(const Animation::Sequence& head, bool leftFoot,
                                                     std::uint32_t curl)
{
    const Animation::Sequence* result = &head;
    // The last entry seen for this foot is kept as a fallback, and an exact match of the curl
    // flags ends the search. If no entry has the foot, the head is returned. A curl of 0 matches
    // only an entry with neither curl flag.
    for (std::size_t i = 0; const Animation::Sequence* entry = DUEL_chainEntry(head, i); i++)
        if (bool(entry->flags & kRunUpLeftFoot) == leftFoot)
        {
            result = entry;
            if ((entry->flags & (kRunUpCurlsLeft | kRunUpCurlsRight)) == curl)
                break;
        }
    return *result;
}

RunUp SETPIECE_placeTaker(const MatchPlayer& taker, std::uint32_t curl, Vector3 kickPoint, Vector3 aim)
{
    const bool mirrored =
        SETPIECE_positionOf(taker).mirrored && match().setPiece.play.kind != SetPlayKind::directFreeKick;
    // Mirroring swaps the feet: for a right-footer who is played mirrored, false != true asks for
    // a left-foot sequence, which then strikes with his right.
    const Animation::Sequence& move =
        SETPIECE_pickKickSequence(SETPIECE_moveOf(taker), PLAYER_isLeftFooted(taker) != mirrored, curl);
    const auto* way = move.findEvent(Animation::EventKind::way);
    const float kickAngle = way ? way->way.direction : 0;
    RunUp runUp = {.move = move.id, .mirrored = mirrored};
    // The move strikes at an angle to its facing, so he is turned back by that angle. With an aim
    // heading of 0.25 and a direction of 0.05 he faces 0.20, or 0.30 when mirrored.
    runUp.facing =
        MATCHMATH_wrapTurn(MATCHMATH_heading(kickPoint, aim) - (mirrored ? -kickAngle : kickAngle));
    // Needs the facing set above, because the reach is turned with it. kickFrame stays 0 until
    // SETPIECE_playRunUp.
    runUp.start = kickPoint - runUpReach(runUp);
    return runUp;
}

void SETPIECE_playRunUp(const MatchPlayer& taker, RunUp& runUp, Vector3 kickPoint)
{
    constexpr float kBlend = 6;
    const Animation::Sequence& move = SETPIECE_sequence(runUp.move);
    const int frames = SETPIECE_contactFrame(move);
    // How far he is from the spot where the move would bring his foot to the kick point. The
    // correction spreads this over the frames up to the contact.
    const Vector3 gap = kickPoint - runUpReach(runUp) - PLAYER_getPosition(taker);
    ACTOR_of(taker).playSequence(move, runUp.facing, kBlend, {.mirror = runUp.mirrored});
    ACTOR_of(taker).setPositionCorrection(gap.x, gap.z, float(frames));
    runUp.kickFrame = SETPIECE_now() + frames;
}

Vector3 SETPIECE_kickPoint()
{
    const PlayerRef second = findSecondTaker();
    return second ? AITASK_data<SecondTakerTask>(*second).layOffPoint : match().ball.position;
}

void SETPIECE_becomeTaker(MatchPlayer& taker, Task task)
{
    MatchState& state = match().state;
    AITASK_start(taker, task);
    state.clock.flags |= kClockHeld;
    BALL_setPossessor(taker, Touch::plain);
    state.marker.taker = state.restartPlayer = taker;
    taker.team->restartController++;
}

void SETPIECE_beginRunUp(MatchPlayer& taker, RunUp& runUp)
{
    match().state.clock.flags &= ~kClockHeld;
    if (match().state.playState == PlayState::freeKick)
        MATCH_hooks.camera.holdSubject();
    // This sets kickFrame, so it has to come before the reception is announced. The wall times its
    // jump by the pending reception of the restart's taker.
    SETPIECE_playRunUp(taker, runUp, SETPIECE_kickPoint());
    AI_announceReception(taker, runUp.kickFrame, SETPIECE_kickPoint());
}

void SETPIECE_endTakerTask(MatchPlayer& taker)
{
    match().kickCountdown = {};
    match().freeKickAim.phase = MeterPhase::none;
    AIMSG_cancel(taker, AiMessageType::freeKickAim);
    BALL_clearPossessor(taker);
}

void AI_startSetPlaySecondTaker(MatchPlayer& player)
{
    AITASK_start(player, Task::setPieceTaker);
    SecondTakerTask& task = AITASK_data<SecondTakerTask>(player);
    const Vector3 ball = match().ball.position;
    // Only the direction of the aim matters here, so any point along his rehearsed facing would
    // do.
    task.runUp =
        SETPIECE_placeTaker(player, 0, ball, PLANE_offset(ball, 48, SETPIECE_positionOf(player).facing));
    task.layOffPoint = ball;
    const Animation::Sequence& move = SETPIECE_sequence(task.runUp.move);
    // A release later than the contact marks the place to which the ball is rolled. With the
    // contact at frame 20 and the release at 50, the roll takes 30 frames.
    if (const auto* release = move.findEvent(Animation::EventKind::ballRelease);
        release && release->frame > SETPIECE_contactFrame(move))
    {
        task.layOffPoint =
            task.runUp.start + DUEL_releaseOffset(*release, task.runUp.facing, task.runUp.mirrored);
        task.rollFrames = release->frame - SETPIECE_contactFrame(move);
    }
    AI_placeStanding(player, task.runUp.start, task.runUp.facing);
}

void SETPIECE_releaseSecondTaker(int framesToKick)
{
    const PlayerRef second = findSecondTaker();
    if (!second)
        return;
    SecondTakerTask& task = AITASK_data<SecondTakerTask>(*second);
    // With too little time the ball is rolled faster, so that it is still there for the kick.
    const int rest = framesToKick - SETPIECE_contactFrame(SETPIECE_sequence(task.runUp.move)) - 1;
    // With 60 frames left and the contact at frame 20, rest is 39: a roll of 30 is kept, he starts
    // in 10 frames, touches the ball in 30, and it arrives in 60. With 40 left the roll shrinks to
    // 19 and he starts in the next frame.
    task.rollFrames = std::clamp(rest, 0, task.rollFrames);
    task.startFrame = SETPIECE_now() + 1 + rest - task.rollFrames;
    // Without a roll the ball stays put, so the first taker's run-up has to meet it where it lies.
    if (task.rollFrames == 0)
        task.layOffPoint = match().ball.position;
    AITASK_goToStep(*second, SecondTakerStep::released);
}
