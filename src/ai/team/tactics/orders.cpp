/*
 * Writes a player's target into his shared orders; while nobody owns the ball, the stored offset
 * is left untouched.
 */
#include "ai/team/tactics/orders.h"

#include "geom2d/geometry.h"
#include "match/core/actors.h"

void TACTICS_setTarget(Vector3 point, const MatchPlayer& player, TargetMode mode)
{
    TacticalOrders& orders = TACTICS_ordersOf(player);
    orders.target = point;
    orders.mode = mode;
    if (const PlayerRef owner = TACTICS_ballOwner())
        orders.targetOffset = AI_diffXZ(point, PLAYER_getPosition(*owner));
}
