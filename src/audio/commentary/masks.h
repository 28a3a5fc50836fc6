// Computes the masks that describe the situation of the match. The speech system selects a recording by them.
// mask_bits.h names their bits.
#pragma once

#include "audio/commentary/mask_bits.h"
#include "match/core/match.h"

#include <array>

// Score and time.
std::uint32_t COMMENTARY_scoreMask();
std::uint32_t COMMENTARY_teamGoalsMask(int team);
std::uint32_t COMMENTARY_goalDifferenceMask(int team);
std::uint32_t COMMENTARY_timeMask();

// Teams and players.
std::uint32_t COMMENTARY_playersOnPitchMask(int team);
std::uint32_t COMMENTARY_sideMask(bool byHome, bool ownGoal);
std::uint32_t COMMENTARY_matchUpMask();
std::uint32_t COMMENTARY_playerGoalsMask(const MatchPlayer& player);
std::uint32_t COMMENTARY_playerCountClass(const MatchPlayer& player); // his position
std::uint32_t COMMENTARY_playerAreaMask(const MatchPlayer& player);
std::uint32_t COMMENTARY_kickFlagClassA(); // direction of the last shot
std::uint32_t COMMENTARY_kickFlagClassB(); // distance and angle from which the last shot was taken
std::uint32_t COMMENTARY_teamChancesMask(int team);
std::uint32_t COMMENTARY_playerChancesMask(const MatchPlayer& player);
bool COMMENTARY_isRunOfPlayRole(const MatchPlayer& player);

// The ball and what led to the shot.
std::uint32_t COMMENTARY_ballFlightMask();
std::uint32_t COMMENTARY_goalMouthMask();
std::uint32_t COMMENTARY_shotContextMask(const MatchPlayer& player);
std::uint32_t COMMENTARY_playerContextMask(const MatchPlayer& player);

// Weather and stadium.
std::uint32_t COMMENTARY_weatherMask();
std::uint32_t COMMENTARY_stadiumMask();
std::uint32_t COMMENTARY_lightingMask();

// The masks of one moment, by their kind. A call takes those that its arguments need.
class MaskSet
{
public:
    std::uint32_t& operator[](SpeechMask mask) { return m_masks[std::size_t(mask)]; }
    std::uint32_t operator[](SpeechMask mask) const { return m_masks[std::size_t(mask)]; }
    void say(SpeechEvent event) const;

private:
    std::array<std::uint32_t, std::size_t(SpeechMask::scene) + 1> m_masks{};
};

// Computes all masks that lines about a goal use. After an own goal, `scorer` is the player who put the ball
// into his own net.
MaskSet COMMENTARY_buildMomentContext(const MatchPlayer& scorer, bool byHome, bool ownGoal);
