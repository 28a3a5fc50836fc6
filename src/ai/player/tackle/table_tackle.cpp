#include "ai/player/tackle/table_tackle.h"

#include "ai/player/receive/reception.h"
#include "ai/player/steering.h"
#include "ai/player/tackle/duel_moves.h"
#include "ai/player/tackle/tackle_events.h"
#include "ai/player/tasks/task_table.h"
#include "ai/player/tasks/tasks.h"
#include "ai/team/levels.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/body/dribble_node.h"
#include "match/body/dribble_tables.h"
#include "match/control/stick.h"
#include "match/core/attributes.h"
#include "system/random.h"

namespace
{

using Animation::EventKind;

// --- Task::tackle

enum class TableTackleStep
{
    begin,
    awaitExit, // at which the victim may break out
    awaitContact,
    finish
};

struct TableTackleState
{
    MoveRef move, partnerMove;
    PlayerRef victim;
    float startFacing;
    int exitFrame, contactFrame, endFrame;
    Vector3 releasePoint; // where the ball is played by a move without a kick of its own
};

void AITASK_tackle(MatchPlayer& player);

// Neither body deflects the ball while the two moves play around it.
void exemptFromBall(MatchPlayer& a, MatchPlayer& b)
{
    a.struckKickCount = b.struckKickCount = match().ball.kickCount;
}

// Plays the pair from where the two stand, and starts the task on the one whose move takes the ball.
void AI_startTableTackle(MatchPlayer& tackler, MatchPlayer& victim, TacklePair moves, float tacklerFacing,
                         float victimFacing, float blend)
{
    DUEL_playOut(victim, *moves.partner, victimFacing, Task::knockedDown, false, blend);
    AITASK_start(tackler, Task::tackle);
    ACTOR_of(tackler).playSequence(*moves.move, MATCHMATH_wrapTurn(tacklerFacing), blend);
    exemptFromBall(tackler, victim);
    match().ball.controlPlayer = tackler;
    AITASK_data<TableTackleState>(tackler) = {
        .move = moves.move, .partnerMove = moves.partner, .victim = victim, .startFacing = tacklerFacing};
    AITASK_tackle(tackler);
}

void planTableTackle(MatchPlayer& player, TableTackleState& state, const Animation::Sequence& move)
{
    constexpr float kBallAhead = 32;
    const Animation::SequenceEvent* const contact = move.findEvent(EventKind::ballContact);
    const PlaneHeading travel = PLANE_distanceheading(DUEL_travel(move, state.startFacing));
    const std::span<const Animation::ItemLink> exits = DUEL_exitLinks(move);
    state.endFrame = DUEL_endOf(move);
    state.contactFrame = contact ? DUEL_now() + contact->frame - 1 : state.endFrame;
    state.releasePoint =
        PLANE_offset(PLAYER_getPosition(player), travel.distance + kBallAhead, travel.heading);
    state.exitFrame = exits.empty() ? 0 : DUEL_now() + exits.front().time;
    AITASK_goToStep(player, exits.empty() ? TableTackleStep::awaitContact : TableTackleStep::awaitExit);
}

// Returns the kind of exit that a computer's victim takes, if any.
std::optional<TackleFlag> AI_rollCpuTackleAvoid(const MatchPlayer& victim)
{
    const int team = victim.team->index;
    if (victim.team->humanControllers > 0)
        return {};
    if (RAND_percent() < DIFFICULTY_value(DifficultyColumn::cpuBadDribblePercent, team))
        return kTackleExitPlain;
    const int skill = DIFFICULTY_value(DifficultyColumn::cpuAvoidTacklePercent, team) *
                      PLAYER_getAttribute(victim, Attribute::dribbling);
    return float(skill) * 0.015f > float(RAND_percent()) ? std::optional(kTackleExitBreakOut) : std::nullopt;
}

// Returns the move by which the victim escapes, or null if the tackle succeeds. A victim whom a person steers
// can only escape towards where the stick is pushed; for one of the computer's, chance decides.
const Animation::ItemLink* chooseVictimExit(const MatchPlayer& tackler, const TableTackleState& state)
{
    constexpr float kTowardsStick = 0.125f;
    const MatchPlayer& victim = *state.victim;
    const std::optional<float> stick =
        victim.controller ? CONTROL_getRunDirection(victim.controller) : std::nullopt;
    const std::optional<TackleFlag> kind = stick ? kTackleExitBreakOut : AI_rollCpuTackleAvoid(victim);
    if (!kind || victim.task != Task::knockedDown)
        return nullptr;
    const bool outclassed =
        PLAYER_getAttribute(tackler, Attribute::tackling) > PLAYER_getAttribute(victim, Attribute::dribbling);
    const auto leadsAway = [&](const Animation::ItemLink& link, const Animation::Sequence& exit)
    {
        const float way = PLAYER_getFacing(victim) + link.facingChange + ANIM_getExitDirection(exit);
        return stick && MATCHMATH_absWrapTurn(way - *stick) > kTowardsStick;
    };
    const Animation::ItemLink* chosen = nullptr;
    for (const Animation::ItemLink& link : DUEL_exitLinks(*DUEL_asSequence(state.partnerMove.get())))
        if (const Animation::Sequence* exit = DUEL_asSequence(link.target.item);
            exit && exit->flags & *kind && !(outclassed && exit->flags & kTackleExitSkilful) &&
            !leadsAway(link, *exit))
            chosen = &link;
    return chosen;
}

// Slides the player so that the move's ball contact meets the ball's path. Returns the slide.
Vector3 slideOntoBall(MatchPlayer& player, const Animation::Sequence& move, float facing, float frames)
{
    const Animation::SequenceEvent* const contact = move.findEvent(EventKind::ballContact);
    if (!contact)
        return {};
    const Vector3 slide = DUEL_gapToBall(player, *contact, facing);
    ACTOR_of(player).setPositionCorrection(slide.x, slide.z, std::min(frames, float(contact->frame)));
    if (player.task == Task::tackle)
        AITASK_data<TableTackleState>(player).releasePoint += Vector3{slide.x, 0, slide.z};
    return slide;
}

// Returns whether the victim has taken an exit, which starts the task anew on one of the two.
bool takeVictimExit(MatchPlayer& player, const TableTackleState& state)
{
    const Animation::ItemLink* const link = chooseVictimExit(player, state);
    if (!link)
        return false;
    const Animation::Sequence& exit = *DUEL_asSequence(link->target.item);
    const bool breaksOut = exit.flags & kTackleExitBreakOut;
    const Animation::Sequence* const answer = DUEL_chainEntry(exit, breaksOut ? 1 : 0);
    if (!answer)
        return false;
    MatchPlayer& victim = *state.victim;
    const float facing = PLAYER_getFacing(player) + link->facingChange;
    const float victimFacing = PLAYER_getFacing(victim) + link->facingChange;
    if (breaksOut)
    {
        AI_postTackleEscape(player, victim);
        AI_startTableTackle(victim, player, {&exit, answer}, victimFacing, facing, link->blendFrames);
        slideOntoBall(victim, exit, victimFacing, exit.length());
    }
    else
    {
        AI_postTackleOutcome(player, victim, TackleOutcome::ballWon);
        AI_startTableTackle(player, victim, {answer, &exit}, facing, victimFacing, link->blendFrames);
        slideOntoBall(player, *answer, facing, answer->length());
    }
    return true;
}

void playBallInTackle(MatchPlayer& player, const TableTackleState& state, const Animation::Sequence& move)
{
    constexpr float kLegReach = 80;
    MatchPlayer& victim = *state.victim;
    if (PLAYER_distanceTo(player, match().ball.position) > kLegReach || BALL_isInKeepersHands())
        return; // a third player has got to the ball first
    const Animation::SequenceEvent* const kick = move.findEvent(EventKind::ballKick);
    if (!kick && (move.findEvent(EventKind::ballInHand) || move.findEvent(EventKind::ballInOtherHand)))
        return DUEL_gatherBall(player);
    if (kick)
        DUEL_knockBall(player, *kick, state.startFacing);
    else
        BALL_kickToTarget(state.releasePoint, std::max(state.endFrame - DUEL_now(), 1), player, 0);
    exemptFromBall(player, victim);
    BALL_setPossessor(player, Touch::plain);
    if (kick)
        AI_postTackleOutcome(player, victim, TackleOutcome::moveEnded);
}

void AITASK_tackle(MatchPlayer& player)
{
    auto& state = AITASK_data<TableTackleState>(player);
    const Animation::Sequence& move = *DUEL_asSequence(state.move.get());
    switch (AITASK_step<TableTackleStep>(player))
    {
    case TableTackleStep::begin:
        return planTableTackle(player, state, move);
    case TableTackleStep::awaitExit:
        if (DUEL_now() >= state.exitFrame && !takeVictimExit(player, state))
            AITASK_goToStep(player, TableTackleStep::awaitContact);
        return;
    case TableTackleStep::awaitContact:
        if (DUEL_now() < state.contactFrame)
            return;
        AITASK_goToStep(player, TableTackleStep::finish);
        return playBallInTackle(player, state, move);
    case TableTackleStep::finish:
        if (DUEL_now() >= state.endFrame)
            DUEL_goOnAfter(player, move);
        return;
    }
}

// --- Task::consJostleTackle: the tackler runs on with the play, and lunges in the frame that his first
// argument gives

void AITASK_consJostleTackle(MatchPlayer& player)
{
    const BallState& ball = match().ball;
    const std::optional<ExpectedReception> touch = AI_pendingReception();
    const int framesLeft = player.taskArguments[0] - DUEL_now();
    const Vector3 velocity =
        ball.controlPlayer ? ACTOR_of(*ball.controlPlayer).computeVelocity() : ball.velocity;
    AI_setSteerTarget(player, (touch ? touch->point : ball.position) + velocity * float(framesLeft));
    AI_faceBall(player);
    if (framesLeft > 0)
        return;
    AI_resolveTackle(player);
    if (player.task == Task::consJostleTackle)
        AITASK_start(player, Task::openPlay);
}

void AI_startConsJostleTackle(MatchPlayer& player, int frame)
{
    AITASK_set(player, Task::consJostleTackle, {.runNow = true, .force = true, .arguments = {frame}});
}

// Returns the frame of a touch that the victim will make before the tackle's move could reach the ball.
std::optional<int> touchBeforeContact(const MatchPlayer& victim, const Animation::Sequence& move)
{
    const Animation::SequenceEvent* const contact = move.findEvent(EventKind::ballContact);
    const std::optional<ExpectedReception> touch = AI_pendingReception();
    const auto* const dribble = ACTOR_of(victim).currentNode().as<Animation::DribbleNode>();
    const bool runsWithBall =
        dribble && dribble->getActiveInput()->getKind() == Animation::NodeKind::moveGroup;
    if (!contact || !touch || runsWithBall || touch->arrivalFrame - DUEL_now() >= contact->frame)
        return {};
    return touch->arrivalFrame;
}

const TaskRegistration kTableTackleTask(Task::tackle, {.run = AITASK_tackle});
const TaskRegistration kTimedLungeTask(Task::consJostleTackle, {.run = AITASK_consJostleTackle});

} // namespace

bool AI_startJostleTackle(MatchPlayer& tackler, PlayerRef victim, TacklePair moves, TackleAttempt attempt)
{
    constexpr int kLookAhead = 6;
    constexpr float kFastestPush = 5; // units per frame at which a tackler can close in on the man he pushes
    if (!victim || !moves.move || !moves.partner)
        return false;
    const Animation::Sequence &move = *moves.move, &partner = *moves.partner;
    const float victimFacing = PLAYER_angleToPoint(*victim, BALL_predictPosition(kLookAhead, Extend::yes));
    const float facing = MATCHMATH_wrapTurn(victimFacing + move.bank->getTurnBetween(partner.id, move.id));
    const PlaneHeading layout = move.bank->getDisplacementBetween(move.id, partner.id);
    const Animation::SequenceEvent* const meeting = partner.findEvent(EventKind::partnerContact);
    const float framesToMeet = meeting ? float(meeting->frame) : kDuelBlend;
    // What the victim lacks of his place in the layout, as long as the tackler stays where he is.
    const Vector3 misfit =
        PLANE_offset(PLAYER_getPosition(tackler), layout.distance, facing + layout.heading) -
        PLAYER_getPosition(*victim);
    if (move.flags & kTackleTakesMan && VEC3_length(misfit) > kFastestPush * framesToMeet)
        return false;
    tackler.tackle.attempt = attempt;
    tackler.tackle.target = victim;
    AI_postTackleAttempt(tackler, victim, TackleStyle::standing);

    if (move.flags & kTackleTakesBall)
    {
        if (const std::optional<int> touchFrame = touchBeforeContact(*victim, move))
        {
            AI_startConsJostleTackle(tackler, *touchFrame + 1);
            return true;
        }
        AI_startTableTackle(tackler, *victim, moves, facing, victimFacing, kDuelBlend);
        const Vector3 slide = misfit + slideOntoBall(tackler, move, facing, framesToMeet);
        ACTOR_of(*victim).setPositionCorrection(slide.x, slide.z, framesToMeet);
    }
    else if (move.flags & kTackleTakesMan)
    {
        DUEL_playOut(*victim, partner, victimFacing, Task::knockedDown);
        DUEL_playOut(tackler, move, facing, Task::knockedDown);
        ACTOR_of(tackler).setPositionCorrection(-misfit.x, -misfit.z, framesToMeet);
        AI_postFoulEvents(tackler, *victim, attempt == TackleAttempt::hard);
    }
    return true;
}

bool AI_canTackle(MatchPlayer& tackler, PlayerRef victim)
{
    constexpr float kHighestBall = 32;
    constexpr int kSpared = 60; // frames; otherwise two players would rob each other again and again
    if (!victim || !AI_keeperInPossession(tackler) || AITASK_isOutOfPlay(victim->task) ||
        match().ball.position.y > kHighestBall || DUEL_now() - victim->lastGainFrame < kSpared)
        return false;
    return AI_startJostleTackle(tackler, victim,
                                AI_selectTackleMove(tackler, *victim, TackleTable::conservative),
                                TackleAttempt::plain);
}
