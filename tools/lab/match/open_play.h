// Stand-in: waits for the players' own passes, shots, tackles and saves.
// Plays the ball in open play, so that the rules have something to judge: the nearest player of each side
// runs to the ball, and whoever reaches it passes, shoots, clears or is fouled. Restarts are left to the
// match.
#pragma once

#include "match/core/refs.h"
#include "system/random.h"
#include "system/vector.h"

namespace Lab
{

class OpenPlay
{
public:
    // Has its own random numbers, so that it takes none of the match's.
    explicit OpenPlay(std::uint32_t seed) { m_random.seed(seed); }
    void update(); // after each step

private:
    float draw(float low, float high);
    bool happens(int percent);

    void callSubstitute();
    void playBall(MatchPlayer& player, PlayerRef opponent);
    void foul(MatchPlayer& victim, MatchPlayer& offender);
    void shoot(MatchPlayer& player, float goalZ);
    void clear(MatchPlayer& player);
    void pass(MatchPlayer& player, float goalZ);

    Random32 m_random;
    int m_nextKickFrame = 0;
    int m_nextSubstitutionFrame = 1500;
};

} // namespace Lab
