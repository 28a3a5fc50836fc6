// What a player changes in the teams for good: squads and numbers, formations and tactics, takers of kicks.
//
// Main thread only.
#pragma once

#include <cstddef>
#include <vector>

namespace Quor
{

// Call it after such a change. The next GUI::GUIO::SaveChanges writes the squads.
void MarkSquadsChanged();

// A competition changes the same tables for itself. It keeps the player's squads first, and until they are
// brought back, saving writes the kept ones.
void KeepSquads();      // does nothing while some are kept
void BringBackSquads(); // does nothing when none are kept

// Gives up the player's squads for those of the game. A running competition keeps its own.
void UseOriginalSquads();

// A copy of the squads while a player edits them, so that cancelling brings them back.
struct StoredSquadChangeList
{
    bool saved = false;
    std::vector<std::byte> links; // the table "teamplayerlinks"
};
struct SavedSquads
{
    static StoredSquadChangeList& Get();
    static void Save();
    static void Restore(); // only once after each Save
};

} // namespace Quor
