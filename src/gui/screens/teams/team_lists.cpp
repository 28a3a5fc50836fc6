// The handlers that fill lists of teams and of players, and the one that exchanges a team of the user's
// competition.

#include "db/names.h"
#include "db/select.h"
#include "gui/host/language.h"
#include "save/profiles.h"
#include "shell/requests/handlers.h"
#include "system/settings.h"
#include "system/text.h"
#include "tm/control/control.h"
#include "tm/control/team_select.h"
#include "tm/people/lookups.h"

namespace
{

// ---- Teams

void addTeam(FeReply& reply, int number, int league, int team, std::string_view name, int prestige)
{
    FEREPLY_addIndexedInt(reply, "league", number, league);
    FEREPLY_addIndexedInt(reply, "teamID", number, team);
    FEREPLY_addIndexedString(reply, "teamName", number, name);
    FEREPLY_addIndexedInt(reply, "Prestige", number, prestige);
}

FeReply answerTeamsOfLeague(int league)
{
    DB::RowSet2 rows =
        DB::Query2::Run({DB::Join::inner, {"leagueteamlinks", {"leagueid", league}}, {"teams"}});
    rows.SortBy(DB::RowSet::Order::lowestFirst, VAR_getint("IS_ONLINE_FLOW") ? "rank" : "_teamname15");
    FeReply reply;
    for (std::size_t row = 0; row < rows.Count(); ++row)
    {
        const int team = rows.GetIntByName(row, "teamid");
        addTeam(reply, int(row) + 1, TM::TeamSelect::get().leagueOfTeam(team), team,
                rows.GetStringByName(row, "_teamname15"), rows.GetIntByName(row, "overallskill"));
    }
    FEREPLY_addInt(reply, "teamTotal", int(rows.Count()));
    return reply;
}

std::vector<int> teamsOfSeason()
{
    const TM::Season* const season = TM::CompetitionControl::get().season();
    std::vector<int> teams;
    if (season)
        teams.assign(season->teamIds().begin(), season->teamIds().end());
    std::ranges::stable_sort(teams, [](int a, int b)
                             { return FE_lettersLess(TM::teamShortName(a), TM::teamShortName(b)); });
    return teams;
}

// The teams of a tournament, of a league, or without either those of the running competition.
FeReply answerTeams(const FeArgs& arguments)
{
    constexpr int kPrestige = 5;
    TM::TeamSelect::get().readLeagueTeamLinks();
    std::vector<int> teams;
    if (FEARGS_has(arguments, "tournyid"))
        for (const TM::TeamSelect::ListedTeam& listed :
             TM::TeamSelect::get().listTeams(FEARGS_getInt(arguments, "tournyid")).teams)
            teams.push_back(listed.teamId);
    else if (FEARGS_has(arguments, "league"))
        return answerTeamsOfLeague(FEARGS_getInt(arguments, "league"));
    else
        teams = teamsOfSeason();
    FeReply reply;
    int count = 0;
    for (const int team : teams)
        addTeam(reply, ++count, TM::TeamSelect::get().leagueOfTeam(team), team, TM::teamShortName(team),
                kPrestige);
    FEREPLY_addInt(reply, "teamTotal", count);
    return reply;
}

FeReply answerNamesOfTeams(const FeArgs& arguments)
{
    constexpr int kMostTeams = 100;
    const int count = std::min(FEARGS_getInt(arguments, "team_num"), kMostTeams);
    FeReply reply;
    for (int i = 1; i <= count; ++i)
    {
        const int team = FEARGS_getInt(arguments, "team" + std::to_string(i));
        FEREPLY_addIndexedString(reply, "teamName", i, TM::teamShortName(team));
        FEREPLY_addIndexedInt(reply, "Prestige", i, TM::teamPrestige(team));
    }
    return reply;
}

// No team has a rival of its own; the movies get the same one for all.
FeReply answerRival(const FeArgs&)
{
    constexpr int kLeague = 13, kTeam = 11;
    FeReply reply;
    FEREPLY_addInt(reply, "rival_league", kLeague);
    FEREPLY_addInt(reply, "rival_team", kTeam);
    return reply;
}

FeReply answerLeagues(const FeArgs&)
{
    constexpr int kNationalTeams = 78;
    FeReply reply;
    FEREPLY_addInt(reply, "leagueId1", kNationalTeams);
    FEREPLY_addString(reply, "leagueName1", "911REMOVEME911");
    FEREPLY_addInt(reply, "leagueTotal", 1);
    return reply;
}

FeReply answerJointTeams(const FeArgs&)
{
    constexpr int kJointLeagues[] = {402, 403};
    std::size_t count = 0;
    for (const int league : kJointLeagues)
        count += TM::leagueTeamLinks(league).size();
    return FEREPLY_withInt("num_joint_teams", int(count));
}

FeReply answerOwnTeam(const FeArgs&)
{
    const TM::CompetitionControl& control = TM::CompetitionControl::get();
    const std::vector<int>& users = TM::CompetitionControl::get().definition().userTeams;
    const GUI::UserProfile* const profile = GUI::ProfileManager::Get().Current();
    int league = profile ? profile->supportedLeague : 0, team = profile ? profile->supportedTeam : 0;
    const bool hasCompetition = control.mode() == CompetitionMode::season ||
                                control.mode() == CompetitionMode::career ||
                                control.mode() == CompetitionMode::tournament;
    if (hasCompetition && !users.empty())
    {
        team = users.front();
        league = TM::TeamSelect::get().leagueOfTeam(team);
    }
    FeReply reply;
    FEREPLY_addInt(reply, "myleague", league);
    FEREPLY_addInt(reply, "myteam", team);
    return reply;
}

void replaceTeam(const FeArgs& arguments)
{
    const int team = FEARGS_getInt(arguments, "teamId");
    if (DB::Select("teams", {"teamid", team}).Count() > 0)
        TM::TeamSelect::get().replaceTeam(FEARGS_getInt(arguments, "teamIndex") - 1, team);
}

// ---- Players

// Answers the fields of "players" and "teamplayerlinks" that the movie names: d<field>_<player>.
FeReply answerPlayersOfTeam(const FeArgs& arguments)
{
    constexpr std::size_t kUsualLength = 5000, kMostFields = 64;
    std::vector<std::string> fields;
    while (fields.size() < kMostFields)
    {
        const char* const field = FEARGS_getString(arguments, "attribute" + std::to_string(fields.size()));
        if (!field)
            break;
        fields.push_back(field);
    }
    DB::RowSet2 squad = DB::Query2::Run(
        {DB::Join::inner, {"teamplayerlinks", {"teamid", FEARGS_getInt(arguments, "team")}}, {"players"}});
    squad.SortBy(DB::RowSet::Order::lowestFirst, "surname");
    FeReply reply;
    reply.reserve(kUsualLength);
    FEREPLY_addInt(reply, "num_results", int(squad.Count()));
    const int firstColumn = FEARGS_getInt(arguments, "attriboffset");
    for (std::size_t row = 0; row < squad.Count(); ++row)
        for (std::size_t i = 0; i < fields.size(); ++i)
        {
            const std::string value = fields[i] == "surname" ? squad.GetStringByName(row, "surname")
                                      : fields[i] == "position"
                                          ? GUI::Language::positionRef(squad.GetIntByName(row, "position"))
                                          : std::to_string(squad.GetIntByName(row, fields[i]));
            FEREPLY_addIndexedString(reply,
                                     "d" + std::to_string(std::int64_t(firstColumn) + std::int64_t(i)) + "_",
                                     int(row), value);
        }
    return reply;
}

const DataHandler kTeams("data_team", answerTeams);
const DataHandler kNamesOfTeams("data_team_names", answerNamesOfTeams);
const DataHandler kRival("data_rival", answerRival);
const DataHandler kLeagues("data_league", answerLeagues);
const DataHandler kJointTeams("data_joint_teams", answerJointTeams);
const DataHandler kOwnTeam("data_current_league_team", answerOwnTeam);
const CommandHandler kReplaceTeam("game_replace_team", replaceTeam);
const DataHandler kPlayersOfTeam("data_player_attributes", answerPlayersOfTeam);

} // namespace
