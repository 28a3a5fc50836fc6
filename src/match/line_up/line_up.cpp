#include "match/line_up/line_up.h"

#include "ai/team/formation/formation.h"
#include "ai/team/formation/formation_names.h"
#include "ai/team/formation/formation_pool.h"
#include "ai/team/formation/slots.h"
#include "ai/team/space/assignment.h"
#include "match/core/attributes.h"
#include "match/core/competition.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/core/player_frame.h"
#include "match/line_up/positions.h"
#include "match/line_up/sheet.h"
#include "match/line_up/substitutions.h"
#include "system/settings.h"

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

// Returns the position that the player has on the pitch, or the one he prefers if he has none yet.
static int wantedPosition(const MatchPlayer& player)
{
    const int role = TEAMSHEET_getRoleCode(player.team->index, player.id);
    const int preferred = TEAMSHEET_findById(player.team->index, player.id).preferredPosition;
    return role < kPositionsOnPitch ? role : preferred;
}

// A practice may have fewer players than the smallest formation.
static const FormationData& fitted(const FormationData& formation, int players)
{
    for (;; players++)
        if (const FormationData* const smaller = FORMATION_reduce(&formation, players))
            return *smaller;
}

std::array<int, FormationData::kOutfield> LINEUP_solveAssignment(const FormationData& formation,
                                                                 std::span<const int> wanted)
{
    constexpr int kStepLimit = 5000;
    const std::size_t size = std::size_t(formation.outfieldCount);
    // Positions that nobody takes cost nothing.
    std::array<std::int32_t, FormationData::kOutfield * FormationData::kOutfield> costs{};
    for (std::size_t row = 0; row < wanted.size(); row++)
        for (std::size_t column = 0; column < size; column++)
            costs[row * size + column] = LINEUP_positionMismatchCost(
                formation.positionCodes[column], std::clamp(wanted[row], 0, kPositionsOnPitch - 1));
    std::array<int, FormationData::kOutfield> taken{};
    if (!ASSIGN_solveFlat(costs, {taken.data(), size}, kStepLimit))
        std::iota(taken.begin(), taken.end(), 0);
    return taken;
}

void LINEUP_assignPositions(const FormationData& formation, MatchTeam& team)
{
    if (team.playerCount == 0 || formation.outfieldCount < team.playerCount - 1)
        return;
    const FormationData& played = fitted(formation, team.playerCount);
    const auto outfield = team.onPitch().subspan(1);
    std::array<int, FormationData::kOutfield> wanted{};
    std::ranges::transform(outfield, wanted.begin(),
                           [](PlayerRef player) { return wantedPosition(*player); });
    const auto taken = LINEUP_solveAssignment(played, std::span(wanted).first(outfield.size()));
    team.players[0]->positionCode = team.players[0]->formationSlot = 0;
    if (team.sheetGoalkeeper) // a practice may go without
        team.sheetGoalkeeper = team.players[0];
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

PlayerRef LINEUP_findOnPitch(int team, int id)
{
    for (const PlayerRef player : match().teams[team].onPitch())
        if (player->id == id)
            return player;
    return nullptr;
}

std::optional<int> LINEUP_findSheetPlayerNearPosition(int team, int position)
{
    std::optional<int> nearest;
    std::pair<int, int> least;
    for (const TeamSheetPlayer& record : TEAMSHEET_get(team).listed())
    {
        const int preferred = record.preferredPosition;
        if (record.playerId <= 0 || record.unavailable || preferred == kKeeperPosition ||
            !LINEUP_isOnBench(TEAMSHEET_getRoleCode(team, record.playerId)))
            continue;
        const std::pair distance(std::abs(int(LINEUP_groupOf(preferred)) - int(LINEUP_groupOf(position))),
                                 std::abs(LINEUP_laneOf(preferred) - LINEUP_laneOf(position)));
        if (!nearest || distance < least)
        {
            least = distance;
            nearest = record.playerId;
        }
    }
    return nearest;
}

void LINEUP_substitute(int team, int outId, int inId)
{
    MatchPlayer& player = *LINEUP_findOnPitch(team, outId);
    TEAMSHEET_setMark(team, outId, TEAMSHEET_getRoleCode(team, inId));
    TEAMSHEET_setMark(team, inId, player.positionCode);
    TEAMSHEET_setUnavailable(team, inId, false);
    player.id = inId;
    player.sheetIndex = TEAMSHEET_findIndexById(team, inId);
    player.flags &= ~kPlayerUnavailable;
    player.replaced = false;
    STATS_of(player).played = true;
    PLAYER_initCondition(player);
    PLAYER_resetForSituation(player, FORMATION_slotPosition(player));
    PLAYER_applyTopSpeed(player);
    STATS_recordSubstitution(team == 1, outId, inId);
    EVENT_post(GameEvent::substitution, LineUpEvent{team, outId, inId});
}

bool LINEUP_removePlayer(MatchTeam& team, MatchPlayer& player)
{
    constexpr int fewest = 7;
    SUBST_cancelSwap(player.id, team.index);
    const auto place = team.players.begin() + player.slot;
    std::rotate(place, place + 1, team.players.begin() + team.playerCount);
    for (std::size_t i = 0; i < std::size_t(team.playerCount); i++)
        team.players[i]->slot = int(i);
    team.playerCount--;
    LINEUP_assignTeamToFormation(team);
    return team.playerCount >= fewest;
}

bool LINEUP_isFinalsMatch()
{
    return CompetitionMode(VAR_getint("QUOR_GAME_MODE")) == CompetitionMode::quor &&
           COMPETITION_isFinalTournament(MatchType(VAR_getint("QUOR_MATCH_TYPE")));
}
