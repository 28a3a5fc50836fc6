// Short notes about players that the display shows: who is steered, where a pass goes. They go by themselves
// after their time.
#pragma once

#include "match/core/player.h"
#include "system/state_hash.h"

enum class AiMessageType
{
    playerPanel = 0,
    controlled = 2,
    controlledWithBall = 3,
    aimLine = 4,
    aimPoint = 9,
    flightNote = 10, // ends with every kick
    teammate = 12,
    offsideLine = 23,
    fieldProjection1 = 24,
    fieldProjection2 = 25,
    passChoiceSelected = 27,
    tacticsMenu1 = 32,
    tacticsMenu2 = 33,
    penaltyAim = 36,
    freeKickAim = 38,
    kickTarget = 39,
    passChoice = 40
};

struct AiMessage
{
    std::int8_t playerSlot = -1; // AIMSG_playerSlot
    bool handled = false;        // a reader has shown it, or hidden it from the others, until the next step
    std::int16_t timer = 0;      // steps left
    AiMessageType type = AiMessageType::playerPanel;
    float p1 = 0, p2 = 0, p3 = 0, p4 = 0; // their meaning is the type's

    bool isActive() const { return timer > 0; }

    void addTo(StateHash& hash) const { hash.add(playerSlot, timer, type, p1, p2, p3, p4); }
};

struct AiMessages
{
    std::array<AiMessage, 70> slots;
    std::size_t cursor = 0; // of all readers: they read one after the other

    // The cursor and the `handled` marks belong to the display, which is not part of the simulation.
    void addTo(StateHash& hash) const { hash.add(slots); }
};

void AIMSG_reset(); // and the teams' cues
void AIMSG_tick();  // once a step
// About a player, or about nobody. The lifetime is in steps, of which 16 bits count. False when full.
bool AIMSG_post(PlayerRef player, int lifetime, AiMessageType type, float p1 = 0, float p2 = 0, float p3 = 0,
                float p4 = 0);
bool AIMSG_cancel(PlayerRef player, AiMessageType type); // the first of them
int AIMSG_playerSlot(PlayerRef player);                  // team times 11 and his place in it; -1 for nobody

// For readers. They see only what is not handled.
bool AIMSG_hasMessage(int playerSlot, AiMessageType type);
void AIMSG_rewind();
AiMessage* AIMSG_nextActive(); // null behind the last
void AIMSG_markHandled(AiMessage& message);
