// A match between two squads that are picked from a pool of stars, player by player. The user picks for his
// side, the computer for the other side or for both; a player can be picked only once. For the match, the
// squads become two teams of the database.
#pragma once

#include "db/rating.h"

#include <array>
#include <optional>
#include <vector>

namespace TM
{

class DreamMatch
{
public:
    static constexpr int kFirstTeam = 400000; // id of the home side; the away side has the next one
    static constexpr std::size_t kPicks = 16, kStarters = 11, kPools = 8;

    static DreamMatch& get();
    static void destroy();

    struct Pick
    {
        int playerId = 0;
        std::size_t pool = 0; // the pools are ordered by position; kPools stands for a substitute
    };
    struct Drawn
    {
        int playerId;
        std::size_t slot;
    };
    void humanPick(int playerId, int side, std::size_t slot);
    enum class Order
    {
        byGroup, // the most popular positions first
        bySlot   // first the starters, then the bench, without the places that the user has filled
    };
    // Returns the computer's pick with this number, counted from 0, or nothing if all its places are taken.
    std::optional<Drawn> drawPick(int number, int side, Order order);
    bool isFree(int playerId) const;
    const std::array<Pick, kPicks>& picks(int side) const { return m_picks[side]; }
    bool isComplete() const; // both sides have all their players

    // Returns the position that a place in the squad requires; `substitute` stands for any outfield player.
    static DB::PositionClass positionOfSlot(std::size_t slot);

    void buildSquads(); // creates the two teams and their team sheets, and sets the mode
    static void removeTeams();

private:
    struct Place
    {
        std::size_t pool, slot;
    };
    using Places = std::vector<Place>;
    struct OpenPlaces
    {
        std::array<Places, 4> groups;
        Places starters, substitutes;
    };

    void prepare();
    void removePick(int playerId);
    int bestFreePlayer(std::size_t pool) const; // the player's id, or 0 if there is none
    Places& placesFor(int number, int side, Order order);

    bool m_prepared = false;
    std::array<std::array<Pick, kPicks>, 2> m_picks{};
    std::array<std::vector<int>, kPools> m_pools;
    std::array<OpenPlaces, 2> m_open;
};

} // namespace TM
