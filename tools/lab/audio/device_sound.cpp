/*
 * Renders one scripted scene from a sound bank into memory, once for each of three output kinds,
 * without and with reverberation. playDeviceScenes loads the bank file and calls record for each
 * combination. record sets the configuration, starts the sound system, lets playScene drive it and
 * shuts it down before it returns the frames. Configuration has to come before the startup, and
 * the bank's bytes have to stay in memory until the last recording is done.
 */
#include "lab/audio/device_sound.h"

#include "file/files.h"
#include "lab/sound/recorder.h"
#include "snd/bank/bank.h"
#include "snd/core/library.h"
#include "snd/core/locks.h"
#include "snd/mix/effects_bus.h"
#include "snd/mix/output.h"
#include "snd/voice/output.h"
#include "snd/voice/sound.h"
#include "system/byte_order.h"
#include "system/memory.h"

namespace Lab
{

namespace
{

enum LabSound
{
    kKick = 0,
    kTone = 2,
    kCrowd = 3
};

// The graph of a small hall: four all-pass filters in a row, then a filter that takes the brightness.
std::vector<std::byte> hall()
{
    constexpr int kUnits = 6;
    std::vector<std::byte> image(56);
    image[2] = std::byte(11); // version
    BYTES_writeBig<std::uint32_t>(&image[8], kUnits);
    BYTES_writeBig<std::uint32_t>(&image[32], kUnits - 1);
    const auto append = [&](std::initializer_list<int> values)
    {
        for (const int value : values)
            image.push_back(std::byte(value));
    };
    constexpr int kPlain = 0, kOnePole = 1, kAllPass = 7;
    append({kPlain, 0, 0, 0});
    for (const int milliseconds : {113, 71, 43, 19})
        append({kAllPass, 0, 0, 180, 0, milliseconds, 0, 0});
    append({kOnePole, 1, 0, 0, 3500 >> 8, 3500 & 255, 1, 0});
    // The units form a chain: 0 feeds 1, 1 feeds 2 and so on up to 5. Six units thus need five
    // links, the number written at offset 32.
    for (int unit = 0; unit + 1 < kUnits; ++unit)
        append({0, 0, 0, unit, 0, 0, 0, unit + 1, 1, 1, 0, 0});
    return image;
}

void playScene(int bank)
{
    // A step renders 480 frames, which is 10 ms, so the scene lasts 6 s.
    constexpr int kStep = kDeviceRate / 100, kEnd = 600, kRise = 150, kRound = 300;
    int handle = -1;
    for (int time = 0; time < kEnd; ++time)
    {
        {
            // The voices are changed under the mixer's lock; the inner block ends before the
            // rendering, so the lock is released by then.
            const std::lock_guard guard(SND_mixerLock());
            for (const int side : {-1, 0, 1})
                if (time == 40 * (side + 1))
                    SND_playBankSound(bank, kKick, {.azimuth = SndAngle(16384 * side)});
            if (time == kRise)
                handle = SND_playBankSound(bank, kTone, {.volume = 60, .pitch = kSndUnity / 2});
            // The pitch starts at half of unity and grows by 40 a step, up to 3,960 above it at
            // step 249. The fade begins at step 250.
            if (time > kRise && time < kRound - 50)
                SND_setVoicePitchFactor(handle, kSndUnity / 2 + (time - kRise) * 40);
            if (time == kRound - 50)
                SND_fadeVoiceVolume(handle, 10, -1);
            if (time == kRound)
                handle = SND_playBankSound(bank, kCrowd, {});
            if (time > kRound) // swings from side to side
                SND_setDirection(handle, SndAngle(SND_sine((time - kRound) * 1024 / 250) / 4), 0);
            if (time == kEnd - 50)
                SND_fadeVoiceVolume(handle, 10, -1);
        }
        SND_renderOutput(kStep);
    }
}

std::vector<std::int16_t> record(std::uint16_t kind, bool inHall, std::span<std::byte> bankImage)
{
    std::vector<std::int16_t> frames;
    SndOutputConfig config = SND_initOutputConfig();
    config.rate = kDeviceRate;
    config.resampleQuality = 100;
    config.deviceVoices = 8;
    config.outputKinds = {kind};
    // The recorder writes into the local vector, so SND_shutdown has to come before the return.
    config.openLoudspeaker = [&](int, int) { return std::make_unique<Recorder>(frames); };
    SND_setOutputConfig(config);
    std::vector<std::byte> memory(1 << 20);
    SND_startup(memory);
    if (inHall)
        SND_setEffect(90, hall(), "hall");
    if (const int bank = SND_registerBank(bankImage, "data/audio/lab.bnk"); bank >= 0)
        playScene(bank);
    SND_shutdown();
    return frames;
}

} // namespace

std::vector<DeviceScene> playDeviceScenes()
{
    const LoadedFile file = APP_loadfile("Lab", "data/audio/lab.bnk");
    if (!file)
        return {};
    // The span owns nothing: it views the loaded file, which is therefore freed after the last
    // recording.
    const std::span bank(static_cast<std::byte*>(file.data), file.size);
    std::vector<DeviceScene> scenes;
    for (const auto& [title, kind] : {std::pair("mixer", 0x24), {"preloaded", 0x91}, {"streamed", 0x92}})
        for (const bool inHall : {false, true})
            scenes.push_back({std::string(title) + (inHall ? ", in a hall" : ""),
                              record(std::uint16_t(kind), inHall, bank)});
    MEM_free(file.data);
    return scenes;
}

} // namespace Lab
