#include "forge/song/synth.h"

#include "forge/forge.h"

#include <numbers>

namespace Forge
{
namespace
{

constexpr float kTurn = 2 * std::numbers::pi_v<float>;
constexpr std::size_t kTable = 2048;
using WaveTable = std::array<float, kTable + 1>; // the last sample is the first again

float overtoneOf(Instrument::Wave wave, int number)
{
    const auto n = float(number);
    const bool isOdd = number % 2 == 1;
    switch (wave)
    {
    case Instrument::Wave::triangle:
        return isOdd ? (number % 4 == 1 ? 0.81f : -0.81f) / (n * n) : 0;
    case Instrument::Wave::saw:
        return 0.55f / n;
    case Instrument::Wave::square:
        return isOdd ? 0.8f / n : 0;
    case Instrument::Wave::organ:
        return number == 1 ? 0.6f : number == 2 ? 0.35f : number == 4 ? 0.2f : number == 8 ? 0.08f : 0;
    default:
        return number == 1 ? 1 : 0;
    }
}

// Returns one period of the wave, with only those overtones that don't alias at this pitch.
std::shared_ptr<const WaveTable> findWave(Instrument::Wave wave, float pitch, int rate)
{
    static std::mutex s_lock;
    static std::map<std::pair<Instrument::Wave, int>, std::shared_ptr<const WaveTable>> s_waves;
    constexpr float kHighest = 0.46f; // of the rate; leaves room for detuned voices
    const int overtones = std::clamp(int(float(rate) * kHighest / pitch), 1, int(kTable) / 4);
    const std::lock_guard guard(s_lock);
    std::shared_ptr<const WaveTable>& known = s_waves[{wave, overtones}];
    if (!known)
    {
        WaveTable table{};
        for (int number = 1; number <= overtones; ++number)
            if (const float level = overtoneOf(wave, number); level != 0)
                for (std::size_t i = 0; i < kTable; ++i)
                    table[i] += level * std::sin(kTurn * float(i * std::size_t(number) % kTable) / kTable);
        table[kTable] = table[0];
        known = std::make_shared<const WaveTable>(table);
    }
    return known;
}

class Oscillator
{
public:
    Oscillator(const WaveTable& wave, float phase) : m_wave(wave), m_phase(phase) {}
    float next(float step) // turns a sample
    {
        m_phase += step;
        m_phase -= std::floor(m_phase);
        const float place = m_phase * kTable;
        const auto i = std::min(std::size_t(place), kTable - 1);
        return std::lerp(m_wave[i], m_wave[i + 1], place - float(i));
    }

private:
    const WaveTable& m_wave;
    float m_phase;
};

// A low-pass with resonance whose cutoff can move without clicks.
class LowPass
{
public:
    void set(float cutoff, float resonance, int rate)
    {
        const float g = std::tan(std::numbers::pi_v<float> * std::clamp(cutoff / float(rate), 0.001f, 0.45f));
        m_damping = 2 - 2 * resonance;
        m_a1 = 1 / (1 + g * (g + m_damping));
        m_a2 = g * m_a1;
        m_a3 = g * m_a2;
    }
    float next(float in)
    {
        const float v3 = in - m_second;
        const float band = m_a1 * m_first + m_a2 * v3, low = m_second + m_a2 * m_first + m_a3 * v3;
        m_first = 2 * band - m_first;
        m_second = 2 * low - m_second;
        return low;
    }

private:
    float m_damping = 2, m_a1 = 0, m_a2 = 0, m_a3 = 0, m_first = 0, m_second = 0;
};

// How loud a note is, from its begin until it has died away.
class Envelope
{
public:
    Envelope(const Instrument& instrument, double length, int rate)
        : m_instrument(instrument), m_length(float(length)), m_rate(float(rate))
    {
    }
    std::size_t samples() const { return std::size_t((m_length + 5 * m_instrument.release) * m_rate); }
    float at(std::size_t sample) const
    {
        const float time = float(sample) / m_rate, held = std::min(time, m_length);
        const float rise = std::min(held / m_instrument.attack, 1.0f);
        const float fall = std::max(held - m_instrument.attack, 0.0f) / m_instrument.decay;
        const float level = rise * (m_instrument.sustain + (1 - m_instrument.sustain) * std::exp(-fall));
        return time <= m_length ? level : level * std::exp((m_length - time) / m_instrument.release);
    }

private:
    const Instrument& m_instrument;
    const float m_length, m_rate;
};

// A plucked string: noise in a feedback delay line with a low-pass. Interpolation between samples makes up
// the fractional part of the delay, so that the pitch is exact.
class PluckedString
{
public:
    PluckedString(float pitch, int rate, float brightness, SoundRandom& random)
    {
        const float length = float(rate) / pitch - 0.5f; // the mean of two samples takes half a one
        m_loop.resize(std::max(std::size_t(length), std::size_t(2)));
        m_share = std::clamp(length - float(m_loop.size()), 0.0f, 1.0f);
        float smooth = 0;
        for (float& sample : m_loop)
            sample = smooth += (random.between(-1, 1) - smooth) * brightness;
        m_loss = std::pow(0.001f, 1 / (pitch * std::clamp(900 / pitch, 0.8f, 5.0f)));
    }
    float next()
    {
        const float now = m_loop[m_place];
        const float shifted = std::lerp(now, m_before, m_share);
        m_before = now;
        const float out = 0.5f * (shifted + m_last) * m_loss;
        m_last = shifted;
        m_loop[m_place] = out;
        m_place = (m_place + 1) % m_loop.size();
        return out * 1.6f;
    }

private:
    std::vector<float> m_loop;
    std::size_t m_place = 0;
    float m_before = 0, m_last = 0, m_share = 0, m_loss = 1;
};

void addNote(Sound& sound, const Instrument& instrument, const Note& note, SoundRandom& random)
{
    constexpr std::size_t kControl = 32; // samples between two changes of the filter
    constexpr float kVibrato = 5.5f, kWanderSeconds = 8;
    const Envelope envelope(instrument, note.length, sound.rate);
    const auto begin = std::size_t(note.begin * sound.rate);
    const std::size_t end = std::min(begin + envelope.samples(), sound.length());
    const int voices = instrument.voices;
    for (int voice = 0; voice < voices; ++voice)
    {
        const float side = voices > 1 ? 2 * float(voice) / float(voices - 1) - 1 : 0;
        const float pitch = note.pitch * std::exp2(side * instrument.detune / 1200);
        const float level = note.level / std::sqrt(float(voices));
        // Equal power; the voices of the middle stand in the middle.
        const float angle = (side * instrument.width + 1) * std::numbers::pi_v<float> / 4;
        const float left = level * std::cos(angle) * std::numbers::sqrt2_v<float>,
                    right = level * std::sin(angle) * std::numbers::sqrt2_v<float>;
        const bool isString = instrument.wave == Instrument::Wave::string;
        const auto wave = findWave(isString ? Instrument::Wave::sine : instrument.wave, pitch, sound.rate);
        Oscillator oscillator(*wave, random.between(0, 1));
        std::unique_ptr<PluckedString> string;
        if (isString)
            string = std::make_unique<PluckedString>(pitch, sound.rate, 0.75f, random);
        LowPass filter;
        float step = pitch / float(sound.rate);
        for (std::size_t i = begin; i < end; ++i)
        {
            const std::size_t since = i - begin;
            if (since % kControl == 0)
            {
                const float time = float(since) / float(sound.rate), all = float(i) / float(sound.rate);
                const float open = note.open + instrument.sweep * std::exp(-time / instrument.sweepTime) +
                                   instrument.wander * std::sin(kTurn * all / kWanderSeconds);
                filter.set(instrument.cutoff * std::exp2(open), instrument.resonance, sound.rate);
                const float shake =
                    instrument.vibrato * std::min(time / 0.3f, 1.0f) * std::sin(kTurn * kVibrato * time);
                step = pitch * std::exp2(shake / 1200) / float(sound.rate);
            }
            const float sample =
                filter.next(string ? string->next() : oscillator.next(step)) * envelope.at(since);
            sound.channels[0][i] += left * sample;
            sound.channels[1][i] += right * sample;
        }
    }
}

} // namespace

Instrument Instrument::read(SoundLine& line)
{
    static const std::map<std::string, Wave> kWaves = {{"sine", Wave::sine},   {"triangle", Wave::triangle},
                                                       {"saw", Wave::saw},     {"square", Wave::square},
                                                       {"organ", Wave::organ}, {"string", Wave::string}};
    Instrument instrument;
    if (const std::string name = line.take("wave"); !name.empty())
    {
        const auto wave = kWaves.find(name);
        if (wave == kWaves.end())
            line.fail("there is no wave \"" + name + "\"");
        instrument.wave = wave->second;
    }
    const auto take = [&](const char* key, float& value, double lowest, double highest)
    { value = float(line.takeNumber(key, double(value), lowest, highest)); };
    take("attack", instrument.attack, 0.001, 10);
    take("decay", instrument.decay, 0.005, 20);
    take("sustain", instrument.sustain, 0, 1);
    take("release", instrument.release, 0.005, 10);
    take("cutoff", instrument.cutoff, 40, 10000);
    take("sweep", instrument.sweep, -6, 8);
    take("sweep_time", instrument.sweepTime, 0.005, 10);
    take("resonance", instrument.resonance, 0, 0.95);
    take("wander", instrument.wander, 0, 4);
    instrument.voices = int(line.takeNumber("voices", instrument.voices, 1, 9));
    take("detune", instrument.detune, 0, 100);
    take("vibrato", instrument.vibrato, 0, 200);
    take("drive", instrument.drive, 0, 50);
    take("tone", instrument.tone, 0, 10000);
    take("level", instrument.level, 0, 4);
    take("pan", instrument.pan, -1, 1);
    take("width", instrument.width, 0, 1);
    take("room", instrument.room, 0, 1);
    take("echo", instrument.echo, 0, 1);
    take("duck", instrument.duck, 0, 1);
    instrument.octave = int(line.takeNumber("octave", instrument.octave, 0, 7));
    return instrument;
}

Sound playInstrument(const Instrument& instrument, std::span<const Note> notes, double seconds, int rate,
                     SoundRandom& random)
{
    Sound sound(rate, seconds, 2);
    for (const Note& note : notes)
        addNote(sound, instrument, note, random);
    for (std::vector<float>& channel : sound.channels)
    {
        if (instrument.drive > 0)
            for (float& sample : channel)
                sample = std::tanh(sample * (1 + instrument.drive)) / std::sqrt(1 + instrument.drive);
        if (instrument.tone > 0)
        {
            LowPass loudspeaker;
            loudspeaker.set(instrument.tone, 0.1f, rate);
            for (float& sample : channel)
                sample = loudspeaker.next(sample);
        }
    }
    return sound;
}

namespace
{

// A drum is a tone that falls, and noise in a band. Pitches are in Hz, times in seconds to a third.
struct Drum
{
    std::string_view name;
    float from, to, fall;   // the tone's pitch, and how fast it falls
    float tone, toneTime;   // level and time
    float noise, noiseTime; // the same
    float low, high;        // the noise's band
    float pan = 0;
    int claps = 1; // hands that come one after the other
};
constexpr Drum kDrums[] = {
    {"kick", 165, 48, 0.028f, 1.0f, 0.16f, 0.25f, 0.004f, 800, 5000},
    {"snare", 240, 175, 0.02f, 0.5f, 0.07f, 0.75f, 0.09f, 900, 8000},
    {"rim", 520, 480, 0.01f, 0.5f, 0.015f, 0.35f, 0.012f, 1500, 6000, 0.2f},
    {"clap", 0, 0, 1, 0, 1, 0.8f, 0.08f, 900, 4500, -0.1f, 4},
    {"hat", 0, 0, 1, 0, 1, 0.34f, 0.022f, 6500, 10500, 0.3f},
    {"open", 0, 0, 1, 0, 1, 0.32f, 0.16f, 6000, 10500, 0.3f},
    {"ride", 3900, 3890, 1, 0.015f, 0.25f, 0.16f, 0.2f, 6500, 10500, -0.35f},
    {"crash", 0, 0, 1, 0, 1, 0.5f, 0.75f, 3500, 10500, -0.3f},
    {"shaker", 0, 0, 1, 0, 1, 0.3f, 0.03f, 4500, 9500, -0.4f},
    {"tambourine", 0, 0, 1, 0, 1, 0.32f, 0.06f, 6500, 10500, 0.45f},
    {"tom", 180, 118, 0.06f, 0.9f, 0.16f, 0.12f, 0.02f, 500, 3000, 0.35f},
    {"low_tom", 120, 78, 0.07f, 0.95f, 0.22f, 0.12f, 0.02f, 400, 2500, -0.35f},
    {"stomp", 95, 52, 0.05f, 1.0f, 0.13f, 0.5f, 0.035f, 120, 1400},
    {"surdo", 88, 62, 0.06f, 1.0f, 0.3f, 0.1f, 0.02f, 150, 900, -0.2f},
    {"conga", 330, 262, 0.03f, 0.6f, 0.09f, 0.16f, 0.012f, 700, 3500, 0.4f},
    {"low_conga", 235, 188, 0.03f, 0.65f, 0.13f, 0.14f, 0.014f, 500, 3000, 0.25f},
    {"cowbell", 800, 796, 1, 0.3f, 0.07f, 0.08f, 0.01f, 2000, 6000, 0.15f},
};
constexpr auto kDrumNames = []
{
    std::array<std::string_view, std::size(kDrums)> names;
    for (std::size_t i = 0; i < names.size(); ++i)
        names[i] = kDrums[i].name;
    return names;
}();

void addHit(Sound& sound, const Drum& drum, DrumHit hit, float tune, SoundRandom& random)
{
    constexpr float kOver = 7; // times after which a sound is gone
    const float right = std::sqrt((1 + drum.pan) / 2), left = std::sqrt((1 - drum.pan) / 2);
    const auto add = [&](double time, float seconds, auto next)
    {
        const auto begin = std::size_t(time * sound.rate);
        const std::size_t end = std::min(begin + std::size_t(seconds * float(sound.rate)), sound.length());
        for (std::size_t i = begin; i < end; ++i)
        {
            const float sample =
                next(float(i - begin) / float(sound.rate)) * hit.level * std::numbers::sqrt2_v<float>;
            sound.channels[0][i] += left * sample;
            sound.channels[1][i] += right * sample;
        }
    };
    if (drum.tone > 0)
    {
        float phase = 0;
        const float tuning = tune * random.between(0.99f, 1.01f);
        add(hit.time, drum.toneTime * kOver,
            [&](float since)
            {
                const float pitch = drum.to + (drum.from - drum.to) * std::exp(-since / drum.fall);
                phase += pitch * tuning / float(sound.rate);
                return drum.tone * std::min(since / 0.0015f, 1.0f) * std::exp(-since / drum.toneTime) *
                       std::sin(kTurn * phase);
            });
    }
    for (int clap = 0; clap < drum.claps; ++clap)
    {
        LowPass above, below;
        above.set(drum.high * tune, 0, sound.rate);
        below.set(drum.low * tune, 0, sound.rate);
        // All but the last pair of hands are short.
        const float time = clap + 1 < drum.claps ? 0.006f : drum.noiseTime;
        add(hit.time + 0.011 * clap, time * kOver,
            [&](float since)
            {
                const float band = above.next(random.between(-1, 1));
                return drum.noise * std::exp(-since / time) * (band - below.next(band));
            });
    }
}

} // namespace

std::span<const std::string_view> drumNames()
{
    return kDrumNames;
}

void addDrumHits(Sound& sound, std::string_view drum, std::span<const DrumHit> hits, float tune,
                 SoundRandom& random)
{
    const auto known = std::ranges::find(kDrums, drum, &Drum::name);
    if (known == std::end(kDrums))
        throw Error("there is no drum \"" + std::string(drum) + "\"");
    for (const DrumHit& hit : hits)
        addHit(sound, *known, hit, tune, random);
}

} // namespace Forge
