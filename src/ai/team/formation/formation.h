// The formation that each side of the match plays, turned to the end it defends, and where that puts its
// eleven slots for a ball anywhere on the pitch. Slot 0 is the keeper's; the line-up gives out the others.
#pragma once

#include "ai/team/formation/formation_file.h"
#include "match/core/team.h"
#include "system/state_hash.h"
#include "system/vector.h"

struct TeamFormation
{
    std::array<FormationSlot, MatchTeam::kPlayers> slots;
    int poolIndex = -1;
    bool turned = false; // for the goal at +z

    // The slots are derived from these two.
    void addTo(StateHash& hash) const { hash.add(poolIndex, turned); }
};

// For the goal at -z, until the teams are oriented. A formation that is not there changes nothing.
void FORMATION_initTeamState(int poolIndex, int team);
void FORMATION_orientTeams(); // after that, and after a change of ends
const FormationData* FORMATION_current(int team);
std::array<int, 2> FORMATION_currentIndices(); // -1 for none

enum class Mirror
{
    frontToBack,
    leftToRight
};
void FORMATION_mirrorSlot(Mirror mirror, FormationSlot& slot);

const FormationSlot& FORMATION_slotOf(const MatchPlayer& player);
Vector3 FORMATION_toPitch(FormationPoint point);
// The two whose places at their own kick-off are nearest to the centre spot.
std::array<PlayerRef, 2> AI_pickTwoLowest(int team);

enum class Shape
{
    attacking,
    defending
};
using SlotPositions = std::array<Vector3, MatchTeam::kPlayers>; // in whole units
SlotPositions FORMATION_placePlayers(Vector3 point, Shape shape, int team);
Vector3 FORMATION_slotGridPosition(Vector3 point, const MatchPlayer& player, Shape shape);

// For the menus, where x grows to the side's right. Outside a match they set the pitch's dimensions first.
struct FormationDrawing
{
    SlotPositions positions;
    std::array<int, MatchTeam::kPlayers> positionCodes{}; // for as many as the side has on the pitch
};
FormationDrawing FORMATION_placePlayersForDrawing(Vector3 point, Shape shape, int team);
