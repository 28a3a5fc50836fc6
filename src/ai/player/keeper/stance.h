// The move groups in which a goalkeeper stands and steps. A stance is only changed while he idles or runs,
// never in the middle of a move.
#pragma once

#include "match/core/player.h"

#include <optional>

inline constexpr std::string_view kKeeperAlertGroups = "KEEPER_ALERT_MMG";

// Returns the stance without the ball that the keeper is in, if any.
std::optional<KeeperStance> MOVEGROUP_keeperNoBallStance(const MatchPlayer& keeper);
bool MOVEGROUP_isKeeperNoBall(const MatchPlayer& keeper);
bool MOVEGROUP_isKeeperWithBall(const MatchPlayer& keeper);
// Tells whether he is in a stance that fits whether he has the ball in his hands.
bool MOVEGROUP_isKeeperStance(const MatchPlayer& keeper);
bool MOVEGROUP_isAggressiveStand(const MatchPlayer& player);

enum class StanceChange : bool
{
    leave, // for ordinary running
    enter
};
// Enters the stance that the keeper's `keeperStance` names, or leaves any stance without the ball.
void MOVEGROUP_keeperUpdate(const MatchPlayer& keeper, StanceChange change);
void MOVEGROUP_keeperWithBallUpdate(const MatchPlayer& keeper, StanceChange change);
