/*
 * Packs 16-bit samples for each codec, in one run or in pieces for a stream. The ADPCM path tries
 * each predictor and step on a block and keeps the closest, with a history of decoded samples
 * passed from block to block and piece to piece. The LPC path calls SND_encodeLpc(): SND_encode()
 * searches for the ratio that meets a size, while SND_encodePieces() encodes once at a given ratio
 * and cuts the result at frame starts.
 */
#include "snd/codec/encode.h"

#include "snd/codec/adpcm.h"
#include "snd/codec/lpc.h"
#include "system/byte_order.h"

namespace
{

// One candidate for a block: its bytes, the history that the decoder will have after it, and the
// sum of its squared errors.
struct AdpcmBlock
{
    std::array<std::byte, kAdpcmBytes> bytes;
    AdpcmHistory history;
    double error = 0;
};

} // namespace

// Decodes as it goes, so that errors do not add up.
static AdpcmBlock encodeBlock(std::span<const float, kAdpcmSamples> samples, AdpcmHistory history,
                              std::size_t filter, int shift)
{
    AdpcmBlock block;
    block.bytes[0] = std::byte(filter << 4 | std::size_t(shift));
    const AdpcmPredictor predictor = kAdpcmPredictors[filter];
    const auto step = float(1 << (12 - shift));
    for (std::size_t i = 0; i < kAdpcmSamples; ++i)
    {
        const float expected = predictor.last * history.last + predictor.before * history.before;
        // A residual has 4 bits, so it is held to -8..7; a larger jump is left as an error, which
        // the next prediction then sees.
        const float difference = std::clamp(std::nearbyint((samples[i] - expected) / step), -8.0f, 7.0f);
        const float sample = expected + difference * step;
        block.error += double(sample - samples[i]) * double(sample - samples[i]);
        history = {sample, history.last};
        std::byte& both = block.bytes[1 + i / 2];
        const auto nibble = std::byte(int(difference) & 15);
        // The first of a pair sets the whole byte, which was not initialized, and the second fills
        // its low half.
        both = i % 2 == 0 ? nibble << 4 : both | nibble;
    }
    block.history = history;
    return block;
}

static void appendAdpcm(std::vector<std::byte>& packed, std::span<const std::int16_t> samples,
                        AdpcmHistory& history)
{
    for (std::size_t begin = 0; begin < samples.size(); begin += kAdpcmSamples)
    {
        // A short last block is filled up with silence.
        std::array<float, kAdpcmSamples> source{};
        std::copy_n(samples.begin() + std::ptrdiff_t(begin), std::min(source.size(), samples.size() - begin),
                    source.begin());
        AdpcmBlock best;
        best.error = std::numeric_limits<double>::max();
        for (std::size_t filter = 0; filter < kAdpcmPredictors.size(); ++filter)
            for (int shift = 0; shift <= 12; ++shift)
                if (const AdpcmBlock block = encodeBlock(source, history, filter, shift);
                    block.error < best.error)
                    best = block;
        packed.insert(packed.end(), best.bytes.begin(), best.bytes.end());
        history = best.history;
    }
}

std::vector<std::byte> SND_encodeAdpcm(std::span<const std::int16_t> samples)
{
    std::vector<std::byte> packed;
    AdpcmHistory history;
    appendAdpcm(packed, samples, history);
    return packed;
}

// The best that fits the size.
static std::vector<std::byte> encodeLpcTo(std::span<const std::int16_t> samples, std::size_t size,
                                          bool halfRate)
{
    // Halves the range of ratios seven times, from 60 dB to under 0.5. best stays the result at
    // low, so a 0 dB encoding comes back even if it is above the size.
    float low = 0, high = 60;
    std::vector<std::byte> best = SND_encodeLpc(samples, low, halfRate).bytes;
    for (int round = 0; round < 7; ++round)
    {
        const float middle = (low + high) / 2;
        std::vector<std::byte> packed = SND_encodeLpc(samples, middle, halfRate).bytes;
        const bool fits = packed.size() <= size;
        (fits ? low : high) = middle;
        if (fits)
            best = std::move(packed);
    }
    return best;
}

static void appendPcm(std::vector<std::byte>& packed, SndCodec codec, std::span<const std::int16_t> samples)
{
    const auto bytes = std::as_bytes(samples);
    // 16-bit samples are copied in the machine's byte order. 8-bit ones are rounded to the nearest
    // step; 32767 would give 128 and is held to 127.
    if (codec == SndCodec::pcm16)
        packed.insert(packed.end(), bytes.begin(), bytes.end());
    else
        for (const std::int16_t sample : samples)
            packed.push_back(std::byte(std::min((sample + 128) >> 8, 127)));
}

std::vector<std::byte> SND_encode(SndCodec codec, std::span<const std::int16_t> samples)
{
    std::vector<std::byte> packed;
    switch (codec)
    {
    case SndCodec::pcm16:
    case SndCodec::pcm8:
        appendPcm(packed, codec, samples);
        return packed;
    case SndCodec::adpcm:
        return SND_encodeAdpcm(samples);
    case SndCodec::lpc:
        return encodeLpcTo(samples, samples.size() * 102 / 256, false);
    case SndCodec::lpcSmall:
        return encodeLpcTo(samples, samples.size() * 51 / 256, true);
    }
    return packed;
}

// Each piece carries the two samples before it, on which the prediction of its first ones rests.
static std::vector<std::byte> adpcmPiece(std::span<const std::int16_t> samples, AdpcmHistory& history)
{
    std::vector<std::byte> piece(4);
    // Both values are rounded to 16 bits in history itself too, so that the encoder predicts from
    // exactly what the piece stores: last in bytes 0 and 1, before in 2 and 3.
    for (float* const before : {&history.last, &history.before})
    {
        *before = std::clamp(std::nearbyint(*before), -32768.0f, 32767.0f);
        BYTES_writeLittle<std::uint16_t>(&piece[before == &history.last ? 0 : 2],
                                         std::uint16_t(std::int16_t(*before)));
    }
    appendAdpcm(piece, samples, history);
    return piece;
}

std::vector<std::vector<std::byte>> SND_encodePieces(SndCodec codec, std::span<const std::int16_t> samples,
                                                     float signalToNoise)
{
    const bool isLpc = codec == SndCodec::lpc || codec == SndCodec::lpcSmall;
    // Encoded as a whole, because frames build on the ones before them; the pieces are cut from it
    // afterwards.
    const SndLpcData lpc =
        isLpc ? SND_encodeLpc(samples, signalToNoise, codec == SndCodec::lpcSmall) : SndLpcData{};
    // Behind the last frame this is the end of the bytes, so the last piece takes what is left.
    const auto frame = [&](std::size_t sample)
    {
        const std::size_t number = sample / kLpcFrame;
        return lpc.bytes.begin() +
               std::ptrdiff_t(number < lpc.frames.size() ? lpc.frames[number] : lpc.bytes.size());
    };

    std::vector<std::vector<std::byte>> pieces;
    AdpcmHistory history;
    for (std::size_t begin = 0; begin < samples.size(); begin += kSndPieceSamples)
    {
        const auto part = samples.subspan(begin, std::min(kSndPieceSamples, samples.size() - begin));
        std::vector<std::byte>& piece = pieces.emplace_back();
        if (codec == SndCodec::adpcm)
            piece = adpcmPiece(part, history);
        else if (isLpc)
        {
            piece.push_back(std::byte(0)); // not read
            piece.insert(piece.end(), frame(begin), frame(begin + kSndPieceSamples));
        }
        else
            appendPcm(piece, codec, part);
    }
    return pieces;
}
