// Injuries: their type and severity, and how many days they last. They can happen on the pitch, in simulated
// matches, and between the championship's matches.
#pragma once

#include "db/texts.h"

#include <optional>
#include <span>

namespace TM
{

struct InjuryRoll
{
    int kind = 0; // 1 to 4: the severity, in relation to other injuries of the type
    int daysOut = 0;
    int injuryClass = 0; // 0 to 8: the part of the body
    int injuryType = 0;  // 1 to 30
};

enum class InjuryChance
{
    ofMatch, // a chance of two per cent
    certain
};
// Draws whether and how the player is injured. Returns nothing if he isn't, or if injuries are switched off
// (OPTIONS/INJURIES).
std::optional<InjuryRoll> rollInjury(int rating, int position, InjuryChance chance);
// Determines the injury of a player who was hurt in a match, which has decided its kind and severity.
InjuryRoll rollMatchInjury(int matchKind, bool isKeeper, int severity);

int injuryKind(int rating); // Draws the severity. Better players are less likely to be badly hurt.
int injuryDaysOut(int injuryType, int kind);
int injuryClassOfType(int injuryType);             // -1 if there is no such type
TextId injuryName(int injuryType);                 // such as "Broken toe"; empty if there is no such type
int injurySeverityIndex(int injuryType, int kind); // 0 (no days lost) to 19 (half a year)

void recordInjury(int playerId, const InjuryRoll& injury);
// Injures up to three players of each of these teams.
void rollSquadInjuries(std::span<const int> teams);

} // namespace TM
