// The tables of tackles for two players, and the questions whether a player may and can tackle.
#include "ai/player/tackle/tackling.h"

#include "ai/player/tackle/duel_moves.h"
#include "ai/player/tackle/lunge_search.h"
#include "ai/player/tackle/table_tackle.h"
#include "match/ball/predict.h"
#include "match/core/search.h"

namespace
{

constexpr int kTackleBearings = 10, kTackleDistances = 3;
using TackleMoveTable = std::array<std::array<const Animation::Sequence*, kTackleDistances>, kTackleBearings>;
std::array<TackleMoveTable, 3> g_tackleTables; // by TackleTable

const Animation::Sequence*& tackleAt(TackleTable table, TackleCell cell)
{
    return g_tackleTables[std::size_t(table)][std::size_t(cell.bearing)][std::size_t(cell.distance)];
}

void AI_registerTackleMove(const Animation::Sequence& move)
{
    const Animation::Sequence* const partner = DUEL_chainEntry(move, 1);
    const bool lacksContact =
        move.flags & kTackleTakesBall && !move.findEvent(Animation::EventKind::ballContact);
    if (!partner || partner == &move || move.flags & kTackleInNoTable || lacksContact)
        return;
    const PlaneHeading place = move.bank->getDisplacementBetween(partner->id, move.id);
    const TackleCell cell = AI_classifyTackleOffset(MATCHMATH_wrapTurn(place.heading), place.distance);
    for (const auto& [flag, table] : {std::pair(kTackleInConservativeTable, TackleTable::conservative),
                                      std::pair(kTackleInNormalTable, TackleTable::normal),
                                      std::pair(kTackleInAggressiveTable, TackleTable::aggressive)})
        if (move.flags & flag)
            tackleAt(table, cell) = &move;
}

Vector3 ballAtContactOf(const Animation::Sequence& move)
{
    const Animation::SequenceEvent* const contact = move.findEvent(Animation::EventKind::ballContact);
    return BALL_predictPosition(contact ? contact->frame : 0, Extend::yes);
}

// The two moves only fit a ball that is still with the target at the contact, and on the same side of him.
bool ballStaysWith(const MatchPlayer& target, const Animation::Sequence& move, float ballDirection)
{
    constexpr float kSameWay = 0.125f, kAtHisFeet = 80, kPushedAhead = 128;
    const Animation::VORNActor& actor = ACTOR_of(target);
    const BallState& ball = match().ball;
    const float frames = move.findEvent(Animation::EventKind::ballContact)->frame;
    const PlaneHeading later = PLANE_distanceheading(ballAtContactOf(move), actor.predictPosition(frames));
    const bool runsWithBall = MATCHMATH_absWrapTurn(ball.heading - actor.getNodeFacing()) < kSameWay &&
                              PLAYER_distanceTo(target, ball.position) < kAtHisFeet;
    return (runsWithBall && later.distance < kPushedAhead) ||
           (MATCHMATH_absWrapTurn(ballDirection - later.heading) <= kSameWay && later.distance <= kAtHisFeet);
}

bool hasBallInHands(const MatchPlayer& keeper)
{
    const BallState& ball = match().ball;
    return keeper.task == Task::keeperWithBall || keeper.task == Task::keeperDistribute ||
           (ball.possessor == keeper &&
            (ball.ballFlags & kBallControlled || keeper.task == Task::tackleContact));
}

} // namespace

TackleCell AI_classifyTackleOffset(float bearing, float distance)
{
    constexpr float kMiddle = 78, kFar = 166;
    int sector = 0;
    for (const float degrees : {23.0f, 68.0f, 113.0f, 158.0f})
        sector += std::fabs(bearing) >= degrees / 360;
    return {bearing < 0 ? kTackleBearings - 1 - sector : sector, (distance >= kMiddle) + (distance >= kFar)};
}

void AI_resetTackleTables()
{
    constexpr int kCategoryTackle = 22;
    g_tackleTables = {};
    DUEL_forEachSequence({.category = kCategoryTackle, .flags = kTackleTakesBall | kTackleTakesMan},
                         AI_registerTackleMove);
    LUNGE_indexMoves();
}

TacklePair AI_selectTackleMove(const MatchPlayer& tackler, const MatchPlayer& target, TackleTable table)
{
    constexpr float kFarthest = 208;
    constexpr int kLookAhead = 6;
    const float distance = DUEL_distance(tackler, target);
    if (distance > kFarthest)
        return {};
    const float ballDirection = PLAYER_angleToPoint(target, BALL_predictPosition(kLookAhead, Extend::yes));
    const float bearing = MATCHMATH_wrapTurn(DUEL_bearing(target, tackler) - ballDirection);
    const Animation::Sequence* const move = tackleAt(table, AI_classifyTackleOffset(bearing, distance));
    if (!move || (move->flags & kTackleTakesBall && !ballStaysWith(target, *move, ballDirection)))
        return {};
    return {move, DUEL_chainEntry(*move, 1)};
}

TackleProspect AI_tryTackle(const MatchPlayer& tackler, PlayerRef target, TackleTable table, bool immediate)
{
    constexpr float kHighestBall = 32, kFromBehind = 1.0f / 3;
    if (!target)
        return TackleProspect::none;
    if (const Animation::Sequence* move = AI_selectTackleMove(tackler, *target, table).move)
    {
        if (ballAtContactOf(*move).y > kHighestBall)
            return TackleProspect::none;
        return move->flags & kTackleTakesBall ? TackleProspect::clean : TackleProspect::risky;
    }
    if (!AI_startConsTackle(tackler, immediate))
        return TackleProspect::none;
    return std::fabs(DUEL_angleFromBall(tackler, *target)) > kFromBehind ? TackleProspect::risky
                                                                         : TackleProspect::clean;
}

bool AI_keeperInPossession(const MatchPlayer& player)
{
    constexpr int kPauseAfterLunge = 25;
    for (const int team : {0, 1})
        if (const PlayerRef keeper = TEAM_getGoalkeeper(team); keeper && hasBallInHands(*keeper))
            return false;
    return DUEL_now() - player.tackle.lastLungeFrame >= kPauseAfterLunge;
}

bool AI_startConsTackle(const MatchPlayer& player, bool immediate)
{
    const PlayerRef holder = match().ball.controlPlayer;
    const float slideSpeed = holder && holder->task == Task::shield ? 1 : 2;
    return LUNGE_find(player, slideSpeed, immediate ? LungeChoice::first : LungeChoice::beforeTouch)
        .has_value();
}
