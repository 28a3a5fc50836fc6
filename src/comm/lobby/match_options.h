// The options of a match that two players agree on in the lobby, as they travel with a challenge.
#pragma once

#include "system/settings.h"

#include <array>
#include <optional>
#include <string>
#include <string_view>

namespace Comm
{

struct LobbyTournament
{
    int tournament = -1, round = -1, game = -1;

    bool isSet() const { return tournament != -1; }
};

struct LobbyMatchOptions
{
    // In the order of the values. Without the folder, the names are those in the challenge.
    static constexpr std::array kSettings = {
        VAR_name("OPTIONS/RANKED"),     VAR_name("OPTIONS/HALF_LENGTH"), VAR_name("OPTIONS/DIFFICULTY_LEVEL"),
        VAR_name("OPTIONS/GAME_SPEED"), VAR_name("OPTIONS/INJURIES"),    VAR_name("OPTIONS/BOOKINGS"),
        VAR_name("OPTIONS/FATIGUE"),    VAR_name("OPTIONS/OFFSIDE")};

    std::array<int, kSettings.size()> values{};
    LobbyTournament tournament;

    bool isRanked() const { return values[0] != 0; }

    static LobbyMatchOptions ofGame(const LobbyTournament& tournament);
    void applyToGame() const;

    std::string text() const; // lines TAG=value
    // Returns nothing if the text was cut short. Values beyond a setting's range are held to it.
    static std::optional<LobbyMatchOptions> parse(std::string_view text);

    void print() const;
};

} // namespace Comm
