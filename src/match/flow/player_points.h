// Points for what each player does in a match, from which the player of the match is chosen. The commentary
// awards them for the events that it reports.
#pragma once

#include "match/core/refs.h"
#include "system/state_hash.h"

#include <array>

enum class StopKind : std::uint8_t;
enum class SaveQuality : std::uint8_t;

struct PlayerPoints
{
    int attack = 0, defence = 0;

    void addTo(StateHash& hash) const { hash.add(attack, defence); }
};
using MatchPoints = std::array<std::array<PlayerPoints, 22>, 2>; // by team and place in the team sheet

void MATCHTRACK_addPoints(const MatchPlayer& player, PlayerPoints points);
// Awards the points for a stopped shot to the keeper and to the player who shot.
void MATCHTRACK_awardEventPoints(StopKind kind, const MatchPlayer& keeper, const MatchPlayer& shooter,
                                 SaveQuality quality);
// `distance` is the length of the shot in units. The keeper is the one of the side that conceded.
void MATCHTRACK_awardGoalPoints(float distance, const MatchPlayer& scorer, const MatchPlayer& keeper);
// Rewards a clean sheet and the winning team, at the final whistle.
void MATCHTRACK_awardEndBonus();

struct SheetPlace
{
    int team = 0, index = 0;

    bool operator==(const SheetPlace&) const = default;
};
// Of two players with equal points, the one who comes later in the team sheets is returned.
SheetPlace MATCHTRACK_getBestPlayer();
PlayerRef MATCHTRACK_findBestOnPitch(); // the same player, or nobody if he has left the pitch
SheetPlace MATCHTRACK_getBestAttacker();
SheetPlace MATCHTRACK_getBestDefender(); // among the outfield players on the pitch
