// The order in which each side's kickers are proposed for a penalty shoot-out. People may change it in the
// menu, which hands the result to RULES_setShootoutKickers.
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
    using Order = std::array<int, kKickers>; // places in the team sheet; -1 for nobody

    static PKShootout& get();
    static void destroy(); // the next match gets a new one

    void enter(); // the next match is a shoot-out alone
    void leave();

    // Proposes the players on the pitch: the team's penalty taker first, then the best shots. Both teams must
    // be on the pitch.
    void orderTakers();
    void setOrder(int side, std::span<const int> places); // chosen by the user
    const Order& order(int side) const { return m_orders[std::size_t(side)]; }
    bool isUserOrder() const { return m_isUserOrder; }
    void clearUserOrder() { m_isUserOrder = false; }

    static bool isEligible(int side, int playerId); // on the pitch, and not sent off
    static std::optional<int> findPenaltyTaker(int side);

private:
    std::array<Order, 2> m_orders{};
    bool m_isUserOrder = false;
};

} // namespace TM
