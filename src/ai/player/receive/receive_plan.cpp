#include "ai/player/receive/receive_plan.h"

#include "ai/player/tasks/tasks.h"
#include "anim/bank/bank.h"
#include "match/ball/predict.h"
#include "match/core/match.h"

const Animation::BankItem* MoveRef::get() const
{
    return *this ? Animation::ANIM_getItem(m_idPlusOne - 1) : nullptr;
}

std::optional<PlannedTouch> AI_plannedTouch(const MatchPlayer& player)
{
    const ReceivePlan* plan = AI_receivePlan(player);
    if (!plan || AITASK_step<ReceiveStep>(player) != ReceiveStep::kickRunning || !plan->kick.planned ||
        !plan->kick.started)
        return {};
    return PlannedTouch{plan->touchFrame, plan->kick.direction, plan->kick.kind};
}

bool AI_isTouchPlanned(const MatchPlayer& player)
{
    const ReceivePlan* plan = AI_receivePlan(player);
    return plan && plan->kick.planned;
}

bool AI_isTurning(const MatchPlayer& player)
{
    const ReceivePlan* plan = AI_receivePlan(player);
    return player.task == Task::tackleJostle || (plan && plan->turnMode);
}

bool AI_wasKickedByAnother(const MatchPlayer& player)
{
    const ReceivePlan* plan = AI_receivePlan(player);
    return plan && plan->kickCount != match().ball.kickCount && BALL_framesSinceKick() <= 1;
}

bool AI_isReceiverSprinting(const MatchPlayer& player)
{
    const ReceivePlan* plan = AI_receivePlan(player);
    return plan && plan->sprint;
}

void AI_setReceiveTarget(MatchPlayer& player, std::optional<Vector3> point)
{
    if (ReceivePlan* plan = AI_receivePlan(player))
    {
        plan->touchPointValid = point.has_value();
        plan->touchPoint = point.value_or(Vector3());
    }
}

int AI_getReceiveValue(const MatchPlayer& player)
{
    const ReceivePlan* plan = AI_receivePlan(player);
    return plan ? plan->nextTouchFrame : 0;
}

void AI_setReceiveValue(MatchPlayer& player, int frame)
{
    if (ReceivePlan* plan = AI_receivePlan(player))
        plan->nextTouchFrame = frame;
}
