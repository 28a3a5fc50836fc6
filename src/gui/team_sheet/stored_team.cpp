#include "gui/team_sheet/stored_team.h"

#include "ai/team/formation/formation_names.h"
#include "db/update.h"
#include "match/line_up/sheet.h"
#include "match/line_up/squad.h"
#include "save/saved_files.h"
#include "save/squads.h"
#include "shell/state.h"
#include "tm/control/control.h"

namespace GUI
{

namespace
{

constexpr std::array<std::string_view, FE_KickTakers::kRoles> kTakerColumns = {
    "leftcornerkicktakerid", "rightcornerkicktakerid", "kicktakerid", "penaltytakerid"};

DB::Condition linkOf(int teamId, int playerId)
{
    return DB::Condition("teamid", teamId).And("playerid", playerId);
}

// Whoever leaves the squad hands his kicks and the captaincy to the player who takes his place.
void handOverRoles(int teamId, int leaving, int coming)
{
    const DB::RowSet1 row = DB::Select("specialteamplayers", {"teamid", teamId});
    const auto handOver = [&](std::string_view column)
    {
        if (row.Count() > 0 && row.GetFirstIntByName(column) == leaving)
            DB::FieldRef::FromTable("specialteamplayers", {"teamid", teamId})
                .Apply({DB::ColumnSet(column, coming)});
    };
    std::ranges::for_each(kTakerColumns, handOver);
    handOver("captain");
}

} // namespace

FE_Tactics FE_storedTactics(int teamId)
{
    const DB::RowSet1 team = DB::Select("teams", {"teamid", teamId});
    if (team.Count() == 0)
        return {};
    const int formation = team.GetFirstIntByName("formationid");
    return {FORMATION_baseIndex(formation), FORMATION_mentalityOf(formation),
            team.GetFirstIntByName("attack"), team.GetFirstIntByName("withoutball"),
            team.GetFirstIntByName("offsidetrap")};
}

void FE_storeTactics(int teamId, const FE_Tactics& tactics)
{
    const int before = DB::Select("teams", {"teamid", teamId}).GetFirstIntByName("formationid");
    const int formation = FORMATION_nameWithMentality(tactics.formation, tactics.mentality).value_or(before);
    DB::FieldRef::FromTable("teams", {"teamid", teamId})
        .Apply({DB::ColumnSet("offsidetrap", tactics.offside), DB::ColumnSet("attack", tactics.attack),
                DB::ColumnSet("withoutball", tactics.defend), DB::ColumnSet("formationid", formation)});
    if (formation != before)
        LINEUP_loadPositionsByFormation(teamId);
}

std::optional<FE_KickTakers> FE_storedTakers(int teamId)
{
    const DB::RowSet1 row = DB::Select("specialteamplayers", {"teamid", teamId});
    if (row.Count() == 0)
        return {};
    FE_KickTakers takers;
    std::ranges::transform(kTakerColumns, takers.ids.begin(),
                           [&](std::string_view column) { return row.GetFirstIntByName(column); });
    return takers;
}

void FE_storeTaker(int teamId, std::size_t role, int playerId)
{
    DB::FieldRef::FromTable("specialteamplayers", {"teamid", teamId})
        .Apply({DB::ColumnSet(kTakerColumns[role], playerId)});
}

std::optional<int> FE_storedPosition(int teamId, int playerId)
{
    const DB::RowSet1 link = DB::Select("teamplayerlinks", linkOf(teamId, playerId));
    return link.Count() > 0 ? std::optional(link.GetFirstIntByName("position")) : std::nullopt;
}

void FE_storePosition(int teamId, int playerId, int position)
{
    DB::FieldRef::FromTable("teamplayerlinks", linkOf(teamId, playerId))
        .Apply({DB::ColumnSet("position", position)});
}

void FE_tradePlayers(int team, int player, int otherTeam, int otherPlayer)
{
    DB::FieldRef::FromTable("teamplayerlinks", linkOf(team, player))
        .Apply({DB::ColumnSet("playerid", otherPlayer)});
    DB::FieldRef::FromTable("teamplayerlinks", linkOf(otherTeam, otherPlayer))
        .Apply({DB::ColumnSet("playerid", player)});
    handOverRoles(team, player, otherPlayer);
    handOverRoles(otherTeam, otherPlayer, player);
    for (const int changed : {team, otherTeam})
        LINEUP_buildAutomaticLineup(changed);
    for (const int changed : {team, otherTeam})
        LINEUP_makeJerseyNumbersUnique(changed);
}

void FE_markSquadsChanged()
{
    if (FE_inFrontEnd)
        TEAMSHEET_store().sheetsBuilt = false;
    GUIO::Get().ClearSeasonFlags();
    if (!TM::CompetitionControl::get().hasSeason())
        Quor::MarkSquadsChanged();
}

} // namespace GUI
