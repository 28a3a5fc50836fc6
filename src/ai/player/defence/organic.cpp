#include "ai/player/defence/organic.h"

#include "ai/player/defence/block.h"
#include "ai/player/defence/organic_steering.h"
#include "ai/player/receive/kick_starters.h"
#include "ai/player/receive/reception.h"
#include "ai/player/set_piece/set_pieces.h"
#include "ai/player/situation.h"
#include "ai/player/steering.h"
#include "ai/player/tackle/duel_moves.h"
#include "ai/player/tackle/side_jostle.h"
#include "ai/player/tackle/table_tackle.h"
#include "ai/player/tackle/tackling.h"
#include "ai/player/tasks/task_table.h"
#include "ai/player/tasks/tasks.h"
#include "ai/team/tactics/orders.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/body/ball_hits.h"
#include "match/control/queries.h"

namespace
{

constexpr std::string_view kDefenceGroups = "ORGANIC_DEFENSE_MMG";

enum class DefenceStep
{
    begin,
    contain
};

enum class DefenceAction
{
    steer,
    standTackle, // face to face
    lunge,       // at a ball that comes within reach
    jostle
};

PlayerRef opposingController(const MatchPlayer& player)
{
    const PlayerRef holder = match().ball.controlPlayer;
    return holder && holder->team != player.team ? holder : nullptr;
}

void unlinkAttacker(MatchPlayer& defender)
{
    const PlayerRef attacker = AITASK_data<OrganicDefenceState>(defender).attacker;
    if (attacker && attacker->tackle.challenger == defender)
        attacker->tackle.challenger = nullptr;
}

bool facesPoint(const MatchPlayer& player, Vector3 point, float tolerance)
{
    return MATCHMATH_absWrapTurn(PLAYER_angleToPoint(player, point) - PLAYER_getFacing(player)) < tolerance;
}

DefenceAction AI_organicDefenceDecide(const MatchPlayer& attacker, const MatchPlayer& defender)
{
    constexpr int kLookAhead = 6;
    constexpr float kBallAtFeet = 40, kFaceToFace = 78, kHighestBall = 16;
    const Vector3 ball = match().ball.position, comingBall = BALL_predictPosition(kLookAhead, Extend::yes);
    const bool ballComes = PLAYER_distanceTo(defender, comingBall) < kBallAtFeet;
    const float distance = DUEL_distance(defender, attacker);
    if (!AI_isPlayingKickMove(defender))
    {
        if (distance < (ballComes ? kFaceToFace + 2 : kFaceToFace) && ball.y < kHighestBall &&
            facesPoint(attacker, PLAYER_getPosition(defender), 1.0f / 6) &&
            facesPoint(defender, PLAYER_getPosition(attacker), 0.125f) &&
            AI_tryTackle(defender, attacker, TackleTable::conservative, true) == TackleProspect::clean)
            return DefenceAction::standTackle;
        if ((ballComes || PLAYER_distanceTo(defender, ball) < kBallAtFeet) &&
            facesPoint(defender, ballComes ? comingBall : ball, 0.125f) && AI_startConsTackle(defender, true))
            return DefenceAction::lunge;
    }
    const bool atShoulder =
        PLAYER_distanceTo(defender, AI_jostlePoint(attacker, defender, kJostleStartAngle)) < kAtJostlePoint;
    return atShoulder && AI_organicDefenceJostleTest(attacker, defender) ? DefenceAction::jostle
                                                                         : DefenceAction::steer;
}

// Judges whether the feint works. Returns true if the ball has struck the defender, who then goes for it.
bool followFeint(MatchPlayer& defender, const OrganicDefenceState& state)
{
    if (state.feinter && !AI_defenderBeaten(*state.feinter))
    {
        if (defender.controller)
            AI_feintFollowedByStick(*state.feinter, defender.controller);
        else
            AI_feintBeatsDefender(*state.feinter);
    }
    if (!state.mayWinBall || !BODY_ballHitsPlayer(defender))
        return false;
    if (defender.task == Task::organicDefence)
    {
        constexpr float kBlend = 4;
        MOVEGROUP_start(defender, kRunGroup, kBlend);
        AI_startReception(defender);
    }
    return true;
}

// A lunge at a ball that is just about to be played would come too late.
bool isTouchImminent()
{
    constexpr int kFrames = 7;
    const std::optional<ExpectedReception> touch = AI_pendingReception();
    return touch && touch->arrivalFrame - DUEL_now() < kFrames;
}

// Starts whatever challenge the moment allows, which ends the task.
void challengeAttacker(MatchPlayer& defender, OrganicDefenceState& state)
{
    if (AI_tryDefensiveBlock(defender))
        return;
    const DefenceAction action = AI_organicDefenceDecide(*state.attacker, defender);
    if (state.feintWindow)
    {
        if (followFeint(defender, state))
            return;
    }
    else if (action == DefenceAction::jostle)
        return AITASK_startTackleJostle(defender, *state.attacker);
    else if (action == DefenceAction::standTackle && isTouchImminent())
        return;
    else if (std::exchange(state.standTacklePending, false) || action == DefenceAction::standTackle)
    {
        if (!AI_canTackle(defender, state.attacker) &&
            AI_startConsTackle(defender, defender.controller || action != DefenceAction::steer))
            AI_resolveTackle(defender);
        return;
    }
    if (action == DefenceAction::lunge && !state.attackerKicks)
        AI_resolveTackle(defender);
}

// Reads the defender's orders or his pad. Returns false if they no longer ask him to contain.
bool AI_organicDefenceFlags(const MatchPlayer& defender, OrganicDefenceState& state)
{
    state.attackerKicks = AI_plannedTouch(*state.attacker).has_value();
    if (!defender.controller)
    {
        state.standTacklePending = TACTICS_isEngaged(defender);
        return TACTICS_hasTackleChance(defender);
    }
    if (CONTROL_isAction7OrRecent(defender) && !SETPIECE_isActive())
        state.standTacklePending = true;
    return CONTROL_isAction8Requested(defender);
}

void steerDefender(const MatchPlayer& defender, const OrganicDefenceState& state)
{
    constexpr float kWatchesBall = 800;
    const BallState& ball = match().ball;
    DefenceRun run = AI_organicDefenceSteer(defender, state);
    if (const std::optional<ExpectedReception> touch = AI_pendingReception();
        touch && !ball.possessor && defender.team->nearestToTarget == defender)
        run = {touch->point, kPaceFast};
    ACTOR_of(defender).setMoveTarget(run.target, false);
    AI_setSpeed(defender, run.speed);

    const int end = defender.team->defendedEnd;
    const bool goalSide =
        FIELD_getDepth(end, PLAYER_getPosition(defender).z) < FIELD_getDepth(end, ball.position.z);
    if (defender.team->humanControllers == 0 ||
        (goalSide && PLAYER_distanceTo(defender, ball.position) < kWatchesBall))
        AI_faceBall(defender);
    else if (run.speed > 0)
        AI_faceToward(defender, run.target);
}

void AITASK_organicDefence(MatchPlayer& defender)
{
    auto& state = AITASK_data<OrganicDefenceState>(defender);
    Animation::VORNActor& actor = ACTOR_of(defender);
    actor.setAcceleration(kUsualAcceleration);
    const PlayerRef attacker = opposingController(defender);
    if (!attacker || match().state.playState != PlayState::open)
        return AI_organicDefenceLeave(defender);
    unlinkAttacker(defender);
    state.attacker = attacker;
    attacker->tackle.challenger = defender;
    state.hasGuardPoint = state.hasGuardPoint && DUEL_now() < state.guardExpiry;
    state.feintWindow = state.feintWindow && DUEL_now() < state.feintExpiry;
    if (!AI_isMoveLocked(defender) && !MOVEGROUP_isPlaying(defender, kDefenceGroups))
        MOVEGROUP_start(defender, kDefenceGroups, kDuelBlend);
    if (AITASK_step<DefenceStep>(defender) == DefenceStep::begin)
        return AITASK_goToStep(defender, DefenceStep::contain);

    challengeAttacker(defender, state);
    if (defender.task != Task::organicDefence || !state.attacker) // a challenge may have restarted the task
        return;
    if (AI_organicDefenceFlags(defender, state))
        steerDefender(defender, state);
    else
        AI_organicDefenceLeave(defender);
}

OrganicDefenceState* stateOfOpposingDefender()
{
    const PlayerRef holder = match().ball.controlPlayer;
    const PlayerRef defender = holder ? AI_organicDefenderOf(*holder->team->opponent) : nullptr;
    return defender ? &AITASK_data<OrganicDefenceState>(*defender) : nullptr;
}

const TaskRegistration kOrganicDefenceTask(Task::organicDefence, {.run = AITASK_organicDefence,
                                                                  .leave = unlinkAttacker,
                                                                  .reset = unlinkAttacker});

} // namespace

bool AI_organicDefenceCheck(MatchPlayer& player)
{
    const PlayerRef attacker = opposingController(player);
    if (!attacker || !AI_keeperInPossession(player) || player.isKeeper())
        return false;
    // A human who neither asks to contain nor runs into a challenge would leave the task at once, and never
    // move.
    if (player.controller && (!CONTROL_isActionHeld(player, PadAction::cross) || BALL_isInKeepersHands()) &&
        AI_organicDefenceDecide(*attacker, player) == DefenceAction::steer)
        return false;
    AITASK_start(player, Task::organicDefence);
    AITASK_data<OrganicDefenceState>(player) = {};
    AITASK_organicDefence(player);
    return true;
}

void AI_organicDefenceLeave(MatchPlayer& player)
{
    AITASK_start(player, Task::openPlay);
    MOVEGROUP_startPhase(player);
}

PlayerRef AI_organicDefenderOf(const MatchTeam& team)
{
    return TEAM_findPlayerInTask(team, Task::organicDefence);
}

void AI_organicDefenceSetGuard(Vector3 point, int frames)
{
    if (OrganicDefenceState* state = stateOfOpposingDefender())
    {
        state->hasGuardPoint = true;
        state->guardPoint = point;
        state->guardExpiry = DUEL_now() + frames;
    }
}

void AI_organicDefenceClearGuard()
{
    if (OrganicDefenceState* state = stateOfOpposingDefender())
        state->hasGuardPoint = false;
}

void AI_organicDefenceReact(MatchPlayer& defender, const Animation::Sequence& reaction,
                            const MatchPlayer& dribbler, float facing, float blend, bool mayWinBall)
{
    if (defender.task != Task::organicDefence)
        return;
    ACTOR_of(defender).playSequence(reaction, MATCHMATH_wrapTurn(facing), blend);
    auto& state = AITASK_data<OrganicDefenceState>(defender);
    state.feintWindow = true;
    state.feintExpiry = DUEL_endOf(reaction);
    state.feinter = dribbler;
    state.mayWinBall = mayWinBall;
    // The pair of moves takes the ball past him, through his legs if need be.
    if (!mayWinBall)
        defender.noStrikeFrame = state.feintExpiry;
}
