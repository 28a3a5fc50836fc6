/*
 * Turns the 16-bit samples of one or more channels into the bytes of a stream file, built in
 * memory. A header chunk comes first, then one data chunk for each encoded piece, holding that
 * piece of every channel, and an empty chunk as the end. The helpers append to one vector, so the
 * order of the calls is the order in the file.
 */
#include "snd/stream/writer.h"

#include "snd/stream/stream.h"
#include "system/byte_order.h"

// Everything in a stream begins at a multiple of four bytes.
static std::size_t paddedSize(std::size_t size)
{
    // Rounds up: 5 gives 8 / 4 * 4 = 8, and 8 gives 11 / 4 * 4 = 8.
    return (size + 3) / 4 * 4;
}

// Adds a chunk whose data `write` appends.
template<class Write>
static void putChunk(std::vector<std::byte>& stream, std::uint32_t tag, Write write)
{
    const std::size_t begin = stream.size();
    stream.resize(begin + 8);
    write();
    stream.resize(paddedSize(stream.size()));
    // Tag and size go in last, as the size counts these eight bytes, the data and the padding.
    // They are found by index, because the data may have moved the vector's memory.
    BYTES_writeLittle<std::uint32_t>(&stream[begin], tag);
    BYTES_writeLittle<std::uint32_t>(&stream[begin + 4], std::uint32_t(stream.size() - begin));
}

std::vector<std::byte> SND_writeStream(int rate, std::span<const std::vector<std::int16_t>> channels,
                                       SndCodec codec, float signalToNoise)
{
    // There must be at least one channel; the length of the first stands for all.
    const std::size_t length = channels[0].size();
    std::vector<std::byte> stream;
    const auto putWord = [&](std::size_t value)
    {
        stream.resize(stream.size() + 4);
        BYTES_writeLittle<std::uint32_t>(&stream[stream.size() - 4], std::uint32_t(value));
    };
    const auto putTag = [&](int tag, std::size_t value)
    {
        // The value has its highest byte first, unlike the words of the chunks: 22050 becomes 00
        // 00 56 22.
        stream.insert(stream.end(), {std::byte(tag), std::byte(4), {}, {}, {}, {}});
        BYTES_writeBig<std::uint32_t>(&stream[stream.size() - 4], std::uint32_t(value));
    };
    putChunk(stream, kSndHeaderChunk,
             [&]
             {
                 stream.insert(stream.end(), {std::byte('P'), std::byte('T'), {}, {}});
                 putTag(0x80, std::size_t(SND_revisionOf(codec)));
                 putTag(0x82, channels.size());
                 putTag(0x84, std::size_t(rate));
                 putTag(0x85, length);
                 putTag(0xA0, std::size_t(codec));
                 stream.push_back(std::byte(kSndTagEnd));
             });

    std::vector<std::vector<std::vector<std::byte>>> pieces;
    for (const std::vector<std::int16_t>& channel : channels)
        pieces.push_back(SND_encodePieces(codec, channel, signalToNoise));
    for (std::size_t i = 0; i < pieces[0].size(); ++i)
        putChunk(stream, kSndDataChunk,
                 [&]
                 {
                     putWord(std::min(kSndPieceSamples, length - i * kSndPieceSamples));
                     std::size_t offset = 0;
                     for (const auto& channel : pieces)
                     {
                         // The offsets include the padding: with pieces of 10 and 7 bytes the
                         // second channel begins at 12.
                         putWord(offset);
                         offset += paddedSize(channel[i].size());
                     }
                     for (const auto& channel : pieces)
                     {
                         stream.insert(stream.end(), channel[i].begin(), channel[i].end());
                         stream.resize(paddedSize(stream.size()));
                     }
                 });
    putChunk(stream, kSndEndChunk, [] {});
    return stream;
}
