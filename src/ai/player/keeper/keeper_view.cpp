/*
 * Answers the tasks' questions from the current match state. One pair of functions needs a memory:
 * GOALIE_noteStepDirection counts how long a direction has lasted, and GOALIE_stepDirection reads
 * that count, so the first must be called once a frame for the second to hold.
 */
#include "ai/player/keeper/keeper_view.h"

#include "match/ball/possession.h"
#include "match/ball/predict.h"

bool GOALIE_inGoalBox(int end, Vector3 point, GoalBox box)
{
    // End 1 lies at +z, so the sign makes one comparison serve both ends. There is no limit behind
    // the goal line: a point beyond it still counts as inside.
    const float towardsGoal = end == 1 ? point.z : -point.z;
    return std::fabs(point.x) < box.width / 2 && towardsGoal > match().pitch.halfLength - box.depth;
}

bool GOALIE_isBeaten(const MatchPlayer& keeper, const MatchPlayer& other)
{
    const Vector3 goal = GOALIE_goalCentre(keeper);
    return PLAYER_distanceTo(other, goal) < PLAYER_distanceTo(keeper, goal);
}

bool GOALIE_isBallInPlay()
{
    const PlayState state = match().state.playState;
    return state == PlayState::open || state == PlayState::shootoutKickInPlay;
}

bool GOALIE_isFacingPenalty()
{
    const PlayState state = match().state.playState;
    return state == PlayState::penaltyKick || state == PlayState::shootoutKick;
}

bool GOALIE_isBackPass(const MatchPlayer& keeper)
{
    const BallState& ball = match().ball;
    return !GOALIE_tuning().allowBackPassPickUp && ball.deflectionKind == kDeflectedByFoot &&
           ball.lastKicker && ball.lastKicker != keeper && ball.lastKicker->team == keeper.team;
}

bool GOALIE_isWellInsideArea(const MatchPlayer& keeper, Vector3 point)
{
    constexpr float margin = 32;
    // The width loses the margin on both sides, the depth only on the upfield side.
    return GOALIE_inGoalBox(
        keeper.team->defendedEnd, point,
        {2 * (PitchModel::kPenaltyAreaHalfWidth - margin), PitchModel::kPenaltyAreaDepth - margin});
}

std::optional<int> GOALIE_framesUntil(PathMark mark)
{
    const BallState& ball = match().ball;
    const int frame = ball.path.marks[mark];
    // The path's base frame itself counts as one frame away: with a base of 100, a mark at 104
    // gives 5.
    return frame >= ball.pathBase ? std::optional(frame - ball.pathBase + 1) : std::nullopt;
}

void GOALIE_noteStepDirection(const MatchPlayer& keeper, StepDirection direction)
{
    KeeperState& state = GOALIE_stateOf(keeper);
    // The exchange stores the new direction and compares the old one. A change gives age 0, and
    // the ninth call in a row with that direction gives 8, the age at which it is reported.
    state.stepDirectionAge =
        std::exchange(state.stepDirection, direction) == direction ? state.stepDirectionAge + 1 : 0;
}

StepDirection GOALIE_stepDirection(const MatchPlayer& keeper)
{
    constexpr int settledAge = 8;
    const KeeperState& state = GOALIE_stateOf(keeper);
    return GOALIE_isFacingPenalty() || state.stepDirectionAge < settledAge ? StepDirection::standing
                                                                           : state.stepDirection;
}
