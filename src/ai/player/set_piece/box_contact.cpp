// The header out of a jostle. At the kick the cross is fitted to the player who holds the spot; as it comes,
// he and his opponent jump together, and the way in which they push decides where it is headed.

#include "ai/player/set_piece/run_geometry.h"
#include "ai/player/tackle/duel_moves.h"
#include "ai/player/tackle/leaning.h"
#include "match/ball/tables.h"

namespace
{

float headingToTaker(Vector3 position)
{
    return MATCHMATH_heading(position, match().ball.position);
}

const Animation::Sequence* SETPLAY_chooseBoxJostle(const SetPlayRun& leader)
{
    const Vector3 position = leader.duelPosition;
    const float angle =
        !leader.partner
            ? 0
            : MATCHMATH_wrapTurn(MATCHMATH_heading(position, SETPIECE_runOf(*leader.partner).duelPosition) -
                                 headingToTaker(position));
    return Animation::ANIM_findSequence(std::fabs(angle) <= 0.125f       ? "B_JOSTLE_BACK"
                                        : std::fabs(angle) > 0.375f      ? "B_JOSTLE_FRONT"
                                        : (angle > 0) == leader.mirrored ? "B_JOSTLE_LEFT"
                                                                         : "B_JOSTLE_RIGHT");
}

void SETPLAY_duelBothOut(MatchPlayer& member)
{
    for (const PlayerRef player : {PlayerRef(member), SETPIECE_runOf(member).partner})
        if (player)
        {
            SETPIECE_runOf(*player).duelState = DuelState::out;
            SETPIECE_runOf(*player).decided = true;
        }
}

// Sends the beaten player to the leader's side, and returns the frames that he needs.
int closeUpToLeader(SetPlayRun& follower, Vector3 leader)
{
    constexpr float kSpeed = 3;
    const PlaneHeading way = PLANE_distanceheading(leader, follower.duelPosition);
    const float distance = std::max(way.distance - kLeaningDistance, 0.0f);
    follower.duelPosition = PLANE_offset(follower.duelPosition, distance, way.heading);
    follower.duelState = DuelState::waitForBall;
    return int(distance / kSpeed);
}

// Plays the exit of the player's duel move that has this number.
void playFollowOn(MatchPlayer& player, std::size_t number, bool mirrored)
{
    SetPlayRun& run = SETPIECE_runOf(player);
    const auto links = DUEL_exitLinks(SETPIECE_sequence(run.duelMove));
    const Animation::Sequence* const move =
        number < links.size() ? DUEL_asSequence(links[number].target.item) : nullptr;
    if (!move)
        return;
    const Animation::ItemLink& link = links[number];
    const float facing = PLAYER_getFacing(player) + (mirrored ? -link.facingChange : link.facingChange);
    ACTOR_of(player).playSequence(*move, facing, link.blendFrames, {.mirror = mirrored});
    run.endFrame = DUEL_endOf(*move);
}

Vector3 SETPLAY_contactPoint(Vector3 position, const Animation::Sequence& move, bool mirrored)
{
    return position + AI_contactOffset(*move.findEvent(Animation::EventKind::ballContact),
                                       headingToTaker(position), mirrored);
}

} // namespace

void SETPLAY_setUpPairMoves(MatchPlayer& member, Vector3& point, int& frames)
{
    constexpr int kFlatterBy = 12, kLargestChange = 25;
    constexpr float kFastestCross = 45;
    const Vector3 ball = match().ball.position;
    const auto distanceOf = [](const SetPlayRun& run)
    { return MATCHMATH_planarDistance(run.duelPosition, run.endPoint); };
    SetPlayRun& own = SETPIECE_runOf(member);
    SetPlayRun& leader = own.partner && distanceOf(SETPIECE_runOf(*own.partner)) <= distanceOf(own)
                             ? SETPIECE_runOf(*own.partner)
                             : own;
    leader.mirrored = SETPIECE_ballWingsDiffer();
    const Animation::Sequence* const move = SETPLAY_chooseBoxJostle(leader);
    if (!move || SETPIECE_contactFrame(*move) == 0)
        return SETPLAY_duelBothOut(member);
    const Vector3 contact = SETPLAY_contactPoint(leader.duelPosition, *move, leader.mirrored);
    int wait = leader.duelState == DuelState::push ? leader.endFrame - SETPIECE_now() : 0;
    if (leader.partner)
        wait = std::max(wait, closeUpToLeader(SETPIECE_runOf(*leader.partner), leader.duelPosition));
    const int flight =
        std::max(wait + SETPIECE_crossFrames(ball, contact) - kFlatterBy,
                 BALL_findTrajectoryIndex(MATCHMATH_planarDistance(ball, contact), kFastestCross));
    if (std::abs(flight - frames) > kLargestChange)
        return SETPLAY_duelBothOut(member);
    leader.winner = true;
    leader.duelMove = move->id;
    leader.duelState = DuelState::waitForBall;
    leader.readyFrame = SETPIECE_now() + wait;
    point = contact;
    frames = flight;
}

void SETPLAY_startContestPlay(MatchPlayer& winner)
{
    SetPlayRun& run = SETPIECE_runOf(winner);
    const Animation::Sequence& move = SETPIECE_sequence(run.duelMove);
    const Animation::SequenceEvent& contact = *move.findEvent(Animation::EventKind::ballContact);
    const auto exits = DUEL_exitLinks(move);
    const float facing = PLAYER_angleToBall(winner);
    const Animation::Playback playback = {.start = float(contact.frame - (run.arrivalFrame - SETPIECE_now())),
                                          .mirror = run.mirrored};
    run.duelState = DuelState::jump;
    run.moveFrame = run.arrivalFrame - (exits.empty() ? 0 : contact.frame - exits.front().time);
    // The moves begin part of the way through, so the players are placed where the moves have got to by then.
    const int frames = run.moveFrame - SETPIECE_now();
    const MoveStart start = {SETPIECE_chainStartPoint(move, run.contactPoint, facing, run.mirrored), facing};
    run.mistimed =
        !SETPIECE_playFrom(winner, move, SETPIECE_carry(move, start, playback.start, run.mirrored).point,
                           facing, frames, playback);
    if (!run.partner)
        return;
    SetPlayRun& beaten = SETPIECE_runOf(*run.partner);
    beaten.duelState = DuelState::contest;
    if (const Animation::Sequence* answer = DUEL_chainEntry(move, 1))
    {
        const MoveStart beside = SETPIECE_placePaired(move, *answer, start, run.mirrored);
        beaten.duelMove = answer->id;
        SETPIECE_playFrom(*run.partner, *answer,
                          SETPIECE_carry(*answer, beside, playback.start, run.mirrored).point, beside.facing,
                          frames, playback);
    }
}

// A winner who does not push is turned by an opponent who does.
void SETPLAY_playContest(MatchPlayer& winner)
{
    constexpr std::uint32_t kOwnPush = 0x2, kOpponentsPush = 0xA;
    SetPlayRun& run = SETPIECE_runOf(winner);
    run.duelState = DuelState::contest;
    run.aim = SETPIECE_finishAim(winner);
    const std::uint32_t wanted = run.aim ? kOwnPush : kOpponentsPush;
    if (!run.aim && run.partner)
        run.aim = SETPIECE_finishAim(*run.partner);
    if (!run.aim)
    {
        run.aim = PLAYER_getFacing(winner);
        return;
    }
    const float turn = MATCHMATH_wrapTurn(*run.aim - PLAYER_getFacing(winner)) * (run.mirrored ? -1 : 1);
    const auto links = DUEL_exitLinks(SETPIECE_sequence(run.duelMove));
    for (std::size_t number = 0; number < links.size(); number++)
    {
        const Animation::Sequence* const move = DUEL_asSequence(links[number].target.item);
        const auto* way =
            move && (move->flags & wanted) == wanted ? move->findEvent(Animation::EventKind::way) : nullptr;
        const float miss = way ? MATCHMATH_wrapTurn(turn - way->way.direction) : 0;
        if (!way || miss <= -way->way.below || miss >= way->way.above)
            continue;
        if (run.partner && SETPIECE_runOf(*run.partner).duelMove != 0)
            playFollowOn(*run.partner, number, run.mirrored);
        return playFollowOn(winner, number, run.mirrored);
    }
}
