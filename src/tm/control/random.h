// The competition's own random numbers, for results, injuries and draws. They are separate from those of the
// match, and seeded from the competition's definition, so that a season built again from it draws the same
// numbers in the same order.
#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace TM
{

enum class RandomStream
{
    results, // scores, shoot-outs, injuries and statistics
    draws,   // the order of the teams in a group
    seeding, // who meets whom in the championship
    world    // changes of players between matches, such as morale
};

class Random
{
public:
    static constexpr std::size_t kStreams = 6, kLimbs = 6;
    // The 16-bit digits of one large number, the most significant first.
    using Limbs = std::array<std::uint32_t, kLimbs>;

    static Random& get();

    void seed(std::span<const std::uint32_t, kStreams * kLimbs> seeds);
    std::uint32_t next(RandomStream stream); // returns 0 to 65535
    int below(int limit) { return int(next(RandomStream::results) % std::uint32_t(limit)); }

    int drawCount(RandomStream stream) const { return m_drawCounts[std::size_t(stream)]; }

private:
    std::array<int, kStreams> m_drawCounts{};
    std::array<Limbs, kStreams> m_streams{};
};

} // namespace TM
