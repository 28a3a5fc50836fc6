// Injuries from tackles, and the tasks of a player who is hurt or knocked down.
#pragma once

#include "match/core/player.h"

#include <optional>

enum class InjurySeverity : std::uint8_t
{
    knock = 1,  // he is winded and plays on
    serious = 2 // he limps until he is replaced
};

inline constexpr int kLegInjury = 1; // as Injury::kind

struct Injury
{
    InjurySeverity severity = InjurySeverity::knock;
    int kind = kLegInjury; // 1 to 3; the championship names the injury by it
    int lengthClass = 1;   // 1 to 3; the championship counts the days out by it
};

// Draws whether a tackle hurts its victim. Keepers neither injure nor are injured, and nobody is hurt in his
// own defensive third.
std::optional<Injury> BODY_rollInjuryOnContact(const MatchPlayer& victim, const MatchPlayer& tackler);
// Applies the injury and puts the player into Task::waitInjured. Does nothing if injuries are switched off,
// he is injured already, or his team has had three serious injuries.
void BODY_injurePlayer(MatchPlayer& player, const Injury& injury);

// Starts Task::injuryStoppage: the player falls with this sequence of the bank, so that he ends at the
// heading (in turns).
void BODY_startKnockDown(MatchPlayer& player, std::uint32_t sequenceId, float heading);
