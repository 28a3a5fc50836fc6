// How tackles report to the referee, the statistics and the commentary.
#pragma once

#include "match/body/injuries.h"

// The values of these three are those that the events carry.
enum class TackleStyle : std::uint8_t
{
    sliding = 0,
    standing = 4
};
enum class TackleOutcome : std::uint8_t
{
    missed = 1,
    moveEnded = 5,
    ballWon = 6
};
// What a tackle did to the opponent.
enum class KnockDown : std::uint8_t
{
    none,
    stumble,
    fall,
    injury
};

// The other player may be none in these three.
void AI_postTackleAttempt(const MatchPlayer& tackler, PlayerRef other, TackleStyle style);
// Reports a tackle that was no foul, and enters it in the statistics.
void AI_postTackleOutcome(const MatchPlayer& tackler, PlayerRef other, TackleOutcome outcome,
                          KnockDown knockDown = KnockDown::none);
void AI_postTackleEscape(const MatchPlayer& tackler, PlayerRef other);

// Reports a contact to the referee, who may stop play inside the call, and injures the victim if an injury is
// given. A `blatant` contact is a foul from any side; another one only from behind.
void AI_postFoulEvents(const MatchPlayer& offender, MatchPlayer& victim, bool blatant,
                       std::optional<Injury> injury = {}, KnockDown knockDown = KnockDown::none);
// Reports that the player has taken the ball into his hands.
void AI_postKeeperCatch(const MatchPlayer& player);
