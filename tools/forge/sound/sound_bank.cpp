/*
 * Packs samples and sounds into the bytes of one bank: a head, a table with a word for each sound,
 * the tagged headers of the layers, and then the data. The samples are encoded first, so layers
 * that share a sample share its data. Headers and data grow in two separate buffers, and where the
 * data will begin is unknown until the headers are complete. Words that point into the data are
 * therefore left at zero and noted, and are filled in at the end.
 */
#include "forge/sound/sound_bank.h"

#include "snd/bank/bank.h"
#include "snd/codec/encode.h"
#include "system/byte_order.h"

namespace Forge
{

namespace
{

struct Packed
{
    // The second stays empty unless the loop is encoded apart from what comes before it.
    std::vector<std::vector<std::byte>> data, loopData; // by channel
};

// Good for one bank: the constructor encodes the samples, and write() then moves the headers out.
class BankWriter
{
public:
    explicit BankWriter(std::span<const BankSample> samples);
    std::vector<std::byte> write(std::span<const BankSound> sounds);

private:
    void put(int tag, std::int32_t value);
    void putPlace(int tag, std::size_t place) { m_places.push_back({putLong(tag), place, false}); }
    void putPointer(int tag, std::size_t place) { m_places.push_back({putLong(tag), place, true}); }
    std::size_t putLong(int tag);
    void putData(int tag, std::span<const std::byte> data);
    void putLayer(const BankLayer& layer);
    std::size_t keep(std::span<const std::byte> data);

    // A word in a header for where something lies behind the headers.
    struct Place
    {
        // The first is an index into the headers, the second one into the data.
        std::size_t word, place;
        bool fromWord; // counted from there, not from the bank's start
    };

    // A view, so the caller's samples must stay alive until write() is done.
    const std::span<const BankSample> m_samples;
    // This and the lists of places have one entry for each sample, by the same index as m_samples.
    std::vector<std::vector<std::byte>> m_timeMarks;
    std::vector<std::vector<std::size_t>> m_dataPlaces, m_loopPlaces;
    std::vector<std::byte> m_headers, m_data;
    std::vector<Place> m_places;
};

Packed pack(const BankSample& sample)
{
    // With such a codec a loop is encoded on its own. For a loop of 1000..9000 the first piece has
    // samples 0 to 999 and the second the 8001 samples from 1000 to 9000; what lies behind the
    // loop is dropped. Otherwise the whole sound is one piece.
    const bool ownLoop = sample.loopEnd > 0 && SND_revisionOf(sample.codec) > 1;
    Packed packed;
    for (const std::vector<std::int16_t>& channel : sample.sound.channels)
    {
        const std::span<const std::int16_t> all = channel;
        const auto begin = std::size_t(std::max(sample.loopStart, 0));
        packed.data.push_back(SND_encode(sample.codec, ownLoop ? all.first(begin) : all));
        if (ownLoop)
            packed.loopData.push_back(
                SND_encode(sample.codec, all.subspan(begin, std::size_t(sample.loopEnd) + 1 - begin)));
    }
    return packed;
}

BankWriter::BankWriter(std::span<const BankSample> samples) : m_samples(samples)
{
    for (const BankSample& sample : samples)
    {
        m_timeMarks.push_back(sample.scalable ? findTimeMarks(sample.sound) : std::vector<std::byte>());
        const Packed packed = pack(sample);
        m_dataPlaces.emplace_back();
        m_loopPlaces.emplace_back();
        for (const auto& data : packed.data)
            m_dataPlaces.back().push_back(keep(data));
        for (const auto& data : packed.loopData)
            m_loopPlaces.back().push_back(keep(data));
    }
}

// Returns where the data begins, counted from the start of m_data. Filling up to a multiple of 4,
// as from 5 bytes to 8, keeps the next place aligned.
std::size_t BankWriter::keep(std::span<const std::byte> data)
{
    const std::size_t place = m_data.size();
    m_data.insert(m_data.end(), data.begin(), data.end());
    m_data.resize((m_data.size() + 3) / 4 * 4);
    return place;
}

// In as few bytes as hold the value.
void BankWriter::put(int tag, std::int32_t value)
{
    int size = 1;
    // The shifts cut the value to its lowest bytes and extend the sign again; if that changes it,
    // one more byte is needed. 127 takes one byte, while 128 takes two, since one would read as
    // -128. -9600 takes two as well.
    while (size < 4 && value != value << (32 - 8 * size) >> (32 - 8 * size))
        ++size;
    m_headers.push_back(std::byte(tag));
    m_headers.push_back(std::byte(size));
    // The highest byte goes first.
    for (int i = size; i-- > 0;)
        m_headers.push_back(std::byte(value >> (8 * i)));
}

// Takes four bytes whatever the value will be, because later offsets must not shift when it is
// filled in. Returns the index of the first of them.
std::size_t BankWriter::putLong(int tag)
{
    m_headers.insert(m_headers.end(), {std::byte(tag), std::byte(4), {}, {}, {}, {}});
    return m_headers.size() - 4;
}

void BankWriter::putData(int tag, std::span<const std::byte> data)
{
    // A size byte of 0xFF says that the real size follows as four bytes, highest first, and then
    // the data.
    m_headers.insert(m_headers.end(), {std::byte(tag), std::byte(0xFF), {}, {}, {}, {}});
    BYTES_writeBig<std::uint32_t>(&m_headers[m_headers.size() - 4], std::uint32_t(data.size()));
    m_headers.insert(m_headers.end(), data.begin(), data.end());
}

void BankWriter::putLayer(const BankLayer& layer)
{
    const BankSample& sample = m_samples[layer.sample];
    for (const BankTag& tag : layer.tags)
        put(tag.tag, tag.value);
    put(0xA0, int(sample.codec));
    put(0x80, SND_revisionOf(sample.codec));
    put(0x82, int(sample.sound.channels.size()));
    put(0x84, sample.sound.rate);
    put(0x85, int(sample.sound.length()));
    if (sample.loopEnd > 0)
    {
        put(0x86, sample.loopStart);
        put(0x87, sample.loopEnd);
    }
    const auto &places = m_dataPlaces[layer.sample], &loops = m_loopPlaces[layer.sample];
    for (std::size_t i = 0; i < places.size(); ++i)
        putPlace(kSndDataTags[i], places[i]);
    // Counted from the first channel's data, not from the bank's start. With data at 400 and its
    // loop at 1400 this is 1000. The difference is known already, so it needs no word to fill in
    // later.
    for (std::size_t i = 0; i < loops.size(); ++i)
        put(kSndLoopTags[i], int(loops[i] - places[0]));

    // One set of marks serves all channels and is written again for each of them.
    if (const std::vector<std::byte>& marks = m_timeMarks[layer.sample]; !marks.empty())
        for (std::size_t i = 0; i < places.size(); ++i)
            putData(kSndTimeMarkTags[i], marks);

    if (!layer.envelope.empty())
    {
        put(9, int(layer.envelope.size()));
        // Curves go behind the sample data in the same buffer. Their bytes are copied as they lie
        // in memory.
        putPointer(25, keep(std::as_bytes(std::span(layer.envelope))));
    }
    if (!layer.tremolo.empty())
    {
        put(30, int(layer.tremolo.size()));
        putPointer(29, keep(std::as_bytes(std::span(layer.tremolo))));
    }
    if (!layer.vibrato.empty())
    {
        put(33, int(layer.vibrato.size()));
        putPointer(32, keep(std::as_bytes(std::span(layer.vibrato))));
    }
}

std::vector<std::byte> BankWriter::write(std::span<const BankSound> sounds)
{
    const std::size_t list = sizeof(SndBankImage);
    // Leaves room for the head, which is written last, and for the table of sounds. The new bytes
    // are zero, and a sound without layers keeps that zero as its word.
    m_headers.resize(list + sounds.size() * 4);
    for (std::size_t i = 0; i < sounds.size(); ++i)
    {
        if (sounds[i].empty())
            continue;
        const std::size_t word = list + i * 4;
        // Counted from the word itself: with two sounds the first word holds 8, the size of the
        // table. This table is little-endian, unlike the values in the tags.
        BYTES_writeLittle<std::uint32_t>(&m_headers[word], std::uint32_t(m_headers.size() - word));
        m_headers.resize(m_headers.size() + 4);
        for (const BankLayer& layer : sounds[i])
        {
            // The mark stands between layers, so the first one gets none.
            if (&layer != &sounds[i].front())
                m_headers.push_back(std::byte(kSndTagNext));
            putLayer(layer);
        }
        m_headers.push_back(std::byte(kSndTagEnd));
    }
    // Must come before the places are filled in, as they count from the end of the headers. From
    // here on the headers keep their size.
    m_headers.resize((m_headers.size() + 15) / 16 * 16);

    // With 512 bytes of headers, a place of 64 becomes 576 from the bank's start, or 376 if
    // counted from a word at 200.
    for (const Place& place : m_places)
        BYTES_writeBig<std::uint32_t>(
            &m_headers[place.word],
            std::uint32_t(m_headers.size() + place.place - (place.fromWord ? place.word : 0)));
    SndBankImage head{};
    head.soundCount = std::uint16_t(sounds.size());
    head.headerSize = std::uint32_t(m_headers.size());
    head.dataSize = std::uint32_t(m_data.size());
    std::memcpy(m_headers.data(), &head, sizeof head);
    std::vector<std::byte> bank = std::move(m_headers);
    bank.insert(bank.end(), m_data.begin(), m_data.end());
    return bank;
}

} // namespace

// Each layer's sample must be a valid index into samples, as it is used without a check.
std::vector<std::byte> buildBank(std::span<const BankSample> samples, std::span<const BankSound> sounds)
{
    return BankWriter(samples).write(sounds);
}

} // namespace Forge
