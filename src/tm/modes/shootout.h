// The order of each side's kickers in a penalty shoot-out. The computer proposes it, and people can change it
// in a menu, which passes the result to RULES_setShootoutKickers().
#pragma once

#include <array>
#include <optional>
#include <span>

namespace TM
{

class PKShootout
{
public:
    static constexpr std::size_t kKickers = 11;
    using Order = std::array<int, kKickers>; // places in the team sheet; -1 is an empty place

    static PKShootout& get();
    static void destroy(); // to be called after a match, so that the next one has a new order

    void enter(); // makes the next match a shoot-out only
    void leave();

    // Proposes an order of the players on the pitch: first the team's penalty taker, then by shooting skill.
    // Both teams must be on the pitch.
    void orderTakers();
    void setOrder(int side, std::span<const int> places); // the order that the user has chosen
    const Order& order(int side) const { return m_orders[side]; }
    bool isUserOrder() const { return m_isUserOrder; }
    void clearUserOrder() { m_isUserOrder = false; }

    static bool isEligible(int side, int playerId); // whether he is on the pitch and wasn't sent off
    static std::optional<int> findPenaltyTaker(int side);

private:
    std::array<Order, 2> m_orders{};
    bool m_isUserOrder = false;
};

} // namespace TM
