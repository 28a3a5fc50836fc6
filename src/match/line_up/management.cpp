#include "match/line_up/management.h"

#include "match/core/match.h"
#include "match/line_up/line_up.h"
#include "match/line_up/sheet.h"
#include "system/settings.h"

static std::vector<InMatchTarget> g_targets;
static bool g_inForce = false;

void INMATCH_init()
{
    g_targets = {{.side = 0, .displayName = "the whole team", .selected = true},
                 {.side = 1, .displayName = "the whole team"}};
}

bool INMATCH_addPlayer(int playerId)
{
    if (std::ranges::count(g_targets, playerId, &InMatchTarget::playerId))
        return true;
    for (const int side : {0, 1})
        if (LINEUP_findOnPitch(side, playerId))
        {
            g_targets.push_back({.playerId = playerId,
                                 .side = side,
                                 .displayName = TEAMSHEET_findById(side, playerId).displayName});
            return true;
        }
    return false;
}

void INMATCH_addEverybody()
{
    g_inForce = VAR_getint("KVB_TACTICS_ENABLED");
    if (!g_inForce)
        return;
    INMATCH_init();
    for (const MatchTeam& team : match().teams)
        for (const PlayerRef player : team.onPitch())
            INMATCH_addPlayer(player->id);
}

bool INMATCH_selectPlayer(int playerId)
{
    bool found = false;
    for (InMatchTarget& target : g_targets)
        found |= target.selected = target.playerId == playerId;
    return found;
}

std::optional<int> INMATCH_shootingRange(int playerId)
{
    if (!g_inForce || !INMATCH_selectPlayer(playerId))
        return {};
    return std::ranges::find(g_targets, true, &InMatchTarget::selected)->slots[InMatchTarget::kShootingRange];
}
