/*
 * Works out once, for 256 directions, how strongly each output channel plays a sound, and later
 * answers from that table. SND_buildPanTables must run for the output's channel count first, since
 * the gains are zero until then. SND_channelGains turns a sample's channel to its own direction
 * before the lookup and keeps the low-frequency channel out of it.
 */
#include "snd/mix/pan.h"

#include "system/angle.h"

static constexpr int kSteps = 256;
static std::array<SndGains, kSteps> s_gains;

static std::span<const int> speakersOf(int outputChannels)
{
    static constexpr int kTwo[] = {16384, 49152}, kFour[] = {8192, 24576, 40960, 57344},
                         kFive[] = {0, 8192, 24576, 40960, 57344};
    if (outputChannels == 2)
        return kTwo;
    return outputChannels == 4 ? std::span<const int>(kFour) : kFive;
}

void SND_buildPanTables(int outputChannels)
{
    s_gains = {};
    if (outputChannels == 1)
    {
        for (SndGains& gains : s_gains)
            gains[0] = 0.5f;
        return;
    }
    const std::span<const int> speakers = speakersOf(outputChannels);
    for (int step = 0; step < kSteps; ++step)
    {
        // The neighbours to the left and right share the sound with equal power.
        const int azimuth = step * (65536 / kSteps);
        // Past the last speaker the search returns the size, which the remainder wraps to the
        // first: with two speakers, azimuth 60000 lies between 49152 and 16384.
        const auto right =
            std::size_t(std::ranges::upper_bound(speakers, azimuth) - speakers.begin()) % speakers.size();
        const std::size_t left = (right + speakers.size() - 1) % speakers.size();
        const auto apart = [](int from, int to) { return float((to - from) & 65535); };
        // Runs from 0 at the left speaker to 1/4 at the right one. Azimuth 0 between 49152 and
        // 16384 gives 16384 / 32768 / 4 = 1/8, the middle.
        const float turn = apart(speakers[left], azimuth) / apart(speakers[left], speakers[right]) / 4;
        s_gains[step][left] = MATH_cos(turn);
        s_gains[step][right] = MATH_sin(turn);
    }
}

SndGains SND_panGains(SndAngle azimuth)
{
    // The cast wraps negative angles: -8192 becomes 57344 and so step 224.
    return s_gains[std::uint16_t(azimuth) / (65536 / kSteps)];
}

// Where the channels of a large sample go when the output has fewer.
static SndAngle turnFor(int sampleChannels, int channel, int outputChannels)
{
    static constexpr SndAngle kFive[] = {-8192, 0, 8192, 8192, -8192, 0},
                              kFour[] = {-8192, 8192, 8192, -8192};
    if (outputChannels != 2 || sampleChannels < 4)
        return 0;
    return sampleChannels == 4 ? kFour[channel] : kFive[channel];
}

SndGains SND_channelGains(int sampleChannels, int channel, SndAngle azimuth, int outputChannels)
{
    const bool low = sampleChannels == kSndChannels && channel == kSndChannels - 1;
    if (!low)
        return SND_panGains(SndAngle(azimuth + turnFor(sampleChannels, channel, outputChannels)));
    SndGains gains{};
    if (outputChannels == kSndChannels)
        gains.back() = 1;
    return gains;
}
