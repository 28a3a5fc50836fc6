// Access to the orders that the team tactics give each player, and to the defenders' roles. The tactics move
// nobody themselves: the players' tasks read these orders and steer by them.
#pragma once

#include "ai/team/tactics/state.h"
#include "match/core/match.h"

// The paces that the orders use, in units a frame.
inline constexpr float kPaceWalk = 1.5f, kPaceTrot = 3, kPaceJog = 4.5f, kPaceRun = 6, kPaceFast = 7.5f,
                       kPaceSprint = 9;
// The accelerations that they use, in units a frame per frame.
inline constexpr float kUrgencyCalm = 0.24f, kUrgencyKeen = 0.4f, kUrgencyUtmost = 1;

inline TacticalOrders& TACTICS_ordersOf(const MatchPlayer& player)
{
    return match().tactics.orders[PlayerRef(player).number()];
}
inline TacticalRole& TACTICS_roleOf(const MatchPlayer& player)
{
    return match().tactics.roles[PlayerRef(player).number()];
}

// Also notes the target's offset from the ball's owner, if there is one.
void TACTICS_setTarget(Vector3 point, const MatchPlayer& player, TargetMode mode);

// Raises the player's pace to at least this one, and sets his urgency.
inline void TACTICS_hurry(const MatchPlayer& player, float pace, float urgency)
{
    TacticalOrders& orders = TACTICS_ordersOf(player);
    orders.pace = std::max(orders.pace, pace);
    orders.urgency = urgency;
}

inline Vector3 TACTICS_getTarget(const MatchPlayer& player)
{
    return TACTICS_ordersOf(player).target;
}
inline TargetMode TACTICS_getTargetMode(const MatchPlayer& player)
{
    return TACTICS_ordersOf(player).mode;
}
inline Vector3 TACTICS_getTargetOffset(const MatchPlayer& player)
{
    return TACTICS_ordersOf(player).targetOffset;
}
inline Vector3 TACTICS_getFacePoint(const MatchPlayer& player)
{
    return TACTICS_ordersOf(player).facePoint;
}
inline bool TACTICS_getFaceFlag(const MatchPlayer& player)
{
    return TACTICS_ordersOf(player).arrives;
}
inline float TACTICS_getPace(const MatchPlayer& player)
{
    return TACTICS_ordersOf(player).pace;
}
inline float TACTICS_getUrgency(const MatchPlayer& player)
{
    return TACTICS_ordersOf(player).urgency;
}
inline bool TACTICS_hasTackleChance(const MatchPlayer& player)
{
    return TACTICS_ordersOf(player).tackleChance;
}
inline bool TACTICS_isEngaged(const MatchPlayer& player)
{
    return TACTICS_ordersOf(player).engaged;
}

inline bool TACTICS_isMarking(const MatchPlayer& player)
{
    return TACTICS_roleOf(player).kind == RoleKind::mark;
}
inline bool TACTICS_isSecondDefender(const MatchPlayer& player)
{
    return TACTICS_roleOf(player).kind == RoleKind::secondDefender;
}
inline bool TACTICS_isOnBall(const MatchPlayer& player)
{
    return TACTICS_roleOf(player).kind == RoleKind::press || TACTICS_isSecondDefender(player);
}

// Returns the z behind which the defending team does not drop.
inline float TACTICS_defensiveLineDepth()
{
    return match().tactics.lastLineDepth;
}

// Returns the possessor, or else the player whom a pass in flight is meant for.
inline PlayerRef TACTICS_ballOwner()
{
    const BallState& ball = match().ball;
    return ball.possessor ? ball.possessor : ball.controlPlayer;
}
// Returns the possessor; outside open play, if there is none, the taker of the restart.
inline PlayerRef TACTICS_ballHolder()
{
    const MatchState& state = match().state;
    const PlayerRef possessor = match().ball.possessor;
    return possessor || state.playState == PlayState::open ? possessor : state.restartPlayer;
}
