// The players' options: all settings whose names begin with "OPTIONS/", as one text "KEY=value&KEY=value" for
// menus, profiles and recordings, and back.
#pragma once

#include "shell/requests/arguments.h"

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

// Called when options have changed that the running competition shall take over.
inline std::function<void()> gStoreMatchOptions = [] {};

// The source of settings that belong to another player, whose linked match this one plays in.
constexpr std::string_view kHostOfLinkedGame = "the host of the linked game";

class Options
{
public:
    static constexpr std::size_t kLongestText = 4095;

    static Options& Get();

    // All options, sorted by name. Those that would make the text longer than kLongestText are left out, with
    // a message.
    const std::string& BuildOptionsString();
    // Only those that belong to a player: neither the picture's, which belong to the machine, nor those that
    // a competition or a match sets for itself. What the command line, a competition, a linked game's host or
    // a challenge overrides is taken from `before`.
    std::string BuildProfileString(std::string_view before);

    // Each sets OPTIONS/NAME and holds the value to the setting's range.
    void ApplyOptionsString(std::string_view text);
    void ApplyProfileString(std::string_view text); // ignores what does not belong to a player
    void ApplyOptionsList(const FeArgs& arguments); // of "game_options"

    // A match over a network changes some options for its time. Until the player's are restored, profiles
    // keep them as they were. Only the first restore after a save counts.
    void SaveOnlineOptions();
    void RestoreOnlineOptions();

    // A competition has its own difficulty, half length, injuries and suspensions. Until the player's are
    // restored, profiles keep them as they were.
    void SaveMatchOptions(); // does nothing while some are saved
    void RestoreMatchOptions();

private:
    using Saved = std::optional<std::vector<std::pair<std::string, std::string>>>; // names and values
    static Saved SaveOptions(std::span<const std::string_view> names);
    static void RestoreOptions(Saved& saved);

    std::string m_text;
    Saved m_online, m_match;
};
