#include "ai/player/receive/receive_plan.h"

// Stand-in: waits for the reception task. This holds for every function in this file.

bool AI_wasKickedByAnother(const MatchPlayer&)
{
    return false;
}

bool AI_isReceiverSprinting(const MatchPlayer&)
{
    return false;
}

bool AI_letBallRunOut(const MatchPlayer&, Vector3, float)
{
    return false;
}

void AI_setReceiveTarget(MatchPlayer&, std::optional<Vector3>) {}

int AI_getReceiveValue(const MatchPlayer&)
{
    return 0;
}

void AI_setReceiveValue(MatchPlayer&, int) {}

void AI_startReceiveMove(MatchPlayer&, const Feint&, const MatchPlayer&, float, float) {}
