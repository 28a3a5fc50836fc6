// Synthesises crowds person by person: each has a voice, a distance and a reaction time of his own. Filtered
// noise with the same spectrum would sound like the sea.
#pragma once

#include "forge/sound/sound_random.h"

#include <span>
#include <string_view>
#include <vector>

namespace Forge
{

// A sound while it is made: samples of about -1 to 1, a channel each.
struct Sound
{
    int rate = 22050;
    std::vector<std::vector<float>> channels;

    Sound(int sampleRate, double seconds, std::size_t channelCount)
        : rate(sampleRate), channels(channelCount, std::vector<float>(std::size_t(seconds * sampleRate)))
    {
    }
    std::size_t length() const { return channels[0].size(); }
};

// The first three formants in Hz. The fourth is the same for all vowels.
using Vowel = std::array<float, 3>;
Vowel vowelOf(char letter); // "aeiou"

// What one person utters in one go.
struct Breath
{
    float begin, length; // seconds
    float pitch[3];      // Hz at its start, its middle and its end
    Vowel from, to;      // glides between these
    float effort = 0.5f; // 0 talks, 1 roars: brighter
    float level = 1;
    float attack = 0.05f, release = 0.15f;
};

// What a crowd does as one. Times in seconds, pitches in Hz for a man of middle height, shifts in semitones.
struct CrowdPart
{
    enum class Mood
    {
        talk,  // phrases, murmurs and pauses, for as long as the sample lasts
        cheer, // breaths that rise and fall, each weaker
        groan, // one breath that falls
        boo,   // several low breaths
        sing   // the notes of a tune
    };
    Mood mood = Mood::talk;
    int people = 160;
    float pitch = 160;
    float begin = 0, length = 0; // 0: to the end of the sample
    float reaction = 0.25f;      // the median time until a person joins in
    float effort = 0.3f;
    float level = 1;
    float near = 0.03f; // how near the nearest are, of the stadium's depth
    float shouts = 0;   // single people near by, a second
};
void addCrowd(Sound& sound, const CrowdPart& part, SoundRandom& random);

// One note or rest of a tune. Everybody sings it a little late and a little off.
struct SungNote
{
    float begin, length; // seconds
    float pitch;         // Hz; 0 is silence
    char vowel = 'o';
};
void addSingers(Sound& sound, const CrowdPart& part, std::span<const SungNote> notes, SoundRandom& random);

// Fans who whistle through their fingers, or birds.
struct WhistlerPart
{
    int people = 50;
    float pitch = 2300;          // Hz
    float begin = 0, length = 0; // 0: to the end of the sample
    float level = 1;
};
void addWhistlers(Sound& sound, const WhistlerPart& part, SoundRandom& random);
// A brass band plays the notes in octaves.
void addBand(Sound& sound, std::span<const SungNote> notes, float level, SoundRandom& random);

// Applause: everybody claps at a rate of his own, begins when he likes and stops when he has had enough.
struct ClapPart
{
    int people = 300;
    float begin = 0, length = 0; // until about half have stopped; 0: to the end of the sample
    float reaction = 0.3f;
    float level = 1;
    float rate = 4;               // claps a second
    float low = 800, high = 2800; // Hz: everybody's hands ring somewhere between
};
void addApplause(Sound& sound, const ClapPart& part, SoundRandom& random);
// All clap at once.
void addClap(Sound& sound, const ClapPart& part, float time, SoundRandom& random);

// A drum in the stands.
void addDrum(Sound& sound, float time, float pitch, float level, float decay);

// Adds the stadium's reverberation. `wet` is its share of the sound, and it decays by 60 dB in `seconds`. In
// a sound that loops, the reverberation of its end is heard at its start.
void addReverberation(Sound& sound, float wet, float seconds, bool loops);
void cutLows(Sound& sound, float frequency);

} // namespace Forge
