#include "match/core/team_state.h"

#include "ai/player/tasks/default_task.h"
#include "geom2d/measure.h"
#include "match/ball/predict.h"
#include "match/core/actors.h"
#include "match/core/match.h"
#include "match/core/player_frame.h"
#include "match/core/search.h"
#include "match/rules/offside.h"

static constexpr Passing kOutfield{.position = kKeeperPosition};
// An injured defender plays his opponents onside, too.
static constexpr Passing kLastMan{.position = kKeeperPosition, .unavailable = false};

static float goalLineOf(const MatchTeam& team)
{
    return match().pitch.goalLineZ[team.defendedEnd];
}

static void updateDepths(MatchTeam& team)
{
    team.deepestOutfield = TEAM_findNearestInDepth(team.index, goalLineOf(team), kLastMan);
    team.mostAdvancedOutfield = TEAM_findNearestInDepth(team.index, -goalLineOf(team), kOutfield);
}

void TEAM_updateDeepestDefenders()
{
    for (MatchTeam& team : match().teams)
        team.deepestOutfield = TEAM_findNearestInDepth(team.index, goalLineOf(team), kLastMan);
}

// A high ball is met where it comes down to the head, early in its flight.
static Vector3 targetOfBall()
{
    const BallState& ball = match().ball;
    const bool high = BALL_getMaxHeight() > BallState::kHeaderHeight;
    return high && ball.headerFrame > 0 && ball.pathBase < ball.headerFrame / 2 ? ball.headerPoint
                                                                                : ball.landingPoint;
}

static void updateChasers(MatchTeam& team)
{
    const Vector3 target = targetOfBall();
    const auto eligible = [&](int excluded) -> PlayerRef
    { return TEAM_findNearestPlayer(team.index, target, {.position = excluded, .busy = true}); };
    const auto any = [&](int excluded) -> PlayerRef
    { return TEAM_findNearestPlayer(team.index, target, {.position = excluded, .unavailable = false}); };
    const PlayerRef nearest = eligible(kNoPosition), candidate = eligible(kKeeperPosition);
    team.nearestToTarget = nearest ? nearest : any(kNoPosition);
    const auto apart = [](PlayerRef a, PlayerRef b)
    { return MATCHMATH_octagonalDistance(PLAYER_getPosition(*a), PLAYER_getPosition(*b)); };
    if (!team.settledChaser || (candidate && apart(team.settledChaser, candidate) > 128))
        team.settledChaser = candidate;
    if (const PlayerRef best = TEAM_findBestChaser(team.index, kOutfield))
        team.bestChaser = best;
    else if (const PlayerRef next = any(kKeeperPosition))
        team.bestChaser = next;
}

PlayerRef TEAM_getFocusPlayer(int team)
{
    const PlayerRef possessor = match().ball.possessor;
    const MatchTeam& side = match().teams[team];
    if (!possessor)
        return side.settledChaser;
    return possessor->team->index == team ? possessor : side.bestChaser;
}

namespace
{

// The own holder attacks, but for one who is pressed near his own goal.
bool attacksWithHolder(const MatchTeam& team, const MatchPlayer& holder)
{
    const MatchTeam& opponents = *team.opponent;
    if (match().state.playState == PlayState::open && holder.controller && !opponents.deepestOutfield)
        return true;
    const Vector3 position = PLAYER_getPosition(holder);
    const float pressure =
        MATCHMATH_planarDistance(PLAYER_getPosition(*opponents.settledChaser), match().ball.position);
    const bool inBox = FIELD_isInHalf(team.defendedEnd, position.z) && FIELD_isInAnyPenaltyArea(position);
    return !(inBox && pressure < 192) &&
           !(FIELD_getThird(team.defendedEnd, position.z) == Third::defensive && pressure < 96);
}

bool attacksWithPass(const MatchTeam& team, const MatchPlayer& receiver)
{
    const MatchTeam& opponents = *team.opponent;
    const Vector3 position = PLAYER_getPosition(receiver);
    if (!opponents.mostAdvancedOutfield || !FIELD_isInHalf(team.defendedEnd, position.z) ||
        !FIELD_isInAnyPenaltyArea(position))
        return true;
    return FIELD_getThird(opponents.defendedEnd, PLAYER_getPosition(*opponents.mostAdvancedOutfield).z) !=
           Third::attacking;
}

// Returns whether the team counts as attacking while nobody has the ball. In the attacking third it always
// does; elsewhere its player must be nearer to the ball's landing point, and in its own third clearly nearer.
bool attacksLooseBall(const MatchTeam& team)
{
    const Vector3 landing = match().ball.landingPoint;
    const auto distance = [&](PlayerRef player)
    { return player ? MATCHMATH_octagonalDistance(PLAYER_getPosition(*player), landing) : 0; };
    const float lead = distance(team.opponent->focusPlayer) - distance(team.focusPlayer);
    switch (FIELD_getThird(team.defendedEnd, landing.z))
    {
    case Third::defensive:
        return lead > 96;
    case Third::attacking:
        return true;
    default:
        return lead >= 0;
    }
}

} // namespace

bool TEAM_computeAttackState(const MatchTeam& team)
{
    const MatchTeam& opponents = *team.opponent;
    const BallState& ball = match().ball;
    if (!team.settledChaser || !opponents.settledChaser)
        return false;
    if (ball.possessor)
        return ball.possessor->team->index == team.index && attacksWithHolder(team, *ball.possessor);
    if (ball.previousPossessor && ball.previousPossessor->team->index != team.index &&
        opponents.designatedReceiver)
        return false;
    if (ball.previousPossessor && ball.previousPossessor->team->index == team.index &&
        team.designatedReceiver)
        return attacksWithPass(team, *team.designatedReceiver);
    return attacksLooseBall(team);
}

bool TEAM_isInTeam0Half(float z)
{
    return match().teams[0].defendedEnd ? z > 0 : z <= 0;
}

static void updatePlayers(MatchTeam& team)
{
    const int frames = match().state.clock.framesThisStep;
    const PlayerRef holder = match().ball.possessor;
    for (const PlayerRef player : team.onPitch())
    {
        if (holder && holder != player)
            player->ballClaim = false;
        player->subStateFrames += frames;
        player->injuryLockFrames = std::max(player->injuryLockFrames - frames, 0);
        if (!(player->flags & kPlayerTakesDefaultTask))
            continue;
        if (!player->isKeeper())
            PLAYER_chooseDefaultTask(*player);
        else if (holder == player)
            team.focusPlayer = player;
    }
}

void TEAM_updateState(MatchTeam& team)
{
    // The searches are shared between even and odd steps.
    if (int(match().state.oddStep) == team.index)
    {
        updateDepths(team);
        updateChasers(team);
        team.focusPlayer = TEAM_getFocusPlayer(team.index);
        team.attacking = TEAM_computeAttackState(team);
    }
    if (!team.deepestOutfield || !team.mostAdvancedOutfield)
        updateDepths(team);
    updatePlayers(team);
    TEAM_updateOffsidePosition(team);
}
