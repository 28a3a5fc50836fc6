#include "ai/team/tactics/human_help.h"

#include "ai/player/receive/reception.h"
#include "ai/team/decide/snapshot.h"
#include "ai/team/tactics/pressing.h"
#include "ai/team/tactics/state.h"
#include "ai/team/tactics/view.h"
#include "match/control/control_state.h"
#include "match/control/controllers.h"
#include "match/control/handover.h"
#include "match/control/prompt.h"
#include "match/control/stick.h"
#include "match/control/waiting_press.h"
#include "match/core/search.h"
#include "system/settings.h"

namespace
{

// Returns the team-mate who answers the call, and gives him his orders.
PlayerRef TACTICS_pickSecondDefender(const MatchPlayer& caller)
{
    constexpr float challengeWithin = 320, tackleStandOff = 54;
    const PlayerRef owner = TACTICS_ballOwner();
    if (!owner || owner->team == caller.team || (owner->isKeeper() && !TACTICS_isPlayingBall(*owner)))
        return nullptr;
    const PlayerRef second = CONTROL_findSwitchTarget(caller.team->index, kNoPosition);
    if (!second)
        return nullptr;
    TacticalOrders& orders = TACTICS_ordersOf(*second);
    const Vector3 position = PLAYER_getPosition(*owner), ball = match().ball.position;
    Vector3 target = AI_isCentralDefender(*second) ? position : ball;
    if (TACTICS_ballDistance(*second) < challengeWithin)
        orders.tackleChance = true;
    if (TACTICS_tackleGate(*second, *owner))
    {
        target = position + GoalEnd::defendedBy(*caller.team).stepFrom(position, tackleStandOff);
        orders.engaged = true;
    }
    TACTICS_setTarget(target, *second, TargetMode::calledSecondDefender);
    return second;
}

void TACTICS_callSecondDefender(const MatchPlayer& caller)
{
    const bool mayCall =
        caller.task == Task::openPlay || caller.task == Task::organicDefence || caller.task == Task::shield;
    if (!mayCall || !POWERUP_showSecondDefenderPrompt(caller))
        return;
    if (const PlayerRef second = TACTICS_pickSecondDefender(caller))
    {
        TACTICS_hurry(*second, kPaceSprint, kUrgencyKeen);
        TACTICS_ordersOf(*second).facePoint = match().ball.position;
        TACTICS_ordersOf(*second).arrives = true;
    }
}

// Rates the human's team-mates as his next player: the lower the score, the better placed.
class SwitchScorer
{
public:
    SwitchScorer(const MatchPlayer& current, const MatchPlayer& owner, int cycle)
        : m_goal(GoalEnd::defendedBy(*current.team)), m_current(PLAYER_getPosition(current)),
          m_angleWeight(kAngleWeights[cycle])
    {
        constexpr float ahead = 100;
        const Vector3 position = PLAYER_getPosition(owner);
        m_point = TACTICS_passInFlight().value_or(match().ball.position) + m_goal.stepFrom(position, ahead);
        m_shotIsOn = m_goal.thirdOf(position) != Third::attacking &&
                     AI_shotLineBlockers(owner, position).blockers == 0;
        const float speedToGoal = -ACTOR_of(owner).computeVelocity().z * TEAM_forwardSign(*current.team);
        m_ballAdvances = !match().ball.possessor || speedToGoal > kPaceTrot;
    }

    static constexpr float kAngleWeights[] = {0.02f, 0.05f, 0.01f};

    float TACTICS_switchScore(const MatchPlayer& candidate) const
    {
        constexpr float outOfReach = 5000, hopeless = 100000;
        const Vector3 position = PLAYER_getPosition(candidate), goalMouth = m_goal.centre() * 0.9f;
        const auto toMouth = [&](Vector3 point) { return std::fabs(point.z - goalMouth.z); };
        float way = std::fabs(position.x - m_point.x) + std::fabs(position.z - m_point.z);
        if (way > outOfReach)
            return hopeless;
        if (m_shotIsOn && m_goal.isInHalf(position) && toMouth(position) < toMouth(m_point))
            way /= 3;
        float score = way / TACTICS_costScale();
        const float depth = m_goal.depthOf(position), currentDepth = m_goal.depthOf(m_current);
        if (currentDepth < depth && MATCHMATH_planarDistance(m_current, m_point) < way)
            score *= 1.5f;
        if (m_ballAdvances && m_goal.depthOf(match().ball.position) < std::min(depth, currentDepth))
            score = 2 * score + 0.1f;
        score += m_angleWeight * TACTICS_deviation(position, m_point, MATCHMATH_heading(goalMouth, m_point));
        return std::min(score, 1.0f);
    }

private:
    GoalEnd m_goal;
    Vector3 m_current;
    float m_angleWeight;
    Vector3 m_point; // where the defender should be
    bool m_shotIsOn, m_ballAdvances;
};

ControlSwitch& lastSwitchOf(ControllerRef controller)
{
    return match().tactics.lastSwitches[std::size_t(controller.number())];
}

// A human who asks again soon is offered another choice.
void advanceSwitchCycle(MatchController& controller)
{
    constexpr int soon = 120, choices = int(std::size(SwitchScorer::kAngleWeights));
    const int frame = match().state.clock.frame;
    const bool again = frame - std::exchange(controller.manualSwitchFrame, frame) <= soon;
    controller.switchCycle = again ? (controller.switchCycle + 1) % choices : 0;
}

bool isAutomaticSwitchDue(const MatchPlayer& player, float strength)
{
    constexpr int settleFrames = 10;
    const int frame = match().state.clock.frame;
    const MatchController& controller = *player.controller;
    const auto pass = AI_pendingReception();
    return !TACTICS_isPlayingBall(player) && !(pass && pass->arrivalFrame - frame > settleFrames) &&
           float(frame - lastSwitchOf(controller).frame) >= (2 - strength) * settleFrames &&
           (controller.movedByTactics || frame - controller.moveFrame >= settleFrames);
}

void switchControl(MatchPlayer& from, MatchPlayer& to)
{
    MatchController& controller = *from.controller;
    lastSwitchOf(controller) = {match().state.clock.frame, CONTROL_getStickDirection(controller).value_or(0)};
    CONTROL_transferControl(controller, to);
    controller.movedByTactics = true;
}

void helpDefender(MatchPlayer& player)
{
    constexpr int hintFrames = 5;
    constexpr float strengthPerLevel = 0.1f;
    TACTICS_callSecondDefender(player);
    const bool inMenu = match().control.sniper.owner != player && CONTROL_isAction12Held(player) &&
                        CONTROL_isAction13Held(player);
    if (!inMenu && CONTROL_isAction10Held(player))
        return AI_showPrompt("L2 : call 2nd defender", hintFrames);
    const int level = VAR_getint(player.team->index == 0 ? VAR_name("OPTIONS/HOME_AUTO_SWITCH_LEVEL")
                                                         : VAR_name("OPTIONS/AWAY_AUTO_SWITCH_LEVEL"));
    TACTICS_autoSwitch(player, SwitchKind::automatic,
                       match().tactics.settings.autoSwitchScale * float(level) * strengthPerLevel);
}

} // namespace

void TACTICS_helpHumanDefence(const MatchTeam& team)
{
    for (int person = 0; person < team.humanControllers; person++)
        helpDefender(*CONTROL_getTeamController(team, person)->player);
}

bool TACTICS_autoSwitch(MatchPlayer& player, SwitchKind kind, float strength)
{
    constexpr int doubleSwitchFrames = 20;
    const PlayerRef owner = TACTICS_ballOwner();
    if (!player.controller || player.task == Task::setPlayRun || !owner)
        return false;
    MatchController& controller = *player.controller;
    if (kind == SwitchKind::manual)
        advanceSwitchCycle(controller);
    else if (!isAutomaticSwitchDue(player, strength))
        return false;

    const SwitchScorer scorer(player, *owner, controller.switchCycle);
    PlayerRef best;
    float bestScore = 0;
    for (const PlayerRef mate : TACTICS_outfield(*player.team))
        if (!mate->controller && controller.mayTake(mate->positionCode))
            if (const float score = scorer.TACTICS_switchScore(*mate); !best || score < bestScore)
            {
                best = mate;
                bestScore = score;
            }
    // A press that comes just after an automatic switch was meant for the same purpose.
    const bool justSwitched = controller.movedByTactics &&
                              CONTROL_getSeenFrame(controller) - controller.moveFrame < doubleSwitchFrames;
    const float ownScore = scorer.TACTICS_switchScore(player);
    if (!best ||
        (kind == SwitchKind::manual ? justSwitched && ownScore < bestScore : ownScore * strength < bestScore))
        return false;
    switchControl(player, *best);
    return true;
}

bool TACTICS_recentAutoSwitch(const MatchPlayer& player)
{
    constexpr int longest = 25, longestWithoutStick = 9;
    constexpr float sameDirection = MATCHMATH_degreesToTurns(22);
    if (!player.controller)
        return false;
    ControlSwitch& last = lastSwitchOf(player.controller);
    const int age = match().state.clock.frame - last.frame;
    if (age < 0 || age > longest)
        return false;
    const auto direction = CONTROL_getStickDirection(player.controller);
    if (!direction)
        return age >= 1 && age <= longestWithoutStick;
    if (MATCHMATH_absWrapTurn(*direction - last.stickDirection) < sameDirection)
        return true;
    last.frame = 0; // he has moved the stick, so he has noticed the switch
    return false;
}
