// The attackers' runs: behind the defence for a through ball, to the offside line, and into the box.

#include "ai/player/tasks/forward_run.h"
#include "ai/team/decide/long_balls.h"
#include "ai/team/tactics/attack.h"
#include "ai/team/tactics/state.h"
#include "ai/team/tactics/view.h"
#include "match/core/search.h"
#include "system/random.h"

namespace
{

// A player nearer to the offside line than this has no room for a run.
constexpr float kRunUp = 400;

float distanceFromLine(const MatchPlayer& player)
{
    return std::fabs(PLAYER_getPosition(player).z - match().tactics.offsideLine);
}

// Starts the run, unless a team-mate is running to within `laneWidth` of the same x.
void runIfLaneIsFree(MatchPlayer& runner, Vector3 point, float laneWidth)
{
    for (const PlayerRef mate : runner.team->onPitch())
        if (mate->task == Task::runToPoint && std::fabs(mate->runTarget.x - point.x) < laneWidth)
            return;
    AI_cpuRunOffside(runner, point);
}

// Returns how readily a player in this line-up position makes a run, 0..1.
float runWeight(int position)
{
    constexpr float defenders[] = {0, 0, 0.8f, 0.3f, 0, 0, 0, 0.3f, 0.8f};
    constexpr int lastHolding = 13, lastMidfielder = 20, lastAttackingMidfielder = 25;
    if (position < int(std::size(defenders)))
        return defenders[std::max(position, 0)];
    if (position <= lastMidfielder)
        return position <= lastHolding ? 0.4f : 0.6f;
    return position <= lastAttackingMidfielder ? 0.8f : 1;
}

// Returns a number that grows with the time between runs. They come more often while the owner looks for a
// pass, and more rarely when many players are ahead of the ball already.
int runRarity()
{
    constexpr int usual = 120, longSpell = 750, enoughAhead = 3;
    const int age = TACTICS_possessionAge(), ahead = match().tactics.attackersBeyondBall;
    int rarity = usual;
    if (age > longSpell)
        rarity = (age % longSpell + longSpell) * usual / longSpell;
    else if (age > 100)
        rarity = age > 500 ? 20 : age > 250 ? 30 : 60;
    return ahead >= enoughAhead ? rarity * ahead : rarity;
}

// Returns 1 for a point with nobody near, and less the more it is crowded. Team-mates count double.
float freeSpaceAt(Vector3 point, const MatchTeam& team)
{
    // A parabola over the distance that is 1 on the point and falls to 0 at the range.
    constexpr float range = 600, linear = 8.333333e-05f, quadratic = 2.9166665e-06f;
    float space = 1;
    for (const MatchTeam& side : match().teams)
        for (const PlayerRef player : side.onPitch())
            if (const float d = MATCHMATH_octagonalDistance(PLAYER_getPosition(*player), point); d <= range)
            {
                const float nearness = std::clamp(1 + d * linear - d * d * quadratic, 0.0f, 1.0f);
                space *= 1 - (side.index == team.index ? nearness : nearness / 2);
            }
    return space;
}

struct RunPlace
{
    Vector3 point;
    float space = 0;
};

RunPlace findPlaceOnLine(const MatchPlayer& runner)
{
    constexpr int samples = 5;
    constexpr float margin = 400;
    const float reach = std::clamp(distanceFromLine(runner) / 4, 200.0f, 500.0f);
    Vector3 point{PLAYER_getPosition(runner).x - reach, 0, match().tactics.offsideLine};
    RunPlace best;
    for (int i = 0; i < samples; i++, point.x += reach / 2)
    {
        point = AI_clampToPitch(point, margin);
        if (const float space = freeSpaceAt(point, *runner.team); space > best.space)
            best = {point, space};
    }
    return best;
}

void tryRunToLine(const MatchTeam& team)
{
    constexpr float rested = 0.75f, wing = 0.66f, longestCentralRun = 3000, laneWidth = 480;
    constexpr float bestRunValue = 300;
    const auto outfield = TACTICS_outfield(team);
    if (outfield.empty() || TEAM_findPlayerInTask(team, Task::runToPoint))
        return;
    MatchPlayer& runner = *outfield[std::size_t(RAND_next16()) % outfield.size()];
    if (runner.task != Task::openPlay || runner.energy < rested)
        return;
    const float roll = float(RAND_next16() % (100 * runRarity() - 9) + 10);
    const float mostValue = bestRunValue * runWeight(runner.positionCode), way = distanceFromLine(runner);
    const bool onWing = std::fabs(PLAYER_getPosition(runner).x) >= wing * match().pitch.halfWidth;
    if (roll >= mostValue || way < kRunUp || (!onWing && way > longestCentralRun))
        return;
    if (const RunPlace place = findPlaceOnLine(runner); roll < mostValue * place.space)
        runIfLaneIsFree(runner, place.point, laneWidth);
}

// Those who are in the box or at the line hurry. While they are few, the nearest of the others joins them.
void fillBox(const MatchPlayer& owner)
{
    constexpr int enough = 3;
    constexpr float atLine = 320, laneWidth = 160;
    const GoalEnd goal = GoalEnd::attackedBy(*owner.team);
    const PlayerRef keeper = TEAM_getGoalkeeper(owner.team->opponent->index);
    const Vector3 goalMouth = keeper ? PLAYER_getPosition(*keeper) : goal.centre();
    PlayerRef next;
    float least = match().pitch.halfLength;
    int forward = 0;
    for (const PlayerRef player : owner.team->onPitch())
    {
        if (player == owner)
            continue;
        if (FIELD_isInPenaltyArea(ACTOR_of(*player).getMoveTarget(), goal.index()) ||
            distanceFromLine(*player) < atLine)
        {
            TACTICS_hurry(*player, kPaceFast, kUrgencyKeen);
            TACTICS_ordersOf(*player).arrives = true;
            forward++;
        }
        else if (const float distance = MATCHMATH_octagonalDistance(PLAYER_getPosition(*player), goalMouth);
                 distance < least)
        {
            least = distance;
            next = player;
        }
    }
    if (forward < enough && next && next->task == Task::openPlay)
        runIfLaneIsFree(*next,
                        {ACTOR_of(*next).getMoveTarget().x, 0, goal.zAtDepth(PitchModel::kGoalAreaDepth)},
                        laneWidth);
}

} // namespace

bool AI_canCloseDown(const MatchPlayer& owner)
{
    const Vector3 point = AI_ballTargetPoint();
    return GoalEnd::attackedBy(*owner.team).depthOf(point) < match().pitch.fifthLength &&
           std::fabs(point.x) > PitchModel::kPenaltyAreaHalfWidth;
}

void TACTICS_startThroughBallRun(const MatchPlayer& owner)
{
    constexpr OptionScore promising = 5000;
    constexpr float laneWidth = 240;
    const auto option = CPUAI_buildThroughBallOptions(owner, false);
    if (!option || !option->receiver || option->score <= promising ||
        distanceFromLine(*option->receiver) <= kRunUp)
        return;
    MatchPlayer& runner = *option->receiver;
    TACTICS_setTarget(option->point, runner, TargetMode::throughBallRun);
    TacticalOrders& orders = TACTICS_ordersOf(runner);
    orders.sentOnRun = true;
    orders.facePoint = option->point;
    orders.pace = kPaceRun;
    orders.urgency = kUrgencyKeen;
    if (runner.task != Task::runToPoint)
        runIfLaneIsFree(runner, option->point, laneWidth);
}

void TACTICS_startRun(const MatchPlayer& owner)
{
    if (AI_canCloseDown(owner))
        fillBox(owner);
    else
        tryRunToLine(*owner.team);
}
