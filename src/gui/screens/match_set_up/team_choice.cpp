// The handlers behind the screen on which two sides are chosen: names, strengths, kits and line-ups from the
// database.

#include "db/select.h"
#include "db/texts.h"
#include "file/files.h"
#include "gui/screens/teams/team_texts.h"
#include "match/line_up/sheet.h"
#include "shell/requests/handlers.h"
#include "system/settings.h"

namespace
{

constexpr int kLowestStrength = 0, kHighestStrength = 10;

// The sides that are proposed, which are those of the last match.
FeReply answerProposedTeams(const FeArgs&)
{
    constexpr int kHomeTeam = 1354, kAwayTeam = 1335; // before the first match
    const auto teamOr = [](const char* setting, int otherwise)
    { return VAR_getint(setting) ? VAR_getint(setting) : otherwise; };
    FeReply reply;
    FEREPLY_addInt(reply, "homeTeamId", teamOr("HOME_TEAM", kHomeTeam));
    FEREPLY_addInt(reply, "awayTeamId", teamOr("AWAY_TEAM", kAwayTeam));
    return reply;
}

FeReply answerTeamNames(const FeArgs&)
{
    // Linked machines need the same order in every language.
    const DB::RowSet1 rows = DB::SelectSorted("teams", VAR_getint("IS_ONLINE_FLOW") ? "rank" : "_teamname15");
    FeReply reply;
    for (std::size_t row = 0; row < rows.Count(); ++row)
    {
        const int team = rows.GetIntByName(row, "teamid");
        FEREPLY_addIndexedInt(reply, "teamId", int(row), team);
        FEREPLY_addIndexedString(reply, "teamName", int(row), teamNameReference(team, TeamNameForm::short15));
    }
    FEREPLY_addInt(reply, "numTeams", int(rows.Count()));
    return reply;
}

FeReply answerStrengths(const FeArgs& arguments)
{
    const DB::RowSet1 team = DB::Select("teams", {"teamid", FEARGS_getInt(arguments, "teamId")});
    FeReply reply;
    if (team.Count() == 0)
        return reply;
    FEREPLY_addInt(reply, "attackData", team.GetFirstIntByName("attackskill"));
    FEREPLY_addInt(reply, "defenseData", team.GetFirstIntByName("defendskill"));
    FEREPLY_addInt(reply, "overallData", team.GetFirstIntByName("overallskill"));
    return reply;
}

FeReply answerStrengthScales(const FeArgs&)
{
    FeReply reply;
    for (const std::string name : {"attack", "defense", "overall"})
    {
        FEREPLY_addInt(reply, name + "Min", kLowestStrength);
        FEREPLY_addInt(reply, name + "Max", kHighestStrength);
    }
    for (const auto& [name, label] :
         {std::pair{"attackLabel", "$12017"}, {"defenseLabel", "$12034"}, {"overallLabel", "$5579"}})
        FEREPLY_addString(reply, name, label);
    return reply;
}

// Answers 1 for a light home kit and 0 for a dark one.
FeReply answerHomeKitType(const FeArgs& arguments)
{
    constexpr int kHomeKit = 0;
    const DB::RowSet1 kit = DB::Select(
        "teamkits", DB::Condition("teamid", FEARGS_getInt(arguments, "teamId")).And("kittype", kHomeKit));
    FeReply reply;
    if (kit.Count() > 0)
        FEREPLY_addBool(reply, "homeKit", kit.GetFirstIntByName("darkkit") == 0);
    return reply;
}

// Names the movie that shows a team's kits.
FeReply answerKits(const FeArgs& arguments)
{
    constexpr int kKitsOfEveryTeam = 2;
    const std::string name = "kits/k" + std::to_string(FEARGS_getInt(arguments, "team"));
    FeReply reply;
    FEREPLY_addString(reply, "kitName",
                      FILE_exists(VAR_format("FE_DIR") + name + ".big") ? name : "kits/k1318");
    FEREPLY_addInt(reply, "kitTotal", kKitsOfEveryTeam);
    return reply;
}

FeReply answerStartingEleven(const FeArgs& arguments)
{
    constexpr int kFirstPositionText = 600;
    const int team = FEARGS_getInt(arguments, "teamId");
    DB::RowSet2 squad =
        DB::Query2::Run({DB::Join::inner, {"teamplayerlinks", {"teamid", team}}, {"players"}});
    squad.SortBy(DB::RowSet::Order::lowestFirst, "position");
    FeReply reply;
    FEREPLY_addInt(reply, "team_prestige",
                   DB::Select("teams", {"teamid", team}).GetFirstIntByName("teamprestige") + 1);
    int players = 0;
    for (std::size_t row = 0; row < squad.Count(); ++row)
        if (const int position = squad.GetIntByName(row, "position"); position < kPositionsOnPitch)
        {
            ++players;
            FEREPLY_addIndexedString(reply, "pos", players,
                                     FEFMT_lang(TextId{kFirstPositionText + position}, 0));
            FEREPLY_addIndexedString(reply, "team_name", players, squad.GetStringByName(row, "surname"));
        }
    FEREPLY_addInt(reply, "num_players", players);
    return reply;
}

const DataHandler kProposedTeams("global_default_data", answerProposedTeams);
const DataHandler kTeamNames("game_team_names_15Char", answerTeamNames);
const DataHandler kStrengths("getTeamStats", answerStrengths);
const DataHandler kStrengthScales("getTSlGrpInitData", answerStrengthScales);
const DataHandler kHomeKitType("getHomeKitType", answerHomeKitType);
const DataHandler kKits("data_kits", answerKits);
const DataHandler kStartingEleven("data_starting11", answerStartingEleven);

} // namespace
