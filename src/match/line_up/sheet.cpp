#include "match/line_up/sheet.h"

#include <algorithm>

MatchSheet& TEAMSHEET_store()
{
    static MatchSheet sheet;
    return sheet;
}

TeamSheet& TEAMSHEET_get(int team)
{
    return TEAMSHEET_store().teams[team];
}

int TEAMSHEET_findIndexById(int team, int playerId)
{
    const auto listed = TEAMSHEET_get(team).listed();
    const auto at = std::find_if(listed.begin(), listed.end(),
                                 [&](const TeamSheetPlayer& player) { return player.playerId == playerId; });
    return at == listed.end() ? 0 : int(at - listed.begin());
}

static TeamSheetPlayer& recordOf(int team, int playerId)
{
    return TEAMSHEET_get(team).players[TEAMSHEET_findIndexById(team, playerId)];
}

TeamSheetPlayer& TEAMSHEET_findById(int team, int playerId)
{
    TeamSheetPlayer& player = recordOf(team, playerId);
    return player.playerId == playerId ? player : TEAMSHEET_get(0).players[0];
}

int TEAMSHEET_getRoleCode(int team, int playerId)
{
    const TeamSheetPlayer& player = recordOf(team, playerId);
    const bool marked = player.lineupMark < kNoLineupMark || LINEUP_isOnBench(player.lineupMark);
    return marked ? player.lineupMark : player.position;
}

void TEAMSHEET_setMark(int team, int playerId, int position)
{
    recordOf(team, playerId).lineupMark = position;
}

void TEAMSHEET_setUnavailable(int team, int playerId, bool unavailable)
{
    recordOf(team, playerId).unavailable = unavailable;
}

bool TEAMSHEET_isCaptain(int team, int playerId)
{
    const int captain = TEAMSHEET_get(team).captainId;
    return captain >= 0 && captain == playerId;
}

bool TEAMSHEET_exchangePlayers(int team, int firstId, int secondId)
{
    const auto listed = TEAMSHEET_get(team).listed();
    const auto first = std::ranges::find(listed, firstId, &TeamSheetPlayer::playerId);
    const auto second = std::ranges::find(listed, secondId, &TeamSheetPlayer::playerId);
    if (first == listed.end() || second == listed.end())
        return false;
    std::swap(*first, *second);
    std::swap(first->position, second->position);
    std::swap(first->lineupMark, second->lineupMark);
    auto& attributes = TEAMSHEET_store().attributes[team];
    std::swap(attributes[first - listed.begin()], attributes[second - listed.begin()]);
    return true;
}

void TEAMSHEET_resetMarks()
{
    for (TeamSheet& sheet : TEAMSHEET_store().teams)
    {
        for (TeamSheetPlayer& player : sheet.listed())
        {
            player.lineupMark = LINEUP_isOnBench(player.position) ? player.position : kNoLineupMark;
            player.unavailable = player.picked = false;
        }
        sheet.settings = sheet.initialSettings;
    }
}
