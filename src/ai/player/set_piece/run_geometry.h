// Where the moves of a set play's pair begin, lead and meet the ball. Angles are turns, times are frames.
#pragma once

#include "ai/player/set_piece/run.h"
#include "anim/node/targeted_move_node.h"

inline constexpr std::uint32_t kBeatenMove = 0x8; // the flag of the opponent's move in a finish's chain

struct MoveStart
{
    Vector3 point;
    float facing = 0;
};

// Returns where the sequence meets the ball.
Vector3 SETPIECE_sequenceKickPoint(const Animation::Sequence& move, MoveStart start, bool mirror);
// Returns the start from which the sequence, at this facing, meets the ball at the point.
Vector3 SETPIECE_chainStartPoint(const Animation::Sequence& move, Vector3 contact, float facing, bool mirror);
// Returns where the root is after that many frames.
MoveStart SETPIECE_carry(const Animation::Sequence& move, MoveStart start, float frames, bool mirror = false);
// Returns the start of a chain's other sequence when the first one begins at `start`.
MoveStart SETPIECE_placePaired(const Animation::Sequence& first, const Animation::Sequence& other,
                               MoveStart start, bool mirror);
// Returns the entry of the chain that sends the ball nearest to that direction from the facing. The moves of
// beaten opponents don't count.
const Animation::Sequence& SETPIECE_selectBySequenceDirection(const Animation::Sequence& head,
                                                              float direction);

// Tells whether the ball's x and z have opposite signs. Moves are then played mirrored.
bool SETPIECE_ballWingsDiffer();
// Tells whether the cross comes from the right of a player who meets it there at this facing.
bool SETPIECE_ballSide(Vector3 contact, float facing);

// Returns where the player will be in that many frames at his present pace.
Vector3 SETPIECE_predictPosition(const MatchPlayer& player, float frames);
// Returns the point of the straight way between the opponent and the run's end that is nearest to the player.
Vector3 SETPIECE_pathPoint(MatchPlayer& player);

struct MarkingMove
{
    Animation::LocomotionState stride; // at the start
    Vector3 from, to;
    float facing = 0; // on arrival
    int frames = 0;   // 0: as fast as possible
};
// Plans a run of the pair, at up to the player's speed. Returns false if it is not possible.
bool SETPIECE_markingMoveTo(Animation::TargetedMoveNode& node, const MatchPlayer& player,
                            const MarkingMove& move);
// Starts the run from the player's last snapshot, and returns its frames, or nothing if it is not possible.
std::optional<int> SETPIECE_markingMove(MatchPlayer& player, Vector3 point, float facing, int frames,
                                        Animation::FollowUp followUp);
