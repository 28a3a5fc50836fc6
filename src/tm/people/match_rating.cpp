/*
 * Turns a player's match statistics into one number. playerMatchRating() collects the counts, and
 * ratePlayer() converts each into points, adds these up in four groups that depend on the
 * position, divides each sum into marks and weights the marks. Group 0 has by far the greatest
 * weight, so what a position is mainly judged by is decided by the table kGroupOf.
 */
#include "tm/people/match_rating.h"

#include "match/core/match.h"
#include "match/line_up/sheet.h"

namespace TM
{

namespace
{

// What a rating is based on: the indices of RatingCriteria::counts.
enum Criterion : std::size_t
{
    kAppearance, // 1 for the whole match, 2 for a part of it
    kMinutes,
    kGoals,
    kShots,
    kShotsOnTarget,
    kShotsOffTarget,
    kUnused6,
    kPassesAttempted,
    kPassesCompleted,
    kPassesFailed,
    kBallInEndZones, // seconds
    kTacklesAttempted,
    kTacklesWon,
    kUnused13,
    kLobsAndCleanSheet,
    kUnused15,
    kFouls,
    kYellowCards,
    kSentOff,
    kUnused19,
    kGoalsConceded,
    kTeamSaves,
    kUnused22
};

constexpr int kMany = 15; // for many criteria, larger counts give extra points

// With an extra of 5, a count of 15 adds nothing and a count of 16 adds all 5.
int extraBeyond(int count, int extra)
{
    return count > kMany ? extra : 0;
}

// Each limit belongs to the higher step: 89 minutes give 30 points, 90 give 35.
int minutePoints(int minutes)
{
    return minutes < 30 ? 0 : minutes < 45 ? 10 : minutes < 75 ? 20 : minutes < 90 ? 30 : 35;
}

// A fifth goal adds nothing, as the table ends at four.
int goalPoints(int goals)
{
    constexpr int points[] = {0, 4, 8, 15, 20};
    return points[std::clamp(goals, 0, 4)];
}

// Up to three goals cost one point each. From the fourth on, all of them cost two, and from the
// ninth there are 10 more: 3 goals give -3, 4 give -8 and 9 give -28.
int concededPoints(int goals)
{
    return -(goals >= 1 && goals <= 3 ? goals : 2 * goals) - (goals > 8 ? 10 : 0);
}

// Criteria without a case give 0, so they don't affect the rating even though kGroupOf assigns
// them a group.
int pointsFor(std::size_t criterion, int count)
{
    switch (criterion)
    {
    case kAppearance:
        return count == 1 ? 10 : count == 2 ? 5 : -1;
    case kMinutes:
        return minutePoints(count);
    case kGoals:
        return goalPoints(count);
    case kShots:
    case kLobsAndCleanSheet:
        return count + extraBeyond(count, 5);
    case kShotsOnTarget:
        return 4 * count + extraBeyond(count, 10);
    case kShotsOffTarget:
    case kPassesFailed:
        return -count - extraBeyond(count, 5);
    case kPassesAttempted:
        return count + extraBeyond(count, 3);
    case kPassesCompleted:
        return 3 * count + extraBeyond(count, 10);
    case kBallInEndZones:
        return count < 30 ? 0 : count < 60 ? 5 : count < 120 ? 10 : 15;
    case kTacklesAttempted:
        return 2 * count + extraBeyond(count, 5);
    case kTacklesWon:
        return 4 * count + extraBeyond(count, 10);
    case kFouls:
        // Three fouls are free, but with the fourth all of them count, which gives -4.
        return count <= 3 ? 0 : -count - extraBeyond(count, 15);
    case kYellowCards:
        return count == 1 ? 1 : count == 2 ? 20 : 0;
    case kSentOff:
        return count == 1 ? 35 : 0;
    case kGoalsConceded:
        return concededPoints(count);
    case kTeamSaves:
        return count <= 0 ? 0 : count <= kMany ? 2 * count : 20;
    default:
        return 0;
    }
}

// The rows of both tables follow the order of RatedPosition, and the columns of kGroupOf follow
// Criterion. A change to either enumeration needs the same change here.
constexpr std::size_t kPointGroups = 4;
// For each position and criterion: the group to which its points are added.
constexpr std::uint8_t kGroupOf[][kRatingCriteria] = {
    {0, 0, 0, 0, 0, 0, 1, 1, 1, 1, 1, 2, 2, 2, 2, 2, 0, 0, 0, 3, 3, 3, 3},
    {0, 0, 1, 1, 1, 1, 1, 0, 0, 0, 0, 0, 1, 1, 1, 1, 1, 0, 0, 0, 2, 2, 2},
    {0, 0, 2, 2, 2, 2, 2, 2, 2, 2, 2, 0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 1, 1},
    {0, 0, 3, 3, 3, 3, 3, 3, 3, 3, 3, 3, 3, 3, 3, 3, 0, 0, 0, 0, 0, 0, 0}};
// For each position and group: the points that make one mark. Groups without points have 1.
constexpr int kDivisors[][kPointGroups] = {
    {17, 10, 21, 12}, {15, 30, 12, 1}, {25, 12, 23, 1}, {31, 1, 1, 43}};

// Starts with the role code from the team sheet and falls back on the player's own positions when
// a value is beyond its limit. Position 0 is a goalkeeper, 8 still a defender, 9 a midfielder and
// 21 a forward.
RatedPosition ratedPositionOf(int side, const TeamSheetPlayer& player)
{
    constexpr int lastDefender = 8, lastMidfielder = 20;
    int position = TEAMSHEET_getRoleCode(side, player.playerId);
    if (position >= kNoLineupMark)
        position = player.position;
    if (position >= kPositionsOnPitch)
        position = player.preferredPosition;
    return position < 1                 ? RatedPosition::goalkeeper
           : position <= lastDefender   ? RatedPosition::defender
           : position <= lastMidfielder ? RatedPosition::midfielder
                                        : RatedPosition::forward;
}

} // namespace

// For example, a forward who plays all 90 minutes without fouls or cards and scores twice from
// three shots, two of them on target, has 10 + 35 + 8 + 3 + 8 - 1 = 63 points in group 0. The
// divisor 17 makes this 4 marks, which are worth 3.2.
int ratePlayer(const RatingCriteria& criteria)
{
    constexpr double weights[kPointGroups] = {0.8f, 0.1f, 0.06f, 0.04f};
    const auto position = std::size_t(criteria.position);
    std::array<int, kPointGroups> sums{};
    for (std::size_t i = 0; i < kRatingCriteria; i++)
        sums[kGroupOf[position][i]] += pointsFor(i, criteria.counts[i]);
    double rating = 0;
    for (std::size_t group = kPointGroups; group-- > 0;)
    {
        const int divisor = kDivisors[position][group], sum = sums[group];
        // A mark that has been started counts in full, so 63 / 17 gives 4 and not 3. The lower
        // limit of 0 keeps a bad group from taking away marks earned in another.
        const int marks = std::max(sum / divisor + (sum % divisor != 0), 0);
        rating += marks * weights[group];
    }
    // Cuts off the fraction: 3.2 becomes 3.
    return int(rating);
}

// The report and the statistics must belong to the player at this place. Criteria that aren't set
// here stay 0.
int playerMatchRating(int side, int place, const MatchPlayerReport& report,
                      const PlayerStatistics& statistics)
{
    const auto& teams = match().statistics.teams;
    // This is the other team's total, even for a player who was on the pitch for only a part of
    // the match.
    const int conceded = teams[1 - side].goals;
    RatingCriteria criteria;
    auto& counts = criteria.counts;
    criteria.position = ratedPositionOf(side, TEAMSHEET_get(side).players[place]);
    counts[kAppearance] = report.substituted ? 2 : 1;
    counts[kMinutes] = report.minutes;
    counts[kGoals] = statistics.goals;
    counts[kShots] = report.shots;
    counts[kShotsOnTarget] = report.shotsOnTarget;
    counts[kShotsOffTarget] = report.shots - report.shotsOnTarget;
    counts[kPassesAttempted] = report.passAttempts;
    counts[kPassesCompleted] = report.successfulPasses;
    counts[kPassesFailed] = report.passAttempts - report.successfulPasses;
    // Converts frames to seconds, at 60 frames each: 3600 frames are 60 seconds and give 10
    // points. The middle element is left out.
    counts[kBallInEndZones] = (statistics.possessionFrames[0] + statistics.possessionFrames[2]) / 60;
    counts[kTacklesAttempted] = report.attemptedTackles;
    counts[kTacklesWon] = report.successfulTackles;
    // Conceding no goal counts like one more event.
    counts[kLobsAndCleanSheet] = statistics.passEvents + (conceded == 0);
    counts[kFouls] = statistics.foulsCommitted;
    // Each flag adds one, so the count is 0, 1 or 2.
    counts[kYellowCards] = bool(statistics.cards & kCardBooked) + bool(statistics.cards & kCardSecondBooking);
    counts[kSentOff] = bool(statistics.cards & kCardSentOff);
    counts[kGoalsConceded] = conceded;
    counts[kTeamSaves] = teams[side].saves;
    return ratePlayer(criteria);
}

} // namespace TM
