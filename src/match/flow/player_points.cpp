#include "match/flow/player_points.h"

#include "ai/player/keeper/keeper_moves.h"
#include "match/core/actors.h"
#include "match/core/match.h"
#include "match/flow/tracker.h"
#include "match/line_up/line_up.h"
#include "match/line_up/sheet.h"
#include "system/settings.h"

namespace
{

struct StopPoints
{
    int keeper, shooter;
    bool decisive; // worth more when the match hangs on it
};

StopPoints pointsOfStop(StopKind kind, SaveQuality quality)
{
    constexpr StopPoints kHighCatches[] = {{5, 0, false}, {6, 2, true}, {7, 3, true}}; // by SaveQuality
    switch (kind)
    {
    case StopKind::tippedOver:
    case StopKind::punched:
    case StopKind::flapped:
    case StopKind::caught:
    case StopKind::withLeg:
        return {4, 3, true};
    case StopKind::caughtHigh:
        return kHighCatches[int(quality)];
    case StopKind::parried:
        return {3, 2, false};
    case StopKind::atTheFeet:
        return {3, 0, false};
    default:
        return {};
    }
}

// Tells whether it is late in the match, with the first player's team level or one goal ahead.
bool isLateAndClose(const MatchPlayer& first, const MatchPlayer& second)
{
    const auto& teams = match().statistics.teams;
    const int lead = teams[first.team->index].goals - teams[second.team->index].goals;
    return (MATCHTRACK_isLateSecondHalf() && (lead == 0 || lead == 1)) || MATCHTRACK_isExtraTimePeriod();
}

struct GoalPoints
{
    int keeperLoses, scorerGains;
};

GoalPoints pointsOfGoal(float distance, const MatchPlayer& scorer)
{
    constexpr GoalPoints kUnstoppable{5, 16}, kWellStruck{7, 16}, kFromAfar{9, 16}, kSoft{9, 12},
        kOrdinary{7, 14};
    // Speeds in units a frame, lengths in units.
    constexpr float kSlow = 8, kFirm = 12, kHard = 20, kVeryHard = 27;
    constexpr float kLow = 48, kClose = 960, kFar = 1680;
    const TrackerState& tracker = match().tracker;
    const BallState& ball = match().ball;
    const float speed = ball.horizontalSpeed;
    const bool topCorner = ball.outPoint.y >= PitchModel::kCrossbarHeight * 2 / 3 &&
                           std::fabs(ball.outPoint.x) >= PitchModel::kGoalMouthHalfWidth / 2;
    if (tracker.phase >= PlayPhase::header && tracker.phase <= PlayPhase::freeKick)
        return kWellStruck;
    if (tracker.ballIncident == BallIncident::hitPost || tracker.ballIncident == BallIncident::hitBar ||
        (topCorner && speed > kFirm))
        return kUnstoppable;
    if (speed < kSlow && std::max(ball.position.y, ball.apexHeight) < kLow)
        return kSoft;
    if (speed >= kVeryHard)
        return kWellStruck;
    if (distance >= kFar ||
        FIELD_getThird(scorer.team->defendedEnd, PLAYER_getPosition(scorer).z) != Third::attacking)
        return kFromAfar;
    return distance < kClose && speed < kHard ? kSoft : kOrdinary;
}

// A clean sheet is worth more the longer the match is.
int cleanSheetPoints()
{
    const int minutes = VAR_getint("OPTIONS/HALF_LENGTH");
    return minutes < 7 ? 4 : minutes <= 10 ? 8 : minutes <= 20 ? 15 : 30;
}

// `rate` returns nothing for a place that does not count.
SheetPlace findBestPlace(const auto& rate)
{
    SheetPlace best;
    int most = std::numeric_limits<int>::min();
    for (const int team : {0, 1})
        for (int index = 0; index < TEAMSHEET_get(team).playerCount; index++)
            if (const std::optional<int> points = rate(SheetPlace{team, index}, match().points[team][index]);
                points >= most)
            {
                best = {team, index};
                most = *points;
            }
    return best;
}

} // namespace

void MATCHTRACK_addPoints(const MatchPlayer& player, PlayerPoints points)
{
    PlayerPoints& sum = match().points[player.team->index][player.sheetIndex];
    sum.attack += points.attack;
    sum.defence += points.defence;
}

void MATCHTRACK_awardEventPoints(StopKind kind, const MatchPlayer& keeper, const MatchPlayer& shooter,
                                 SaveQuality quality)
{
    constexpr int kLateBonus = 7;
    const StopPoints points = pointsOfStop(kind, quality);
    const int bonus = points.decisive && isLateAndClose(keeper, shooter) ? kLateBonus : 0;
    MATCHTRACK_addPoints(keeper, {.defence = points.keeper + bonus});
    MATCHTRACK_addPoints(shooter, {.attack = points.shooter});
}

void MATCHTRACK_awardGoalPoints(float distance, const MatchPlayer& scorer, const MatchPlayer& keeper)
{
    constexpr int kOwnGoal = -30, kSecondGoalBonus = 5, kLateBonus = 10;
    if (scorer.team == keeper.team)
        return MATCHTRACK_addPoints(scorer, {.attack = kOwnGoal});
    const GoalPoints points = pointsOfGoal(distance, scorer);
    const int bonus = (STATS_of(scorer).goals == 2 ? kSecondGoalBonus : 0) +
                      (isLateAndClose(scorer, keeper) ? kLateBonus : 0);
    MATCHTRACK_addPoints(keeper, {.defence = -points.keeperLoses});
    MATCHTRACK_addPoints(scorer, {.attack = points.scorerGains + bonus});
}

void MATCHTRACK_awardEndBonus()
{
    constexpr int kWinnerBonus = 5;
    const int winner = MATCHTRACK_getWinner();
    if (winner == kNeitherTeam)
        return;
    const bool shootout = match().state.clock.kind == PeriodKind::shootout;
    for (const MatchTeam& team : match().teams)
    {
        // The winner of a shoot-out is credited with one goal, which no keeper conceded.
        const int other = team.opponent->index;
        const int conceded = match().statistics.teams[other].goals - (shootout && winner == other);
        for (const PlayerRef player : team.onPitch())
            if (player->isKeeper() && conceded <= 0)
                MATCHTRACK_addPoints(*player, {.defence = cleanSheetPoints()});
    }
    for (PlayerPoints& points : match().points[winner])
        points.attack += kWinnerBonus;
}

SheetPlace MATCHTRACK_getBestPlayer()
{
    return findBestPlace([](SheetPlace, PlayerPoints points) { return points.attack + points.defence; });
}

PlayerRef MATCHTRACK_findBestOnPitch()
{
    const SheetPlace best = MATCHTRACK_getBestPlayer();
    for (const PlayerRef player : match().teams[best.team].onPitch())
        if (player->sheetIndex == best.index)
            return player;
    return {};
}

SheetPlace MATCHTRACK_getBestAttacker()
{
    return findBestPlace([](SheetPlace, PlayerPoints points) { return points.attack; });
}

SheetPlace MATCHTRACK_getBestDefender()
{
    return findBestPlace(
        [](SheetPlace place, PlayerPoints points)
        {
            const PlayerRef player =
                LINEUP_findOnPitch(place.team, TEAMSHEET_get(place.team).players[place.index].playerId);
            return player && !player->isKeeper() ? std::optional(points.defence) : std::nullopt;
        });
}
