#include "match/control/prompt.h"

#include "ai/player/keeper/keeper_state.h"
#include "match/control/control_state.h"
#include "match/control/queries.h"
#include "match/core/match.h"

void AI_showPrompt(std::string_view text, int duration)
{
    ControlPrompt& prompt = match().control.prompt;
    prompt = {.shownFrame = match().state.clock.frame, .duration = duration};
    text.copy(prompt.characters.data(), prompt.characters.size() - 1);
}

bool POWERUP_showSecondDefenderPrompt(const MatchPlayer& player)
{
    constexpr int frames = 5;
    const bool calls = !CONTROL_isRestartActionPressed(player) && CONTROL_isAction10Held(player);
    if (calls)
        AI_showPrompt("L2 : call 2nd defender", frames);
    return calls;
}

static void showKeeperPrompt(const MatchPlayer& player, PadAction action, std::string_view text)
{
    constexpr int frames = 180;
    const ControllerRef caller = match().keepers[player.team->index].humanPositionRequest;
    if (caller && CONTROL_getActionValue(*caller, action))
        AI_showPrompt(text, frames);
}

void POWERUP_showGoalieCatchPrompt(const MatchPlayer& player)
{
    showKeeperPrompt(player, PadAction::R2, "L1 & R2 : Goalie Catch");
}

void POWERUP_showGoaliePunchPrompt(const MatchPlayer& player)
{
    showKeeperPrompt(player, PadAction::R1, "L1 & R1: Goalie Punch");
}
