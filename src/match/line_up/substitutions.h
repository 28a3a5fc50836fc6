// Substitutions and swaps of position. The menus and the computer's manager ask for them at any time; a
// substitution is carried out at the next stoppage. Players are named by their database ids.
#pragma once

#include "system/state_hash.h"

#include <array>
#include <optional>

// How the player takes being called off, which the flow shows as a cut-scene.
enum class SwapReaction : std::uint8_t
{
    none,
    protest, // he stays on until the next stoppage
    farewell
};

// A substitution that was asked for and is not carried out yet.
struct SwapRecord
{
    bool inUse = false;
    bool delayed = false; // the player has protested once, and leaves at the next stoppage
    int team = 0;
    int outId = 0, inId = 0;
    SwapReaction reaction = SwapReaction::none;

    void addTo(StateHash& hash) const { hash.add(inUse, delayed, team, outId, inId, reaction); }
};

struct Substitutions
{
    std::array<SwapRecord, 20> records{};
    std::array<int, 2> remaining{3, 3}; // by team; pending ones are already taken off
    bool considered = false;            // in this stoppage: a player who has protested stays until the next

    void addTo(StateHash& hash) const { hash.add(records, remaining, considered); }
};

void SUBST_reset();
int SUBST_getRemaining(int team);
bool SUBST_hasPending();
// Return null if every record is in use, and if no pending substitution involves the player.
SwapRecord* SUBST_findFreeRecord();
SwapRecord* SUBST_findSwap(int team, int id);
std::optional<int> SUBST_getSwapPartner(int team, int id);
bool SUBST_isSwapPair(int team, int firstId, int secondId);
// Tells whether the player has been substituted and cannot come back.
bool SUBST_isUnavailableUnswapped(int id, int team);
// Tells whether the player sits on the bench and has neither left the pitch nor been called on.
bool SUBST_canComeOn(int team, int id);

// Two players on the pitch exchange their positions at once; otherwise a substitution is noted. Returns false
// if the team has none left, neither player is on the pitch, or one of them cannot be substituted.
bool SUBST_swapPlayers(int team, int firstId, int secondId);
// Withdraws the player's pending substitution. Returns how many the team then has left, or 0 if there was
// none.
int SUBST_cancelSwap(int id, int team);
// A team without people calls for a substitute for each of its injured players.
void SUBST_replaceInjured(int team);

// The flow calls these two, in this order, when the ball has left the pitch.
void SUBST_rollReactions();
void SUBST_performPending();
// Does both before a restart, for what was asked for since the last one: after goals and fouls, and where the
// flow has not done it.
void SUBST_performAtStoppage();
// Carries out at the start of a period what was asked for in the break. No player reacts.
void SUBST_performAtPeriodStart();
