/*
 * Plays buffers of 16-bit samples in software: resamples them at their own rates and adds them to
 * the output's channels and the effects sends. Starting a buffer puts it into s_playing, and
 * SND_playDeviceBuffers then reads, pans and adds it block by block, going over from the gains of
 * the block before. Stopping only marks the buffer, which fades out in its next block and then
 * leaves the list. The list shares ownership, so a fade goes on after the caller has let go of the
 * buffer.
 */
#include "snd/device/device_buffer.h"

#include "snd/core/config.h"
#include "snd/mix/engine.h"
#include "system/angle.h"

static std::vector<std::shared_ptr<SndDeviceBuffer>> s_playing;

SndDeviceBuffer::SndDeviceBuffer(int length)
    : m_samples(std::make_shared<std::vector<std::int16_t>>(std::size_t(length)))
{
}

SndDeviceBuffer::SndDeviceBuffer(const SndDeviceBuffer& original) : m_samples(original.m_samples) {}

std::array<std::span<std::int16_t>, 2> SndDeviceBuffer::lock(int first, int count)
{
    const std::span<std::int16_t> samples(*m_samples);
    // With a length of 16384, a first of 16300 and a count of 200, the parts have 84 and 116
    // samples. The count must not exceed the length.
    const int before = std::min(count, length() - first);
    return {samples.subspan(std::size_t(first), std::size_t(before)),
            samples.first(std::size_t(count - before))};
}

void SndDeviceBuffer::setFrequency(int rate)
{
    // Buffer samples per output sample: 22050 Hz on an output of 44100 Hz gives 0.5, stored as
    // 2147483648. Until this is set the step is 0 and the buffer stays at its first sample.
    m_step = (std::uint64_t(rate) << 32) / std::uint64_t(SND_outputConfig().rate);
}

void SndDeviceBuffer::setVolume(int attenuation)
{
    // 0 gives a factor of 1, -2000 gives 0.1.
    m_volume = std::pow(10.0f, float(attenuation) / 2000);
}

void SndDeviceBuffer::setPosition(float x, float, float z)
{
    // The angle comes back in turns: x = 1, z = 0 is a quarter, which becomes 16384. The height is
    // not used.
    m_direction = SND_panGains(SndAngle(std::lrint(MATH_atan2(x, z) * 65536)));
}

SndGains SndDeviceBuffer::gains() const
{
    SndGains gains = m_direction;
    // A stopping buffer gets gains of 0, which the ramp in addSamples turns into a fade.
    for (float& gain : gains)
        gain *= m_state == State::playing ? m_volume : 0;
    return gains;
}

void SndDeviceBuffer::setReverb(float level)
{
    m_reverb = level;
}

// False once a buffer without a loop has ended; the rest is silence.
bool SndDeviceBuffer::read(std::span<float> out)
{
    const std::vector<std::int16_t>& samples = *m_samples;
    const std::uint64_t end = std::uint64_t(samples.size()) << 32;
    for (float& sample : out)
    {
        if (m_position >= end)
        {
            sample = 0;
            continue;
        }
        const std::size_t place = std::size_t(m_position >> 32);
        const bool isLast = place + 1 == samples.size();
        // The last sample blends into the first one in a loop, otherwise into silence.
        const float from = samples[place], to = !isLast ? samples[place + 1] : m_loops ? samples[0] : 0;
        sample = from + (to - from) * float(std::uint32_t(m_position)) / 4294967296.0f;
        m_position += m_step;
        // The remainder keeps the fraction, so the loop's pitch stays even, and it copes with a
        // step longer than the buffer.
        if (m_loops && m_position >= end)
            m_position %= end;
    }
    return m_position < end;
}

void SND_playDeviceBuffer(const std::shared_ptr<SndDeviceBuffer>& buffer, bool loops)
{
    buffer->m_state = SndDeviceBuffer::State::playing;
    buffer->m_loops = loops;
    // The first block begins at its own gains, without a ramp that would soften the attack.
    buffer->m_gains = buffer->gains();
    // A buffer listed twice would be read twice a block.
    if (std::ranges::find(s_playing, buffer) == s_playing.end())
        s_playing.push_back(buffer);
}

void SND_stopDeviceBuffer(SndDeviceBuffer& buffer)
{
    if (buffer.m_state == SndDeviceBuffer::State::playing)
        buffer.m_state = SndDeviceBuffer::State::stopping;
}

bool SND_isDeviceBufferPlaying(const SndDeviceBuffer& buffer)
{
    return buffer.m_state == SndDeviceBuffer::State::playing;
}

void SND_removeDeviceBuffers()
{
    s_playing.clear();
}

// Goes over to the new gain in the first 16 samples.
static void addSamples(float* destination, std::span<const float> samples, float from, float to)
{
    for (std::size_t i = 0; i < samples.size(); ++i)
        destination[i] += samples[i] * (i < kSndRamp ? from + (to - from) * float(i + 1) / kSndRamp : to);
}

void SND_playDeviceBuffers(int count, float* sends, std::span<float* const> channels)
{
    std::array<float, kSndBlock> block;
    // The count must not exceed kSndBlock, the size of the array.
    const std::span<float> samples = std::span(block).first(std::size_t(count));
    for (const std::shared_ptr<SndDeviceBuffer>& buffer : s_playing)
    {
        const bool goesOn = buffer->read(samples);
        const SndGains gains = buffer->gains(), before = std::exchange(buffer->m_gains, gains);
        for (std::size_t i = 0; i < channels.size(); ++i)
            addSamples(channels[i], samples, before[i], gains[i]);
        const float send =
            buffer->m_state == SndDeviceBuffer::State::playing ? buffer->m_volume * buffer->m_reverb : 0;
        addSamples(sends, samples, std::exchange(buffer->m_send, send), send);
        if (!goesOn || buffer->m_state == SndDeviceBuffer::State::stopping)
            buffer->m_state = SndDeviceBuffer::State::stopped;
    }
    // Erased only here, since the loop above still walks the list.
    std::erase_if(s_playing, [](const std::shared_ptr<SndDeviceBuffer>& buffer)
                  { return buffer->m_state == SndDeviceBuffer::State::stopped; });
}
