#include "ai/team/messages.h"

#include "match/control/cues.h"
#include "match/core/match.h"
#include "match/restarts/kick_displays.h"

static AiMessage* findActive(int playerSlot, AiMessageType type, bool handledToo)
{
    for (AiMessage& message : match().messages.slots)
        if (message.isActive() && message.playerSlot == playerSlot && message.type == type &&
            (handledToo || !message.handled))
            return &message;
    return nullptr;
}

void AIMSG_reset()
{
    match().messages = {};
    match().freeKickAim.phase = MeterPhase::none;
    match().kickCountdown = {};
    AIMSG_resetTeamCues();
}

void AIMSG_tick()
{
    for (AiMessage& message : match().messages.slots)
        if (message.isActive())
        {
            message.timer--;
            message.handled = false;
        }
}

int AIMSG_playerSlot(PlayerRef player)
{
    return player ? player->team->index * MatchTeam::kPlayers + player->slot : -1;
}

PlayerRef AIMSG_addresseeOf(const MatchTeam& team)
{
    return team.players[0];
}

bool AIMSG_post(PlayerRef player, int lifetime, AiMessageType type, float p1, float p2, float p3, float p4)
{
    for (AiMessage& message : match().messages.slots)
        if (!message.isActive())
        {
            const auto playerSlot = std::int8_t(AIMSG_playerSlot(player));
            message = {playerSlot, message.handled, std::int16_t(lifetime), type, p1, p2, p3, p4};
            return true;
        }
    return false;
}

bool AIMSG_cancel(PlayerRef player, AiMessageType type)
{
    AiMessage* const message = findActive(AIMSG_playerSlot(player), type, true);
    if (message)
        message->timer = 0;
    return message;
}

bool AIMSG_hasMessage(int playerSlot, AiMessageType type)
{
    return findActive(playerSlot, type, false);
}

void AIMSG_rewind()
{
    match().messages.cursor = 0;
}

AiMessage* AIMSG_nextActive()
{
    auto& [slots, cursor] = match().messages;
    while (cursor < slots.size())
        if (AiMessage& message = slots[cursor++]; message.isActive() && !message.handled)
            return &message;
    return nullptr;
}

void AIMSG_markHandled(AiMessage& message)
{
    message.handled = true;
}
