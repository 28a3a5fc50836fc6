/*
 * Turns tag lists into checked sample and stream headers. Tags first collects the values by tag
 * number, and the parsers then copy them over the defaults of the result. For a bank sample,
 * fill() takes the plain fields and complete() checks them, then resolves the data and tables to
 * spans in the bank; the order matters, since the later steps rely on the codec and channel count
 * checked before. A stream header merges the tags of its whole chain of headers and copies the
 * time marks.
 */
#include "snd/codec/header.h"

// Entry 64 is 0, the middle; the steps are about 400 there and shrink to a few units at both ends.
static constexpr std::array<SndAngle, 128> kPanAngles = {
    -16384, -16377, -16362, -16337, -16302, -16258, -16203, -16139, -16065, -15982, -15889, -15786, -15674,
    -15552, -15421, -15281, -15132, -14973, -14806, -14629, -14444, -14250, -14047, -13836, -13617, -13389,
    -13154, -12910, -12659, -12400, -12134, -11860, -11579, -11292, -10997, -10696, -10388, -10074, -9755,
    -9429,  -9097,  -8760,  -8418,  -8071,  -7719,  -7362,  -7001,  -6635,  -6266,  -5893,  -5516,  -5136,
    -4753,  -4367,  -3978,  -3587,  -3194,  -2799,  -2402,  -2004,  -1605,  -1204,  -803,   -401,   0,
    408,    816,    1223,   1630,   2036,   2440,   2843,   3244,   3643,   4040,   4434,   4826,   5215,
    5600,   5982,   6360,   6734,   7104,   7470,   7831,   8187,   8538,   8884,   9224,   9559,   9887,
    10210,  10526,  10835,  11138,  11434,  11723,  12004,  12279,  12545,  12804,  13054,  13297,  13531,
    13757,  13975,  14183,  14383,  14574,  14756,  14929,  15092,  15246,  15391,  15526,  15652,  15767,
    15873,  15969,  16055,  16132,  16198,  16254,  16300,  16336,  16362,  16377,  16383};

SndAngle SND_panToAngle(int pan)
{
    return kPanAngles[pan];
}

// channels must be 1 to 6, as it picks the row; the places a row leaves out are 0. A pair on two
// outputs goes to -16384 and 16384 instead of -8192 and 8192.
std::array<SndAngle, kSndChannels> SND_channelAngles(int channels, int outputChannels)
{
    static constexpr std::array<SndAngle, kSndChannels> kAngles[] = {
        {0},
        {-8192, 8192},
        {-10923, 10922, -32768},
        {-8192, 8192, -24576, 24576},
        {-8192, 0, 8192, -24576, 24576},
        {-8192, 0, 8192, -24576, 24576, 0},
    };
    if (channels == 2 && outputChannels == 2)
        return {-16384, 16384};
    return kAngles[channels - 1];
}

// Lists the values of SndCodec; the parsers cast a number to it only after this check.
bool SND_isCodec(int id)
{
    return id == 4 || id == 8 || id == 9 || id == 10 || id == 22;
}

static constexpr int kAngleTags[] = {0x9C, 0x9D, 0x9E, 0x9F, 0xA6, 0xA7};

namespace
{

// A header as it was read: its last value of each tag.
class Tags
{
public:
    // Up to the next header, or to the list's end.
    bool read(SndTagReader& list)
    {
        // Adds to what is already there, so calls for successive headers let the later value win.
        // The loop stops on the separator, which the caller can still see in list.tag().
        while (list.next() && list.tag() != kSndTagNext)
            m_tags[list.tag()] = {true, list.value(), list.data()};
        return !list.isCut();
    }

    const std::span<const std::byte>& data(int tag) const { return m_tags[tag].data; }
    // A field that no tag sets keeps its value.
    template<class Field>
    void set(Field& field, int tag) const
    {
        if (m_tags[tag].given)
            field = Field(m_tags[tag].value);
    }
    // Where a tag points, counted from the bank's start: so far behind its own data. -1 without the tag.
    std::int64_t target(int tag, std::span<const std::byte> bank) const
    {
        // Data at 100 in the bank with the value 40 gives 140. The tag's data must therefore lie
        // in the bank itself.
        const Tag& found = m_tags[tag];
        return found.given ? found.data.data() - bank.data() + found.value : -1;
    }

private:
    struct Tag
    {
        bool given;
        std::int32_t value;
        std::span<const std::byte> data;
    };
    // Indexed by tag; cleared, so that nothing counts as given before read().
    std::array<Tag, 256> m_tags{};
};

} // namespace

static std::array<SndAngle, kSndChannels> anglesOf(const Tags& tags, int channels, int outputChannels)
{
    auto angles = SND_channelAngles(channels, outputChannels);
    // A pair on two outputs keeps its default angles; otherwise the tags shift each channel from
    // its default.
    if (channels == 2 && outputChannels == 2)
        return angles;
    for (std::size_t i = 0; i < angles.size(); ++i)
    {
        SndAngle offset = 0;
        tags.set(offset, kAngleTags[i]);
        angles[i] = SndAngle(angles[i] + offset);
    }
    return angles;
}

// Copies without checking; complete() does that. Tags that are missing leave the defaults of
// SndSampleHeader, and time marks without a tag are empty.
static void fill(SndSampleHeader& header, const Tags& tags)
{
    tags.set(header.velocities.low, 1);
    tags.set(header.velocities.high, 2);
    tags.set(header.notes.low, 3);
    tags.set(header.notes.high, 4);
    tags.set(header.priority, 6);
    tags.set(header.rootNote, 7);
    tags.set(header.bendRange, 10);
    tags.set(header.pan, 12);
    tags.set(header.panSpread, 13);
    tags.set(header.volume, 14);
    tags.set(header.volumeSpread, 15);
    tags.set(header.pitch, 16);
    tags.set(header.pitchSpread, 17);
    tags.set(header.send, 19);
    tags.set(header.envelopeStart, 28);
    tags.set(header.tremoloStarts, 31);
    tags.set(header.vibratoDepth, 34);
    tags.set(header.vibratoAnywhere, 35);
    tags.set(header.sharedPitchSpread, 36);
    tags.set(header.revision, 0x80);
    tags.set(header.channels, 0x82);
    tags.set(header.rate, 0x84);
    tags.set(header.sampleCount, 0x85);
    tags.set(header.loopStart, 0x86);
    tags.set(header.loopEnd, 0x87);
    tags.set(header.outputs, 0x8C);
    for (std::size_t i = 0; i < kSndChannels; ++i)
        header.timeMarks[i] = tags.data(kSndTimeMarkTags[i]);
}

// What so many samples take at least. Packed ones that are longer end early when they are cut.
static std::int64_t leastBytes(SndCodec codec, std::int64_t samples)
{
    switch (codec)
    {
    case SndCodec::pcm16:
        return samples * 2;
    case SndCodec::pcm8:
        return samples;
    case SndCodec::adpcm:
        // Counts whole blocks: 29 samples take 2 blocks, 30 bytes.
        return (samples + 27) / 28 * 15;
    default:
        // The number of LPC samples does not tell their size, so one byte is enough if there are
        // samples.
        return std::min<std::int64_t>(samples, 1);
    }
}

// Finds the samples of each channel, which lie in the bank and are as long as the header says.
static const char* findData(SndSampleHeader& header, const Tags& tags, std::span<const std::byte> bank)
{
    // loopEnd is -1 without a tag; 0 also means no loop.
    const bool loops = header.loopEnd > 0;
    if (header.sampleCount <= 0)
        return "has no samples";
    if (loops &&
        (header.loopStart < 0 || header.loopStart > header.loopEnd || header.loopEnd >= header.sampleCount))
        return "has a loop outside its samples";
    // Such a sample is stored in two parts: data up to loopStart, and the loop in loopData. A loop
    // from 1000 to 4999 needs room for 1000 samples, then for 4000, as both ends belong to it.
    const bool ownLoop = loops && (header.codec == SndCodec::lpc || header.codec == SndCodec::lpcSmall ||
                                   (header.codec == SndCodec::adpcm && header.revision > 1));

    // An offset of 0 counts as missing. The span goes on to the bank's end, since a packed size is
    // not known, and is empty only where the offset or length is refused.
    const auto from = [&](std::int64_t offset, std::int64_t samples) -> std::span<const std::byte>
    {
        const auto size = std::int64_t(bank.size());
        return offset > 0 && offset < size && leastBytes(header.codec, samples) <= size - offset
                   ? bank.subspan(std::size_t(offset))
                   : std::span<const std::byte>();
    };
    std::int64_t first = 0;
    // Loop offsets count from the first channel's data, while data offsets count from the bank's
    // start.
    tags.set(first, kSndDataTags[0]);
    for (std::size_t i = 0; i < header.channels; ++i)
    {
        std::int64_t offset = 0, loopOffset = 0;
        tags.set(offset, kSndDataTags[i]);
        tags.set(loopOffset, kSndLoopTags[i]);
        header.data[i] = from(offset, ownLoop ? header.loopStart : header.sampleCount);
        if (header.data[i].empty())
            return "has its data outside the bank";
        if (ownLoop && loopOffset)
            header.loopData[i] = from(first + loopOffset, header.loopEnd - header.loopStart + 1);
        if (ownLoop && header.loopData[i].empty())
            return "has no data for its loop";
    }
    return "";
}

// The piece of the bank that a tag points at. Without the tag, or of length 0, it stays as it is.
template<class T>
static bool find(std::span<const T>& piece, std::span<const std::byte> bank, std::int64_t offset,
                 std::size_t count)
{
    if (offset == -1 || count == 0)
        return true;
    // The offset is checked first, so the subtraction cannot go below 0.
    if (offset < 0 || offset > std::int64_t(bank.size()) ||
        count * sizeof(T) > bank.size() - std::size_t(offset))
        return false;
    const std::byte* const at = bank.data() + offset;
    piece = {reinterpret_cast<const T*>(at), count};
    // The table is read in place as T, so a misaligned one is refused; envelope points need 4-byte
    // alignment.
    return reinterpret_cast<std::uintptr_t>(at) % alignof(T) == 0;
}

static const char* findTables(SndSampleHeader& header, const Tags& tags, std::span<const std::byte> bank)
{
    // Used without an envelope tag: one point at full level, practically without end. It is static
    // because the header keeps a span to it.
    static constexpr SndEnvelopePoint kSteady[] = {{INT32_MAX, 127}};
    header.envelope = kSteady;
    // Without tag 9 an envelope has one point; without a length, tremolo and vibrato stay empty.
    std::uint8_t envelopePoints = 1, tremoloLength = 0, vibratoLength = 0;
    tags.set(envelopePoints, 9);
    tags.set(tremoloLength, 30);
    tags.set(vibratoLength, 33);
    if (!find(header.envelope, bank, tags.target(25, bank), envelopePoints) ||
        !find(header.volumeCurve, bank, tags.target(18, bank), 128) ||
        !find(header.bendCurve, bank, tags.target(23, bank), 128) ||
        !find(header.tremolo, bank, tags.target(29, bank), tremoloLength) ||
        !find(header.vibrato, bank, tags.target(32, bank), vibratoLength))
        return "has a table outside the bank";
    if (std::ranges::any_of(header.envelope, [](const SndEnvelopePoint& point)
                            { return point.level < 0 || point.level > 127; }))
        return "has an envelope above full volume";
    if (std::ranges::any_of(header.tremolo, [](std::int8_t factor) { return factor < 0; }))
        return "has a tremolo below silence";
    return "";
}

static const char* complete(SndSampleHeader& header, const Tags& tags, std::span<const std::byte> bank,
                            int outputChannels)
{
    // Held in an int until checked, so that 264 is refused instead of being cut to 8. Without the
    // tag the codec is ADPCM.
    int codec = int(header.codec);
    tags.set(codec, 0xA0);
    if (!SND_isCodec(codec))
        return "is packed in a way that cannot be played";
    header.codec = SndCodec(codec);
    if (header.channels < 1 || header.channels > kSndChannels)
        return "has a wrong number of channels";
    if (header.rate == 0)
        return "has no sample rate";
    if (header.volume > 127 || header.pan > 127 || header.send > 127 || header.envelopeStart > 127)
        return "is louder than full volume or panned too far";
    // anglesOf() and findData() index by the channel count, so they come after its check.
    header.angles = anglesOf(tags, header.channels, outputChannels);
    const char* const fault = findData(header, tags, bank);
    return *fault ? fault : findTables(header, tags, bank);
}

SndParsedSample SND_parseSampleHeader(SndTagReader& list, std::span<const std::byte> bank, int outputChannels)
{
    Tags tags;
    if (!tags.read(list))
        return {"is cut", false, {}};
    SndParsedSample sample;
    sample.more = list.tag() == kSndTagNext;
    fill(sample.header, tags);
    sample.fault = complete(sample.header, tags, bank, outputChannels);
    return sample;
}

std::optional<SndStreamHeader> SND_parseStreamHeader(std::span<const std::byte> bytes, int outputChannels)
{
    SndStreamHeader header;
    SndStreamFormat& format = header.format;
    SndVoiceSetup& setup = header.setup;
    const std::string_view name(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    header.bigEndian = name.starts_with("GSTR");
    // The tags begin behind the first 4 bytes, or behind 8 in a stream that starts with GSTR.
    const std::size_t begin = header.bigEndian ? 8 : 4;
    if (bytes.size() < begin)
        return std::nullopt;

    Tags tags;
    // One set of tags takes in the whole chain, so a later header overrides an earlier one.
    SndTagReader list(bytes.subspan(begin));
    while (tags.read(list) && list.tag() == kSndTagNext) // goes on over all headers
        ;
    int codec = int(format.codec);
    tags.set(codec, 0xA0);
    if (list.isCut() || !SND_isCodec(codec))
        return std::nullopt;
    format.codec = SndCodec(codec);
    format.rate = header.bigEndian ? 48000 : 22050;
    tags.set(format.rate, 0x84);
    tags.set(format.channels, 0x82);
    tags.set(header.sampleCount, 0x85);
    // Unlike a bank sample, a stream may have 0 samples.
    if (format.channels < 1 || format.channels > kSndChannels || format.rate == 0 || header.sampleCount < 0)
        return std::nullopt;

    // These streams have a fixed set-up: voice tags and angle offsets are not applied, so the
    // channels keep their default directions.
    if (header.bigEndian)
    {
        setup.revision = 2;
        setup.outputs = kSndMixed;
        setup.angles = SND_channelAngles(format.channels, outputChannels);
        return header;
    }
    tags.set(setup.priority, 6);
    tags.set(setup.bendRange, 10);
    tags.set(setup.send, 19);
    tags.set(setup.revision, 0x80);
    tags.set(setup.outputs, 0x8C);
    setup.angles = anglesOf(tags, format.channels, outputChannels);
    for (std::size_t i = 0; i < kSndChannels; ++i)
        setup.timeMarks[i].assign(tags.data(kSndTimeMarkTags[i]).begin(),
                                  tags.data(kSndTimeMarkTags[i]).end());
    return header;
}
