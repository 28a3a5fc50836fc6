// forge sound TEXT BANK; the game's build makes data/audio/NAME.bnk from each content/sound/banks/NAME.txt.

#include "forge/sound/sound.h"

#include "forge/forge.h"
#include "forge/song/song.h"
#include "forge/sound/recipe.h"
#include "system/angle.h"

#include <filesystem>
#include <set>

namespace fs = std::filesystem;

namespace Forge
{

namespace
{

// One key of a layer's line. readLayer takes its value as a number from lowest to highest and
// stores it under tag.
struct LayerKey
{
    std::string_view name;
    int tag, lowest, highest;
};
// The table's order is the order in which a layer's tags are stored, and BankWriter writes them in
// that order too. A key that the line leaves out adds no tag.
constexpr LayerKey kLayerKeys[] = {
    {"volume", 14, 0, 127},
    {"volume_spread", 15, 0, 127},
    {"pan", 12, 0, 127}, // 64 is the middle
    {"pan_spread", 13, 0, 127},
    {"pitch", 16, -9600, 9600}, // cents, like all pitches
    {"pitch_spread", 17, 0, 9600},
    {"shared_pitch_spread", 36, 0, 9600}, // one draw for all layers; the first layer's counts
    {"root", 7, 0, 127},                  // the note that plays the sample as it is
    {"bend_range", 10, 0, 48},            // semitones
    {"send", 19, 0, 127},                 // to the effects
    {"priority", 6, 0, 127},              // above 100 its voices are never stolen
};

SndCodec takeCodec(SoundLine& line)
{
    // The empty name stands for a line without a codec, which gives adpcm.
    static const std::map<std::string, SndCodec> kCodecs = {
        {"", SndCodec::adpcm},      {"pcm16", SndCodec::pcm16}, {"pcm8", SndCodec::pcm8},
        {"adpcm", SndCodec::adpcm}, {"lpc", SndCodec::lpc},     {"lpc_small", SndCodec::lpcSmall}};
    const std::string name = line.take("codec");
    const auto codec = kCodecs.find(name);
    if (codec == kCodecs.end())
        line.fail("there is no codec \"" + name + "\"");
    return codec->second;
}

// The loop is "1000..9000", in samples; either end can be left out.
void readLoop(BankSample& sample, const std::string& loop, std::size_t length, const SoundLine& line)
{
    if (loop.empty())
        return;
    const std::size_t dots = loop.find("..");
    if (dots == loop.npos)
        line.fail("a loop is FIRST..LAST");
    // The end of a loop is its last sample and not the one behind it, so a sound of 8000 samples
    // ends at 7999. "1000.." then gives 1000 to 7999, and ".." the whole sound.
    const auto last = double(length) - 1;
    const std::string low = loop.substr(0, dots), high = loop.substr(dots + 2);
    sample.loopStart = low.empty() ? 0 : int(line.number(low, 0, last));
    // The end must lie above the start, so a written end is at least 1. That matters because
    // smoothEnds and the bank writer take a loopEnd of 0 for no loop.
    sample.loopEnd = high.empty() ? int(last) : int(line.number(high, sample.loopStart + 1, last));
}

// Needs both the finished sound and its loop. Samples from files get here right after readLoop,
// made ones after makeSamples has filled them.
void smoothEnds(BankSample& sample)
{
    if (sample.loopEnd > 0)
        joinLoop(sample.sound, std::size_t(sample.loopStart), std::size_t(sample.loopEnd));
    else
        endInSilence(sample.sound);
}

// Makes a table of numbers[1] entries, one for each tick, that swings around middle by size. The
// callers choose both so that the values stay in 0..127 and fit a signed byte. numbers[0] is left
// to the caller.
std::vector<std::int8_t> wave(std::span<const int> numbers, double middle, double size)
{
    std::vector<std::int8_t> table;
    table.resize(std::size_t(numbers[1]));
    for (std::size_t i = 0; i < table.size(); ++i)
        table[i] = std::int8_t(middle + size * double(MATH_sin(float(i) / float(table.size()))));
    return table;
}

// Reads a text line by line and keeps what is still open between the lines: the made sample that
// takes parts, and the sound that takes layers. Files are read at once, while made samples get
// empty places that finish() fills. Since a layer looks up its sample by name, the sample's line
// has to come first.
class BankReader
{
public:
    explicit BankReader(const ReadFile& read) : m_read(read) {}
    void readLine(SoundLine& line);
    BankText finish();

private:
    // The first is an index into the bank's samples, or into its streams if the sample is
    // streamed.
    struct Takes // of a sample: they lie one behind the other
    {
        std::size_t first, count;
    };
    // A sample still to be made, with the places that readSample has set aside for its takes.
    struct Recipe
    {
        SoundRecipe recipe;
        std::string name; // the seed of the takes
        Takes takes;
        bool streamed;
    };

    void readSample(SoundLine& line);
    void readLayer(SoundLine& line);
    void finishSound();
    void makeSamples();

    // Held by reference, so the function has to outlive the reader.
    const ReadFile& m_read;
    BankText m_bank;
    // Samples that a layer can name. Streamed ones are left out, so a layer that names one fails.
    std::map<std::string, Takes> m_samples;
    // Holds the names of all samples read, streamed or not, to find a name that comes twice.
    std::set<std::string> m_streams;
    std::vector<Recipe> m_recipes;
    // True from the line of a made sample until the first line that is not a part.
    bool m_inRecipe = false;
    std::string m_sound; // the one whose layers come
    // The open sound's layers, each with the first take of its sample. finishSound copies them for
    // every take.
    BankSound m_layers;
    // The highest number of takes among the layers so far, and 1 for a sound without layers.
    std::size_t m_soundTakes = 1;
};

// The last sound has no line after it to close it, so that is done here. The bank is moved out,
// which leaves the reader spent: call this once, after the last line.
BankText BankReader::finish()
{
    finishSound();
    makeSamples();
    return std::move(m_bank);
}

void BankReader::readLine(SoundLine& line)
{
    // Parts are looked at before m_inRecipe is cleared, so that several can follow one sample.
    // After a layer or sound line, a part fails even if a made sample stands further up.
    if (SoundRecipe::isPart(line.kind))
    {
        if (!m_inRecipe)
            line.fail("a " + line.kind + " belongs to a sample that is made");
        return m_recipes.back().recipe.add(line);
    }
    m_inRecipe = false;
    if (line.kind == "sample")
        return readSample(line);
    if (line.kind == "layer")
        return readLayer(line);
    if (line.kind != "sound" || line.name.empty())
        line.fail("a line begins with \"sample\", \"tone\", \"noise\", \"sound\" or \"layer\" and its name");
    // The sound before must be closed while m_sound still has its name, because finishSound stores
    // the takes under it.
    finishSound();
    m_sound = line.name;
}

void BankReader::readSample(SoundLine& line)
{
    // The insertion is part of the test: it reports false for a name that is there already, so
    // streamed and other samples share one set of names.
    if (line.name.empty() || m_samples.contains(line.name) || !m_streams.insert(line.name).second)
        line.fail("a sample needs a name of its own");
    BankSample sample;
    sample.codec = takeCodec(line);
    sample.scalable = line.takeNumber("scalable", 0, 0, 1) != 0;
    const bool streamed = line.takeNumber("streamed", 0, 0, 1) != 0;
    const std::string loop = line.take("loop"), wav = line.take("wav"), song = line.take("song");
    const auto takes = std::size_t(line.takeNumber("takes", 1, 1, 32));
    std::vector<BankSample>& samples = streamed ? m_bank.streams : m_bank.samples;
    // Noted before the places are added. With 5 samples in the list and 3 takes, this is {5, 3}
    // and stands for the indices 5, 6 and 7.
    const Takes place{samples.size(), takes};
    if (!song.empty())
    {
        const std::vector<std::byte> text = m_read(song);
        sample.sound = playSong(readSong({reinterpret_cast<const char*>(text.data()), text.size()}, song));
        readLoop(sample, loop, sample.sound.length(), line);
        smoothEnds(sample);
    }
    else if (wav.empty())
    {
        // Without a song or wav the sample is made from the parts that follow. There is no sound
        // yet, so the loop is checked against the length that the recipe announces.
        m_recipes.push_back({SoundRecipe(line), line.name, place, streamed});
        m_inRecipe = true;
        readLoop(sample, loop, m_recipes.back().recipe.length(), line);
    }
    else
    {
        sample.sound = readWav(m_read(wav), wav);
        readLoop(sample, loop, sample.sound.length(), line);
        smoothEnds(sample);
    }
    // Takes of a file are equal copies. Those of a recipe share codec and loop and have no sound
    // until makeSamples. Streams get their name once for each take, so that streamNames and
    // streams keep the same indices.
    samples.insert(samples.end(), takes, sample);
    if (streamed)
        m_bank.streamNames.insert(m_bank.streamNames.end(), takes, line.name);
    else
        m_samples.emplace(line.name, place);
}

// A sound has as many takes as the richest of its layers.
void BankReader::finishSound()
{
    if (m_sound.empty())
        return;
    // With layers of 3 and 2 takes the sound is stored three times: the first layer plays its
    // takes 0, 1, 2 and the second 0, 1, 0. Names and sounds are added together, so an index means
    // the same in both lists.
    for (std::size_t take = 0; take < m_soundTakes; ++take)
    {
        m_bank.soundNames.push_back(m_sound);
        // A fresh copy, because the loop below moves layer.sample on from the first take. Every
        // sample has at least one take, so its first index belongs to no other sample and is
        // enough to find it.
        BankSound& sound = m_bank.sounds.emplace_back(m_layers);
        for (BankLayer& layer : sound)
            for (const auto& [name, takes] : m_samples)
                if (takes.first == layer.sample)
                {
                    layer.sample += take % takes.count;
                    break;
                }
    }
    m_sound.clear();
    m_layers.clear();
    m_soundTakes = 1;
}

// Makes each take as a job of its own, so that the takes of one recipe can run side by side. The
// jobs point into m_recipes, which must not grow meanwhile.
void BankReader::makeSamples()
{
    struct Take
    {
        const Recipe* recipe;
        std::size_t number;
    };
    std::vector<Take> takes;
    for (const Recipe& recipe : m_recipes)
        for (std::size_t take = 0; take < recipe.takes.count; ++take)
            takes.push_back({&recipe, take});
    // The longest first, so that no processor is left alone with one in the end.
    std::ranges::stable_sort(takes, std::greater(),
                             [](const Take& take) { return take.recipe->recipe.length(); });
    forEachInParallel(takes.size(),
                      [&](std::size_t i)
                      {
                          const auto& [recipe, take] = takes[i];
                          std::vector<BankSample>& samples =
                              recipe->streamed ? m_bank.streams : m_bank.samples;
                          // All places exist since readSample, and no two jobs share one. The
                          // lists therefore keep their size and need no lock.
                          BankSample& sample = samples[recipe->takes.first + take];
                          // The seed is built from the name and the number of the take, as in
                          // "step.0", and not from the order of the jobs. Sorting and running in
                          // parallel leave the result as it is.
                          sample.sound = recipe->recipe.make(recipe->name + "." + std::to_string(take));
                          if (!recipe->streamed)
                              smoothEnds(sample);
                      });
}

void BankReader::readLayer(SoundLine& line)
{
    const auto sample = m_samples.find(line.name);
    if (m_sound.empty() || sample == m_samples.end())
        line.fail("a layer belongs to a sound and names a sample above");
    // Holds the first take for now; finishSound adds the offset for the others.
    BankLayer layer{sample->second.first, {}, {}, {}, {}};
    m_soundTakes = std::max(m_soundTakes, sample->second.count);
    for (const LayerKey& key : kLayerKeys)
        if (const std::string value = line.take(std::string(key.name)); !value.empty())
            layer.tags.push_back({key.tag, int(line.number(value, key.lowest, key.highest))});
    // The low end goes to tag 1 or 3 and the high end to the tag after it, 2 or 4.
    for (const auto& [key, low] : {std::pair("velocities", 1), std::pair("notes", 3)})
        if (const std::string range = line.take(key); !range.empty())
        {
            // A single number such as "60" has no dots, so dots becomes its size and 60 is used
            // for both ends. For "40..80" it is 2, which gives "40" and "80". The second min keeps
            // substr inside the text.
            const std::size_t dots = std::min(range.find(".."), range.size());
            const std::string_view high = std::string_view(range).substr(std::min(dots + 2, range.size()));
            layer.tags.push_back({low, int(line.number(range.substr(0, dots), 0, 127))});
            layer.tags.push_back({low + 1, int(line.number(dots == range.size() ? range : high, 0, 127))});
        }

    if (const std::vector<int> numbers = line.takeList("envelope", -1, 100'000); !numbers.empty())
    {
        // One level and then pairs make an odd count. 511 numbers are the first level and 255
        // pairs.
        if (numbers.size() < 3 || numbers.size() % 2 == 0 || numbers.size() > 511)
            line.fail("an envelope is LEVEL,TICKS:LEVEL and more of these pairs");
        // takeList checks ticks and levels against one wide range, so the levels are brought into
        // 0..127 here.
        layer.tags.push_back({28, std::clamp(numbers[0], 0, 127)});
        for (std::size_t i = 1; i < numbers.size(); i += 2)
            layer.envelope.push_back({numbers[i], std::clamp(numbers[i + 1], 0, 127)});
    }
    if (const std::vector<int> numbers = line.takeList("vibrato", 1, 1200); !numbers.empty())
    {
        // The list's limit of 1200 is meant for the cents, so the ticks need a check of their own.
        if (numbers.size() != 2 || numbers[1] > 255)
            line.fail("a vibrato is CENTS,TICKS with up to 255 ticks");
        // The depth in cents has its own tag, and the table holds just the shape, within 1..127
        // around 64.
        layer.tags.push_back({34, numbers[0]});
        layer.vibrato = wave(numbers, 64, 63);
    }
    if (const std::vector<int> numbers = line.takeList("tremolo", 1, 255); !numbers.empty())
    {
        if (numbers.size() != 2 || numbers[0] > 100)
            line.fail("a tremolo is PERCENT,TICKS");
        // Half the depth: 100 percent gives 63.5 and a table within 0..127, 50 percent gives 31.75
        // and one from about 63 to 127. The top stays at 127, so a tremolo only lowers the level.
        // The depth lies in the table and needs no tag.
        const double half = 0.635 * numbers[0];
        layer.tremolo = wave(numbers, 127 - half, half);
    }
    m_layers.push_back(std::move(layer));
}

} // namespace

BankText readBankLines(std::span<SoundLine> lines, const ReadFile& read)
{
    BankReader reader(read);
    for (SoundLine& line : lines)
    {
        reader.readLine(line);
        // Comes after readLine, which has by then taken the values it knows out of the line.
        line.finish();
    }
    return reader.finish();
}

BankText readBankText(std::string_view text, std::string_view name, const ReadFile& read)
{
    std::vector<SoundLine> lines = readSoundLines(text, name);
    return readBankLines(lines, read);
}

// Files that a text names are looked up from the banks' folder. The bank's name is that of the
// text without folder and extension, so steps.txt becomes steps.bnk.
static void build(const Place& place)
{
    place.forEachFile("content/sound/banks", ".txt",
                      [&](const std::string& name)
                      {
                          const BankText bank =
                              readBankText(place.readText(name), name,
                                           [&](const std::string& file)
                                           { return place.read("content/sound/banks/" + file); });
                          place.write("data/audio/" + fs::path(name).stem().string() + ".bnk",
                                      buildBank(bank.samples, bank.sounds));
                      });
}

static int command(std::span<const std::string> arguments)
{
    if (arguments.size() != 2)
    {
        std::printf("forge sound TEXT BANK\n");
        return 1;
    }
    const fs::path text = arguments[0];
    // A bare file name has no parent path, and "." stands in for it. The same folder serves for
    // the files that the text names.
    const Place place(text.has_parent_path() ? text.parent_path().string() : ".", "");
    const BankText bank = readBankText(place.readText(text.filename().string()), arguments[0],
                                       [&](const std::string& file) { return place.read(file); });
    const std::vector<std::byte> image = buildBank(bank.samples, bank.sounds);
    // Made absolute so that a bare file name has a folder too.
    const fs::path target = fs::absolute(arguments[1]);
    Place("", target.parent_path().string()).write(target.filename().string(), image);
    // The number printed is the sound's index in the bank; takes of one sound appear as several
    // lines with the same name.
    for (std::size_t i = 0; i < bank.soundNames.size(); ++i)
        std::printf("%4zu %s\n", i, bank.soundNames[i].c_str());
    return 0;
}

static const Format kSound = {.name = "sound",
                              .summary = "sound banks from texts: TEXT BANK",
                              .sources = {"content/sound/banks"},
                              .build = build,
                              .command = command};
// Has to stand below kSound, since objects in one file are set up in the order of their
// definition.
static const Registration kRegistered(kSound);

} // namespace Forge
