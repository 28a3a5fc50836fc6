#include "forge/sound/sound_sample.h"

#include "forge/forge.h"
#include "snd/codec/header.h"
#include "system/byte_order.h"

namespace Forge
{

SoundSample readWav(std::span<const std::byte> file, std::string_view name)
{
    const auto fail = [&](const char* what) { return Error(std::string(name) + ": " + what); };
    const auto text = [&](std::size_t at)
    { return std::string_view(reinterpret_cast<const char*>(file.data()) + at, 4); };
    if (file.size() < 12 || text(0) != "RIFF" || text(8) != "WAVE")
        throw fail("is no WAV file");

    SoundSample sample;
    for (std::size_t at = 12; at + 8 <= file.size();)
    {
        const std::size_t size = BYTES_readLittle<std::uint32_t>(file.data() + at + 4);
        if (size > file.size() - at - 8)
            throw fail("is cut");
        const std::byte* const data = file.data() + at + 8;
        if (text(at) == "fmt " && size >= 16)
        {
            const auto channels = BYTES_readLittle<std::uint16_t>(data + 2);
            sample.rate = int(BYTES_readLittle<std::uint32_t>(data + 4));
            if (BYTES_readLittle<std::uint16_t>(data + 14) != 16 || channels < 1 || channels > kSndChannels ||
                sample.rate < 1 || sample.rate > 65535)
                throw fail("is not 16-bit PCM with 1 to 6 channels at up to 65,535 Hz");
            sample.channels.resize(channels);
        }
        else if (text(at) == "data" && !sample.channels.empty())
            for (std::size_t i = 0; i < size / 2 / sample.channels.size() * sample.channels.size(); ++i)
                sample.channels[i % sample.channels.size()].push_back(
                    std::int16_t(BYTES_readLittle<std::uint16_t>(data + i * 2)));
        at += 8 + (size + 1) / 2 * 2;
    }
    if (sample.length() == 0)
        throw fail("holds no samples");
    return sample;
}

static std::size_t transition(const SoundSample& sample, std::size_t room)
{
    return std::min(std::size_t(sample.rate / 200), room);
}

void endInSilence(SoundSample& sample)
{
    const std::size_t length = transition(sample, sample.length());
    for (std::vector<std::int16_t>& channel : sample.channels)
        for (std::size_t left = 0; left < length; ++left)
        {
            std::int16_t& value = channel[channel.size() - 1 - left];
            value = std::int16_t(value * int(left) / int(length));
        }
}

void joinLoop(SoundSample& sample, std::size_t first, std::size_t last)
{
    const std::size_t length = transition(sample, std::min(first, last - first));
    for (std::vector<std::int16_t>& channel : sample.channels)
    {
        channel.resize(last + 1);
        for (std::size_t left = 0; left < length; ++left)
        {
            std::int16_t& value = channel[last - left];
            const int before = channel[first - 1 - left];
            value = std::int16_t(value + (before - value) * int(length - left) / int(length));
        }
    }
}

// How alike two stretches are, from -1 to 1.
static double likeness(const std::int16_t* a, const std::int16_t* b, std::size_t length)
{
    double both = 0, first = 1, second = 1;
    for (std::size_t i = 0; i < length; ++i)
    {
        both += double(a[i]) * b[i];
        first += double(a[i]) * a[i];
        second += double(b[i]) * b[i];
    }
    return both / std::sqrt(first * second);
}

std::vector<std::byte> findTimeMarks(const SoundSample& sample)
{
    // A segment of 23 ms at most holds some periods of any voice. All channels are joined where the first is.
    const auto half = std::size_t(std::clamp(sample.rate / 87, 8, 255)), segment = half * 2;
    const std::vector<std::int16_t>& samples = sample.channels[0];
    std::vector<std::byte> marks(6);
    marks[1] = std::byte(half);
    BYTES_writeBig<std::uint32_t>(&marks[2], std::uint32_t(samples.size()));
    for (std::size_t begin = 0; begin + 2 * segment <= samples.size(); begin += segment)
    {
        // Of joins that are about as good the longest: with it the tempo can change the most.
        std::size_t best = 0;
        double bestLikeness = -2;
        for (std::size_t mark = 0; mark <= half; ++mark)
        {
            const double found = likeness(&samples[begin], &samples[begin + half + mark], segment - 1);
            if (found > bestLikeness - 0.05)
                best = mark;
            bestLikeness = std::max(bestLikeness, found);
        }
        marks.push_back(std::byte(best));
    }
    return marks;
}

} // namespace Forge
