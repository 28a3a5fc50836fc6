// The recovery of players between matches.
#pragma once

namespace TM
{

// Lets this number of days pass for all players: injuries heal and fatigue decreases.
void restPlayers(int days);

} // namespace TM
