// Fouls: whether a contact is one, how it is punished, and the free kick or penalty that follows.
// The tackling code reports each contact with GameEvent::foulContact; the verdict goes into match().foul.
#pragma once

#include "match/core/events.h"

struct FoulRecord;

void RULES_resetFouls(); // when a period starts
void RULES_clearFoul();  // when the restart is ready

// Lets play go on, starts watching for an advantage, or awards the foul at once.
void RULES_judgeFoul(const ContactEvent& contact);
// Shows at once that the foul's victim is badly hurt, if he is. For fouls without a stoppage, after which the
// flow would show it.
void RULES_announceInjury(const FoulRecord& foul);
// Adds the foul to the match's statistics. They leave out fouls after which play went on, but for those that
// bring a card.
void RULES_countFoul(const FoulRecord& foul);
// Stops play for the recorded foul.
void RULES_awardFoul();

// Tells whether the point lies in the third of the pitch that the player's team attacks.
bool RULES_isInAttackingZone(const MatchPlayer& player, Vector3 point);
