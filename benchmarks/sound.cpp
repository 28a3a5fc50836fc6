/*
 * Times the mixer with all its voices busy, and the decoder for LPC sound. The mixer plays into a
 * loudspeaker that throws everything away, and the loop asks for the output itself. The decoder
 * unpacks a signal that was made and encoded beforehand.
 */
#include "file/files.h"
#include "hot_path.h"
#include "platform/loudspeaker.h"
#include "snd/bank/bank.h"
#include "snd/codec/encode.h"
#include "snd/codec/lpc.h"
#include "snd/core/library.h"
#include "snd/core/locks.h"
#include "snd/mix/output.h"
#include "system/memory.h"
#include "system/random.h"

namespace
{

class Nowhere : public Loudspeaker
{
public:
    std::uint64_t position() override { return 0; }
    void write(std::span<const std::int16_t>) override {}
    bool hasClock() const override { return false; }
};

} // namespace

HOT_PATH("sound: 10 ms of 32 voices, cubic, stereo, 48 kHz", at_most(40, "us"))
{
    SndOutputConfig config = SND_initOutputConfig();
    config.rate = 48000;
    config.resampleQuality = 100;
    config.openLoudspeaker = [](int, int) { return std::make_unique<Nowhere>(); };
    SND_setOutputConfig(config);
    std::vector<std::byte> memory(1 << 20);
    SND_startup(memory);
    const LoadedFile file = APP_loadfile("Benchmark", "data/audio/lab.bnk", {.fatal = true});
    const int bank = SND_registerBank({static_cast<std::byte*>(file.data), file.size}, "lab.bnk");
    constexpr int kTone = 2;
    // Each voice gets its own direction and pitch, from 0 and 3000 for the first to 15500 and 5170
    // for the 32nd.
    for (int voice = 0; voice < config.voices; ++voice)
    {
        // Held for one call at a time and released at the end of each round.
        const std::lock_guard guard(SND_mixerLock());
        SND_playBankSound(bank, kTone,
                          {.azimuth = SndAngle(voice * 500), .pitch = std::uint16_t(3000 + voice * 70)});
    }
    // 480 samples at 48,000 a second are the 10 ms.
    for (auto _ : state)
        SND_renderOutput(480);
    // Shut down before the file is freed, because the bank was registered on the file's own
    // memory.
    SND_shutdown();
    MEM_free(file.data);
}

// Real time is 22,050 samples a second.
HOT_PATH("sound: unpack 1500 times faster than real time", at_least(1500 * 22050 / 1e6, "M/s"))
{
    std::vector<std::int16_t> samples(kLpcFrame * 200);
    Random32 random;
    float last = 0;
    // Noise smoothed by its own past. Each step adds between -1000 and 999 to 0.9 of the last
    // value, so the sum stays within 10,000 and fits 16 bits.
    for (std::int16_t& sample : samples)
        sample = std::int16_t(last = last * 0.9f + float(random.next() % 2000) - 1000);
    const std::vector<std::byte> packed = SND_encode(SndCodec::lpc, samples);
    std::vector<float> out(samples.size());
    SndLpcDecoder decoder;
    for (auto _ : state)
    {
        // Opened again in each round, as the decoder would otherwise stand at the end of the data.
        decoder.open(packed, int(samples.size()), true);
        if (decoder.read(out) != int(out.size()))
            state.SkipWithError("damaged");
    }
    state.SetItemsProcessed(state.iterations() * std::int64_t(samples.size()));
}
