#include "match/rules/offside.h"

#include "geom2d/measure.h"
#include "match/core/actors.h"
#include "match/core/search.h"
#include "system/settings.h"

static float lineOfDefence(const MatchTeam& team)
{
    const float z = PLAYER_getPosition(*team.opponent->deepestOutfield).z;
    return FIELD_isInHalf(team.defendedEnd, z) ? 0 : z; // nobody is offside in his own half
}

std::optional<float> TEAM_getDefensiveLine(const MatchTeam& team)
{
    if (!team.opponent->deepestOutfield)
        return {};
    return lineOfDefence(team);
}

std::optional<float> TEAM_getOffsideLine(const MatchTeam& team)
{
    if (!team.opponent->deepestOutfield)
        return {};
    const float line = lineOfDefence(team), ball = match().ball.position.z;
    const bool ballIsDeeper = !FIELD_isInHalf(team.defendedEnd, ball) && std::fabs(ball) > std::fabs(line);
    return team.mostAdvancedOutfield && ballIsDeeper ? ball : line;
}

bool RULES_isOffsideOn()
{
    return VAR_exists("OFFSIDES_OFF") ? VAR_getint("OFFSIDES_OFF") == 0 : VAR_getint("OPTIONS/OFFSIDE") != 0;
}

static bool isOffsideJudged()
{
    const PlayState state = match().state.playState;
    if (state != PlayState::open && state != PlayState::freeKick && state != PlayState::goalKick)
        return false;
    return RULES_isOffsideOn();
}

static bool standsOffside(const MatchTeam& team)
{
    const PlayerRef advanced = team.mostAdvancedOutfield, deepest = team.opponent->deepestOutfield;
    const PlayerRef holder = match().ball.possessor;
    if (!advanced || !deepest || holder == advanced || (holder && holder->team->index != team.index))
        return false;
    const int end = team.opponent->defendedEnd;
    const float z = PLAYER_getPosition(*advanced).z;
    return !FIELD_isInHalf(team.defendedEnd, z) &&
           FIELD_getDepth(end, z) <= FIELD_getDepth(end, PLAYER_getPosition(*deepest).z);
}

void TEAM_updateOffsidePosition(MatchTeam& team)
{
    team.offsidePosition = isOffsideJudged() && standsOffside(team);
}

// Moves the target towards the middle if a team mate already waits at that place on the line.
static Vector3 avoidMates(const MatchPlayer& player, Vector3 target)
{
    constexpr float taken = 48, sideStep = 96;
    const NearestPlayer mate = TEAM_findNearestPlayer(player.team->index, target, {.except = player});
    if (mate && mate.distance < taken)
        target.x += target.x > 0 ? -sideStep : sideStep;
    return target;
}

// A practice has too few defenders for a line, unless it is free play against most of a team.
static bool keepsToDefendersLine()
{
    constexpr int fewestOpponents = 7;
    const MatchState& state = match().state;
    return !state.isPractice() ||
           (state.practiceMode == PracticeMode::freePlay && state.practiceComputerPlayers >= fewestOpponents);
}

Vector3 TEAM_keepTargetOnside(const MatchPlayer& player, Vector3 target)
{
    constexpr float behind = 16, nearFreeKick = 576, behindFreeKick = 528;
    const MatchState& state = match().state;
    const BallState& ball = match().ball;
    const int own = player.team->defendedEnd, other = 1 - own;
    const float home = own ? 1.0f : -1.0f;
    const PlayerRef last = player.team->opponent->deepestOutfield;
    if (FIELD_isInHalf(own, target.z) || !last)
        return target;
    const float defence = PLAYER_getPosition(*last).z;
    if (FIELD_isInHalf(own, defence))
        return {target.x, target.y, home * behind};
    if (state.playState == PlayState::throwIn)
        return target;

    const bool theirs = ball.possessor && ball.possessor->team != player.team && !ball.possessor->isKeeper();
    const bool byBall = !theirs && FIELD_getDepth(other, ball.position.z) < FIELD_getDepth(other, defence);
    const float line = byBall ? ball.position.z : defence;
    if ((byBall || keepsToDefendersLine()) &&
        FIELD_getDepth(other, target.z) < FIELD_getDepth(other, line) + behind)
    {
        // A player who is already this near to the line stays, so that he does not jitter with it.
        const float z = line + home * behind, now = PLAYER_getPosition(player).z;
        target.z = std::fabs(z - now) > behind ? z : now;
        if (!byBall)
            target = avoidMates(player, target);
    }
    if (state.playState == PlayState::freeKick &&
        MATCHMATH_octagonalDistance(target, ball.restartSpot) < nearFreeKick)
        target.z = ball.position.z + home * behindFreeKick;
    return target;
}
