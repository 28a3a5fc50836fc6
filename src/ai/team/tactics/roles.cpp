/*
 * Matches defenders with roles through a square cost matrix and turns the result into orders. The
 * functions share TacticsState::assignment: TACTICS_solveRoles prices the listed roles, which also
 * leaves the standing points in the defenders' entries, and stores a column per row.
 * TACTICS_applyRoles reads those columns and points, so it may run only after a solve that
 * returned true.
 */
#include "ai/team/tactics/roles.h"

#include "ai/team/space/assignment.h"
#include "ai/team/tactics/marking.h"
#include "ai/team/tactics/pressing.h"
#include "ai/team/tactics/spacing.h"
#include "ai/team/tactics/view.h"

// The matrix holds costs in ten-thousandths.
static constexpr std::int32_t kMatrixCostOne = 10000, kMatrixCostMost = 100000;

bool TACTICS_solveRoles()
{
    constexpr int size = RoleAssignment::kSize;
    RoleAssignment& assignment = match().tactics.assignment;
    // Rows beyond the real defenders keep this uniform cost, so they do not favour any column.
    assignment.costs.fill(kMatrixCostMost);
    for (int row = 0; row < assignment.defenderCount; row++)
        for (int column = 0; column < size; column++)
        {
            const float cost = TACTICS_roleCost(assignment.defenders[row], assignment.roles[column]);
            // A cost of 1.2 becomes 12000. The cap holds a role out of range at ten times a cost
            // of 1.
            assignment.costs[row * size + column] =
                std::int32_t(std::min(cost * kMatrixCostOne, float(kMatrixCostMost)));
        }
    assignment.columns.fill(-1);
    // The rows that only fill up the matrix may be left without a column.
    ASSIGN_solveFlat(assignment.costs, assignment.columns, kRoleSolverSteps);
    // Only real defenders count here. Their columns are used as indices later without another
    // check.
    return std::ranges::all_of(std::span(assignment.columns).first(assignment.defenderCount),
                               [](int column) { return column >= 0 && column < size; });
}

// A defender refuses a role that costs too much, unless it is very urgent.
static TacticalRole acceptedRole(const RoleAssignment& assignment, int row)
{
    constexpr float urgent = 0.2f;
    const int column = assignment.columns[row];
    TacticalRole role = assignment.roles[column];
    // Low weights are the urgent ones: at a cost of 1 or more, a role of weight 0.15 is still
    // taken and one of 0.3 is turned down.
    if (assignment.costs[row * RoleAssignment::kSize + column] >= kMatrixCostOne && role.weight >= urgent)
        return {};
    // Roles on the ball were listed with the owner's position; here it gives way to the point
    // worked out for this very defender.
    if (role.kind == RoleKind::press)
        role.position = assignment.defenders[row].pressPoint;
    else if (role.kind == RoleKind::secondDefender)
        role.position = assignment.defenders[row].secondDefenderPoint;
    return role;
}

// Orders go out in stages, because the later ones build on where the others have been sent.
void TACTICS_applyRoles(const MatchTeam& team)
{
    TacticsState& tactics = match().tactics;
    // Cleared for all before the loop, as the calls below may set them again.
    for (TacticalOrders& orders : tactics.orders)
        orders.tackleChance = orders.engaged = false;
    PlayerRef presser, second;
    for (int row = 0; row < tactics.assignment.defenderCount; row++)
    {
        MatchPlayer& player = *tactics.assignment.defenders[row].player;
        const TacticalRole& role = TACTICS_roleOf(player) = acceptedRole(tactics.assignment, row);
        // Human players decide on their own tackles, so the automatic attempt is left to computer
        // teams.
        if (role.attacker && !team.humanControllers)
            TACTICS_tackleIfInReach(player, *role.attacker);
        switch (role.kind)
        {
        case RoleKind::press:
            presser = player;
            TACTICS_pressOwner(player, role);
            break;
        case RoleKind::secondDefender:
            second = player; // his place depends on who presses
            break;
        case RoleKind::mark:
            TACTICS_markAttacker(player, *role.attacker);
            break;
        default:
            TACTICS_freePosition(player);
        }
    }
    // Now the whole list has been seen, so a null presser really means that nobody presses.
    if (second)
        TACTICS_secondDefender(*second, TACTICS_roleOf(*second), presser);
    TACTICS_coverDrawnDefender(team);
    TACTICS_spaceDefenders(team);
    TACTICS_closeDownOwner(presser);
}
