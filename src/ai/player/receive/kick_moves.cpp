#include "ai/player/receive/kick_moves.h"

#include "ai/player/receive/header_duel.h"
#include "ai/player/receive/pass_planning.h"
#include "ai/player/receive/reception.h"
#include "ai/player/tasks/tasks.h"
#include "anim/actor/locomotion_tables.h"
#include "anim/match_animation.h"
#include "match/ball/predict.h"
#include "match/body/dribble_node.h"
#include "match/core/attributes.h"
#include "match/core/movement.h"
#include "match/core/search.h"
#include "system/random.h"

using namespace Animation;

// The flags by which kicks are looked up: their class, and their kind within it.
static constexpr std::uint32_t kKeyPass = 0x2, kKeyLob = 0x4, kKeyShot = 0x8, kKeyShortLob = 0x10;
static constexpr std::uint32_t kKeyCarefulPass = 0x40, kKeySprintPass = 0x20;
static constexpr std::uint32_t kKeyChipShot = 0x20, kKeySprintShot = 0x40, kKeyFarShot = 0x100,
                               kKeyNearShot = 0x200;

static void passIntoSpace(const MatchPlayer& player, KickPlan& kick, float length)
{
    kick.receiver = nullptr;
    kick.mode = ReceiverMode::none;
    kick.target = PLANE_offset(PLAYER_getPosition(player), length, kick.direction);
}

void AI_startControlMove(MatchPlayer& player, const ControlMove& move, float facing)
{
    constexpr float backHeelLength = 450;
    constexpr int backHeelFrames = 60;
    ReceivePlan& plan = *AI_receivePlan(player);
    KickPlan& kick = plan.kick;
    AI_playBallNode(player, move.makeNode(), facing);
    if (plan.missesBall)
        return;
    if (AI_isInChain(*move.sequence, "JOG_PASS_180"))
    {
        passIntoSpace(player, kick, backHeelLength);
        kick.frames = backHeelFrames;
    }
    const Vector3 ball = BALL_predictPosition(move.frames, Extend::yes);
    AI_slideTo(player, move.startFor(ball, facing), move.frames);
    plan.touchFrame = match().state.clock.frame + move.frames;
    plan.touchSequence = move.sequence;
    kick.started = true;
    kick.deflected = AI_isAerialMove(*move.sequence);
    AITASK_goToStep(player, ReceiveStep::kickRunning);
    AI_announceReception(player, plan.touchFrame, ball);
    if (kick.kind != KickKind::shot)
        AI_planPassReception(player, plan);
}

// --- Kicks on the run

namespace
{

// Tries moves for one kick until one fits.
class RunningKickSearch
{
public:
    RunningKickSearch(MatchPlayer& player, float direction)
        : m_player(player), m_facing(PLAYER_getFacing(player)),
          m_turn(MATCHMATH_wrapTurn(direction - m_facing))
    {
    }

    float turn() const { return m_turn; }

    // Starts the move if it fits. The player is turned by some of the angle that the move does not make.
    bool tryMove(const ControlMove& move) const
    {
        constexpr float widestTwist = 1 / 16.0f;
        const float twist =
            std::clamp(MATCHMATH_wrapTurn(m_turn - move.direction), -widestTwist, widestTwist);
        for (const float facing : {m_facing + twist, m_facing})
            if (AI_fitControlMove(m_player, move, facing))
            {
                AI_startControlMove(m_player, move, facing);
                return true;
            }
        return false;
    }
    bool tryList(std::string_view name) const { return tryMove(AI_controlMoveForBall(name, m_turn)); }

private:
    MatchPlayer& m_player;
    float m_facing, m_turn;
};

constexpr float kFastestStandingKick = 3;

float stridePhase(const MatchPlayer& player)
{
    const auto* dribble = ACTOR_of(player).currentNode().as<DribbleNode>();
    const NodeRef<> input = dribble ? dribble->getActiveInput() : nullptr;
    const auto* run = input ? input->as<LocomotionNode>() : nullptr;
    return run ? run->getPhase() : ACTOR_of(player).getPhase();
}

bool startRunningPass(MatchPlayer& player, KickPlan& kick)
{
    constexpr float widestDrift = 75 / 360.0f, spaceLength = 480, longestShortLob = 800,
                    longestBackHeel = 500;
    constexpr int goodGrade = 2, aboutTurn = 4;
    const bool ground = kick.kind == KickKind::groundPass;
    const Vector3 aim = kick.receiver ? PLAYER_getPosition(*kick.receiver) : kick.target;
    if (ground && MATCHMATH_absWrapTurn(PLAYER_angleToPoint(player, aim) - kick.direction) > widestDrift)
        passIntoSpace(player, kick, spaceLength);

    const RunningKickSearch search(
        player, !ground && kick.receiver ? MATCHMATH_heading(match().ball.position, aim) : kick.direction);
    const float length = PLAYER_distanceTo(player, kick.target), speed = PLAYER_getSpeed(player);
    const std::uint32_t kickClass = ground ? kKeyPass : length < longestShortLob ? kKeyShortLob : kKeyLob;
    const auto tryKey = [&](std::uint32_t kind)
    {
        return search.tryMove(AI_controlMove(
            ANIM_findSequenceByKey(kickClass | kind, speed, search.turn(), stridePhase(player))));
    };
    const bool needsCare = PLAYER_getAttributeGrade(player, Attribute::passing) < goodGrade;
    const bool skipsKeys =
        ground && length > longestBackHeel && ANIM_directionSector(search.turn()) == aboutTurn;
    if (!skipsKeys && ((needsCare && tryKey(kKeyCarefulPass)) || tryKey(0) || tryKey(kKeySprintPass)))
        return true;
    return search.tryList(speed <= kFastestStandingKick ? "S_PASS_CP" : "J_PASS_CP");
}

// Returns the side to which a shot should curl, away from the keeper: -1, 0 or 1.
float AI_shotAimSide(const MatchPlayer& player, float direction)
{
    constexpr float fromTheFront = 0.125f;
    const PlayerRef keeper = TEAM_getGoalkeeper(player.team->opponent->index);
    if (!keeper)
        return 0;
    const float side =
        MATCHMATH_wrapTurn(PLAYER_angleToPoint(player, PLAYER_getPosition(*keeper)) - direction) > 0 ? 1 : -1;
    const float x = PLAYER_getPosition(player).x, mouth = PitchModel::kGoalMouthHalfWidth;
    const float toGoal = std::fabs(
        PLAYER_angleToPoint(player, {std::clamp(x, -mouth, mouth), 0, TEAM_attackedGoal(*player.team).z}));
    if (toGoal < fromTheFront || toGoal > 0.5f - fromTheFront)
        return side;
    const float wingSide = (x > 0) == (player.team->defendedEnd == 1) ? -1 : 1;
    return side == wingSide ? side : 0;
}

// Tells whether the keeper rushes at the shooter and is nearly there.
bool isKeeperAtFeet(const MatchPlayer& player, const ReceivePlan& plan)
{
    constexpr float inLine = 0.125f, near = 192;
    const PlayerRef keeper = TEAM_getGoalkeeper(player.team->opponent->index);
    return keeper && keeper->task == Task::keeperCharge &&
           PLAYER_distanceTo(*keeper, plan.arrivalPoint) < near &&
           MATCHMATH_absWrapTurn(PLAYER_angleToPoint(*keeper, plan.arrivalPoint) -
                                 PLAYER_getFacing(*keeper)) < inLine;
}

bool AI_chooseShotMove(MatchPlayer& player, ReceivePlan& plan)
{
    constexpr float near = 576, chipRange = 864, far = 1200, softPower = 0.6f, hardPower = 0.5f;
    KickPlan& kick = plan.kick;
    const float side = kick.curl = AI_shotAimSide(player, kick.direction);
    bool leftFoot = PLAYER_isLeftFooted(player);
    if (side == (leftFoot ? 1 : -1) && RAND_next16() & 1)
        leftFoot = !leftFoot;
    const float distance = PLAYER_distanceTo(player, kick.target), speed = PLAYER_getSpeed(player);
    const bool placed = distance < near || plan.turnMode || kick.loft < softPower;
    const std::uint32_t size = distance <= far         ? (placed ? kKeyNearShot : 0)
                               : kick.loft > hardPower ? kKeyFarShot
                                                       : 0;

    const RunningKickSearch search(player, kick.direction);
    const auto tryKey = [&](std::uint32_t kind)
    {
        return search.tryMove(
            AI_controlMove(ANIM_findBestSequence(kKeyShot | kind, speed, search.turn(), leftFoot, side)));
    };
    if ((distance < chipRange && !plan.turnMode && isKeeperAtFeet(player, plan) && tryKey(kKeyChipShot)) ||
        tryKey(kKeySprintShot | size) || tryKey(size) || (size && tryKey(0)))
        return true;
    return search.tryList(speed <= kFastestStandingKick ? "S_SHOT_CP" : "J_SHOT_CP");
}

} // namespace

bool AI_tryFirstTimeMove(MatchPlayer& player)
{
    ReceivePlan& plan = *AI_receivePlan(player);
    if (plan.touchCount > 0 && match().state.clock.frame < plan.nextTouchFrame)
        return false;
    return plan.kick.kind == KickKind::shot ? AI_chooseShotMove(player, plan)
                                            : startRunningPass(player, plan.kick);
}

// --- Kicks of a player who waits for the ball

namespace
{

// How a standing player may go for the ball.
struct Stretch
{
    float height; // at which he would like to meet it; 0 where it was aimed
    float reach;  // how far he may move for it
    float pace;   // and how fast
};
constexpr Stretch kWhereItComes = {0, 80, 7.5f}, kWithHead = {90, 80, 7.5f}, kInDuel = {105, 64, 5};

// Returns the frames until the meeting, brought forward to where the falling ball is nearest to that height.
int meetEarlier(int frames, int earliest, const Stretch& stretch)
{
    constexpr float outOfReach = 110;
    const Vector3 planned = BALL_predictPosition(frames, Extend::yes);
    int best = frames;
    float bestError = stretch.height - planned.y;
    for (int frame = frames - 1; frame >= earliest && bestError > 0; frame--)
    {
        const Vector3 ball = BALL_predictPosition(frame, Extend::yes);
        const float distance = MATCHMATH_planarDistance(ball, planned);
        if (distance > stretch.reach || distance > stretch.pace * float(frame) || ball.y >= outOfReach)
            break;
        if (const float error = std::fabs(stretch.height - ball.y); error < bestError)
        {
            best = frame;
            bestError = error;
        }
    }
    return best;
}

// Sends the player to the spot where the move starts, if he has the time to walk there.
void stepToKickSpot(MatchPlayer& player, ReceivePlan& plan, Vector3 spot)
{
    constexpr float shortestWalk = 32;
    const int now = match().state.clock.frame;
    const auto walk = PLAYER_distanceTo(player, spot) > shortestWalk && !plan.contestPartner
                          ? AI_buildTargetedMove(player, {spot, plan.standFacing, kTrapArrivalSpeed})
                          : nullptr;
    if (!walk || walk->getDuration() > float(plan.touchFrame - now))
        return AITASK_goToStep(player, ReceiveStep::kickChosen);
    AI_playBallNode(player, walk, PLAYER_getFacing(player));
    plan.waitFrame = now + int(walk->getDuration());
    plan.afterWait = ReceiveStep::kickChosen;
    AITASK_goToStep(player, ReceiveStep::waitForMove);
}

// A standing player's move for the ball as it will be that many frames from now.
struct StandingMove
{
    ControlMove move;
    int frames;   // until the contact
    float facing; // at the move's start
    Vector3 spot; // where it starts
};

StandingMove standingMoveAt(const ReceivePlan& plan, const BankItem* item, int frames, bool mirror)
{
    constexpr float widestTwist = 0.125f;
    const float turn = MATCHMATH_wrapTurn(plan.kick.direction - plan.standFacing);
    const Vector3 ball = BALL_predictPosition(frames, Extend::yes);
    const ControlMove move = AI_controlMove(item, ball.y, turn, mirror);
    const float facing =
        plan.standFacing + std::clamp(MATCHMATH_wrapTurn(turn - move.direction), -widestTwist, widestTwist);
    return {move, frames, facing, move.startFor(ball, facing)};
}

bool canStretchTo(const MatchPlayer& player, const StandingMove& chosen, const Stretch& stretch)
{
    return PLAYER_distanceTo(player, chosen.spot) <=
           std::min(stretch.reach, stretch.pace * float(chosen.frames));
}

bool tryStandingMove(MatchPlayer& player, const BankItem* item, const Stretch& stretch, bool mirror = false)
{
    constexpr int farthestGroundBall = 40, muchTooEarly = 50, mistimedBy = 10;
    ReceivePlan& plan = *AI_receivePlan(player);
    const int now = match().state.clock.frame, planned = plan.meetFrame - now;
    const ControlMove move = standingMoveAt(plan, item, planned, mirror).move;
    if (!move)
        return false;
    const bool rolling = plan.meetPoint.y < kGroundBallHeight;
    const int frames =
        rolling ? AI_fitControlMoveSimple(PLAYER_getPosition(player), move, planned).value_or(planned)
                : meetEarlier(planned, move.frames, stretch);
    StandingMove chosen = standingMoveAt(plan, item, frames, mirror);
    // The challenger in a duel stands beside the ball's path. If the ball is too far from him while it is
    // high, he heads it a little later.
    while (!rolling && !canStretchTo(player, chosen, stretch) && chosen.frames < planned)
        chosen = standingMoveAt(plan, item, chosen.frames + 1, mirror);
    if (chosen.frames < chosen.move.frames || (rolling && chosen.frames > farthestGroundBall) ||
        !canStretchTo(player, chosen, stretch))
        return false;

    plan.kick.started = true;
    plan.kickMove = {item, chosen.move.direction, mirror};
    plan.standFacing = MATCHMATH_wrapTurn(chosen.facing);
    // If a human presses the shot button long before the ball arrives, the player kicks too early and misses
    // it.
    plan.missesBall = player.controller && plan.kick.kind == KickKind::shot && chosen.frames > muchTooEarly;
    plan.touchFrame = now + chosen.frames - chosen.move.frames - (plan.missesBall ? mistimedBy : 0);
    stepToKickSpot(player, plan, chosen.spot);
    return true;
}

const Sequence* standingKickByKey(const MatchPlayer& player, const ReceivePlan& plan)
{
    const float turn = MATCHMATH_wrapTurn(plan.kick.direction - plan.standFacing);
    return plan.kick.kind == KickKind::shot
               ? ANIM_findBestSequence(kKeyShot, 0, turn, PLAYER_isLeftFooted(player), 0)
               : ANIM_findSequenceByKey(plan.kick.kind == KickKind::lofted ? kKeyLob : kKeyPass, 0, turn, 0);
}

} // namespace

bool AI_tryControlPointMove(MatchPlayer& player)
{
    const ReceivePlan& plan = *AI_receivePlan(player);
    const bool shoots = plan.kick.kind == KickKind::shot;
    const BankItem* byHeight = MOVEGROUP_find(shoots ? "S_SHOT_CP" : "S_PASS_CP");
    if (plan.meetPoint.y < kGroundBallHeight)
        return tryStandingMove(player, standingKickByKey(player, plan), kWhereItComes) ||
               tryStandingMove(player, byHeight, kWhereItComes);
    if (shoots && PLAYER_distanceTo(player, plan.kick.target) >= kFarthestVolley)
        return false;
    if (AI_contestPartnerPlan(player) &&
        tryStandingMove(player, MOVEGROUP_find(plan.contestFirst ? "S_2PL_PASS_CP" : "S_2PW_PASS_CP"),
                        kInDuel, plan.contestMirror))
        return true;
    const bool heads = shoots
                           ? FIELD_isInPenaltyArea(PLAYER_getPosition(player), 1 - player.team->defendedEnd)
                           : plan.kick.kind == KickKind::groundPass;
    return (heads && tryStandingMove(player, byHeight, kWithHead)) ||
           tryStandingMove(player, byHeight, kWhereItComes);
}
