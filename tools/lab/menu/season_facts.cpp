#include "lab/menu/season_facts.h"

#include "db/select.h"
#include "file/files.h"
#include "gui/screens/championship/season_replies.h"
#include "kiv/host/runtime.h"
#include "kiv/script/variables.h"
#include "kiv/value/convert.h"
#include "lab/menu/facts.h"
#include "lab/menu/menu_session.h"
#include "match/core/match.h"
#include "match/line_up/sheet.h"
#include "shell/requests/handlers.h"
#include "system/settings.h"
#include "tm/control/control.h"
#include "tm/season/match_type.h"

#include <set>

namespace Lab
{

namespace
{

// A variable of the screen that shows, by its path.
std::string shownText(const std::string& path)
{
    const std::string whole = "holder.slide.content." + path;
    return std::string(
        KivValueToString(*KivGetVariable({&KivGetLevel(0)}, std::string_view(whole), KivLocals::none)));
}

int shownNumber(const std::string& path)
{
    return std::atoi(shownText(path).c_str());
}

class Comparison
{
public:
    void expect(const std::string& path, const std::string& wanted)
    {
        if (const std::string shown = shownText(path); shown != wanted)
            differences.push_back(path + " is \"" + shown + "\", not \"" + wanted + "\"");
    }
    void expect(const std::string& path, int wanted) { expect(path, std::to_string(wanted)); }

    std::vector<std::string> differences;
};

TM::Season& runningSeason()
{
    return *TM::CompetitionControl::get().season();
}

TM::FixtureInfo nextUserMatch()
{
    TM::FixtureInfo next;
    TM::TMFE_nextUserFixture(next);
    return next;
}

std::string goalsOf(const TM::Standing& line)
{
    return std::to_string(line.goalsFor) + ":" + std::to_string(line.goalsAgainst);
}

// The group in which the side of people plays now; the last one in the schedule of groups counts.
int groupOfPeople()
{
    const int team = TM::CompetitionControl::get().definition().userTeams.front();
    const bool inFinals = TM::TMFE_currentRoundType() >= MatchType::finalGroup;
    int found = -1;
    for (std::size_t index = 0; index < runningSeason().groups().size(); ++index)
    {
        const TM::SeasonGroup& group = runningSeason().groups()[index];
        if (TM::isLeague(group.stageType) && std::ranges::count(group.teamIds, team) > 0 &&
            (group.round == TM::Round::finalGroups) == inFinals)
            found = int(index);
    }
    return found;
}

// `row` is a line's clip, without its number.
void compareGroup(Comparison& comparison, const std::string& row)
{
    const int group = groupOfPeople();
    for (int rank = 0; const auto line = runningSeason().tableRow(group, rank); ++rank)
    {
        const std::string path = row + std::to_string(rank) + ".";
        comparison.expect(path + "played", line->played);
        comparison.expect(path + "goals", goalsOf(*line));
        comparison.expect(path + "points", line->points);
    }
}

void compareHub(Comparison& comparison)
{
    const TM::FixtureInfo next = nextUserMatch();
    comparison.expect("next.home", next.homeTeamId);
    comparison.expect("next.visitors", next.awayTeamId);
    comparison.expect("homeFlag.team", next.homeTeamId);
    if (shownNumber("knockout") == 0)
        compareGroup(comparison, "rank");
}

void compareFixtures(Comparison& comparison)
{
    const int team = shownNumber("team");
    runningSeason().resetSearch();
    TM::FixtureInfo fixture;
    for (int row = 0; runningSeason().findNextFixtureOfTeam(team, fixture);)
        if (fixture.played) // a friendly that was dropped has no row
        {
            const auto [home, away] = GUI::FE_shownScore(fixture);
            comparison.expect("r" + std::to_string(row++) + "c2",
                              std::to_string(home) + " - " + std::to_string(away));
        }
}

// Of the finals: each round has its column. The second legs of a round come behind all first ones.
void compareBracket(Comparison& comparison)
{
    constexpr int kRounds = 3;
    std::array<std::array<int, kRounds>, 2> ties{}; // by leg
    for (int position = 0; position < int(runningSeason().fixtureCount()); ++position)
    {
        const TM::Fixture& fixture = runningSeason().at(position);
        const int round = int(TM::TMFE_matchKind(fixture)) - int(MatchType::quarterFinal);
        if (round < 0 || round >= kRounds)
            continue;
        const bool isSecond = fixture.isSecondLeg();
        const std::string cell =
            "cell" + std::to_string(round) + "_" + std::to_string(ties[isSecond][round]++) + ".tie.";
        comparison.expect(cell + "teams.0", isSecond ? fixture.awayTeamId : fixture.homeTeamId);
        comparison.expect(cell + "teams.1", isSecond ? fixture.homeTeamId : fixture.awayTeamId);
        if (!fixture.played || fixture.leg == 1)
            continue;
        comparison.expect(cell + "goals.0",
                          isSecond ? fixture.firstLegHomeGoals + fixture.awayGoals : fixture.homeGoals);
        comparison.expect(cell + "goals.1",
                          isSecond ? fixture.firstLegAwayGoals + fixture.homeGoals : fixture.awayGoals);
        comparison.expect(cell + "winner", int(fixture.winner));
    }
}

// The winner's flag, if people have won. At the end of a league, it is that of their highest side.
void compareEnd(Comparison& comparison)
{
    const int champion = GUI::FE_championOf(runningSeason());
    if (GUI::FE_isUserTeam(champion))
        return comparison.expect("ensign.team", champion);
    constexpr int kLeague = 0;
    if (TM::isLeague(runningSeason().groups()[kLeague].stageType) && runningSeason().groups().size() == 1)
        for (int rank = 0; const auto line = runningSeason().tableRow(kLeague, rank); ++rank)
            if (GUI::FE_isUserTeam(line->teamId))
                return comparison.expect("ensign.team", line->teamId);
}

// The sides' matches and goals are those of the season, and the column by which the table is sorted is in
// order.
void compareStatistics(Comparison& comparison)
{
    std::map<int, std::array<int, 2>> results;
    for (int position = 0; position < int(runningSeason().fixtureCount()); ++position)
    {
        const TM::Fixture& fixture = runningSeason().at(position);
        if (!fixture.played)
            continue;
        for (const auto& [team, goals] :
             {std::pair{fixture.homeTeamId, fixture.homeGoals}, {fixture.awayTeamId, fixture.awayGoals}})
        {
            results[team][0]++;
            results[team][1] += goals;
        }
    }
    const std::string tab = shownText("tab");
    const int column = shownNumber("sorted." + tab), rows = shownNumber("ITEMS");
    const bool isLowestFirst = shownNumber("lowestFirst." + tab) != 0;
    const auto cell = [](int row, int of) { return "r" + std::to_string(row) + "c" + std::to_string(of); };
    if (rows == 0)
        comparison.differences.emplace_back("the statistics are empty");
    for (int row = 0; row < rows; ++row)
    {
        const std::array<int, 2> result = results[shownNumber("teamId" + std::to_string(row))];
        for (const int figure : {0, 1})
            if (tab == "1")
                comparison.expect(cell(row, 1 + figure), result[figure]);
        if (row == 0 || column < shownNumber("texts." + tab))
            continue;
        const int before = shownNumber(cell(row - 1, column)), here = shownNumber(cell(row, column));
        if (isLowestFirst ? before > here : before < here)
            comparison.differences.push_back("column " + std::to_string(column) + " is not sorted");
    }
}

struct ShownMatch
{
    int home = 0, away = 0, ground = 0, side = 0;
    std::set<int> starters; // of the side that people lead
    std::set<int> missing;
};
ShownMatch s_shownMatch;

std::string storedSeasonPath()
{
    return VAR_format("SAVE_FOLDER") + "/season-of-tour.txt";
}

std::string describePresentSeason()
{
    const TM::FixtureInfo next = nextUserMatch();
    std::string text = std::to_string(next.homeTeamId) + " " + std::to_string(next.awayTeamId) + " " +
                       std::to_string(next.schedulePosition);
    for (int position = 0; position < int(runningSeason().fixtureCount()); ++position)
    {
        const TM::Fixture& fixture = runningSeason().at(position);
        if (fixture.played)
            for (const int value : {fixture.homeTeamId, fixture.awayTeamId, fixture.homeGoals,
                                    fixture.awayGoals, fixture.homeShootout, fixture.awayShootout})
                text += " " + std::to_string(value);
    }
    return text;
}

} // namespace

std::vector<std::string> compareSeasonScreen()
{
    Comparison comparison;
    const std::string screen = currentScreen();
    if (!TM::CompetitionControl::get().season())
        return {"no season is open"};
    if (screen == "championship/hub")
        compareHub(comparison);
    else if (screen == "championship/tables")
        compareGroup(comparison, "cell0_0.line");
    else if (screen == "championship/fixtures")
        compareFixtures(comparison);
    else if (screen == "championship/bracket")
        compareBracket(comparison);
    else if (screen == "championship/statistics")
        compareStatistics(comparison);
    else if (screen == "championship/end")
        compareEnd(comparison);
    else
        return {screen + " is no screen of a season"};
    return comparison.differences;
}

void rememberNextMatch()
{
    const int side = shownNumber("next.side");
    s_shownMatch = {
        shownNumber("next.home"), shownNumber("next.visitors"), shownNumber("ground"), side, {}, {}};
    const DB::RowSet1 links =
        DB::Select("teamplayerlinks", {"teamid", side == 0 ? s_shownMatch.home : s_shownMatch.away});
    for (std::size_t row = 0; row < links.Count(); ++row)
        if (links.GetIntByName(row, "position") < kPositionsOnPitch)
            s_shownMatch.starters.insert(links.GetIntByName(row, "playerid"));
    const std::string team = std::to_string(side == 0 ? s_shownMatch.home : s_shownMatch.away);
    const auto ask = [&](const std::string& request)
    { return FEARGS_parse("reply?" + KIVINTEGRATION_getData(request + "?teamid=" + team)); };
    const FeArgs cards = ask("data_team_news_suspensions"), injuries = ask("data_team_news_fitness");
    // Suspensions wait for the next match that counts, and the news name that one.
    const bool isFriendly = TM::isFriendly(nextUserMatch().stageType);
    for (int i = 0; i < FEARGS_getInt(cards, "numSuspensions"); ++i)
        if (!isFriendly && FEARGS_getInt(cards, "isSuspended" + std::to_string(i)))
            s_shownMatch.missing.insert(FEARGS_getInt(cards, "playerid" + std::to_string(i)));
    for (int i = 0; i < FEARGS_getInt(injuries, "numInjuries"); ++i)
        if (FEARGS_getText(injuries, "returndate" + std::to_string(i)) != "-") // he can play
            s_shownMatch.missing.insert(FEARGS_getInt(injuries, "playerid" + std::to_string(i)));
}

int countMissing()
{
    return int(s_shownMatch.missing.size());
}

std::vector<std::string> compareNextMatch()
{
    std::vector<std::string> differences;
    const auto compare = [&](std::string_view name, int wanted)
    {
        if (const int value = factOfMatch(name); value != wanted)
            differences.push_back(std::string(name) + " is " + std::to_string(value) + ", not " +
                                  std::to_string(wanted));
    };
    compare("home", s_shownMatch.home);
    compare("away", s_shownMatch.away);
    compare("ground", s_shownMatch.ground);
    compare("people", s_shownMatch.side == 0);
    compare("awaypeople", s_shownMatch.side == 1);
    compare("ownplays", s_shownMatch.side == 0);
    compare("awayownplays", s_shownMatch.side == 1);
    std::set<int> starters;
    for (const PlayerRef player : match().teams[s_shownMatch.side].onPitch())
        starters.insert(player->id);
    if (starters != s_shownMatch.starters)
        differences.push_back("others play than the squad's starters");
    for (const TeamSheetPlayer& player : TEAMSHEET_get(s_shownMatch.side).listed())
        if (s_shownMatch.missing.contains(player.playerId) &&
            (player.position < kPositionsOnPitch || LINEUP_isOnBench(player.position)))
            differences.push_back(std::string(player.displayName) + " is there, who was missing by the news");
    return differences;
}

std::string lastResultOfPeople()
{
    std::string result;
    for (int position = 0; position < runningSeason().position(); ++position)
        if (const TM::Fixture& fixture = runningSeason().at(position); fixture.isUserFixture())
        {
            const std::string home = std::to_string(fixture.homeGoals),
                              away = std::to_string(fixture.awayGoals);
            result = fixture.homeIsUser ? home + away : away + home;
        }
    return result;
}

void storeSeason()
{
    const std::string text = describePresentSeason();
    FILE_save(storedSeasonPath(), text.data(), text.size());
}

bool isSeasonAsStored()
{
    const auto stored = FILE_readtext(storedSeasonPath());
    return stored && std::string_view(*stored) == describePresentSeason();
}

} // namespace Lab
