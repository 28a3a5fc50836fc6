// The whole game without a picture, which meets another one in the lobby by itself, plays the match by random
// presses and reports it.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

namespace Lab
{

// Lies in memory that the game shares with the process that watches it.
struct LobbyGameReport
{
    std::atomic<int> steps, period; // of the match
    std::atomic<bool> ended;
    std::array<int, 2> goals;
    std::uint64_t hash; // MATCH_hash when the result stood
    // Set before the game starts: whether the player closes the window in the menus after the match, and not
    // over its result.
    bool closesInMenus;
};

// Ends the process. The settings name the lobby and the account.
[[noreturn]] void runLobbyGame(std::vector<std::string> settings, std::uint32_t seed,
                               LobbyGameReport& report);

} // namespace Lab
