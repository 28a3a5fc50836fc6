// Control moves: traps and kicks that meet the ball at a fixed frame and place, their control point. The ball
// is never moved to the player. Instead a move is started when its control point lies near the ball's
// predicted path, and the player is slid by the remaining gap.
//
// Angles are turns, times are frames, speeds are units per frame.
#pragma once

#include "ai/player/receive/receive_plan.h"
#include "anim/node/targeted_move_node.h"
#include "match/core/actors.h"

// A ball below this height can be played as a rolling one.
inline constexpr float kGroundBallHeight = 8;
inline constexpr float kControlMoveBlend = 6;

// Categories and flags of the moves that meet a ball that comes (content/motion/README.md).
inline constexpr int kCategoryFirstTimeKick = 6;
inline constexpr std::uint32_t kMoveVolley = 0x10, kMoveHeader = 0x20;

struct ControlMove
{
    const Animation::BankItem* item = nullptr;     // a sequence, or a list of sets by the ball's height
    const Animation::Sequence* sequence = nullptr; // of a list, the one with the larger share
    float height = 0;                              // of the ball at the contact
    float direction = 0; // in which the move sends the ball, relative to the facing at its start
    bool mirror = false;
    int frames = 0;          // until the contact
    PlaneHeading reach = {}; // from the move's start to the ball at the contact

    explicit operator bool() const { return sequence; }
    bool isList() const { return item != sequence; }
    // Returns where the move must start, at that facing, to meet a ball at this point.
    Vector3 startFor(Vector3 ball, float facing) const
    {
        return PLANE_offset({ball.x, 0, ball.z}, -reach.distance, facing + reach.heading);
    }
    Animation::NodeRef<Animation::ClipNode> makeNode() const;
};

// Describe a move of the bank. Of a list, the set and the clips are those for this height of the ball and
// this direction. The result is empty when there is no such move, or it does not meet the ball.
ControlMove AI_controlMove(const Animation::BankItem* item, float height = 0, float direction = 0,
                           bool mirror = false);
ControlMove AI_controlMove(std::string_view name, float height = 0, float direction = 0, bool mirror = false);
// The same for the height that the ball has at the move's contact, if the move starts now.
ControlMove AI_controlMoveForBall(std::string_view name, float direction, bool mirror = false);
// Returns the trap with which a standing player takes a rolling ball in that direction.
ControlMove AI_standingGroundTrap(float direction);

// Tell whether the move meets the ball in the air, and whether it belongs to the chain of that name.
bool AI_isAerialMove(const Animation::Sequence& move);
bool AI_isInChain(const Animation::Sequence& move, std::string_view head);

// Tells whether the move, started now at that facing, meets the ball without a visible jump of the player.
bool AI_fitControlMove(const MatchPlayer& player, const ControlMove& move, float facing);
// Returns the frames, up to the limit, until the approaching ball is within the move's reach of the point.
std::optional<int> AI_fitControlMoveSimple(Vector3 position, const ControlMove& move, int limit);

// Makes the node the player's current one, and ends any slide that was meant for the node before it.
void AI_playBallNode(const MatchPlayer& player, Animation::NodeRef<> node, float facing,
                     float blend = kControlMoveBlend, Animation::FollowUp followUp = {});
// Slides the player to the point over that many frames.
void AI_slideTo(const MatchPlayer& player, Vector3 point, int frames);

// The end of a targeted move.
struct MoveGoal
{
    Vector3 point;
    float facing = 0, speed = 0;
    int frames = 0; // 0: as soon as possible
};
// Plans the player's run to the goal. Returns null when he cannot be there at that time.
Animation::NodeRef<Animation::TargetedMoveNode>
AI_buildTargetedMove(const MatchPlayer& player, const MoveGoal& goal,
                     std::string_view group = "PHASE_MOVEGROUP");
