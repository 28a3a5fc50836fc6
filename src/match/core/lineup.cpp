#include "match/core/lineup.h"

#include "match/core/match.h"
#include "match/core/sheet.h"

// Until formations are given out everybody plays where the sheet has him.
void LINEUP_assignPositions(MatchTeam& team)
{
    for (const PlayerRef player : team.onPitch())
    {
        const int position = TEAMSHEET_get(team.index).players[std::size_t(player->sheetIndex)].position;
        player->positionCode = player->slot == 0 ? 0 : std::clamp(position, 1, kPositionsOnPitch - 1);
        player->formationSlot = player->slot;
    }
}

bool LINEUP_removePlayer(MatchTeam& team, MatchPlayer& player)
{
    constexpr int fewest = 7;
    const auto place = team.players.begin() + player.slot;
    std::rotate(place, place + 1, team.players.begin() + team.playerCount);
    for (std::size_t i = 0; i < std::size_t(team.playerCount); i++)
        team.players[i]->slot = int(i);
    return --team.playerCount >= fewest;
}
