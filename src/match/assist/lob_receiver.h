// Who is going to meet a high ball, and whether he tries something spectacular with a cross. All of these
// draw random numbers.
#pragma once

#include "match/assist/lob_aim.h"

// Returns the player of either side who is expected to be first at the target, if any.
PlayerRef ASSIST_predictLobReceiver(const MatchPlayer& kicker, Vector3 target);

// Tell whether the receiver goes for this cross with a diving header, or with an overhead kick.
bool ASSIST_isGoodPassReceiver(const MatchPlayer& receiver, const MatchPlayer& kicker, LobAim cross);
bool ASSIST_tryBicycleKick(const MatchPlayer& receiver, const MatchPlayer& kicker, LobAim cross);
