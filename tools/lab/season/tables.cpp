/*
 * Writes the season to standard output as plain text: tables, knock-out results, scorers, one
 * team's matches and its news. Small helpers turn ids, dates and fixtures into strings, which the
 * print functions set in columns. Tables and knock-outs read the shared season, scorers the
 * database, and news the game's event and morale state, so they show how things stand at the time
 * of the call. The followed matches are handed in with the run that gathered them.
 */
#include "lab/season/tables.h"

#include "db/select.h"
#include "shell/requests/arguments.h"
#include "system/text.h"
#include "tm/people/lookups.h"
#include "tm/people/morale.h"
#include "tm/people/news.h"

namespace Lab
{

std::string teamName(int teamId)
{
    const std::string name = TM::teamShortName(teamId);
    return name.empty() ? "-" : name;
}

std::string padded(std::string text, std::size_t width)
{
    // Counts characters after widening, since an accented letter may take more bytes than columns.
    // The min keeps the unsigned subtraction from wrapping: 18 characters at width 15 get no
    // blanks and are not cut.
    const std::size_t length = System::VornString::toWide(text).size();
    return text.append(width - std::min(width, length), ' ');
}

// "Spain 2-1 Italy", with what it took.
static std::string resultText(const TM::Fixture& fixture, std::size_t homeWidth = 0)
{
    std::string text = padded(teamName(fixture.homeTeamId), homeWidth) + " " +
                       std::to_string(fixture.homeGoals) + "-" + std::to_string(fixture.awayGoals) + " " +
                       teamName(fixture.awayTeamId);
    if (fixture.extraGoal)
        text += ", after extra time";
    // Equal counts, 0-0 included, mean that no shoot-out decided the match.
    if (fixture.homeShootout != fixture.awayShootout)
        text += ", " + std::to_string(fixture.homeShootout) + "-" + std::to_string(fixture.awayShootout) +
                " on penalties";
    return text;
}

static std::string dateText(const TM::SeasonDate& date)
{
    constexpr const char* months[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                      "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
    char text[32];
    // Days and months count from zero and years from kFirstYear: day 0 of month 5 prints as " 1
    // Jun". The month must lie in 0 to 11, as it indexes the array.
    std::snprintf(text, sizeof text, "%2d %s %d", date.day + 1, months[date.month],
                  TM::kFirstYear + date.year);
    return text;
}

// The championship's groups have numbers in qualifying and letters in the final tournament.
static std::string groupName(const TM::SeasonGroup& group)
{
    constexpr int firstFinalGroup = 60, firstCustomGroup = 100;
    const int number = group.groupNumber;
    // The highest range is tested first, since 100 and above would also pass the test for the
    // finals. So 102 gives "Group 3", 61 gives "Finals, group B" and 4 gives "Group 5", or
    // "League" in a league stage.
    if (number >= firstCustomGroup)
        return "Group " + std::to_string(number - firstCustomGroup + 1);
    if (number >= firstFinalGroup)
        return std::string("Finals, group ") + char('A' + number - firstFinalGroup);
    return group.stageType == TM::StageType::league ? "League" : "Group " + std::to_string(number + 1);
}

void printTables(int competition)
{
    for (std::size_t index = 0; index < season().groups().size(); index++)
    {
        const TM::SeasonGroup& group = season().groups()[index];
        if (group.competitionIndex != competition || !TM::isLeague(group.stageType))
            continue;
        // The 24 characters of the heading equal the rank, star, blank and 20 for the name in the
        // rows below, so change both together.
        std::printf("\n%-24s  P  W  D  L   F  A  Pts\n", groupName(group).c_str());
        for (int rank = 0; rank < int(group.teamCount()); rank++)
            if (const auto line = season().tableRow(int(index), rank))
            {
                // The star belongs to the rank and not to the team: it marks places listed in the
                // group's qualifiers, which count from zero like rank.
                const bool through = std::ranges::count(group.qualifiers, rank, &TM::Qualifier::rank) > 0;
                std::printf("%2d%c %-20s %2d %2d %2d %2d  %2d %2d  %3d\n", rank + 1, through ? '*' : ' ',
                            teamName(line->teamId).c_str(), line->played, line->wins, line->draws,
                            line->losses, line->goalsFor, line->goalsAgainst, line->points);
            }
    }
}

void printKnockouts(int competition)
{
    // Printed in this order. finalGroups can be called "Round of 16" because the isKnockout test
    // below leaves out group matches.
    constexpr std::pair<TM::Round, const char*> rounds[] = {{TM::Round::playOffs, "Play-offs"},
                                                            {TM::Round::finalGroups, "Round of 16"},
                                                            {TM::Round::quarterFinals, "Quarter-finals"},
                                                            {TM::Round::semiFinals, "Semi-finals"},
                                                            {TM::Round::final, "Final"}};
    for (const auto& [round, name] : rounds)
    {
        bool first = true;
        for (int position = 0; position < int(season().fixtureCount()); position++)
        {
            const TM::Fixture& fixture = season().at(position);
            if (fixture.competitionIndex != competition || fixture.round != round ||
                !TM::isKnockout(fixture.stageType) || !fixture.played)
                continue;
            // True just once a round, so the heading precedes the first match found and a round
            // without played matches prints nothing.
            if (std::exchange(first, false))
                std::printf("\n%s\n", name);
            std::printf("  %s  %s\n", dateText(fixture.date).c_str(), resultText(fixture, 15).c_str());
        }
    }
}

void printTopScorers(std::size_t count)
{
    // Run on the spot, so that the rows can be sorted and then stay const. The loop below relies
    // on the order, as it takes the first rows for the best scorers.
    const DB::RowSet players = [&]
    {
        DB::RowSet rows = DB::Query3::Run(
            DB::MakeQuery2Args(DB::Selection::AllRows("playerstats"), "players", "teamplayerlinks"));
        rows.SortBy(DB::RowSet::Order::highestFirst, "goals");
        return rows;
    }();
    std::printf("\nTop scorers                             Goals  Assists  Matches\n");
    for (std::size_t row = 0; row < std::min(count, players.Count()); row++)
        std::printf("  %s %s %5d  %7d  %7d\n", padded(players.GetStringByName(row, "_name"), 20).c_str(),
                    padded(teamName(players.GetIntByName(row, "teamid")), 16).c_str(),
                    players.GetIntByName(row, "goals"), players.GetIntByName(row, "assists"),
                    players.GetIntByName(row, "gamesplayed"));
}

void printFollowedMatches(const CompetitionRun& run, int team)
{
    std::printf("\nThe way of %s\n", teamName(team).c_str());
    for (const FollowedMatch& match : run.matches())
    {
        const TM::Fixture& fixture = match.fixture;
        std::printf("  %s  %s\n", dateText(fixture.date).c_str(), resultText(fixture).c_str());
        if (!match.missing.empty())
        {
            std::printf("               without");
            for (std::size_t i = 0; i < match.missing.size(); i++)
                std::printf("%s %s", i ? "," : "", match.missing[i].c_str());
            std::printf("\n");
        }
    }
}

void printNews(int team)
{
    std::printf("\nNews\n");
    for (const TM::NewsEntry& entry : TM::Event::get().injuryNews.entries)
        std::printf("  %s\n", entry.text.c_str());
    FeReply reply;
    TM::worldEventsReport(team, reply);
    // With "news?" in front, the reply parses like the arguments of a request. Its entries are
    // numbered from zero, as in playername0 and event0.
    const FeArgs news = FEARGS_parse("news?" + reply);
    for (int i = 0; i < FEARGS_getInt(news, "numplayers"); i++)
        std::printf("  %s: %s\n", FEARGS_getString(news, "playername" + std::to_string(i)),
                    FEARGS_getString(news, "event" + std::to_string(i)));
    const TM::Morale& morale = TM::Morale::get();
    const auto own = std::ranges::find(morale.teams, team, &TM::MoraleTeam::teamId);
    if (own == morale.teams.end())
        return;
    int sum = 0, players = 0;
    // Slots without a positive id must stay out of both the sum and the count, or they would
    // distort the average.
    for (std::size_t i = 0; i < own->players.size(); i++)
        if (own->players[i].playerId > 0)
        {
            sum += own->latestMorale(i);
            players++;
        }
    // Whole-number division: 250 over 4 players gives 62, and a squad without players gives 0
    // instead of dividing by zero. The history is taken to hold one entry more than the matches,
    // so a length of 4 prints as 3.
    std::printf("  Morale in the squad: %d of %d after %d matches\n", players ? sum / players : 0,
                TM::kMostMorale, own->historyLength - 1);
}

} // namespace Lab
