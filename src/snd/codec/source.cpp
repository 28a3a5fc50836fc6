#include "snd/codec/source.h"

#include "snd/codec/adpcm.h"
#include "snd/codec/lpc.h"
#include "snd/mix/kernels.h"
#include "snd/stream/queue.h"
#include "system/byte_order.h"
#include "system/print.h"

// Each codec can begin a sound, begin its loop again, and open a piece of a stream; each reads what it has
// open and then fewer samples than are wanted.
namespace
{

class Pcm
{
public:
    explicit Pcm(const SndSourceSetup& setup) : m_setup(setup), m_wide(setup.codec == SndCodec::pcm16) {}

    void begin()
    {
        m_data = m_setup.data;
        m_end = m_setup.loopEnd > 0 ? m_setup.loopEnd + 1 : m_setup.sampleCount;
    }
    void repeat() { m_position = m_setup.loopStart; }
    void open(std::span<const std::byte> data, int samples, bool)
    {
        m_data = data;
        m_position = 0;
        m_end = std::min(samples, int(data.size() / (m_wide ? 2 : 1)));
    }
    int read(std::span<float> out)
    {
        const int count = std::min(int(out.size()), m_end - m_position);
        const std::byte* const from = m_data.data() + m_position * (m_wide ? 2 : 1);
        if (m_wide)
            SND_fromInt16(from, out.data(), count);
        else
            for (int i = 0; i < count; ++i)
                out[i] = float(std::int8_t(from[i])) * 256;
        m_position += count;
        return count;
    }

private:
    const SndSourceSetup m_setup;
    const bool m_wide;
    std::span<const std::byte> m_data;
    int m_position = 0, m_end = 0;
};

class Adpcm
{
public:
    explicit Adpcm(const SndSourceSetup& setup) : m_setup(setup) {}

    // In old layouts the loop is a part of the sound and can begin within a block. The sound first plays up
    // to that block; the decoder's state there is what each turn begins with.
    void begin()
    {
        const bool loops = m_setup.loopEnd > 0;
        m_decoder.open(m_setup.data, !loops          ? m_setup.sampleCount
                                     : ownLoopData() ? m_setup.loopStart
                                                     : m_setup.loopStart - skipped());
    }
    void repeat()
    {
        if (ownLoopData())
        {
            m_decoder.open(m_setup.loopData, m_setup.loopEnd - m_setup.loopStart + 1);
            return;
        }
        const bool first = !m_loopStart;
        if (first)
            m_loopStart = m_decoder;
        m_decoder = *m_loopStart;
        m_decoder.open(m_decoder.rest(), m_setup.loopEnd - m_setup.loopStart + 1 + skipped());
        std::array<float, kAdpcmSamples> unheard;
        if (!first)
            m_decoder.read(std::span(unheard).first(std::size_t(skipped())));
    }
    void open(std::span<const std::byte> data, int samples, bool)
    {
        if (m_setup.revision < 2 && data.size() >= 4)
        {
            const auto at = [&](std::size_t i)
            { return float(std::int16_t(BYTES_readLittle<std::uint16_t>(data.data() + i))); };
            m_decoder.history = {at(0), at(2)};
            data = data.subspan(4);
        }
        m_decoder.open(data, samples);
    }
    int read(std::span<float> out) { return m_decoder.read(out); }

private:
    bool ownLoopData() const { return m_setup.revision > 1; }
    int skipped() const { return m_setup.loopStart % kAdpcmSamples; }

    const SndSourceSetup m_setup;
    SndAdpcmDecoder m_decoder;
    std::optional<SndAdpcmDecoder> m_loopStart;
};

class Lpc
{
public:
    explicit Lpc(const SndSourceSetup& setup) : m_setup(setup) { m_decoder.setFramed(setup.revision > 1); }

    void begin()
    {
        m_decoder.open(m_setup.data, m_setup.loopEnd > 0 ? m_setup.loopStart : m_setup.sampleCount, true);
    }
    void repeat() { m_decoder.open(m_setup.loopData, m_setup.loopEnd - m_setup.loopStart + 1, true); }
    void open(std::span<const std::byte> data, int samples, bool continues)
    {
        m_decoder.open(data.subspan(std::min<std::size_t>(data.size(), 1)), samples, !continues);
    }
    int read(std::span<float> out) { return m_decoder.read(out); }

private:
    const SndSourceSetup m_setup;
    SndLpcDecoder m_decoder;
};

template<class Codec>
class MemorySource : public SndSource
{
public:
    explicit MemorySource(const SndSourceSetup& setup)
        : m_codec(setup), m_length(setup.sampleCount), m_loopStart(setup.loopStart), m_loopEnd(setup.loopEnd)
    {
        m_codec.begin();
    }

    int process(int count, float*, float* out) override
    {
        int done = m_codec.read({out, std::size_t(count)});
        while (done < count && m_loopEnd > 0)
        {
            m_codec.repeat();
            const int more = m_codec.read({out + done, std::size_t(count - done)});
            if (more == 0) // damaged
                break;
            done += more;
        }
        m_played += done;
        if (done == 0 && m_played < m_length)
            PRINT_message("SND_createSource - a sound is damaged behind sample %d of %d\n", int(m_played),
                          m_length);
        std::fill(out + done, out + count, 0.0f);
        return done > 0 ? 1 : -1;
    }
    int position() const override
    {
        if (m_loopEnd <= 0 || m_played <= m_loopEnd)
            return int(m_played);
        return m_loopStart + int((m_played - m_loopStart) % (m_loopEnd - m_loopStart + 1));
    }

private:
    Codec m_codec;
    const int m_length, m_loopStart, m_loopEnd;
    std::int64_t m_played = 0;
};

template<class Codec>
class StreamSource : public SndSource
{
public:
    explicit StreamSource(const SndSourceSetup& setup)
        : m_codec(setup), m_stream(*setup.stream), m_channel(setup.channel)
    {
    }

    int process(int count, float*, float* out) override
    {
        m_stream.report(m_channel, std::exchange(m_unreported, 0));
        int done = 0, missing = 0;
        while (done < count)
        {
            const int more = m_codec.read({out + done, std::size_t(count - done)});
            done += more;
            m_pieceLeft -= more;
            if (more > 0)
                continue;
            missing += std::exchange(m_pieceLeft, 0); // a damaged piece counts as played
            const SndStreamPiece* const piece = m_stream.next(m_channel);
            if (!piece)
                break;
            m_codec.open(piece->data[m_channel], piece->samples, piece->continues);
            m_pieceLeft = piece->samples;
        }
        m_unreported = done + missing;
        m_played += done;
        std::fill(out + done, out + count, 0.0f);
        return done > 0;
    }
    int position() const override { return int(m_played); }
    int samplesReady() const override { return m_pieceLeft + m_stream.samplesReady(m_channel); }

private:
    Codec m_codec;
    SndStreamQueue& m_stream;
    const int m_channel;
    int m_pieceLeft = 0; // of the piece that is open
    int m_unreported = 0;
    std::int64_t m_played = 0;
};

template<class Codec>
std::unique_ptr<SndSource> create(const SndSourceSetup& setup)
{
    if (setup.stream)
        return std::unique_ptr<SndSource>(new StreamSource<Codec>(setup));
    return std::unique_ptr<SndSource>(new MemorySource<Codec>(setup));
}

} // namespace

std::unique_ptr<SndSource> SND_createSource(const SndSourceSetup& setup)
{
    switch (setup.codec)
    {
    case SndCodec::pcm8:
    case SndCodec::pcm16:
        return create<Pcm>(setup);
    case SndCodec::adpcm:
        return create<Adpcm>(setup);
    case SndCodec::lpc:
    case SndCodec::lpcSmall:
        return create<Lpc>(setup);
    }
    return nullptr;
}
