// Sniper mode: the human on the ball is offered three team-mates, picks one and steers his run. This file
// chooses and marks the candidates and shapes the target of the pass. The state is in control_state.h.
#pragma once

#include "ai/team/space/partition.h"
#include "match/control/control_state.h"

#include <optional>

void CPUAI_resetSelection();

// Returns up to three team-mates: forwards first, then central midfielders, defenders and anybody else.
std::array<PlayerRef, SniperState::kCandidates> SNIPER_pickCandidates(const MatchPlayer& player);
PlayerRef SNIPER_chosenCandidate();
// Posts the messages from which the display marks the candidates.
void AI_postPassTargetMessages();

struct SteeredRun
{
    Vector3 aimPoint;
    float speed = 0;
};
// Returns the run that the human has asked of this player, if he is the selected candidate.
std::optional<SteeredRun> SNIPER_storedAimPoint(const MatchPlayer& player);
// Tells whether the player is running away from the ball and no farther from the goal that he attacks.
bool SNIPER_isForwardRun(const MatchPlayer& player);

// A gauge value of 0.75 is perfect, give or take a margin that grows with the passer's skill. For any other
// value these scale the flight time, and move the target along the line from the passer.
float SNIPER_scaleByComposure(const MatchPlayer& passer, float frames, float gauge);
Vector3 SNIPER_leadPoint(Vector3 target, const MatchPlayer& passer, float gauge);
// Pulls the point back into the player's region of the pitch, but keeps it at least `minimum` from him.
Vector3 SNIPER_pullIntoZone(Vector3 point, const MatchPlayer& player, float minimum);

// What surrounds a player's region in his team's partition, in order: the sites of the neighbouring
// regions and, where the region meets the pitch's border, the two ends of that stretch.
struct RegionNeighbours
{
    std::array<Vector3, VoronoiDiagram::kSites + 8> points;
    int count = 0;
};
RegionNeighbours AI_regionNeighbourPoints(const MatchPlayer& player);
