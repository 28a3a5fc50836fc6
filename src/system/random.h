// Random numbers that come out the same on every machine. Each generator is a small value that can be copied,
// compared and hashed with the state that owns it. A number below n is the remainder by n.
#pragma once

#include "system/state_hash.h"

#include <array>
#include <cstdint>

// Six words, words[5] counting the steps. A seed is added to words that keep small seeds apart.
struct RandomWords
{
    static constexpr std::array<std::uint32_t, 6> kUnseeded = {0xF22D0E56, 0x883126E9, 0xC624DD2F,
                                                               0x0702C49C, 0x9E353F7D, 0x6FDF3B64};
    std::array<std::uint32_t, 6> words = kUnseeded; // the state after seed(0)

    void seed(std::uint32_t seed);
    bool operator==(const RandomWords&) const = default;
};

struct Random16 : RandomWords
{
    int next(); // 0..65535
};

struct Random32 : RandomWords
{
    std::uint32_t next();
};

// For what needs no quality: shuffles and flickering lights.
struct Random15
{
    std::uint32_t state = 0;

    int next() // 0..32767
    {
        state = state * 214013 + 2531011;
        return int(state >> 16 & 32767);
    }
};

// The main thread's generators. The order of the 16-bit draws is part of a match: whoever draws from them
// without playing a part in it changes its course.
std::uint32_t RAND_next();
void RAND_seed(std::uint32_t seed);
int RAND_next16();
inline int RAND_percent() // 0..100, from the 16-bit generator
{
    return RAND_next16() % 101;
}
void RAND_seed16(std::uint32_t seed);
void RAND_seed16(const std::array<std::uint32_t, 6>& words); // linked machines take the host's
void RAND_addTo(StateHash& hash);                            // adds the state of both generators
