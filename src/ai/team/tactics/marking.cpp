#include "ai/team/tactics/marking.h"

#include "ai/team/manager/manager.h"
#include "ai/team/tactics/pace.h"
#include "ai/team/tactics/pressing.h"
#include "ai/team/tactics/state.h"
#include "system/random.h"

namespace
{

// Returns the z behind which the team's players do not go. The bolder the team, the higher it lies.
float depthLimit(const MatchTeam& team)
{
    constexpr float byMentality[] = {0.925f, 0.9f, 0.875f, 0.85f, 0.8f};
    constexpr float lookAhead = 30, behindBall = 400, farBall = 2000, highest = 0.75f;
    const GoalEnd goal = GoalEnd::defendedBy(team);
    const BallState& ball = match().ball;
    const float ballTargetZ = AI_ballTargetPoint().z, ballDepth = goal.depthOf(ball.position);
    const float share = byMentality[int(match().tactics.plans[team.index].mentality)];
    float limit = goal.lineZ() * share;
    if (goal.depthOf(limit) > goal.depthOf(ballTargetZ + lookAhead * ball.velocity.z) - behindBall)
        limit = ballTargetZ * 1.1f;
    else if (ballDepth > farBall)
        limit = goal.lineZ() * std::max(share * farBall / ballDepth, highest);
    // Holding a line is pointless while a team-mate stands behind it.
    for (const PlayerRef player : team.onPitch())
        if (const float z = PLAYER_getPosition(*player).z;
            !TACTICS_followsOrders(*player) && goal.depthOf(z) < goal.depthOf(limit))
            limit = z;
    return limit;
}

// Markers concentrate more in a match with many goals.
bool rollAnticipation(const MatchTeam& team)
{
    constexpr float framesPerClockSecond = 50, manyGoalsInHalf = 4, mostGoalsInHalf = 20;
    const MatchState& state = match().state;
    const auto& statistics = match().statistics.teams;
    const float halves = float(std::max(state.clock.frame, 1)) /
                         (float(std::max(state.periods[kFirstHalf].length, 1)) * framesPerClockSecond);
    const float goalsInHalf =
        std::min(float(statistics[0].goals + statistics[1].goals) / halves, mostGoalsInHalf);
    const float careless =
        float(DIFFICULTY_rowValue(team.humanControllers ? DifficultyColumn::humanBadMarkPlayerPercent
                                                        : DifficultyColumn::cpuBadMarkPlayerPercent,
                                  team.index));
    return float(RAND_percent()) > (goalsInHalf > manyGoalsInHalf ? careless / goalsInHalf : careless);
}

// The nearer the attacker is to the ball and to the goal, the tighter he is marked.
float markingDistance(const MatchPlayer& marker, const MatchPlayer& attacker)
{
    struct Tightness
    {
        float ballShare, least, most;
    };
    constexpr float nearGoal = 1200, farFromGoal = 2500, leastKeptGap = 200, mostKeptGap = 500;
    constexpr Tightness bySetting[] = {{1.0f / 4, 100, 400}, {1.0f / 8, 80, 150}, {1.0f / 16, 50, 80}};
    const Vector3 position = PLAYER_getPosition(attacker);
    const float toBall = TACTICS_ballDistance(attacker);
    const float toGoal = GoalEnd::defendedBy(*marker.team).roughDistanceTo(position);
    float distance = toBall / (toGoal < nearGoal ? 6 : toGoal < farFromGoal ? 4 : 3);
    if (const float gap = MATCHMATH_octagonalDistance(PLAYER_getPosition(marker), position); gap < distance)
        distance = std::clamp(gap, leastKeptGap, mostKeptGap);
    const Tightness& tightness = bySetting[int(match().tactics.plans[marker.team->index].defenceSetting)];
    return std::clamp(std::min({distance, toGoal / 8, toBall * tightness.ballShare}), tightness.least,
                      tightness.most);
}

// Returns the place `step` from the marked one. A marker does not follow his man behind the line, which would
// play him onside: he waits on the line, level with where the runner is now.
Vector3 keepInLine(Vector3 marked, Vector3 step, const MatchPlayer& attacker, const GoalEnd& goal)
{
    const TacticsState& tactics = match().tactics;
    Vector3 point = marked + step;
    if (attacker.task == Task::runToPoint && goal.depthOf(point) < goal.depthOf(tactics.offsideLine))
        return {PLAYER_getPosition(attacker).x + step.x, 0, tactics.offsideLine};
    point.z = goal.depthOf(point) < goal.depthOf(tactics.lastLineDepth)
                  ? tactics.lastLineDepth
                  : goal.noDeeperThan(tactics.offsideLine, point.z);
    return point;
}

// Midfielders and forwards stay higher up while their man is no danger.
float markerDepthLimit(const MatchPlayer& marker, const MatchPlayer& attacker)
{
    constexpr float higher = 0.7f, far = 1200;
    const float limit = depthLimit(*marker.team);
    const bool remote = std::fabs(PLAYER_getPosition(attacker).z) < std::fabs(higher * limit) ||
                        TACTICS_ballDistance(attacker) > far;
    const bool calm = GoalEnd::defendedBy(*marker.team).depthOf(match().ball.position) > far &&
                      PLAYER_getSpeed(attacker) < kPaceRun;
    return !TACTICS_isDefender(marker) && remote && calm ? higher * limit : limit;
}

struct MarkerPace
{
    float pace;
    bool facesBall;
};

// `lead` is how much nearer the marker is to his goal than the place that he marks.
MarkerPace markerPace(const MatchPlayer& marker, float manSpeed, float way, float lead, float distance)
{
    constexpr float there = 50, near = 150, nearUpfield = 300, far = 800;
    if (lead > -distance && way < std::max(there, distance))
        return {way < there ? way / there * kPaceWalk : kPaceTrot, true};
    const bool inOwnThird =
        GoalEnd::defendedBy(*marker.team).thirdOf(PLAYER_getPosition(marker)) == Third::defensive;
    if (way < (inOwnThird ? near : nearUpfield))
        return {manSpeed * 1.2f, lead <= 0};
    return {manSpeed >= kPaceFast || way > far ? kPaceSprint : manSpeed * 1.5f, false};
}

// The computer lets its cover lapse for parts of the match at the middle levels, unless it is behind.
bool coversCentreBacks(const MatchTeam& team)
{
    const int level = DIFFICULTY_getLevel(team.index);
    if (team.humanControllers || level == 3)
        return true;
    if (level == 0)
        return false;
    const auto& statistics = match().statistics.teams;
    const float played = TEAMMGR_matchFraction();
    const bool lapses = level == 1 ? (played > 0.33f && played < 0.66f) || played > 0.8f
                                   : (played > 0.4f && played < 0.55f) || played > 0.9f;
    return !lapses || statistics[team.index].goals < statistics[1 - team.index].goals;
}

bool mayTuckIn(const MatchPlayer& player)
{
    const RoleKind role = TACTICS_roleOf(player).kind;
    if (!TACTICS_isDefender(player) || !LINEUP_isOnFlank(player.positionCode) || TACTICS_isOnBall(player) ||
        role == RoleKind::mark)
        return false;
    // Hysteresis: once he is inside, the ball must come farther onto his wing to call him back.
    const TacticalOrders& orders = TACTICS_ordersOf(player);
    const float wing = PitchModel::kPenaltyAreaHalfWidth * (orders.tuckedIn ? 1.1f : 0.85f);
    const float ballX = match().ball.position.x;
    return ballX * orders.formationTarget.x <= 0 || std::fabs(ballX) <= wing;
}

void tuckInFullBack(const MatchTeam& team, Vector3 gap, float drawnBy)
{
    constexpr float fullyDrawn = 480;
    PlayerRef nearest;
    float least = match().pitch.halfWidth;
    for (const PlayerRef player : TACTICS_outfield(team))
        if (const float distance = MATCHMATH_planarDistance(TACTICS_ordersOf(*player).formationTarget, gap);
            distance < least && mayTuckIn(*player))
        {
            least = distance;
            nearest = player;
        }
    if (!nearest)
        return;
    TacticalOrders& orders = TACTICS_ordersOf(*nearest);
    const Vector3 slot = orders.formationTarget;
    TACTICS_setTarget({std::lerp(slot.x, gap.x, std::min(drawnBy / fullyDrawn, 1.0f)), 0, slot.z}, *nearest,
                      TargetMode::tuckIn);
    orders.facePoint = match().ball.position;
    // The pace that he was given is for his slot, where he may be standing already.
    orders.pace = std::max(orders.pace, TACTICS_formationPace(*nearest, orders.target));
}

} // namespace

void TACTICS_markAttacker(MatchPlayer& marker, MatchPlayer& attacker)
{
    const GoalEnd goal = GoalEnd::defendedBy(*marker.team);
    TacticalOrders& orders = TACTICS_ordersOf(marker);
    if (marker.markingTarget != attacker || attacker.marker != marker)
        orders.anticipates = rollAnticipation(*marker.team);
    marker.markingTarget = attacker;
    attacker.marker = marker;
    orders.goalSide = false;

    const Vector3 position = PLAYER_getPosition(attacker);
    const float speed = PLAYER_getSpeed(attacker), distance = markingDistance(marker, attacker);
    const Vector3 marked =
        orders.anticipates && speed >= kPaceRun ? ACTOR_of(attacker).getMoveTarget() : position;
    Vector3 point = keepInLine(marked, goal.stepFrom(position, distance), attacker, goal);
    point.z = goal.noDeeperThan(markerDepthLimit(marker, attacker), point.z);
    TACTICS_setTarget(point, marker, TargetMode::marking);

    const float lead = goal.distanceTo(marked) - goal.distanceTo(PLAYER_getPosition(marker));
    const auto [pace, facesBall] =
        markerPace(marker, speed, PLAYER_distanceTo(marker, point), lead, distance);
    orders.pace = pace;
    orders.facePoint = facesBall || pace < kPaceJog ? match().ball.position : point;
    orders.arrives = true;
    orders.urgency = std::min(kUrgencyCalm, TACTICS_getUrgency(attacker));
}

void TACTICS_freePosition(MatchPlayer& defender)
{
    constexpr float higher = 0.8f, near = 1500, watchBallWithin = 480;
    const BallState& ball = match().ball;
    const GoalEnd goal = GoalEnd::defendedBy(*defender.team);
    TacticalOrders& orders = TACTICS_ordersOf(defender);
    if (!defender.team->humanControllers && ball.possessor)
        TACTICS_tackleIfInReach(defender, *ball.possessor);
    orders.goalSide = false;

    float limit = depthLimit(*defender.team);
    if (!TACTICS_isDefender(defender) && std::fabs(ball.position.z) < std::fabs(limit) &&
        !FIELD_isInAnyPenaltyArea(ball.position))
        limit *= higher;
    Vector3 target = orders.formationTarget;
    target.z = goal.noDeeperThan(limit, goal.noDeeperThan(match().tactics.lastLineDepth, target.z));

    const float toBall = TACTICS_ballDistance(defender);
    const bool leavesPlay = TACTICS_isTargetAcrossBall(defender, target, goal);
    TACTICS_setTarget(target, defender, leavesPlay ? TargetMode::formation : TargetMode::defensiveFormation);
    if (leavesPlay)
        orders.pace =
            std::min(goal.depthOf(PLAYER_getPosition(defender)), toBall) < near ? kPaceTrot : kPaceRun;
    else
        orders.pace = TACTICS_formationPace(defender, target);
    const bool facesBall = leavesPlay || toBall < watchBallWithin || orders.pace < kPaceRun;
    orders.facePoint = facesBall ? ball.position : target;
    orders.urgency = TACTICS_formationUrgency(defender, target);
    orders.arrives = true;
}

void TACTICS_coverDrawnDefender(const MatchTeam& team)
{
    constexpr float outOfLine = 144, outOfPlace = 288;
    const GoalEnd goal = GoalEnd::defendedBy(team);
    if (coversCentreBacks(team))
        for (const PlayerRef player : TACTICS_outfield(team))
        {
            const TacticalOrders& orders = TACTICS_ordersOf(*player);
            const float forward = goal.depthOf(orders.target) - goal.depthOf(orders.formationTarget);
            const float across = std::fabs(orders.target.x - orders.formationTarget.x);
            if (forward > outOfLine && forward + across > outOfPlace && AI_isCentralDefender(*player))
                tuckInFullBack(team, orders.formationTarget, MATCHMATH_planarLength({across, 0, forward}));
        }
    for (const PlayerRef player : TACTICS_outfield(team))
        TACTICS_ordersOf(*player).tuckedIn = TACTICS_getTargetMode(*player) == TargetMode::tuckIn;
}
