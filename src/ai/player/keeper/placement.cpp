/*
 * Decides where the keeper should stand and how he gets there. GOALIE_buildThreat reduces the
 * ball, its holder or a coming reception to one threat, GOALIE_anticipate moves that ahead in
 * time, and GOALIE_chooseTarget turns it into a place and a gait. Places on his line are worked
 * out in the team frame and converted back in withGait, whereas a charge or a call by the
 * controller stays in pitch coordinates and skips that step. The targets for walls and corners
 * depend on the ball alone, not on a threat.
 */
#include "ai/player/keeper/placement.h"

#include "ai/player/keeper/charge.h"
#include "ai/player/keeper/keeper_view.h"
#include "ai/player/receive/reception.h"
#include "ai/scales.h"
#include "ai/team/levels.h"
#include "match/ball/kick.h"
#include "match/ball/predict.h"

static constexpr float kKeeperHighBall = 112; // a ball above it cannot be charged down

KeeperThreat GOALIE_buildThreat(const MatchPlayer& keeper)
{
    const BallState& ball = match().ball;
    const auto reception = AI_pendingReception();
    // With a holder, or with nobody about to receive, the ball itself is the threat. The player is
    // then null for a loose ball, and chargeTargetOf does not come out for it.
    if (ball.possessor || !reception)
        return {ball.possessor, ball.position};
    Vector3 reference = ball.position;
    // A high ball is judged by where it can be headed, because its present place says little about
    // where it comes down.
    if (BALL_getMaxHeight() >= kKeeperHighBall)
        reference = BALL_getPathMarkPoint(PathPoint::header).value_or(ball.position);
    // A reception more than a quarter turn away from the ball, as he sees it, would turn him away
    // from the ball. The ball stays the threat, without a player.
    if (MATCHMATH_absWrapTurn(PLAYER_angleToPoint(keeper, reception->point) -
                              PLAYER_angleToPoint(keeper, reference)) > 0.25f)
        return {nullptr, ball.position};
    return {reception->receiver, reception->point, reception->arrivalFrame - match().state.clock.frame};
}

Vector3 GOALIE_anticipate(const KeeperThreat& threat, const MatchPlayer& keeper, float share)
{
    constexpr float fastest = 8;
    const KeeperTuning& tuning = GOALIE_tuning();
    const BallState& ball = match().ball;
    // The look-ahead shrinks as the ball gets near: at half the range he looks only half as many
    // frames ahead.
    float time = tuning.predictFrames;
    if (const float distance = PLAYER_distanceTo(keeper, ball.position); distance < tuning.predictRange)
        time *= distance / tuning.predictRange;
    // Each axis is limited on its own, so that a hard shot does not drag the target far away. The
    // height is left out.
    const Vector3 velocity = {std::clamp(ball.velocity.x, -fastest, fastest), 0,
                              std::clamp(ball.velocity.z, -fastest, fastest)};
    // The frames until the reception are already contained in the threat's point and are
    // subtracted. With 30 frames of look-ahead, 20 until the reception, a share of 0.5 and a speed
    // of 8, the point moves 8 * 10 * 0.5 = 40 units. If the reception is later than the
    // look-ahead, it doesn't move.
    return threat.point + velocity * (std::max(time - float(threat.frames), 0.0f) * share);
}

// Returns, in the team frame, the point at that distance from his anchor on the goal line towards the threat.
// The anchor moves towards the near post as the angle narrows.
static Vector3 GOALIE_lineTarget(const KeeperThreat& threat, const MatchPlayer& keeper, float distance)
{
    const KeeperTuning& tuning = GOALIE_tuning();
    const float line = match().pitch.halfLength;
    const Vector3 aim =
        GOALIE_toTeamFrame(keeper, GOALIE_anticipate(threat, keeper, tuning.targetAnticipation));
    const Vector3 lead =
        GOALIE_toTeamFrame(keeper, GOALIE_anticipate(threat, keeper, tuning.anchorAnticipation));
    const float angle = MATH_atan2(line - lead.z, std::fabs(lead.x));
    // A quarter turn means straight in front of the goal. The share is 1 up to the limit angle and
    // falls to 0 there: with a limit of 0.125, an angle of 0.1875 gives 0.5. This keeps the anchor
    // from jumping between the posts when the ball crosses the middle.
    const float share =
        angle <= tuning.anchorBallAngle ? 1 : (0.25f - angle) / (0.25f - tuning.anchorBallAngle);
    const Vector3 anchor = {std::copysign(tuning.anchorHalfWidth * share, lead.x), 0, line};
    const Vector3 way = AI_diffXZ(aim, anchor);
    const float length = MATCHMATH_planarLength(way);
    // The distance is not limited by the length, so he can be placed beyond a threat that is very
    // near. A threat on the anchor itself has no direction, and he stays on the anchor.
    return length > 0 ? anchor + way * (distance / length) : anchor;
}

// Tells whether a point of the team frame lies wide and so near the goal line that no shot can come from it.
static bool GOALIE_inDeadZone(Vector3 point)
{
    const KeeperTuning& tuning = GOALIE_tuning();
    const float depth = match().pitch.halfLength - point.z;
    return std::fabs(point.x) > tuning.deadZoneX && depth > 0 &&
           MATH_atan2(depth, std::fabs(point.x)) < tuning.deadZoneAngle;
}

// He never stands quite still: his distance from the line swings over three seconds. For a cross he stays
// back.
static float lineDistanceFactor(const MatchPlayer& keeper)
{
    constexpr int period = 180;
    constexpr float least = 1.5f, crossHeight = 80, crossWidth = 480;
    const BallState& ball = match().ball;
    const int frame = match().state.clock.frame;
    // A ball counts as a cross once it is high and has travelled far across the pitch since its
    // launch, unless it was kicked as a shot.
    const bool cross = !(ball.kickFlags & kKickShot) && ball.position.y > crossHeight &&
                       std::fabs(ball.position.x - ball.path.launchPosition.x) > crossWidth;
    // The factor 1 is below the least value of the swing and puts him nearest to his line. For a
    // cross not yet decided, the clock chooses: he stays back in the second half of every 360
    // frames.
    if (GOALIE_stateOf(keeper).chargeKick == ball.kickCount || (cross && frame % (2 * period) > period))
        return 1;
    // A triangle wave: 1.5 at frame 0, 2 at frame 90 and 1.5 again at frame 180.
    return least + float(std::min(frame % period, period - frame % period)) / period;
}

// Returns by how much his charging boxes are scaled, or nothing if he does not come out by himself now.
static std::optional<float> chargeScaleOf(const MatchPlayer& keeper)
{
    constexpr float byLevel[] = {0.6f, 0.75f, 1, 1};
    const KeeperTuning& tuning = GOALIE_tuning();
    // The difficulty level does not count for a team with a human controller; its own switch and
    // scale do.
    if (keeper.team->humanControllers > 0)
        return tuning.userAutoCharge ? std::optional(tuning.userChargeScale) : std::nullopt;
    const KeeperState& state = GOALIE_stateOf(keeper);
    // Both must name the present kick: the decision has been made for this cross, and it was to
    // stay.
    if (state.chargeKick == match().ball.kickCount && state.claimRollKick == match().ball.kickCount)
        return {};
    return byLevel[DIFFICULTY_getLevel(keeper.team->index)];
}

static std::optional<Vector3> chargeTargetOf(const MatchPlayer& keeper, const KeeperThreat& threat)
{
    constexpr float headOn = 1.0f / 36;
    if (!threat.player || threat.player->team == keeper.team || BALL_getMaxHeight() > kKeeperHighBall)
        return {};
    const auto scale = chargeScaleOf(keeper);
    if (!scale || !GOALIE_shouldCharge(keeper, threat, *scale))
        return {};
    const Vector3 ball = match().ball.position;
    const Vector3 target = GOALIE_anticipate(threat, keeper, GOALIE_tuning().targetAnticipation);
    // If he is already within 10 degrees of the line from the ball to the target, he goes straight
    // for the ball. Otherwise he heads for the anticipated point to cut off the way.
    const float off = MATCHMATH_heading(ball, target) - MATCHMATH_heading(ball, PLAYER_getPosition(keeper));
    return MATCHMATH_absWrapTurn(off) < headOn ? ball : target;
}

// A keeper who is off the line between the threat and his target gets onto it by the shortest way first.
static Vector3 cutIn(Vector3 target, Vector3 threat, Vector3 position)
{
    constexpr float onLine = 1.0f / 72;
    if (MATCHMATH_absWrapTurn(MATCHMATH_heading(threat, target) - MATCHMATH_heading(threat, position)) <=
        onLine)
        return target;
    const Vector3 line = AI_diffXZ(target, threat);
    // Both values carry the line's length squared, so their quotient is the share of the way: with
    // a line of 100 and the foot of the perpendicular at 40, 4000 / 10000 = 0.4. A foot outside
    // the line, or a line without length, leaves the target as it is.
    const float along = AI_dotXZ(AI_diffXZ(position, threat), line), whole = AI_dotXZ(line, line);
    return along > 0 && along < whole ? Vector3{threat.x, 0, threat.z} + line * (along / whole) : target;
}

// `target` is in the team frame.
static KeeperTarget withGait(const MatchPlayer& keeper, Vector3 target, Vector3 threat, Third third)
{
    constexpr float farUpfield = 480, near = 48, moving = 0.75f;
    const Vector3 position = GOALIE_toTeamFrame(keeper, PLAYER_getPosition(keeper));
    const PlayerRef holder = match().ball.possessor;
    const bool ownBall = holder && holder->team == keeper.team;
    // In the team frame z grows towards his own goal, so this means that he stands more than 480
    // units too far out.
    const bool upfield = target.z - farUpfield > position.z;
    if (upfield && ownBall)
        return {GOALIE_toTeamFrame(keeper, target), KeeperGait::runBack};
    // Without danger he doesn't run: he shuffles the last 48 units and jogs before that.
    if (!upfield && (ownBall || third == Third::attacking))
        return {GOALIE_toTeamFrame(keeper, target),
                MATCHMATH_planarDistance(target, position) < near ? KeeperGait::shuffle : KeeperGait::jog};
    const Vector3 point =
        GOALIE_toTeamFrame(keeper, third == Third::defensive ? cutIn(target, threat, position) : target);
    // While he is moving, a point a quarter turn or more off his facing is reached by shuffling.
    // Far upfield he runs all the same, since getting back matters more.
    const bool mustTurn =
        !upfield && PLAYER_getSpeed(keeper) > moving &&
        MATCHMATH_absWrapTurn(ACTOR_of(keeper).getNodeFacing() - PLAYER_angleToPoint(keeper, point)) >= 0.25f;
    return {point, mustTurn ? KeeperGait::shuffle : KeeperGait::run};
}

KeeperTarget GOALIE_chooseTarget(const MatchPlayer& keeper, const KeeperThreat& threat)
{
    constexpr float besidePost = 16, offLine = 32;
    const KeeperTuning& tuning = GOALIE_tuning();
    // He isn't called to a ball that a team-mate gets first: the charge ends there each time, and he would
    // run on in the direction that he had, away from his goal.
    const bool mateGetsBall = threat.player && threat.player->team == keeper.team;
    if (GOALIE_stateOf(keeper).humanPositionRequest && !mateGetsBall)
    {
        const Vector3 point =
            FIELD_clampToPitch(GOALIE_anticipate(threat, keeper, tuning.targetAnticipation));
        return {{point.x, 0, point.z}, KeeperGait::calledOut};
    }
    const Vector3 point = GOALIE_toTeamFrame(keeper, threat.point);
    const Third third = FIELD_getThird(keeper.team->defendedEnd, threat.point.z);
    // The dead zone is tested before the charge, so he doesn't come out to a player there but
    // covers the near post, 16 units outside it and 32 in front of the line. The charge returns
    // directly because its point is in pitch coordinates, and withGait would convert it wrongly.
    Vector3 target;
    if (third != Third::defensive)
        target = GOALIE_lineTarget(
            threat, keeper, third == Third::middle ? tuning.middleThirdDistance : tuning.farThirdDistance);
    else if (GOALIE_inDeadZone(point))
        target = {std::copysign(PitchModel::kGoalMouthHalfWidth + besidePost, point.x), 0,
                  match().pitch.halfLength - offLine};
    else if (const auto charge = chargeTargetOf(keeper, threat))
        return {*charge, KeeperGait::charge};
    else
        target = GOALIE_lineTarget(threat, keeper, tuning.nearThirdDistance * lineDistanceFactor(keeper));
    return withGait(keeper, target, point, third);
}

int GOALIE_countWallPlayers(const MatchPlayer& keeper)
{
    // Players are counted by their task, not by where they stand.
    return int(std::ranges::count(keeper.team->onPitch(), Task::setPiecePhase,
                                  [](PlayerRef player) { return player->task; }));
}

// Returns the x of the middle of that part of the goal line which the wall does not cover.
static float uncoveredMiddle(float lineZ)
{
    constexpr float post = PitchModel::kGoalMouthHalfWidth;
    const Vector3 ball = match().ball.position;
    const auto shadowOf = [&](Vector3 end) {
        // Two points on the goal line stand for the whole of it, so the shadow may fall far
        // outside the posts. A line from the ball parallel to the goal line gives nothing.
        return AI_intersectLines(ball, end, {-1, 0, lineZ}, {1, 0, lineZ});
    };
    const auto first = shadowOf(match().state.wall.front()), second = shadowOf(match().state.wall.back());
    if (!first || !second)
        return 0;
    const float from = std::min(first->x, second->x), to = std::max(first->x, second->x);
    // If the shadow misses the goal or covers all of it, there is no side to prefer, and he takes
    // the middle.
    if (to < -post || from > post || (from <= -post && to >= post))
        return 0;
    // With posts at -100 and 100, a shadow from -120 to 20 leaves 20 to 100, whose middle is 60. A
    // shadow between the posts leaves two gaps, and he takes the one away from the ball: for -20
    // to 60 and a ball at negative x, that is 80.
    return from <= -post || ball.x < 0 ? (to + post) / 2 : (from - post) / 2;
}

Vector3 GOALIE_wallTarget(const MatchPlayer& keeper)
{
    constexpr float widest = PitchModel::kGoalMouthHalfWidth / 3, offLine = 48;
    constexpr int fullWall = 5;
    // The goal is found from the half in which he stands, so he must be in his own when this is
    // called.
    const float lineZ = std::copysign(match().pitch.halfLength, PLAYER_getPosition(keeper).z);
    // Behind a wall of five or more he stays central. Behind a smaller one he moves towards the
    // gap, but by no more than a third of the way to a post, so that the other side is not left
    // open.
    const float x =
        GOALIE_countWallPlayers(keeper) >= fullWall ? 0 : std::clamp(uncoveredMiddle(lineZ), -widest, widest);
    const Vector3 onLine = {x, 0, lineZ};
    return PLANE_offset(onLine, offLine, MATCHMATH_heading(onLine, match().ball.position));
}

Vector3 GOALIE_cornerTarget()
{
    constexpr float towardsFarPost = 96, offLine = 64;
    const Vector3 ball = match().ball.position;
    // The sign of the ball's x gives the side of the corner, and he stands on the other: for a
    // ball at positive x, at -96. Its z gives the end, so the keeper himself isn't needed.
    return {ball.x > 0 ? -towardsFarPost : towardsFarPost, 0,
            std::copysign(match().pitch.halfLength - offLine, ball.z)};
}
