// The way of a running pair to the ball. The favoured player is timed to the point from which his finish
// meets it, and his opponent to his shoulder.

#include "ai/player/keeper/keeper_state.h"
#include "ai/player/receive/reception.h"
#include "ai/player/set_piece/run_geometry.h"
#include "ai/player/tackle/duel_moves.h"
#include "match/core/attributes.h"

namespace
{

// Finishes go the way of the rehearsed run.
float finishFacing(const MatchPlayer& player, const SetPlayRun& run)
{
    // A defender takes the line from his partner's spot, so that both members of a pair face along
    // the attacker's run. He must therefore have a partner.
    return MATCHMATH_heading(SETPIECE_positionOf(run.defender ? *run.partner : player).point, run.endPoint);
}

Vector3 finishStart(const SetPlayRun& run, float facing)
{
    // Worked out backwards from the point of contact. The side of the ball must be the one that
    // startFinish uses for mirroring, or the move would miss the ball.
    return SETPIECE_chainStartPoint(*SETPIECE_finishMove(run), run.contactPoint, facing,
                                    SETPIECE_ballSide(run.contactPoint, facing));
}

// The beaten player comes half a step late, on the side that he is on.
Vector3 beatenStart(const MatchPlayer& player, Vector3 winnersStart, Vector3 winner, float facing)
{
    constexpr float kBeside = 36, kLate = 14;
    // The difference is wrapped before its sign is read: with a facing of 0.9 and a heading of 0.1
    // it is -0.8, which wraps to 0.2 and so means left. Someone exactly in line goes to the other
    // side.
    const bool left = MATCHMATH_wrapTurn(MATCHMATH_heading(winner, PLAYER_getPosition(player)) - facing) > 0;
    return PLANE_offset(PLANE_offset(winnersStart, -kLate, facing), kBeside,
                        facing + (left ? 0.25f : -0.25f));
}

void playBeaten(MatchPlayer& loser, const Animation::Sequence& finish, Vector3 start, float facing,
                int frames)
{
    SetPlayRun& run = SETPIECE_runOf(loser);
    run.winner = false;
    run.mode = RunMode::finish;
    run.endFrame = run.arrivalFrame;
    // The beaten player's part is stored in the same chain as the winner's finish. If the chain
    // has no entry with this flag he plays nothing new, but is still marked as beaten.
    for (std::size_t i = 0; const Animation::Sequence* entry = DUEL_chainEntry(finish, i); i++)
        if (entry->flags & kBeatenMove)
            SETPIECE_playFrom(loser, *entry, start, facing, frames, {});
}

int framesToFinishStart(const SetPlayRun& run)
{
    // With the ball due in frame 200, contact in frame 15 of the finish and the present frame 170,
    // 15 frames are left. The result is negative once the start has been missed.
    return run.arrivalFrame - SETPIECE_contactFrame(*SETPIECE_finishMove(run)) - SETPIECE_now();
}

// Starts the finish. A favoured player without an aim leaves the ball to an opponent who has one.
void startFinish(MatchPlayer& favoured)
{
    const PlayerRef partner = SETPIECE_runOf(favoured).partner;
    SETPIECE_runOf(favoured).aim = SETPIECE_finishAim(favoured);
    if (partner)
        SETPIECE_runOf(*partner).aim = SETPIECE_finishAim(*partner);
    // Both aims have to be fresh before they are compared. From here on the roles may be swapped,
    // so the code below goes by winner and not by favoured. If neither has an aim, the favoured
    // player keeps the ball.
    const bool stolen = partner && !SETPIECE_runOf(favoured).aim && SETPIECE_runOf(*partner).aim;
    MatchPlayer& winner = stolen ? *partner : favoured;
    SetPlayRun& run = SETPIECE_runOf(winner);
    const Animation::Sequence& move = *SETPIECE_finishMove(run);
    const float facing = finishFacing(winner, run);
    const int frames = run.arrivalFrame - SETPIECE_now();
    const Vector3 start = finishStart(run, facing);
    if (run.partner)
        playBeaten(*run.partner, move, beatenStart(*run.partner, start, PLAYER_getPosition(winner), facing),
                   facing, frames);
    run.mirrored = SETPIECE_ballSide(run.contactPoint, facing);
    // With the ball 13 frames away and the contact in frame 15, the finish doesn't fit and counts
    // as mistimed. SETPIECE_chooseFinish then leaves the move as it is.
    run.mistimed = !SETPIECE_playFrom(winner, move, start, facing, frames, {.mirror = run.mirrored}) ||
                   frames != SETPIECE_contactFrame(move);
    run.duelMove = move.id;
    run.stolen = stolen;
    run.winner = true;
    run.mode = RunMode::chooseFinish;
}

// The end of the way to the ball. He who is early runs on until it is time.
void SETPIECE_finishNodeDone(MatchPlayer& player)
{
    const SetPlayRun& run = SETPIECE_runOf(player);
    // A player who arrives early is left for SETPIECE_waitForBall to start later. startFinish
    // changes the mode, so this check fails if the finish is already under way.
    if (run.mode == RunMode::waitForBall && run.winner && framesToFinishStart(run) <= 0)
        startFinish(player);
}

// Sends the player to the start of his finish. Returns false if he cannot be there in time.
bool SETPIECE_finishTiming(MatchPlayer& player)
{
    constexpr int kLate = 4; // frames that the finish makes up for
    SetPlayRun& run = SETPIECE_runOf(player);
    const float facing = finishFacing(player, run);
    const int frames = framesToFinishStart(run);
    const Animation::FollowUp done = SETPIECE_whenDone<SETPIECE_finishNodeDone>(player);
    run.mode = RunMode::waitForBall;
    run.target = finishStart(run, facing);
    if (!run.winner)
        run.target = beatenStart(player, run.target, PLAYER_getPosition(*run.partner), facing);
    SETPIECE_snapshotActor(player);
    // A move that takes exactly the remaining frames is tried first. Otherwise the quickest one
    // may be up to 4 frames too long: with 20 frames left, 24 is accepted and 25 is not. Mode and
    // target stay set on failure, and SETPIECE_waitForBall steers by them.
    if (frames > 0 && SETPIECE_markingMove(player, run.target, facing, frames, done))
        return true;
    const std::optional<int> fastest = SETPIECE_markingMove(player, run.target, facing, 0, done);
    return fastest && *fastest <= frames + kLate;
}

// The end of the move after which the player's way to the ball was to begin.
void SETPIECE_contestNodeDone(MatchPlayer& player)
{
    if (SETPIECE_runOf(player).mode == RunMode::heldUp && !SETPIECE_finishTiming(player))
        MOVEGROUP_start(player, kMarkingGroup, kDuelBlend);
}

} // namespace

const Animation::Sequence* SETPIECE_finishMove(const SetPlayRun& run)
{
    // The variant is used as an index without a check and must be 0, 1 or 2. Callers dereference
    // the result, so all three sequences have to exist.
    constexpr std::array kNames = {"SP_B_JUMP_HEADER_FINISH", "SP_B_MID_HEADER_FINISH", "SP_B_LOW_FINISH"};
    return Animation::ANIM_findSequence(kNames[std::size_t(run.variant)]);
}

int SETPIECE_framesToFinish(MatchPlayer& player, Vector3 from)
{
    constexpr float kMeanShare = 0.85f; // of his speed, since he slows down into the finish
    constexpr int kStartFrames = 12;
    const SetPlayRun& run = SETPIECE_runOf(player);
    const float way = MATCHMATH_planarDistance(from, finishStart(run, finishFacing(player, run)));
    // A way of 170 at a speed of 10 takes 20 frames at the mean share. With the 12 for the start
    // and a contact in frame 15 that makes 47.
    return kStartFrames + int(way / (kMeanShare * SETPIECE_runSpeed(player))) +
           SETPIECE_contactFrame(*SETPIECE_finishMove(run));
}

MatchPlayer& SETPIECE_contestWinner(MatchPlayer& player)
{
    const SetPlayRun& run = SETPIECE_runOf(player);
    if (!run.partner)
        return player;
    MatchPlayer& partner = *run.partner;
    // A computer-controlled partner is looked at first: he is favoured unless he is cautious, and
    // the player's own caution doesn't count then. Against a human partner, a computer player is
    // favoured unless cautious. Between two humans the higher pace decides, and a tie goes to the
    // player passed in.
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
    // Needs a loop of its own: SETPIECE_finishTiming reads the winner flag to choose between the
    // two starting points, so both flags must be set before the first player is timed.
    for (const PlayerRef member : {PlayerRef(favoured), run.partner})
        if (member)
            SETPIECE_runOf(*member).winner = member == favoured;
    for (const PlayerRef member : {PlayerRef(favoured), run.partner})
        if (member && AI_isMoveLocked(*member) && !SETPIECE_isStanding(*member))
        {
            SETPIECE_runOf(*member).mode = RunMode::heldUp;
            ACTOR_of(*member).setFollowUp(SETPIECE_whenDone<SETPIECE_contestNodeDone>(*member));
        }
        else if (member && !SETPIECE_finishTiming(*member))
            MOVEGROUP_start(*member, kMarkingGroup, kDuelBlend);
    if (match().state.playState == PlayState::open)
        AI_announceReception(favoured, run.arrivalFrame, run.contactPoint);
}

void SETPIECE_endContest(MatchPlayer& loser, int delay)
{
    for (const PlayerRef member : {PlayerRef(loser), SETPIECE_runOf(loser).partner})
        if (member)
        {
            SetPlayRun& run = SETPIECE_runOf(*member);
            run.winner = member != loser;
            run.decided = true;
            run.mode = RunMode::over;
            run.endFrame = SETPIECE_now() + delay;
            match().keepers[member->team->index].ignoredKick = kNoKick;
        }
}

void SETPIECE_waitForBall(MatchPlayer& player)
{
    SetPlayRun& run = SETPIECE_runOf(player);
    const int framesToFinish = framesToFinishStart(run);
    // The loser does nothing at this point because the winner's startFinish puts him into his move
    // as well. The return also keeps the divisor below at 1 or more: 120 units in 20 frames give a
    // speed of 6.
    if (framesToFinish <= 0)
        return run.winner ? startFinish(player) : void();
    // These requests count only where no targeted move could be planned.
    ACTOR_of(player).setMoveTarget(run.target, false);
    AI_setSpeed(player, PLAYER_distanceTo(player, run.target) / float(framesToFinish));
    AI_setHeadingValue(player, finishFacing(player, run));
}

// Finishes differ only after the touch, so the direction can be left open until shortly before it.
void SETPIECE_chooseFinish(MatchPlayer& winner)
{
    constexpr int kLastChange = 3;
    constexpr float kBlend = 2;
    SetPlayRun& run = SETPIECE_runOf(winner);
    if (run.arrivalFrame - SETPIECE_now() > kLastChange)
        return;
    run.mode = RunMode::finish;
    run.aim = SETPIECE_finishAim(winner);
    if (!run.aim || run.mistimed)
        return;
    const float facing = finishFacing(winner, run), side = run.mirrored ? -1 : 1;
    const Animation::Sequence& move = SETPIECE_selectBySequenceDirection(
        *SETPIECE_finishMove(run), side * MATCHMATH_wrapTurn(*run.aim - facing));
    if (const auto* way = move.findEvent(Animation::EventKind::way))
    {
        // The aim is cut down to what the chosen move can do, measured in the move's own
        // unmirrored sense. With a facing of 0, an aim of 0.2, a way of 0.1 and 0.05 allowed above
        // it, the aim becomes 0.15.
        const float turn = side * MATCHMATH_wrapTurn(*run.aim - facing) - way->way.direction;
        run.aim = MATCHMATH_wrapTurn(
            facing + side * (way->way.direction +
                             std::clamp(MATCHMATH_wrapTurn(turn), -way->way.below, way->way.above)));
    }
    // The new move takes over at the progress of the old one, so that the touch still comes on
    // time. If the same sequence was selected, it is left running without a blend.
    if (std::exchange(run.duelMove, move.id) != move.id)
        ACTOR_of(winner).playSequence(move, PLAYER_getFacing(winner), kBlend,
                                      {.start = AI_moveProgress(winner), .mirror = run.mirrored});
}

void SETPIECE_contestTiming(MatchPlayer& runner, int frames)
{
    constexpr int kLargestChange = 25;
    const SetPlayRun& run = SETPIECE_runOf(runner);
    const MatchPlayer& winner = run.winner || !run.partner ? runner : *run.partner;
    const auto* const move = ACTOR_of(winner).currentNode().as<Animation::TargetedMoveNode>();
    if (run.mode != RunMode::waitForBall || !move)
        return;
    // Compares the rest of the winner's way plus the frames up to contact with the frames that the
    // ball now needs. If 40 are needed, a ball 65 frames away keeps the contest alive and one 66
    // away ends it, with the runner as loser.
    const int needed =
        int(move->getDuration() - move->getTime()) + SETPIECE_contactFrame(*SETPIECE_finishMove(run));
    if (std::abs(needed - frames) > kLargestChange)
        SETPIECE_endContest(runner, 0);
}

void SETPIECE_contestReceive(MatchPlayer& runner, Vector3 point, int frames)
{
    const SetPlayRun& run = SETPIECE_runOf(runner);
    const PlayerRef receiver =
        run.partner && SETPIECE_runOf(*run.partner).winner ? run.partner : PlayerRef(runner);
    AI_announceReception(*receiver, SETPIECE_now() + frames, point);
    if (!run.noContest)
        SETPIECE_keeperReacts(runner);
}
