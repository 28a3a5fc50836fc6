// What a session in the lobby tells about people, and what they say to it.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace Comm
{

// The numbers of a player's record in the ranking, by their places.
enum class LobbyFigure
{
    place = 1,
    wins = 2,
    losses = 3,
    draws = 4,
    streak = 5, // matches that ended alike
    disconnects = 6,
    opponentsPlace = 7, // on average
    points = 8,
    goalDifference = 9,
    streakKind = 10, // 'W', 'D' or 'L'
    goalsFor = 11,
    goalsAgainst = 12,
    matches = 14,
    unbeaten = 15 // matches since the last defeat
};

struct LobbyUserRecord
{
    static constexpr std::size_t kFigures = 16;

    std::string name, persona, room;
    std::uint32_t address = 0;
    std::int32_t first = 0, second = 0; // of a row of the ranking, as the lobby gives them
    std::array<std::int32_t, kFigures> figures{};
    bool isOwn = false;

    void readFigures(std::optional<std::string_view> text); // hexadecimal, joined by commas
    std::int32_t figure(LobbyFigure which) const { return figures[std::size_t(which)]; }
};

struct LobbyLine
{
    enum class Kind
    {
        room = 0,
        toThisPlayer = 1,
        ownToOne = 2, // what this player has said to one other comes back to him
        own = 3,
        announcement = 4
    };
    std::string sender, text;
    Kind kind = Kind::room;
};

} // namespace Comm
