// Random numbers that are the same on every machine. Each generator is a small value that can be copied,
// compared and hashed together with the state that owns it. Numbers below n are made with the remainder.
#pragma once

#include "system/state_hash.h"

#include <array>
#include <cstdint>

// The generator's state: six words, of which words[5] counts the steps. Seeding adds the seed to constants,
// so that similar seeds give different sequences.
struct RandomWords
{
    static constexpr std::array<std::uint32_t, 6> kUnseeded = {0xF22D0E56, 0x883126E9, 0xC624DD2F,
                                                               0x0702C49C, 0x9E353F7D, 0x6FDF3B64};
    std::array<std::uint32_t, 6> words = kUnseeded; // as after seed(0)

    void seed(std::uint32_t seed);
    bool operator==(const RandomWords&) const = default;
};

struct Random16 : RandomWords
{
    int next(); // returns 0 to 65535
};

struct Random32 : RandomWords
{
    std::uint32_t next();
};

// A simple generator for uses without demands, such as shuffles and flickering lights.
struct Random15
{
    std::uint32_t state = 0;

    int next() // returns 0 to 32767
    {
        state = state * 214013 + 2531011;
        return int(state >> 16 & 32767);
    }
};

// The main thread's generators. The order of draws from the 16-bit one is part of a match, so only code that
// belongs to the simulation may use it: any other draw would change the match.
std::uint32_t RAND_next();
void RAND_seed(std::uint32_t seed);
int RAND_next16();
inline int RAND_percent() // returns 0 to 100, from the 16-bit generator
{
    return RAND_next16() % 101;
}
void RAND_seed16(std::uint32_t seed);
void RAND_seed16(const std::array<std::uint32_t, 6>& words); // linked machines take over the host's state
void RAND_addTo(StateHash& hash);                            // adds the state of both generators
