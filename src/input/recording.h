// Input frames in a file: a recorded session can be played again, step by step the same. For tests and for
// faults that are hard to catch.
//
// The file is little-endian: 8 bytes "VornInp1", u32 seed of the random numbers, then for each frame
//     u64  a bit for each of the frame's 58 words that differs from the frame before (at first all 0)
//     u32  those words, in order
//     u16  check sum of all this from the file's start, other check sums left out (crc16.h)
#pragma once

#include "input/frame.h"

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

// Writes every frame that the input system takes from now on. False, with a message, when the file cannot be
// written.
bool RECORDING_record(const std::string& path, std::uint32_t seed);
void RECORDING_stop();

// Gives the file's frames to the input system in place of this machine's devices, which take over again at
// its end. Returns the seed; nothing, with a message, for a file that is missing or damaged. Of a file that
// ends within a frame, as after a crash, the whole frames count.
std::optional<std::uint32_t> RECORDING_play(const std::string& path);

// Whether input is being recorded or played. What comes from other threads must take no input frames then, or
// the session would go on differently each time.
bool RECORDING_isActive();

// A file in memory, checked as a whole; then its frames one after another.
class InputRecording
{
public:
    static std::optional<InputRecording> open(std::string bytes, std::string_view name);

    std::uint32_t seed() const { return m_seed; }
    std::size_t frameCount() const { return m_count; }
    std::optional<InputFrame> next(); // nothing behind the last

private:
    std::string m_bytes;
    std::size_t m_position = 0, m_count = 0;
    std::uint32_t m_seed = 0;
    InputFrame m_frame{};
};
