// Where sound goes: the machine's loudspeakers, a file, or nowhere. A frame holds one 16-bit sample for each
// channel, left before right. With 4 channels, the front pair comes before the rear one; with 6, the centre
// and the bass channel lie between these pairs.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>

class Loudspeaker
{
public:
    virtual ~Loudspeaker() = default; // closes it

    // Returns how many of the written frames have been played.
    virtual std::uint64_t position() = 0;
    virtual void write(std::span<const std::int16_t> samples) = 0;
    // Returns false if it takes frames as fast as they come, as a file does.
    virtual bool hasClock() const { return true; }
    // Returns whether the device was unplugged or closed by the system. The owner should then open another
    // one.
    virtual bool isLost() const { return false; }
};

// Returns null if there is no sound device, or none that can be opened. The first call must come from the
// main thread.
std::unique_ptr<Loudspeaker> LOUDSPEAKER_open(int rate, int channels);
int LOUDSPEAKER_channels(); // the largest number that the machine's own loudspeakers support; 2 if unknown

std::unique_ptr<Loudspeaker> LOUDSPEAKER_silent(int rate, int channels);
// Returns null if the file can't be written.
std::unique_ptr<Loudspeaker> LOUDSPEAKER_file(const std::string& path, int rate, int channels);

// Raises the calling thread's priority as far as the system allows, for the thread that supplies a
// loudspeaker.
void LOUDSPEAKER_hurry();
// Frees what the audio library keeps for this thread. To be called at the end of each thread that opened or
// supplied a loudspeaker.
void LOUDSPEAKER_endThread();
