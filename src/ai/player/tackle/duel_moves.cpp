/*
 * Looks up animation sequences, plays them on a player and hands him back to play afterwards. The
 * geometry helpers turn a move's own travel and angles by the facing at which it starts.
 * DUEL_playOut holds a player in a task for the length of a move, while DUEL_goOnAfter chooses
 * between dribbling and open play once a move is over.
 */
#include "ai/player/tackle/duel_moves.h"

#include "ai/player/keeper/keeper.h"
#include "ai/player/receive/dribbling.h"
#include "ai/player/tackle/tackle_events.h"
#include "ai/player/tasks/tasks.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/body/body_parts.h"

const Animation::Sequence* DUEL_asSequence(const Animation::BankItem* item)
{
    const bool isSequence = item && item->type == Animation::ItemType::sequence;
    return isSequence ? static_cast<const Animation::Sequence*>(item) : nullptr;
}

// Callers walk a chain by raising `number` until this returns null, as SETPIECE_pickKickSequence
// does.
const Animation::Sequence* DUEL_chainEntry(const Animation::Sequence& move, std::size_t number)
{
    return DUEL_asSequence(move.bank->getChainEntry(move.id, number));
}

std::span<const Animation::ItemLink> DUEL_exitLinks(const Animation::Sequence& move)
{
    return move.exits.empty() ? std::span<const Animation::ItemLink>() : move.getExitLinks(0);
}

Vector3 DUEL_travel(const Animation::Sequence& move, float facing, bool mirror)
{
    const PlaneHeading travel = move.getDisplacement(0, move.length(), 0, mirror);
    return MATCHMATH_fromHeading(facing + travel.heading, travel.distance);
}

Vector3 DUEL_gapToBall(const MatchPlayer& player, const Animation::SequenceEvent& contact, float facing)
{
    return BALL_predictPosition(contact.frame, Extend::yes) - AI_contactOffset(contact, facing, false) -
           PLAYER_getPosition(player);
}

Vector3 DUEL_releaseOffset(const Animation::SequenceEvent& release, float facing, bool mirror)
{
    return MATCHMATH_fromHeading(facing + (mirror ? -release.release.angle : release.release.angle),
                                 release.release.distance);
}

void DUEL_playOut(MatchPlayer& player, const Animation::Sequence& move, float facing, Task holding,
                  bool mirror, float blend)
{
    // The old task ends first, and its position correction is cleared so that it does not go on
    // sliding the player during this move. The holding task gets the move's length in frames as
    // its argument.
    AITASK_reset(player);
    ACTOR_of(player).setPositionCorrection(0, 0, 0);
    ACTOR_of(player).playSequence(move, MATCHMATH_wrapTurn(facing), blend, {.mirror = mirror});
    AITASK_set(player, holding, {.runNow = true, .arguments = {int(move.length())}});
}

void DUEL_goOnAfter(MatchPlayer& player, const Animation::Sequence& move, bool mirror)
{
    // While the move ran, the ball may have gone to another player or play may have stopped.
    if (match().ball.controlPlayer != player || match().state.playState != PlayState::open)
        return AITASK_start(player, Task::openPlay);
    const Animation::ItemLink& run = move.successorLink;
    BALL_setPossessor(player, Touch::plain);
    // A mirrored move ends on the other foot, half a cycle away: a phase of 0.7 becomes 1.2 and
    // wraps to 0.2.
    AI_startDribble(player, run.speed, Animation::ANIM_wrapPhase(run.phase + (mirror ? 0.5f : 0)), true);
}

void MOVEGROUP_startPhase(const MatchPlayer& player)
{
    constexpr float kBlend = 10;
    const Animation::VORNActor& actor = ACTOR_of(player);
    // A player who is already in the run group is left alone, so a repeated call does not start
    // the blend again.
    if (actor.currentNode().getKind() == Animation::NodeKind::jostle ||
        (actor.isInLocomotion() && !MOVEGROUP_isPlaying(player, kRunGroup)))
        MOVEGROUP_start(player, kRunGroup, kBlend);
}

void DUEL_knockBall(const MatchPlayer& player, const Animation::SequenceEvent& kick, float facing)
{
    BALL_deflectOffPart(player, AI_bodyContactOf(kick), -facing, 1);
}

void DUEL_gatherBall(MatchPlayer& keeper)
{
    GOALIE_takeBallInHands(keeper);
    AITASK_set(keeper, Task::keeperWithBall);
    AI_postKeeperCatch(keeper);
}

const Animation::Sequence* DUEL_chooseFall(const MatchPlayer& victim, const MatchPlayer& hitter,
                                           std::uint32_t flags)
{
    constexpr int kTrunkBone = 2;
    const Vector3 trunk = BODY_bonePosition(ACTOR_of(hitter).getPoseMatrices(), kTrunkBone);
    // The side from which the push comes, in turns from the victim's facing. It is not wrapped
    // here, since the comparison below does that.
    const float side = PLAYER_angleToPoint(victim, trunk) - PLAYER_getFacing(victim);
    const Animation::Sequence* best = nullptr;
    // A wrapped difference is at most 0.5, so the first fall with a side event is accepted. For a
    // push from 0.25, falls made for 0.2 and -0.25 differ by 0.05 and 0.5, and the former wins.
    // Between equals, the one found first stays.
    float smallest = 1;
    DUEL_forEachSequence({.category = kCategoryFall, .flags = std::int32_t(flags), .exact = true},
                         [&](const Animation::Sequence& fall)
                         {
                             const Animation::SequenceEvent* push =
                                 fall.findEvent(Animation::EventKind::side);
                             if (push && MATCHMATH_absWrapTurn(side - push->way.direction) < smallest)
                             {
                                 smallest = MATCHMATH_absWrapTurn(side - push->way.direction);
                                 best = &fall;
                             }
                         });
    return best;
}
