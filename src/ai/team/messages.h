// Short notes about players that the display shows: who is steered, where a pass goes.
#pragma once

#include "match/core/player.h"

enum class AiMessageType
{
    teammate = 12
};

void AIMSG_reset();
void AIMSG_tick(); // once a step
bool AIMSG_post(PlayerRef player, int lifetime, AiMessageType type, float p1 = 0, float p2 = 0, float p3 = 0,
                float p4 = 0);
bool AIMSG_cancel(PlayerRef player, AiMessageType type);
