// What the tackling, shielding and jostling tasks share: finding the moves of a pair, playing a move out,
// choosing a fall, and going on with the ball afterwards. Angles are turns, times frames.
#pragma once

#include "ai/player/move_groups.h"
#include "ai/player/receive/receive_plan.h"
#include "match/core/movement.h"

inline constexpr float kDuelBlend = 8; // the usual cross-fade into a move

inline int DUEL_now()
{
    return match().state.clock.frame;
}
// Returns the frame of the match in which the move ends if it starts now.
inline int DUEL_endOf(const Animation::Sequence& move)
{
    return DUEL_now() + int(move.length());
}
inline float DUEL_bearing(const MatchPlayer& from, const MatchPlayer& to)
{
    return PLAYER_angleToPoint(from, PLAYER_getPosition(to));
}
inline float DUEL_distance(const MatchPlayer& a, const MatchPlayer& b)
{
    return PLAYER_distanceTo(a, PLAYER_getPosition(b));
}
// Returns where the tackler stands as seen by the target: 0 on the ball's side, positive to its left.
inline float DUEL_angleFromBall(const MatchPlayer& tackler, const MatchPlayer& target)
{
    return MATCHMATH_wrapTurn(DUEL_bearing(target, tackler) - PLAYER_angleToBall(target));
}

// These return null for an item that is missing or no sequence.
const Animation::Sequence* DUEL_asSequence(const Animation::BankItem* item);
const Animation::Sequence* DUEL_chainEntry(const Animation::Sequence& move, std::size_t number);
// Returns the links of the move's first exit, if it has one.
std::span<const Animation::ItemLink> DUEL_exitLinks(const Animation::Sequence& move);
// Calls `visit` with every sequence of the match's bank that fits the query.
template<class Visit>
void DUEL_forEachSequence(const Animation::SequenceBank::Query& query, Visit visit)
{
    const Animation::SequenceBank& bank = Animation::ANIM_getGlobalBank();
    for (const Animation::BankItem* item = bank.findItem(query); item; item = bank.findItem(query, item))
        visit(static_cast<const Animation::Sequence&>(*item));
}

// Returns the root's travel over the whole move, for a player who starts it at this facing.
Vector3 DUEL_travel(const Animation::Sequence& move, float facing, bool mirror = false);
// Returns the offset from where the contact of a move that starts now, at this facing, would meet the ball to
// where the ball will then be.
Vector3 DUEL_gapToBall(const MatchPlayer& player, const Animation::SequenceEvent& contact, float facing);
// Returns where a release event sends the ball, as an offset from a player who starts the move at this
// facing.
Vector3 DUEL_releaseOffset(const Animation::SequenceEvent& release, float facing, bool mirror = false);

// Ends the player's task, plays the move, and keeps him in `holding` (Task::injuredDown or Task::knockedDown)
// until it is over.
void DUEL_playOut(MatchPlayer& player, const Animation::Sequence& move, float facing, Task holding,
                  bool mirror = false, float blend = kDuelBlend);
// Lets the player go on from the end of the move: dribbling if the ball is still his, else in open play.
void DUEL_goOnAfter(MatchPlayer& player, const Animation::Sequence& move, bool mirror = false);
// Changes from a special move group or a jostle node to ordinary running. A sequence is left to play out.
void MOVEGROUP_startPhase(const MatchPlayer& player);
// Launches the ball as the ballKick event of a move that the player started at this facing asks.
void DUEL_knockBall(const MatchPlayer& player, const Animation::SequenceEvent& kick, float facing);
// Takes the ball into a goalkeeper's hands and starts his task with it.
void DUEL_gatherBall(MatchPlayer& keeper);

inline constexpr int kCategoryFall = 28;
// The flags of the moves of that category.
enum FallFlag : std::uint32_t
{
    kFallOverSlide = 0x01,
    kFallStumble = 0x02,
    kFallJostled = 0x40,
    kFallTripped = 0x80,
    kFallFouled = 0x100,
    kFallSlow = 0x200 // from a stand or a slow run
};
// Returns the fall with all these flags that is made for a push from the hitter's side, or null.
const Animation::Sequence* DUEL_chooseFall(const MatchPlayer& victim, const MatchPlayer& hitter,
                                           std::uint32_t flags);
