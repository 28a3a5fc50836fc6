// The handlers that draw the championship's groups and start a championship or a tournament.

#include "db/select.h"
#include "db/texts.h"
#include "gui/screens/championship/season_replies.h"
#include "shell/jobs.h"
#include "system/random.h"
#include "system/settings.h"
#include "tm/control/control.h"
#include "tm/modes/custom.h"
#include "tm/modes/quor.h"

namespace
{

using TM::Quor;

// The numbered arguments NAME0, NAME1 … Nothing when there are more than allowed, one comes twice, or one is
// no team that `takesPart`.
std::optional<std::vector<int>> readTeams(const FeArgs& arguments, std::string_view countName,
                                          std::string_view name, std::size_t most, auto takesPart)
{
    const int count = FEARGS_getInt(arguments, countName);
    if (count < 1 || std::size_t(count) > most)
        return {};
    std::vector<int> teams;
    for (int i = 0; i < count; ++i)
    {
        const int team = FEARGS_getInt(arguments, std::string(name) + std::to_string(i));
        if (!takesPart(team) || std::ranges::count(teams, team) > 0)
            return {};
        teams.push_back(team);
    }
    return teams;
}

// ---- The championship

FeReply answerGroups()
{
    const Quor& quor = Quor::get();
    FeReply reply;
    for (std::size_t group = 0; group < Quor::kGroups; ++group)
    {
        FEREPLY_addCell(reply, int(group), 0, FEFMT_langInt(TextId{8537}, int(group) + 1));
        for (std::size_t place = 0; place < Quor::kGroupTeams; ++place)
            FEREPLY_addCell(reply, int(group), int(place) + 1,
                            teamNameReference(quor.getGroupTeam(group, place), TeamNameForm::letters3));
    }
    FEREPLY_addTableSize(reply, int(Quor::kGroups), int(Quor::kGroupTeams) + 1);
    return reply;
}

// The groups of a championship that runs stay as they are.
template<void (Quor::*draw)()>
FeReply drawGroups(const FeArgs&)
{
    if (!TM::CompetitionControl::get().hasSeason())
        (Quor::get().*draw)();
    return answerGroups();
}

void startChampionship(const FeArgs& arguments)
{
    const auto takesPart = [](int team)
    { return team == Quor::kHost || Quor::get().findGroupOfTeam(team).has_value(); };
    const auto teams =
        readTeams(arguments, "numUserTeams", "teamId", TM::TmControlImpl::kMostUserTeams, takesPart);
    if (!teams || TM::CompetitionControl::get().hasSeason())
        return;
    Quor::get().setUserTeams(*teams);
    TM::ProgressIndicator::get().percent = 0;
    FEJOBS_push([] { Quor::get().start(); });
}

FeReply answerProgress(const FeArgs&)
{
    FeReply reply;
    FEREPLY_addFloat(reply, "percentDone", TM::ProgressIndicator::get().percent);
    return reply;
}

// ---- A tournament of the player's own

void startTournament(const FeArgs& arguments)
{
    constexpr std::size_t kMostTeams = 32;
    const auto exists = [](int team) { return DB::Select("teams", {"teamid", team}).Count() == 1; };
    const auto teams = readTeams(arguments, "numTeams", "team", kMostTeams, exists);
    const auto users = readTeams(arguments, "numUserTeams", "userteam", TM::TmControlImpl::kMostUserTeams,
                                 [&](int team) { return teams && std::ranges::count(*teams, team) > 0; });
    if (!users || TM::CompetitionControl::get().hasSeason())
        return;
    const auto number = [&](std::string_view name) { return FEARGS_getInt(arguments, name); };
    TM::Custom& custom = TM::Custom::get();
    switch (const auto format = TM::CustomFormat(number("tournamentType")))
    {
    case TM::CustomFormat::league:
        custom.setFormat(format, number("fixtures"), 1, 1);
        break;
    case TM::CustomFormat::knockout:
        custom.setFormat(format, 1, number("knockout"), number("final"));
        break;
    case TM::CustomFormat::groups:
        custom.setFormat(format, number("fixtures"), number("knockout"), number("final"));
        break;
    case TM::CustomFormat::fixed:
        custom.setFormat(format, 1, 1, 1);
        break;
    default:
        break;
    }
    custom.setTeams(*teams);
    custom.setUserTeams(*users);
    custom.setAwayGoalRule(number("awayGoals") != 0);
    custom.setEtFormat(number("extraTime"));
    if (!custom.start())
        TM::Custom::forgetRules();
}

// Teams drawn by lot, without those that are named.
FeReply answerRandomTeams(const FeArgs& arguments)
{
    std::vector<int> leftOut;
    const int named = std::min(FEARGS_getInt(arguments, "totalTeams"), int(arguments.pairs.size()));
    for (int i = 0; i < named; ++i)
        leftOut.push_back(FEARGS_getInt(arguments, "teamId" + std::to_string(i)));
    std::vector<int> candidates;
    const DB::RowSet1 rows = DB::Select(DB::Selection::AllRows("teams"));
    for (std::size_t row = 0; row < rows.Count(); ++row)
        if (const int team = rows.GetIntByName(row, "teamid"); std::ranges::count(leftOut, team) == 0)
            candidates.push_back(team);
    const int wanted = FEARGS_getInt(arguments, "numRandTeams");
    FeReply reply;
    for (int i = 0; i < wanted && !candidates.empty(); ++i)
    {
        int& drawn = candidates[RAND_next() % candidates.size()];
        FEREPLY_addIndexedInt(reply, "teamId", i, drawn);
        FEREPLY_addIndexedString(reply, "teamName", i, GUI::FE_seasonTeamName(drawn, TeamNameForm::full));
        drawn = candidates.back();
        candidates.pop_back();
    }
    return reply;
}

// The few teams of a demonstration, by its number.
FeReply answerDemoTeams(const FeArgs&)
{
    static const std::vector<int> kTeams[] = {{1318, 1335, 1354}, {1337, 1343, 1354}, {1362, 1354}};
    FeReply reply;
    const auto demo = std::size_t(VAR_getint("DEMO_TYPE"));
    if (demo >= std::size(kTeams))
        return reply;
    int count = 0;
    for (const int team : kTeams[demo])
    {
        FEREPLY_addIndexedInt(reply, "teamId", count, team);
        FEREPLY_addIndexedString(reply, "teamName", count++, teamNameReference(team, TeamNameForm::full));
    }
    FEREPLY_addInt(reply, "numTeams", count);
    return reply;
}

const DataHandler kUsualGroups("data_lk_default_team_names", drawGroups<&Quor::copyDefaultTeams>);
const DataHandler kDrawnGroups("data_lk_randomize_teams", drawGroups<&Quor::drawGroups>);
const CommandHandler kStartChampionship("start_quor_mode", startChampionship);
const DataHandler kProgress("get_quor_startup_status", answerProgress);
const CommandHandler kForgetDraws("quor_self_destruct",
                                  [](const FeArgs&)
                                  {
                                      if (TM::CompetitionControl::get().hasSeason())
                                          return; // it still needs them
                                      Quor::get().drawnOrder.clear();
                                      Quor::get().finalsTeams.clear();
                                  });
const CommandHandler kStartTournament("game_set_tournament_options", startTournament);
const DataHandler kRandomTeams("get_random_teams", answerRandomTeams);
const DataHandler kDemoTeams("getTeamList", answerDemoTeams);

} // namespace
