#include "match/officials/linesmen.h"

#include "geom2d/measure.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/officials/signals.h"
#include "match/rules/offside.h"
#include "match/rules/state.h"

// Speeds in units a frame.
static constexpr float kLinesmanTopSpeed = 6, kLinesmanJog = 4;

// Returns the sign of z in the half that the linesman watches. His touch line has the opposite sign in x.
static float halfOf(int linesman)
{
    return linesman == 0 ? 1.0f : -1.0f;
}

static float headingAcrossPitch(int linesman)
{
    return 0.25f * halfOf(linesman);
}

static Vector3 onTouchLine(int linesman, float z)
{
    constexpr float outside = 48;
    return {-halfOf(linesman) * (match().pitch.halfWidth + outside), 0, z};
}

static Vector3 levelWithPenaltyArea(int linesman)
{
    return onTouchLine(linesman, halfOf(linesman) * match().pitch.penaltyAreaLine);
}

// Returns the team that attacks the half he watches. In a shoot-out one linesman has none.
static TeamRef attackersOf(int linesman)
{
    for (const MatchTeam& team : match().teams)
        if (team.defendedEnd == linesman)
            return team;
    return nullptr;
}

static Vector3 LINESMAN_lineTarget(int linesman)
{
    const TeamRef attackers = attackersOf(linesman);
    const auto line = attackers ? TEAM_getDefensiveLine(*attackers) : std::nullopt;
    return line ? onTouchLine(linesman, *line) : levelWithPenaltyArea(linesman);
}

static Vector3 LINESMAN_restartTarget(int linesman)
{
    constexpr float besideThrower = 192, beforeCornerFlag = 168;
    const float half = halfOf(linesman), goalLine = match().pitch.halfLength;
    const PlayState play = match().state.playState;
    if (play == PlayState::throwIn)
    {
        float depth = half * match().ball.outPoint.z + besideThrower;
        if (depth > goalLine)
            depth -= 2 * besideThrower;
        return onTouchLine(linesman, half * std::max(depth, 0.0f));
    }
    const bool inHisHalf = half * match().ball.position.z > 0;
    if (inHisHalf && play == PlayState::cornerKick)
        return onTouchLine(linesman, half * (goalLine - beforeCornerFlag));
    if (inHisHalf && play == PlayState::penaltyKick)
        return onTouchLine(linesman, half * goalLine);
    return LINESMAN_lineTarget(linesman);
}

static void placeLinesman(int linesman, Vector3 place)
{
    ACTOR_ofLinesman(linesman).setMoveTarget(place, true);
    OFFICIAL_jumpToTarget(ACTOR_ofLinesman(linesman), headingAcrossPitch(linesman));
}

void LINESMAN_placeForRestart()
{
    for (const int linesman : {0, 1})
        placeLinesman(linesman, LINESMAN_restartTarget(linesman));
}

void LINESMAN_park()
{
    constexpr Vector3 offScene{10000, 0, 10000};
    match().linesmen = {};
    for (const int linesman : {0, 1})
        placeLinesman(linesman, offScene);
}

static bool isOnBallsSide(int linesman)
{
    return match().ball.position.x * ACTOR_ofLinesman(linesman).getPosition().x > 0;
}

static bool watchesAttackOf(int linesman, PlayerRef attacker)
{
    return attacker && attacker->team->defendedEnd == linesman;
}

// Returns nothing if the event leaves him as he is.
static std::optional<LinesmanDuty> dutyAfter(GameEvent event, int linesman)
{
    const auto dutyIf = [](bool concerned, LinesmanDuty duty)
    { return concerned ? duty : LinesmanDuty::followLine; };
    switch (event)
    {
    case GameEvent::foulWhistle:
        return isOnBallsSide(linesman) ? std::optional(LinesmanDuty::flagFoul) : std::nullopt;
    case GameEvent::playStopped:
        return dutyIf(watchesAttackOf(linesman, match().foul.offender), LinesmanDuty::flagOffside);
    case GameEvent::offsideSnapshot:
        return dutyIf(watchesAttackOf(linesman, match().ball.possessor), LinesmanDuty::sawOffsidePosition);
    case GameEvent::restartSetUp:
        return LinesmanDuty::atRestart;
    case GameEvent::throwInSignal:
        return dutyIf(isOnBallsSide(linesman), LinesmanDuty::signalThrowIn);
    case GameEvent::cornerSignal:
        return dutyIf(isOnBallsSide(linesman), LinesmanDuty::signalCorner);
    case GameEvent::goalKickSignal:
        return dutyIf(isOnBallsSide(linesman), LinesmanDuty::signalGoalKick);
    default:
        return LinesmanDuty::followLine;
    }
}

static void LINESMAN_onEvent(GameEvent event, const EventPayload&)
{
    for (const int linesman : {0, 1})
        if (const auto duty = dutyAfter(event, linesman))
            match().linesmen[linesman] = {.duty = *duty};
}

void LINESMAN_registerEvents()
{
    using enum GameEvent;
    for (const GameEvent event : {throwInSignal, goalKickSignal, cornerSignal, playResumed, playStopped,
                                  foulWhistle, restartSetUp, offsideSnapshot})
        EVENT_register(event, LINESMAN_onEvent);
}

static void startSignal(int linesman, LinesmanDuty duty)
{
    Animation::VORNActor& actor = ACTOR_ofLinesman(linesman);
    const float across = headingAcrossPitch(linesman);
    switch (duty)
    {
    case LinesmanDuty::signalThrowIn:
    {
        // He points the way the thrower attacks. Facing the pitch, he has his own half on his right.
        const bool toHisHalf = match().state.restartEnd == linesman;
        return OFFICIAL_playSignal(actor, toHisHalf ? "LN_SWITCH_HAND_POINT_RT" : "LN_POINT_LT", across);
    }
    case LinesmanDuty::flagOffside:
    case LinesmanDuty::flagFoul:
        return OFFICIAL_playSignal(actor, "LN_FLAG_UP_FROM_LT", across);
    case LinesmanDuty::signalGoalKick:
        return OFFICIAL_playSignal(
            actor, "LN_FLAG_POINT_DOWN",
            MATCHMATH_heading(actor.getPosition(), match().pitch.goalCentres[1 - linesman]));
    case LinesmanDuty::signalCorner:
        return OFFICIAL_playSignal(actor, "LN_FLAG_POINT_DOWN", linesman == 0 ? 0.0f : 0.5f);
    default:
        return;
    }
}

namespace
{
struct LinesmanRun
{
    Vector3 target;
    float speed, facing;
};
} // namespace

// He watches the ball while he keeps up with the line, and turns to run when he falls behind.
static LinesmanRun runAlongLine(int linesman)
{
    constexpr float farBehind = 768, behindOnBreak = 384, ballFarAway = 960, standing = 0.25f;
    const Animation::VORNActor& actor = ACTOR_ofLinesman(linesman);
    const Vector3 position = actor.getPosition(), ball = match().ball.position;
    const Vector3 target = LINESMAN_lineTarget(linesman);
    const float lag = std::fabs(target.z - position.z);
    const PlayerRef holder = match().ball.possessor;
    if (lag > farBehind || (lag > behindOnBreak && holder && !watchesAttackOf(linesman, holder)))
        return {target, kLinesmanTopSpeed, MATCHMATH_heading(position, target)};
    const bool trots = actor.getSpeed() > standing && actor.getSpeed() < kLinesmanJog;
    if (trots && std::fabs(ball.z - position.z) > ballFarAway)
        return {target, kLinesmanJog, ball.z < position.z ? 0.5f : 0.0f};
    return {target, kLinesmanJog, MATCHMATH_heading(position, ball)};
}

static LinesmanRun chooseLinesmanRun(int linesman)
{
    const Vector3 position = ACTOR_ofLinesman(linesman).getPosition();
    const PlayState play = match().state.playState;
    switch (match().linesmen[linesman].duty)
    {
    case LinesmanDuty::atRestart:
    {
        const bool hasPlace = play == PlayState::throwIn || play == PlayState::cornerKick ||
                              play == PlayState::penaltyKick || play == PlayState::freeKick;
        return {hasPlace ? LINESMAN_restartTarget(linesman) : levelWithPenaltyArea(linesman), kLinesmanJog,
                headingAcrossPitch(linesman)};
    }
    case LinesmanDuty::signalThrowIn:
    case LinesmanDuty::signalCorner:
        return {LINESMAN_restartTarget(linesman), kLinesmanJog,
                MATCHMATH_heading(position, match().ball.position)};
    case LinesmanDuty::flagOffside:
    case LinesmanDuty::flagFoul:
        return {position, 0, headingAcrossPitch(linesman)};
    default:
        return runAlongLine(linesman);
    }
}

static void LINESMAN_followLine(int linesman)
{
    Animation::VORNActor& actor = ACTOR_ofLinesman(linesman);
    const LinesmanRun run = chooseLinesmanRun(linesman);
    actor.setMaxSpeed(kLinesmanTopSpeed);
    actor.setMoveTarget(run.target, true);
    actor.setSpeed(run.speed);
    actor.setTargetFacing(run.facing);
}

void LINESMAN_update()
{
    if (match().state.flags & kMatchFrozen)
        return;
    for (const int linesman : {0, 1})
    {
        LinesmanState& state = match().linesmen[linesman];
        if (state.duty == LinesmanDuty::sawOffsidePosition)
            state.duty = LinesmanDuty::followLine;
        LINESMAN_followLine(linesman);
        if (!std::exchange(state.signalShown, true))
            startSignal(linesman, state.duty);
    }
}
