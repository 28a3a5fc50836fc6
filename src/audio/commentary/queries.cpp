#include "audio/commentary/queries.h"

#include "audio/commentary/competition.h"
#include "audio/commentary/state.h"
#include "audio/commentary/tallies.h"
#include "match/core/movement.h"
#include "match/flow/tracker.h"
#include "match/rules/result.h"
#include "match/rules/state.h"
#include "system/settings.h"

// --- the score

static bool isOutOfMatch(int team)
{
    constexpr int kTooFew = 6;
    return RULES_isTeamOut(team) ||
           commentary().playersAtKickOff[team] - COMMENTARY_countCards(team).sentOff == kTooFew;
}

static int leaderOf(std::array<int, 2> scores)
{
    return scores[0] == scores[1] ? kNeitherTeam : scores[1] > scores[0];
}

static std::array<int, 2> matchScores()
{
    return {COMMENTARY_goalsOf(0), COMMENTARY_goalsOf(1)};
}

bool COMMENTARY_isShootout()
{
    return match().state.clock.kind == PeriodKind::shootout;
}

bool COMMENTARY_isGoldenGoal()
{
    return match().state.clock.kind == PeriodKind::goldenGoal;
}

int COMMENTARY_getLeader()
{
    for (const int team : {0, 1})
        if (isOutOfMatch(team))
            return 1 - team;
    return leaderOf(COMMENTARY_isShootout() ? match().shootout.goals : matchScores());
}

bool COMMENTARY_hitWoodwork()
{
    const BallIncident incident = match().tracker.ballIncident;
    return incident == BallIncident::hitPost || incident == BallIncident::hitBar;
}

ScoreHighLow COMMENTARY_getScoreHighLow()
{
    const auto [low, high] = std::minmax({COMMENTARY_goalsOf(0), COMMENTARY_goalsOf(1)});
    return {high, low};
}

// --- ties

std::array<int, 2> COMMENTARY_getTieScores()
{
    constexpr std::array<int, 2> kForfeits[] = {{0, 2}, {2, 0}};
    for (const int team : {0, 1})
        if (isOutOfMatch(team))
            return kForfeits[team];
    return RULES_getTieScores();
}

int COMMENTARY_getTieLeaderFromScores(std::array<int, 2> scores)
{
    const int leader = leaderOf(scores);
    if (COMMENTARY_getLeg() == Leg::single || leader == kNeitherTeam)
        return leader;
    const int winner = RULES_thresholdWinner(scores);
    return winner == kNeitherTeam ? leader : winner; // most competitions have no such threshold
}

int COMMENTARY_getTieLeader()
{
    const Leg leg = COMMENTARY_getLeg();
    if (leg == Leg::first)
        return kNeitherTeam;
    const int leader = COMMENTARY_getTieLeaderFromScores(COMMENTARY_getTieScores());
    return leader == kNeitherTeam && leg == Leg::second ? COMMENTARY_getLeader() : leader;
}

bool COMMENTARY_hasOtherTieLeader()
{
    return RULES_isTieOverTwoLegs() && leaderOf(COMMENTARY_getTieScores()) != COMMENTARY_getLeader();
}

bool COMMENTARY_isLevelOverBothLegs()
{
    return RULES_isTieOverTwoLegs() &&
           COMMENTARY_leadOf(0) == TEAMSHEET_get(1).firstLegGoals - TEAMSHEET_get(0).firstLegGoals;
}

// --- groups and leagues

GroupOutlook COMMENTARY_outlookOf(int team)
{
    const auto& places = TEAMSHEET_get(team).outlook;
    return {places[0], places[1], places[2], places[3], places[4], places[5]};
}

static int placeWithPresentResult(int team, int ifWin, int ifDraw, int ifLoss)
{
    const int leader = COMMENTARY_getLeader();
    return 1 + (leader == team ? ifWin : leader == kNeitherTeam ? ifDraw : ifLoss);
}

int COMMENTARY_getWorstGroupPlace(int team)
{
    const GroupOutlook places = COMMENTARY_outlookOf(team);
    return placeWithPresentResult(team, places.worstIfWin, places.worstIfDraw, places.worstIfLoss);
}

int COMMENTARY_getBestGroupPlace(int team)
{
    const GroupOutlook places = COMMENTARY_outlookOf(team);
    return placeWithPresentResult(team, places.bestIfWin, places.bestIfDraw, places.bestIfLoss);
}

int COMMENTARY_getWorstPlaceIfBeaten(int team)
{
    return COMMENTARY_outlookOf(team).worstIfLoss + 1;
}

int COMMENTARY_getBestPlaceIfWinning(int team)
{
    return COMMENTARY_outlookOf(team).bestIfWin + 1;
}

bool COMMENTARY_clinchesTopPlace(int team)
{
    const GroupOutlook places = COMMENTARY_outlookOf(team);
    if (places.worstIfLoss == 0)
        return false;
    if (COMMENTARY_getLeader() == team && places.worstIfWin == 0)
        return true;
    return !COMMENTARY_isShootout() && leaderOf(matchScores()) == kNeitherTeam && places.worstIfDraw == 0;
}

// --- the course of the match

int COMMENTARY_getFocusTeam()
{
    const auto& teams = match().teams;
    if (const bool homePlayed = teams[0].humanControllers > 0; homePlayed != (teams[1].humanControllers > 0))
        return homePlayed ? 0 : 1;
    const bool homeFollowed = COMMENTARY_isFollowed(0);
    if (homeFollowed != COMMENTARY_isFollowed(1))
        return homeFollowed ? 0 : 1;
    if (COMMENTARY_getCompetitionKind() == CompetitionStage::knockout)
        if (const int leader = COMMENTARY_getTieLeader(); leader != kNeitherTeam)
            return leader;
    const int leader = COMMENTARY_getLeader();
    return leader == kNeitherTeam ? 0 : leader;
}

int COMMENTARY_matchSeconds()
{
    constexpr int kHalf = 2700, kExtraTimeHalf = 900;
    const MatchClock& clock = match().state.clock;
    const int length =
        clock.period == kFirstExtraHalf || clock.period == kSecondExtraHalf ? kExtraTimeHalf : kHalf;
    return clock.periodLength ? clock.periodTime * length / clock.periodLength : 0;
}

bool COMMENTARY_isEarlyInMatch()
{
    constexpr int kTwelveMinutes = 720;
    const MatchClock& clock = match().state.clock;
    return clock.period == kFirstHalf && clock.periodLength && COMMENTARY_matchSeconds() <= kTwelveMinutes;
}

bool COMMENTARY_isLateInMatch()
{
    constexpr int kThirtyFiveMinutes = 2100;
    const MatchClock& clock = match().state.clock;
    return clock.period == kSecondHalf &&
           (commentary().stoppages.addedTimeOfSecondHalf ||
            (clock.periodLength && COMMENTARY_matchSeconds() >= kThirtyFiveMinutes));
}

bool COMMENTARY_isCrunchTime(int goals, int otherGoals)
{
    const int lead = goals - otherGoals;
    if (lead < 0 || lead > 1 || COMMENTARY_isShootout() ||
        !(COMMENTARY_isLateInMatch() || MATCHTRACK_isExtraTimePeriod()))
        return false;
    return COMMENTARY_getCompetitionKind() != CompetitionStage::knockout || COMMENTARY_isGroupRound() ||
           COMMENTARY_getLeg() != Leg::second;
}

float COMMENTARY_distanceToGoal(const MatchPlayer& player)
{
    const KickMemory& kicks = commentary().kicks;
    const Vector3 from = kicks.lastKicker == player ? kicks.position : PLAYER_getPosition(player);
    return MATCHMATH_octagonalDistance(from, TEAM_attackedGoal(*player.team));
}
