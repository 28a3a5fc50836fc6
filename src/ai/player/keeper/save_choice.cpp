// Finds the move with which a goalkeeper saves or misses a shot, once the save test has decided which it is
// to be. The kick code then aims the ball at the point that the move reaches.

#include "ai/player/keeper/keeper.h"
#include "ai/player/keeper/keeper_moves.h"
#include "ai/player/keeper/keeper_view.h"
#include "ai/player/keeper/placement.h"
#include "ai/player/keeper/save_log.h"
#include "geom2d/geometry.h"
#include "match/ball/predict.h"
#include "match/core/attributes.h"
#include "system/random.h"

namespace
{

// Returns the first frame, up to the limit, in which the ball is level with the keeper or behind him.
std::optional<int> framesUntilLevel(const MatchPlayer& keeper, int limit)
{
    const float depth = GOALIE_toTeamFrame(keeper, PLAYER_getPosition(keeper)).z;
    for (int frame = 1; frame <= limit; frame++)
        if (GOALIE_toTeamFrame(keeper, BALL_predictPosition(frame, Extend::yes)).z > depth)
            return frame;
    return {};
}

struct BallArrival
{
    bool found = false;
    float speed = 25;
    int frames = 20;
};

BallArrival GOALIE_ballArrival(const MatchPlayer& keeper, int horizon)
{
    constexpr int measuredOver = 5; // frames
    const BallState& ball = match().ball;
    const bool comes = GOALIE_toTeamFrame(keeper, ball.velocity).z > 0 &&
                       GOALIE_toTeamFrame(keeper, ball.position - PLAYER_getPosition(keeper)).z < 0;
    const auto frames = comes ? framesUntilLevel(keeper, horizon) : std::nullopt;
    if (!frames)
        return {};
    const int from = std::max(*frames - measuredOver, 0);
    const float way =
        VEC3_distance(BALL_predictPosition(from, Extend::yes), BALL_predictPosition(*frames, Extend::yes));
    return {true, way / float(*frames - from), *frames};
}

int saveHorizon()
{
    for (const PathMark mark : {PathMark::leftPitch, PathMark::enteredNet, PathMark::postOrBar})
        if (const auto frames = GOALIE_framesUntil(mark); frames && *frames < KeeperMoves::kFrames)
            return *frames;
    return KeeperMoves::kFrames;
}

// He catches what is slow or long on its way, and parries what is fast or sudden.
SaveKind chooseSaveStyle(const MatchPlayer& keeper, const BallArrival& arrival)
{
    constexpr int ampleFrames = 35, enoughFrames = 25, leastWall = 3;
    constexpr float fastOverWall = 15;
    KeeperState& state = GOALIE_stateOf(keeper);
    if (GOALIE_countWallPlayers(keeper) >= leastWall)
    {
        if (std::exchange(state.wallCatch, false))
            return SaveKind::caught;
        if (arrival.speed > fastOverWall)
            return SaveKind::parried;
    }
    const bool penalty = GOALIE_isFacingPenalty();
    const float fast = penalty ? 22 : 29, slow = penalty ? 15 : 22;
    const int sudden = penalty ? 20 : 15;
    if (arrival.frames > ampleFrames && !state.wallExact)
        return SaveKind::caught;
    if (arrival.speed > fast || arrival.frames < sudden)
        return SaveKind::parried;
    if (arrival.speed < slow || arrival.frames > enoughFrames)
        return SaveKind::caught;
    const int percent = 20 + int(0.6f * float(PLAYER_getAttribute(keeper, Attribute::reflexes)));
    return RAND_percent() < percent ? SaveKind::caught : SaveKind::parried;
}

// How far a move's contact may lie from the ball: in units of height, in percent of the flight time, and in
// turns as seen from the ball.
struct SaveTolerance
{
    float height, timing, angle;
};

SaveTolerance toleranceFor(const KeeperState& state, bool parrying, int frames, float ballHeight)
{
    constexpr int quickParry = 16, quickSave = 11;
    constexpr float onGround = 8;
    if (state.wallExact)
        return {9, 5, 1.0f / 60};
    if (parrying)
        return frames < quickParry ? SaveTolerance{24, 25, 1.0f / 18} : SaveTolerance{48, 50, 1.0f / 9};
    return {ballHeight <= onGround ? 9.0f : frames < quickSave ? 24.0f : 48.0f, 25, 1.0f / 18};
}

struct SaveCandidate
{
    const SaveRecord* record = nullptr;
    int frames = 0; // the library's list in which it stands
    float cost = std::numeric_limits<float>::max();
};

// Compares records with the ball's path in the axes of the keeper's move, so that no record has to be turned.
class SaveSearch
{
public:
    SaveSearch(const MatchPlayer& keeper, const BallArrival& arrival, int horizon)
        : m_state(GOALIE_stateOf(keeper)), m_position(PLAYER_getPosition(keeper)),
          m_ball(toMoveAxes(match().ball.position)),
          m_goalward(AI_rotateXZ(GOALIE_toTeamFrame(keeper, {0, 0, 1}), m_state.facingToThreat)),
          m_first(arrival.found ? std::max(arrival.frames - 3, 0) : 0),
          m_last(std::min(arrival.found ? std::min(arrival.frames + 2, horizon) : horizon,
                          KeeperMoves::kFrames - 1))
    {
        constexpr float tooFastToTurn = 6;
        const float margin = GOALIE_isFacingPenalty() ? 16 : 48;
        // One who already stands nearer to the line than that may still stay where he is.
        constexpr float sway = 8;
        m_depth = FIELD_getDepth(keeper.team->defendedEnd, m_position.z);
        m_room = std::max(m_depth - margin, sway);
        m_directions =
            PLAYER_getSpeed(keeper) > tooFastToTurn ? std::uint8_t(GOALIE_stepDirection(keeper)) : 0xFF;
    }

    SaveCandidate GOALIE_bestCandidate(std::initializer_list<SaveKind> kinds, bool parrying) const
    {
        SaveCandidate best;
        for (int frames = std::max(m_first, 1); frames <= m_last; frames++)
            for (const SaveKind kind : kinds)
                GOALIE_evaluateCandidates(frames, kind, parrying, best);
        return best;
    }

private:
    Vector3 toMoveAxes(Vector3 point) const
    {
        return AI_rotateXZ(point - m_position, m_state.facingToThreat);
    }

    // `point` is in the move's axes.
    bool isBehindLine(Vector3 point) const { return AI_dotXZ(point, m_goalward) > m_depth; }

    void GOALIE_evaluateCandidates(int frames, SaveKind kind, bool parrying, SaveCandidate& best) const
    {
        constexpr float angleWeight = 102400, timingWeight = 100;
        const Vector3 point = toMoveAxes(BALL_predictPosition(frames, Extend::yes));
        const Vector3 way = AI_diffXZ(point, m_ball);
        const float travel = MATCHMATH_planarLength(way);
        if (travel == 0)
            return;
        const float percentPerUnit = 100 * float(frames) / (travel * float(frames + 1));
        const SaveTolerance limit = toleranceFor(m_state, parrying, frames, point.y);
        for (const SaveRecord& record : GOALIE_moves().library[frames][std::size_t(kind)])
        {
            const float height = std::fabs(record.contact.y - point.y);
            if (height > limit.height || !(record.directionMask & m_directions) ||
                AI_dotXZ(record.end, m_goalward) > m_room)
                continue;
            // A save steers the ball to its contact, so one behind the goal line would bend a miss into a
            // goal.
            if (kind != SaveKind::missed && (isBehindLine(point) || isBehindLine(record.contact)))
                continue;
            const Vector3 reach = AI_diffXZ(record.contact, m_ball);
            const float length = MATCHMATH_planarLength(reach);
            const float timing = std::fabs(length - travel) * percentPerUnit;
            // The chord between the two directions is near enough to their angle within the tolerances.
            const float angle =
                MATCHMATH_planarLength(reach * travel - way * length) / (length * travel) * kTurnsPerRadian;
            const float cost = angle * angleWeight + timing * timingWeight + height;
            if (timing <= limit.timing && angle <= limit.angle && cost < best.cost)
                best = {&record, frames, cost};
        }
    }

    const KeeperState& m_state;
    const Vector3 m_position;
    const Vector3 m_ball, m_goalward; // in the move's axes
    const int m_first, m_last;        // the frames in which the ball may be met
    float m_depth = 0;                // the keeper's distance from the goal line
    float m_room = 0;                 // how far a move may take him towards the goal line
    std::uint8_t m_directions = 0;    // StepDirection bits
};

// Tells whether he can keep hold of the ball in this catch. At full stretch he only holds a slow ball, and
// high up his reach for that is shorter than along the ground.
bool canHold(const SaveRecord& record, const BallArrival& arrival)
{
    constexpr float slowBall = 15, aboveChest = 70, highReach = 80, lowReach = 120;
    const Vector3 contact = GOALIE_moves().all[record.move].contact;
    return arrival.speed < slowBall || std::fabs(contact.x) < (contact.y > aboveChest ? highReach : lowReach);
}

bool isInsideFrame(Vector3 point)
{
    constexpr float clearance = 2 * BallState::kRadius;
    return std::fabs(point.x) < PitchModel::kGoalMouthHalfWidth - clearance &&
           point.y < PitchModel::kCrossbarHeight - 2 * clearance;
}

// Tells whether the ball goes into the goal both as it flies and when it is aimed at `point` instead, which
// it would then pass after that many frames.
bool staysOnTarget(Vector3 point, int frames)
{
    const auto out = GOALIE_framesUntil(PathMark::leftPitch);
    if (!out || !BALL_isSecondPathMarkValid())
        return false;
    const Vector3 crossing = BALL_predictPosition(*out, Extend::yes);
    const Vector3 shift = (point - BALL_predictPosition(frames, Extend::yes)) * (float(*out) / float(frames));
    const Vector3 velocity = match().ball.velocity;
    const float slope = velocity.z == 0 ? 0 : velocity.x / velocity.z;
    return isInsideFrame(crossing + Vector3{shift.x - shift.z * slope, shift.y, 0});
}

std::optional<SaveContact> planSave(MatchPlayer& keeper, const SaveCandidate& chosen, bool saves)
{
    constexpr float fastestAcross = 5, fastestAlong = 2; // units a frame
    KeeperState& state = GOALIE_stateOf(keeper);
    const SaveRecord& record = *chosen.record;
    const int now = match().state.clock.frame;
    SavePlan& plan =
        state.plan = {.savePending = true,
                      .saveKind = saves ? GOALIE_moves().all[record.move].kind : SaveKind::missed,
                      .saveMove = record.move,
                      .preMove = record.preMove,
                      .plannedKick = match().ball.kickCount,
                      .contactFrame = now + chosen.frames,
                      .holdPosition = PLAYER_getPosition(keeper),
                      .moveHeading = state.facingToThreat};
    const int frames = plan.meetingFrame() - now;
    state.holdUntilFrame = plan.meetingFrame() - record.leadFrames;
    const Vector3 reached = plan.holdPosition + AI_rotateXZ(record.contact, -plan.moveHeading);

    // He slides towards the ball's path during the move, and the ball is aimed for the rest. A ball that
    // beats him is aimed past his finger tips, unless that could change whether it goes in.
    const bool aims = saves || staysOnTarget(reached, frames);
    Vector3 step;
    if (saves || !aims)
    {
        const Vector3 gap = BALL_predictPosition(chosen.frames, Extend::yes) - reached;
        const float time = float(std::min<int>(record.leadFrames, frames) + 1);
        step = {std::clamp(gap.x, -fastestAcross * time, fastestAcross * time), 0,
                std::clamp(gap.z, -fastestAlong * time, fastestAlong * time)};
    }
    plan.runTarget = plan.holdPosition + step;
    plan.contactPoint = reached + step;
    return aims ? std::optional(SaveContact{plan.contactPoint, frames}) : std::nullopt;
}

NoChanceDive GOALIE_chooseNoChanceMove(const MatchPlayer& keeper, Vector3 passing, bool toLeft)
{
    constexpr float overhead = 128, farOver = 224, nearHim = 160, aboveWaist = 80;
    if (passing.y > overhead)
    {
        const auto out = BALL_getPathEntry(match().ball.path.marks[PathMark::leftPitch]);
        return out && out->position.y >= farOver ? NoChanceDive::watchesOver : NoChanceDive::beatenOverhead;
    }
    const StepDirection step = GOALIE_stepDirection(keeper);
    if (step == StepDirection::forward)
        return NoChanceDive::runningOut;
    if (step == (toLeft ? StepDirection::left : StepDirection::right))
        return NoChanceDive::steppingAcross;
    if (PLAYER_distanceTo(keeper, passing) > nearHim)
        return NoChanceDive::rooted;
    return passing.y >= aboveWaist ? NoChanceDive::high : NoChanceDive::low;
}

void planNoChanceDive(const MatchPlayer& keeper)
{
    constexpr int longestFlight = 120, headStart = 5;
    const int frames = framesUntilLevel(keeper, longestFlight).value_or(longestFlight);
    const Vector3 passing = BALL_predictPosition(frames, Extend::yes);
    const bool toLeft =
        frames == 1 ? RAND_next16() & 1
                    : MATCHMATH_wrapTurn(PLAYER_angleToPoint(keeper, passing) - PLAYER_getFacing(keeper)) > 0;
    const NoChanceDive dive =
        frames == 1 ? NoChanceDive::flinches : GOALIE_chooseNoChanceMove(keeper, passing, toLeft);
    const NoChanceRecord& record = GOALIE_moves().noChance[std::size_t(dive)];
    const int side = toLeft ? 0 : 1;
    if (record.moves[side] < 0)
        return;
    GOALIE_stateOf(keeper).plan = {.savePending = true,
                                   .delayedStartArmed = true,
                                   .saveMove = record.moves[side],
                                   .plannedKick = match().ball.kickCount,
                                   .contactPoint = passing,
                                   .delayedStartFrame =
                                       match().state.clock.frame + record.delays[side] - headStart};
}

} // namespace

std::optional<SaveContact> GOALIE_chooseSaveMove(MatchPlayer& keeper, SaveOutcome outcome)
{
    constexpr int timeToIntercept = 50; // frames
    const int horizon = saveHorizon();
    const BallArrival arrival = GOALIE_ballArrival(keeper, horizon);
    const SaveSearch search(keeper, arrival, horizon);
    GOALIE_logShot(outcome == SaveOutcome::saved ? LoggedShot::bad : LoggedShot::good);
    if (outcome == SaveOutcome::saved)
    {
        SaveCandidate best;
        if (chooseSaveStyle(keeper, arrival) == SaveKind::caught)
            best = search.GOALIE_bestCandidate({SaveKind::caught}, false);
        if (!best.record || !canHold(*best.record, arrival))
            best = search.GOALIE_bestCandidate({SaveKind::parried}, true);
        if (best.record)
            return planSave(keeper, best, true);
        if (horizon >= timeToIntercept)
            return {};
        GOALIE_logShot(LoggedShot::upgraded);
    }
    const SaveCandidate miss =
        outcome == SaveOutcome::beatenAtPenalty
            ? search.GOALIE_bestCandidate({SaveKind::caught, SaveKind::parried}, false)
            : search.GOALIE_bestCandidate({SaveKind::missed}, outcome == SaveOutcome::saved);
    if (miss.record)
        return planSave(keeper, miss, false);
    planNoChanceDive(keeper);
    return {};
}
