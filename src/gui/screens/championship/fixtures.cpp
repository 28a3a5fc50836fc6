// The handlers of the fixtures' screen: days, matches of a team or of a day, the opponents of friendlies, and
// simulating up to a later match.

#include "db/select.h"
#include "db/texts.h"
#include "gui/screens/championship/season_replies.h"
#include "tm/control/control.h"
#include "tm/control/season_file.h"
#include "tm/modes/quor.h"
#include "tm/season/match_type.h"

namespace
{

using TM::CompetitionControl;
using TM::FixtureInfo;
using TM::Season;

// ---- Lists of matches

void addMatch(FeReply& reply, int number, const FixtureInfo& fixture)
{
    const auto [home, away] = GUI::FE_shownScore(fixture);
    FEREPLY_addIndexedString(reply, "matchDate", number, GUI::FE_dateText(fixture.date));
    FEREPLY_addIndexedInt(reply, "matchDateId", number, fixture.matchDay());
    FEREPLY_addIndexedInt(reply, "matchType", number, int(TM::TMFE_matchKind(fixture)));
    FEREPLY_addIndexedInt(reply, "matchHome", number, fixture.homeTeamId);
    FEREPLY_addIndexedInt(reply, "matchAway", number, fixture.awayTeamId);
    FEREPLY_addIndexedString(reply, "matchHomeName", number,
                             GUI::FE_seasonTeamName(fixture.homeTeamId, TeamNameForm::letters3));
    FEREPLY_addIndexedString(reply, "matchAwayName", number,
                             GUI::FE_seasonTeamName(fixture.awayTeamId, TeamNameForm::letters3));
    FEREPLY_addIndexedString(reply, "matchResult", number,
                             fixture.played ? FEFMT_langIntInt(TextId{1190}, home, away)
                                            : System::VornString("-"));
    FEREPLY_addIndexedString(reply, "matchScore", number,
                             FEFMT_langIntInt(TextId{1190}, fixture.homeGoals, fixture.awayGoals));
    FEREPLY_addIndexedString(reply, "matchShootout", number, GUI::FE_shootoutText(fixture));
    FEREPLY_addIndexedBool(reply, "matchPlayed", number, fixture.played);
    FEREPLY_addIndexedInt(reply, "matchNumber", number, fixture.schedulePosition);
}

FeReply answerMatches(auto findNext)
{
    constexpr std::size_t kUsualLength = 5000;
    FeReply reply;
    reply.reserve(kUsualLength);
    int count = 0;
    if (Season* const season = CompetitionControl::get().season())
    {
        season->resetSearch();
        for (FixtureInfo fixture; findNext(*season, fixture);)
            addMatch(reply, count++, fixture);
    }
    FEREPLY_addInt(reply, "numFixtures", count);
    return reply;
}

bool isIn(const TM::Fixture& fixture, int team)
{
    return fixture.homeTeamId == team || fixture.awayTeamId == team;
}

// Returns whether the team has a match on that day. A friendly without an opponent doesn't count.
bool isBusy(const Season& season, int team, TM::DateKey day)
{
    for (int position = 0; position < int(season.fixtureCount()); ++position)
        if (const TM::Fixture& fixture = season.at(position);
            fixture.matchDay() == day && fixture.hasBothTeams() && isIn(fixture, team))
            return true;
    return false;
}

// Leaves out the team's friendly without an opponent if somebody else has chosen the team for his own.
FeReply answerMatchesOfTeam(const FeArgs& arguments)
{
    const int team = FEARGS_getInt(arguments, "teamId");
    return answerMatches(
        [&](Season& season, FixtureInfo& fixture)
        {
            while (season.findNextFixtureOfTeam(team, fixture))
                if (fixture.hasBothTeams() || !isBusy(season, team, fixture.matchDay()))
                    return true;
            return false;
        });
}

FeReply answerMatchesOfDay(const FeArgs& arguments)
{
    const TM::DateKey day = TM::matchDayOf(FEARGS_getInt(arguments, "date"));
    return answerMatches([&](Season& season, FixtureInfo& fixture)
                         { return season.findNextFixtureOfDay(day, fixture); });
}

// ---- Days

FeReply answerDays(const FeArgs&)
{
    FeReply reply;
    int count = 0;
    if (Season* const season = CompetitionControl::get().season())
    {
        season->resetSearch();
        FixtureInfo first;
        while (const std::optional<TM::DateKey> day = season->nextDay(first))
        {
            FEREPLY_addIndexedInt(reply, "fixtureDay", count, first.date.day);
            FEREPLY_addIndexedInt(reply, "fixtureMonth", count, first.date.month);
            FEREPLY_addIndexedInt(reply, "fixtureYear", count, first.date.year);
            FEREPLY_addIndexedInt(reply, "fixtureId", count++, *day);
        }
    }
    FEREPLY_addInt(reply, "numDates", count);
    return reply;
}

FeReply answerDateOfKey(const FeArgs& arguments)
{
    TM::SeasonDate date = TM::dateOf(FEARGS_getInt(arguments, "dateId"));
    date.year = std::int8_t(date.year); // the value may have further bits, which have no meaning
    FeReply reply;
    FEREPLY_addString(reply, "date", GUI::FE_dateText(date));
    return reply;
}

FeReply answerDayOfNextMatch(const FeArgs&)
{
    FixtureInfo next;
    return FEREPLY_withInt("date", TM::TMFE_nextUserFixture(next) ? next.matchDay() : 0);
}

// ---- Places in the schedule

// The next match of people behind the named one, or the match after the next friendly.
FeReply answerNextIndex(const FeArgs& arguments)
{
    const Season* const season = CompetitionControl::get().season();
    const int last = season ? int(season->fixtureCount()) - 1 : -1;
    const int start = std::clamp(FEARGS_getInt(arguments, "matchNumber"), -1, last);
    if (last < 0)
        return FEREPLY_withInt("matchIndex", 0);
    int position = start + 1;
    while (position <= last && !season->at(position).isUserFixture() &&
           !TM::isFriendly(season->at(position).stageType))
        ++position;
    position = std::min(position, last);
    return FEREPLY_withInt("matchIndex", position + !season->at(position).isUserFixture());
}

FeReply answerLastIndex(const FeArgs&)
{
    const Season* const season = CompetitionControl::get().season();
    FixtureInfo current;
    if (season && season->currentFixture(current))
        return FEREPLY_withInt("matchIndex", current.schedulePosition);
    return FEREPLY_withInt("matchIndex", season ? int(season->fixtureCount()) - 1 : 0);
}

// Plays one match: the movie shows its result and asks again.
FeReply simulateOneMatch(const FeArgs& arguments)
{
    Season* const season = CompetitionControl::get().season();
    const int team = FEARGS_getInt(arguments, "teamId");
    FixtureInfo played;
    const bool more = season && season->playNext(FEARGS_getIntOr(arguments, "matchNumber", -1), played);
    if (more)
        TM::noteSeasonChange();
    FeReply reply;
    FEREPLY_addBool(reply, "hasMore", more);
    FEREPLY_addBool(reply, "update",
                    played.valid && (played.homeTeamId == team || played.awayTeamId == team));
    return reply;
}

// ---- Friendlies whose opponent is chosen

// Returns whether the team can be chosen as the opponent: it must be from another group and not scheduled to
// meet the user's team anyway, and both must be free on that day. Sides that other people lead can be chosen,
// too.
bool canBeOpponent(const Season& season, int user, TM::DateKey day, int team)
{
    const TM::Quor& quor = TM::Quor::get();
    if (team == user || quor.findGroupOfTeam(team) == quor.findGroupOfTeam(user) ||
        isBusy(season, user, day) || isBusy(season, team, day))
        return false;
    for (int position = 0; position < int(season.fixtureCount()); ++position)
        if (isIn(season.at(position), team) && isIn(season.at(position), user))
            return false;
    return true;
}

FeReply answerOpponents(const FeArgs& arguments)
{
    const int user = FEARGS_getInt(arguments, "teamId");
    const TM::DateKey day = TM::matchDayOf(FEARGS_getInt(arguments, "gameDateCode"));
    FeReply reply;
    int count = 0;
    if (const Season* const season = CompetitionControl::get().season())
    {
        const DB::RowSet1 teams = DB::SelectSorted("teams", "_teamname15");
        for (std::size_t row = 0; row < teams.Count(); ++row)
            if (const int team = teams.GetIntByName(row, "teamid"); canBeOpponent(*season, user, day, team))
            {
                FEREPLY_addIndexedInt(reply, "teamId", count, team);
                FEREPLY_addIndexedString(reply, "teamName", count++,
                                         teamNameReference(team, TeamNameForm::full));
            }
    }
    FEREPLY_addInt(reply, "numTeams", count);
    return reply;
}

void setOpponent(const FeArgs& arguments)
{
    const Season* const season = CompetitionControl::get().season();
    const int position = FEARGS_getIntOr(arguments, "gameNumber", -1),
              team = FEARGS_getInt(arguments, "teamId");
    if (!season || position < season->position() || position >= int(season->fixtureCount()) ||
        DB::Select("teams", {"teamid", team}).Count() == 0)
        return;
    const TM::Fixture& fixture = season->at(position);
    const int user = std::max(fixture.homeTeamId, fixture.awayTeamId);
    if (TM::TMFE_matchKind(fixture) == MatchType::openFriendly && GUI::FE_isUserTeam(user) &&
        canBeOpponent(*season, user, fixture.matchDay(), team))
        CompetitionControl::get().placeTeam(team, position);
}

const DataHandler kMatchesOfTeam("get_match_list", answerMatchesOfTeam);
const DataHandler kMatchesOfDay("get_fixtures_on_date", answerMatchesOfDay);
const DataHandler kDays("get_fixture_date_list", answerDays);
const DataHandler kDateOfKey("make_date", answerDateOfKey);
const DataHandler kDayOfNextMatch("get_current_date", answerDayOfNextMatch);
const DataHandler kTypeOfNextMatch("get_current_user_match_type",
                                   [](const FeArgs&) {
                                       return FEREPLY_withInt("matchType", int(TM::TMFE_currentMatchType()));
                                   });
const DataHandler kNextIndex("get_next_user_index", answerNextIndex);
const DataHandler kLastIndex("get_last_match_index", answerLastIndex);
const DataHandler kSimulateOne("simulate_to_match_number", simulateOneMatch);
const DataHandler kOpponents("get_country_list", answerOpponents);
const CommandHandler kSetOpponent("set_fixture_opponent", setOpponent);

} // namespace
