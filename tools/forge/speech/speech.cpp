// Makes what the commentator says: data/locale/pbp_eng.evt, hdr_eng.big and dat_eng.big
// (src/audio/commentary/speech.cpp loads them), and lines_eng.txt, which tells tools the recordings' texts.
// content/speech/README.md shows how the texts are written.

#include "file/archive.h"
#include "forge/forge.h"
#include "forge/sound/sound_stream.h"
#include "forge/speech/names.h"
#include "forge/speech/records.h"
#include "snd/codec/lpc.h"
#include "snd/stream/stream.h"
#include "system/byte_order.h"

#include <set>

namespace Forge
{

namespace
{

constexpr std::string_view kLanguage = "eng";
constexpr int kFirstRecord = 1000; // the players' names have the number of their event

// Raise it when another voice, level or codec makes the recordings sound different: they are kept by their
// texts alone, since they take long to make.
constexpr std::string_view kVoiceVersion = "3";

// dB of noise below the voice. Three more would make the files a tenth larger.
constexpr float kClearEnough = 36;
constexpr double kLeastClarity = 30; // of the whole recording as it is decoded

struct SpeechPlan
{
    std::vector<SpeechEventRecord> events;
    std::map<std::pair<SpeechEvent, std::size_t>, std::unique_ptr<SpeechRecord>> records;
};

std::vector<int> argumentsOf(const WantedBits& call)
{
    std::vector<int> arguments;
    for (const WantedBit& wanted : call)
        arguments.push_back(wanted.argument);
    return arguments;
}

// The texts that one record can hold: they belong to the same part of a line, go with a name in the same way
// and want bits of the same arguments.
struct TextGroup
{
    std::string part;
    SpeechText::Name name = SpeechText::Name::none;
    Mood nameMood = Mood::calm;
    std::vector<int> arguments;
    SpeechRecord* record = nullptr;
    std::size_t variants = 0;

    bool takes(const TextGroup& other) const
    {
        constexpr std::size_t kMostVariants = 250;
        return part == other.part && name == other.name && nameMood == other.nameMood &&
               arguments == other.arguments && variants < kMostVariants;
    }
};

// A text of the group, with the name before or behind it.
SpeechTemplate templateOf(const TextGroup& group)
{
    SpeechTemplate shape{{{group.record}}, group.nameMood};
    if (group.name == SpeechText::Name::before)
        shape.pieces.insert(shape.pieces.begin(), {.named = 1});
    else if (group.name == SpeechText::Name::behind)
        shape.pieces.push_back({.named = 1});
    return shape;
}

// Adds a template for each way to take one group of each part.
void joinParts(std::vector<SpeechTemplate>& templates, const std::vector<TextGroup>& groups,
               std::span<const std::string> parts, const SpeechTemplate& begun)
{
    if (parts.empty())
    {
        templates.push_back(begun);
        return;
    }
    const auto joinNext = [&](const SpeechPiece& piece)
    {
        SpeechTemplate longer = begun;
        longer.pieces.push_back(piece);
        joinParts(templates, groups, parts.subspan(1), longer);
    };
    if (parts[0] == kSideWord || parts[0] == kOtherSideWord)
        return joinNext({.named = parts[0] == kSideWord ? 1 : 2});
    for (const TextGroup& group : groups)
        if (group.part == parts[0])
            joinNext({.record = group.record});
}

void planEvent(SpeechPlan& plan, SpeechEvent event, const SpeechEventTexts& texts)
{
    SpeechEventRecord& planned = plan.events.emplace_back(SpeechEventRecord{event, &texts, {}});
    std::vector<TextGroup> groups;
    for (std::size_t i = 0; i < texts.texts.size(); ++i)
    {
        const SpeechText& text = texts.texts[i];
        const bool hasName = text.name != SpeechText::Name::none;
        if (text.text.empty())
        {
            planned.templates.push_back({{{.named = 1}}, text.mood});
            continue;
        }
        std::map<std::vector<int>, SpeechRecording> recordings;
        for (const WantedBits& call : text.calls)
        {
            SpeechRecording& recording = recordings[argumentsOf(call)];
            recording.text = i;
            recording.mood = text.mood;
            std::vector<std::uint8_t>& values = recording.calls.emplace_back();
            for (const WantedBit& wanted : call)
                values.push_back(std::uint8_t(wanted.bit));
        }
        for (auto& [arguments, recording] : recordings)
        {
            const TextGroup fresh{text.part, text.name, hasName ? text.mood : Mood::calm, arguments};
            auto group = std::ranges::find_if(groups, [&](const TextGroup& g) { return g.takes(fresh); });
            if (group == groups.end())
            {
                auto& record = plan.records[{event, groups.size()}];
                record = std::make_unique<SpeechRecord>();
                record->id = kFirstRecord + int(plan.records.size());
                record->conditions = arguments;
                groups.push_back(fresh);
                group = groups.end() - 1;
                group->record = record.get();
            }
            group->variants += recording.calls.size();
            group->record->recordings.push_back(std::move(recording));
        }
    }
    for (const TextGroup& group : groups)
        if (group.part.empty())
            planned.templates.push_back(templateOf(group));
    for (const std::vector<std::string>& parts : texts.lines)
        joinParts(planned.templates, groups, parts, {{}, texts.mood});
}

// The voice spells out what it cannot pronounce, which gives more phonemes than letters.
bool isSpeltOut(const std::string& text, int phonemes)
{
    return !text.starts_with(kPhonemesFollow) &&
           phonemes > std::ranges::count_if(text, [](char c) { return c >= 'a' && c <= 'z'; }) + 2;
}

// Returns the samples that the game will hear.
std::vector<float> decode(std::span<const std::byte> stream)
{
    // Tag and size; the number of samples, the channel's offset and a byte that is not used.
    constexpr std::size_t kChunkHead = 8, kPieceHead = 9;
    const auto wordAt = [&](std::size_t at) { return BYTES_readLittle<std::uint32_t>(&stream[at]); };
    std::vector<float> decoded;
    SndLpcDecoder decoder;
    for (std::size_t at = 0; at + kChunkHead < stream.size(); at += wordAt(at + 4))
        if (wordAt(at) == kSndDataChunk)
        {
            const std::size_t begin = decoded.size(), count = wordAt(at + kChunkHead);
            decoded.resize(begin + count);
            const std::size_t head = kChunkHead + kPieceHead;
            decoder.open(stream.subspan(at + head, wordAt(at + 4) - head), int(count), begin == 0);
            decoder.read(std::span(decoded).subspan(begin));
        }
    return decoded;
}

// Returns the ratio in dB of the voice to what the codec has added to it.
double clarityOf(std::span<const std::int16_t> samples, std::span<const std::byte> stream)
{
    const std::vector<float> decoded = decode(stream);
    double power = 1, noise = 1;
    for (std::size_t i = 0; i < samples.size(); ++i)
    {
        const double difference = (i < decoded.size() ? double(decoded[i]) : 0) - samples[i];
        power += double(samples[i]) * samples[i];
        noise += difference * difference;
    }
    return 10 * std::log10(power / noise);
}

class Studio
{
public:
    // Returns the text as a stream of its own.
    std::vector<std::byte> record(const std::string& text, Mood mood, const std::string& nameOf)
    {
        const Checksum key = Checksum()
                                 .add("speech")
                                 .add(kVoiceVersion)
                                 .add(nameOf.empty() ? "line" : "name")
                                 .add(std::to_string(int(mood)))
                                 .add(text);
        if (const std::optional<std::string> stored = Cache::load(key))
        {
            const auto* bytes = reinterpret_cast<const std::byte*>(stored->data());
            return {bytes, bytes + stored->size()};
        }
        SpokenText spoken = m_speaker.say(text, mood);
        if (!nameOf.empty() && isSpeltOut(text, spoken.phonemes))
            throw Error(nameOf + " would be spelt out: content/speech/names.txt needs a line \"name " +
                        nameOf + " = …\"");
        SoundSample sample{kVoiceRate, {std::move(spoken.samples)}};
        endInSilence(sample);
        std::vector<std::byte> stream = buildStream(sample, SndCodec::lpc, kClearEnough);
        if (const double clarity = clarityOf(sample.channels[0], stream); clarity < kLeastClarity)
            throw Error("\"" + text + "\" is recorded badly: its noise lies only " +
                        std::to_string(int(clarity)) + " dB below the voice");
        Cache::store(key, {reinterpret_cast<const char*>(stream.data()), stream.size()});
        return stream;
    }

private:
    Speaker m_speaker;
};

struct Recording
{
    std::string text;
    Mood mood;
    std::string nameOf = {}; // the player, if it is a name
    std::vector<std::byte> stream = {};
};

std::vector<std::byte> recordSilence()
{
    constexpr int kMilliseconds = 90;
    return buildStream({kVoiceRate, {std::vector<std::int16_t>(kVoiceRate * kMilliseconds / 1000)}},
                       SndCodec::lpc);
}

class Archives
{
public:
    void add(const std::string& name, SpeechFiles files)
    {
        m_headers.push_back({name + ".hdr", std::move(files.header)});
        m_data.push_back({name + ".dat", std::move(files.data)});
    }
    void write(const Place& place) const
    {
        const std::string folder = "data/locale/", ending = "_" + std::string(kLanguage) + ".big";
        place.write(folder + "hdr" + ending, BIG_build(m_headers));
        place.write(folder + "dat" + ending, BIG_build(m_data));
    }

private:
    std::vector<ArchiveSource> m_headers, m_data;
};

// Returns the texts of all records in their order, then the names of the sides and of the players.
std::vector<Recording> recordAll(const Place& place, const SpeechScript& script, const SpeechPlan& plan,
                                 std::span<const NameToSpeak> sides, std::span<const NameToSpeak> players)
{
    std::vector<Recording> recordings;
    for (const auto& [key, record] : plan.records)
        for (const SpeechRecording& recording : record->recordings)
            recordings.push_back({script.at(key.first).texts[recording.text].text, recording.mood});
    for (const NameToSpeak& side : sides)
        for (const Mood mood : {Mood::calm, Mood::excited})
            recordings.push_back({side.spoken, mood});
    for (const NameToSpeak& player : players)
        for (const Mood mood : {Mood::calm, Mood::excited})
            recordings.push_back({player.spoken, mood, player.name});
    const SpokenWords words(place);
    Studio studio;
    forEachInParallel(recordings.size(),
                      [&](std::size_t i)
                      {
                          Recording& one = recordings[i];
                          const std::string text = one.nameOf.empty() ? words.spell(one.text) : one.text;
                          one.stream = studio.record(text, one.mood, one.nameOf);
                      });
    return recordings;
}

} // namespace

static void build(const Place& place)
{
    const SpeechScript script = readSpeechScript(place, "content/speech/lines");
    SpeechPlan plan;
    for (const auto& [event, texts] : script)
        planEvent(plan, event, texts);
    const std::vector<NameToSpeak> players = readPlayersToName(place);
    const std::vector<NameToSpeak> sides = readSidesToName(place);
    std::vector<Recording> recordings = recordAll(place, script, plan, sides, players);

    Archives archives;
    std::string lines;
    auto next = recordings.begin();
    const auto add = [&](const std::string& name, const SpeechRecord& record)
    {
        std::vector<std::vector<std::byte>> streams;
        for (std::size_t i = 0; i < record.recordings.size(); ++i, ++next)
        {
            lines += std::to_string(record.id) + " " + std::to_string(record.subId) + " " +
                     std::to_string(i) + " " + (next->nameOf.empty() ? next->text : next->nameOf) + "\n";
            streams.push_back(std::move(next->stream));
        }
        archives.add(name, buildRecord(record, streams));
    };
    for (const auto& [key, record] : plan.records)
        add(std::string(SPEECH_infoOf(key.first).name) + "_" + std::to_string(key.second), *record);
    archives.add("silence",
                 buildRecord({.id = kFirstRecord, .recordings = {{.calls = {{}}}}}, {{recordSilence()}}));
    const auto addName = [&](const std::string& name, SpeechEvent event, int number)
    {
        add(name, {.id = int(event),
                   .subId = number,
                   .conditions = {2}, // spoken with this emphasis
                   .recordings = {{.calls = {{0}}}, {.calls = {{1}}}}});
    };
    std::set<std::uint32_t> numbers;
    for (const NameToSpeak& side : sides)
    {
        const std::uint32_t number = SPEECH_sideNumber(side.id);
        if (!numbers.insert(number).second)
            throw Error("two sides have the number " + std::to_string(number) + " for the commentator");
        addName("side_" + std::to_string(side.id), SpeechEvent::sideName, int(number));
    }
    // The game takes the first name of this kind for the end of the records that every match needs.
    for (const NameToSpeak& player : players)
    {
        char name[16];
        std::snprintf(name, sizeof name, "%05d", player.id);
        addName(name, SpeechEvent::playerName, player.id);
    }
    const std::string language(kLanguage);
    place.write("data/locale/pbp_" + language + ".evt", buildEventFile(plan.events));
    place.write("data/locale/lines_" + language + ".txt", lines);
    archives.write(place);
}

// For those who write names.txt.
static int listNames(std::span<const std::string> arguments)
{
    if (arguments.size() != 1)
        throw Error("forge speech FOLDER, which holds content/");
    for (const NameToSpeak& player : readPlayersToName(Place(arguments[0], "")))
        std::printf("%05d %s\t%s\n", player.id, player.name.c_str(), player.spoken.c_str());
    return 0;
}

static const Format kSpeech = {.name = "speech",
                               .summary = "what the commentator says; FOLDER lists how he speaks the names",
                               .sources = {"content/speech", "content/db/schema.txt",
                                           "content/db/main/players.csv", "content/db/main/teams.csv",
                                           "content/db/main/teamplayerlinks.csv"},
                               .build = build,
                               .command = listNames,
                               .heavy = true};
static const Registration kRegistered(kSpeech);

} // namespace Forge
