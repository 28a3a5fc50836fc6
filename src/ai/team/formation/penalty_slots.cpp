#include "ai/team/formation/penalty_slots.h"

#include "match/core/match.h"
#include "system/sort.h"

// By falling x, for a goal at +z whose penalty area begins at kPointsAreaLine. They move with that line: else
// they would lie ahead of the ball, or behind the goal.
static constexpr float kPointsAreaLine = 2356;
using WaitingPoints = std::array<Vector3, 6>;
static constexpr WaitingPoints kDefenders = {
    {{1107, 0, 2425}, {952, 0, 2324}, {430, 0, 2314}, {-245, 0, 2209}, {-750, 0, 2324}, {-1107, 0, 2480}}};
static constexpr WaitingPoints kAttackers = {
    {{1107, 0, 2325}, {1107, 0, 2050}, {530, 0, 2324}, {-346, 0, 2227}, {-677, 0, 2324}, {-1089, 0, 2389}}};

// Those nearest to the goal take the points, without crossing each other's way.
static void giveOutPoints(SlotPositions& positions, const MatchTeam& team, std::span<const Vector3> points)
{
    std::array<std::int32_t, MatchTeam::kPlayers> keys{}, slots{};
    std::size_t count = 0;
    for (const PlayerRef player : team.onPitch())
        if (!player->isKeeper())
        {
            slots[count] = player->formationSlot;
            keys[count++] = std::int32_t(positions[player->formationSlot].z);
        }
    SORT_shellpairs({keys.data(), count}, {slots.data(), count});
    for (std::size_t i = 0; i < points.size(); i++)
        keys[i] = std::int32_t(positions[slots[i]].x);
    SORT_shellpairs({keys.data(), points.size()}, {slots.data(), points.size()});
    for (std::size_t i = 0; i < points.size(); i++)
        positions[slots[i]] = points[i] + Vector3{0, 0, match().pitch.penaltyAreaLine - kPointsAreaLine};
}

// Out of the taker's run-up, and out of the area.
static void keepClear(Vector3& position)
{
    constexpr float runUp = 960, runUpHalfWidth = 240;
    const PitchModel& pitch = match().pitch;
    const float spot = pitch.penaltySpots[1].z, aside = std::fabs(position.x);
    if (aside < runUpHalfWidth)
    {
        const float reach = std::sqrt(runUp * runUp - aside * aside);
        if (std::fabs(position.z - spot) < reach)
            position.z = spot - reach;
    }
    if (aside < PitchModel::kPenaltyAreaHalfWidth + 16)
        position.z = std::min(position.z, pitch.penaltyAreaLine - 32);
}

std::array<SlotPositions, 2> FORMATION_placeForPenalty()
{
    const Vector3 ball = match().ball.position;
    const int end = ball.z >= 0;
    // The positions are computed for the goal at +z, and mirrored for the other one.
    const auto flip = [end](SlotPositions& positions)
    {
        for (Vector3& position : positions)
            position.z = end ? position.z : -position.z;
    };
    std::array<SlotPositions, 2> both;
    int waiting = kDefenders.size();
    for (const MatchTeam& team : match().teams)
    {
        SlotPositions& positions = both[team.index];
        positions = FORMATION_placePlayers(ball, Shape::defending, team.index);
        flip(positions);
        waiting = std::clamp(team.playerCount - 4, 0, waiting);
        const WaitingPoints& points = team.defendedEnd == end ? kDefenders : kAttackers;
        giveOutPoints(positions, team, {points.data(), std::size_t(waiting)});
        std::for_each(positions.begin() + 1, positions.end(), keepClear);
        flip(positions);
    }
    return both;
}
