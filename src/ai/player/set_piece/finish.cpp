// The touch with which the winner of a set play's duel finishes or clears the ball.

#include "ai/player/set_piece/run.h"
#include "ai/player/set_piece/set_pieces.h"
#include "ai/player/set_piece/tuning.h"
#include "ai/player/tackle/duel_moves.h"
#include "geom2d/geometry.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/ball/tables.h"
#include "match/control/aim.h"
#include "match/core/events.h"
#include "match/core/movement.h"
#include "system/random.h"

namespace
{

Vector3 goalOfSetPlay()
{
    return TEAM_attackedGoal(match().teams[match().state.restartTeam]);
}

float SETPIECE_cpuAim(const MatchPlayer& player, const SetPlayRun& run)
{
    constexpr float kFromPost = 80, kPostX = PitchModel::kGoalMouthHalfWidth;
    const Vector3 from = run.contactPoint, goal = goalOfSetPlay();
    const float side = from.x < 0 ? -1 : 1, outwards = goal.z < 0 ? 1 : -1;
    switch (run.finishChoice)
    {
    case FinishChoice::overBar:
    case FinishChoice::overOwnBar:
        break;
    case FinishChoice::wide:
    case FinishChoice::behindForCorner:
        return MATCHMATH_heading(from, {side * (kPostX + kFromPost), 0, goal.z});
    case FinishChoice::atMarker:
        return run.partner ? DUEL_bearing(player, *run.partner) : MATCHMATH_heading(from, goal);
    case FinishChoice::insidePost:
        return MATCHMATH_heading(from, {side * (kPostX - kFromPost), 0, goal.z});
    case FinishChoice::toWing:
    {
        const float away =
            run.partner && PLAYER_getPosition(*run.partner).x > PLAYER_getPosition(player).x ? -1 : 1;
        return MATCHMATH_heading(from, {away * PitchModel::kPenaltyAreaHalfWidth, 0,
                                        goal.z + outwards * PitchModel::kPenaltyAreaDepth});
    }
    case FinishChoice::upField:
        return outwards > 0 ? 0 : 0.5f;
    }
    return MATCHMATH_heading(from, goal);
}

// Returns where the aim crosses the goal line, if it does so near the goal.
std::optional<Vector3> SETPIECE_aimAtGoal(float aim)
{
    const Vector3 ball = match().ball.position, way = MATCHMATH_fromHeading(aim, 1);
    const float depth = goalOfSetPlay().z - ball.z;
    if (way.z * depth <= 0)
        return {};
    const Vector3 crossing = AI_linePointAtZ(ball, ball + way, goalOfSetPlay().z);
    return std::fabs(crossing.x) < PitchModel::kGoalAreaHalfWidth ? std::optional(crossing) : std::nullopt;
}

// Sends the ball through that point at this share of the cross's speed.
void sendThrough(const MatchPlayer& player, Vector3 point, float incomingSpeed, float share)
{
    constexpr float kSlowestCross = 14;
    const int frames = BALL_findTrajectoryIndex(MATCHMATH_planarDistance(match().ball.position, point),
                                                std::max(incomingSpeed, kSlowestCross) * share);
    BALL_kickWithCurl(point, frames, player, 0, {});
}

// Loops the ball over the bar, which is how a defender clears it off his line.
void loopOverBar(const MatchPlayer& player, bool defender, Vector3 crossing, float incomingSpeed)
{
    constexpr float kShare = 0.8f, kDefenderOverBar = 96, kAttackerOverBar = 32;
    crossing.y = PitchModel::kCrossbarHeight + (defender ? kDefenderOverBar : kAttackerOverBar);
    sendThrough(player, crossing, incomingSpeed, kShare);
}

// A person's finish at the goal. He can't choose its height, and with keys he only aims in steps of 45
// degrees. The ball therefore goes near the aimed point of the mouth, and chance decides how near and how
// high.
void finishNear(const MatchPlayer& player, Vector3 crossing, float incomingSpeed)
{
    constexpr float kMouth = PitchModel::kGoalMouthHalfWidth, kBar = PitchModel::kCrossbarHeight;
    constexpr float kSpread = 250, kLowest = 0.3f * kBar, kHighest = 1.6f * kBar;
    const auto draw = [](float low, float high) { return std::lerp(low, high, float(RAND_percent()) / 100); };
    crossing.x = std::clamp(crossing.x, -kMouth, kMouth) + draw(-kSpread, kSpread);
    crossing.y = draw(kLowest, kHighest);
    sendThrough(player, crossing, incomingSpeed, 1);
}

// Kicks by the touch itself: the body's speed and the ball's.
bool kickByTouch(const MatchPlayer& player, const SetPlayRun& run)
{
    const auto* touch = SETPIECE_sequence(run.duelMove).findEvent(Animation::EventKind::ballPath);
    return touch && BALL_kickComputed(
                        player, AI_bodyContactOf(*touch),
                        {.turn = -PLAYER_getFacing(player), .mirrored = run.mirrored, .heading = *run.aim});
}

// Who takes the ball from a favoured opponent can only send it on nearly the way that he has run.
float aimOfStolenBall(const MatchPlayer& player, const SetPlayRun& run)
{
    constexpr float kSpread = 0.0638889f;
    const float way = MATCHMATH_heading(SETPIECE_positionOf(player).point, run.endPoint);
    return way + std::clamp(MATCHMATH_wrapTurn(*run.aim - way), -kSpread, kSpread);
}

void launchFinish(const MatchPlayer& player, const SetPlayRun& run, float incomingSpeed)
{
    constexpr float kClearance = 1200, kFirmShare = 1.5f;
    const std::optional<Vector3> crossing = SETPIECE_aimAtGoal(*run.aim);
    if (crossing && std::fabs(crossing->x) < PitchModel::kGoalMouthHalfWidth &&
        (run.defender || (!player.controller && run.finishChoice == FinishChoice::overBar)))
        return loopOverBar(player, run.defender, *crossing, incomingSpeed);
    if (crossing && player.controller && !run.defender && !run.stolen)
        return finishNear(player, *crossing, incomingSpeed);
    if (!run.stolen && kickByTouch(player, run))
        return;
    // He has only stuck a foot or his head in.
    const Vector3 ball = match().ball.position;
    BALL_placeAndKick(PLANE_offset({ball.x, 0, ball.z}, kClearance, *run.aim), incomingSpeed * kFirmShare,
                      player, 0, 0);
}

void testKeeper(const MatchPlayer& player, const SetPlayRun& run)
{
    constexpr float kPlainPace = 0.99f;
    if (player.controller)
        return BALL_steerShotToKeeper(player, ShotKick::plain, kPlainPace, 1);
    BALL_steerShotToKeeper(player, ShotKick::plain,
                           run.finishChoice == FinishChoice::atMarker ? 1 : kPlainPace,
                           1 - SETPIECE_tuning().keeperSkillLoss * run.accuracy);
}

void reportFinish(const MatchPlayer& player, const SetPlayRun& run)
{
    constexpr std::array kTouchKinds = {8, 2048, 32}; // by variant: a jump header, a header, a volley
    constexpr int kReportedPower = 50;
    const PlayEvent event = {.player = player,
                             .subKind = kTouchKinds[run.moves ? std::size_t(run.variant) : 0],
                             .value = kReportedPower,
                             .team = player.team->index,
                             .position = match().ball.position};
    for (const GameEvent kind : {GameEvent::ballHandled, GameEvent::kickMade, GameEvent::setPieceStruck})
        EVENT_post(kind, event);
    EVENT_post(GameEvent::setPieceFinished);
}

} // namespace

std::optional<float> SETPIECE_finishAim(MatchPlayer& player)
{
    if (!player.controller)
        return SETPIECE_cpuAim(player, SETPIECE_runOf(player));
    const SetPlayRun& run = SETPIECE_runOf(player);
    if (const std::optional<float> aim = CONTROL_getAimHeading(player.controller))
        return aim;
    return run.defender ? std::optional<float>(run.aim)
                        : MATCHMATH_heading(run.contactPoint, goalOfSetPlay());
}

void SETPIECE_requestFinish(MatchPlayer& player, std::optional<float> heading)
{
    if (player.task != Task::setPlayRun)
        return;
    SetPlayRun& run = SETPIECE_runOf(player);
    // A marker often faces his own goal. Without a heading, he clears up the pitch.
    if (run.duelState == DuelState::jostle)
        run.shoveAngle = heading.value_or(PLAYER_getFacing(player));
    else if (heading || run.defender)
        run.aim = heading.value_or(TEAM_attackHeading(*player.team));
}

bool SETPIECE_playFrom(MatchPlayer& player, const Animation::Sequence& move, Vector3 start, float facing,
                       int frames, Animation::Playback playback)
{
    constexpr float kFastestSlide = 3;
    const PlaneHeading gap = PLANE_distanceheading(start, PLAYER_getPosition(player));
    const float reach = kFastestSlide * float(std::max(frames, 0));
    const Vector3 slide = MATCHMATH_fromHeading(gap.heading, std::min(gap.distance, reach));
    SetPlayRun& run = SETPIECE_runOf(player);
    ACTOR_of(player).playSequence(move, facing, kDuelBlend, playback);
    ACTOR_of(player).setPositionCorrection(slide.x, slide.z, float(std::max(frames, 1)));
    run.endFrame = DUEL_endOf(move) - int(playback.start);
    if (gap.distance > reach)
        return false;
    player.noStrikeFrame = run.arrivalFrame + 1; // the ball must not hit him before his own touch
    return true;
}

void SETPIECE_strike(MatchPlayer& player)
{
    constexpr int kClearOfBodies = 8, kFramesToGoal = 200;
    if (const SetPlayRun& run = SETPIECE_runOf(player); run.mistimed || !run.aim || SETPIECE_isBrokenUp())
        return;
    SETPIECE_runOf(player).struck = true;
    SetPlayRun run = SETPIECE_runOf(player);
    if (run.stolen)
        run.aim = aimOfStolenBall(player, run);
    const bool isShot = !run.defender && SETPIECE_aimAtGoal(*run.aim);
    if (isShot) // the touch must say so, or a goal would count as another shot
        STATS_recordBallTouch(player, kKickShot);
    const float incomingSpeed = VEC3_length(match().ball.velocity);
    BALL_setPossessor(player, Touch::plain);
    BALL_clearPossessor(player);
    if (match().state.playState != PlayState::open) // he was offside
        return;
    launchFinish(player, run, incomingSpeed);
    if (isShot)
        match().ball.kickFlags |= kKickShot;
    testKeeper(player, run);
    // Not before the keeper's test: he saves most shots like one that has been recorded already.
    if (isShot)
    {
        BALL_predictPosition(kFramesToGoal, Extend::yes);
        STATS_recordShot(player, BALL_isSecondPathMarkValid());
    }
    player.struckKickCount = match().ball.kickCount;
    if (run.partner)
        run.partner->noStrikeFrame = SETPIECE_now() + kClearOfBodies;
    reportFinish(player, run);
}
