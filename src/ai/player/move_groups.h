// Starts the moves and move groups that tasks ask for by name, and tells what a player's actor is playing.
// A name that the bank lacks starts nothing. Blends are cross-fade lengths in frames.
#pragma once

#include "anim/match_animation.h"
#include "match/core/actors.h"

inline constexpr std::string_view kRunGroup = "PHASE_MOVEGROUP";
inline constexpr std::string_view kWalkGroup = "PLAYER_WALK_MG";
inline constexpr std::string_view kArmUpGroup = "PLAYER_ARM_UP_MG";
inline constexpr std::string_view kLowerInjuryGroup = "PLAYER_INJURY_LOWER_MG";
inline constexpr std::string_view kUpperInjuryGroup = "PLAYER_INJURY_UPPER_MG";

bool MOVEGROUP_isPlaying(const MatchPlayer& player, std::string_view name);
// Changes to the group, or list of groups, and keeps the player's facing and stride.
void MOVEGROUP_start(const MatchPlayer& player, std::string_view name, float blend);
// Brings a player who runs in a task's special group back to ordinary running.
void MOVEGROUP_leaveSpecialGroup(const MatchPlayer& player);

// Tells whether the player is in the middle of a sequence that should play to its end. Idles never are.
bool AI_isMoveLocked(const MatchPlayer& player);
// Return the frames that his present move has played, and those until it hands over to the next.
inline float AI_moveProgress(const MatchPlayer& player)
{
    return ACTOR_of(player).getNodeValue();
}
inline float AI_moveRemaining(const MatchPlayer& player)
{
    return ACTOR_of(player).currentNode().getTimeLeft();
}
// Puts the player down at once, standing, whatever he was doing.
void AI_placeStanding(const MatchPlayer& player, Vector3 point, float facing);

// Returns where a sequence's event meets the ball, as an offset from a player who starts it at this facing.
Vector3 AI_contactOffset(const Animation::SequenceEvent& event, float facing, bool mirror);
struct BodyContact;
// Returns the part of the body that meets the ball in an event of the kind ballPath or ballKick.
BodyContact AI_bodyContactOf(const Animation::SequenceEvent& event);
// Plays a kick and slides the player so that its ball contact lands exactly on the resting ball. Returns the
// frames until that contact, or 0 if the sequence has none.
int AI_playKickOntoBall(const MatchPlayer& player, const Animation::Sequence& kick, float facing, float blend,
                        bool mirror);

// Returns one of the bank's sequences of that category that have all these flags, drawn with equal chances.
const Animation::Sequence* MOVEGROUP_pickRandomSequence(int category, std::uint32_t flags);
