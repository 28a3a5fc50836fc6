/*
 * Decodes ADPCM blocks to floats as they are asked for. read() takes blocks from the front of the
 * data that open() supplied; where a whole block still fits the request, it is decoded straight
 * into the output, and otherwise into m_block, whose unread end serves the next read().
 * decodeBlock() carries the last two samples over in history, from block to block and across
 * open().
 */
#include "snd/codec/adpcm.h"

#include "system/byte_order.h"

bool SndAdpcmDecoder::open(std::span<const std::byte> data, int samples)
{
    if (data.empty() || m_samplesLeft != 0)
        return false;
    m_data = data;
    m_samplesLeft = samples;
    // Drops the padding of the previous data's last block: of 30 samples, the second block gives 2
    // and leaves 26 here.
    m_blockLeft = 0;
    return true;
}

int SndAdpcmDecoder::read(std::span<float> out)
{
    const int wanted = std::min(int(out.size()), m_samplesLeft);
    for (int done = 0; done < wanted;)
    {
        if (m_blockLeft == 0)
        {
            const bool whole = wanted - done >= kAdpcmSamples;
            if (!decodeBlock(whole ? out.data() + done : m_block.data()))
            {
                m_samplesLeft = 0;
                return done;
            }
            if (whole)
            {
                done += kAdpcmSamples;
                continue;
            }
            m_blockLeft = kAdpcmSamples;
        }
        const int piece = std::min(wanted - done, m_blockLeft);
        std::copy_n(m_block.end() - m_blockLeft, piece, out.begin() + done);
        m_blockLeft -= piece;
        done += piece;
    }
    m_samplesLeft -= wanted;
    return wanted;
}

static float readSample(const std::byte* at)
{
    return std::int16_t(BYTES_readBig<std::uint16_t>(at));
}

bool SndAdpcmDecoder::decodeBlock(float* out)
{
    const bool raw = !m_data.empty() && m_data[0] == kAdpcmRaw;
    const std::size_t size = raw ? kAdpcmRawBytes : kAdpcmBytes;
    if (m_data.size() < size)
        return false;
    const std::byte* const block = m_data.data();
    m_data = m_data.subspan(size);
    if (raw)
    {
        for (std::size_t i = 0; i < kAdpcmSamples; ++i)
            out[i] = readSample(block + 5 + i * 2);
        history = {readSample(block + 1), readSample(block + 3)};
        return true;
    }

    const int shift = int(block[0]) & 15;
    // A first byte of 0x23 gives shift 3, so a step of 512, and predictor 2. Shifts above 12 give
    // step 0, which leaves the bare prediction.
    const float step = shift <= 12 ? float(1 << (12 - shift)) : 0;
    const AdpcmPredictor predictor = kAdpcmPredictors[std::size_t(block[0]) >> 4 & 3];
    auto [last, before] = history;
    const auto add = [&](int difference)
    {
        // The newest sample is added last, because the other terms can be computed before it is known.
        const float sample = (float(difference) * step + predictor.before * before) + predictor.last * last;
        before = last;
        last = *out++ = sample;
    };
    for (std::size_t i = 1; i < kAdpcmBytes; ++i)
    {
        const auto both = std::int8_t(block[i]);
        add(both >> 4);
        // Shifting up within 8 bits first makes the low half's top bit the sign: 0x7F gives 7,
        // then -1.
        add(std::int8_t(both << 4) >> 4);
    }
    history = {last, before};
    return true;
}
