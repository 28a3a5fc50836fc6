// Plays a song: its instruments one by one, then all together with room and echo.

#include "forge/forge.h"
#include "forge/song/song.h"

#include <numbers>

namespace Forge
{
namespace
{

constexpr int kRate = 22050;
constexpr double kRingsOn = 3.5; // seconds behind the last pattern

// `sound` must be at least as long as `mix`, whose length alone bounds the loop.
void addTo(Sound& mix, const Sound& sound, float left, float right)
{
    const float gains[] = {left, right};
    for (std::size_t channel = 0; channel < 2; ++channel)
        for (std::size_t i = 0; i < mix.length(); ++i)
            mix.channels[channel][i] += gains[channel] * sound.channels[channel][i];
}

// How far the bass drum pushes others back at each sample, from 0 to 1.
std::vector<float> followDrum(std::span<const DrumHit> hits, std::size_t length)
{
    constexpr float kRecovers = 0.11f; // seconds
    std::vector<float> depth(length);
    for (const DrumHit& hit : hits)
    {
        const auto begin = std::size_t(hit.time * kRate);
        // Half a second is enough: by then the depth has fallen to exp(-0.5 / 0.11), about 0.01.
        // Overlapping hits take the larger depth instead of a sum, so it stays within 1.
        for (std::size_t i = begin; i < std::min(begin + kRate / 2, length); ++i)
            depth[i] = std::max(depth[i], std::exp(-float(i - begin) / (kRecovers * kRate)));
    }
    return depth;
}

// Adds a ping-pong echo: each repetition comes from the other side and has lost some highs.
void addEcho(Sound& mix, const Sound& send, double delay)
{
    constexpr float kFeedback = 0.42f, kDamping = 0.45f;
    const auto distance = std::size_t(delay * kRate);
    // The copy is also the delay line: repetitions are added to it and read again later. So i has
    // to run upwards.
    Sound echo = send;
    std::array<float, 2> dull{};
    for (std::size_t i = distance; i < echo.length(); ++i)
        for (std::size_t channel = 0; channel < 2; ++channel)
        {
            const float back = echo.channels[1 - channel][i - distance];
            // A low-pass filter that goes 45% of the way to each new sample. The mix gets just its
            // output, as the direct sound is there already. Slow tones repeat at about 1, 0.42 and
            // 0.18 of their level.
            dull[channel] += (back - dull[channel]) * kDamping;
            echo.channels[channel][i] += kFeedback * dull[channel];
            mix.channels[channel][i] += dull[channel];
        }
}

// Brings the mix to the level that all songs have. A soft limiter keeps peaks from clipping.
SoundSample master(Sound mix)
{
    constexpr float kLevel = 0.165f; // -15.7 dB
    // Up to 0.6 nothing changes; above, tanh approaches 0.6 + 0.37 = 0.97, so the result fits 16
    // bits. A size of 0.97 becomes about 0.88.
    constexpr float kStraight = 0.6f, kRest = 0.37f;
    // Comes before the power is measured, so inaudible lows do not make a song quieter.
    cutLows(mix, 30);
    double power = 0;
    for (const std::vector<float>& channel : mix.channels)
        for (const float sample : channel)
            power += double(sample * sample);
    // The small addend keeps a silent mix from dividing by zero.
    const float gain = kLevel / float(std::sqrt(power / double(2 * mix.length())) + 1e-9);
    SoundSample sample{kRate, {}};
    for (const std::vector<float>& channel : mix.channels)
    {
        std::vector<std::int16_t>& out = sample.channels.emplace_back();
        for (const float value : channel)
        {
            float size = std::abs(value * gain);
            if (size > kStraight)
                size = kStraight + kRest * std::tanh((size - kStraight) / kRest);
            out.push_back(std::int16_t(std::lround(std::copysign(size, value) * 32767)));
        }
    }
    return sample;
}

// For songs that loop: what still sounds after the end is added to the start.
void foldEnd(Sound& mix, std::size_t length)
{
    for (std::vector<float>& channel : mix.channels)
    {
        for (std::size_t i = length; i < channel.size(); ++i)
            channel[i - length] += channel[i];
        channel.resize(length);
    }
}

} // namespace

// Sorts the notes and strokes of the whole song by instrument and drum, plays each once over its
// full length, and mixes the dry sound with echo and reverberation. Notes can thus ring on across
// the border of two patterns.
SoundSample playSong(const Song& song)
{
    const double seconds = song.seconds() + kRingsOn;
    std::map<std::string, std::vector<Note>> notes;
    std::map<std::string, std::vector<DrumHit>> hits;
    double begin = 0;
    for (const std::string& name : song.order)
    {
        const SongPattern& pattern = song.patterns.at(name);
        for (const SongPart& part : pattern.parts)
        {
            // A copy, because a pattern may come several times in the order, each time with
            // another begin.
            for (Note note : part.notes)
            {
                note.begin += begin;
                notes[part.instrument].push_back(note);
            }
            for (const auto& [drum, strokes] : part.hits)
                for (const DrumHit hit : strokes)
                    hits[drum].push_back({hit.time + begin, hit.level});
        }
        begin += pattern.seconds;
    }

    // All four sounds start silent and equally long, as addTo requires.
    Sound mix(kRate, seconds, 2), room = mix, echo = mix;
    SoundRandom random(song.name);
    Sound drums = mix;
    for (const auto& [drum, strokes] : hits)
        addDrumHits(drums, drum, strokes, song.drumTune, random);
    addTo(mix, drums, song.drumLevel, song.drumLevel);
    addTo(room, drums, song.drumLevel * song.drumRoom, song.drumLevel * song.drumRoom);

    // Without a kick, the lookup adds an empty entry and the depth stays 0. It must follow the
    // loop over the drums, which would otherwise meet that entry.
    const std::vector<float> kick = followDrum(hits["kick"], mix.length());
    for (const auto& [name, played] : notes)
    {
        const Instrument& instrument = song.instruments.at(name);
        // A generator of its own keeps an instrument's random numbers independent of how many the
        // others have used.
        SoundRandom own(song.name + name);
        Sound sound = playInstrument(instrument, played, seconds, kRate, own);
        for (std::vector<float>& channel : sound.channels)
            for (std::size_t i = 0; i < channel.size() && instrument.duck > 0; ++i)
                channel[i] *= 1 - instrument.duck * kick[i];
        // The squares of both sides add up to twice that of the level, so panning keeps the power:
        // 0 gives 1 and 1, full right gives 0 and 1.41.
        const float left = instrument.level * std::sqrt(1 - instrument.pan),
                    right = instrument.level * std::sqrt(1 + instrument.pan);
        addTo(mix, sound, left, right);
        addTo(room, sound, left * instrument.room, right * instrument.room);
        addTo(echo, sound, left * instrument.echo, right * instrument.echo);
    }
    // Three quarters of a beat: a beat of 0.5 seconds gives 0.375 seconds, or 8268 samples.
    addEcho(mix, echo, song.beat * 0.75);
    addReverberation(room, 1, song.room, false);
    addTo(mix, room, 1, 1);
    // Comes after echo and reverberation so that their ends are folded too, and before `master` so
    // that the level is measured on the final sound.
    if (song.loops)
        foldEnd(mix, std::size_t(song.seconds() * kRate));
    return master(std::move(mix));
}

} // namespace Forge
