#include "ai/player/keeper/interception.h"

#include "ai/player/keeper/keeper_moves.h"
#include "ai/player/keeper/keeper_view.h"
#include "ai/player/keeper/save_phase.h"
#include "ai/player/keeper/stance.h"
#include "ai/player/receive/reach.h"
#include "ai/player/receive/receive_plan.h"
#include "ai/player/receive/reception.h"
#include "ai/player/set_piece/set_pieces.h"
#include "ai/player/steering.h"
#include "ai/player/tasks/task_table.h"
#include "ai/player/tasks/tasks.h"
#include "ai/team/levels.h"
#include "geom2d/geometry.h"
#include "match/ball/kick.h"
#include "match/ball/predict.h"
#include "match/control/pad_actions.h"
#include "match/control/prompt.h"
#include "match/core/attributes.h"
#include "system/random.h"

namespace
{

constexpr std::uint32_t kFistRows = kFreeSavePunch | kFreeSaveFlap;
constexpr float kFastestTakeOffSlide = 9; // units a frame

// --- Crosses

bool isCrossAt(const MatchPlayer& keeper, Vector3 point)
{
    constexpr float lowest = 80, leastWidth = 480, beyondArea = 144;
    const BallState& ball = match().ball;
    const Vector3 from = ball.path.launchPosition;
    return !(ball.kickFlags & kKickShot) && point.y > lowest && std::fabs(point.x - from.x) > leastWidth &&
           std::fabs(from.x) > PitchModel::kPenaltyAreaHalfWidth &&
           FIELD_getDepth(keeper.team->defendedEnd, from.z) < PitchModel::kPenaltyAreaDepth + beyondArea;
}

// Returns the chance, from 0 to 1, that he tries to claim the cross before it bounces.
float chanceToClaim(const MatchPlayer& keeper)
{
    constexpr float onLine = 160, wide = 480;
    const BallState& ball = match().ball;
    if (SETPIECE_isActive() || BALL_isSecondPathMarkValid())
        return 1;
    const Vector3 landing = BALL_getPathMarkPoint(PathPoint::header).value_or(ball.landingPoint);
    const float depth = match().pitch.halfLength - std::fabs(landing.z);
    float chance = depth < onLine                             ? 1
                   : depth < PitchModel::kGoalAreaDepth       ? 0.66f
                   : depth < PitchModel::kPenaltySpotDistance ? 0.5f
                                                              : 0.45f;
    if (std::fabs(landing.x) > wide)
        chance -= 0.1f;
    if (chance >= 1)
        return 1;
    if (ball.lastKicker && PLAYER_hasTrait(*ball.lastKicker, Attribute::crossingMaster))
        chance *= 0.9f;
    if (ball.lastUnaimedLoftKick == ball.kickCount)
        chance *= 0.75f;
    if (keeper.team->humanControllers == 0 && DIFFICULTY_getLevel(keeper.team->index) == 0)
        chance *= 0.55f;
    const ReceivePlan* plan = ball.controlPlayer ? AI_receivePlan(*ball.controlPlayer) : nullptr;
    return plan && plan->headerKind == CrossKind::overheadKick ? 0 : chance;
}

// Decides once for each cross.
bool leavesCross(const MatchPlayer& keeper, Vector3 point)
{
    KeeperState& state = GOALIE_stateOf(keeper);
    const int kick = match().ball.kickCount;
    if (state.claimRollKick == kick || !isCrossAt(keeper, point))
        return false;
    state.claimRollKick = kick;
    if (float(RAND_next16() % 100) * 0.01f > chanceToClaim(keeper))
        state.chargeKick = kick;
    return state.chargeKick == kick;
}

// --- The search

bool GOALIE_canReachInTime(const MatchPlayer& keeper, int frames, Vector3 point)
{
    constexpr int reaction = 8;
    constexpr float longestMove = 174, speed = 7.5f;
    return frames >= reaction &&
           PLAYER_distanceTo(keeper, point) - longestMove <= float(frames - reaction) * speed;
}

float GOALIE_framesToReach(Vector3 point, const MatchPlayer& keeper, float speed)
{
    const PlaneHeading way = PLANE_distanceheading(point, PLAYER_getPosition(keeper));
    return 2 * MATCHMATH_absWrapTurn(way.heading - PLAYER_getFacing(keeper)) +
           MATCHMATH_timeToTravel(PLAYER_getSpeed(keeper), way.distance, speed);
}

constexpr int kUsualInterceptionFrames = 60;

// Returns the last frame, counted from now, in which he may meet the ball. For a slow ball he goes farther,
// if he is sure to be there before anybody else.
int interceptionHorizon(const MatchPlayer& keeper)
{
    constexpr int farthest = 200, safeLead = 30, beforeLowReception = 5;
    constexpr float slowBall = 8, lowReception = 32;
    const auto pass = AI_pendingReception();
    int horizon = kUsualInterceptionFrames;
    if (match().ball.horizontalSpeed < slowBall)
        horizon = std::clamp(pass ? pass->arrivalFrame - match().state.clock.frame - safeLead : farthest,
                             horizon, farthest);
    for (const PathMark mark : {PathMark::leftPitch, PathMark::postOrBar})
        horizon = std::min(horizon, GOALIE_framesUntil(mark).value_or(horizon));
    if (pass && pass->receiver->team == keeper.team && pass->receiver != keeper &&
        pass->receiver->task != Task::setPlayRun)
        horizon = std::min(horizon, pass->arrivalFrame - match().state.clock.frame -
                                        (pass->point.y <= lowReception ? beforeLowReception
                                                                       : GOALIE_tuning().amnestyFrames));
    return horizon;
}

class InterceptionSearch
{
public:
    explicit InterceptionSearch(const MatchPlayer& keeper)
        : m_keeper(keeper), m_position(PLAYER_getPosition(keeper)), m_backPass(GOALIE_isBackPass(keeper))
    {
        constexpr float fastBall = 20;
        const PlayerRef forward = keeper.team->opponent->mostAdvancedOutfield;
        m_fast = match().ball.horizontalSpeed > fastBall &&
                 (!forward || FIELD_getDepth(keeper.team->defendedEnd, PLAYER_getPosition(*forward).z) <
                                  PitchModel::kPenaltyAreaDepth);
        m_cautious = m_fast && !GOALIE_isFlamboyant(keeper);
        if (const ControllerRef caller = GOALIE_stateOf(keeper).humanPositionRequest)
        {
            POWERUP_showGoaliePunchPrompt(keeper);
            POWERUP_showGoalieCatchPrompt(keeper);
            m_punchAsked = CONTROL_getActionValue(*caller, PadAction::R1);
            m_catchAsked = CONTROL_getActionValue(*caller, PadAction::R2);
        }
        if (m_fast || m_punchAsked)
            m_fists = GOALIE_isBad(keeper) ? kFreeSaveFlap : kFreeSavePunch;
    }

    // Tries every row for the ball at that point, that many frames from now.
    void tryFrame(int frames, Vector3 point)
    {
        constexpr float plainHeight = 16;
        constexpr float fistHeight = 8; // a fist meets less of the ball than two hands
        constexpr int longestDelay = 4, lastResort = 99999;
        const PlaneHeading way = PLANE_distanceheading(point, m_position);
        const std::uint32_t barred = barredFlags(frames, point);
        const bool plainAllowed =
            !m_punchAsked && !(m_cautious && depthOf(point) > PitchModel::kPenaltySpotDistance);
        for (const FreeSaveRow& row : GOALIE_moves().freeSaves)
        {
            const KeeperMove& move = GOALIE_moves().all[row.move];
            const bool fists = row.flags & kFistRows;
            if (row.flags & barred ||
                std::fabs(point.y - move.contact.y) > (fists ? fistHeight : plainHeight) ||
                move.leadFrames >= frames || (!fists && !plainAllowed) ||
                (!m_backPass && !(row.flags & kFreeSaveHands)))
                continue;
            int score = move.leadFrames + frames + (fists && !m_fast ? lastResort : 0);
            if (score >= m_bestScore || (score += RAND_next16() % (longestDelay + 1)) >= m_bestScore)
                continue;
            if (const auto plan = fit(row, frames, point, way))
            {
                m_best = plan;
                m_bestScore = score;
            }
        }
    }

    const std::optional<SavePlan>& best() const { return m_best; }
    bool canImprove(int frames) const { return frames < m_bestScore; }

private:
    float depthOf(Vector3 point) const { return FIELD_getDepth(m_keeper.team->defendedEnd, point.z); }

    // Returns the FreeSaveFlag bits of the rows that cannot be used at that point and time.
    std::uint32_t barredFlags(int frames, Vector3 point) const
    {
        constexpr float onLine = 144, contestFrames = 10;
        const PlayerRef rival = match().ball.controlPlayer;
        const bool contested = rival && rival->team != m_keeper.team &&
                               AI_timeToReach(rival, point) < float(frames) + contestFrames;
        std::uint32_t barred = contested ? kFreeSaveUncontested : kFreeSaveContested;
        if (m_backPass || !GOALIE_inGoalBox(m_keeper.team->defendedEnd, point, GOALIE_tuning().stripBox))
            barred |= kFreeSaveHands;
        barred |= depthOf(point) > onLine ? kFistRows & ~m_fists : kFreeSavePunch;
        return m_catchAsked ? barred | kFistRows : barred;
    }

    std::optional<SavePlan> fit(const FreeSaveRow& row, int frames, Vector3 point, PlaneHeading way) const
    {
        constexpr float beforeLine = 16, lowBall = 48, rollsAway = 6, armsLength = 56, runSpeed = 7,
                        firstSpeed = 8.5f;
        const KeeperMove& move = GOALIE_moves().all[row.move];
        const float heading = way.heading + (row.flags & kFreeSaveReversed ? 0.5f : 0);
        const Vector3 reach = AI_rotateXZ(move.contact, -heading);
        const Vector3 takeOff = AI_diffXZ(point, reach), end = takeOff + AI_rotateXZ(move.end, -heading);
        if (std::fabs(end.z) > match().pitch.halfLength - beforeLine ||
            !GOALIE_inGoalBox(m_keeper.team->defendedEnd, takeOff, GOALIE_tuning().stripBox))
            return {};
        if (move.kind == SaveKind::caught &&
            !(GOALIE_isWellInsideArea(m_keeper, end) && GOALIE_isWellInsideArea(m_keeper, point)))
            return {};
        // The keeper doesn't bend down for a ball that is faster than he is, and doesn't step back first to
        // run towards one.
        if ((point.y < lowBall &&
             AI_dotXZ(match().ball.velocity, reach) > rollsAway * MATCHMATH_planarLength(reach)) ||
            move.contact.z > std::max(way.distance, armsLength))
            return {};
        // What he has not run when the move starts, he slides during it; half of its frames may go to that.
        if (GOALIE_framesToReach(takeOff, m_keeper, runSpeed) >= float(frames - move.leadFrames / 2))
            return {};
        return SavePlan{.saveStarted = true,
                        .interceptArmed = true,
                        .saveKind = move.kind,
                        .saveMove = row.move,
                        .plannedKick = match().ball.kickCount,
                        .contactFrame = match().state.clock.frame + frames,
                        .contactPoint = point,
                        .runTarget = takeOff,
                        .interceptRunSpeed = firstSpeed,
                        .moveHeading = heading};
    }

    const MatchPlayer& m_keeper;
    const Vector3 m_position;
    const bool m_backPass;
    bool m_fast = false, m_cautious = false; // the ball is hard to hold; and he will not come far to try
    bool m_punchAsked = false, m_catchAsked = false;
    std::uint32_t m_fists = 0; // the kind of punch that he uses away from his line
    std::optional<SavePlan> m_best;
    int m_bestScore = std::numeric_limits<int>::max();
};

// --- The run

// Tells whether somebody else has changed the situation that the plan was made for.
bool isInterceptionOff(const MatchPlayer& keeper, const SavePlan& plan)
{
    const auto pass = AI_pendingReception();
    const bool mateFirst =
        pass && pass->receiver->team == keeper.team && pass->arrivalFrame < plan.contactFrame;
    return !plan.interceptArmed || plan.plannedKick != match().ball.kickCount || match().ball.possessor ||
           (SETPIECE_isActive() && mateFirst);
}

void runToTakeOff(MatchPlayer& keeper, SavePlan& plan, int framesLeft)
{
    constexpr float speedStep = 0.5f, fastest = 9, there = 20, shuffleRange = 96;
    const float distance = PLAYER_distanceTo(keeper, plan.runTarget);
    const bool inTime = distance < plan.interceptRunSpeed * float(framesLeft);
    plan.interceptRunSpeed =
        std::clamp(plan.interceptRunSpeed + (inTime ? -speedStep : speedStep), 0.0f, fastest);
    ACTOR_of(keeper).setMoveTarget(plan.runTarget, distance < there);
    AI_setSpeed(keeper, plan.interceptRunSpeed);
    AI_faceToward(keeper, distance < shuffleRange ? match().ball.position : plan.runTarget);
    MOVEGROUP_keeperUpdate(keeper, StanceChange::enter);
}

void AITASK_keeperSave(MatchPlayer& keeper)
{
    SavePlan& plan = GOALIE_stateOf(keeper).plan;
    keeper.keeperStance = KeeperStance::relaxed;
    if (GOALIE_isBallInPlay() && !isInterceptionOff(keeper, plan))
    {
        const int lead = GOALIE_moves().all[plan.saveMove].leadFrames;
        const int framesLeft = plan.contactFrame - lead - match().state.clock.frame;
        if (framesLeft > 0)
            return runToTakeOff(keeper, plan, framesLeft);
        if (PLAYER_distanceTo(keeper, plan.runTarget) <= kFastestTakeOffSlide * float(lead))
        {
            plan.interceptArmed = false;
            GOALIE_startSaveMove(keeper, plan.runTarget);
            return AITASK_set(keeper, Task::keeperRecover, {.runNow = true});
        }
    }
    plan.cancel();
    AITASK_set(keeper, Task::keeperAlert);
}

const TaskRegistration kKeeperSaveTask(Task::keeperSave, {.run = AITASK_keeperSave});

} // namespace

void GOALIE_planInterception(MatchPlayer& keeper)
{
    const BallState& ball = match().ball;
    KeeperState& state = GOALIE_stateOf(keeper);
    if (match().state.playState != PlayState::open || state.ignoredKick == ball.kickCount || ball.possessor ||
        ball.position.z * PLAYER_getPosition(keeper).z <= 0)
        return;
    const std::optional<int> entersArea =
        FIELD_isInAnyPenaltyArea(ball.position) ? 0 : GOALIE_framesUntil(PathMark::penaltyArea);
    if (!entersArea)
        return;
    constexpr int nearStride = 2, farStride = 8; // frames between the points of the path that are tried
    const int horizon = interceptionHorizon(keeper);
    InterceptionSearch search(keeper);
    for (int frames = *entersArea + nearStride; frames <= horizon && search.canImprove(frames);
         frames += frames < kUsualInterceptionFrames ? nearStride : farStride)
    {
        const Vector3 point = BALL_predictPosition(frames, Extend::yes);
        if (std::fabs(point.z) > match().pitch.halfLength || !FIELD_isInAnyPenaltyArea(point))
            break;
        if (!GOALIE_canReachInTime(keeper, frames, point))
            continue;
        if (leavesCross(keeper, point))
            return;
        search.tryFrame(frames, point);
    }
    if (search.best())
        state.plan = *search.best();
}
