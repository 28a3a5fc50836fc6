#include "match/control/sniper.h"

#include "ai/team/messages.h"
#include "ai/team/space/space.h"
#include "geom2d/measure.h"
#include "match/core/actors.h"
#include "match/core/attributes.h"

void CPUAI_resetSelection()
{
    match().control.sniper = {};
}

std::array<PlayerRef, SniperState::kCandidates> SNIPER_pickCandidates(const MatchPlayer& player)
{
    constexpr int mostOfOneLine = 2;
    std::array<PlayerRef, SniperState::kCandidates> candidates;
    int count = 0;
    const auto offer = [&](int most, auto fits)
    {
        for (const PlayerRef mate : player.team->onPitch())
            if (count < SniperState::kCandidates && most > 0 && mate != player && fits(mate->positionCode) &&
                std::ranges::find(candidates, mate) == candidates.end())
            {
                candidates[count++] = mate;
                most--;
            }
    };
    if (FIELD_getThird(player.team->defendedEnd, PLAYER_getPosition(player).z) != Third::defensive)
        offer(mostOfOneLine, [](int code) { return LINEUP_groupOf(code) == PositionGroup::attack; });
    offer(mostOfOneLine, [](int code)
          { return LINEUP_groupOf(code) == PositionGroup::midfield && !LINEUP_isOnFlank(code); });
    offer(SniperState::kCandidates, [](int code) { return LINEUP_groupOf(code) == PositionGroup::defence; });
    offer(SniperState::kCandidates, [](int) { return true; });
    return candidates;
}

PlayerRef SNIPER_chosenCandidate()
{
    const SniperState& sniper = match().control.sniper;
    return sniper.selected == SniperState::kNone ? PlayerRef() : sniper.candidates[sniper.selected];
}

void AI_postPassTargetMessages()
{
    constexpr int lifetime = 2, count = SniperState::kCandidates;
    const SniperState& sniper = match().control.sniper;
    const bool chosen = sniper.selected != SniperState::kNone;
    const int first = chosen ? sniper.selected - sniper.firstShown + count : 0;
    for (int i = 0; i < count; i++)
    {
        const int slot = (first + i) % count;
        if (const PlayerRef candidate = sniper.candidates[slot])
            AIMSG_post(candidate, lifetime,
                       chosen ? AiMessageType::passChoiceSelected : AiMessageType::passChoice, float(slot),
                       slot == sniper.selected, float(candidate->team->index));
    }
}

std::optional<SteeredRun> SNIPER_storedAimPoint(const MatchPlayer& player)
{
    const SniperState& sniper = match().control.sniper;
    if (!sniper.active || SNIPER_chosenCandidate() != player || sniper.steerFrame == SniperState::kNone)
        return {};
    return SteeredRun{sniper.aimPoint, sniper.runSpeed};
}

bool SNIPER_isForwardRun(const MatchPlayer& player)
{
    constexpr float runningSpeed = 4.5f, awayFromBall = 0.125f;
    const Vector3 position = PLAYER_getPosition(player);
    const float toBall = MATCHMATH_heading(position, match().ball.position);
    const float goalLine = match().pitch.goalLineZ[1 - player.team->defendedEnd];
    return PLAYER_getSpeed(player) >= runningSpeed &&
           MATCHMATH_absWrapTurn(PLAYER_getFacing(player) - toBall) >= awayFromBall &&
           std::fabs(ACTOR_of(player).getMoveTarget().z - goalLine) <= std::fabs(position.z - goalLine);
}

static bool isGaugePerfect(const MatchPlayer& passer, float gauge)
{
    constexpr float perfect = 0.75f, marginPerSkill = 0.001f;
    return std::fabs(gauge - perfect) <=
           float(PLAYER_getAttribute(passer, Attribute::passing)) * marginPerSkill;
}

float SNIPER_scaleByComposure(const MatchPlayer& passer, float frames, float gauge)
{
    return isGaugePerfect(passer, gauge) ? frames : (gauge / 3 + 0.75f) * frames;
}

Vector3 SNIPER_leadPoint(Vector3 target, const MatchPlayer& passer, float gauge)
{
    if (isGaugePerfect(passer, gauge))
        return target;
    const Vector3 from = PLAYER_getPosition(passer);
    return from + AI_diffXZ(target, from) * (0.9f + gauge * 0.13333334f);
}

Vector3 SNIPER_pullIntoZone(Vector3 point, const MatchPlayer& player, float minimum)
{
    constexpr int bisections = 4;
    const auto isInside = [&](Vector3 place)
    {
        return AISPACE_regionContains(AISPACE_regionOf(Partition::combined, player),
                                      AISPACE_diagram(Partition::combined), place);
    };
    if (isInside(point))
        return point;
    const Vector3 from = PLAYER_getPosition(player);
    const auto [distance, heading] = PLANE_distanceheading(point, from);
    float reach = distance / 2, step = reach;
    for (int i = 0; i < bisections; i++)
    {
        step /= 2;
        reach += isInside(PLANE_offset(from, reach, heading)) ? step : -step;
    }
    return PLANE_offset(from, std::max(reach, minimum), heading);
}

RegionNeighbours AI_regionNeighbourPoints(const MatchPlayer& player)
{
    const Partition partition = player.team->index == 0 ? Partition::home : Partition::away;
    RegionNeighbours neighbours;
    const auto add = [&](VoronoiPoint point)
    {
        if (neighbours.count < int(neighbours.points.size()))
            neighbours.points[neighbours.count++] = AISPACE_toGround(point);
    };
    bool alongBorder = false;
    for (const RegionEdge edge : AISPACE_regionWalkStart(partition, player))
    {
        const bool border = edge.neighbour == kVoronoiNone;
        if (border != std::exchange(alongBorder, border))
            add(edge.from);
        if (!border)
            add(AISPACE_diagram(partition).faces[edge.neighbour].site);
    }
    return neighbours;
}
