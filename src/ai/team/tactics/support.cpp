/*
 * Runs the support runs that team-mates make for the player holding the ball. A caller asks
 * SUPPORT_canStart and then SUPPORT_addPlayer, which claims one of the strategy slots in the
 * tactics state without repeating most of the checks. SUPPORT_update then counts possession and
 * moves each claimed slot through its states, refreshing its target and speed, and SUPPORT_order
 * hands these out. Side players can go from offering to a run behind the line, while centre
 * players keep offering until they stop. The patience and eye contact counters advance once per
 * update, so their limits are in calls of SUPPORT_update.
 */
#include "ai/team/tactics/support.h"

#include "ai/player/tasks/tasks.h"
#include "ai/team/tactics/state.h"
#include "ai/team/tactics/view.h"
#include "match/core/attributes.h"
#include "match/rules/offside.h"

namespace
{

using Strategy = SupportAttackStrategy;

// Used for the sideways offset, the depth offset and the full distance, depending on the check.
constexpr float kSupportRange = 960; // from the ball

// A position code in neither list gets no run. The same value, none, marks a free slot, so such a
// player must not be stored.
Strategy::Kind supportKindOf(const MatchPlayer& player)
{
    constexpr int wide[] = {2, 3, 7, 8, 14, 20}, central[] = {9, 10, 12, 13, 16, 18, 22, 24};
    if (std::ranges::count(wide, player.positionCode))
        return Strategy::Kind::side;
    return std::ranges::count(central, player.positionCode) ? Strategy::Kind::centre : Strategy::Kind::none;
}

Strategy::Side supportSideOf(const MatchPlayer& player)
{
    constexpr int centreLane = 2;
    const int lane = LINEUP_laneOf(player.positionCode);
    return lane == centreLane  ? Strategy::Side::neither
           : lane < centreLane ? Strategy::Side::right
                               : Strategy::Side::left;
}

// Returns the sign of x on that side of the team.
float sideSign(const MatchTeam& team, Strategy::Side side)
{
    // Left and right are seen by the team as it attacks, so the sign of x flips with its
    // direction: with a forward sign of 1, left is positive x. A player of the middle lane is
    // treated as right here.
    return side == Strategy::Side::left ? TEAM_forwardSign(team) : -TEAM_forwardSign(team);
}

// A ball exactly in the middle counts as left. Side::neither matches neither half, so centre
// players of the middle lane do not pass SUPPORT_runAllowed.
bool isBallOnSide(const MatchTeam& team, Strategy::Side side)
{
    const bool onLeft = match().ball.position.x * TEAM_forwardSign(team) >= 0;
    return side == (onLeft ? Strategy::Side::left : Strategy::Side::right);
}

bool SUPPORT_runAllowed(const MatchPlayer& player, const MatchPlayer& holder)
{
    constexpr int framesForCentre = 100, framesForSide = 300;
    // No run starts while the holder is still in his own defensive third.
    if (GoalEnd::defendedBy(*holder.team).thirdOf(PLAYER_getPosition(holder)) == Third::defensive)
        return false;
    const Vector3 offset = PLAYER_getPosition(player) - match().ball.position;
    const int frames = match().tactics.support.possessionFrames;
    // Side players need the longer spell of possession and must be near the ball across the pitch.
    // Centre players may go after 100 frames, but need the ball on their side, a similar depth and
    // a holder who is not a central defender.
    if (supportKindOf(player) == Strategy::Kind::side)
        return std::fabs(offset.x) <= kSupportRange && frames >= framesForSide;
    return isBallOnSide(*player.team, supportSideOf(player)) && std::fabs(offset.z) <= kSupportRange &&
           !AI_isCentralDefender(holder) && frames >= framesForCentre;
}

// Tells whether the player has a run already, or a team-mate has the one that he would get.
bool SUPPORT_hasSameSlot(const MatchPlayer& player)
{
    // Kind and side must both match, so a side player and a centre player may be out on the same
    // flank. Free slots have the kind none, which SUPPORT_canStart has ruled out for this player
    // beforehand.
    return std::ranges::any_of(match().tactics.support.strategies,
                               [&](const Strategy& other)
                               {
                                   return other.player == player || (other.kind == supportKindOf(player) &&
                                                                     other.side == supportSideOf(player));
                               });
}

void SUPPORT_trackPossession(SupportAttackManager& manager)
{
    const PlayerRef holder = match().ball.possessor;
    // A stoppage or the goalkeeper on the ball restarts the count. When nobody holds the ball it
    // is left as it is, so a pass on its way does not break the spell.
    if (match().state.playState != PlayState::open || (holder && holder == holder->team->sheetGoalkeeper))
        manager.possessionFrames = 0;
    else if (holder)
    {
        // Stores the new team and compares it with the old in one step; the first frame of a new
        // team counts as 0.
        const bool kept = std::exchange(manager.possessionTeam, holder->team->index) == holder->team->index;
        manager.possessionFrames = kept ? manager.possessionFrames + 1 : 0;
    }
}

// Grows from 0 to 1 while the holder keeps the ball, the faster the more aggressive the supporter is.
float boldness(const MatchPlayer& player, float perFrame)
{
    const float aggression = float(PLAYER_getAttribute(player, Attribute::aggression)) / 100;
    // With an aggression of 80, a possession age of 100 and 0.01 per frame, the result is 0.8 *
    // 100 * 0.01 = 0.8.
    return std::clamp(aggression * float(TACTICS_possessionAge()) * perFrame, 0.0f, 1.0f);
}

Vector3 SUPPORT_centerTarget(const Strategy& strategy)
{
    constexpr float fromBall = 480, depthRange = 160;
    const MatchTeam& team = *strategy.player->team;
    const Vector3 ball = match().ball.position;
    const float bold = boldness(*strategy.player, 0.01f), sign = sideSign(team, strategy.side);
    // With the ball on his side he moves from 80 units behind it to 80 ahead as boldness grows
    // from 0 to 1. With the ball on the other side he drops from level to 160 behind.
    const float ahead = (isBallOnSide(team, strategy.side) ? bold - 0.5f : -bold) * depthRange;
    // Aims across the pitch at the middle of his own half of the width; only the direction
    // matters, as the length is set next.
    const Vector3 direction{sign * match().pitch.halfWidth / 2 - ball.x, 0, ahead * TEAM_forwardSign(team)};
    Vector3 target = ball + AI_setLengthXZ(direction, fromBall);
    // From a ball far out on the other side, 480 units may not reach his half. A target at x =
    // -120 for a player whose side is positive is brought to 0.
    target.x = target.x * sign < 0 ? 0 : target.x;
    return target;
}

// Returns the point on the player's wing that lies this share of the way from his own team's last defender to
// the opponents'.
Vector3 pointOnWing(const MatchPlayer& player, float share)
{
    const float x = PLAYER_getPosition(player).x;
    const float wing = std::lerp(PitchModel::kPenaltyAreaHalfWidth, match().pitch.halfWidth, 0.75f);
    // A team without a defensive line counts as having it at z = 0.
    const float from = TEAM_getDefensiveLine(*player.team->opponent).value_or(0);
    const float to = TEAM_getDefensiveLine(*player.team).value_or(0);
    // With lines at -1000 and 1000, a share of 0.5 gives 0, 0.8 gives 600, and 1.2 gives 1400,
    // which is past the opponents' last defender.
    return {wing * float((x > 0) - (x < 0)), 0, from + (to - from) * share};
}

Vector3 SUPPORT_sideWidePoint(const MatchPlayer& player)
{
    // The share grows from 0.5 to at most 0.8, so he stays short of the opponents' line while he
    // offers himself. At full aggression this takes 500 frames, against 100 for the boldness of a
    // centre player.
    return pointOnWing(player, 0.5f + 0.3f * boldness(player, 0.002f));
}

Vector3 SUPPORT_sideRunPoint(const MatchPlayer& player)
{
    constexpr float beyondLine = 1.2f, margin = 96;
    // A line close to the goal would put a share of 1.2 off the pitch, so the point is clamped
    // with a margin of 96 units.
    return AI_clampToPitch(pointOnWing(player, beyondLine), margin);
}

// Counts the frames, and tells whether the ball has been on the far side for too long.
bool SUPPORT_isFarFromBall(Strategy& strategy)
{
    constexpr int patience = 150;
    const bool far =
        std::fabs(PLAYER_getPosition(*strategy.player).x - match().ball.position.x) > kSupportRange;
    // The counter advances only while he is far, and the 151st frame in a row gives true. Coming
    // near or reporting resets it, so the next spell starts from 0.
    const bool tooLong = far && ++strategy.farFrames > patience;
    if (!far || tooLong)
        strategy.farFrames = 0;
    return tooLong;
}

bool SUPPORT_isRunDone(const Strategy& strategy)
{
    constexpr float there = 240, ballGone = 480;
    // He has arrived, but the ball is still more than 480 units away, so the run has brought no
    // pass.
    return PLAYER_distanceTo(*strategy.player, strategy.target) < there &&
           TACTICS_ballDistance(*strategy.player) > ballGone;
}

bool SUPPORT_isHolderFacing(const MatchPlayer& player)
{
    const PlayerRef holder = match().ball.possessor;
    // Compares his direction to the ball with the holder's view. When the holder looks straight at
    // him the two are opposite, half a turn apart; from a quarter turn up, he lies in the half
    // that the holder faces.
    return holder && TACTICS_ballDistance(player) <= kSupportRange &&
           MATCHMATH_absWrapTurn(PLAYER_angleToBall(player) - PLAYER_getFacing(*holder)) >= 0.25f;
}

float speedTowardsTarget(const Strategy& strategy, float most, float fullFrom)
{
    // Full speed from `fullFrom` units outwards, then falling evenly: at 120 of 240 units it is
    // half. This lets him settle on a target that keeps moving.
    return most * std::min(PLAYER_distanceTo(*strategy.player, strategy.target) / fullFrom, 1.0f);
}

void SUPPORT_centerUpdate(Strategy& strategy)
{
    strategy.target = SUPPORT_centerTarget(strategy);
    // Needs the target that was just set, since the speed follows from the distance to it.
    strategy.speed = speedTowardsTarget(strategy, kPaceFast, 240);
    if (SUPPORT_isFarFromBall(strategy))
        strategy.state = Strategy::State::stopping;
}

void SUPPORT_sideUpdate(Strategy& strategy)
{
    constexpr int eyeContactFrames = 30;
    const MatchPlayer& player = *strategy.player;
    if (strategy.state == Strategy::State::running)
    {
        strategy.target = SUPPORT_sideRunPoint(player);
        // A finished run ends the support altogether, while a ball that stays far away only sends
        // him back to offering.
        if (SUPPORT_isRunDone(strategy))
            strategy.state = Strategy::State::stopping;
        else if (SUPPORT_isFarFromBall(strategy))
            strategy.state = Strategy::State::offering;
    }
    else
    {
        strategy.target = SUPPORT_sideWidePoint(player);
        // The frames must be consecutive: one glance away by the holder starts the 30 again.
        strategy.facedFrames = SUPPORT_isHolderFacing(player) ? strategy.facedFrames + 1 : 0;
        if (strategy.facedFrames >= eyeContactFrames)
        {
            // The run starts with both counters at 0, so time spent far from the ball while
            // offering does not cut it short.
            strategy.facedFrames = strategy.farFrames = 0;
            strategy.state = Strategy::State::running;
        }
        else if (SUPPORT_isFarFromBall(strategy))
            strategy.state = Strategy::State::stopping;
    }
    // Chosen after the state may have changed, so a player who has just set off sprints from this
    // frame on.
    strategy.speed = strategy.state == Strategy::State::running ? kPaceSprint
                                                                : speedTowardsTarget(strategy, kPaceJog, 480);
}

// A supporter who has been given another task, such as receiving the ball, or a controller, stops as well.
bool mustStopSupport(const Strategy& strategy)
{
    const MatchPlayer& player = *strategy.player;
    const PlayerRef holder = match().ball.possessor;
    // The task is switched only when the starting state is processed, so until then he must still
    // be in open play. Afterwards any other task means that something else has taken him over.
    const Task expected = strategy.state == Strategy::State::starting ? Task::openPlay : Task::supportRun;
    return match().state.playState != PlayState::open || !player.team->attacking || player.controller ||
           player.task != expected ||
           (holder && (holder->team != player.team || holder == player.team->sheetGoalkeeper)) ||
           (strategy.kind == Strategy::Kind::centre &&
            GoalEnd::defendedBy(*player.team).isInHalf(PLAYER_getPosition(player)));
}

void updateStrategy(Strategy& strategy)
{
    MatchPlayer& player = *strategy.player;
    if (strategy.state == Strategy::State::stopping || mustStopSupport(strategy))
    {
        // Only his own support task is undone; a task given by someone else is left in place.
        if (player.task == Task::supportRun)
            AITASK_set(player, Task::openPlay);
        // Resetting the slot sets its kind to none and drops the player, which makes it free for
        // SUPPORT_addPlayer.
        strategy = {};
    }
    else if (strategy.state == Strategy::State::starting)
    {
        AITASK_set(player, Task::supportRun);
        strategy.state = Strategy::State::offering;
    }
    else if (strategy.kind == Strategy::Kind::centre)
        SUPPORT_centerUpdate(strategy);
    else
        SUPPORT_sideUpdate(strategy);
}

} // namespace

// The holder is tested before he is dereferenced, and the player's kind before
// SUPPORT_hasSameSlot, which relies on it not being none.
bool SUPPORT_canStart(const MatchPlayer& player)
{
    const PlayerRef holder = match().ball.possessor;
    return match().tactics.settings.supportRuns && match().state.playState == PlayState::open &&
           player.team->attacking && holder && holder != player && holder->team == player.team &&
           !player.controller && supportKindOf(player) != Strategy::Kind::none &&
           !SUPPORT_hasSameSlot(player) && SUPPORT_runAllowed(player, *holder);
}

void SUPPORT_addPlayer(const MatchPlayer& player)
{
    auto& strategies = match().tactics.support.strategies;
    // When all slots are taken nothing is stored, and the player simply gets no order. The state
    // is not set below, so a new entry begins as starting.
    const auto free = std::ranges::find(strategies, Strategy::Kind::none, &Strategy::kind);
    if (free != strategies.end() && supportKindOf(player) != Strategy::Kind::none)
        *free = {.kind = supportKindOf(player),
                 .side = supportSideOf(player),
                 .player = player,
                 .target = PLAYER_getPosition(player),
                 .speed = kPaceTrot};
}

void SUPPORT_update()
{
    if (!match().tactics.settings.supportRuns)
        return;
    // Possession is counted even when no slot is in use, because SUPPORT_runAllowed needs the
    // count before a first run can begin.
    SUPPORT_trackPossession(match().tactics.support);
    for (Strategy& strategy : match().tactics.support.strategies)
        if (strategy.player)
            updateStrategy(strategy);
}

// Empty for a player without a run. The last value is true only during the run behind the line,
// not while he offers himself.
std::optional<SupportOrder> SUPPORT_order(const MatchPlayer& player)
{
    for (const Strategy& strategy : match().tactics.support.strategies)
        if (strategy.player == player)
            return SupportOrder{strategy.target, strategy.speed, strategy.state == Strategy::State::running};
    return {};
}
