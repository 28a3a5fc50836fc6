// The handlers that take a competition from one match of people to the next: what the match before has
// changed, who plays next, and how the season gets there without playing it.

#include "gui/screens/championship/season_replies.h"
#include "shell/jobs.h"
#include "tm/control/control.h"
#include "tm/control/season_file.h"
#include "tm/control/team_select.h"
#include "tm/season/match_type.h"

namespace
{

using TM::Advance;
using TM::CompetitionControl;
using TM::FixtureInfo;
using TM::Season;

// ---- After a match

// What a report says of the season as a whole. The championship and other tournaments count differently.
struct SeasonStates
{
    // The numbers go out as "tournamentState". They can only be read together with the kind of
    // season: 3 is a loss in the championship and a win in the other tournaments.
    int goesOn, lost, won;
};
constexpr SeasonStates kChampionshipStates{0, 3, 4}, kTournamentStates{0, 2, 3};

// Reports the teams of people that are out, once each.
void addEliminated(FeReply& reply)
{
    // Takes the list and leaves an empty one behind in the same step, so the next report does not
    // name these teams again.
    const std::vector<int> teams = std::exchange(TM::QuorUserStatus::get().teams, {});
    FEREPLY_addInt(reply, "numEliminated", int(teams.size()));
    for (std::size_t i = 0; i < teams.size(); ++i)
        FEREPLY_addIndexedInt(reply, "eliminated", int(i), teams[i]);
}

// Used by both kinds of season, which differ only in the numbers passed in. While matches remain,
// or without a season, the state stays goesOn.
FeReply reportSeason(const SeasonStates& states)
{
    CompetitionControl& control = CompetitionControl::get();
    FixtureInfo next;
    // What this call returns decides the rest of the report: the end of the season, or a side with
    // too few players.
    const Advance reached = control.nextFixture(next);
    Season* const season = control.season();
    FeReply reply;
    int state = states.goesOn;
    if (season && reached == Advance::seasonOver)
    {
        // At the end, the people's teams of the last stage that did not become champion are out as
        // well, and are added to the teams noted before.
        const int champion = GUI::FE_championOf(*season);
        if (const TM::SeasonGroup* const last = GUI::FE_lastStage(*season))
            for (const int team : last->teamIds)
                if (team != champion && GUI::FE_isUserTeam(team))
                    TM::QuorUserStatus::get().add(team);
        // Won means that a team of people is champion, whichever of them it is.
        state = GUI::FE_isUserTeam(champion) ? states.won : states.lost;
        if (state == states.won && !TM::TMFE_isQuorMode())
            FEREPLY_addInt(reply, "winningTeamId", champion);
    }
    // Has to come after the block above, since it empties the list; a team added later would only
    // be named by the next report.
    addEliminated(reply);
    FEREPLY_addInt(reply, "tournamentState", state);
    // 0 stands for the home side and 1 for the away side. The key is missing altogether if both
    // sides can play, so its absence has to be told apart from 0.
    if (reached == Advance::homeTooFew || reached == Advance::awayTooFew)
        FEREPLY_addInt(reply, "forfeit", reached == Advance::awayTooFew);
    return reply;
}

// The side that is named gives up the next match.
void forfeitMatch(const FeArgs& arguments)
{
    Season* const season = CompetitionControl::get().season();
    // A call without the argument yields -1, which the test below turns away, so no side loses a
    // match by default.
    const int side = FEARGS_getIntOr(arguments, "side", -1);
    if (!season || (side != 0 && side != 1))
        return;
    // The change is noted after it has been made, the same order as in simulateMatch.
    season->forfeitNext(side);
    TM::noteSeasonChange();
}

FeReply answerComplete(const FeArgs&)
{
    const Season* const season = CompetitionControl::get().season();
    FeReply reply;
    // Having no season at all also counts as complete.
    FEREPLY_addBool(reply, "tournComplete", !season || !season->nextMarkedDay());
    return reply;
}

// ---- The next match

FeReply answerNextTeams(int ifNone)
{
    // Both kinds of season ask here and differ in the id that stands for no match: 0 in the
    // championship, -1 in the tournaments. The list of people's teams is sent in either case.
    FixtureInfo next;
    const bool found = TM::TMFE_nextUserFixture(next);
    const std::vector<int>& users = CompetitionControl::get().definition().userTeams;
    FeReply reply;
    FEREPLY_addInt(reply, "homeTeamId", found ? next.homeTeamId : ifNone);
    FEREPLY_addInt(reply, "awayTeamId", found ? next.awayTeamId : ifNone);
    for (std::size_t i = 0; i < users.size(); ++i)
        FEREPLY_addIndexedInt(reply, "userTeam", int(i), users[i]);
    FEREPLY_addInt(reply, "numUserTeams", int(users.size()));
    return reply;
}

// Reads the definition of the competition, not the season, so it does not need one to be running.
FeReply answerTournamentSettings(const FeArgs&)
{
    const TM::TmControlImpl& definition = CompetitionControl::get().definition();
    const TM::CustomOptions& options = definition.customOptions;
    FeReply reply;
    FEREPLY_addInt(reply, "fixtures", options.groupLegs);
    FEREPLY_addInt(reply, "knockout", options.knockoutLegs);
    FEREPLY_addInt(reply, "final", options.finalLegs);
    FEREPLY_addInt(reply, "awayGoals", options.awayGoals);
    FEREPLY_addInt(reply, "extraTime", options.extraTime);
    FEREPLY_addInt(reply, "tournamentType", options.format);
    FEREPLY_addInt(reply, "numteams", options.teamCount);
    // The sides in the order of the draw, and those of people, as "game_set_tournament_options" takes them
    int count = 0;
    // Only a custom competition sends its draw. The count runs on through the groups, so the index
    // is the place in the whole draw, and teams beyond teamCount are left out.
    if (TM::TMFE_isCustomMode())
        for (const TM::TeamGroup& group : TM::TeamSelect::get().groups)
            for (const int team : group.teams)
                if (count < options.teamCount)
                    FEREPLY_addIndexedInt(reply, "team", count++, team);
    for (std::size_t i = 0; i < definition.userTeams.size(); ++i)
        FEREPLY_addIndexedInt(reply, "userteam", int(i), definition.userTeams[i]);
    FEREPLY_addInt(reply, "numUserTeams", int(definition.userTeams.size()));
    return reply;
}

// ---- Simulating it

int s_preparedPosition = 0; // in the schedule, of the match that the next job simulates

// The match itself, and all that follow before people play again.
int countMatchesToSimulate(Season& season)
{
    // A match whose sides are not both known yet does not count as one of people, so the search
    // passes over it.
    const auto isForPeople = [](const FixtureInfo& fixture)
    { return fixture.isUserFixture() && fixture.hasBothTeams(); };
    FixtureInfo fixture;
    // The search keeps its place inside the season, so it must start afresh here. The first loop
    // stops at the people's next unplayed match, and the second goes on from there without another
    // reset.
    season.resetSearch();
    while (season.findNextFixtureOfTeam(0, fixture) && !(isForPeople(fixture) && !fixture.played))
        ;
    // Starts at 1 for the people's match itself. If two matches of computer teams follow before
    // people play again, the result is 3.
    int count = 1;
    while (season.findNextFixtureOfTeam(0, fixture) && !isForPeople(fixture))
        ++count;
    return count;
}

// Has to run before queueSimulation, which takes the position stored here. The reply tells the
// caller how many matches to expect.
FeReply prepareSimulation(const FeArgs&)
{
    CompetitionControl& control = CompetitionControl::get();
    FixtureInfo next;
    control.nextFixture(next);
    // Kept outside the function because the job runs later and gets no arguments.
    s_preparedPosition = next.schedulePosition;
    const int count = control.season() ? countMatchesToSimulate(*control.season()) : 1;
    // The indicator starts with the same number that the reply gives, and the first step is taken
    // at once, before a match has been simulated.
    TM::ProgressIndicator::get().start(count);
    TM::ProgressIndicator::get().step();
    return FEREPLY_withInt("gamesToSim", count);
}

// Shared by the queued and the immediate way, so both leave the season in the same condition.
void simulateMatch(int position)
{
    CompetitionControl& control = CompetitionControl::get();
    if (!control.season())
        return;
    FixtureInfo fixture;
    control.season()->playNext(position, fixture);
    TM::noteSeasonChange();
    // Neither the return value nor the fixture is used afterwards; the call is made for its effect
    // on the control, once the match has been played.
    control.nextFixture(fixture);
}

void queueSimulation(const FeArgs&)
{
    // The lambda captures nothing and reads the position when the job runs, not when it is queued.
    // Preparing another match in between would change which one is simulated.
    FEJOBS_push(
        []
        {
            simulateMatch(s_preparedPosition);
            // Set whatever happened, even if simulateMatch returned early for want of a season, so
            // whoever waits for 100 is not left waiting.
            TM::ProgressIndicator::get().percent = 100;
        });
}

// Finishes before it returns, finds the position itself, and touches neither the stored position
// nor the progress indicator.
void simulateAtOnce(const FeArgs&)
{
    FixtureInfo next;
    // Only the end of the season stops it; a side with too few players does not keep the match
    // from being simulated.
    if (CompetitionControl::get().nextFixture(next) != Advance::seasonOver)
        simulateMatch(next.schedulePosition);
}

const DataHandler kReportChampionship("quor_mode_return_from_be",
                                      [](const FeArgs&) { return reportSeason(kChampionshipStates); });
const DataHandler kReportTournament("quor_tournament_return_from_be",
                                    [](const FeArgs&) { return reportSeason(kTournamentStates); });
const CommandHandler kForfeit("forfeit_next_user_game", forfeitMatch);
const DataHandler kComplete("quor_is_quor_mode_complete", answerComplete);
// The two requests share one function; whoever reads the replies must know that no match is 0 here
// and -1 in the next.
const DataHandler kNextTeams("quor_mode_get_next_teams", [](const FeArgs&) { return answerNextTeams(0); });
const DataHandler kNextTeamsOfTournament("quor_tournament_get_next_teams",
                                         [](const FeArgs&) { return answerNextTeams(-1); });
const DataHandler kTournamentSettings("restore_tournament_settings", answerTournamentSettings);
const DataHandler kPrepare("prepare_next_user_game", prepareSimulation);
const CommandHandler kSimulate("multithreaded_get_next_user_game", queueSimulation);
const CommandHandler kSimulateAtOnce("get_next_user_game", simulateAtOnce);
// The simulation itself is over by then; the command only has the change noted once more.
const CommandHandler kSimulated("finish_sim", [](const FeArgs&) { TM::noteSeasonChange(); });

} // namespace
