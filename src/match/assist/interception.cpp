#include "match/assist/interception.h"

#include "ai/player/receive/reception.h"
#include "ai/team/levels.h"
#include "match/assist/kick_request.h"
#include "match/ball/predict.h"
#include "match/core/movement.h"
#include "match/rules/offside.h"
#include "system/settings.h"

namespace
{

constexpr float kNever = std::numeric_limits<float>::max();

// A player in the wall, on the ground or in a tackle goes for no ball.
bool canRunForBall(const MatchPlayer& player)
{
    return player.task != Task::setPiecePhase && player.task != Task::knockedDown &&
           player.task != Task::tackleContact;
}

bool canRunAtOnce(const MatchPlayer& player)
{
    return canRunForBall(player) && player.task != Task::injuredDown && player.task != Task::tacklerFall;
}

bool canIntercept(const MatchPlayer& player)
{
    return !player.isKeeper() && canRunAtOnce(player) && player.task != Task::tackleJostle &&
           player.task != Task::jostleTest && player.task != Task::setPieceStand &&
           player.task != Task::setPlayRun;
}

// The player with the lowest cost so far. The first of equals wins.
struct RaceLeader
{
    PlayerRef player;
    float cost = kNever;

    void offer(PlayerRef other, float otherCost)
    {
        if (otherCost < cost)
            *this = {other, otherCost};
    }
};

template<class Takes>
RaceLeader findFastest(const MatchTeam& team, Vector3 point, Takes takesPart)
{
    RaceLeader leader;
    for (const PlayerRef player : team.onPitch())
        if (takesPart(*player))
            leader.offer(player, PLAYER_timeToReachPoint(*player, point, ACTOR_of(*player).getMaxSpeed()));
    return leader;
}

// Returns an opponent who stands right between the ball and the player who is about to touch it.
PlayerRef ASSIST_findBlockerOnBallLine()
{
    constexpr float nearBall = 160, inLine = 1.0f / 72, nearerBy = 16;
    const BallState& ball = match().ball;
    if (!ball.controlPlayer)
        return nullptr;
    const PlaneHeading own = PLANE_distanceheading(ball.position, PLAYER_getPosition(*ball.controlPlayer));
    if (own.distance > nearBall)
        return nullptr;
    for (const PlayerRef opponent : ball.controlPlayer->team->opponent->onPitch())
        if (canIntercept(*opponent) &&
            PLAYER_distanceTo(*opponent, ball.position) < own.distance - nearerBy &&
            MATCHMATH_absWrapTurn(PLAYER_angleToBall(*opponent) - own.heading) < inLine)
            return opponent;
    return nullptr;
}

// Tells whether `front` stands in the way of `runner`, who is at that distance from the point.
bool ASSIST_isOnLineTo(PlayerRef front, const MatchPlayer& runner, float distance, Vector3 point)
{
    return front && PLAYER_distanceTo(*front, point) < distance &&
           MATCHMATH_absWrapTurn(PLAYER_angleToPoint(runner, PLAYER_getPosition(*front)) -
                                 PLAYER_angleToPoint(*front, point)) < kAssistAngle;
}

// Returns by how many frames a defender may be later than the receiver and still go for a dangerous pass.
int ASSIST_interceptBias(const MatchTeam& team, Vector3 point)
{
    constexpr int inPenaltyArea = 10, behindDefence = 5;
    if (FIELD_isInPenaltyArea(point, team.defendedEnd))
        return inPenaltyArea;
    const float line = TEAM_getOffsideLine(*team.opponent).value_or(0);
    const bool deep = std::fabs(point.z) > std::max(match().pitch.quarterLength, std::fabs(line));
    return deep && std::fabs(point.x) < PitchModel::kPenaltyAreaHalfWidth ? behindDefence : 0;
}

// How keenly a team goes for a pass.
struct InterceptEffort
{
    int delay; // the frames before a player starts to run
    float speedCap;
    int margin; // see ASSIST_interceptBias

    float timeTo(PlayerRef player, Vector3 point) const
    {
        return player ? PLAYER_timeToReachPoint(*player, point, speedCap) + reaction() : kNever;
    }
    float reaction() const { return float(delay + 3); }
};

InterceptEffort interceptEffort(const MatchTeam& team, const ExpectedReception& pass)
{
    constexpr int topLevel = DifficultyState::kLevels - 1;
    const int margin = ASSIST_interceptBias(team, pass.point), level = DIFFICULTY_getLevel(team.index);
    const bool againstComputer = level == topLevel && !team.opponent->humanControllers;
    if (!team.humanControllers)
    {
        const InterceptEffort byLevel[] = {
            {5, 6.5f, 0}, {2, 7, margin / 4}, {0, 7.2f, margin / 2}, {0, 8, againstComputer ? 0 : margin}};
        return byLevel[level];
    }
    if (againstComputer)
        return {2, 7, 0};
    const PlayerRef receiver = AI_teamReceiver(team.index);
    if (!receiver)
        return {0, 7.5f, margin};
    if (AI_teamReceiver(team.opponent->index))
        return {5, 7.5f, margin};
    const int framesLeft = pass.arrivalFrame - match().state.clock.frame;
    return {receiver == match().ball.possessor ? framesLeft / 4 : 10, 7, margin};
}

// Returns the team's player who is first at the point, provided that he is there before the ball and before
// the players who are already going for it.
RaceLeader findInterceptorAt(const MatchTeam& team, PlayerRef receiver, const InterceptEffort& effort,
                             Vector3 point, float frames)
{
    const float reach = (frames - effort.reaction()) * effort.speedCap;
    RaceLeader leader;
    for (const PlayerRef player : team.onPitch())
    {
        const float distance = PLAYER_distanceTo(*player, point);
        if (distance >= reach || player == receiver || !canIntercept(*player))
            continue;
        const float time = effort.timeTo(player, point);
        if (time >= frames)
            continue;
        const PlayerRef own = AI_teamReceiver(team.index), other = AI_teamReceiver(team.opponent->index);
        if (!ASSIST_isOnLineTo(own, *player, distance, point) &&
            !ASSIST_isOnLineTo(other, *player, distance, point) && time < effort.timeTo(own, point) &&
            time - float(effort.margin) < effort.timeTo(other, point))
            leader.offer(player, time);
    }
    return leader;
}

} // namespace

float PLAYER_timeToReachPoint(const MatchPlayer& player, Vector3 point, float speedCap)
{
    const Animation::VORNActor& actor = ACTOR_of(player);
    const PlaneHeading way = PLANE_distanceheading(point, actor.getPosition());
    return PLAYER_timeToTurnAndRun(actor.getFacing(), way.heading, actor.getSpeed(),
                                   std::min(speedCap, actor.getMaxSpeed()), way.distance);
}

PlayerRef ASSIST_getPendingReceiver()
{
    constexpr int longPassFrames = 49, matesEvery = 7;
    const auto pass = AI_pendingReception();
    if (!pass)
        return nullptr;
    const int now = match().state.clock.frame;
    const MatchTeam& team = *pass->receiver->team;
    const bool askMates = pass->arrivalFrame - now > longPassFrames && now % matesEvery == 0;
    return ASSIST_predictInterceptor(askMates ? team : *team.opponent);
}

PlayerRef ASSIST_predictInterceptor(const MatchTeam& team)
{
    constexpr int stride = 5, horizon = 200;
    constexpr float highestBall = 112, receiverSpeed = 7, farBehind = 30;
    const auto pass = AI_pendingReception();
    if (!pass)
        return nullptr;
    if (const PlayerRef blocker = ASSIST_findBlockerOnBallLine())
        return blocker;

    const InterceptEffort effort = interceptEffort(team, *pass);
    const int framesLeft = pass->arrivalFrame - match().state.clock.frame;
    for (int frames = stride; frames < framesLeft && frames <= horizon; frames += stride)
    {
        const Vector3 point = BALL_predictPosition(frames, Extend::yes);
        if (point.y > highestBall)
            continue;
        const RaceLeader first = findInterceptorAt(team, pass->receiver, effort, point, float(frames));
        if (!first.player)
            continue;
        const float receiverTime =
            PLAYER_timeToReachPoint(*pass->receiver, pass->point, receiverSpeed) + effort.reaction();
        match().state.interceptedReceiver = receiverTime - first.cost < farBehind ? pass->receiver : nullptr;
        return first.player;
    }
    return nullptr;
}

std::optional<Vector3> ASSIST_playablePoint(Vector3 point)
{
    constexpr float farthestOutside = 160, insideLines = 96;
    if (!AI_isInsidePitch(point, -farthestOutside))
        return {};
    return AI_clampToPitch(point, insideLines);
}

PlayerRef ASSIST_findReceiverNearPoint(const MatchPlayer& player, Vector3 point)
{
    constexpr float headStart = 5, allowedRatio = 1.2f;
    point = ASSIST_playablePoint(point).value_or(point);
    const bool behindOwnGoal = FIELD_getDepth(1 - player.team->defendedEnd, point.z) > match().pitch.length;
    const auto isMate = [&](const MatchPlayer& mate)
    {
        return &mate != &player && mate.team == player.team && canRunAtOnce(mate) &&
               !(mate.isKeeper() && behindOwnGoal);
    };
    if (const PlayerRef led = match().state.ledPassReceiver; led && isMate(*led))
        return led;
    const RaceLeader mate = findFastest(*player.team, point, isMate);
    const RaceLeader opponent =
        findFastest(*player.team->opponent, point,
                    [](const MatchPlayer& other) { return !other.isKeeper() && canRunAtOnce(other); });
    return (mate.cost - headStart) / allowedRatio <= opponent.cost ? mate.player : opponent.player;
}

PlayerRef ASSIST_findFastestOpponent(const MatchPlayer& player, Vector3 point, float frames)
{
    constexpr float mostFramesLate = 10;
    const RaceLeader opponent =
        findFastest(*player.team->opponent, point,
                    [](const MatchPlayer& other) { return !other.isKeeper() && canRunForBall(other); });
    return opponent.cost < frames + mostFramesLate ? opponent.player : nullptr;
}

PlayerRef ASSIST_forceTeammateAdvantage(PlayerRef player, Vector3 point, OpponentHandicap handicap)
{
    constexpr float unitsPerYard = 48;
    const auto playable = ASSIST_playablePoint(point);
    if (!playable)
        return nullptr;
    const auto squaredDistance = [&](PlayerRef other)
    {
        const float distance = PLAYER_distanceTo(*other, *playable);
        return distance * distance;
    };
    const MatchTeam& team = player ? *player->team : match().teams[0];
    const float penalty =
        handicap == OpponentHandicap::yes ? VAR_getfloat("FORCE_TEAMMATE_ADVANTAGE") * unitsPerYard : 0;
    RaceLeader nearest;
    for (const PlayerRef mate : team.onPitch())
        if (mate != player && canRunForBall(*mate))
            nearest.offer(mate, squaredDistance(mate));
    for (const PlayerRef opponent : team.opponent->onPitch())
        if (!opponent->isKeeper() && canRunForBall(*opponent))
            nearest.offer(opponent, squaredDistance(opponent) + penalty);
    return nearest.player;
}
