// Injuries: which one, how bad, and for how many days. They come from the pitch, from simulated matches and
// from the days between the championship's matches.
#pragma once

#include "db/texts.h"

#include <optional>
#include <span>

namespace TM
{

struct InjuryRoll
{
    int kind = 0; // 1 to 4: how bad it is for one of its type
    int daysOut = 0;
    int injuryClass = 0; // 0 to 8: the part of the body
    int injuryType = 0;  // 1 to 30
};

enum class InjuryChance
{
    ofMatch, // two in a hundred
    certain
};
// Returns nothing when the player stays sound, as always when injuries are switched off (OPTIONS/INJURIES).
std::optional<InjuryRoll> rollInjury(int rating, int position, InjuryChance chance);
// An injury that was seen on the pitch, where its kind and severity were decided.
InjuryRoll rollMatchInjury(int matchKind, bool isKeeper, int severity);

int injuryKind(int rating); // draws it: the better a player, the less often he is badly hurt
int injuryDaysOut(int injuryType, int kind);
int injuryClassOfType(int injuryType);             // -1 for none
TextId injuryName(int injuryType);                 // such as "Broken toe"; an empty text for none
int injurySeverityIndex(int injuryType, int kind); // 0 (no day lost) to 19 (half a year)

void recordInjury(int playerId, const InjuryRoll& injury);
// Hurts up to three players of each of these teams.
void rollSquadInjuries(std::span<const int> teams);

} // namespace TM
