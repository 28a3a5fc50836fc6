/*
 * Runs a whole competition in the game's own global state, without menus or a screen. After the
 * constructor has reset that state, the caller starts a competition and then calls play(). That
 * alternates between reachUserMatch(), which moves on to the next fixture of a team led by a
 * person, and playUserMatch(), which settles it on the pitch or by simulation. Once no such
 * fixture is left, the others are simulated. The season belongs to CompetitionControl and is
 * released and created again around a match on the pitch, so references into it must not be held
 * across playOnPitch().
 */
#include "lab/season/championship.h"

#include "db/database.h"
#include "db/names.h"
#include "db/select.h"
#include "file/config.h"
#include "lab/match/headless_match.h"
#include "match/core/match.h"
#include "match/line_up/squad.h"
#include "match/rules/state.h"
#include "shell/state.h"
#include "system/random.h"
#include "system/settings.h"
#include "tm/bridge/match_set_up.h"
#include "tm/bridge/results.h"
#include "tm/control/control.h"
#include "tm/modes/quor.h"
#include "tm/people/morale.h"
#include "tm/people/news.h"
#include "tm/season/match_type.h"

namespace Lab
{

// Dereferences without a check, so a competition must be running.
TM::Season& season()
{
    return *TM::CompetitionControl::get().season();
}

CompetitionRun::CompetitionRun(std::uint32_t seed, const std::vector<std::string>& settings)
    : m_settings(settings)
{
    CONFIG_load(settings);
    DB::LoadFrontEndDatabases();
    DB::SetLanguageDatabase("data/cmn/fe/eng.db");
    RAND_seed(seed);
    FE_inFrontEnd = true;
    // A competition left from an earlier run would otherwise carry its events, morale and team
    // list into this one, and the same seed would no longer give the same course.
    TM::CompetitionControl::get().end();
    TM::Event::get().clear();
    TM::Morale::get().reset();
    TM::Quor::get().resetTeamList();
}

CompetitionRun::~CompetitionRun()
{
    TM::CompetitionControl::get().end();
    DB::ResetAllTables();
}

// Joins the squad's links with the players and their condition, and keeps whoever the line-up code
// rejects. Days of injury give the reason; with 0 days it is taken to be a suspension.
static std::vector<std::string> missingPlayers(int team)
{
    std::vector<std::string> missing;
    const DB::RowSet squad =
        DB::Query3::Run(DB::MakeQuery2Args({"teamplayerlinks", {"teamid", team}}, "players", "playerstasis"));
    for (std::size_t row = 0; row < squad.Count(); row++)
    {
        if (LINEUP_isPlayerAvailable(squad.GetIntByName(row, "playerid")))
            continue;
        const int days = squad.GetIntByName(row, "injurydaysout");
        missing.push_back(
            squad.GetStringByName(row, "_name") +
            (days ? " (hurt, " + std::to_string(days) + (days == 1 ? " day)" : " days)") : " (suspended)"));
    }
    return missing;
}

PitchResult playOnPitch()
{
    constexpr int normalPeriods = 2;
    PitchResult result;
    TM::CompetitionControl& control = TM::CompetitionControl::get();
    TM::setUpMatchType();
    TM::startCompetitionFromFrontEnd();
    TM::fillMatchHooks();
    control.releaseSeason();
    FE_inFrontEnd = false;
    // Stands until the loop below has ended, so returnFromMatch() finds this reason if no match
    // could be entered.
    BE_exitReason = ExitReason::frontEnd;
    if (const auto game = HeadlessMatch::enterPrepared())
    {
        game->start(RAND_next());
        while (!game->isOver())
        {
            game->step();
            // The goals are copied after each step until a third period starts, and then stay as
            // they were. At 1-1 after two periods, a goal in extra time leaves 1-1 here.
            result.extraTime = match().statistics.periodsStarted > normalPeriods;
            if (!result.extraTime)
                result.afterNinetyMinutes = RULES_getGoalsInPlay();
        }
        BE_exitReason = ExitReason::matchOver;
    }
    FE_inFrontEnd = true;
    control.createSeason();
    TM::returnFromMatch();
    return result;
}

void CompetitionRun::playUserMatch(const TM::FixtureInfo& next, int team, UserMatches how)
{
    const int position = next.schedulePosition;
    const bool followed = next.homeTeamId == team || next.awayTeamId == team;
    FollowedMatch match{next, followed ? missingPlayers(team) : std::vector<std::string>(), {}};
    for (const int side : {next.homeTeamId, next.awayTeamId})
        LINEUP_buildAutomaticLineup(side);
    const bool wantedLeg = how == UserMatches::secondLegsPlayed && followed && next.isSecondLeg();
    if (how == UserMatches::played || wantedLeg)
        match.onPitch = playOnPitch();
    // A settled fixture moves the position on. If it hasn't moved, the match was not meant for the
    // pitch or has not been settled there, and is simulated.
    if (season().position() == position)
        simulateNext();
    // Overwrites just the Fixture part with the result; what FixtureInfo adds stays as it was
    // before the match.
    static_cast<TM::Fixture&>(match.fixture) = season().at(position);
    if (followed)
        m_matches.push_back(match);
}

void CompetitionRun::simulateNext()
{
    const int position = season().position();
    TM::FixtureInfo info;
    if (before)
        before(season().at(position));
    season().playNext(position, info);
    if (after)
        after(season().at(position));
}

// Simulates up to the next match of a team that people lead. Returns false when none is left.
bool CompetitionRun::reachUserMatch(TM::FixtureInfo& next)
{
    // Whoever watches wants to see each match, which the season would simulate at one go.
    while (before && season().position() < int(season().fixtureCount()) &&
           !season().at(season().position()).isUserFixture())
        simulateNext();
    switch (TM::CompetitionControl::get().nextFixture(next))
    {
    case TM::Advance::userMatch:
        return true;
    // A side with too few players forfeits, and the search goes on from the fixture after it.
    case TM::Advance::homeTooFew:
        season().forfeitNext(0);
        return reachUserMatch(next);
    case TM::Advance::awayTooFew:
        season().forfeitNext(1);
        return reachUserMatch(next);
    case TM::Advance::seasonOver:
        break;
    }
    return false;
}

void CompetitionRun::play(int team, UserMatches how)
{
    TM::FixtureInfo next;
    while (reachUserMatch(next))
        playUserMatch(next, team, how);
    while (season().position() < int(season().fixtureCount()))
        simulateNext();
}

} // namespace Lab
