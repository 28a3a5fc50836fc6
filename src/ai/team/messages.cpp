#include "ai/team/messages.h"

void AIMSG_reset() {}

void AIMSG_tick() {}

bool AIMSG_post(PlayerRef, int, AiMessageType, float, float, float, float)
{
    return false;
}

bool AIMSG_cancel(PlayerRef, AiMessageType)
{
    return false;
}
