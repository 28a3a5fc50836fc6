// The last strides of a running pair. The favoured player is timed to the point from which his finish meets
// the ball, and his opponent to his shoulder.

#include "ai/player/receive/reception.h"
#include "ai/player/set_piece/run.h"
#include "ai/player/tackle/duel_moves.h"
#include "anim/node/targeted_move_node.h"
#include "match/core/attributes.h"

namespace
{

constexpr float kFinishEntrySpeed = 4;
constexpr std::uint32_t kBeatenMove = 0x8; // the flag of the opponent's move in a finish's chain

// Finishes go the way of the rehearsed run.
float finishFacing(const MatchPlayer& player, const SetPlayRun& run)
{
    return MATCHMATH_heading(SETPIECE_positionOf(run.defender ? *run.partner : player).point, run.endPoint);
}

bool isFinishMirrored(const SetPlayRun& run, float facing)
{
    return MATCHMATH_wrapTurn(MATCHMATH_heading(run.contactPoint, match().ball.restartSpot) - facing) < 0;
}

// Returns where the move must start in order to meet the ball.
Vector3 finishStart(const SetPlayRun& run, const Animation::Sequence& move, float facing)
{
    const Vector3 start =
        run.contactPoint - AI_contactOffset(*move.findEvent(Animation::EventKind::ballContact), facing,
                                            isFinishMirrored(run, facing));
    return {start.x, 0, start.z};
}

// The beaten player comes half a step late, on the side that he is on.
Vector3 beatenStart(const MatchPlayer& player, Vector3 winnersStart, Vector3 winner, float facing)
{
    constexpr float kBeside = 36, kLate = 14;
    const bool left = MATCHMATH_wrapTurn(MATCHMATH_heading(winner, PLAYER_getPosition(player)) - facing) > 0;
    return PLANE_offset(PLANE_offset(winnersStart, -kLate, facing), kBeside,
                        facing + (left ? 0.25f : -0.25f));
}

const Animation::Sequence& SETPIECE_selectBySequenceDirection(const Animation::Sequence& head,
                                                              float direction)
{
    const Animation::Sequence* best = &head;
    float least = 1;
    for (std::size_t i = 0; const Animation::Sequence* entry = DUEL_chainEntry(head, i); i++)
        if (const auto* way = entry->findEvent(Animation::EventKind::way);
            way && !(entry->flags & kBeatenMove))
            if (const float miss = MATCHMATH_absWrapTurn(way->way.direction - direction); miss < least)
                best = entry, least = miss;
    return *best;
}

void playBeaten(MatchPlayer& loser, const Animation::Sequence& finish, Vector3 start, float facing,
                int frames)
{
    SetPlayRun& run = SETPIECE_runOf(loser);
    run.winner = false;
    run.mode = RunMode::finish;
    run.endFrame = run.arrivalFrame;
    for (std::size_t i = 0; const Animation::Sequence* entry = DUEL_chainEntry(finish, i); i++)
        if (entry->flags & kBeatenMove)
            SETPIECE_playFrom(loser, *entry, start, facing, frames, {});
}

// A winner without an aim leaves the ball to an opponent who has one.
void SETPIECE_chooseFinish(MatchPlayer& favoured)
{
    const PlayerRef partner = SETPIECE_runOf(favoured).partner;
    SETPIECE_runOf(favoured).aim = SETPIECE_finishAim(favoured);
    if (partner)
        SETPIECE_runOf(*partner).aim = SETPIECE_finishAim(*partner);
    MatchPlayer& winner =
        partner && !SETPIECE_runOf(favoured).aim && SETPIECE_runOf(*partner).aim ? *partner : favoured;
    SetPlayRun& run = SETPIECE_runOf(winner);
    const float facing = finishFacing(winner, run);
    const bool mirror = isFinishMirrored(run, facing);
    const float turn = MATCHMATH_wrapTurn(run.aim.value_or(facing) - facing);
    const Animation::Sequence& head = *SETPIECE_finishMove(run);
    const Animation::Sequence& move = SETPIECE_selectBySequenceDirection(head, mirror ? -turn : turn);
    const int frames = run.arrivalFrame - SETPIECE_now();
    const Vector3 start = finishStart(run, move, facing);
    if (run.partner)
        playBeaten(*run.partner, head, beatenStart(*run.partner, start, PLAYER_getPosition(winner), facing),
                   facing, frames);
    run.mistimed = !SETPIECE_playFrom(winner, move, start, facing, frames, {.mirror = mirror}) ||
                   frames != SETPIECE_contactFrame(move);
    run.winner = true;
    run.mode = RunMode::finish;
}

} // namespace

const Animation::Sequence* SETPIECE_finishMove(const SetPlayRun& run)
{
    constexpr std::array kNames = {"SP_B_JUMP_HEADER_FINISH", "SP_B_MID_HEADER_FINISH", "SP_B_LOW_FINISH"};
    return Animation::ANIM_findSequence(kNames[std::size_t(run.variant)]);
}

int SETPIECE_framesToFinish(MatchPlayer& player, Vector3 from)
{
    constexpr float kMeanShare = 0.85f; // of his speed, since he slows down into the finish
    constexpr int kStartFrames = 12;
    const SetPlayRun& run = SETPIECE_runOf(player);
    const Animation::Sequence* const move = SETPIECE_finishMove(run);
    const float way = MATCHMATH_planarDistance(from, finishStart(run, *move, finishFacing(player, run)));
    return kStartFrames + int(way / (kMeanShare * SETPIECE_runSpeed(player))) + SETPIECE_contactFrame(*move);
}

std::optional<int> SETPIECE_markingMove(const MatchPlayer& player, Vector3 point, float facing, int frames)
{
    Animation::VORNActor& actor = ACTOR_of(player);
    const Animation::MoveGroup* const group = Animation::ANIM_findMoveGroup("PLAYER_MARKING_MG");
    const auto node = group ? Animation::ANIM_allocNode<Animation::TargetedMoveNode>(*group) : nullptr;
    if (!node)
        return {};
    const PlaneHeading way = PLANE_distanceheading(point, actor.getPosition());
    node->setSpeedCap(SETPIECE_runSpeed(player));
    const Animation::MoveRequest request = {
        .start = {actor.getFacing(), actor.getNodeFacing(), actor.getPhase(), actor.getSpeed()},
        .end = {.facing = facing, .moveDirection = way.heading, .speed = kFinishEntrySpeed},
        .distance = way.distance,
        .heading = way.heading,
        .duration = float(frames)};
    if (!node->initMoveRequest(request) || node->hasSharpTurn())
        return {};
    actor.setNode(node, actor.getFacing(), kDuelBlend);
    return int(node->getDuration() + 0.5f);
}

MatchPlayer& SETPIECE_contestWinner(MatchPlayer& player)
{
    const SetPlayRun& run = SETPIECE_runOf(player);
    if (!run.partner)
        return player;
    MatchPlayer& partner = *run.partner;
    if (!partner.controller)
        return SETPIECE_runOf(partner).cautious ? player : partner;
    if (!player.controller)
        return run.cautious ? partner : player;
    return PLAYER_getAttribute(player, Attribute::pace) >= PLAYER_getAttribute(partner, Attribute::pace)
               ? player
               : partner;
}

void SETPIECE_startContest(MatchPlayer& favoured)
{
    const SetPlayRun& run = SETPIECE_runOf(favoured);
    const Animation::Sequence& move = *SETPIECE_finishMove(run);
    const float facing = finishFacing(favoured, run);
    const Vector3 start = finishStart(run, move, facing);
    const int frames = run.arrivalFrame - SETPIECE_contactFrame(move) - SETPIECE_now();
    for (const PlayerRef member : {PlayerRef(favoured), run.partner})
        if (member)
        {
            SetPlayRun& own = SETPIECE_runOf(*member);
            own.winner = member == favoured;
            own.mode = RunMode::contest;
            own.target =
                own.winner ? start : beatenStart(*member, start, PLAYER_getPosition(favoured), facing);
            if (frames <= 0 || !SETPIECE_markingMove(*member, own.target, facing, frames))
                MOVEGROUP_start(*member, "PLAYER_MARKING_MG", kDuelBlend);
        }
    if (match().state.playState == PlayState::open)
        AI_announceReception(favoured, run.arrivalFrame, run.contactPoint);
}

void SETPIECE_waitForBall(MatchPlayer& player)
{
    SetPlayRun& run = SETPIECE_runOf(player);
    const int framesLeft = run.arrivalFrame - SETPIECE_now();
    if (run.mode == RunMode::finish)
    {
        if (framesLeft > 0)
            return;
        run.mode = RunMode::over;
        return run.winner ? SETPIECE_strike(player) : void();
    }
    const int framesToFinish = framesLeft - SETPIECE_contactFrame(*SETPIECE_finishMove(run));
    if (framesToFinish <= 0)
        return run.winner ? SETPIECE_chooseFinish(player) : void();
    // These requests count only where no targeted move could be planned.
    ACTOR_of(player).setMoveTarget(run.target, false);
    AI_setSpeed(player, PLAYER_distanceTo(player, run.target) / float(framesToFinish));
    AI_setHeadingValue(player, finishFacing(player, run));
}
