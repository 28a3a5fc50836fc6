/*
 * Turns the lines of a sound description into a list of steps and runs them to synthesise a 16-bit
 * sample. The constructor takes the settings of the whole sound; add() turns a further line into a
 * Step that has already read its numbers, so running it needs no line. make() looks in a cache
 * shared by all recipes, and makeNew() runs the steps in the order they were added, on one Sound
 * and one random source. Order therefore matters: reverberation and high_pass work on what is
 * there so far, and the draws of one step shift those of later ones.
 */
#include "forge/sound/recipe.h"

#include "forge/text/words.h"
#include "system/angle.h"

namespace Forge
{

// A peak of 0 leaves the loudness as the steps made it, and a seam of 0 means a sound that does
// not loop. The written line starts `m_text`, which make() uses as part of its cache key.
SoundRecipe::SoundRecipe(SoundLine& line)
    : m_rate(int(line.takeNumber("rate", 22050, 4000, 48000))),
      m_seconds(line.takeNumber("seconds", 0.5, 0.001, 120)),
      m_channels(std::size_t(line.takeNumber("channels", 1, 1, 2))),
      m_peak(float(line.takeNumber("peak", 0, 0, 1))), m_seam(line.takeNumber("seam", 0, 0, 10)),
      m_text(line.written)
{
}

// A new part needs its name here and a branch in add().
static constexpr std::string_view kParts[] = {"tone",   "noise",         "whistle",   "crowd",
                                              "claps",  "sing",          "whistlers", "band",
                                              "rattle", "reverberation", "high_pass"};

bool SoundRecipe::isPart(std::string_view kind)
{
    return std::ranges::find(kParts, kind) != std::end(kParts);
}

// The kind must have passed isPart(): the last branch asks for no name and takes whatever is left
// for a high_pass.
void SoundRecipe::add(SoundLine& line)
{
    // The text grows with the steps, so two recipes share a cached sample only if their lines are
    // written alike.
    m_text += "\n" + line.written;
    if (line.kind == "tone")
        m_steps.push_back(tone(line));
    else if (line.kind == "noise")
        m_steps.push_back(noise(line));
    else if (line.kind == "whistle")
        m_steps.push_back(whistle(line));
    else if (line.kind == "crowd")
        m_steps.push_back(crowd(line));
    else if (line.kind == "claps")
        m_steps.push_back(claps(line));
    else if (line.kind == "whistlers")
        m_steps.push_back(whistlers(line));
    else if (line.kind == "band")
        m_steps.push_back(band(line));
    else if (line.kind == "sing")
        m_steps.push_back(sing(line));
    else if (line.kind == "rattle")
        m_steps.push_back(rattle(line));
    else if (line.kind == "reverberation")
        m_steps.push_back(reverberation(line));
    else
        m_steps.push_back([frequency = float(line.takeNumber("at", 100, 10, 5000))](
                              Sound& sound, SoundRandom&) { cutLows(sound, frequency); });
}

// How a part swells and dies.
namespace
{

struct Envelope
{
    double begin, attack, decay; // seconds; a decay of 0 does not die away

    explicit Envelope(SoundLine& line)
        : begin(line.takeNumber("begin", 0, 0, 60)), attack(line.takeNumber("attack", 0.002, 0.0005, 60)),
          decay(line.takeNumber("decay", 0, 0.0005, 60))
    {
    }
    // A straight rise times an exponential fall. Both count from the begin, so the fall is already
    // under way during the attack. With an attack of 0.002 the factor is a half after 0.001 s,
    // before decay; with a decay of 0.12 that alone leaves 37% after 0.12 s.
    double at(double since) const
    {
        return std::min(since / attack, 1.0) * (decay > 0 ? MATH_exp(-since / decay) : 1);
    }
};

} // namespace

// Adds `next(since)` from the envelope's begin on, the same to all channels.
template<class Next>
static void addPart(Sound& sound, const Envelope& envelope, double level, Next next)
{
    // A begin behind the end of the sound adds nothing, as the loop never runs.
    const auto begin = std::size_t(envelope.begin * sound.rate);
    for (std::size_t i = begin; i < sound.length(); ++i)
    {
        const double since = double(i - begin) / sound.rate;
        // `next` is called once a sample and in order of time. The callers rely on this, as they
        // carry a phase or the state of a filter from one call to the next.
        const auto sample = float(next(since) * level * envelope.at(since));
        for (std::vector<float>& channel : sound.channels)
            channel[i] += sample;
    }
}

// Returns a value that differs in each take, by up to this share.
static double vary(SoundRandom& random, double value, double spread)
{
    // Draws a number even if the spread is 0, so setting a spread to 0 does not change what later
    // steps draw.
    return value * (1 + double(random.between(-1, 1)) * spread);
}

SoundRecipe::Step SoundRecipe::tone(SoundLine& line)
{
    // Without a `to` the pitch stays at `from`. The numbers are read here and copied into the
    // step.
    const double from = line.takeNumber("from", 440, 1, 24000), to = line.takeNumber("to", 0, 1, 24000),
                 overtones = line.takeNumber("overtones", 0, 0, 0.95),
                 level = line.takeNumber("level", 0.5, 0, 1), spread = line.takeNumber("spread", 0, 0, 0.5);
    const Envelope envelope(line);
    return [=](Sound& sound, SoundRandom& random)
    {
        // Loudness varies twice as far as pitch: a spread of 0.1 moves the pitch by up to 10% and
        // the level by up to 20%.
        const double tuning = vary(random, 1, spread), loudness = vary(random, level, 2 * spread);
        const double length = double(sound.length()) / sound.rate;
        double turns = 0;
        addPart(sound, envelope, loudness,
                [&](double since)
                {
                    // Glides by equal ratios, as the ear hears pitch: from 440 to 880 Hz in a
                    // sound of 1 s, a tone that begins at 0 and is not detuned has 622 Hz after
                    // half a second.
                    const double pitch = from * tuning * (to > 0 ? MATH_pow(to / from, since / length) : 1);
                    // The phase is summed up sample by sample, in turns. Multiplying the current
                    // pitch by the time instead would bend the glide.
                    turns += pitch / sound.rate;
                    double sum = 0, part = 1;
                    // Each overtone has `overtones` times the strength of the one before: at 0.5
                    // they go 1, 0.5, 0.25 and so on, and the eighth, at 0.008, is dropped. At 0
                    // only the fundamental sounds. The second limit stays below half the sample
                    // rate, above which overtones would fold back as false lower pitches.
                    for (int overtone = 1; part > 0.01 && pitch * overtone < sound.rate * 0.45;
                         ++overtone, part *= overtones)
                        sum +=
                            part * double(MATH_sin(float(turns * overtone - std::floor(turns * overtone))));
                    return sum;
                });
    };
}

// White noise through a band-pass.
SoundRecipe::Step SoundRecipe::noise(SoundLine& line)
{
    const double from = line.takeNumber("from", 100, 1, 24000), to = line.takeNumber("to", 8000, 1, 24000),
                 level = line.takeNumber("level", 0.5, 0, 1);
    const Envelope envelope(line);
    return [=](Sound& sound, SoundRandom& random)
    {
        // The share of the way a one-pole low-pass moves towards its input in a sample. It stays
        // between 0 and 1 for any cutoff, so the filters cannot overshoot: at 22050 samples a
        // second, 100 Hz gives 0.028 and 8000 Hz gives 0.9.
        const auto follow = [&](double cutoff)
        { return 1 - MATH_exp(-double(kRadiansPerTurn) * cutoff / sound.rate); };
        const double above = follow(to), below = follow(from);
        double once = 0, twice = 0, low = 0;
        addPart(sound, envelope, level,
                [&](double)
                {
                    // Two low-passes in a row at `to` take away the highs. A third at `from`
                    // follows their result, and subtracting it leaves what lies above `from`.
                    once += (double(random.between(-1, 1)) - once) * above;
                    twice += (once - twice) * above;
                    low += (twice - low) * below;
                    return 3 * (twice - low);
                });
    };
}

// The pea shakes pitch and level; each blast begins flat and ends with the breath.
SoundRecipe::Step SoundRecipe::whistle(SoundLine& line)
{
    const double pitch = line.takeNumber("from", 3400, 500, 8000),
                 level = line.takeNumber("level", 0.7, 0, 1), begin = line.takeNumber("begin", 0, 0, 60),
                 length = line.takeNumber("length", 0.4, 0.02, 10);
    return [=](Sound& sound, SoundRandom& random)
    {
        // Drawn once a blast: the pea shakes about 38 times a second, and the pitch is off by up
        // to 1.5%.
        const double shake = vary(random, 38, 0.1), tuning = pitch * vary(random, 1, 0.015);
        double turns = 0, breath = 0;
        for (std::size_t i = std::size_t(begin * sound.rate); i < sound.length(); ++i)
        {
            const double since = double(i) / sound.rate - begin, left = length - since;
            // The blast has a fixed length instead of an Envelope, so it can fade towards a known
            // end.
            if (left < 0)
                break;
            const auto pea = double(MATH_sin(float(since * shake)));
            // Starts 8% flat and closes in with a time constant of 15 ms, so after 15 ms it is
            // still 3% flat. The pea moves the pitch by 3.5% either way.
            turns += tuning * (1 - 0.08 * MATH_exp(-since / 0.015)) * (1 + 0.035 * pea) / sound.rate;
            // Rises in 12 ms and falls over the last 40 ms. The smallest of the three wins, so a
            // very short blast never reaches full level.
            const double swell = std::min({since / 0.012, 1.0, left / 0.04});
            breath += 0.5 * (double(random.between(-1, 1)) - breath);
            const double tone = double(MATH_sin(float(turns - std::floor(turns)))) * (0.75 + 0.25 * pea);
            const auto sample = float(level * swell * (tone + 0.04 * breath));
            for (std::vector<float>& channel : sound.channels)
                channel[i] += sample;
        }
    };
}

// `part` brings the defaults of a mood for people, pitch, reaction, effort and near. Begin,
// length, level and shouts have fixed defaults here, so setting them in a preset has no effect.
static CrowdPart takeCrowd(SoundLine& line, CrowdPart part)
{
    part.people = int(line.takeNumber("people", part.people, 1, 2000));
    part.pitch = float(line.takeNumber("pitch", part.pitch, 50, 1000));
    part.begin = float(line.takeNumber("begin", 0, 0, 120));
    part.length = float(line.takeNumber("length", 0, 0, 120));
    part.reaction = float(line.takeNumber("reaction", part.reaction, 0.01, 10));
    part.effort = float(line.takeNumber("effort", part.effort, 0, 1.5));
    part.level = float(line.takeNumber("level", 1, 0, 10));
    part.near = float(line.takeNumber("near", part.near, 0.003, 1));
    part.shouts = float(line.takeNumber("shouts", 0, 0, 20));
    return part;
}

SoundRecipe::Step SoundRecipe::crowd(SoundLine& line)
{
    using Mood = CrowdPart::Mood;
    // What a mood leaves out keeps the default of CrowdPart. The map is built once and copied
    // from, so a line's own numbers never reach the presets.
    static const std::map<std::string, CrowdPart> kMoods = {
        {"talk", {.mood = Mood::talk, .people = 160, .pitch = 160, .effort = 0.3f}},
        {"cheer", {.mood = Mood::cheer, .people = 200, .pitch = 270, .reaction = 0.25f, .effort = 1}},
        {"groan", {.mood = Mood::groan, .people = 200, .pitch = 230, .reaction = 0.25f, .effort = 0.5f}},
        {"boo", {.mood = Mood::boo, .people = 200, .pitch = 135, .reaction = 0.5f, .effort = 0.5f}}};
    const auto mood = kMoods.find(line.name);
    // The return below dereferences `mood`, so it relies on fail() not coming back.
    if (mood == kMoods.end())
        line.fail("a crowd does \"talk\", \"cheer\", \"groan\" or \"boo\"");
    return [part = takeCrowd(line, mood->second)](Sound& sound, SoundRandom& random)
    { addCrowd(sound, part, random); };
}

static ClapPart takeClaps(SoundLine& line)
{
    ClapPart part;
    part.people = int(line.takeNumber("people", part.people, 1, 5000));
    part.begin = float(line.takeNumber("begin", 0, 0, 120));
    part.length = float(line.takeNumber("length", 0, 0, 120));
    part.reaction = float(line.takeNumber("reaction", part.reaction, 0.01, 10));
    part.level = float(line.takeNumber("level", 1, 0, 10));
    part.rate = float(line.takeNumber("rate", part.rate, 0.1, 20));
    part.low = float(line.takeNumber("from", part.low, 100, 10000));
    part.high = float(line.takeNumber("to", part.high, 100, 10000));
    return part;
}

SoundRecipe::Step SoundRecipe::claps(SoundLine& line)
{
    return [part = takeClaps(line)](Sound& sound, SoundRandom& random) { addApplause(sound, part, random); };
}

// A drum or a rattle in the stands: hits at even times.
SoundRecipe::Step SoundRecipe::rattle(SoundLine& line)
{
    const double from = line.takeNumber("from", 90, 20, 5000), level = line.takeNumber("level", 0.5, 0, 1),
                 every = line.takeNumber("every", 0.5, 0.02, 20),
                 decay = line.takeNumber("decay", 0.12, 0.005, 2),
                 begin = line.takeNumber("begin", 0, 0, 120), length = line.takeNumber("length", 0, 0, 120);
    return [=](Sound& sound, SoundRandom& random)
    {
        // A length of 0 goes on to the end of the sound.
        const double all = double(sound.length()) / sound.rate, end = length > 0 ? begin + length : all;
        // The delay of up to 12 ms is added to the hit, not to `time`, so the beat wavers but does
        // not drift. In a sound of 2 s, a hit every 0.5 s from 0 on gives four.
        for (double time = begin; time < end; time += every)
            addDrum(sound, float(time + double(random.between(0, 0.012f))), float(vary(random, from, 0.02)),
                    float(vary(random, level, 0.15)), float(decay));
    };
}

static int semitoneOf(char name) // above C; below 0 for what is no note
{
    // Octaves count from C, so "a" and "b" are the highest notes of their octave and not the
    // lowest.
    constexpr int kSemitones[] = {9, 11, 0, 2, 4, 5, 7}; // from A to G
    return name >= 'a' && name <= 'g' ? kSemitones[name - 'a'] : -1;
}

static bool isVowel(char letter)
{
    return letter == 'a' || letter == 'e' || letter == 'i' || letter == 'o' || letter == 'u';
}

// "g3o" is a G in the octave below the middle C on "o"; ":2" makes it last two beats. "-" is a rest, "x" a
// clap, "D" a drum; both last no time unless told otherwise.
static std::vector<SungNote> readTune(SoundLine& line, double beat, double shift)
{
    std::vector<SungNote> notes;
    double time = 0;
    std::string text = line.take("notes");
    std::ranges::replace(text, ',', ' ');
    const std::vector<std::string> words = splitWords(text);
    for (std::string_view note : words)
    {
        // A word without a colon ends at its own end, so the cut below leaves it whole.
        const std::size_t colon = std::min(note.find(':'), note.size());
        const bool isHit = note.starts_with('x') || note.starts_with('D');
        const double beats = colon < note.size() ? line.number(note.substr(colon + 1), 0, 64) : isHit ? 0 : 1;
        note = note.substr(0, colon);
        const auto length = float(beats * beat);
        // Hits carry a pitch of 0, which is silence to singers, and their letter in place of the
        // vowel, by which sing() finds them. A capital "D" is a drum, a small "d" a note.
        if (isHit)
            notes.push_back({float(time), length, 0, note[0]});
        else if (note != "-")
        {
            const int name = semitoneOf(note.empty() ? '?' : note[0]);
            std::size_t at = 1;
            double semitone = name;
            for (; at < note.size() && (note[at] == '#' || note[at] == '_'); ++at)
                semitone += note[at] == '#' ? 1 : -1;
            // The order of the tests matters: the size is checked before the octave and the vowel
            // are read, so a word such as "g" or ":2" fails without reading past its end.
            if (name < 0 || note.size() != at + 2 || note[at] < '1' || note[at] > '6' ||
                !isVowel(note[at + 1]))
                line.fail("\"" + std::string(note) + "\" is no note such as \"g3o\", \"f#4a:2\" or \"-\"");
            // Semitones from the A at 440 Hz, which is "a4". For "g3" that is 7 - 9 - 12 = -14, or
            // 196 Hz.
            const double fromA4 = semitone - 9 + 12 * (note[at] - '4') + shift;
            notes.push_back({float(time), length, float(440 * MATH_pow(2, fromA4 / 12)), note[at + 1]});
        }
        // A rest only moves the time on and leaves no entry, so a tune of nothing but rests counts
        // as empty.
        time += length;
    }
    if (notes.empty())
        line.fail("a song needs notes");
    // All of it again
    const std::size_t once = notes.size();
    // `time` is now the length of one round, rests at its end included, and `once` keeps the loop
    // to the first round while the list grows.
    const int rounds = int(line.takeNumber("repeat", 1, 1, 50));
    for (int round = 1; round < rounds; ++round)
        for (std::size_t i = 0; i < once; ++i)
        {
            notes.push_back(notes[i]);
            notes.back().begin += float(round * time);
        }
    return notes;
}

SoundRecipe::Step SoundRecipe::sing(SoundLine& line)
{
    CrowdPart part = takeCrowd(line, {.mood = CrowdPart::Mood::sing, .people = 80, .effort = 0.8f});
    const double beat = line.takeNumber("beat", 0.45, 0.05, 4), clapLevel = line.takeNumber("claps", 1, 0, 5),
                 drumLevel = line.takeNumber("drum", 0.25, 0, 1);
    const std::vector<SungNote> notes = readTune(line, beat, line.takeNumber("shift", 0, -24, 24));
    return [=](Sound& sound, SoundRandom& random)
    {
        // The singers get the whole list, hits included; the loop then adds claps and drums at the
        // same times, counted from the part's begin.
        addSingers(sound, part, notes, random);
        for (const SungNote& note : notes)
            if (note.vowel == 'x')
                addClap(sound, {.people = part.people, .level = float(clapLevel)}, part.begin + note.begin,
                        random);
            else if (note.vowel == 'D')
                addDrum(sound, part.begin + note.begin, 85, float(drumLevel), 0.14f);
    };
}

SoundRecipe::Step SoundRecipe::band(SoundLine& line)
{
    const double beat = line.takeNumber("beat", 0.45, 0.05, 4), shift = line.takeNumber("shift", 0, -24, 24);
    const std::vector<SungNote> notes = readTune(line, beat, shift);
    return [notes, level = float(line.takeNumber("level", 1, 0, 10))](Sound& sound, SoundRandom& random)
    { addBand(sound, notes, level, random); };
}

SoundRecipe::Step SoundRecipe::whistlers(SoundLine& line)
{
    WhistlerPart part;
    part.people = int(line.takeNumber("people", part.people, 1, 2000));
    part.pitch = float(line.takeNumber("pitch", part.pitch, 200, 8000));
    part.begin = float(line.takeNumber("begin", 0, 0, 120));
    part.length = float(line.takeNumber("length", 0, 0, 120));
    part.level = float(line.takeNumber("level", 1, 0, 10));
    return [part](Sound& sound, SoundRandom& random) { addWhistlers(sound, part, random); };
}

// Whether the sound loops is read from the seam now, not when the step runs.
SoundRecipe::Step SoundRecipe::reverberation(SoundLine& line) const
{
    return [wet = float(line.takeNumber("wet", 0.6, 0, 1)),
            seconds = float(line.takeNumber("seconds", 2.2, 0.1, 10)),
            loops = m_seam > 0](Sound& sound, SoundRandom&) { addReverberation(sound, wet, seconds, loops); };
}

// Returns a copy of the cached sample; the same seed and text give the same one again.
SoundSample SoundRecipe::make(const std::string& seed) const
{
    static std::mutex s_lock;
    static std::map<std::string, SoundSample> s_made;
    const std::string key = seed + "\n" + m_text;
    {
        const std::lock_guard guard(s_lock);
        if (const auto made = s_made.find(key); made != s_made.end())
            return made->second;
    }
    // Made without the lock, so that a long synthesis does not hold up other threads. Two threads
    // may then make the same sample; emplace() keeps the first and both return that one.
    SoundSample sample = makeNew(seed);
    const std::lock_guard guard(s_lock);
    return s_made.emplace(key, std::move(sample)).first->second;
}

// Makes the sound loop without a click: what lies behind the length is cross-faded into the start.
static void joinEnds(Sound& sound, std::size_t length)
{
    const std::size_t over = sound.length() - length;
    for (std::vector<float>& channel : sound.channels)
    {
        for (std::size_t i = 0; i < over; ++i)
        {
            // The squares of the two factors add up to 1, which keeps the loudness even where
            // start and end are unrelated; halfway both are 0.71. The first sample becomes exactly
            // the one that would have followed the last, so the jump back is no jump.
            const float in = float(i) / float(over);
            channel[i] = std::sqrt(in) * channel[i] + std::sqrt(1 - in) * channel[length + i];
        }
        channel.resize(length);
    }
}

SoundSample SoundRecipe::makeNew(std::string_view seed) const
{
    SoundRandom random(seed);
    // The seam is made as extra sound behind the end, and joinEnds() uses it up.
    Sound sound(m_rate, m_seconds + m_seam, m_channels);
    for (const Step& step : m_steps)
        step(sound, random);
    if (m_seam > 0)
        joinEnds(sound, length());
    // Measured after the join, which changes samples. One scale for all channels keeps their
    // balance.
    float loudest = 0;
    for (const std::vector<float>& channel : sound.channels)
        for (const float sample : channel)
            loudest = std::max(loudest, std::abs(sample));
    // Silence keeps the factor 1 instead of dividing by 0. With a peak of 0.5 and a loudest sample
    // of 2, the scale is 32767 / 4.
    const float scale = 32767 * (m_peak > 0 && loudest > 0 ? m_peak / loudest : 1);

    SoundSample sample{m_rate, {}};
    for (const std::vector<float>& channel : sound.channels)
    {
        std::vector<std::int16_t>& out = sample.channels.emplace_back();
        // Without a peak the sum of the parts may exceed 1. It is clamped before the cast, as
        // converting a float outside the range of the integer is undefined.
        for (const float value : channel)
            out.push_back(std::int16_t(std::clamp(value * scale, -32768.0f, 32767.0f)));
    }
    return sample;
}

} // namespace Forge
