#include "lab/sound/sound_codecs.h"

#include "platform/clock.h"
#include "snd/codec/encode.h"
#include "snd/codec/source.h"
#include "snd/core/heap.h"
#include "system/random.h"

namespace Lab
{

constexpr int kRate = 22050, kSeconds = 3;

// Pulses or noise through the resonances of a throat.
static std::vector<std::int16_t> makeVoice(bool whispers)
{
    constexpr double kResonances[][3] = {
        {620, 80, 1}, {1200, 100, 0.6}, {2500, 160, 0.3}}; // Hz, width, level
    std::vector<double> sum(kRate * kSeconds);
    for (const auto& [centre, width, level] : kResonances)
    {
        const double radius = 1 - M_PI * width / kRate;
        Random32 random;
        double last = 0, before = 0, turn = 0;
        for (std::size_t i = 0; i < sum.size(); ++i)
        {
            const double time = double(i) / kRate;
            turn += (130 + 25 * std::sin(time * 5)) / kRate;
            const double pulse = turn >= 1 ? 1 : 0;
            turn -= pulse;
            const double hiss = double(random.next()) / 2147483648.0 - 1;
            const double input =
                (whispers ? hiss * 0.1 : pulse + hiss * 0.003) * level * (0.6 + 0.4 * std::sin(time * 11));
            const double moved = centre * (1 + 0.15 * std::sin(time * 7));
            const double value =
                input + 2 * radius * std::cos(2 * M_PI * moved / kRate) * last - radius * radius * before;
            before = std::exchange(last, value);
            sum[i] += value;
        }
    }
    const double loudest = std::abs(*std::ranges::max_element(sum, {}, [](double x) { return std::abs(x); }));
    std::vector<std::int16_t> samples;
    for (const double value : sum)
        samples.push_back(std::int16_t(value / loudest * 20000));
    return samples;
}

namespace
{

struct RoundTrip
{
    double bits, signalToNoise, timesRealTime;
};

} // namespace

static RoundTrip pass(SndCodec codec, const std::vector<std::int16_t>& samples)
{
    const std::vector<std::byte> packed = SND_encode(codec, samples);
    const std::unique_ptr<SndSource> source = SND_createSource({.codec = codec,
                                                                .revision = SND_revisionOf(codec),
                                                                .data = packed,
                                                                .sampleCount = int(samples.size())});
    std::vector<float> unpacked(samples.size());
    const std::uint64_t begin = PLATFORM_threadNanoseconds();
    for (std::size_t i = 0; i < unpacked.size(); i += 225)
        source->process(225, nullptr, &unpacked[i]);
    const double time = double(PLATFORM_threadNanoseconds() - begin) / 1e9;

    double signal = 0, noise = 0.001;
    for (std::size_t i = 0; i < samples.size(); ++i)
    {
        signal += double(samples[i]) * samples[i];
        noise += (unpacked[i] - samples[i]) * (unpacked[i] - samples[i]);
    }
    return {double(packed.size()) * 8 / double(samples.size()), 10 * std::log10(signal / noise),
            kSeconds / time};
}

void showCodecs()
{
    std::vector<std::byte> memory(1 << 16);
    SND_heapOpen(memory);
    const std::vector<std::int16_t> voice = makeVoice(false), crowd = makeVoice(true);
    std::printf("%-10s %16s %16s %16s %22s\n", "codec", "bits a sample", "voice", "whisper",
                "times real time");
    for (const auto& [codec, name] : {std::pair(SndCodec::pcm16, "pcm16"),
                                      {SndCodec::pcm8, "pcm8"},
                                      {SndCodec::adpcm, "adpcm"},
                                      {SndCodec::lpc, "lpc"},
                                      {SndCodec::lpcSmall, "lpc_small"}})
    {
        const RoundTrip spoken = pass(codec, voice), whispered = pass(codec, crowd);
        std::printf("%-10s %16.2f %13.1f dB %13.1f dB %22.0f\n", name, spoken.bits, spoken.signalToNoise,
                    whispered.signalToNoise, spoken.timesRealTime);
    }
    SND_heapOpen({});
}

} // namespace Lab
