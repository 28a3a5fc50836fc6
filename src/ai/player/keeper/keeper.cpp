#include "ai/player/keeper/keeper.h"

bool GOALIE_trySave(MatchPlayer&, float, float)
{
    return false;
}

std::optional<SaveContact> GOALIE_chooseSaveMove(MatchPlayer&, SaveOutcome, bool)
{
    return {};
}

bool GOALIE_isSteered(const MatchPlayer&)
{
    return false;
}

bool GOALIE_dropPlan(MatchPlayer&)
{
    return false;
}

void GOALIE_logPossession(const MatchPlayer&) {}

void GOALIE_forgetWarnings() {}
