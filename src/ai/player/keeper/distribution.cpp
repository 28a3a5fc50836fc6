#include "ai/player/keeper/distribution.h"

#include "ai/player/keeper/keeper_view.h"
#include "ai/player/keeper/stance.h"
#include "ai/player/move_groups.h"
#include "ai/player/receive/dribbling.h"
#include "ai/player/steering.h"
#include "ai/player/tasks/task_table.h"
#include "ai/player/tasks/tasks.h"
#include "ai/team/space/space.h"
#include "match/assist/pass.h"
#include "match/ball/possession.h"
#include "match/control/aim.h"
#include "match/control/stick_run.h"
#include "match/core/attributes.h"
#include "match/core/search.h"
#include "match/rules/state.h"
#include "system/random.h"

namespace
{

constexpr float kDistributionBlend = 8;

struct DistributionMove
{
    std::string_view name;
    DistributionKind kind;
    bool mirrored = false;
};

bool isBusyDistributing(const MatchPlayer& keeper)
{
    return AI_isMoveLocked(keeper) || keeper.task == Task::keeperDistribute || match().ball.holder != keeper;
}

float depthFromOwnLine(const MatchPlayer& keeper, Vector3 point)
{
    return FIELD_getDepth(keeper.team->defendedEnd, point.z);
}

PlayerRef nearestMateTo(const MatchPlayer& keeper, Vector3 point)
{
    return TEAM_findNearestPlayer(keeper.team->index, point, {.except = keeper});
}

// Starts the move so that it lets the ball go along the heading. Without that move he drops the ball.
void startDistribution(MatchPlayer& keeper, DistributionMove move, float heading)
{
    KeeperState& state = GOALIE_stateOf(keeper);
    const Animation::Sequence* sequence = Animation::ANIM_findSequence(move.name);
    if (!sequence)
    {
        state.ballInHands = false;
        return;
    }
    state.distributionChoice = move.kind;
    ACTOR_of(keeper).playSequence(*sequence,
                                  heading - sequence->getTurn(move.mirrored, 0, sequence->length()),
                                  kDistributionBlend, {.mirror = move.mirrored});
    AITASK_set(keeper, Task::keeperDistribute);
}

// --- Punts

bool GOALIE_opponentInFront(const MatchPlayer& keeper)
{
    constexpr float across = 160, along = 320;
    return std::ranges::any_of(keeper.team->opponent->onPitch(),
                               [&](PlayerRef opponent)
                               {
                                   const Vector3 offset = GOALIE_toTeamFrame(
                                       keeper, PLAYER_getPosition(keeper) - PLAYER_getPosition(*opponent));
                                   return std::fabs(offset.x) < across && offset.z > 0 && offset.z < along;
                               });
}

// Returns where the person's aim, mirrored up the pitch if need be, meets the halfway line.
Vector3 stickPuntTarget(const MatchPlayer& keeper)
{
    constexpr float flattest = 0.05f;
    const Vector3 position = PLAYER_getPosition(keeper);
    const Vector3 way = MATCHMATH_fromHeading(
        CONTROL_getAimHeading(keeper.controller).value_or(GOALIE_upfieldHeading(keeper)), 1);
    return {position.x + way.x * std::fabs(position.z) / std::max(std::fabs(way.z), flattest), 0, 0};
}

void startPunt(MatchPlayer& keeper)
{
    constexpr float roomToRun = 624, jogging = 3;
    if (!keeper.controller && !GOALIE_isFlamboyant(keeper) && GOALIE_opponentInFront(keeper) &&
        keeper.subStateFrames < GOALIE_tuning().longestHoldFrames)
        return;
    Vector3 target =
        FIELD_clampToPitch(keeper.controller ? stickPuntTarget(keeper) : GOALIE_drawPuntTarget());
    const PlayerRef receiver = nearestMateTo(keeper, target);
    if (receiver)
        target = PLAYER_getPosition(*receiver);
    GOALIE_stateOf(keeper).distributionRequest = {receiver, {}};
    const bool hasRoom = depthFromOwnLine(keeper, PLAYER_getPosition(keeper)) <= roomToRun;
    const std::string_view name = !hasRoom ? "KEEPER_STAND_TOP_OF_18_SIDE_PUNT_FWD_HARD"
                                  : PLAYER_getSpeed(keeper) > jogging ? "KEEPER_JOG_PUNT_FWD_HARD"
                                                                      : "KEEPER_STAND_SIDE_PUNT_FWD_HARD";
    startDistribution(keeper, {name, DistributionKind::punt, PLAYER_isLeftFooted(keeper)},
                      hasRoom ? PLAYER_angleToPoint(keeper, target) : GOALIE_upfieldHeading(keeper));
}

// --- Throws

float roomAround(const MatchPlayer& player)
{
    const NearestPlayer opponent =
        TEAM_findNearestPlayer(player.team->opponent->index, PLAYER_getPosition(player));
    return opponent ? opponent.distance : match().pitch.length;
}

// Returns the team-mate with the most room among the keeper's neighbours up the pitch, if he has more than
// `room`.
PlayerRef GOALIE_findThrowReceiver(const MatchPlayer& keeper, float nearest, float farthest, float room)
{
    PlayerRef best;
    for (const PlayerRef mate : keeper.team->onPitch())
    {
        const Vector3 position = PLAYER_getPosition(*mate);
        const float distance = PLAYER_distanceTo(keeper, position);
        if (distance < nearest || distance >= farthest ||
            depthFromOwnLine(keeper, position) <= depthFromOwnLine(keeper, PLAYER_getPosition(keeper)) ||
            !AISPACE_regionsTouch(Partition::combined, keeper, *mate))
            continue;
        if (const float free = roomAround(*mate); free > room)
        {
            room = free;
            best = mate;
        }
    }
    return best;
}

PlayerRef chooseThrowReceiver(MatchPlayer& keeper)
{
    constexpr float nearest = 192, farthest = 1280, leastRoom = 160, stickShare = 0.6f;
    if (keeper.controller)
    {
        const float direction = CONTROL_getAimHeading(keeper.controller).value_or(PLAYER_getFacing(keeper));
        if (const auto lane = ASSIST_findSmartPassReceiver(keeper, direction, false, PassMode::plain))
            return lane->receiver;
        const Vector3 position = PLAYER_getPosition(keeper);
        return nearestMateTo(keeper, position + (FIELD_clampToPitch(stickPuntTarget(keeper)) - position) *
                                                    stickShare);
    }
    if (PRACTICE_isOpenPlay(match().state.practiceMode))
    {
        // In practice, the keeper returns the ball to the people who are practising.
        const Vector3 point = {GOALIE_drawPuntTarget().x, 0, PLAYER_getPosition(keeper).z / 2};
        const PlayerRef mate = nearestMateTo(keeper, point);
        return mate ? mate : TEAM_findNearestPlayer(keeper.team->opponent->index, point).player;
    }
    return GOALIE_findThrowReceiver(keeper, nearest, farthest, leastRoom);
}

// A long throw by a poor thrower often strays, by up to a tenth of its length.
Vector3 GOALIE_addThrowError(const MatchPlayer& keeper, Vector3 target)
{
    constexpr float alwaysExact = 1600;
    const int skill = (PLAYER_getAttribute(keeper, Attribute::throwing) +
                       PLAYER_getAttribute(keeper, Attribute::awareness)) /
                      2;
    const float distance = PLAYER_distanceTo(keeper, target);
    if (RAND_percent() < 20 + int(0.6f * float(skill)) || distance < alwaysExact)
        return target;
    const float heading = float(RAND_percent()) * 0.01f;
    return PLANE_offset(target, float(RAND_next16() % (101 - skill)) * 0.001f * distance, heading);
}

DistributionMove chooseThrowMove(const MatchPlayer& keeper, Vector3 target, bool rolls)
{
    constexpr float topOfBox = 672;
    using enum DistributionKind;
    const Vector3 position = PLAYER_getPosition(keeper);
    const bool far = PLAYER_distanceTo(keeper, target) > GOALIE_tuning().throwThreshold;
    if (depthFromOwnLine(keeper, position) > topOfBox)
        return far ? DistributionMove{"KEEPER_THROW_HIGH_NO_TRANSLATION", longThrowForward}
                   : DistributionMove{"KEEPER_THROW_FWD_LOW_TOP_OF_BOX", rollForward};
    // Ahead, to the left, to the right; a long throw, a low throw, a roll.
    static constexpr DistributionMove moves[3][3] = {{{"KEEPER_THROW_FWD", longThrowForward},
                                                      {"KEEPER_THROW_FWD_LOW", lowThrowForward},
                                                      {"KEEPER_ROLL_FWD", rollForward}},
                                                     {{"KEEPER_TURN_RIGHT_THROW_FWD", longThrowLeft, true},
                                                      {"KEEPER_TURN_LEFT_THROW_LOW", lowThrowLeft},
                                                      {"KEEPER_TURN_LEFT_ROLL_FWD", rollLeft}},
                                                     {{"KEEPER_TURN_RIGHT_THROW_FWD", longThrowRight},
                                                      {"KEEPER_TURN_RIGHT_THROW_LOW", lowThrowRight},
                                                      {"KEEPER_TURN_RIGHT_ROLL_FWD", rollRight}}};
    // In the team frame he looks along -z, with his left at -x.
    const Vector3 way = GOALIE_toTeamFrame(keeper, target - position);
    return moves[std::fabs(way.x) <= std::fabs(way.z) ? 0 : way.x < 0 ? 1 : 2][far ? 0 : rolls ? 2 : 1];
}

bool startThrow(MatchPlayer& keeper)
{
    constexpr float roomForRoll = 400;
    const PlayerRef receiver = chooseThrowReceiver(keeper);
    if (!receiver)
        return false;
    const Vector3 position = PLAYER_getPosition(*receiver), target = GOALIE_addThrowError(keeper, position);
    GOALIE_stateOf(keeper).distributionRequest = {receiver, target - position};
    startDistribution(keeper, chooseThrowMove(keeper, target, roomAround(*receiver) > roomForRoll),
                      PLAYER_angleToPoint(keeper, target));
    return true;
}

// --- Holding the ball

// Returns whether the keeper throws the ball instead of kicking it. He is more likely to throw if his side
// has more players than the opponents in its own half, and never throws while an opponent waits behind his
// last defender.
bool prefersThrow(const MatchPlayer& keeper)
{
    const auto isInZone = [](float depth)
    { return depth > PitchModel::kPenaltyAreaDepth && depth < match().pitch.halfLength; };
    int mates = 0, opponents = 0;
    float lastDefender = match().pitch.length;
    for (const PlayerRef mate : keeper.team->onPitch())
    {
        const float depth = depthFromOwnLine(keeper, PLAYER_getPosition(*mate));
        mates += isInZone(depth);
        if (depth > PitchModel::kPenaltyAreaDepth)
            lastDefender = std::min(lastDefender, depth);
    }
    for (const PlayerRef opponent : keeper.team->opponent->onPitch())
    {
        const float depth = depthFromOwnLine(keeper, PLAYER_getPosition(*opponent));
        if (depth < lastDefender)
            return false;
        opponents += isInZone(depth);
    }
    return mates > 0 && RAND_next16() % (mates + opponents) < mates;
}

// Returns the nearest point at which his arm, and the steps of a throw, stay inside the penalty area.
Vector3 keptInsideArea(const MatchPlayer& keeper, Vector3 point)
{
    constexpr float spare = 96;
    const PitchModel& pitch = match().pitch;
    constexpr float widest = PitchModel::kPenaltyAreaHalfWidth - spare;
    const Vector3 own = GOALIE_toTeamFrame(keeper, point);
    return GOALIE_toTeamFrame(
        keeper, {std::clamp(own.x, -widest, widest), 0,
                 std::clamp(own.z, pitch.penaltyAreaLine + spare, pitch.halfLength - spare / 2)});
}

void holdForComputer(MatchPlayer& keeper)
{
    constexpr int lookingFrames = 45;
    constexpr float insideEdge = 192, walkSpeed = 4.5f;
    Vector3 target = PLAYER_getPosition(keeper);
    if (GOALIE_isFlamboyant(keeper) && keeper.subStateFrames >= lookingFrames)
        target.z = std::copysign(match().pitch.penaltyAreaLine + insideEdge, target.z);
    AI_setSteerTarget(keeper, keptInsideArea(keeper, target));
    AI_setSpeed(keeper, walkSpeed);
    if (keeper.subStateFrames <= GOALIE_tuning().cpuHoldFrames || AI_isMoveLocked(keeper))
        return;
    if (prefersThrow(keeper))
        GOALIE_throwOrRoll(keeper);
    else
        GOALIE_punt(keeper);
}

void holdForHuman(MatchPlayer& keeper)
{
    const Vector3 target = CONTROL_updateStickRun(keeper);
    const Vector3 way = GOALIE_toTeamFrame(keeper, PLAYER_getPosition(keeper) - target);
    AI_setSteerTarget(keeper, keptInsideArea(keeper, target));
    AI_setSpeed(keeper, way.z > std::fabs(way.x) ? GOALIE_tuning().runForward : GOALIE_tuning().runSideways);
}

// With the ball at his feet he becomes a dribbler, once the move that put it there has ended.
void playWithFeet(MatchPlayer& keeper)
{
    BallState& ball = match().ball;
    const Animation::VORNActor& actor = ACTOR_of(keeper);
    if (ball.holder == keeper && !(actor.isPlayingSequence() && actor.getBallInHand()))
    {
        ball.holder = ball.heldBy = nullptr;
        BALL_setPossessor(keeper, Touch::plain);
    }
    if (!AI_isMoveLocked(keeper) && GOALIE_isBallInPlay())
        AI_startDribble(keeper, actor.getSpeed(), actor.getPhase(), false);
}

void AITASK_keeperWithBall(MatchPlayer& keeper)
{
    keeper.keeperStance = KeeperStance::relaxed;
    if (match().ball.possessor != keeper)
        return AITASK_set(keeper, Task::keeperAlert);
    if (!GOALIE_stateOf(keeper).ballInHands)
        return playWithFeet(keeper);
    if (match().referee.behaviour == RefereeBehaviour::afterGoal)
        return GOALIE_juggleStart(keeper);
    MOVEGROUP_keeperWithBallUpdate(keeper, StanceChange::enter);
    AI_setHeadingValue(keeper, GOALIE_upfieldHeading(keeper));
    if (!GOALIE_isBallInPlay())
        return AI_standStill(keeper);
    if (keeper.controller)
        holdForHuman(keeper);
    else
        holdForComputer(keeper);
    if (keeper.task == Task::keeperWithBall && keeper.subStateFrames > GOALIE_tuning().longestHoldFrames)
        GOALIE_punt(keeper);
}

const TaskRegistration kKeeperWithBallTask(Task::keeperWithBall, {.run = AITASK_keeperWithBall});

} // namespace

Vector3 GOALIE_drawPuntTarget()
{
    const PitchModel& pitch = match().pitch;
    return {float(RAND_next16() % int(pitch.halfWidth)) - pitch.quarterWidth, 0, 0};
}

void GOALIE_punt(MatchPlayer& keeper)
{
    if (isBusyDistributing(keeper))
        return;
    const bool feedsPractice =
        PRACTICE_isOpenPlay(match().state.practiceMode) && keeper.team->humanControllers == 0;
    if (!feedsPractice || !startThrow(keeper))
        startPunt(keeper);
}

void GOALIE_throwOrRoll(MatchPlayer& keeper)
{
    if (!isBusyDistributing(keeper) && !startThrow(keeper))
        startPunt(keeper);
}

void GOALIE_juggleStart(MatchPlayer& keeper)
{
    if (isBusyDistributing(keeper))
        return;
    GOALIE_stateOf(keeper).ballInHands = false;
    if (const Animation::Sequence* drop = Animation::ANIM_findSequence("JUGGLE_START_GOALIE"))
        ACTOR_of(keeper).playSequence(*drop, PLAYER_getFacing(keeper), kDistributionBlend);
}
