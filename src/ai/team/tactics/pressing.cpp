/*
 * Works out where the defenders who go for the ball's owner should run, how fast, and what they
 * should face. The presser and the second defender each build an approach from the role they are
 * given, change it if the owner's next touch can be won, and write it into their orders as the
 * last step. The distance to keep from the owner comes from difficulty tables and shrinks with the
 * age of the possession. A team set to press can also send extra players straight at the owner,
 * which overwrites their earlier orders.
 */
#include "ai/team/tactics/pressing.h"

#include "ai/player/receive/reach.h"
#include "ai/player/receive/reception.h"
#include "ai/team/tactics/view.h"
#include "match/control/handover.h"
#include "match/core/attributes.h"

namespace
{

// Distances from a defender to his target, by which he chooses his pace.
constexpr float kAtTarget = 50, kNearTarget = 100, kShortOfTarget = 200, kFarFromTarget = 400;

// At the harder levels a human who keeps the sprint button down is punished for it.
bool isSprintPunished(const MatchPlayer& owner)
{
    return CONTROL_isAction11Active(owner) && match().tactics.level >= 2;
}

struct StandOff
{
    float feet;      // when the owner has just got the ball
    float perSecond; // the units by which it shrinks
};

// Picks the table columns by whether humans control the team and by the distance from its goal. In
// the middle third the distance is blended: with table values of 10 and 20 and a rate of 30, a
// point halfway through that third gives 15 feet and a rate of 25.
StandOff standOffAt(const MatchTeam& team, float distanceFromGoal)
{
    using enum DifficultyColumn;
    const auto value = [&](DifficultyColumn cpu, DifficultyColumn human)
    { return float(DIFFICULTY_value(team.humanControllers ? human : cpu, team.index)); };
    const float third = match().pitch.thirdLength;
    if (distanceFromGoal > 2 * third)
        return {value(cpuMarkDistanceHalf, humanMarkDistanceHalf),
                value(cpuCloseDownPerSecondTheirThird, humanCloseDownPerSecondTheirThird)};
    const float rate = value(cpuCloseDownPerSecondOwnThird, humanCloseDownPerSecondOwnThird);
    if (distanceFromGoal > third)
    {
        const float near = value(cpuMarkDistanceThird, humanMarkDistanceThird);
        const float extra =
            (value(cpuMarkDistanceHalf, humanMarkDistanceHalf) - near) * (distanceFromGoal - third) / third;
        return {near + extra, rate - extra};
    }
    return {distanceFromGoal <= PitchModel::kPenaltyAreaDepth
                ? value(cpuMarkDistance18Yards, humanMarkDistance18Yards)
                : value(cpuMarkDistanceGoal, humanMarkDistanceGoal),
            rate};
}

// Tells whether a computer's defender is near enough to take the owner on.
bool hasTackleChance(const MatchPlayer& defender, const MatchPlayer& owner)
{
    if (defender.team->humanControllers)
        return false;
    const Vector3 position = PLAYER_getPosition(owner);
    const float closeness =
        1 - MATCHMATH_octagonalDistance(position, PLAYER_getPosition(defender)) / match().pitch.halfLength;
    // Closeness is 1 at the owner and falls to 0 at half a pitch length. So 0.75 means within a
    // quarter of that length, and 0.9, used while the owner is in his own half, within a tenth.
    // Without a possessor only the organicDefence case can give a chance, and then at any
    // distance.
    if (owner.task == Task::organicDefence)
        return !match().ball.possessor || closeness >= 0.5f;
    return match().ball.possessor &&
           closeness > (GoalEnd::defendedBy(*owner.team).isInHalf(position) ? 0.9f : 0.75f);
}

// Hysteresis: he must be nearer and more clearly goal-side to get the flag than to keep it.
void updateGoalSide(const MatchPlayer& presser, const MatchPlayer& owner)
{
    constexpr float keepWithin = 400, gainWithin = 240, clearLead = 80;
    const GoalEnd goal = GoalEnd::defendedBy(*presser.team);
    const float lead =
        goal.roughDistanceTo(PLAYER_getPosition(owner)) - goal.roughDistanceTo(PLAYER_getPosition(presser));
    const float distance = TACTICS_ballDistance(presser);
    bool& goalSide = TACTICS_ordersOf(presser).goalSide;
    // Lead is positive when the presser is nearer to his goal than the owner is. Between the
    // limits the flag keeps its value: at a distance of 300 with a lead of 50 neither branch
    // applies.
    if (!match().ball.possessor || PLAYER_getSpeed(presser) > kPaceRun || distance > keepWithin || lead < 0)
        goalSide = false;
    else if (distance < gainWithin && lead > clearLead)
        goalSide = true;
}

// Returns the next touch of a sprinting human, which the computer tries to get to first.
std::optional<ExpectedReception> touchToIntercept(const MatchPlayer& defender, const MatchPlayer& owner)
{
    // The owner must also be in the half that the defender protects. In all other cases the result
    // is empty and the caller keeps its ordinary approach.
    if (match().ball.possessor != owner || defender.team->humanControllers || !isSprintPunished(owner) ||
        !GoalEnd::defendedBy(*defender.team).isInHalf(PLAYER_getPosition(owner)))
        return {};
    return AI_pendingReception();
}

// Carries the line from the owner to the touch on by the given distance, so that the defender runs
// across the ball's path and does not stop at the touch. An owner at z 0 with a touch at z 200 and
// a distance of 100 gives z 300.
Vector3 pointBeyondTouch(const MatchPlayer& owner, Vector3 touch, float distance)
{
    return touch + AI_setLengthXZ(AI_diffXZ(touch, PLAYER_getPosition(owner)), distance);
}

// How a defender goes to his place.
struct Approach
{
    Vector3 target, facePoint;
    float pace;
    bool arrives = true;
};

// He faces where he runs, not the ball, and arrives is set only within the last 50 units.
Approach sprintTo(Vector3 target, float distance)
{
    return {target, target, kPaceSprint, distance <= kAtTarget};
}

// Sets the pace outright, where TACTICS_hurry only raises it. The flags goalSide and tackleChance
// are not touched, so callers must set them themselves.
void giveApproach(const MatchPlayer& defender, const Approach& approach, TargetMode mode)
{
    TACTICS_setTarget(approach.target, defender, mode);
    TacticalOrders& orders = TACTICS_ordersOf(defender);
    orders.facePoint = approach.facePoint;
    orders.pace = approach.pace;
    orders.arrives = approach.arrives;
    orders.urgency = kUrgencyKeen;
}

Approach approachOwner(const MatchPlayer& presser, const MatchPlayer& owner, Vector3 point)
{
    constexpr float leastLead = 16;
    const GoalEnd goal = GoalEnd::defendedBy(*presser.team);
    const Vector3 position = PLAYER_getPosition(owner), ball = match().ball.position;
    // Far from the presser's goal the pace depends only on how far up the pitch the owner is: 9 at
    // z 0, 6 at half of halfLength and 3 at the goal line.
    if (goal.thirdOf(position) == Third::attacking)
        return {point, ball,
                std::lerp(kPaceSprint, kPaceTrot, std::fabs(position.z) / match().pitch.halfLength)};
    const float distance = PLAYER_distanceTo(presser, point);
    const bool humanRuns =
        CONTROL_isAction11Active(owner) || (owner.controller && PLAYER_getSpeed(owner) > kPaceRun);
    // He counts as beaten unless he is at least 16 units nearer to his goal line than the ball,
    // and then sprints at any distance.
    const bool beaten = goal.depthOf(ball) - goal.depthOf(PLAYER_getPosition(presser)) < leastLead;
    // Against a running human the sprint starts beyond 200 units instead of 400, and a fast pace
    // covers the stretch from 200 down to 100.
    if (beaten || distance > (humanRuns ? kShortOfTarget : kFarFromTarget))
        return sprintTo(point, distance);
    if (humanRuns && distance > kNearTarget)
        return {point, ball, kPaceFast};
    return {point, ball, distance > kShortOfTarget ? kPaceRun : kPaceJog};
}

void raceForTouch(Approach& approach, const MatchPlayer& presser, const MatchPlayer& owner,
                  const ExpectedReception& touch)
{
    constexpr float beyond = 100, safety = 1.2f;
    const Vector3 point = pointBeyondTouch(owner, touch.point, beyond);
    const int frames = int(safety * PLAYER_distanceTo(presser, point) / PLAYER_getSprintSpeed(presser));
    // The time is stretched by a fifth as a margin. At a sprint speed of 9, a point 300 units away
    // takes 40 frames, so the touch must be more than 40 frames off. If he would be late he keeps
    // his old target but still sprints.
    if (match().state.clock.frame + frames < touch.arrivalFrame)
    {
        approach.target = point;
        approach.facePoint = PLAYER_getPosition(owner);
    }
    approach.pace = kPaceSprint;
}

float secondDefenderDistance(const MatchPlayer& second, const MatchPlayer& owner)
{
    constexpr float nearest = 200, farthest = 400, margin = 100;
    const float closing = TACTICS_closingDistance(second, owner);
    if (second.team->humanControllers)
        return std::clamp(closing * 2.5f + margin, nearest, farthest);
    const float ballDepth = GoalEnd::defendedBy(*second.team).depthOf(match().ball.position);
    // The clamp is not the last word for the computer: with the ball at depth 1200 the distance is
    // at most 150. The owner's distance to the pursuit point then sets the lower bound.
    const float wanted = std::min({std::clamp(closing * 1.5f + margin, nearest, farthest),
                                   TACTICS_ballDistance(second), ballDepth / 8});
    return std::max(wanted, PLAYER_distanceTo(owner, AI_pursuitPoint(second, owner)));
}

// He stands behind his partner, or behind the owner if he is the nearer of the two.
Vector3 placeBehindPartner(const MatchPlayer& second, const MatchPlayer& partner, const TacticalRole& role)
{
    const Vector3 owner = PLAYER_getPosition(*role.attacker), ahead = PLAYER_getPosition(partner);
    const float toPartner = MATCHMATH_octagonalDistance(ahead, PLAYER_getPosition(second));
    // He also counts as the nearer when the ball is no farther from him than his partner is. In
    // both cases the offset points from the owner towards the role's position.
    const bool nearer = TACTICS_ballDistance(second) <= std::max(TACTICS_ballDistance(partner), toPartner);
    return (nearer ? owner : ahead) +
           AI_setLengthXZ(AI_diffXZ(role.position, owner), secondDefenderDistance(second, *role.attacker));
}

// Against an owner near the goal line he moves inside to cut off the pull-back; on the wing he shades wide.
float shadeAcross(float x, Vector3 owner, const GoalEnd& goal)
{
    constexpr float wing = 1200;
    const float width = std::fabs(owner.x), depth = goal.depthOf(owner);
    // Here x is ignored and the place follows the owner. At x 1200 a depth of 150 gives 960, and a
    // depth of 100 gives 1080.
    if (width > 6 * depth)
        return owner.x * (width > 9 * depth ? 0.9f : 0.8f);
    return width > wing ? x * 1.05f : x;
}

bool reachesTouchFirst(const MatchPlayer& second, PlayerRef partner, const ExpectedReception& touch)
{
    const auto framesOf = [&](const MatchPlayer& player)
    { return int(MATCHMATH_octagonalDistance(PLAYER_getPosition(player), touch.point) / kPaceSprint); };
    const int frames = framesOf(second);
    // Frames are whole numbers and a tie goes to the partner, so that both do not leave their
    // places for the same touch.
    return (!partner || frames < framesOf(*partner)) &&
           match().state.clock.frame + frames < touch.arrivalFrame;
}

// A null exception leaves nobody out. The result is null if no other outfield player is found.
PlayerRef nearestOutfieldExcept(const MatchTeam& team, Vector3 point, PlayerRef except)
{
    PlayerRef nearest;
    for (const PlayerRef player : TACTICS_outfield(team))
        if (player != except &&
            (!nearest || PLAYER_distanceTo(*player, point) < PLAYER_distanceTo(*nearest, point)))
            nearest = player;
    return nearest;
}

void rushAtOwner(const MatchPlayer& defender, Vector3 owner)
{
    constexpr float challengeWithin = 96, beyondOwner = 48;
    const float distance = PLAYER_distanceTo(defender, owner);
    const Vector3 way = AI_diffXZ(owner, PLAYER_getPosition(defender));
    // Aiming 48 units past the owner keeps him running through the challenge. The lower bound of 1
    // avoids a division by zero when both stand on the same spot.
    const Vector3 target = owner + way * (beyondOwner / std::max(distance, 1.0f));
    TACTICS_ordersOf(defender).tackleChance = distance < challengeWithin;
    // The pace falls in step with the distance inside 96 units: at 48 it is 3.75.
    giveApproach(defender, {target, owner, std::min(distance / challengeWithin, 1.0f) * kPaceFast},
                 TargetMode::closeDown);
}

} // namespace

float TACTICS_closingDistance(const MatchPlayer& defender, const MatchPlayer& owner)
{
    constexpr float nearest = 54, impatience = 4, leastRateAtShield = 20, framesPerSecond = 60;
    const Vector3 position = PLAYER_getPosition(owner);
    // Width counts as extra distance from goal: an owner 800 units from the middle is treated as
    // 200 farther away.
    StandOff standOff = standOffAt(*defender.team, GoalEnd::defendedBy(*defender.team).depthOf(position) +
                                                       std::fabs(position.x) / 4);
    float seconds = float(TACTICS_possessionAge()) / framesPerSecond;
    if (isSprintPunished(owner))
        seconds *= impatience;
    // This comes on top of the factor for sprinting, so time can count sixteenfold. The least rate
    // makes sure that the distance shrinks even where the table gives little or nothing.
    if (match().ball.horizontalSpeed <= 0 && owner.task == Task::shield)
    {
        seconds *= impatience;
        standOff.perSecond = std::max(standOff.perSecond, leastRateAtShield);
    }
    const float distance =
        std::max(MATCHMATH_feetToUnits(standOff.feet) - seconds * standOff.perSecond, nearest);
    // Marking scales the result after the lower bound, so the final minimum runs from 81 at
    // marking 0 to 43.2 at marking 100. For example, 300 units less 5 seconds at 20 leave 200,
    // which marking 50 turns into 230.
    return distance * std::lerp(1.5f, 0.8f, float(PLAYER_getAttribute(defender, Attribute::marking)) / 100);
}

std::optional<Vector3> TACTICS_passInFlight()
{
    // The possessor is checked first because a pending reception can also be his own next touch,
    // as touchToIntercept uses it.
    const auto pass = match().ball.possessor ? std::nullopt : AI_pendingReception();
    return pass ? std::optional(pass->point) : std::nullopt;
}

// The role must have an attacker, since it is dereferenced unchecked. The approach is changed in
// steps, each of which may replace the target of the one before, and is stored only at the end.
void TACTICS_pressOwner(MatchPlayer& presser, const TacticalRole& role)
{
    constexpr float settleWithin = 64;
    MatchPlayer& owner = *role.attacker;
    TACTICS_tackleIfInReach(presser, owner);
    TACTICS_ordersOf(presser).tackleChance = hasTackleChance(presser, owner);
    updateGoalSide(presser, owner);

    Approach approach = approachOwner(presser, owner, role.position);
    if (const auto touch = touchToIntercept(presser, owner))
        raceForTouch(approach, presser, owner, *touch);
    // The cut-off point wins whenever it is nearer, even over a point chosen to win the touch.
    if (const Vector3 cutOff = AI_pursuitPoint(presser, owner);
        PLAYER_distanceTo(presser, cutOff) < PLAYER_distanceTo(presser, approach.target))
        approach.target = cutOff;
    // This has the last say on arrives. If no case applies, the value from approachOwner stands.
    if (CONTROL_isAction11Active(owner))
        approach.arrives = false;
    else if (PLAYER_distanceTo(presser, approach.target) < settleWithin)
        approach.arrives = true;
    else if (!match().ball.possessor)
        approach.arrives = false;
    giveApproach(presser, approach, TargetMode::closeDown);
}

void TACTICS_secondDefender(MatchPlayer& second, const TacticalRole& role, PlayerRef presser)
{
    constexpr float beyondTouch = 50;
    MatchPlayer& owner = *role.attacker;
    // If no presser is given, the human-controlled player of the team serves as partner; there may
    // be none.
    const PlayerRef partner = presser ? presser : CONTROL_findControlledPlayer(second.team->index);
    TacticalOrders& orders = TACTICS_ordersOf(second);
    // Only the presser's flag is kept up to date, so a value left from an earlier turn as presser
    // must go.
    orders.goalSide = false;
    TACTICS_tackleIfInReach(second, owner);
    if (partner && !second.team->humanControllers)
        orders.tackleChance = hasTackleChance(second, owner);

    Vector3 target = partner ? placeBehindPartner(second, *partner, role) : role.position;
    target.x = shadeAcross(target.x, PLAYER_getPosition(owner), GoalEnd::defendedBy(*second.team));
    const float distance = PLAYER_distanceTo(second, target);
    const bool ownerSprints = CONTROL_isAction11Active(owner);
    Approach approach{target, match().ball.position, distance > kShortOfTarget ? kPaceRun : kPaceJog};
    if (distance > (ownerSprints ? kShortOfTarget : kFarFromTarget))
        approach = sprintTo(target, distance);
    else if (ownerSprints && distance > kNearTarget)
        approach.pace = kPaceSprint;
    // Winning the touch replaces the whole approach, including the shaded target. He aims 50 units
    // beyond it, where the presser aims 100.
    if (const auto touch = touchToIntercept(second, owner);
        touch && reachesTouchFirst(second, partner, *touch))
        approach = {pointBeyondTouch(owner, touch->point, beyondTouch), PLAYER_getPosition(owner),
                    kPaceSprint, false};
    giveApproach(second, approach, TargetMode::secondDefender);
}

void TACTICS_closeDownOwner(PlayerRef presser)
{
    const PlayerRef owner = TACTICS_ballOwner();
    const MatchTeam& team = TACTICS_defenders();
    // Thirds are seen from the defenders' goal, so this is the third farthest from it. A keeper on
    // the ball is left alone.
    if (!owner || owner->isKeeper() ||
        match().tactics.plans[team.index].defenceSetting != DefenceSetting::press ||
        GoalEnd::defendedBy(team).thirdOf(match().ball.position) != Third::attacking)
        return;
    const Vector3 position = PLAYER_getPosition(*owner);
    const PlayerRef first = nearestOutfieldExcept(team, position, presser);
    // A presser already counts as one of the two, so only one more is sent. Without one, the two
    // nearest go.
    for (const PlayerRef player : {first, presser ? nullptr : nearestOutfieldExcept(team, position, first)})
        if (player)
            rushAtOwner(*player, position);
}
