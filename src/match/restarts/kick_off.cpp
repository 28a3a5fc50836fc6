// The kick-off: the taker (Task::kickOff) taps the ball to his partner (Task::kickOffPartner), who steps in
// from the side. Both play moves that were made to fit each other.

#include "ai/player/move_groups.h"
#include "ai/player/situation.h"
#include "ai/player/steering.h"
#include "ai/player/tasks/task_table.h"
#include "ai/player/tasks/tasks.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/control/handover.h"
#include "match/control/queries.h"
#include "match/core/events.h"

namespace
{

enum class KickOffStep
{
    takePlace,
    waitForWhistle,
    waitForSignal,
    swing
};

struct KickOffTask
{
    int kickFrame; // of the move
};

constexpr std::string_view kTakersMove = "KICKOFF_01", kPartnersMove = "KICKOFF_01_2";

// Both stand side on, 70 degrees off the direction of attack.
float kickOffFacing(const MatchTeam& team)
{
    constexpr float facing = -7.0f / 36;
    return team.defendedEnd == 0 ? facing : facing + 0.5f;
}

const Animation::SequenceEvent* findMoveEvent(std::string_view move, Animation::EventKind kind)
{
    const Animation::Sequence* sequence = Animation::ANIM_findSequence(move);
    return sequence ? sequence->findEvent(kind) : nullptr;
}

void placeTaker(MatchPlayer& taker)
{
    const float facing = kickOffFacing(*taker.team);
    const auto* contact = findMoveEvent(kTakersMove, Animation::EventKind::ballContact);
    const Vector3 reach = contact ? AI_contactOffset(*contact, facing, false) : Vector3{};
    AI_placeStanding(taker, match().ball.position - reach, facing);
    // After an own goal, the ball may still count as that of the player who touched it last. Nobody would go
    // for it after the kick-off, then.
    if (const PlayerRef possessor = match().ball.possessor)
        BALL_clearPossessor(*possessor);
    if (taker.team->playerCount > 1)
        match().state.restartPlayer = taker;
    taker.flags |= kPlayerNotInPlace;
}

bool hasSignal(MatchPlayer& taker)
{
    constexpr int humanPatience = 1500, computerPause = 100;
    CONTROL_takeControlFromFarthest(taker, nullptr);
    if (!taker.controller)
        return taker.subStateFrames >= computerPause;
    return CONTROL_isKickoffButtonReleased(taker) || taker.subStateFrames >= humanPatience;
}

void startMoves(MatchPlayer& taker)
{
    constexpr float blend = 6;
    const float facing = kickOffFacing(*taker.team);
    const PlayerRef partner = TEAM_findPlayerInTask(*taker.team, Task::kickOffPartner);
    if (const auto* move = Animation::ANIM_findSequence(kPartnersMove); move && partner)
        ACTOR_of(*partner).playSequence(*move, facing, blend);
    const auto* move = Animation::ANIM_findSequence(kTakersMove);
    AITASK_data<KickOffTask>(taker).kickFrame =
        move ? AI_playKickOntoBall(taker, *move, facing, blend, false) : 0;
}

// The ball arrives where the taker's move sends it when the partner's foot is there.
void tapBall(const MatchPlayer& taker, int kickFrame)
{
    constexpr float usualDistance = 16;
    constexpr int usualFrames = 30;
    const auto* release = findMoveEvent(kTakersMove, Animation::EventKind::ballRelease);
    const auto* reception = findMoveEvent(kPartnersMove, Animation::EventKind::ballContact);
    const Vector3 target =
        PLANE_offset(match().ball.position, release ? release->release.distance : usualDistance,
                     kickOffFacing(*taker.team) + (release ? release->release.angle : 0));
    BALL_kickToTarget(target, reception ? std::max(reception->frame - kickFrame, 1) : usualFrames, taker,
                      kKickPass);
}

void takeKickOff(MatchPlayer& taker)
{
    constexpr int deflectionOfKickOff = 30;
    BallState& ball = match().ball;
    const PlayerRef partner = TEAM_findPlayerInTask(*taker.team, Task::kickOffPartner);
    tapBall(taker, AITASK_data<KickOffTask>(taker).kickFrame);
    taker.struckKickCount = ball.kickCount;
    BALL_setDeflection(deflectionOfKickOff);
    EVENT_post(GameEvent::kickOffTaken, CueEvent{.player = taker});
    EVENT_post(GameEvent::restartTaken);
    BALL_clearPossessor(taker);
    if (partner)
    {
        partner->struckKickCount = ball.kickCount;
        ball.controlPlayer = partner;
        CONTROL_giveControlToPlayer(*partner);
    }
    const int framesLeft = AI_isMoveLocked(taker) ? int(AI_moveRemaining(taker)) : 0;
    AITASK_start(taker, Task::injuredDown, {.arguments = {framesLeft}});
}

void AITASK_kickoffAlt(MatchPlayer& taker)
{
    constexpr int leastWait = 10;
    if (match().state.playState != PlayState::kickOff)
        return AITASK_reset(taker);
    switch (AITASK_step<KickOffStep>(taker))
    {
    case KickOffStep::takePlace:
        placeTaker(taker);
        return AITASK_goToStep(taker, KickOffStep::waitForWhistle);
    case KickOffStep::waitForWhistle:
        taker.flags &= ~kPlayerNotInPlace;
        if (!(match().state.flags & kMatchRefereeBusy) && taker.subStateFrames >= leastWait)
            AITASK_goToStep(taker, KickOffStep::waitForSignal);
        return;
    case KickOffStep::waitForSignal:
        if (!hasSignal(taker))
            return;
        startMoves(taker);
        return AITASK_goToStep(taker, KickOffStep::swing);
    case KickOffStep::swing:
        if (taker.subStateFrames >= AITASK_data<KickOffTask>(taker).kickFrame)
            takeKickOff(taker);
        return;
    }
}

// The partner stands so that his move ends where the ball lay.
void AITASK_kickoff(MatchPlayer& partner)
{
    if (match().state.playState != PlayState::kickOff)
        return AITASK_finish(partner);
    if (AITASK_step<KickOffStep>(partner) != KickOffStep::takePlace)
        return;
    const float facing = kickOffFacing(*partner.team);
    const auto* move = Animation::ANIM_findSequence(kPartnersMove);
    const PlaneHeading way = move ? move->getDisplacement(0, move->length(), 0, false) : PlaneHeading{};
    AI_placeStanding(partner, PLANE_offset(match().ball.position, -way.distance, facing + way.heading),
                     facing);
    AITASK_goToStep(partner, KickOffStep::waitForWhistle);
}

const TaskRegistration kKickOffTask(Task::kickOff, {.run = AITASK_kickoffAlt});
const TaskRegistration kKickOffPartnerTask(Task::kickOffPartner, {.run = AITASK_kickoff});

} // namespace
