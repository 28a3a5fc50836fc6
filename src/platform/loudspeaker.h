// Where sound goes: the machine's loudspeakers, a file, or nowhere. Frames of 16-bit samples, the left
// channel first; of 4 channels the front before the back, of 6 the centre and the low one between.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>

class Loudspeaker
{
public:
    virtual ~Loudspeaker() = default; // closes it

    // Frames that have been heard, of those written.
    virtual std::uint64_t position() = 0;
    virtual void write(std::span<const std::int16_t> samples) = 0;
    // False for one that takes frames as fast as they come.
    virtual bool hasClock() const { return true; }
    // It was unplugged, or the system closed it: open another.
    virtual bool isLost() const { return false; }
};

// Null when there is none, or none that can be opened. The first call comes from the main thread.
std::unique_ptr<Loudspeaker> LOUDSPEAKER_open(int rate, int channels);
int LOUDSPEAKER_channels(); // the most that the machine's own have; 2 when nobody knows

std::unique_ptr<Loudspeaker> LOUDSPEAKER_silent(int rate, int channels);
// Null when the file cannot be written.
std::unique_ptr<Loudspeaker> LOUDSPEAKER_file(const std::string& path, int rate, int channels);

// The calling thread supplies a loudspeaker and is to run in time, as far as the system allows.
void LOUDSPEAKER_hurry();
// At the end of a thread that opened or supplied loudspeakers: frees what the system's library keeps for it.
void LOUDSPEAKER_endThread();
