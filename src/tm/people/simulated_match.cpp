#include "tm/people/simulated_match.h"

#include "db/derived.h"
#include "db/select.h"
#include "match/line_up/sheet.h"
#include "match/line_up/squad.h"
#include "tm/control/random.h"
#include "tm/people/injuries.h"
#include "tm/people/morale.h"
#include "tm/people/news.h"
#include "tm/people/profile.h"
#include "tm/people/ratings.h"
#include "tm/people/statistics.h"
#include "tm/season/fixture.h"
#include "tm/season/match_type.h"

namespace TM
{

namespace
{

// Weights in per cent for keeper, defence, midfield, attacking midfield, attack and bench.
using PositionWeights = std::array<int, 6>;
constexpr PositionWeights kCardWeights{30, 100, 100, 80, 80, 80}, kGoalWeights{0, 40, 60, 80, 100, 60},
    kAssistWeights{0, 40, 60, 80, 60, 40}, kShotWeights{0, 40, 60, 100, 100, 40},
    kPassWeights{20, 80, 100, 80, 70, 60}, kPassAccuracy{150, 100, 100, 100, 100, 100},
    kTackleWeights{20, 80, 100, 80, 70, 60};

double positionWeight(int position, const PositionWeights& weights)
{
    constexpr int lastDefender = 8, lastMidfielder = 25, lastAttackingMidfielder = 28;
    if (position >= kPositionsOnPitch)
        return LINEUP_isOnBench(position) ? weights[5] * 0.01 : 0;
    return weights[position == 0                         ? 0
                   : position <= lastDefender            ? 1
                   : position <= lastMidfielder          ? 2
                   : position <= lastAttackingMidfielder ? 3
                                                         : 4] *
           0.01;
}

struct SkillShare
{
    Skill skill;
    int weight;
};
// Returns the weighted mean of these skills, 0 to 1.
double weightedSkill(std::initializer_list<SkillShare> shares, const PlayerProfile& profile)
{
    int sum = 0, weights = 0;
    for (const SkillShare& share : shares)
    {
        sum += profile[share.skill] * share.weight;
        weights += share.weight;
    }
    return double(sum) / (weights * 100);
}

int draw(int limit)
{
    return Random::get().below(limit);
}

int countSuccesses(int tries, int percent)
{
    int successes = 0;
    for (int i = 0; i < tries; i++)
        successes += draw(100) <= percent;
    return successes;
}

int moraleSwing(int lead)
{
    if (std::abs(lead) < 2)
        return 0;
    const int swing = std::abs(lead) >= 4 ? 10 + draw(10) : draw(10);
    return lead > 0 ? swing : -swing;
}

struct SquadPlayer
{
    MatchPlayerReport report;
    int position = 0, preferredPosition = 0;
    int points = 0;                       // the player with the most points is the man of the match
    int goalWeight = 0, assistWeight = 0; // sums of the weights up to this player, for drawing one at random
};

struct SimulatedTeam
{
    MatchTeamReport report;
    std::vector<SquadPlayer> players;
    std::vector<int> pendingSubstitutions; // minutes left for each substitute who still has to come on
    int goals = 0, opponentGoals = 0;
    int side = 0;
    int shotsFaced = 0; // on target, without those that shareGoals() adds so that each goal has its shot
    int cardsDrawn = 0; // also those of substitutes who then don't come on

    int totalGoalWeight() const { return players.empty() ? 0 : players.back().goalWeight; }
    int totalAssistWeight() const { return players.empty() ? 0 : players.back().assistWeight; }
};

constexpr std::size_t kMostSquadPlayers = 22, kSubstitutions = 3;
constexpr int kMatchMinutes = 90;

void rollCards(SimulatedTeam& team, SquadPlayer& player, const PlayerProfile& profile)
{
    constexpr int mostCards = 5;
    if (player.position == 0 || team.cardsDrawn >= mostCards)
        return;
    const double temper = weightedSkill({{Skill::aggression, 100}}, profile);
    const int roll = draw(1000);
    const double weight = positionWeight(player.position, kCardWeights);
    if (weight * (40 * temper + 100) <= roll)
        return;
    team.cardsDrawn++;
    if (weight * (10 * temper + 5) > roll)
    {
        player.report.redCard = true;
        player.points -= 1;
    }
    else
    {
        player.report.yellowCard = true;
        player.points -= 2;
    }
}

bool rollInjuryOf(const SimulatedTeam& team, SquadPlayer& player, const PlayerProfile& profile)
{
    constexpr int starRating = 100; // only injuries of players with this rating are in the news
    if (player.position == 0)
        return false;
    const int id = player.report.playerId;
    const auto injury =
        rollInjury(TMFE_playerRatingAtPosition(player.position, id), player.position, InjuryChance::ofMatch);
    if (!injury)
        return false;
    player.report.injuryType = injury->injuryType;
    player.report.injuryDaysOut = injury->daysOut;
    if (profile.positionRating == starRating)
        Event::get().postInjuryNews(id, team.report.teamId, *injury);
    return true;
}

// A reserve goalkeeper comes on for the other one only, and not for a striker.
bool canComeOn(const SimulatedTeam& team, const SquadPlayer& player)
{
    return player.preferredPosition != 0 || team.players.front().report.minutes < kMatchMinutes;
}

// Decides how long the player was on the pitch. If he left early, a substitute gets the remaining minutes.
void rollMinutes(SimulatedTeam& team, SquadPlayer& player, std::size_t slot, bool injured)
{
    std::vector<int>& pending = team.pendingSubstitutions;
    int minutes = kMatchMinutes;
    if (player.position >= kPositionsOnPitch)
    {
        minutes = 0;
        if (!pending.empty())
        {
            player.report.substituted = true;
            // If only as many players are left on the bench as substitutions are due, this one must come on.
            const auto left = std::count_if(team.players.begin() + std::ptrdiff_t(slot), team.players.end(),
                                            [&](const SquadPlayer& other) { return canComeOn(team, other); });
            const bool last = slot + pending.size() + 1 >= kMostSquadPlayers || int(pending.size()) >= left;
            if (canComeOn(team, player) && (last || draw(100) > 50))
            {
                minutes = pending.back();
                pending.pop_back();
            }
        }
    }
    else if (pending.size() < kSubstitutions)
    {
        if (injured || player.report.redCard)
            minutes = draw(80);
        else if (draw(100) < 10)
        {
            minutes = draw(60);
            player.report.substituted = true;
        }
        if (minutes < kMatchMinutes && !player.report.redCard)
            pending.push_back(kMatchMinutes - minutes);
    }
    player.report.minutes = minutes;
}

void rollPlay(const SimulatedTeam& team, SimulatedTeam& opponent, SquadPlayer& player,
              const PlayerProfile& profile, int& goalTotal, int& assistTotal)
{
    using enum Skill;
    constexpr double perMinute = 1.0 / 90;
    MatchPlayerReport& report = player.report;
    const double share = report.minutes * perMinute;
    const bool isReserveKeeper = player.preferredPosition == 0 && LINEUP_isOnBench(player.position);
    const auto weight = [&](const PositionWeights& weights)
    { return positionWeight(isReserveKeeper ? 0 : player.position, weights); };
    const auto scoring = [&](const PositionWeights& weights, double skill)
    { return int(weight(weights) * (draw(100) + 80 * skill) * share); };
    const auto tries = [&](const PositionWeights& weights, double most)
    { return int(std::ceil(weight(weights) * draw(int(std::ceil(most))) * share)); };
    const auto accuracy = [&](double skill, double positionShare = 1)
    { return int(positionShare * (30 + draw(20) + 10 * skill)); };

    const int goalWeight =
        scoring(kGoalWeights, weightedSkill({{shotPower, 10}, {shotAccuracy, 10}, {awareness, 20}}, profile));
    const int assistWeight =
        scoring(kAssistWeights, weightedSkill({{passing, 70}, {ballControl, 10}, {awareness, 20}}, profile));
    if (player.preferredPosition != 0) // goalkeepers on the bench don't score either
    {
        goalTotal += goalWeight;
        assistTotal += assistWeight;
    }
    player.goalWeight = goalTotal;
    player.assistWeight = assistTotal;
    if (team.report.cleanSheet && player.position == 0)
    {
        report.cleanSheet = true;
        player.points += 4;
    }
    report.shots = tries(kShotWeights, 3 + 2 * weightedSkill({{awareness, 50}, {aggression, 10}}, profile));
    report.shotsOnTarget = countSuccesses(
        report.shots,
        accuracy(weightedSkill({{shotPower, 10}, {ballControl, 20}, {shotAccuracy, 70}}, profile)));
    report.passAttempts =
        tries(kPassWeights, 25 + 4 * weightedSkill({{passing, 60}, {awareness, 40}}, profile));
    report.successfulPasses =
        countSuccesses(report.passAttempts,
                       accuracy(weightedSkill({{passing, 70}, {ballControl, 10}, {longBalls, 20}}, profile),
                                weight(kPassAccuracy)));
    report.attemptedTackles = tries(
        kTackleWeights, 5 + 4 * weightedSkill({{tackling, 30}, {aggression, 20}, {marking, 30}}, profile));
    report.successfulTackles =
        countSuccesses(report.attemptedTackles,
                       accuracy(weightedSkill(
                           {{tackling, 70}, {awareness, 15}, {marking, 15}, {ballControl, 10}}, profile)));
    player.points += 2 * report.shotsOnTarget + report.successfulPasses + report.successfulTackles;
    opponent.shotsFaced += report.shotsOnTarget;
}

std::vector<SquadPlayer> readMatchSquad(int teamId)
{
    DB::RowSet links = DB::Select("teamplayerlinks", {"teamid", teamId});
    links.SortBy(DB::RowSet::Order::lowestFirst, "position");
    std::vector<SquadPlayer> players;
    for (std::size_t row = 0; row < links.Count() && players.size() < kMostSquadPlayers; row++)
    {
        SquadPlayer player;
        player.report.playerId = links.GetIntByName(row, "playerid");
        player.position = links.GetIntByName(row, "position");
        if (player.position >= kReservePosition)
            break;
        if (const auto record = DB::FindRecord("players", "playerid", player.report.playerId))
            player.preferredPosition = record->Int("preferredposition1");
        players.push_back(player);
    }
    return players;
}

void simulatePlayers(SimulatedTeam& team, SimulatedTeam& opponent)
{
    constexpr int fullMorale = 75;
    int goalTotal = 0, assistTotal = 0;
    for (std::size_t slot = 0; slot < team.players.size(); slot++)
    {
        SquadPlayer& player = team.players[slot];
        player.goalWeight = goalTotal;
        player.assistWeight = assistTotal;
        const int id = player.report.playerId;
        addSquadMoraleEvent(id, SquadEvent::inSquad, team.side);
        addSquadMoraleEvent(
            id, player.position < kPositionsOnPitch ? SquadEvent::started : SquadEvent::notStarted,
            team.side);
        const auto profile = readPlayerProfile(id);
        if (!profile || !LINEUP_isPlayerAvailable(id))
        {
            if (player.position < kPositionsOnPitch)
                team.pendingSubstitutions.push_back(kMatchMinutes);
            continue;
        }
        rollCards(team, player, *profile);
        const bool injured = rollInjuryOf(team, player, *profile);
        rollMinutes(team, player, slot, injured);
        MatchPlayerReport& report = player.report;
        report.morale = std::clamp(fullMorale + moraleSwing(team.goals - team.opponentGoals), 0, 100);
        report.matchRating = averageMatchRating(id, 2 + draw(3));
        report.fatigue = std::clamp(profile->fatigue + 15 + draw(20), 0, 100);
        rollPlay(team, opponent, player, *profile, goalTotal, assistTotal);
    }
}

void shareGoals(SimulatedTeam& team)
{
    const auto drawnBy = [&](int number, int SquadPlayer::*weight) -> SquadPlayer*
    {
        for (SquadPlayer& player : team.players)
            if (player.*weight > number)
                return &player;
        return nullptr;
    };
    for (int goal = 0; goal < team.goals; goal++)
    {
        SquadPlayer* const scorer = team.totalGoalWeight()
                                        ? drawnBy(draw(team.totalGoalWeight()), &SquadPlayer::goalWeight)
                                        : nullptr;
        if (scorer)
        {
            scorer->report.goals++;
            if (scorer->report.shotsOnTarget < scorer->report.goals)
            {
                scorer->report.shots++;
                scorer->report.shotsOnTarget++;
            }
            scorer->points += 5;
        }
        SquadPlayer* const helper =
            team.totalAssistWeight() ? drawnBy(draw(2 * team.totalAssistWeight()), &SquadPlayer::assistWeight)
                                     : nullptr;
        if (!helper || helper == scorer)
            continue;
        helper->report.assists++;
        if (helper->report.successfulPasses < helper->report.assists)
        {
            helper->report.passAttempts++;
            helper->report.successfulPasses++;
        }
        helper->points += 2;
    }
}

// Sets the team's figures to the sums of its players' figures. Like the players' statistics, they leave out
// those who didn't play.
void addUpPlayers(SimulatedTeam& team)
{
    MatchTeamReport& sum = team.report;
    for (const SquadPlayer& player : team.players)
    {
        const MatchPlayerReport& report = player.report;
        if (report.minutes == 0)
            continue;
        sum.yellowCards += report.yellowCard;
        sum.redCards += report.redCard;
        sum.shots += report.shots;
        sum.shotsOnTarget += report.shotsOnTarget;
        sum.passAttempts += report.passAttempts;
        sum.successfulPasses += report.successfulPasses;
    }
}

void setKeepers(SimulatedTeam& team)
{
    team.report.saves = std::max(team.shotsFaced - team.opponentGoals, 0);
    for (SquadPlayer& player : team.players)
        if (player.position == 0 && player.report.minutes)
        {
            player.report.goalsConceded = team.opponentGoals;
            player.report.saves = team.report.saves;
            player.points += 3 * team.report.saves - 2;
        }
}

void nameManOfTheMatch(std::span<SimulatedTeam> teams)
{
    SquadPlayer* best = nullptr;
    for (SimulatedTeam& team : teams)
        for (SquadPlayer& player : team.players)
            if (player.points >= 0 && (!best || player.points > best->points))
                best = &player;
    if (!best)
        return;
    best->report.manOfTheMatch = true;
    recordManOfTheMatch(best->report);
}

void fillTeamReport(SimulatedTeam& team, int possession)
{
    MatchTeamReport& report = team.report;
    report.possession = averagePossession(report.teamId, possession);
    report.offsides = 1 + draw(5);
    const int lead = team.goals - team.opponentGoals;
    (team.side ? report.away : report.home) = {lead > 0, lead == 0, lead < 0, team.goals, team.opponentGoals};
    report.corners = draw(6);
    report.cleanSheet = team.opponentGoals == 0;
}

} // namespace

void recordSimulatedMatch(const Fixture& fixture)
{
    if (Event::get().statisticsOff)
        return;
    std::array<SimulatedTeam, 2> teams;
    teams[0].goals = teams[1].opponentGoals = fixture.homeGoals;
    teams[1].goals = teams[0].opponentGoals = fixture.awayGoals;
    teams[0].report.teamId = teams[1].report.opponentId = fixture.homeTeamId;
    teams[1].report.teamId = teams[0].report.opponentId = fixture.awayTeamId;
    teams[1].side = 1;
    for (const std::size_t side : {0, 1})
        teams[side].report.fouls = teams[1 - side].report.foulsWon = 5 + draw(10);
    const int awayGain = draw(40);
    const bool suspensionsServed = !(TMFE_isQuorMode() && isFriendly(fixture.stageType));
    for (const std::size_t side : {0, 1})
    {
        SimulatedTeam& team = teams[side];
        team.players = readMatchSquad(team.report.teamId);
        fillTeamReport(team, side ? 40 + awayGain : 60 - awayGain);
        simulatePlayers(team, teams[1 - side]);
        shareGoals(team);
        addUpPlayers(team);
        if (suspensionsServed)
            serveSuspensions(team.report.teamId);
    }
    for (SimulatedTeam& team : teams)
    {
        setKeepers(team);
        for (const SquadPlayer& player : team.players)
            updatePlayerStats(player.report);
    }
    nameManOfTheMatch(teams);
    for (const SimulatedTeam& team : teams)
        updateTeamStats(team.report);
}

} // namespace TM
