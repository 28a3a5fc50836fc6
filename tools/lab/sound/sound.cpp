// lab sound [--wav FILE] [--png FILE]
//
// Plays a short scene: a sound of several layers that is a little different each time, more sounds than there
// are voices, a crowd that swells and fades, and a tone that glides from half to twice its pitch. Into a
// file, or on the loudspeakers. The picture shows the wave and its frequencies over time: a click would be a
// line from bottom to top, aliasing a second line beside the tone's.
//
// Before that, a table of the codecs and the purity of the resampler.

#include "snd/voice/sound.h"
#include "file/files.h"
#include "lab/audio/sound_room.h"
#include "lab/drawing/board.h"
#include "lab/lab.h"
#include "lab/sound/recorder.h"
#include "lab/sound/sound_codecs.h"
#include "lab/sound/spectrum.h"
#include "snd/bank/bank.h"
#include "snd/core/library.h"
#include "snd/core/locks.h"
#include "snd/mix/output.h"
#include "snd/voice/voice.h"
#include "system/memory.h"
#include "system/threads.h"

namespace
{

constexpr int kRate = 48000, kStep = kRate / 100; // frames
enum Sound
{
    kKick,
    kRing,
    kTone,
    kCrowd,
    kCall
};

int play(int bank, int sound, const SndPlayParams& parameters = {})
{
    const std::lock_guard guard(SND_mixerLock());
    return SND_playBankSound(bank, sound, parameters);
}

// What happens at each hundredth of a second.
class Scene
{
public:
    explicit Scene(int bank) : m_bank(bank) {}
    static constexpr int kEnd = 1400;

    void step(int time)
    {
        if (time < 200 && time % 40 == 0)
            play(m_bank, kKick, {.velocity = std::uint8_t(127 - time / 3)});
        if (time >= 200 && time < 400 && time % 3 == 0)
            play(m_bank, kRing, {.note = std::uint8_t(48 + time * 7 % 24)});
        if (time == 520)
            m_playing = play(m_bank, kCrowd);
        const std::lock_guard guard(SND_mixerLock());
        m_most = std::max(m_most, std::ranges::count_if(SND_voices(), [](const SndVoice& voice)
                                                        { return voice.state != SndVoice::State::free; }));
        if (time == 700)
            SND_fadeVoiceVolume(m_playing, 100, -1);
        if (time == 820)
            m_playing = SND_playBankSound(m_bank, kTone, {.pitch = kSndUnity / 2});
        if (time > 820 && time <= 1120)
            SND_setVoicePitchFactor(m_playing, int(kSndUnity * std::exp2((time - 820) / 150.0 - 1)));
        if (time == 1120)
            SND_fadeVoiceVolume(m_playing, 15, -1);
        for (const auto& [start, tempo] : {std::pair(1150, 4096), {1220, 8192}, {1350, 2048}})
            if (time == start)
                SND_playBankSound(m_bank, kCall, {.tempo = std::uint16_t(tempo)});
    }
    int mostVoices() const { return int(m_most); }

private:
    const int m_bank;
    int m_playing = -1;
    std::ptrdiff_t m_most = 0;
};

std::vector<float> left(const std::vector<std::int16_t>& frames)
{
    std::vector<float> samples;
    for (std::size_t i = 0; i < frames.size(); i += 2)
        samples.push_back(frames[i]);
    return samples;
}

// The loudest frequency beside the tone's own, in dB below it, over pitches from half to twice.
void measureResampler(int bank, std::vector<std::int16_t>& frames)
{
    float worst = -200, worstPitch = 0;
    for (int pitch = kSndUnity / 2; pitch <= kSndUnity * 2; pitch += 61)
    {
        const int handle = play(bank, kTone, {.pitch = std::uint16_t(pitch)});
        SND_renderOutput(kStep * 3); // past the start
        frames.clear();
        constexpr int kSize = 16384;
        SND_renderOutput(kSize);
        const std::vector<float> levels = Lab::spectrum(left(frames));
        const auto tone = std::ranges::max_element(levels);
        for (auto level = levels.begin(); level != levels.end(); ++level)
            if (std::abs(level - tone) > 8 && *level - *tone > worst)
            {
                worst = *level - *tone;
                worstPitch = float(pitch) / kSndUnity;
            }
        const std::lock_guard guard(SND_mixerLock());
        SND_stopVoice(handle);
    }
    SND_renderOutput(kStep);
    frames.clear();
    std::printf("1 kHz from half to twice its pitch: all else is at least %.1f dB below it (worst at %.2f)\n",
                -worst, worstPitch);
}

Lab::Colour heat(float decibels)
{
    const float part = std::clamp((decibels + 110) / 100, 0.0f, 1.0f);
    const auto level = [&](float from, float to)
    { return std::uint8_t(255 * std::clamp((part - from) / (to - from), 0.0f, 1.0f)); };
    return {level(0.2f, 0.7f), level(0.5f, 1),
            std::uint8_t(part < 0.5f ? level(0, 0.5f) : 255 - level(0.5f, 0.8f))};
}

bool draw(const std::vector<std::int16_t>& frames, const std::string& file)
{
    constexpr int kWidth = 1500, kWave = 160, kSpectrum = 480, kSize = 1024;
    const std::vector<float> samples = left(frames);
    Lab::Board board(kWidth, kWave + kSpectrum, Lab::kBlack);
    const std::size_t column = samples.size() / kWidth;
    for (int x = 0; x < kWidth; ++x)
    {
        const std::size_t begin = std::size_t(x) * column;
        const auto [low, high] = std::minmax_element(samples.begin() + std::ptrdiff_t(begin),
                                                     samples.begin() + std::ptrdiff_t(begin + column));
        const auto y = [](float sample) { return kWave / 2 - sample / 32768 * kWave / 2; };
        board.line({x + 0.5, y(*high) - 0.5}, {x + 0.5, y(*low) + 0.5}, Lab::kGreen, 1);
        if (begin + kSize > samples.size())
            continue;
        const std::vector<float> levels = Lab::spectrum(std::span(samples).subspan(begin, kSize));
        for (int i = 0; i < kSpectrum; i += 2)
        {
            const double bottom = kWave + kSpectrum - i;
            const float level = levels[std::size_t(i) * levels.size() / kSpectrum];
            board.line({x + 0.5, bottom}, {x + 0.5, bottom - 2}, heat(level), 1);
        }
    }
    for (int second = 1; second < int(samples.size()) / kRate; ++second)
        board.text({double(second) * kRate / double(column), kWave + 12}, std::to_string(second) + " s",
                   Lab::kWhite, 11);
    for (int kilohertz = 4; kilohertz < 24; kilohertz += 4)
        board.text({4, kWave + kSpectrum * (1 - kilohertz / 24.0)}, std::to_string(kilohertz) + " kHz",
                   Lab::kWhite, 11);
    return board.save(file);
}

int sound(const Lab::Arguments& arguments)
{
    Lab::showCodecs();

    const std::string wav = arguments.value("--wav"), png = arguments.value("--png");
    const bool aloud = wav.empty() && png.empty();
    std::vector<std::int16_t> frames;
    SndOutputConfig config = SND_initOutputConfig();
    config.rate = kRate;
    config.resampleQuality = 100;
    if (aloud)
        config.openLoudspeaker = LOUDSPEAKER_open;
    else
        config.openLoudspeaker = [&](int, int) { return std::make_unique<Lab::Recorder>(frames); };
    SND_setOutputConfig(config);
    std::vector<std::byte> memory(1 << 20);
    SND_startup(memory);

    const LoadedFile file = APP_loadfile("Lab", "data/audio/lab.bnk");
    const int bank =
        file ? SND_registerBank({static_cast<std::byte*>(file.data), file.size}, "data/audio/lab.bnk") : -1;
    if (bank < 0)
    {
        std::printf("data/audio/lab.bnk cannot be played\n");
        return 1;
    }
    if (!aloud)
        measureResampler(bank, frames);

    Scene scene(bank);
    for (int time = 0; time < Scene::kEnd; ++time)
    {
        scene.step(time);
        if (aloud)
            THREAD_sleep(10);
        else
            SND_renderOutput(kStep);
    }
    std::printf("%d of %d voices played at a time\n", scene.mostVoices(), config.voices);
    std::printf("%d%% of the library's memory was used\n", SND_shutdown());
    MEM_free(file.data);
    const bool saved =
        (wav.empty() || Lab::saveWav(frames, wav, kRate)) && (png.empty() || draw(frames, png));
    return saved ? 0 : 1;
}

const Lab::Subject kSubject("sound", "codecs, voices and mixer: plays a scene, or writes it (--wav, --png)",
                            {{"--wav FILE", "writes the scene instead of playing it"},
                             {"--png FILE", "draws its wave and spectrogram"}},
                            sound);

} // namespace
