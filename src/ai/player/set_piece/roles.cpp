/*
 * Answers the questions that the set-piece tasks share and places, stands or times their players.
 * It works on match().setPiece: the positions pair opponents by spot, and the kick count noted
 * after the delivery tells that flight from a later kick.
 */
#include "ai/player/set_piece/roles.h"

#include "ai/player/set_piece/set_pieces.h"
#include "match/core/attributes.h"
#include "match/core/search.h"

int SETPIECE_contactFrame(const Animation::Sequence& move)
{
    const Animation::SequenceEvent* const contact = move.findEvent(Animation::EventKind::ballContact);
    return contact ? contact->frame : 0;
}

// Tests a range of Task values, so it depends on their order: a task inserted between
// freeKickTaker and setPlayRun would count as a set piece.
bool SETPIECE_isActive()
{
    return std::ranges::any_of(
        match().players, [](const MatchPlayer& player)
        { return player.task >= Task::freeKickTaker && player.task <= Task::setPlayRun; });
}

PlayerRef SETPIECE_opponentAtSpot(const MatchPlayer& player)
{
    // A negative spot means none; without this test two opponents without a spot would be paired.
    if (const int spot = SETPIECE_positionOf(player).spot; spot >= 0)
        for (const PlayerRef opponent : player.team->opponent->onPitch())
            if (SETPIECE_positionOf(*opponent).spot == spot)
                return opponent;
    return {};
}

bool SETPIECE_isReady()
{
    return !(match().state.flags & kMatchRefereeBusy) && !TEAM_hasFlaggedPlayer(0) &&
           !TEAM_hasFlaggedPlayer(1);
}

bool SETPIECE_isBrokenUp()
{
    const PlayState play = match().state.playState;
    // In open play the delivery lasts while the kick count equals the noted one and nobody has the
    // ball.
    if (play == PlayState::open)
        return match().ball.kickCount != match().setPiece.kickCount || match().ball.possessor;
    return play != PlayState::cornerKick && play != PlayState::freeKick;
}

void SETPIECE_setKickFrame()
{
    match().setPiece.kickCount = match().ball.kickCount;
}

void SETPIECE_placeAtPosition(const MatchPlayer& player)
{
    const SetPiecePosition& position = SETPIECE_positionOf(player);
    AI_placeStanding(player, position.point, position.facing);
    AI_setHeadingValue(player, position.facing);
}

void SETPIECE_playStand(const MatchPlayer& player, std::string_view name, float facing, float blend)
{
    Animation::VORNActor& actor = ACTOR_of(player);
    if (actor.currentNode().getItem()->name == name)
        return;
    // Each begins at another frame, so that they do not move in step.
    constexpr int kFramesApart = 17;
    // Slot 3 in a stand of 40 frames begins at frame 51 % 40 = 11.
    if (const Animation::Sequence* stand = Animation::ANIM_findSequence(name))
        actor.playSequence(*stand, facing, blend,
                           {.start = float(player.slot * kFramesApart % int(stand->length())),
                            .mirror = PLAYER_isLeftFooted(player)});
}

void SETPIECE_runInGroup(const MatchPlayer& player, std::string_view group, float blend)
{
    if (!MOVEGROUP_isPlaying(player, group))
        MOVEGROUP_start(player, group, blend);
}

void SETPIECE_returnToPhase(MatchPlayer& player)
{
    constexpr float kBlend = 10;
    const Animation::VORNActor& actor = ACTOR_of(player);
    const Animation::Sequence& move = actor.getCurrentSequence();
    const bool leadsToRun = move.successorLink.kind == Animation::ItemLink::Kind::moveGroup;
    if (!actor.isPlayingSequence() || !leadsToRun)
        MOVEGROUP_start(player, kRunGroup, kBlend);
}

// A 60-frame move with 100 frames to go waits 40 and plays at rate 1; with 40 to go it starts at
// once at 60 / 40 = 1.5. Zero or negative frames give no delay and rate 1, and never reach the
// division.
TimedMove SETPIECE_timeMove(const Animation::Sequence& move, int frames)
{
    const int length = int(move.length());
    if (frames >= length || frames <= 0)
        return {.delay = std::max(frames - length, 0)};
    return {.rate = float(length) / float(frames)};
}
