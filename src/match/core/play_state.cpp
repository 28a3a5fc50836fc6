/*
 * Gives the players of a team their tasks and places when play stops or restarts.
 * TEAM_setUpForPlayState() is the entry point: it picks a branch by the state of play, usually
 * gives the whole team a waiting task, and then singles out the taker and his partners. That order
 * matters, because the general task would overwrite the special one. Some branches act for one
 * side alone, but a free kick is set up for both teams by the side that takes it.
 */
#include "match/core/play_state.h"

#include "ai/player/keeper/positioning.h"
#include "ai/player/set_piece/set_pieces.h"
#include "ai/team/formation/slots.h"
#include "geom2d/measure.h"
#include "match/core/actors.h"
#include "match/core/match.h"
#include "match/core/search.h"
#include "match/restarts/short_free_kick.h"

void TEAM_setAllTasks(const MatchTeam& team, Task task, Spared spared)
{
    // With the defaults nobody is spared: an empty optional equals no task, and kNoPosition is no
    // player's line-up position.
    for (const PlayerRef player : team.onPitch())
        if (player->task != spared.task && player->positionCode != spared.position)
        {
            AITASK_reset(*player);
            AITASK_set(*player, task);
        }
}

void TEAM_setPlayerMark(MatchTeam& team, bool on)
{
    for (const PlayerRef player : team.onPitch())
        player->flags = on ? player->flags | kPlayerNotInPlace : player->flags & ~kPlayerNotInPlace;
}

void TEAM_clearOffsideMarks(MatchTeam& team)
{
    // Without a registered offside the depths from the last snapshot stay as they are.
    if (!team.offsideRegistered)
        return;
    team.offsideRegistered = team.offsidePosition = false;
    for (const PlayerRef player : team.onPitch())
        player->offsideDepth = 0;
}

void TEAM_clearMarkingLinks(MatchTeam& team)
{
    for (const PlayerRef player : team.onPitch())
        if (player->marks)
        {
            // Both ends of a link are cleared together, starting from the marker. Links in which
            // the opponents mark this team go when the function is called for the opponents.
            player->marks->markedBy = nullptr;
            player->marks = nullptr;
        }
}

PlayerRef TEAM_findRoleTaker(int team, Taker role)
{
    const int wanted = TEAMSHEET_get(team).settings.takers[std::size_t(role)];
    PlayerRef last;
    for (const PlayerRef player : match().teams[team].onPitch())
    {
        // Tested before the id, so a named taker who is unavailable is passed over. The result is
        // null if nobody is available.
        if (player->flags & kPlayerUnavailable)
            continue;
        if (player->id == wanted)
            return player;
        last = player;
    }
    return last;
}

static PlayerRef findNearestMate(const MatchPlayer& player, Vector3 point)
{
    return TEAM_findNearestPlayer(player.team->index, point, {.except = player, .position = kKeeperPosition});
}

static void setUpKickOff(MatchTeam& team)
{
    // The empty point is the centre of the pitch, where the kick-off is taken. The keeper is
    // passed over.
    const PlayerRef taker = TEAM_findNearestPlayer(team.index, {}, {.position = kKeeperPosition});
    if (!taker)
        return;
    AITASK_set(*taker, Task::kickOff);
    if (const PlayerRef partner = findNearestMate(*taker, {}))
        AITASK_set(*partner, Task::kickOffPartner);
    match().state.marker.taker = taker;
}

// The nearest team mate comes to a good throw's distance, the others keep out of it.
static void TEAM_positionAroundThrower(MatchPlayer& thrower)
{
    constexpr float farthest = 720, nearest = 576;
    const Vector3 from = match().ball.restartSpot;
    const PlayerRef receiver = findNearestMate(thrower, from);
    for (const PlayerRef mate : thrower.team->onPitch())
    {
        const Vector3 way = PLAYER_getPosition(*mate) - from;
        const float distance = MATCHMATH_planarLength(way);
        // A mate exactly on the spot has no direction to be moved in, and the scaling below would
        // divide by zero. Mates already beyond 720 stay where they are, except the receiver.
        if (mate == thrower || mate->isKeeper() || distance == 0 ||
            (mate != receiver && distance >= farthest))
            continue;
        // The target stays on the line from the spot through the mate. At 300 the receiver moves
        // out to 576 and another mate to 720; a receiver at 900 comes in to 720.
        const float wanted = mate == receiver ? std::clamp(distance, nearest, farthest) : farthest;
        ACTOR_of(*mate).setMoveTarget(FIELD_clampToPitch(from + way * (wanted / distance)), true);
        // The reversed vector points from the mate back to the spot, so he faces the throw.
        ACTOR_of(*mate).setTargetFacing(MATCHMATH_heading({}, -way));
    }
    if (receiver)
        ACTOR_of(thrower).setTargetFacing(MATCHMATH_heading(from, PLAYER_getPosition(*receiver)));
}

static void setUpThrowIn(MatchTeam& team)
{
    if (const PlayerRef thrower =
            TEAM_findNearestPlayer(team.index, match().ball.restartSpot, {.position = kKeeperPosition}))
    {
        AITASK_set(*thrower, Task::throwIn);
        TEAM_positionAroundThrower(*thrower);
    }
}

void TEAM_moveToFormationTargets(const MatchTeam& team, PlayState restart)
{
    for (const PlayerRef player : team.onPitch())
        ACTOR_of(*player).setMoveTarget(FORMATION_slotTarget(*player, restart), true);
}

void TEAM_scaleGoalKickTargets(PlayState restart)
{
    constexpr float share = 0.8f;
    if (restart != PlayState::goalKick)
        return;
    const MatchTeam& takers = match().teams[match().state.restartTeam];
    for (const PlayerRef player : takers.opponent->onPitch())
        if (const Vector3 target = ACTOR_of(*player).getMoveTarget();
            FIELD_isInHalf(takers.defendedEnd, target.z))
            ACTOR_of(*player).setMoveTarget({target.x, 0, target.z * share}, true);
}

// Near the other goal a rehearsed play, elsewhere a short kick by whoever is next to the ball.
static void setUpFreeKick(MatchTeam& team)
{
    const Vector3 spot = match().ball.restartSpot;
    const PlayerRef taker = TEAM_findNearestPlayer(team.index, spot, {.position = kKeeperPosition});
    if (!taker)
        return;
    match().state.marker.taker = taker;
    for (const MatchTeam& side : match().teams)
        TEAM_moveToFormationTargets(side, PlayState::freeKick);
    // End 1 lies at positive z. A team that defends end 0 therefore attacks when the spot has z
    // above 0.
    const bool attacks = (spot.z > 0) != (team.defendedEnd == 1);
    // The rehearsed play is tried last, once both teams are known to be at full strength. If it
    // does not start, the short kick follows.
    if (attacks && !STATS_isTeamReduced(0) && !STATS_isTeamReduced(1) && SETPIECE_startFreeKick(team))
        return;
    for (MatchTeam& side : match().teams)
    {
        // Must come before the short kick starts, or it would wipe the tasks given there.
        TEAM_setAllTasks(side, Task::stoppageIdle);
        TEAM_clearMarkingLinks(side);
    }
    AI_startShortFreeKick(*taker);
}

static void setUpPenalty(const MatchTeam& team, bool takes, PlayerRef taker, Task task)
{
    // The keeper is spared here. The defending one is placed for the kick below, the other keeps
    // his task.
    TEAM_setAllTasks(team, Task::stoppageIdle, {.position = kKeeperPosition});
    const PlayerRef keeper = TEAM_getGoalkeeper(team.index);
    if (takes && taker)
        AITASK_set(*taker, task);
    if (!takes && team.sheetGoalkeeper && keeper)
        GOALIE_placeForPenalty(*keeper);
}

void TEAM_setUpForPlayState(MatchTeam& team)
{
    MatchState& state = match().state;
    state.restartWaiting = false;
    const PlayerRef keeper = TEAM_getGoalkeeper(team.index);
    // A keeper with the ball in his hands in open play is handled as if he took a goal kick,
    // whichever team had the last restart.
    const bool keeperHolds = keeper && state.playState == PlayState::open && match().ball.holder == keeper;
    const PlayState now = keeperHolds ? PlayState::goalKick : state.playState;
    const bool takes = state.restartTeam == team.index || keeperHolds;
    // Free kicks are left out because the takers' set-up deals with both teams; clearing here for
    // the second team could undo its work.
    if (now != PlayState::freeKick)
        TEAM_clearMarkingLinks(team);
    switch (now)
    {
    case PlayState::kickOff:
        TEAM_setAllTasks(team, Task::openPlay);
        if (takes)
            setUpKickOff(team);
        break;
    case PlayState::throwIn:
        team.designatedReceiver = nullptr;
        TEAM_setAllTasks(team, Task::watchBall, {.position = kKeeperPosition});
        if (takes)
            setUpThrowIn(team);
        break;
    case PlayState::cornerKick:
        if (takes)
            SETPIECE_startCorner(team);
        break;
    case PlayState::goalKick:
        if (takes && team.sheetGoalkeeper && keeper)
            AI_startKickTakerTask(*keeper);
        break;
    case PlayState::freeKick:
        if (takes)
            setUpFreeKick(team);
        break;
    case PlayState::penaltyKick:
        setUpPenalty(team, takes, TEAM_findRoleTaker(team.index, Taker::penalty), Task::penaltyKick);
        break;
    case PlayState::shootoutKick:
        setUpPenalty(team, takes, state.shootoutKicker, Task::shootoutKick);
        break;
    case PlayState::stoppage:
        // A player about to receive the ball carries on, and so does the keeper. In the states
        // below the keeper joins in the gestures.
        TEAM_setAllTasks(team, Task::stoppageGesture,
                         {.task = Task::receiveBall, .position = kKeeperPosition});
        break;
    case PlayState::foulCalled:
    case PlayState::offsideCalled:
    case PlayState::beforePeriod:
    case PlayState::anotherPeriod:
    case PlayState::fullTimeLevel:
    case PlayState::fullTimeByGoals:
    case PlayState::fullTimeByRules:
        TEAM_setAllTasks(team, Task::stoppageGesture, {.task = Task::receiveBall});
        break;
    // These states leave the tasks alone. Open play comes here when the keeper is not holding the
    // ball.
    case PlayState::shootoutKickInPlay:
    case PlayState::open:
    case PlayState::afterGoal:
    case PlayState::abandoned:
        break;
    }
}
