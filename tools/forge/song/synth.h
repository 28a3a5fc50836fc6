// Instruments for made music: synthesisers and plucked strings that play notes, and a drum kit.
#pragma once

#include "forge/sound/crowd.h"
#include "forge/sound/sound_line.h"

namespace Forge
{

struct Note
{
    double begin, length; // seconds
    float pitch;          // Hz
    float level = 1;
    float open = 0; // octaves by which the instrument's filter is opened
};

// How an instrument sounds. Times are in seconds.
struct Instrument
{
    enum class Wave
    {
        sine,
        triangle,
        saw,
        square,
        organ, // a few even overtones
        string // plucked
    };
    Wave wave = Wave::saw;
    float attack = 0.005f, decay = 0.3f, sustain = 0.7f, release = 0.1f;
    float cutoff = 4000; // Hz, of the low-pass filter
    float sweep = 0;     // octaves by which the filter opens at a note's begin,
    float sweepTime = 0.2f;
    float resonance = 0.1f; // 0 to 0.95
    float wander = 0;       // octaves by which the filter moves up and down every eight seconds
    int voices = 1;         // that play each note, out of tune with each other
    float detune = 8;       // cents
    float vibrato = 0;      // cents
    float drive = 0;        // distorts all its notes together, as an amplifier does
    float tone = 0;         // Hz: a loudspeaker's low-pass behind it; 0 is off
    float level = 0.5f;
    float pan = 0;   // -1 left to 1 right
    float width = 0; // how far apart its voices stand
    float room = 0.15f, echo = 0;
    float duck = 0; // how far each bass drum pushes it back
    int octave = 3; // where chords and figures lie

    static Instrument read(SoundLine& line);
};

// Adds the notes with the instrument's own filters, but neither its level nor its place.
Sound playInstrument(const Instrument& instrument, std::span<const Note> notes, double seconds, int rate,
                     SoundRandom& random);

struct DrumHit
{
    double time;
    float level = 1;
};
// The names of the kit's drums, such as "kick".
std::span<const std::string_view> drumNames();
// `tune` makes the drums higher or lower. Throws Forge::Error for an unknown drum.
void addDrumHits(Sound& sound, std::string_view drum, std::span<const DrumHit> hits, float tune,
                 SoundRandom& random);

} // namespace Forge
