// Instructions of the team management to single players, or to a whole team. While KVB_TACTICS_ENABLED is
// set, they limit from how far the computer's players shoot.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

struct InMatchTarget
{
    static constexpr std::size_t kShootingRange = 0; // in yards

    int playerId = 0; // 0 for the whole team
    int side = 0;
    std::string displayName;
    bool selected = false;         // the computer decides for him just now
    std::array<int, 12> slots{30}; // the instructions
};

void INMATCH_init();                  // the two teams, and nobody else
bool INMATCH_addPlayer(int playerId); // false for somebody who is not on the pitch
void INMATCH_addEverybody();          // at the start of a match; does nothing while the setting is off

// Selects the player's entry, and no other. Returns false if he has none.
bool INMATCH_selectPlayer(int playerId);
// Returns how far from the goal he may shoot, or nothing without an instruction.
std::optional<int> INMATCH_shootingRange(int playerId);
