// Each team's current formation, oriented to the end that it defends, and the positions of its eleven slots
// for a given ball position. Slot 0 is the goalkeeper's; the line-up assigns the other slots to players.
#pragma once

#include "ai/team/formation/formation_file.h"
#include "match/core/team.h"
#include "system/state_hash.h"
#include "system/vector.h"

struct TeamFormation
{
    std::array<FormationSlot, MatchTeam::kPlayers> slots;
    int poolIndex = -1;
    bool turned = false; // rotated to defend the goal at +z

    // The slots are derived from these two.
    void addTo(StateHash& hash) const { hash.add(poolIndex, turned); }
};

// Gives the team a formation from the pool, oriented to defend the goal at -z. An invalid index changes
// nothing.
void FORMATION_initTeamState(int poolIndex, int team);
// Rotates each team's formation to the end that it defends. Call it after the above and after a change of
// ends.
void FORMATION_orientTeams();
const FormationData* FORMATION_current(int team);
std::array<int, 2> FORMATION_currentIndices(); // each team's pool index, or -1

enum class Mirror
{
    frontToBack,
    leftToRight
};
void FORMATION_mirrorSlot(Mirror mirror, FormationSlot& slot);

const FormationSlot& FORMATION_slotOf(const MatchPlayer& player);
Vector3 FORMATION_toPitch(FormationPoint point);
// Returns the two players whose positions for the team's own kick-off are nearest to the centre spot.
std::array<PlayerRef, 2> AI_pickTwoLowest(int team);

enum class Shape
{
    attacking,
    defending
};
using SlotPositions = std::array<Vector3, MatchTeam::kPlayers>; // in whole units
SlotPositions FORMATION_placePlayers(Vector3 point, Shape shape, int team);
Vector3 FORMATION_slotGridPosition(Vector3 point, const MatchPlayer& player, Shape shape);

// Slot positions for drawing in the menus, with x growing to the team's right. Outside a match the caller
// must set the pitch's dimensions first.
struct FormationDrawing
{
    SlotPositions positions;
    std::array<int, MatchTeam::kPlayers> positionCodes{}; // filled for the players on the pitch
};
FormationDrawing FORMATION_placePlayersForDrawing(Vector3 point, Shape shape, int team);
