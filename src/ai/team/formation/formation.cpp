/*
 * Keeps a copy of a pool formation for each team in match().formations and works out from it where
 * the slots stand for a given ball position. FORMATION_initTeamState copies the slots as the pool
 * has them, FORMATION_orientTeams then turns the copy in place, and the placing functions
 * interpolate in the 5 x 5 grids of each slot. The pitch's dimensions must be set before any of
 * this, since both the goalkeeper's place and the spacing of the grids come from them.
 */
#include "ai/team/formation/formation.h"

#include "ai/team/formation/formation_pool.h"
#include "geom2d/geometry.h"
#include "match/core/match.h"
#include "system/fixed.h"

namespace
{

TeamFormation& formationOf(int team)
{
    return match().formations[team];
}

// Reaches the restart spots, the spare points and both grids. FORMATION_mirrorSlot depends on this
// being complete: a point left out would stay at the old end.
void forEachPoint(FormationSlot& slot, auto change)
{
    for (FormationSpots* const spots : {&slot.kickOff, &slot.corner, &slot.goalKick})
    {
        change(spots->own);
        change(spots->other);
    }
    std::ranges::for_each(slot.spare, change);
    for (FormationGrid* const grid : {&slot.attacking, &slot.defending})
        for (auto& row : *grid)
            std::ranges::for_each(row, change);
}

// Ten feet before his goal, whatever happens.
FormationSlot keeperSlot()
{
    // Negative, because pool formations defend the goal at -z. A half length of 2720 units gives
    // (160 - 2720) / 32 = -80 steps; up to 4256 units fit into the int8_t.
    const auto z = std::int8_t(std::lround((160 - match().pitch.halfLength) / FormationPoint::kUnits));
    FormationSlot slot;
    forEachPoint(slot, [z](FormationPoint& point) { point = {0, z}; });
    return slot;
}

// A coordinate between two lines of the grid.
struct GridStep
{
    std::size_t line;
    std::int64_t fraction; // of the way to the next, 16.16

    GridStep(float coordinate, float extent)
    {
        const auto cell = std::int64_t(extent * 65536) >> 2;
        const auto way = std::int64_t(std::clamp(extent / 2 + coordinate, 0.0f, extent) * 65536);
        line = std::size_t(std::min<std::int64_t>(way / cell, 3));
        fraction = (way - std::int64_t(line) * cell) * 65536 / cell;
    }
    // The result keeps the factor 65536. Mixing along the columns and then the rows therefore
    // leaves a factor of 2^32, which GridPlace::read divides out.
    std::int64_t mix(std::int64_t here, std::int64_t next) const
    {
        return here * (65536 - fraction) + next * fraction;
    }
};

// Where a point lies in the grids; it is the same for all slots.
struct GridPlace
{
    GridStep row, column;

    explicit GridPlace(Vector3 point)
        : row(point.z, match().pitch.length), column(point.x, match().pitch.width)
    {
    }

    // Interpolates along x in the two neighbouring rows, then along z between the two results.
    // Halfway between columns with the values 10 and 20 in both rows, the mix is 15 steps, or 480
    // units. The division is one of integers, so the result is cut to whole units towards zero.
    Vector3 read(const FormationSlot& slot, Shape shape) const
    {
        const FormationGrid& grid = shape == Shape::attacking ? slot.attacking : slot.defending;
        const auto between = [&](std::int8_t FormationPoint::*axis)
        {
            const auto inRow = [&](std::size_t line)
            { return column.mix(grid[line][column.line].*axis, grid[line][column.line + 1].*axis); };
            return float(row.mix(inRow(row.line), inRow(row.line + 1)) * FormationPoint::kUnits /
                         (1LL << 32));
        };
        return {between(&FormationPoint::x), 0, between(&FormationPoint::z)};
    }
};

SlotPositions place(const TeamFormation& formation, Vector3 point, Shape shape)
{
    const GridPlace at(point);
    SlotPositions positions;
    for (std::size_t slot = 0; slot < positions.size(); slot++)
        positions[slot] = at.read(formation.slots[slot], shape);
    return positions;
}

} // namespace

void FORMATION_initTeamState(int poolIndex, int team)
{
    const FormationData* const data = FORMATION_byIndex(poolIndex);
    if (!data)
        return;
    TeamFormation& formation = formationOf(team);
    // The pool holds outfield slots only, so the goalkeeper's is made here and the others move up
    // by one: slot 0 of the data becomes slot 1 of the team.
    formation.slots[0] = keeperSlot();
    std::ranges::copy(data->slots, formation.slots.begin() + 1);
    formation.poolIndex = poolIndex;
    // The fresh copy defends -z whatever the team's end is, so FORMATION_orientTeams has to
    // follow.
    formation.turned = false;
}

void FORMATION_orientTeams()
{
    for (const int team : {0, 1})
    {
        TeamFormation& formation = formationOf(team);
        // A formation that already faces the right way is left alone, so calling this again does
        // no harm.
        if (formation.turned == (match().teams[team].defendedEnd == 1))
            continue;
        formation.turned = !formation.turned;
        // Both mirrorings together make a half turn. The front-to-back one alone would put the
        // team's right-hand players on its left.
        for (FormationSlot& slot : formation.slots)
            for (const Mirror mirror : {Mirror::frontToBack, Mirror::leftToRight})
                FORMATION_mirrorSlot(mirror, slot);
    }
}

const FormationData* FORMATION_current(int team)
{
    return FORMATION_byIndex(formationOf(team).poolIndex);
}

std::array<int, 2> FORMATION_currentIndices()
{
    return {formationOf(0).poolIndex, formationOf(1).poolIndex};
}

// The grid cells change places as well as sign, because they are indexed by the ball's position,
// which is mirrored too. Front to back, a point with z = -40 in row 0 ends up in row 4 with z =
// 40. Mirroring a second time restores the slot.
void FORMATION_mirrorSlot(Mirror mirror, FormationSlot& slot)
{
    const auto axis = mirror == Mirror::leftToRight ? &FormationPoint::x : &FormationPoint::z;
    forEachPoint(slot, [axis](FormationPoint& point) { point.*axis = std::int8_t(-(point.*axis)); });
    for (FormationGrid* const grid : {&slot.attacking, &slot.defending})
        if (mirror == Mirror::frontToBack)
            std::ranges::reverse(*grid);
        else
            std::ranges::for_each(*grid, std::ranges::reverse);
}

const FormationSlot& FORMATION_slotOf(const MatchPlayer& player)
{
    // The slot number is not checked here; it must lie within the team's eleven slots.
    return formationOf(player.team->index).slots[player.formationSlot];
}

Vector3 FORMATION_toPitch(FormationPoint point)
{
    return {float(point.x * FormationPoint::kUnits), 0, float(point.z * FormationPoint::kUnits)};
}

std::array<PlayerRef, 2> AI_pickTwoLowest(int team)
{
    const auto distanceOf = [](PlayerRef player)
    {
        const Vector3 spot = FORMATION_toPitch(FORMATION_slotOf(*player).kickOff.own);
        return AI_dotXZ(spot, spot);
    };
    PlayerRef first, second;
    // One pass is enough: a new nearest player pushes the former one into second place. For the
    // values 9, 4, 6 the pair goes from 9 alone to 4 and 9, then to 4 and 6. On a tie the earlier
    // player stays ahead. With fewer than two players on the pitch, the rest of the pair is null.
    for (const PlayerRef player : match().teams[team].onPitch())
        if (!first || distanceOf(player) < distanceOf(first))
            second = std::exchange(first, player);
        else if (!second || distanceOf(player) < distanceOf(second))
            second = player;
    return {first, second};
}

SlotPositions FORMATION_placePlayers(Vector3 point, Shape shape, int team)
{
    return place(formationOf(team), point, shape);
}

Vector3 FORMATION_slotGridPosition(Vector3 point, const MatchPlayer& player, Shape shape)
{
    return GridPlace(point).read(FORMATION_slotOf(player), shape);
}

FormationDrawing FORMATION_placePlayersForDrawing(Vector3 point, Shape shape, int team)
{
    // A copy is mirrored, so the formation used in the match stays as it is.
    TeamFormation mirrored = formationOf(team);
    for (FormationSlot& slot : mirrored.slots)
        FORMATION_mirrorSlot(Mirror::leftToRight, slot);
    FormationDrawing drawing{place(mirrored, point, shape)};
    const int players = match().teams[team].playerCount;
    // The codes belong to the formation for the present number of players. They start at index 1,
    // so the goalkeeper's code stays 0, as do all codes if no such formation exists.
    if (const FormationData* const data = FORMATION_reduce(FORMATION_current(team), players))
        std::copy_n(data->positionCodes.begin(), data->outfieldCount, drawing.positionCodes.begin() + 1);
    return drawing;
}
