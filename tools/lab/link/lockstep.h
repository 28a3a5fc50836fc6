// Linked machines without a network: processes that hand each other their input through shared memory and
// play as fast as the processor can. After every step they compare each state of the match, so that the first
// difference names its place.
#pragma once

#include "input/frame.h"

#include <array>
#include <atomic>

namespace Lab
{

struct Lockstep // lies in memory that all machines share
{
    static constexpr std::size_t kFrames = 64, kStates = 64;

    struct Frame
    {
        InputFrame input;
        std::array<std::array<std::uint64_t, kStates>, kMachines> states; // as MATCH_hashStates gives them
    };
    std::array<std::atomic<int>, kMachines> written; // frames of each machine so far
    std::array<Frame, kFrames> frames;               // the last ones
    std::atomic<std::size_t> settingsLength;
    std::array<char, 65536> settings; // of machine 0, by which all play
    std::atomic<bool> over;
};

// Plays a match on this machine and ends the process.
[[noreturn]] void playInLockstep(int machine, int machines, Lockstep& lockstep);

} // namespace Lab
