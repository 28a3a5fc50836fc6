#include "forge/sound/crowd.h"

#include "system/angle.h"

#include <cmath>

namespace Forge
{

Vowel vowelOf(char letter)
{
    switch (letter)
    {
    case 'a':
        return {730, 1150, 2450};
    case 'e':
        return {530, 1800, 2480};
    case 'i':
        return {320, 2200, 2900};
    case 'o':
        return {500, 880, 2400};
    default:
        return {330, 800, 2250};
    }
}

static float semitones(float shift)
{
    return float(MATH_pow(2, double(shift) / 12));
}

namespace
{

struct Person
{
    float pitch;    // a factor
    float size;     // of the throat: a factor for its resonances
    float gain;     // by distance
    float cutoff;   // Hz: the air takes the highs of those far away
    float reaction; // a factor
};

Person makePerson(SoundRandom& random, float near)
{
    const bool isWoman = random.between(0, 1) < 0.2f;
    const float distance = random.between(near, 1);
    return {.pitch = std::clamp(1 + random.normal(0.2f), 0.55f, 1.6f) * (isWoman ? 1.5f : 1),
            .size = random.between(0.85f, 1.15f) * (isWoman ? 1.15f : 1),
            .gain = 1 / std::sqrt(distance),
            .cutoff = 10000 - 5000 * distance,
            .reaction = random.logNormal(1, 0.5f)};
}

// Sixteen throats side by side, so that the processor works on several at once.
constexpr int kLanes = 16;
using Lanes = float __attribute__((vector_size(kLanes * sizeof(float))));
using LaneWords = std::uint32_t __attribute__((vector_size(kLanes * sizeof(float))));
constexpr int kStep = 64; // samples between changes of pitch and vowel
// Whoever speaks up presses his voice, which lifts everything above 1 kHz: by 4 dB at 2 kHz and 9 at 4 kHz
// for an effort of 1.
constexpr float kPress = 2;

struct Resonators // in a row; each passes low frequencies unchanged
{
    Lanes a[4]{}, b[4]{}, c[4]{}, last[4]{}, before[4]{};
};

class Throats
{
public:
    Throats(int rate, SoundRandom& random) : m_rate(rate)
    {
        for (int i = 0; i < kLanes; ++i)
        {
            m_noise[i] = random.word() | 1;
            m_phase[i] = random.between(0, 1);
            m_wander[i] = random.between(0, 1);
        }
    }
    void add(const Person& person, std::vector<Breath> breaths)
    {
        m_people.push_back(person);
        std::ranges::sort(breaths, {}, &Breath::begin);
        m_breaths.push_back(std::move(breaths));
    }
    bool isFull() const { return m_people.size() == kLanes; }
    void sing(std::span<float> out);

private:
    void prepare(float time);
    void setVowel(int lane, const Vowel& vowel);

    const int m_rate;
    std::vector<Person> m_people;
    std::vector<std::vector<Breath>> m_breaths;
    std::size_t m_current[kLanes]{};

    Resonators m_throat;
    LaneWords m_noise{};
    Lanes m_phase{}, m_pitch{}, m_period{}, m_rest{};
    Lanes m_gain{}, m_targetGain{}, m_open{}, m_opened{}, m_openedTwice{}, m_air{}, m_through{};
    Lanes m_press{}, m_voice{};
    float m_wander[kLanes]{};
};

} // namespace

void Throats::setVowel(int lane, const Vowel& vowel)
{
    constexpr float kWidths[] = {90, 140, 190, 300};
    const float size = m_people[lane].size;
    for (int i = 0; i < 4; ++i)
    {
        const float frequency = std::min((i < 3 ? vowel[i] : 3500) * size, 0.45f * float(m_rate));
        const float radius = 1 - 3.14159f * kWidths[i] / float(m_rate); // close to e^-x for a small x
        m_throat.b[i][lane] = 2 * radius * MATH_cos(frequency / float(m_rate));
        m_throat.c[i][lane] = -radius * radius;
        m_throat.a[i][lane] = 1 - m_throat.b[i][lane] - m_throat.c[i][lane];
    }
}

// Returns the coefficient of a one-pole low-pass filter.
static float followRate(float cutoff, int rate)
{
    const float x = 6.2832f * cutoff / float(rate);
    return x / (1 + x);
}

void Throats::prepare(float time)
{
    for (int lane = 0; lane < int(m_people.size()); ++lane)
    {
        const auto& breaths = m_breaths[lane];
        std::size_t& current = m_current[lane];
        while (current + 1 < breaths.size() && time >= breaths[current].begin + breaths[current].length)
            ++current;
        m_targetGain[lane] = 0;
        if (current >= breaths.size())
            continue;
        const Breath& breath = breaths[current];
        const float since = time - breath.begin, left = breath.length - since;
        if (since < 0 || left <= 0)
            continue;
        const Person& person = m_people[lane];
        const float part = since / breath.length;
        const float pitch = part < 0.5f ? std::lerp(breath.pitch[0], breath.pitch[1], 2 * part)
                                        : std::lerp(breath.pitch[1], breath.pitch[2], 2 * part - 1);
        m_wander[lane] += 5.5f * float(kStep) / float(m_rate); // about as fast as a voice trembles
        m_pitch[lane] = pitch * (1 + 0.02f * MATH_sin(m_wander[lane])) / float(m_rate);
        m_period[lane] = 1 / m_pitch[lane];
        Vowel vowel;
        for (std::size_t i = 0; i < vowel.size(); ++i)
            vowel[i] = std::lerp(breath.from[i], breath.to[i], part);
        setVowel(lane, vowel);
        m_open[lane] = followRate(1800 + 4200 * breath.effort, m_rate);
        m_air[lane] = followRate(person.cutoff, m_rate);
        m_press[lane] = kPress * (0.5f + breath.effort);
        // Pulses of a low voice are rarer, so they are as much larger.
        m_targetGain[lane] = breath.level * person.gain * std::min(since / breath.attack, 1.0f) *
                             std::min(left / breath.release, 1.0f) * std::sqrt(m_period[lane]);
    }
}

void Throats::sing(std::span<float> out)
{
    for (std::size_t begin = 0; begin < out.size(); begin += kStep)
    {
        prepare(float(begin) / float(m_rate));
        const Lanes gainStep = (m_targetGain - m_gain) / float(kStep);
        for (std::size_t i = begin; i < std::min(begin + kStep, out.size()); ++i)
        {
            // A pulse falls between two samples, which share it.
            m_phase += m_pitch;
            const Lanes wraps = __builtin_convertvector(m_phase >= 1, Lanes); // -1 or 0
            m_phase += wraps;
            const Lanes late = m_phase * m_period;
            Lanes x = m_rest - wraps * late;
            m_rest = -wraps * (1 - late);
            m_noise ^= m_noise << 13;
            m_noise ^= m_noise >> 17;
            m_noise ^= m_noise << 5;
            const Lanes hiss = __builtin_convertvector(m_noise >> 8, Lanes) * (1 / 8388608.0f) - 1;
            x += hiss * 0.03f;

            m_gain += gainStep;
            m_opened += m_open * (x * m_gain - m_opened);
            m_openedTwice += m_open * (m_opened - m_openedTwice);
            x = m_opened - 0.9f * m_openedTwice; // lips radiate highs better
            for (int k = 0; k < 4; ++k)
            {
                x = m_throat.a[k] * x + m_throat.b[k] * m_throat.last[k] + m_throat.c[k] * m_throat.before[k];
                m_throat.before[k] = m_throat.last[k];
                m_throat.last[k] = x;
            }
            const Lanes steep = x - m_voice;
            m_voice = x;
            m_through += m_air * (x + m_press * steep - m_through);
            using Half = float __attribute__((vector_size(kLanes * sizeof(float) / 2)));
            union
            {
                Lanes all;
                Half halves[2];
            } voices = {m_through};
            const Half pairs = voices.halves[0] + voices.halves[1];
            const float sum = ((pairs[0] + pairs[4]) + (pairs[1] + pairs[5])) +
                              ((pairs[2] + pairs[6]) + (pairs[3] + pairs[7]));
            out[i] += sum;
        }
    }
}

// Calls `plan` for each person's breaths. Each channel has people of its own.
template<class Plan>
static void sing(Sound& sound, const CrowdPart& part, SoundRandom& random, Plan plan)
{
    const float scale = part.level * 0.5f / std::sqrt(float(part.people));
    for (std::vector<float>& channel : sound.channels)
    {
        std::vector<float> voices(channel.size());
        for (int done = 0; done < part.people;)
        {
            Throats throats(sound.rate, random);
            for (; !throats.isFull() && done < part.people; ++done)
            {
                const Person person = makePerson(random, part.near);
                throats.add(person, plan(person));
            }
            throats.sing(voices);
        }
        for (std::size_t i = 0; i < channel.size(); ++i)
            channel[i] += scale * voices[i];
    }
}

static Vowel anyVowel(std::string_view letters, SoundRandom& random)
{
    return vowelOf(letters[random.word() % letters.size()]);
}

static Vowel anyVowel(SoundRandom& random)
{
    return anyVowel("aeiou", random);
}

// The level of all talk at this time: it slowly rises and falls for the whole crowd at once.
static float swell(float time)
{
    return (1 + 0.25f * MATH_sin(time / 11)) * (1 + 0.15f * MATH_sin(time / 4.3f));
}

static std::vector<Breath> talk(const CrowdPart& part, const Person& person, float end, SoundRandom& random)
{
    std::vector<Breath> breaths;
    const float pitch = part.pitch * person.pitch;
    float time = part.begin + random.between(-1.5f, 1);
    while (time < end)
    {
        const int syllables = 3 + int(random.word() % 8);
        const float level = random.logNormal(1, 0.4f), tune = semitones(random.normal(1.5f));
        Vowel vowel = anyVowel(random);
        for (int i = 0; i < syllables; ++i)
        {
            const float length = random.between(0.12f, 0.3f),
                        fall = semitones(-3.0f * float(i) / float(syllables));
            const Vowel next = anyVowel(random);
            const float first = pitch * tune * fall * semitones(random.normal(1));
            breaths.push_back({.begin = time,
                               .length = length * 0.95f,
                               .pitch = {first, first * 1.04f, first * 0.95f},
                               .from = vowel,
                               .to = next,
                               .effort = part.effort,
                               .level = level * swell(time) * random.between(0.6f, 1.2f),
                               .attack = 0.03f,
                               .release = 0.06f});
            vowel = next;
            time += length;
        }
        time += random.between(0.1f, 2.5f) * (1 - 0.6f * part.effort);
    }
    return breaths;
}

// What a reaction's breaths are like.
struct Reaction
{
    std::string_view from, to; // the vowels among which each breath glides; a letter may stand more than once
    float shortest, longest;   // seconds
    float rise, fall;          // semitones
    float weaker;              // each breath than the one before: a factor
    float pause;               // the longest between two breaths, in seconds
};
constexpr Reaction kCheer = {.from = "aaeeo",
                             .to = "aaaeo",
                             .shortest = 1.2f,
                             .longest = 2.8f,
                             .rise = 3,
                             .fall = 4,
                             .weaker = 0.72f,
                             .pause = 0.5f};
constexpr Reaction kGroan = {.from = "ouoa",
                             .to = "oaao",
                             .shortest = 0.9f,
                             .longest = 1.8f,
                             .rise = 3,
                             .fall = 9,
                             .weaker = 1,
                             .pause = 0};
constexpr Reaction kBoo = {.from = "uuo",
                           .to = "uuo",
                           .shortest = 1.4f,
                           .longest = 3,
                           .rise = 1,
                           .fall = 2,
                           .weaker = 0.8f,
                           .pause = 0.6f};

static std::vector<Breath> react(const CrowdPart& part, const Reaction& reaction, const Person& person,
                                 float end, bool once, SoundRandom& random)
{
    std::vector<Breath> breaths;
    const float pitch = part.pitch * person.pitch;
    float time = part.begin + part.reaction * person.reaction;
    float level = random.between(0.7f, 1.2f);
    while (time < end && level > 0.05f)
    {
        const float length = random.between(reaction.shortest, reaction.longest);
        const float first = pitch * semitones(random.normal(1));
        breaths.push_back({.begin = time,
                           .length = length,
                           .pitch = {first, first * semitones(reaction.rise),
                                     first * semitones(reaction.rise - reaction.fall)},
                           .from = anyVowel(reaction.from, random),
                           .to = anyVowel(reaction.to, random),
                           .effort = part.effort,
                           .level = level,
                           .attack = 0.12f,
                           .release = 0.4f * length});
        if (once)
            break;
        level *= reaction.weaker * random.between(0.85f, 1.1f);
        time += length + random.between(0.1f, reaction.pause);
    }
    return breaths;
}

// Now and then somebody near by is heard on his own.
static void addShouts(Sound& sound, const CrowdPart& part, float end, SoundRandom& random)
{
    for (std::vector<float>& channel : sound.channels)
    {
        Throats throats(sound.rate, random);
        for (int i = 0; i < 8; ++i)
        {
            Person person = makePerson(random, part.near);
            person.gain = random.between(0.5f, 1.6f);
            std::vector<Breath> breaths;
            const float pause = 8 / part.shouts;
            for (float time = part.begin + random.between(0, pause); time < end;
                 time += random.between(0.5f, 1.5f) * pause)
            {
                const float length = random.between(0.25f, 0.9f),
                            pitch = 260 * person.pitch * random.between(0.8f, 1.25f);
                breaths.push_back(
                    {.begin = time,
                     .length = length,
                     .pitch = {pitch, pitch * semitones(random.between(1, 5)), pitch * semitones(-3)},
                     .from = anyVowel(random),
                     .to = anyVowel(random),
                     .effort = 0.8f,
                     .level = random.between(0.5f, 1.3f)});
            }
            throats.add(person, std::move(breaths));
        }
        std::vector<float> voices(channel.size());
        throats.sing(voices);
        for (std::size_t i = 0; i < channel.size(); ++i)
            channel[i] += 0.12f * part.level * voices[i];
    }
}

void addCrowd(Sound& sound, const CrowdPart& part, SoundRandom& random)
{
    const float all = float(sound.length()) / float(sound.rate);
    const float end = part.length > 0 ? std::min(part.begin + part.length, all) : all;
    sing(sound, part, random,
         [&](const Person& person)
         {
             switch (part.mood)
             {
             case CrowdPart::Mood::cheer:
                 return react(part, kCheer, person, end, false, random);
             case CrowdPart::Mood::groan:
                 return react(part, kGroan, person, end, true, random);
             case CrowdPart::Mood::boo:
                 return react(part, kBoo, person, end, false, random);
             default:
                 return talk(part, person, end, random);
             }
         });
    if (part.shouts > 0)
        addShouts(sound, part, end, random);
}

void addSingers(Sound& sound, const CrowdPart& part, std::span<const SungNote> notes, SoundRandom& random)
{
    sing(sound, part, random,
         [&](const Person& person)
         {
             std::vector<Breath> breaths;
             const float off = semitones(random.normal(0.35f)), late = std::abs(random.normal(0.045f));
             // Nobody knows every line, and boys sing an octave higher.
             const float octave = person.pitch > 1.35f ? 2.0f : 1.0f;
             for (const SungNote& note : notes)
             {
                 if (note.pitch == 0)
                     continue;
                 const float pitch = note.pitch * octave * off * semitones(random.normal(0.15f));
                 breaths.push_back({.begin = part.begin + note.begin + late + random.between(0, 0.03f),
                                    .length = note.length * 0.93f,
                                    .pitch = {pitch * semitones(-1), pitch, pitch * semitones(-0.2f)},
                                    .from = vowelOf(note.vowel),
                                    .to = vowelOf(note.vowel),
                                    .effort = part.effort,
                                    .level = random.between(0.7f, 1.1f),
                                    .attack = 0.04f,
                                    .release = 0.08f});
             }
             return breaths;
         });
}

void addWhistlers(Sound& sound, const WhistlerPart& part, SoundRandom& random)
{
    const float all = float(sound.length()) / float(sound.rate);
    const float end = part.length > 0 ? std::min(part.begin + part.length, all) : all;
    for (std::vector<float>& channel : sound.channels)
        for (int i = 0; i < part.people; ++i)
        {
            const float pitch = part.pitch * random.between(0.75f, 1.3f);
            const float gain = part.level * 0.25f / std::sqrt(float(part.people) * random.between(0.03f, 1));
            for (float time = part.begin + random.logNormal(0.3f, 0.6f); time < end;
                 time += random.between(0.3f, 1.2f))
            {
                const float length = std::min(random.between(0.35f, 1.4f), all - time);
                const float from = pitch * random.between(0.8f, 1), to = pitch * random.between(0.95f, 1.25f);
                float turns = 0;
                const auto begin = std::size_t(time * float(sound.rate));
                const auto count = std::size_t(std::max(length, 0.0f) * float(sound.rate));
                for (std::size_t k = 0; k < count && begin + k < channel.size(); ++k)
                {
                    const float share = float(k) / float(count);
                    turns += std::lerp(from, to, std::min(share * 3, 1.0f)) / float(sound.rate);
                    const float swell = std::min({share * 8, (1 - share) * 5, 1.0f});
                    channel[begin + k] += gain * swell * MATH_sin(turns);
                }
                time += length;
            }
        }
}

void addBand(Sound& sound, std::span<const SungNote> notes, float level, SoundRandom& random)
{
    for (std::vector<float>& channel : sound.channels)
        for (const float octave : {0.5f, 1.0f, 2.0f})
            for (int player = 0; player < 3; ++player)
            {
                const float off = semitones(random.normal(0.05f)), late = random.between(0, 0.02f);
                for (const SungNote& note : notes)
                {
                    if (note.pitch == 0)
                        continue;
                    const float pitch = note.pitch * octave * off / float(sound.rate);
                    const auto begin = std::size_t((note.begin + late) * float(sound.rate));
                    const auto count = std::size_t(note.length * 0.92f * float(sound.rate));
                    float turns = 0;
                    for (std::size_t k = 0; k < count && begin + k < channel.size(); ++k)
                    {
                        const float since = float(k) / float(sound.rate),
                                    left = float(count - k) / float(sound.rate);
                        const float swell = std::min({since / 0.04f, left / 0.05f, 1.0f});
                        turns += pitch;
                        // Louder brass is brighter.
                        float sample = 0, overtone = 1;
                        for (int n = 1; n <= 6 && pitch * float(n) < 0.45f;
                             ++n, overtone *= 0.45f + 0.2f * swell)
                            sample += overtone * MATH_sin(turns * float(n));
                        channel[begin + k] += 0.035f * level * swell * sample;
                    }
                }
            }
}

namespace
{

// A pair of hands: noise that dies in a few milliseconds, in a band of its own.
struct Hands
{
    float centre, gain;
};

Hands makeHands(const ClapPart& part, SoundRandom& random)
{
    return {random.between(part.low, part.high), 1 / std::sqrt(random.between(0.03f, 1))};
}

void clapOnce(std::span<float> out, int rate, const Hands& hands, float time, float level,
              SoundRandom& random)
{
    if (time < 0)
        return;
    const auto begin = std::size_t(time * float(rate));
    const float radius = 1 - 3.14159f * hands.centre / 2.5f / float(rate);
    const float b = 2 * radius * MATH_cos(hands.centre / float(rate)), c = -radius * radius;
    const float dying = 1 - 1 / (0.004f * float(rate));
    float last = 0, before = 0, strength = level * hands.gain * (1 - radius);
    for (std::size_t i = begin; i < std::min(begin + std::size_t(rate) / 40, out.size()); ++i)
    {
        const float x = random.between(-1, 1) * strength;
        strength *= dying;
        const float y = x + b * last + c * before;
        out[i] += y - before; // without a DC offset
        before = std::exchange(last, y);
    }
}

} // namespace

static float clapLevel(const ClapPart& part)
{
    return part.level * 6 / std::sqrt(float(part.people));
}

void addApplause(Sound& sound, const ClapPart& part, SoundRandom& random)
{
    const float all = float(sound.length()) / float(sound.rate);
    const float length = part.length > 0 ? part.length : all;
    for (std::vector<float>& channel : sound.channels)
        for (int i = 0; i < part.people; ++i)
        {
            const Hands hands = makeHands(part, random);
            const float pause = 1 / (part.rate * random.between(0.75f, 1.35f));
            const float begin = part.begin + random.logNormal(part.reaction, 0.5f);
            const float end = part.begin + (part.length > 0 ? length * random.between(0.35f, 1.5f) : length);
            for (float time = begin; time < end; time += pause * random.between(0.92f, 1.08f))
            {
                const float tired = std::min(1.0f, (end - time) / 0.8f);
                clapOnce(channel, sound.rate, hands, time, clapLevel(part) * tired * random.between(0.6f, 1),
                         random);
            }
        }
}

void addClap(Sound& sound, const ClapPart& part, float time, SoundRandom& random)
{
    for (std::vector<float>& channel : sound.channels)
        for (int i = 0; i < part.people; ++i)
            clapOnce(channel, sound.rate, makeHands(part, random), time + std::abs(random.normal(0.03f)),
                     clapLevel(part), random);
}

void addDrum(Sound& sound, float time, float pitch, float level, float decay)
{
    const auto begin = std::size_t(std::max(time, 0.0f) * float(sound.rate));
    const auto length = std::size_t(6 * decay * float(sound.rate));
    float turns = 0, strength = level;
    const float dying = 1 - 1 / (decay * float(sound.rate));
    for (std::size_t i = begin; i < std::min(begin + length, sound.length()); ++i)
    {
        const float since = float(i - begin) / float(sound.rate);
        turns += pitch * (1 + 0.8f * std::max(0.0f, 1 - since / 0.03f)) / float(sound.rate); // the skin gives
        const float sample = strength * (MATH_sin(turns) + 0.35f * MATH_sin(turns * 1.59f));
        strength *= dying;
        for (std::vector<float>& channel : sound.channels)
            channel[i] += sample;
    }
}

namespace
{

// Reverberation by a feedback delay network: eight delay lines, each with a low-pass.
class Stands
{
public:
    Stands(int rate, float seconds, float stretch)
    {
        constexpr float kDelays[] = {0.0471f, 0.0563f, 0.0657f, 0.0767f, 0.0871f, 0.1013f, 0.1187f, 0.1361f};
        for (std::size_t i = 0; i < kLines; ++i)
        {
            const float delay = kDelays[i] * stretch;
            m_lines[i].assign(std::size_t(delay * float(rate)), 0);
            m_gains[i] = float(MATH_pow(10, double(-3 * delay / seconds)));
        }
        m_damping = followRate(6000, rate);
    }
    float next(float input)
    {
        float sum = 0;
        std::array<float, kLines> out;
        for (std::size_t i = 0; i < kLines; ++i)
        {
            m_damped[i] += m_damping * (m_lines[i][m_places[i]] - m_damped[i]);
            out[i] = m_damped[i] * m_gains[i];
            sum += out[i];
        }
        float heard = 0;
        for (std::size_t i = 0; i < kLines; ++i)
        {
            // A reflection of the vector of all lines: it keeps the energy.
            m_lines[i][m_places[i]] = input + out[i] - sum * (2.0f / kLines);
            if (++m_places[i] == m_lines[i].size())
                m_places[i] = 0;
            heard += i % 2 ? out[i] : -out[i];
        }
        return heard;
    }

private:
    static constexpr std::size_t kLines = 8;
    std::array<std::vector<float>, kLines> m_lines;
    std::array<std::size_t, kLines> m_places{};
    std::array<float, kLines> m_gains{}, m_damped{};
    float m_damping;
};

} // namespace

void addReverberation(Sound& sound, float wet, float seconds, bool loops)
{
    for (std::size_t k = 0; k < sound.channels.size(); ++k)
    {
        std::vector<float>& channel = sound.channels[k];
        Stands stands(sound.rate, seconds, k % 2 ? 1.037f : 1);
        if (loops) // the stands still ring from the turn before
            for (std::size_t i =
                     channel.size() - std::min(channel.size(), std::size_t(seconds * float(sound.rate)));
                 i < channel.size(); ++i)
                stands.next(channel[i]);
        for (float& sample : channel)
            sample = (1 - wet) * sample + wet * 0.6f * stands.next(sample);
    }
}

void cutLows(Sound& sound, float frequency)
{
    const float rate = followRate(frequency, sound.rate);
    for (std::vector<float>& channel : sound.channels)
        for (int pass = 0; pass < 2; ++pass)
        {
            float low = 0;
            for (float& sample : channel)
            {
                low += rate * (sample - low);
                sample -= low;
            }
        }
}

} // namespace Forge
