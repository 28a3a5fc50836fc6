#include "tm/people/statistics.h"

#include "db/database.h"
#include "db/update.h"
#include "tm/control/team_select.h"
#include "tm/people/morale.h"
#include "tm/season/match_type.h"

namespace TM
{

using DB::ColumnAdd;
using DB::ColumnSet;

static void addMoraleEvents(const MatchPlayerReport& report)
{
    constexpr int most = 4; // goals or assists; more are treated like this number
    if (report.yellowCard)
        addMoraleEvent(report.playerId, kMoraleBooked);
    if (report.redCard)
        addMoraleEvent(report.playerId, kMoraleSentOff);
    if (report.goals > 0)
        addMoraleEvent(report.playerId, kMoraleGoal + std::min(report.goals, most) - 1);
    if (report.assists > 0)
        addMoraleEvent(report.playerId, kMoraleAssist + std::min(report.assists, most) - 1);
    addMoraleEvent(report.playerId, kMoraleMatchRating + std::clamp(report.matchRating, -3, 7));
}

// Returns false for friendlies between the championship's rounds.
static bool cardsCount()
{
    return !TMFE_isQuorMode() || TMFE_currentFixtureKind() != MatchType::friendly;
}

static void updateCardsAndInjuries(const MatchPlayerReport& report)
{
    const bool counted = cardsCount();
    const int yellow = counted && report.yellowCard, red = counted && report.redCard;
    const auto before = DB::FindRecord("playerstasis", "playerid", report.playerId);
    const int allYellow = (before ? before->Int("currentyellowcardcount") : 0) + yellow,
              allRed = (before ? before->Int("currentredcardcount") : 0) + red;
    const DB::FieldRef row = DB::FieldRef::FromKeyedTable("playerstasis", {"playerid", report.playerId});
    if (!allYellow && !allRed && !report.injuryType && !report.injuryDaysOut)
        return;
    row.Apply({ColumnSet("injurydaysout", report.injuryDaysOut), ColumnSet("injurytype", report.injuryType),
               ColumnAdd("totalredcards", red), ColumnAdd("totalyellowcards", yellow),
               ColumnSet("currentredcardcount", allRed), ColumnSet("currentyellowcardcount", allYellow)});
}

void updatePlayerStats(const MatchPlayerReport& report)
{
    if (report.minutes == 0)
        return;
    DB::FieldRef::FromKeyedTable("playerstats", {"playerid", report.playerId})
        .Apply({ColumnSet("realstats", 1), ColumnSet("playerstatus", 1),
                ColumnAdd("passattempts", report.passAttempts), ColumnAdd("minutesonpitch", report.minutes),
                ColumnSet("playermorale", report.morale), ColumnAdd("gamesplayed", 1),
                ColumnAdd("attemptedtackles", report.attemptedTackles), ColumnSet("fatigue", report.fatigue),
                ColumnAdd("assists", report.assists), ColumnAdd("goals", report.goals),
                ColumnSet("matchrating", report.matchRating),
                ColumnAdd("successfultackles", report.successfulTackles),
                ColumnAdd("successfulpasses", report.successfulPasses),
                ColumnAdd("shotsontarget", report.shotsOnTarget), ColumnAdd("shots", report.shots),
                ColumnAdd("savessuccessful", report.saves), ColumnAdd("cleansheets", report.cleanSheet),
                ColumnAdd("goalsconceeded", report.goalsConceded)});
    addMoraleEvents(report);
    updateCardsAndInjuries(report);
}

void updateTeamStats(const MatchTeamReport& report)
{
    DB::FieldRef::FromKeyedTable("teamstats", {"teamid", report.teamId})
        .Apply({ColumnAdd("gamesplayed", 1),
                ColumnAdd("homegameswon", report.home.won),
                ColumnAdd("homegamestied", report.home.tied),
                ColumnAdd("homegameslost", report.home.lost),
                ColumnAdd("homegoalsscored", report.home.goalsScored),
                ColumnAdd("homegoalsconceded", report.home.goalsConceded),
                ColumnAdd("awaygameswon", report.away.won),
                ColumnAdd("awaygamestied", report.away.tied),
                ColumnAdd("awaygameslost", report.away.lost),
                ColumnAdd("awaygoalsscored", report.away.goalsScored),
                ColumnAdd("awaygoalsconceded", report.away.goalsConceded),
                ColumnAdd("cleansheets", report.cleanSheet),
                ColumnSet("possession", report.possession),
                ColumnAdd("shotsattempted", report.shots),
                ColumnAdd("shotsontarget", report.shotsOnTarget),
                ColumnAdd("passesattempted", report.passAttempts),
                ColumnAdd("passessuccessful", report.successfulPasses),
                ColumnAdd("cornerswon", report.corners),
                ColumnAdd("fouls", report.fouls),
                ColumnAdd("foulswon", report.foulsWon),
                ColumnAdd("offsides", report.offsides),
                ColumnAdd("yellowcards", report.yellowCards),
                ColumnAdd("redcards", report.redCards),
                ColumnAdd("savesmade", report.saves)});
}

void recordManOfTheMatch(const MatchPlayerReport& report)
{
    if (report.manOfTheMatch)
        DB::FieldRef::FromKeyedTable("playerstats", {"playerid", report.playerId})
            .Apply({ColumnAdd("manofthematch", 1)});
}

int averageMatchRating(int playerId, int rating)
{
    const auto statistics = DB::FindRecord("playerstats", "playerid", playerId);
    if (!statistics)
        return rating;
    const int games = statistics->Int("gamesplayed");
    return (statistics->Int("matchrating") * games + rating) / (games + 1);
}

int averagePossession(int teamId, int possession)
{
    const auto statistics = DB::FindRecord("teamstats", "teamid", teamId);
    if (!statistics)
        return possession;
    const int games = statistics->Int("gamesplayed");
    return (statistics->Int("possession") * games + possession) / (games + 1);
}

void serveSuspensions(int teamId)
{
    const int limit = TeamSelect::get().yellowCardLimit;
    DB::Table& health = DB::OpenTable("playerstasis");
    const std::size_t player = health.GetColumn("playerid"), red = health.GetColumn("currentredcardcount"),
                      yellow = health.GetColumn("currentyellowcardcount");
    const DB::RowSet links = DB::Select("teamplayerlinks", {"teamid", teamId});
    for (std::size_t i = 0; i < links.Count(); i++)
    {
        const std::uint32_t row = health.FindRow(player, links.GetIntByName(i, "playerid"));
        if (row == DB::kNoRow)
            continue;
        if (const int count = health.ReadIntColumn(row, red); count > 0)
            health.WriteIntColumn(row, red, count - 1);
        if (health.ReadIntColumn(row, yellow) >= limit)
            health.WriteIntColumn(row, yellow, 0);
    }
}

void deleteAllStatistics()
{
    for (const std::string_view table : {"playerstasis", "playerstats", "teamstats"})
        DB::OpenTable(table).Reset();
}

void deleteTeamStatistics(int teamId)
{
    const DB::RowSet links = DB::Select("teamplayerlinks", {"teamid", teamId});
    std::vector<int> players;
    for (std::size_t i = 0; i < links.Count(); i++)
        players.push_back(links.GetIntByName(i, "playerid"));
    for (const int player : players)
        for (const std::string_view table : {"playerstasis", "playerstats"})
            DB::DeleteRows(table, {"playerid", player});
    DB::DeleteRows("teamstats", {"teamid", teamId});
}

} // namespace TM
