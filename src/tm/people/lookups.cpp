/*
 * Looks up single facts on demand. The team functions run a database query on each call and keep
 * nothing, while playerFreshness() reads the team sheet.
 */
#include "tm/people/lookups.h"

#include "db/select.h"
#include "match/line_up/sheet.h"

namespace TM
{

std::vector<int> leagueTeamLinks(int leagueId, TeamOrder order)
{
    DB::RowSet rows = DB::Select("leagueteamlinks", {"leagueid", leagueId});
    if (order == TeamOrder::byName)
        rows.SortBy(DB::RowSet::Order::lowestFirst, "_teamname15");
    std::vector<int> teams;
    for (std::size_t row = 0; row < rows.Count(); row++)
        teams.push_back(rows.GetIntByName(row, "teamid"));
    return teams;
}

System::VornString teamShortName(int teamId)
{
    const DB::RowSet rows = DB::Select("teams", {"teamid", teamId});
    return rows.Count() ? rows.GetFirstStringByName("_teamname15") : System::VornString();
}

int TMFE_homeStadiumOfTeam(int teamId)
{
    const DB::RowSet rows = DB::Select("teams", {"teamid", teamId});
    const int first = rows.GetFirstIntByName("homestadiumid1");
    // An ID of 0 counts as no stadium, so the result is 0 if both columns hold 0.
    return first ? first : rows.GetFirstIntByName("homestadiumid2");
}

int teamPrestige(int teamId, PrestigeScale scale)
{
    const DB::RowSet rows = DB::Select("teams", {"teamid", teamId});
    // Several matching rows give 0 too, not only a missing team.
    const int prestige = rows.Count() == 1 ? rows.GetFirstIntByName("teamprestige") : 0;
    return scale == PrestigeScale::timesTen ? 10 * prestige : prestige;
}

float playerFreshness(int side, int place)
{
    const auto& skills = TEAMSHEET_store().attributes[side][place];
    // A fatigue of 30 gives 0.7. The result stays within 0 to 1 as long as fatigue is within 0 to
    // 100.
    return float(100 - skills[std::size_t(Attribute::fatigue)]) * 0.01f;
}

} // namespace TM
