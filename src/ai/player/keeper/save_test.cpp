#include "ai/player/keeper/save_test.h"

#include "ai/player/keeper/keeper_view.h"
#include "ai/player/set_piece/set_pieces.h"
#include "ai/team/decide/shot_target.h"
#include "ai/team/decide/state.h"
#include "ai/team/levels.h"
#include "ai/team/tactics/state.h"
#include "match/ball/predict.h"
#include "match/core/attributes.h"
#include "system/random.h"

namespace
{

// Heights of the ball, in units.
constexpr float kShotAlongGround = 16, kShotBelowWaist = 48, kShotEasiestHeight = 56, kShotVolleyHeight = 64,
                kShotOverhead = 112, kShotOutOfReach = 160;
constexpr float kKeeperArmReach = 96, kKeeperBodyReach = 40;
// Distances from the keeper to the ball when it is struck.
constexpr float kCloseRangeShot = 400, kMidRangeShot = 550, kLongRangeShot = 800;

float attributeOf(const MatchPlayer& player, Attribute attribute)
{
    return float(PLAYER_getAttribute(player, attribute));
}

int shotsSoFar()
{
    return match().statistics.teams[0].shots + match().statistics.teams[1].shots;
}

int goalsBehind(const MatchTeam& team)
{
    const auto& teams = match().statistics.teams;
    return teams[team.opponent->index].goals - teams[team.index].goals;
}

// Tells whether the ball is struck first time, off a high ball that was played to nobody in particular.
bool isStruckOffLongBall()
{
    return match().ball.kickCount == match().ball.lastUnaimedLoftKick + 1;
}

// --- Skill. The figures run from about 1 to 100.

float keeperBaseSkill(const MatchPlayer& keeper)
{
    const MatchTeam& team = *keeper.team;
    const auto& plans = match().tactics.plans;
    const float strength = std::clamp(float(plans[team.index].strength) /
                                          float(std::max(plans[team.opponent->index].strength, 1)),
                                      0.5f, 2.0f);
    float skill = float(DIFFICULTY_rowValue(team.humanControllers > 0 ? DifficultyColumn::humanGoalieSkill
                                                                      : DifficultyColumn::cpuGoalieSkill,
                                            team.index));
    if (team.humanControllers == 0)
        skill += (strength - 1) * 20;
    else if (team.opponent->humanControllers == 0)
        skill *= strength * float(std::clamp(goalsBehind(team), 0, 4)) * 0.1f + 0.5f;
    return (1.05f - attributeOf(keeper, Attribute::awareness) * 0.001f) *
           (1.15f - attributeOf(keeper, Attribute::reflexes) * 0.003f) * skill;
}

bool shootsWithStrongFoot(const MatchPlayer& shooter)
{
    constexpr std::uint32_t leftFootMove = 0x400;
    const Animation::VORNActor& actor = ACTOR_of(shooter);
    const bool left = bool(actor.getCurrentSequence().flags & leftFootMove) != actor.isPlayingMirrored();
    return left == PLAYER_isLeftFooted(shooter);
}

// The keeper reads a shot better that is struck inaccurately, on the turn, or just after a change of
// direction.
float skillAgainstShooter(float skill, const ShotTargetRecord& shot)
{
    constexpr float straightEnough = 0.125f;
    const MatchPlayer& shooter = *shot.shooter;
    skill *= (1.2f - attributeOf(shooter, Attribute::shotAccuracy) * 0.003f) *
             (shootsWithStrongFoot(shooter) ? 0.9f : 1.1f);
    const int settled = std::clamp(match().state.clock.frame - match().ball.lastTurnFrame, 40, 240);
    skill *= (shot.runSpeed / 30 + 0.9f) / (float(settled) / 300 + 0.8f);
    if (shot.turn > straightEnough)
        skill *= 0.875f + shot.turn * (3 - 0.02f * attributeOf(shooter, Attribute::balance));
    return std::clamp(skill, 1.0f, 99.0f);
}

float CPUAI_keeperSkill(const MatchPlayer& keeper)
{
    constexpr float softShot = 0.33f, pointBlank = 384;
    const ShotTargetRecord& shot = match().decision.shotTarget;
    if (!shot.shooter)
        return keeperBaseSkill(keeper);
    float skill = skillAgainstShooter(keeperBaseSkill(keeper), shot);
    if (shot.placedShot || CPUAI_isCloseRangeChance(*shot.shooter) || shot.loft < softShot)
        skill += 10;
    const float distance =
        MATCHMATH_octagonalDistance(PLAYER_getPosition(keeper), PLAYER_getPosition(*shot.shooter));
    return distance < pointBlank ? skill - 5 : skill;
}

// --- Shots that are treated specially

// Tells whether this is a low shot from a good position, early in a match at an easy level.
bool CPUAI_isGoalAreaShot(const MatchPlayer& keeper)
{
    constexpr float margin = 96;
    const PitchModel& pitch = match().pitch;
    const Vector3 ball = match().ball.position;
    const float x = std::fabs(ball.x), z = std::fabs(ball.z);
    if (DIFFICULTY_isTopLevel(keeper.team->index) || DIFFICULTY_shotDampActive() || ball.y > kShotAlongGround)
        return false;
    return z >= pitch.penaltyAreaLine + margin && x <= PitchModel::kPenaltyAreaHalfWidth - margin &&
           !(z > pitch.goalAreaLine && x > PitchModel::kGoalAreaHalfWidth);
}

// A keeper learns: a shot from where the opponents have shot before is often saved whatever its quality.
bool CPUAI_isRepeatedShot(const MatchPlayer& keeper)
{
    constexpr float sameWidth = 288, sameDepth = 192;
    constexpr int recentSeconds = 10; // on the displayed clock
    const auto& log = match().statistics.shots;
    const Vector3 ball = STATS_toFirstHalf(match().ball.position);
    for (int i = log.count - 1; i >= 0; i--)
    {
        const ShotEntry& shot = log.entries[i];
        if (shot.team == keeper.team->index || shot.kind == ShotKind::pass ||
            std::fabs(shot.position.x - ball.x) >= sameWidth ||
            std::fabs(std::fabs(shot.position.z) - std::fabs(ball.z)) >= sameDepth)
            continue;
        const MatchTime now = STATS_getMatchClock();
        return now.seconds + now.added - shot.seconds < recentSeconds || RAND_percent() > 50;
    }
    return false;
}

bool CPUAI_chargeSaveRoll(const MatchPlayer& keeper, float skill)
{
    const int comeback = (std::max(goalsBehind(*keeper.team), 2) - 2) * 20;
    return DIFFICULTY_getLevel(keeper.team->index) > 0 &&
           RAND_percent() < std::clamp(int(skill) / 4 + comeback, 10, 80);
}

// --- The shot and the keeper's way to it

struct ShotApproach
{
    Vector3 point;        // where the ball passes the keeper closest
    int frames = 0;       // until then
    float distance = 0;   // from his feet to that point
    float sideways = 0;   // the same along the ground
    float stretch = 0;    // the same from his waist
    float range = 0;      // from him to the ball now, along the ground
    float lastSquare = 0; // the squared distance at which the search stopped
    float framesNeeded = 0;
};

ShotApproach findClosestApproach(const MatchPlayer& keeper)
{
    constexpr float behindHim = 160;
    const Vector3 feet = PLAYER_getPosition(keeper);
    const float limit = std::fabs(feet.z) + behindHim, line = std::min(limit, match().pitch.halfLength);
    ShotApproach approach{.point = match().ball.position};
    float least = match().pitch.length * match().pitch.length;
    Vector3 ball = approach.point;
    for (int frame = 1; frame <= BallPath::kFrames && std::fabs(ball.z) < line; frame++)
    {
        ball = BALL_predictPosition(frame, Extend::yes);
        approach.lastSquare = VEC3_dot(ball - feet, ball - feet);
        if (approach.lastSquare < least)
        {
            least = approach.lastSquare;
            approach.point = ball;
            approach.frames = frame;
        }
        else if (approach.lastSquare > limit + least)
            break;
    }
    approach.distance = std::sqrt(least);
    approach.sideways = MATCHMATH_planarDistance(feet, approach.point);
    approach.stretch = VEC3_distance(feet + Vector3{0, kShotEasiestHeight, 0}, approach.point);
    approach.range = MATCHMATH_planarDistance(feet, match().ball.position);
    return approach;
}

// Returns the frames that the keeper needs to get a hand to the ball.
float framesToReachShot(const MatchPlayer& keeper, const ShotApproach& shot, float skill)
{
    constexpr float withinHands = 32, longestDive = 160, runFrom = 192;
    const float diveSpeed = (skill + 50) * 0.08f, topSpeed = skill * 0.05f + 7, frames = float(shot.frames);
    float riseSpeed = diveSpeed, dropSpeed = (skill + 50) * 0.09f;
    float runSpeed =
        std::max(frames <= topSpeed ? frames / 2 : topSpeed - topSpeed * topSpeed / 2 / frames, 0.5f);
    if (isStruckOffLongBall() && match().ball.position.y > kShotVolleyHeight)
    {
        riseSpeed *= 0.8f;
        dropSpeed *= 0.8f;
        runSpeed *= 0.9f;
    }
    if (shot.point.y >= kShotOutOfReach)
    {
        // A lob: he must get to where it comes down.
        Vector3 down = shot.point;
        for (int frame = shot.frames + 1; frame <= BallPath::kFrames && down.y > kShotOutOfReach; frame++)
            down = BALL_predictPosition(frame, Extend::yes);
        return PLAYER_distanceTo(keeper, down) / runSpeed + (down.y - kShotOverhead) / riseSpeed;
    }
    float needed = 0;
    if (shot.sideways > withinHands || shot.point.y > kShotOverhead)
        needed = MATCHMATH_absWrapTurn(PLAYER_angleToBall(keeper) - PLAYER_getFacing(keeper)) * 8 +
                 200 / (skill + 20);
    if (shot.distance > longestDive)
        needed = (shot.distance - runFrom) / runSpeed + longestDive / diveSpeed;
    else
        needed += std::max(shot.sideways - withinHands, 0.0f) / diveSpeed;
    const float above = shot.point.y - kShotEasiestHeight;
    return needed + (above > 0 ? above / riseSpeed : -above / dropSpeed);
}

float reflexFactor(const MatchPlayer& keeper)
{
    return attributeOf(keeper, Attribute::reflexes) * 0.005f + 0.6f;
}

bool isEarlyTapIn(const ShotApproach& shot)
{
    return shot.range < kCloseRangeShot && match().ball.position.y < kShotAlongGround && shotsSoFar() < 2;
}

// Tells whether a shot that he has the time for is so near him, so slow or so weak that he cannot miss it.
bool isCertainSave(const ShotApproach& shot, float power)
{
    constexpr int ampleFrames = 51;
    constexpr float weakShot = 0.6f, flatFlight = 28, seenEarly = 600;
    const float range = shot.range;
    const float atBody = kKeeperBodyReach / (range > seenEarly         ? 1.0f
                                             : range > kCloseRangeShot ? 3.0f
                                                                       : 6.0f);
    const float atArms = kKeeperArmReach * (range > kLongRangeShot    ? 1
                                            : range > kMidRangeShot   ? 0.75f
                                            : range < kCloseRangeShot ? 0.33f
                                                                      : 0);
    return shot.sideways < atBody || shot.stretch < std::max(atArms, range * kKeeperArmReach * 0.001f) ||
           shot.frames >= ampleFrames || power < weakShot ||
           (range > kMidRangeShot && match().ball.apexHeight < flatFlight);
}

// Tells whether a shot beats a keeper who has the time to reach it.
bool CPUAI_goalChanceReach(const MatchPlayer& keeper, const ShotApproach& shot, float skill, float power)
{
    if (isCertainSave(shot, power))
        return false;
    constexpr float headerHeight = 80;
    constexpr float leastPercent = 2, mostAtSetPiece = 25, mostForHeader = 40, mostPercent = 33.3f;
    const float height = match().ball.position.y;
    const int blockers = match().decision.snapshot.shot.blockers;
    float percent = shot.stretch / std::max(shot.range, 1.0f) * (power + 0.2f) *
                    (125 - std::clamp(skill, 0.0f, 100.0f)) * shot.framesNeeded * 3 / float(shot.frames + 1);
    percent *= (blockers >= 2 ? 0.5f : blockers == 1 ? 0.7f : 1) / reflexFactor(keeper);
    const bool close = shot.range < kCloseRangeShot;
    if (keeper.team->humanControllers == 0 && close && height < kShotBelowWaist &&
        !DIFFICULTY_isTopLevel(keeper.team->index))
        percent *= 1.5f;
    if (SETPIECE_isActive() && height > kShotBelowWaist)
        percent = std::clamp(percent * 0.5f, leastPercent, mostAtSetPiece);
    else
        percent =
            std::clamp(percent, leastPercent,
                       height > headerHeight && close && isStruckOffLongBall() ? mostForHeader : mostPercent);
    if (keeper.team->opponent->humanControllers > 0)
        percent *= (DIFFICULTY_shotBoostActive() ? 1.5f : 1) * (DIFFICULTY_shotDampActive() ? 0.66f : 1);
    if (isEarlyTapIn(shot))
        percent *= 1.5f;
    return percent > float(RAND_percent());
}

// Tells whether a keeper saves a shot although he is late for it.
bool CPUAI_saveChanceLate(const MatchPlayer& keeper, const ShotApproach& shot)
{
    constexpr float hopelessSpeed = 15, easySpeed = 2, limitedRange = 650;
    const float frames = float(shot.frames), height = match().ball.position.y;
    if (shot.stretch > hopelessSpeed * frames)
        return false;
    if (shot.stretch < easySpeed * frames && shot.stretch < kKeeperArmReach && shot.range > kCloseRangeShot)
        return true;
    const float share = std::min(frames / (shot.framesNeeded + 1), 1.0f);
    float percent = share * share * share * share * 50 + (shot.range > kLongRangeShot  ? 40.0f
                                                          : shot.range > kMidRangeShot ? 20.0f
                                                                                       : 0);
    if (SETPIECE_isActive() && height > kShotBelowWaist)
        percent *= 1.5f;
    const bool byHuman = keeper.team->opponent->humanControllers > 0;
    if (byHuman && DIFFICULTY_shotBoostActive())
        percent *= 0.66f;
    if (byHuman && DIFFICULTY_shotDampActive())
        percent *= 1.5f;
    // At the easier levels a computer's keeper seldom makes a late save from close range.
    const int level = DIFFICULTY_getLevel(keeper.team->index);
    const bool limited =
        level < 2 || (level == 2 && shot.range < kCloseRangeShot && height < kShotAlongGround);
    if (keeper.team->humanControllers == 0 && shot.range < limitedRange && limited)
        percent = std::clamp(percent, 5.0f, level == 0 ? 15.0f : 30.0f);
    return percent * reflexFactor(keeper) * (isEarlyTapIn(shot) ? 2.0f / 3 : 1) > float(RAND_percent());
}

} // namespace

SaveVerdict CPUAI_shotSaveTest(const MatchPlayer& keeper, Vector3 entry, float power, float skillFactor)
{
    constexpr float leastSkill = 20, farWide = PitchModel::kGoalMouthHalfWidth + 200, longShot = 480;
    float skill = CPUAI_keeperSkill(keeper) * skillFactor;
    if (shotsSoFar() < 2 && skill > leastSkill && CPUAI_isGoalAreaShot(keeper))
        skill =
            leastSkill + (skill - leastSkill) * (keeper.team->opponent->humanControllers > 0 ? 0.5f : 0.75f);
    if (keeper.task == Task::keeperCharge && CPUAI_chargeSaveRoll(keeper, skill))
        return {};

    ShotApproach shot = findClosestApproach(keeper);
    shot.framesNeeded = framesToReachShot(keeper, shot, skill);
    const float frames = float(shot.frames);
    const int difficulty =
        shot.frames == 0 ? 100 : int(std::min(shot.lastSquare / frames / frames * 2 / 3, 100.0f));
    match().decision.shotClass = std::fabs(entry.x) > farWide    ? ShotClass::farWide
                                 : !BALL_isSecondPathMarkValid() ? ShotClass::offFrame
                                                                 : ShotClass::ordinary;
    if (power >= 1)
        return {true, difficulty};
    const bool saved = shot.framesNeeded > frames ? CPUAI_saveChanceLate(keeper, shot)
                                                  : !CPUAI_goalChanceReach(keeper, shot, skill, power);
    const bool learnable = shot.range > longShot || match().ball.position.y > kShotVolleyHeight;
    return {saved || (learnable && CPUAI_isRepeatedShot(keeper)), difficulty};
}
