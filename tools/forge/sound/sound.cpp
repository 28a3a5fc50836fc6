// forge sound TEXT BANK; the game's build makes data/audio/NAME.bnk from each content/sound/NAME.txt.

#include "forge/sound/sound.h"

#include "forge/forge.h"
#include "forge/text/words.h"
#include "system/angle.h"
#include "system/number.h"

#include <filesystem>

namespace fs = std::filesystem;

namespace Forge
{

namespace
{

struct LayerKey
{
    std::string_view name;
    int tag, lowest, highest;
};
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

// A line: its first word, the name behind it, and what it sets. Each value is taken once; what is left over
// in the end is a mistake.
class Line
{
public:
    Line(std::string_view text, std::string place) : m_place(std::move(place))
    {
        for (const std::string& word : splitWords(text))
            if (const std::size_t equals = word.find('='); equals != word.npos)
                m_values.emplace(word.substr(0, equals), word.substr(equals + 1));
            else if (kind.empty())
                kind = word;
            else if (name.empty())
                name = word;
            else
                fail("\"" + word + "\" is not KEY=VALUE");
    }

    std::string kind, name;

    [[noreturn]] void fail(const std::string& what) const { throw Error(m_place + ": " + what); }
    std::string take(const std::string& key)
    {
        const auto node = m_values.extract(key);
        return node ? node.mapped() : "";
    }
    double number(std::string_view text, double lowest, double highest) const
    {
        const auto value = NUMBER_read<double>(text);
        if (!value || !(*value >= lowest && *value <= highest))
            fail("\"" + std::string(text) + "\" is no number from " + std::to_string(int(lowest)) + " to " +
                 std::to_string(int(highest)));
        return *value;
    }
    double takeNumber(const std::string& key, double otherwise, double lowest, double highest)
    {
        const std::string text = take(key);
        return text.empty() ? otherwise : number(text, lowest, highest);
    }
    // "30:80,-1:80" as four numbers.
    std::vector<int> takeList(const std::string& key, int lowest, int highest)
    {
        std::vector<int> numbers;
        const std::string text = take(key);
        for (std::string_view rest = text; !rest.empty();)
        {
            const std::size_t end = std::min(rest.find_first_of(",:"), rest.size());
            numbers.push_back(int(number(rest.substr(0, end), lowest, highest)));
            rest.remove_prefix(std::min(end + 1, rest.size()));
        }
        return numbers;
    }
    void finish() const
    {
        if (!m_values.empty())
            fail("\"" + m_values.begin()->first + "\" means nothing to a " + kind);
    }

private:
    const std::string m_place;
    std::map<std::string, std::string> m_values;
};

SndCodec takeCodec(Line& line)
{
    static const std::map<std::string, SndCodec> kCodecs = {
        {"", SndCodec::adpcm},      {"pcm16", SndCodec::pcm16}, {"pcm8", SndCodec::pcm8},
        {"adpcm", SndCodec::adpcm}, {"lpc", SndCodec::lpc},     {"lpc_small", SndCodec::lpcSmall}};
    const std::string name = line.take("codec");
    const auto codec = kCodecs.find(name);
    if (codec == kCodecs.end())
        line.fail("there is no codec \"" + name + "\"");
    return codec->second;
}

// A made sample whose parts still come.
struct Recipe
{
    int rate;
    double seconds;
    std::string loop;
    std::vector<SoundPart> parts;
};

// The loop is "1000..9000", in samples; either end can be left out.
void finishSample(BankSample& sample, const std::string& loop, const Line& line)
{
    if (loop.empty())
        return endInSilence(sample.sound);
    const std::size_t dots = loop.find("..");
    if (dots == loop.npos)
        line.fail("a loop is FIRST..LAST");
    const auto last = double(sample.sound.length()) - 1;
    const std::string low = loop.substr(0, dots), high = loop.substr(dots + 2);
    sample.loopStart = low.empty() ? 0 : int(line.number(low, 0, last));
    sample.loopEnd = high.empty() ? int(last) : int(line.number(high, sample.loopStart + 1, last));
    joinLoop(sample.sound, std::size_t(sample.loopStart), std::size_t(sample.loopEnd));
}

std::vector<std::int8_t> wave(std::span<const int> numbers, double middle, double size)
{
    std::vector<std::int8_t> table;
    table.resize(std::size_t(numbers[1]));
    for (std::size_t i = 0; i < table.size(); ++i)
        table[i] = std::int8_t(middle + size * double(MATH_sin(float(i) / float(table.size()))));
    return table;
}

class BankReader
{
public:
    BankReader(std::string_view name, const std::function<std::vector<std::byte>(const std::string&)>& read)
        : m_name(name), m_read(read)
    {
    }
    BankText read(std::string_view text);

private:
    void readLine(Line& line);
    void readSample(Line& line);
    void readPart(Line& line);
    void readLayer(Line& line);
    void makeSample(const Line& line); // the one whose parts are all there

    const std::string m_name;
    const std::function<std::vector<std::byte>(const std::string&)>& m_read;
    BankText m_bank;
    std::map<std::string, std::size_t> m_samples;
    std::optional<Recipe> m_recipe;
};

BankText BankReader::read(std::string_view text)
{
    for (int number = 1; !text.empty(); ++number)
    {
        const std::size_t end = std::min(text.find('\n'), text.size());
        Line line(text.substr(0, end), m_name + ":" + std::to_string(number));
        text.remove_prefix(std::min(end + 1, text.size()));
        if (!line.kind.empty())
            readLine(line);
        line.finish();
        if (text.empty())
            makeSample(line);
    }
    return std::move(m_bank);
}

void BankReader::readLine(Line& line)
{
    if (line.kind == "tone" || line.kind == "noise")
        return readPart(line);
    makeSample(line);
    if (line.kind == "sample")
        return readSample(line);
    if (line.kind == "layer")
        return readLayer(line);
    if (line.kind != "sound" || line.name.empty())
        line.fail("a line begins with \"sample\", \"tone\", \"noise\", \"sound\" or \"layer\" and its name");
    m_bank.soundNames.push_back(line.name);
    m_bank.sounds.emplace_back();
}

void BankReader::readSample(Line& line)
{
    if (line.name.empty() || !m_samples.emplace(line.name, m_bank.samples.size()).second)
        line.fail("a sample needs a name of its own");
    BankSample& sample = m_bank.samples.emplace_back();
    sample.codec = takeCodec(line);
    sample.scalable = line.takeNumber("scalable", 0, 0, 1) != 0;
    const std::string loop = line.take("loop");
    if (const std::string wav = line.take("wav"); !wav.empty())
    {
        sample.sound = readWav(m_read(wav), wav);
        finishSample(sample, loop, line);
        return;
    }
    m_recipe = {int(line.takeNumber("rate", 22050, 4000, 48000)),
                line.takeNumber("seconds", 0.5, 0.001, 60),
                loop,
                {}};
}

void BankReader::readPart(Line& line)
{
    if (!m_recipe)
        line.fail("a " + line.kind + " belongs to a sample that is made");
    SoundPart part;
    part.noise = line.kind == "noise";
    part.from = line.takeNumber("from", part.noise ? 100 : 440, 1, 24000);
    part.to = line.takeNumber("to", part.noise ? 8000 : 0, 1, 24000);
    part.overtones = line.takeNumber("overtones", 0, 0, 0.95);
    part.level = line.takeNumber("level", part.level, 0, 1);
    part.begin = line.takeNumber("begin", 0, 0, 60);
    part.attack = line.takeNumber("attack", part.attack, 0.0005, 60);
    part.decay = line.takeNumber("decay", 0, 0.0005, 60);
    m_recipe->parts.push_back(part);
}

void BankReader::makeSample(const Line& line)
{
    if (!m_recipe)
        return;
    BankSample& sample = m_bank.samples.back();
    sample.sound = Forge::makeSample(m_recipe->rate, m_recipe->seconds, m_recipe->parts);
    finishSample(sample, m_recipe->loop, line);
    m_recipe.reset();
}

void BankReader::readLayer(Line& line)
{
    const auto sample = m_samples.find(line.name);
    if (m_bank.sounds.empty() || sample == m_samples.end())
        line.fail("a layer belongs to a sound and names a sample above");
    BankLayer layer{sample->second, {}, {}, {}, {}};
    for (const LayerKey& key : kLayerKeys)
        if (const std::string value = line.take(std::string(key.name)); !value.empty())
            layer.tags.push_back({key.tag, int(line.number(value, key.lowest, key.highest))});
    for (const auto& [key, low] : {std::pair("velocities", 1), std::pair("notes", 3)})
        if (const std::string range = line.take(key); !range.empty())
        {
            const std::size_t dots = std::min(range.find(".."), range.size());
            const std::string_view high = std::string_view(range).substr(std::min(dots + 2, range.size()));
            layer.tags.push_back({low, int(line.number(range.substr(0, dots), 0, 127))});
            layer.tags.push_back({low + 1, int(line.number(dots == range.size() ? range : high, 0, 127))});
        }

    if (const std::vector<int> numbers = line.takeList("envelope", -1, 100'000); !numbers.empty())
    {
        if (numbers.size() < 3 || numbers.size() % 2 == 0 || numbers.size() > 511)
            line.fail("an envelope is LEVEL,TICKS:LEVEL and more of these pairs");
        layer.tags.push_back({28, std::clamp(numbers[0], 0, 127)});
        for (std::size_t i = 1; i < numbers.size(); i += 2)
            layer.envelope.push_back({numbers[i], std::clamp(numbers[i + 1], 0, 127)});
    }
    if (const std::vector<int> numbers = line.takeList("vibrato", 1, 1200); !numbers.empty())
    {
        if (numbers.size() != 2 || numbers[1] > 255)
            line.fail("a vibrato is CENTS,TICKS with up to 255 ticks");
        layer.tags.push_back({34, numbers[0]});
        layer.vibrato = wave(numbers, 64, 63);
    }
    if (const std::vector<int> numbers = line.takeList("tremolo", 1, 255); !numbers.empty())
    {
        if (numbers.size() != 2 || numbers[0] > 100)
            line.fail("a tremolo is PERCENT,TICKS");
        const double half = 0.635 * numbers[0];
        layer.tremolo = wave(numbers, 127 - half, half);
    }
    m_bank.sounds.back().push_back(std::move(layer));
}

} // namespace

BankText readBankText(std::string_view text, std::string_view name,
                      const std::function<std::vector<std::byte>(const std::string&)>& read)
{
    return BankReader(name, read).read(text);
}

static void build(const Place& place)
{
    place.forEachFile("content/sound", ".txt",
                      [&](const std::string& name)
                      {
                          const BankText bank = readBankText(place.readText(name), name,
                                                             [&](const std::string& file)
                                                             { return place.read("content/sound/" + file); });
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
    const Place place(text.has_parent_path() ? text.parent_path().string() : ".", "");
    const BankText bank = readBankText(place.readText(text.filename().string()), arguments[0],
                                       [&](const std::string& file) { return place.read(file); });
    const std::vector<std::byte> image = buildBank(bank.samples, bank.sounds);
    const fs::path target = fs::absolute(arguments[1]);
    Place("", target.parent_path().string()).write(target.filename().string(), image);
    for (std::size_t i = 0; i < bank.soundNames.size(); ++i)
        std::printf("%4zu %s\n", i, bank.soundNames[i].c_str());
    return 0;
}

static const Format kSound = {.name = "sound",
                              .summary = "sound banks from texts: TEXT BANK",
                              .sources = {"content/sound"},
                              .build = build,
                              .command = command};
static const Registration kRegistered(kSound);

} // namespace Forge
