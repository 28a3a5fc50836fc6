// A match between two squads picked from a pool of stars, player by player. A user picks for his side, the
// computer for the other or for both, and who is picked is gone for both. The squads become two teams of the
// database until the match is over.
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
    static constexpr int kFirstTeam = 400000; // the home side's id; the away side's follows
    static constexpr std::size_t kPicks = 16, kStarters = 11, kPools = 8;

    static DreamMatch& get();
    static void destroy();

    struct Pick
    {
        int playerId = 0;
        std::size_t pool = 0; // by position; kPools for a substitute
    };
    struct Drawn
    {
        int playerId;
        std::size_t slot;
    };
    void humanPick(int playerId, int side, std::size_t slot);
    enum class Order
    {
        byGroup, // the best-known positions first
        bySlot   // starters first, then the bench, leaving out what the user has filled
    };
    // The computer's pick with this number, from 0. Nothing when all its places are taken.
    std::optional<Drawn> drawPick(int number, int side, Order order);
    bool isFree(int playerId) const;
    const std::array<Pick, kPicks>& picks(int side) const { return m_picks[std::size_t(side)]; }
    bool isComplete() const; // both sides have all their players

    // What a place in the squad wants: a position, or on the bench also anybody but a goalkeeper
    // (`substitute`).
    static DB::PositionClass positionOfSlot(std::size_t slot);

    void buildSquads(); // makes the teams and their sheets, and sets the mode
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
    int bestFreePlayer(std::size_t pool) const; // 0 for none
    Places& placesFor(int number, int side, Order order);

    bool m_prepared = false;
    std::array<std::array<Pick, kPicks>, 2> m_picks{};
    std::array<std::vector<int>, kPools> m_pools;
    std::array<OpenPlaces, 2> m_open;
};

} // namespace TM
