/*
 * Carries a finished or abandoned match back into the competition. returnToCompetition() asks for
 * the next fixture again, which is still the one just played because the season hasn't recorded it
 * yet. It serves suspensions, sends a report on each listed player and on the teams to the
 * statistics, and then either records the score or has the season forfeit the match. Real goals
 * come from the match itself, while the reports on teams use countedGoals(), which replaces the
 * score after a forfeit.
 */
#include "tm/bridge/competition_result.h"

#include "db/derived.h"
#include "match/core/match.h"
#include "match/line_up/sheet.h"
#include "match/rules/state.h"
#include "shell/state.h"
#include "tm/bridge/match_set_up.h"
#include "tm/bridge/results.h"
#include "tm/control/control.h"
#include "tm/control/team_select.h"
#include "tm/people/injuries.h"
#include "tm/people/match_rating.h"
#include "tm/people/morale.h"
#include "tm/people/news.h"
#include "tm/people/statistics.h"
#include "tm/season/match_type.h"

namespace TM
{

// Gives both sides the forfeit score and then takes it from the loser, who must be 0 or 1. With
// loser 1, the home side gets kForfeitGoals and the away side 0.
std::array<int, 2> goalsAfterForfeit(int loser)
{
    std::array goals{Season::kForfeitGoals, Season::kForfeitGoals};
    goals[std::size_t(loser)] = 0;
    return goals;
}

// Returns the side that has lost because its user left the match.
static int forfeitingSide(const FixtureInfo& fixture)
{
    // With two users, the one who left loses. With a single user, that user's side loses no matter
    // which side left.
    if (fixture.homeIsUser && fixture.awayIsUser)
        return exitSide;
    return fixture.homeIsUser ? 0 : 1;
}

// Returns the score that counts for tables, statistics and profiles, which differs from the real one if a
// side forfeited.
static std::array<int, 2> countedGoals(const FixtureInfo& fixture)
{
    return BE_exitReason == ExitReason::matchOver ? RULES_getGoalsInPlay()
                                                  : goalsAfterForfeit(forfeitingSide(fixture));
}

// Tells whether the people on this side have given the match up and win by it, as opponents of the side that
// they lead in the season.
static bool winsByLeaving(int side, const FixtureInfo& fixture)
{
    // Can't be true if both sides have users, as forfeitingSide() then returns exitSide itself.
    return BE_exitReason != ExitReason::matchOver && side == exitSide && side != forfeitingSide(fixture);
}

static void copyScore(FixtureInfo& fixture)
{
    const auto [homeGoals, awayGoals] = RULES_getGoalsInPlay();
    fixture.homeGoals = homeGoals;
    fixture.awayGoals = awayGoals;
    // True only if a third period was started and the score isn't level. After 1-1 and a shootout
    // it stays false, and the shootout goals tell who won.
    fixture.extraGoal = match().statistics.periodsStarted > 2 && homeGoals != awayGoals;
    fixture.homeShootout = match().shootout.goals[0];
    fixture.awayShootout = match().shootout.goals[1];
}

// Adds the result, the rating and the playing time to the stored morale, or to 75 for a player
// without a row. A win, a rating of 8 and some minutes give 75 + 5 + 2 + 5 = 87; a defeat with a
// rating of 5 gives 75 - 5 - 2 + 5 = 73. The lead comes from the goals in the match statistics,
// not from countedGoals(), so a forfeit doesn't change it.
static int moraleAfterMatch(int side, const MatchPlayerReport& report)
{
    constexpr int startingMorale = 75, swing = 5;
    const auto& teams = match().statistics.teams;
    const int lead = teams[side].goals - teams[1 - side].goals;
    const auto statistics = DB::FindRecord("playerstats", "playerid", report.playerId);
    int morale = statistics ? statistics->Int("playermorale") : startingMorale;
    morale += lead > 0 ? swing : lead < 0 ? -swing : 0;
    const int rating = report.matchRating;
    morale += rating == 10 ? 5 : rating == 9 ? 3 : rating >= 7 ? 2 : rating >= 4 ? -2 : -5;
    morale += report.minutes ? swing : -swing;
    return std::clamp(morale, 0, 100);
}

static int tacklesWon(int side, int place)
{
    const auto& log = match().statistics.tackles;
    // Only the first count entries of the log are in use. The place must be the player's index in
    // the team sheet, as the entries don't hold his id.
    return int(std::ranges::count_if(
        std::span(log.entries).first(std::size_t(log.count)), [&](const TackleEntry& one)
        { return one.team == side && one.sheetIndex == place && one.kind == TackleKind::won; }));
}

// True for the player who came on as well as for the one who went off.
static bool wasSubstituted(int playerId)
{
    const auto& log = match().statistics.substitutions;
    return std::ranges::any_of(std::span(log.entries).first(std::size_t(log.count)),
                               [&](const SubstitutionEntry& one)
                               { return one.inId == playerId || one.outId == playerId; });
}

static void addInjury(int side, const TeamSheetPlayer& player, const PlayerStatistics& statistics,
                      MatchPlayerReport& report)
{
    // Without an injury, the report keeps its initial injury fields and no news is posted.
    if (statistics.injuryDays <= 0)
        return;
    const bool keeper = TEAMSHEET_getRoleCode(side, player.playerId) == 0;
    // The result of one roll goes to both the report and the news, so that they name the same
    // injury and the same number of days.
    const InjuryRoll injury = rollMatchInjury(statistics.injuryKind, keeper, statistics.injuryDays);
    report.injuryType = injury.injuryType;
    report.injuryDaysOut = injury.daysOut;
    Event::get().postInjuryNews(player.playerId, TEAMSHEET_get(side).teamId, injury);
}

// Builds the report in stages, as later values need earlier ones: the clean sheet and the rating
// need the minutes, and the morale needs the minutes and the rating. The report is handed on only
// when it is complete.
static void updatePlayerAfterMatch(int side, int place)
{
    const TeamSheetPlayer& player = TEAMSHEET_get(side).players[place];
    const PlayerStatistics& statistics = match().statistics.teams[side].players[place];
    // Fatigue is the inverse of fitness in percent: a fitness of 0.75 gives 25. The clamp keeps it
    // within 0 to 100 if fitness leaves the range from 0 to 1.
    MatchPlayerReport report{.playerId = player.playerId,
                             .minutes = minutesPlayed(side, place),
                             .substituted = wasSubstituted(player.playerId),
                             .goals = statistics.goals,
                             .assists = statistics.assists,
                             .shots = statistics.shots,
                             .shotsOnTarget = statistics.shotsOnTarget,
                             .passAttempts = statistics.passesAttempted,
                             .successfulPasses = statistics.passesCompleted,
                             .attemptedTackles = statistics.countedTackles,
                             .successfulTackles = tacklesWon(side, place),
                             .yellowCard = (statistics.cards & kCardBooked) != 0,
                             .redCard = (statistics.cards & kCardSentOff) != 0,
                             .fatigue = std::clamp(100 - int(statistics.fitness * 100), 0, 100),
                             .manOfTheMatch = match().statistics.best.playerId == player.playerId,
                             .goalsConceded = statistics.goalsConceded,
                             .saves = statistics.saves};
    // Role code 0 is the goalkeeper, so only a keeper who has played can have a clean sheet.
    report.cleanSheet =
        TEAMSHEET_getRoleCode(side, player.playerId) == 0 && report.minutes && statistics.goalsConceded == 0;
    addInjury(side, player, statistics, report);
    if (report.minutes)
        report.matchRating =
            averageMatchRating(player.playerId, playerMatchRating(side, place, report, statistics));
    report.morale = moraleAfterMatch(side, report);
    updatePlayerStats(report);
    recordManOfTheMatch(report);
}

// The players are updated after every match, but the teams and profiles only if the competition
// counts: competition 0 in any mode, and all competitions in the three modes named here.
static void updatePeople(const FixtureInfo& fixture)
{
    const bool league = fixture.competitionIndex == 0;
    const CompetitionMode mode = CompetitionControl::get().mode();
    const bool counts = league || mode == CompetitionMode::tournament || mode == CompetitionMode::custom ||
                        mode == CompetitionMode::quor;
    for (const int side : {0, 1})
    {
        for (int place = 0; place < TEAMSHEET_get(side).playerCount; place++)
            updatePlayerAfterMatch(side, place);
        if (!counts)
            continue;
        const std::array goals = countedGoals(fixture);
        // The result is the winning side's number, or kDraw: 2-1 gives 0 and 1-2 gives 1.
        MatchTeamReport report =
            teamMatchReport(side, goals[0] == goals[1] ? kDraw : goals[1] > goals[0], goals);
        report.possession = averagePossession(report.teamId, STATS_getPossessionPercent(side));
        updateTeamStats(report);
        // The team's statistics are updated even here; only the profiles of people who win by
        // leaving miss the match.
        if (!winsByLeaving(side, fixture))
            addToProfiles(side, report);
    }
}

void returnToCompetition()
{
    CompetitionControl& control = CompetitionControl::get();
    Season* const season = control.season();
    FixtureInfo fixture;
    if (!season || control.nextFixture(fixture) != Advance::userMatch)
        return;
    // Suspensions are served before updatePeople() reports the cards of this match.
    if (!(TMFE_isQuorMode() && isFriendly(fixture.stageType)))
        for (const int team : {fixture.homeTeamId, fixture.awayTeamId})
            serveSuspensions(team);
    updatePeople(fixture); // must come before the season moves on to the next date, when players recover
    if (BE_exitReason == ExitReason::matchOver)
    {
        // The score is copied only for a match played to its end. After a forfeit the season needs
        // just the losing side.
        copyScore(fixture);
        season->recordUserResult(fixture);
    }
    else
        season->forfeitNext(forfeitingSide(fixture));
    // The fixture is a local copy from before the season was updated, so this is still the date of
    // the match just played.
    moraleMatchEnd(fixture.date);
}

} // namespace TM
