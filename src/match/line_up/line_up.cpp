#include "match/line_up/line_up.h"

#include "ai/team/formation/formation_names.h"
#include "ai/team/formation/formation_pool.h"
#include "ai/team/space/assignment.h"
#include "match/core/match.h"
#include "match/line_up/sheet.h"

#include <numeric>

int LINEUP_positionMismatchCost(int a, int b)
{
    using ByPosition = std::array<int, kPositionsOnPitch>;
    static constexpr ByPosition rows = {0, 0, 1, 1, 1, 1, 1, 1, 1, 2, 2, 2, 2, 2, 2, 3,
                                        3, 3, 3, 3, 2, 4, 4, 4, 4, 4, 5, 5, 5, 6, 6, 6};
    static constexpr ByPosition columns = {2, 2, 4, 3, 3, 2, 1, 1, 0, 3, 3, 2, 1, 1, 4, 3,
                                           3, 2, 1, 1, 0, 3, 3, 2, 1, 1, 3, 2, 1, 3, 2, 1};
    static constexpr int rowCosts[] = {1, 10, 30, 60, 100, 150, 250}, columnCosts[] = {0, 10, 20, 20, 10};
    const auto apart = [=](const ByPosition& table) { return std::abs(table[a] - table[b]); };
    return a == b ? 0 : rowCosts[apart(rows)] + columnCosts[apart(columns)] + 1;
}

// Who came from the bench has no position yet.
static int wantedPosition(const MatchPlayer& player)
{
    const int role = TEAMSHEET_getRoleCode(player.team->index, player.id);
    const int preferred = TEAMSHEET_findById(player.team->index, player.id).preferredPosition;
    return std::clamp(role < kPositionsOnPitch ? role : preferred, 0, kPositionsOnPitch - 1);
}

// A practice may have fewer players than the smallest formation.
static const FormationData& fitted(const FormationData& formation, int players)
{
    for (;; players++)
        if (const FormationData* const smaller = FORMATION_reduce(&formation, players))
            return *smaller;
}

// For each player the number of his position in the formation. Positions that nobody takes cost nothing.
static std::array<int, FormationData::kOutfield> matchPositions(const FormationData& formation,
                                                                std::span<const PlayerRef> outfield)
{
    const std::size_t size = std::size_t(formation.outfieldCount);
    std::array<std::int32_t, FormationData::kOutfield * FormationData::kOutfield> costs{};
    for (std::size_t row = 0; row < outfield.size(); row++)
    {
        const int wanted = wantedPosition(*outfield[row]);
        for (std::size_t column = 0; column < size; column++)
            costs[row * size + column] = LINEUP_positionMismatchCost(formation.positionCodes[column], wanted);
    }
    std::array<int, FormationData::kOutfield> taken{};
    if (!ASSIGN_solveFlat(costs, {taken.data(), size}, 5000))
        std::iota(taken.begin(), taken.end(), 0);
    return taken;
}

void LINEUP_assignPositions(const FormationData& formation, MatchTeam& team)
{
    if (team.playerCount == 0 || formation.outfieldCount < team.playerCount - 1)
        return;
    const FormationData& played = fitted(formation, team.playerCount);
    const auto outfield = team.onPitch().subspan(1);
    const auto taken = matchPositions(played, outfield);
    team.players[0]->positionCode = team.players[0]->formationSlot = 0;
    for (std::size_t i = 0; i < outfield.size(); i++)
    {
        outfield[i]->positionCode = played.positionCodes[taken[i]];
        outfield[i]->formationSlot = taken[i] + 1;
    }
    FORMATION_initTeamState(played.poolIndex, team.index);
    FORMATION_orientTeams();
}

void LINEUP_assignTeamToFormation(MatchTeam& team)
{
    const FormationData* formation = FORMATION_dataOfName(TEAMSHEET_get(team.index).settings.formationId);
    if (!formation || formation->outfieldCount < team.playerCount - 1)
        formation = FORMATION_first();
    if (formation)
        LINEUP_assignPositions(*formation, team);
}

bool LINEUP_removePlayer(MatchTeam& team, MatchPlayer& player)
{
    constexpr int fewest = 7;
    const auto place = team.players.begin() + player.slot;
    std::rotate(place, place + 1, team.players.begin() + team.playerCount);
    for (std::size_t i = 0; i < std::size_t(team.playerCount); i++)
        team.players[i]->slot = int(i);
    team.playerCount--;
    LINEUP_assignTeamToFormation(team);
    return team.playerCount >= fewest;
}
