// Who replaces players that may not play, in a team's stored line-up.
#pragma once

namespace GUI
{

// Moves everybody of the squad who is hurt or suspended to the reserves. The best available player for his
// place takes it: somebody from the bench or the reserves, for a place on the bench one of the reserves.
void TMFE_autoSelectSquad(int teamId);

// Lets those who have lost their place to an injury or a suspension, and are available again, take the places
// in the eleven where they are better. Whoever leaves the eleven becomes a reserve.
void TMFE_bringBackRecovered(int teamId);

} // namespace GUI
