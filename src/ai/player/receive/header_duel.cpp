#include "ai/player/receive/header_duel.h"

#include "ai/player/receive/pass_planning.h"
#include "ai/player/receive/reception.h"
#include "ai/player/tasks/tasks.h"
#include "anim/match_animation.h"
#include "match/assist/interception.h"
#include "match/core/attributes.h"
#include "match/core/movement.h"

using namespace Animation;

static constexpr std::string_view kHeaderJostle = "2PLAYER_HEADER_JOSTLE";

ReceivePlan* AI_contestPartnerPlan(const MatchPlayer& player)
{
    const ReceivePlan* plan = AI_receivePlan(player);
    ReceivePlan* other = plan && plan->contestPartner ? AI_receivePlan(*plan->contestPartner) : nullptr;
    return other && other->contestPartner == player ? other : nullptr;
}

// Returns the receiver's or the challenger's part of the jostle.
static const Sequence* jostleMove(bool challenger)
{
    const Sequence* first = ANIM_findSequence(kHeaderJostle);
    const BankItem* item = first && challenger ? first->bank->getChainEntry(first->id, 1) : first;
    return item ? item->bank->getSequence(item->id) : nullptr;
}

void AI_findHeaderContest(MatchPlayer& receiver, PlayerRef passer)
{
    ReceivePlan& plan = *AI_receivePlan(receiver);
    const int now = match().state.clock.frame;
    const PlayerRef challenger =
        ASSIST_findFastestOpponent(receiver, plan.meetPoint, float(plan.meetFrame - now));
    const Sequence *first = jostleMove(false), *second = jostleMove(true);
    const bool isFree = challenger && challenger != passer && AI_canBeCalledToBall(*challenger);
    if (!isFree || !first || !second)
        return;
    const Vector3 spot = AI_standingTrapFor(plan.meetPoint.y).startFor(plan.meetPoint, plan.standFacing);
    const PlaneHeading beside = first->bank->getDisplacementBetween(first->id, second->id);
    const float comesFrom =
        MATCHMATH_wrapTurn(MATCHMATH_heading(spot, PLAYER_getPosition(*challenger)) - plan.standFacing);
    const bool mirror = (comesFrom < 0) != (beside.heading < 0);
    const float side = mirror ? -1.0f : 1.0f;
    const float facing = plan.standFacing + side * first->bank->getTurnBetween(first->id, second->id);
    const auto run = AI_buildTargetedMove(
        *challenger, {PLANE_offset(spot, beside.distance, plan.standFacing + side * beside.heading), facing,
                      kTrapArrivalSpeed});
    ReceivePlan* other = run && run->getDuration() <= float(plan.touchFrame - now)
                             ? AI_enterReceiveTask(*challenger)
                             : nullptr;
    if (!other)
        return;
    AI_awaitBall(*challenger, run, {plan.meetFrame, plan.meetPoint, facing});
    other->afterWait = ReceiveStep::contestStarts;
    other->contestFirst = true;
    other->contestPartner = receiver;
    plan.contestPartner = challenger;
    plan.contestMirror = other->contestMirror = mirror;
}

void AI_startHeaderJostle(MatchPlayer& challenger)
{
    const ReceivePlan& plan = *AI_receivePlan(challenger);
    const auto step = AITASK_step<ReceiveStep>(*plan.contestPartner);
    if (step != ReceiveStep::trapStand && step != ReceiveStep::kickChosen)
        return;
    for (const PlayerRef player : {PlayerRef(challenger), plan.contestPartner})
        ACTOR_of(*player).playSequence(*jostleMove(player == challenger), PLAYER_getFacing(*player),
                                       kControlMoveBlend, {.mirror = plan.contestMirror});
    AITASK_goToStep(challenger, ReceiveStep::contest);
}

bool AI_resolveContest(MatchPlayer& player)
{
    constexpr float receiversLeast = 0.25f;
    const ReceivePlan& plan = *AI_receivePlan(player);
    if (!AI_contestPartnerPlan(player))
        return true;
    MatchPlayer& partner = *plan.contestPartner;
    const auto strength = [](const MatchPlayer& one)
    { return float(1 + 2 * PLAYER_getAttributeGrade(one, Attribute::heading)); };
    bool wins = true;
    if (AITASK_step<ReceiveStep>(partner) == ReceiveStep::kickChosen)
    {
        const float receivers = std::lerp(receiversLeast, 1.0f, AI_randomFraction()) *
                                strength(plan.contestFirst ? partner : player);
        const float challengers = AI_randomFraction() * strength(plan.contestFirst ? player : partner);
        wins = (challengers > receivers) == plan.contestFirst;
    }
    AITASK_goToStep(wins ? partner : player, ReceiveStep::runToBall);
    return wins;
}

void AI_dismissContestPartner(MatchPlayer& player, const ControlMove& move, Vector3 slide)
{
    const bool inDuel = AI_contestPartnerPlan(player);
    const PlayerRef partner = std::exchange(AI_receivePlan(player)->contestPartner, nullptr);
    if (!inDuel)
        return;
    const int framesToSpot = AI_receivePlan(*partner)->waitFrame - match().state.clock.frame;
    constexpr int nearlyThere = 6;
    if (move && move.isList() && framesToSpot <= nearlyThere)
    {
        AI_playBallNode(*partner, AI_controlMove(move.item, move.height, 0, !move.mirror).makeNode(),
                        PLAYER_getFacing(*partner));
        AI_slideTo(*partner, PLAYER_getPosition(*partner) + slide, move.frames);
    }
    AI_abortReception(*partner);
    // The loser can't touch this kick, so that the ball reaches the winner without bouncing off him.
    partner->struckKickCount = match().ball.kickCount;
}
