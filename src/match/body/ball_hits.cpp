#include "match/body/ball_hits.h"

#include "ai/player/move_groups.h"
#include "ai/player/receive/reach.h"
#include "ai/player/receive/reception.h"
#include "ai/player/tasks/tasks.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/body/body_parts.h"
#include "match/body/injuries.h"
#include "match/core/events.h"
#include "match/core/hooks.h"
#include "match/core/movement.h"
#include "match/rules/state.h"
#include "system/random.h"

namespace
{

constexpr int kLongestBodyReach = 144, kShortestBodyReach = 48;
constexpr Vector3 kToBallCentre = {0, BallState::kRadius, 0}; // a ball's position is its lowest point

// A firm pass runs through the legs of a team-mate: whether he takes it is for the reception to decide.
bool passesTeamMate(const MatchPlayer& player, BodyPart part)
{
    constexpr float kFirmPass = 10;
    constexpr int kFirstFrame = 3, kLastFrame = 49;
    const BallState& ball = match().ball;
    if (!ball.previousPossessor || ball.previousPossessor->team != player.team ||
        ball.horizontalSpeed <= kFirmPass || ball.pathBase < kFirstFrame || ball.pathBase > kLastFrame)
        return false;
    using enum BodyPart;
    if (part == rightShin)
        return player.task != Task::tacklerFall && player.task != Task::tackleContact &&
               player.task != Task::tackle;
    return part == rightFoot || part == rightToe || part == leftShin || part == leftFoot || part == leftToe;
}

Vector3 velocityOfPart(Animation::VORNActor& actor, const PartHit& hit)
{
    constexpr float kFastestLimb = 16; // anything faster is a change of move or place, not a swing
    const Animation::WorldBones* const before = actor.getPreviousMatrices();
    if (!before)
        return actor.getRootMotion();
    const BodyPartDef& part = BODY_partDef(hit.part);
    const auto motionOf = [&](int bone)
    { return BODY_bonePosition(actor.getPoseMatrices(), bone) - BODY_bonePosition(*before, bone); };
    const Vector3 velocity = motionOf(part.boneA) * (1 - hit.along) + motionOf(part.boneB) * hit.along;
    return VEC3_length(velocity) <= kFastestLimb ? velocity : actor.getRootMotion();
}

void flinch(MatchPlayer& player)
{
    constexpr int kStunnedFrames = 30;
    if (const Animation::Sequence* move = Animation::ANIM_findSequence("HIT_W_BALL_FRONT_JOG"))
        return BODY_startKnockDown(player, move->id, PLAYER_getFacing(player));
    AITASK_start(player, Task::injuredDown, {.arguments = {kStunnedFrames}});
    EVENT_post(GameEvent::knockedDown, PlayEvent{.player = player, .team = player.team->index});
}

void takeBallFromPossessor(MatchPlayer& player)
{
    if (const std::optional<ExpectedReception> pending = AI_pendingReception())
        AI_cancelPendingReception(*pending->receiver);
    BALL_setPossessor(player, Touch::plain);
    BALL_clearPossessor(player);
}

void rebound(MatchPlayer& player, const PartHit& hit, KickAssistance steering, float scale)
{
    constexpr int kGrazeFrames = 10, kDeflectedByPlayer = 128;
    constexpr float kFastestRise = 15; // units a frame
    BallState& ball = match().ball;
    Vector3 partVelocity = velocityOfPart(ACTOR_of(player), hit);
    float restitution = BODY_partDef(hit.part).restitution;
    if (RAND_next16() % 101 < steering.percent)
    {
        partVelocity = partVelocity * scale;
        restitution *= scale;
    }
    if (!player.isKeeper() && ball.lastKicker != player)
        BALL_setDeflection(kDeflectedByPlayer);
    ball.position = hit.centre - kToBallCentre;
    ball.position.y = std::max(ball.position.y, 0.0f);
    steering.maxRise = std::min(steering.maxRise, kFastestRise);
    if (BALL_kickFromPart(player, hit.normal, partVelocity, restitution, kKickContextParry, steering))
        return;
    // Ball and part were moving apart: the ball is only grazed and goes on.
    BALL_recordKicker(player, 0);
    BALL_launch({ball.velocity.x, std::min(ball.velocity.y, kFastestRise), ball.velocity.z}, ball.spin,
                ball.lift, kGrazeFrames);
}

// Near his own goal a defender's rebounds are turned away from it.
KickAssistance steeringOfRebound(const MatchPlayer& player)
{
    KickAssistance steering = kPlainRebound;
    if (player.isKeeper())
        return steering;
    steering.accuracy = 1.0f / 36;
    const bool inWall = player.task == Task::setPiecePhase;
    if (inWall || FIELD_isInPenaltyArea(PLAYER_getPosition(player), player.team->defendedEnd))
    {
        const GoalMouth goal = AI_goalMouthAngles(player);
        steering.accuracy = inWall ? 0.125f : 1.0f / 12;
        steering.percent = inWall ? 100 : 75;
        steering.otherHeading = goal.direction;
        steering.otherTolerance = goal.halfOpening;
    }
    return steering;
}

bool isWithinBodyReach(const MatchPlayer& player)
{
    const Vector3 offset = match().ball.position - PLAYER_getPosition(player);
    const float distanceSq = offset.x * offset.x + offset.z * offset.z;
    if (distanceSq > kLongestBodyReach * kLongestBodyReach)
        return false;
    const int reach = BODY_reachRadius(player);
    return distanceSq <= float(reach * reach);
}

// The tasks that play the ball, or challenge for it, make their own contacts.
bool isExemptFromBall(const MatchPlayer& player)
{
    const PlayerRef possessor = match().ball.possessor;
    if (match().state.playState != PlayState::stoppage && possessor &&
        (player.task != Task::organicDefence || possessor == player))
        return true;
    return match().state.clock.frame < player.noStrikeFrame;
}

// The ball as it was before it struck a player, who changes all of this.
struct IncomingBall
{
    PlayerRef sender; // who had it last
    PlayerRef kicker; // who kicked it last, perhaps without having had it
    std::uint32_t kickFlags;
    bool onTarget;
};

IncomingBall noteIncomingBall()
{
    const BallState& ball = match().ball;
    return {.sender = ball.possessor           ? ball.possessor
                      : ball.previousPossessor ? ball.previousPossessor
                                               : ball.lastKicker,
            .kicker = ball.lastKicker,
            .kickFlags = ball.kickFlags,
            .onTarget = BALL_isSecondPathMarkValid()};
}

void reportHit(const MatchPlayer& player, const IncomingBall& incoming)
{
    const PlayEvent event{.player = player, .team = player.team->index};
    const bool stoppedShot = incoming.onTarget && incoming.sender && incoming.sender->team != player.team;
    if (!player.isKeeper())
        return EVENT_post(stoppedShot ? GameEvent::deflected : GameEvent::bodyContact, event);
    EVENT_post(GameEvent::keeperStruck, event);
    if (!stoppedShot || BALL_isSecondPathMarkValid() ||
        match().referee.behaviour == RefereeBehaviour::afterGoal)
        return;
    const bool isShot = incoming.kickFlags & kKickShot && incoming.kicker;
    STATS_countSave(player, isShot ? *incoming.kicker : *incoming.sender, incoming.kickFlags);
}

} // namespace

int BODY_reachRadius(const MatchPlayer& player)
{
    constexpr float kLongMove = 72; // frames
    if (player.isKeeper())
        return kLongestBodyReach;
    const float share = std::clamp(AI_moveRemaining(player) / kLongMove, -1.0f, 1.0f);
    return std::max(int(kLongestBodyReach * std::sqrt(1 - share * share)), kShortestBodyReach);
}

void BODY_setNoStrikeFrames(int frames)
{
    MatchState& state = match().state;
    state.earliestTouchFrame = std::max(state.earliestTouchFrame, state.clock.frame + frames);
}

bool BODY_ballHitsPlayer(MatchPlayer& player, const KickAssistance& steering, float scale)
{
    constexpr float kHighest = 192, kSlowRebound = 15;
    constexpr int kFreshKick = 20, kRicochetFrames = 20;
    BallState& ball = match().ball;
    if (ball.position.y > kHighest || player.flags & kPlayerLetsBallThrough ||
        player.struckKickCount == ball.kickCount || !isWithinBodyReach(player))
        return false;
    // A ball that has not moved since its launch has no way behind it to sweep.
    const Vector3 from = ball.pathBase > 0 ? ball.previousPosition : ball.position;
    const std::optional<PartHit> hit =
        BODY_ballPartTest(ACTOR_of(player).getPoseMatrices(), from + kToBallCentre,
                          ball.position + kToBallCentre, BallState::kRadius);
    if (!hit || passesTeamMate(player, hit->part))
        return false;

    takeBallFromPossessor(player);
    if (ball.pathBase < kFreshKick && !player.isKeeper() &&
        ball.horizontalSpeed > BODY_partDef(hit->part).reactSpeed)
        flinch(player);
    rebound(player, *hit, steering, scale);
    player.struckKickCount = ball.kickCount;
    // Between two players who stand close together the ball would bounce to and fro in every frame.
    player.noStrikeFrame = std::max(player.noStrikeFrame, match().state.clock.frame + kRicochetFrames);
    match().contest.lastBodyHitFrame = match().state.clock.frame;
    if (ball.horizontalSpeed < kSlowRebound && player.task == Task::openPlay && !player.isKeeper() &&
        match().state.playState == PlayState::open)
        AI_startReception(player);
    return true;
}

bool BODY_checkBallContacts()
{
    constexpr float kHighest = 144;
    const BallState& ball = match().ball;
    const MatchState& state = match().state;
    const bool awaitsRestart = state.playState <= PlayState::shootoutKick; // the taker's foot is at the ball
    const bool isPutAway = ball.position == kOutOfSight;                   // beside the players
    if (awaitsRestart || isPutAway || ball.position.y > kHighest ||
        (ball.possessor && ball.possessor->isKeeper()) || state.clock.frame < state.earliestTouchFrame ||
        MATCH_hooks.cutScenes.isPlaying())
        return false;
    for (const MatchTeam& team : match().teams)
        for (const PlayerRef player : team.onPitch())
        {
            if (isExemptFromBall(*player) || !isWithinBodyReach(*player))
                continue;
            const IncomingBall incoming = noteIncomingBall();
            if (BODY_ballHitsPlayer(*player, steeringOfRebound(*player)))
            {
                reportHit(*player, incoming);
                return true;
            }
        }
    return false;
}
