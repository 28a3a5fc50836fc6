#include "gui/screens/championship/ticker.h"

#include "db/database.h"
#include "db/select.h"
#include "db/texts.h"
#include "gui/screens/championship/season_replies.h"
#include "tm/control/control.h"
#include "tm/season/match_type.h"

namespace GUI
{

namespace
{

using TM::DateKey;
using TM::Fixture;
using TM::Season;

constexpr std::string_view kGap = "    ";

// Uses the number first and then raises the caller's copy, so the next line gets the following
// one.
void addLine(FeReply& reply, int& line, std::string_view text)
{
    FEREPLY_addIndexedString(reply, "textString", line++, text);
}

std::string fullName(int team)
{
    return FE_seasonTeamName(team, TeamNameForm::full);
}

std::string TMFE_fixtureResultLine(const Fixture& fixture)
{
    constexpr TextId kPenalties{90000870};
    std::string line = std::string(FE_dateText(fixture.date)) + "     " + fullName(fixture.homeTeamId) + " " +
                       std::to_string(fixture.homeGoals) + std::string(kGap) + fullName(fixture.awayTeamId) +
                       " " + std::to_string(fixture.awayGoals);
    // Level shootout goals, as in a match without a shootout, add nothing. A shootout of 4:3 is
    // appended after the score.
    if (fixture.homeShootout != fixture.awayShootout)
        line += std::string(kGap) + FEFMT_langIntInt(kPenalties, fixture.homeShootout, fixture.awayShootout);
    return line;
}

// ---- Groups

bool isTickerGroup(const TM::SeasonGroup& group, MatchType round)
{
    if (group.competitionIndex != 0 || !TM::isLeague(group.stageType))
        return false;
    // During the play-offs the qualifying groups are still the ones to show.
    if (round == MatchType::qualifier || round == MatchType::playOff)
        return group.round == TM::Round::qualifying;
    // Relies on the order of MatchType: the rounds from finalGroup to none show the groups of the
    // finals, and any other round shows no group.
    return round >= MatchType::finalGroup && round <= MatchType::none &&
           group.round == TM::Round::finalGroups;
}

// The qualifying groups have numbers, those of the finals letters.
void addGroups(Season& season, FeReply& reply, int& line)
{
    constexpr TextId kGroup{8537}, kPoints{9154};
    const MatchType round = TM::TMFE_currentRoundType();
    // Counts only the groups that are shown, so hidden ones leave no gap in the numbers or
    // letters.
    int label = 0;
    for (std::size_t index = 0; index < season.groups().size(); ++index)
    {
        const TM::SeasonGroup& group = season.groups()[index];
        if (!isTickerGroup(group, round))
            continue;
        // The third shown group, with label 2, is "C" in the finals and "3" in the qualifying.
        const std::string name = group.round == TM::Round::finalGroups ? std::string(1, char('A' + label))
                                                                       : std::to_string(label + 1);
        ++label;
        // A whole group makes one line: its name, then short name and points of each team by rank.
        std::string text = std::string(FEFMT_langString(kGroup, name)) + std::string(kGap);
        for (int rank = 0; rank < int(group.teamCount()); ++rank)
            if (const auto row = season.tableRow(int(index), rank))
                text += std::string(FE_seasonTeamName(row->teamId, TeamNameForm::letters3)) + " " +
                        std::to_string(row->points) + " " + std::string(DB::GetLocalizedText(kPoints)) +
                        std::string(kGap);
        addLine(reply, line, text);
    }
}

// ---- Matches

DateKey today(const Season& season)
{
    // Brought to the same form as Fixture::matchDay, so that the two can be compared.
    return TM::matchDayOf(TM::dateKey(season.today()));
}

void addFixturesOfDay(Season& season, FeReply& reply, int& line)
{
    // The search goes on from where it last stood, so without this a second walk could pass over
    // fixtures.
    season.resetSearch();
    for (TM::FixtureInfo fixture; season.findNextFixtureOfDay(today(season), fixture);)
        addLine(reply, line,
                std::string(FE_dateText(fixture.date)) + std::string(kGap) +
                    std::string(DB::FormatLocalizedText2(TextId{2009}, fullName(fixture.homeTeamId),
                                                         fullName(fixture.awayTeamId))));
}

// Adds the played matches of one day, except the one given as without, which may be null.
void TMFE_addDayResults(Season& season, FeReply& reply, int& line, DateKey day, const Fixture* without)
{
    season.resetSearch();
    // The search fills an object of its own, so the user's match is recognised by its place in the
    // schedule and not by its address.
    for (TM::FixtureInfo fixture; season.findNextFixtureOfDay(day, fixture);)
        if (fixture.played && !(without && without->schedulePosition == fixture.schedulePosition))
            addLine(reply, line, TMFE_fixtureResultLine(fixture));
}

void addResults(Season& season, FeReply& reply, int& line)
{
    const DateKey present = today(season);
    // Starts as today: if nothing was played on an earlier day, the first call below covers today
    // and the second is left out, so no result appears twice.
    DateKey previous = present;
    const Fixture* ofUser = nullptr;
    // Later fixtures overwrite earlier ones. With matches played on days 3, 5 and today, previous
    // ends as day 5, and ofUser is the last played user's match in the schedule.
    for (int position = 0; position < int(season.fixtureCount()); ++position)
    {
        const Fixture& fixture = season.at(position);
        if (!fixture.played)
            continue;
        if (fixture.isUserFixture())
            ofUser = &fixture;
        if (fixture.matchDay() < present)
            previous = fixture.matchDay();
    }
    FEREPLY_addIndexedString(reply, "textString", 0,
                             ofUser ? TMFE_fixtureResultLine(*ofUser) : std::string());
    TMFE_addDayResults(season, reply, line, previous, ofUser);
    if (previous != present)
        TMFE_addDayResults(season, reply, line, present, ofUser);
}

// ---- Scorers

void addScorers(FeReply& reply, int& line)
{
    constexpr std::size_t kNamed = 3;
    const DB::Table& statistics = DB::OpenTable("playerstats");
    const std::size_t player = statistics.GetColumn("playerid"), goals = statistics.GetColumn("goals");
    // The goals come first in the pair, and players without a goal are not collected.
    std::vector<std::pair<int, int>> scorers; // goals and player ids
    for (std::uint32_t row = 0; row < statistics.Count(); ++row)
        if (const int scored = statistics.ReadIntColumn(row, goals); scored > 0)
            scorers.emplace_back(scored, statistics.ReadIntColumn(row, player));
    // With fewer than three scorers the end is that of the list, so the sort and the loop stay
    // inside it.
    const auto end = scorers.begin() + std::ptrdiff_t(std::min(kNamed, scorers.size()));
    // Puts just the leading scorers in order. Of two players with 5 goals, ids 30 and 12, the one
    // with id 12 comes first.
    std::ranges::partial_sort(scorers, end,
                              [](const auto& a, const auto& b)
                              { return a.first != b.first ? a.first > b.first : a.second < b.second; });
    std::string text;
    // Names are looked up here, after the choice, so at most three queries are made.
    for (auto scorer = scorers.begin(); scorer != end; ++scorer)
        text +=
            std::string(text.empty() ? "" : ",   ") +
            std::string(DB::Select("players", {"playerid", scorer->second}).GetFirstStringByName("_name")) +
            "  " + std::to_string(scorer->first);
    // As long as nobody has scored, no line is added and the number does not move.
    if (!text.empty())
        addLine(reply, line, std::string(DB::GetLocalizedText(TextId{12132})) + "  -  " + text);
}

} // namespace

void TMFE_addTickerLines(TickerTopic topic, FeReply& reply, int& line)
{
    Season* const season = TM::CompetitionControl::get().season();
    // Without a season neither the reply nor the line number changes, not even for the scorers,
    // who are read from the database.
    if (!season)
        return;
    switch (topic)
    {
    case TickerTopic::groups:
        return addGroups(*season, reply, line);
    case TickerTopic::fixtures:
        return addFixturesOfDay(*season, reply, line);
    case TickerTopic::results:
        return addResults(*season, reply, line);
    case TickerTopic::scorers:
        return addScorers(reply, line);
    }
}

} // namespace GUI
