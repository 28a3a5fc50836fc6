// Messages from the simulation to the display, such as which player is controlled or where a pass is aimed.
// Each expires when its lifetime has run out.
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
    flightNote = 10, // cancelled by every kick
    teammate = 12,
    offsideLine = 23,
    fieldProjection1 = 24,
    fieldProjection2 = 25,
    passChoiceSelected = 27,
    tacticsMenu1 = 32,
    tacticsMenu2 = 33,
    setPlayChoice1 = 36,
    setPlayChoice2 = 37,
    freeKickAim = 38,
    kickTarget = 39,
    passChoice = 40,
    blankPassChoice = 41
};

struct AiMessage
{
    std::int8_t playerSlot = -1; // AIMSG_playerSlot
    bool handled = false;        // set by a reader to hide it from other readers until the next step
    std::int16_t timer = 0;      // steps left
    AiMessageType type = AiMessageType::playerPanel;
    float p1 = 0, p2 = 0, p3 = 0, p4 = 0; // their meaning depends on the type

    bool isActive() const { return timer > 0; }

    void addTo(StateHash& hash) const { hash.add(playerSlot, timer, type, p1, p2, p3, p4); }
};

struct AiMessages
{
    std::array<AiMessage, 70> slots;
    std::size_t cursor = 0; // shared by all readers, which read one after the other

    // The cursor and the `handled` marks belong to the display, which is not part of the simulation.
    void addTo(StateHash& hash) const { hash.add(slots); }
};

void AIMSG_reset(); // also resets the teams' cues
void AIMSG_tick();  // once a step
// Posts a message about a player, or about no player. The lifetime is in steps and is truncated to 16 bits.
// Returns false if all slots are in use.
bool AIMSG_post(PlayerRef player, int lifetime, AiMessageType type, float p1 = 0, float p2 = 0, float p3 = 0,
                float p4 = 0);
bool AIMSG_cancel(PlayerRef player, AiMessageType type); // cancels the first match
int AIMSG_playerSlot(PlayerRef player); // 11 * team + his place in the team; -1 for no player
// Returns the player in whose name to post a message to everybody on a side. Each of their machines shows it.
// He stays the same when control moves, so AIMSG_cancel finds the last message.
PlayerRef AIMSG_addresseeOf(const MatchTeam& team);

// For the display. Messages marked as handled are skipped.
bool AIMSG_hasMessage(int playerSlot, AiMessageType type);
void AIMSG_rewind();
AiMessage* AIMSG_nextActive(); // null after the last
void AIMSG_markHandled(AiMessage& message);
