// lab audio EVENT [VALUE ...] plays a sound event through the game's own modules; --sheet draws them all.

#include "audio/effects/effects.h"
#include "file/config.h"
#include "file/files.h"
#include "lab/audio/audio_check.h"
#include "lab/audio/device_sound.h"
#include "lab/audio/event_player.h"
#include "lab/audio/measure.h"
#include "lab/audio/spectrogram.h"
#include "lab/lab.h"
#include "system/number.h"

namespace
{

void tell(const std::string& name, std::span<const float> samples, int rate = Lab::SoundRoom::kRate)
{
    const Lab::SoundFigures figures = Lab::measureSound(samples, rate);
    std::printf(
        "%-34s %6.0f Hz  rise %5.3f s  length %5.2f s  level %6.1f dB  peak %6.1f dB  swing %4.1f dB\n",
        name.c_str(), double(figures.centre), double(figures.rise), double(figures.length),
        double(figures.level), double(figures.peak), double(figures.swing));
}

bool drawSheet(const std::string& file, const std::vector<std::string>& settings)
{
    constexpr int kWidth = 290, kHeight = 130, kColumns = 5, kGap = 8;
    const std::vector<Lab::EventExample> examples = Lab::eventExamples();
    const int rows = (int(examples.size()) + kColumns - 1) / kColumns;
    Lab::Board board(kColumns * (kWidth + kGap), rows * (kHeight + kGap), Lab::kBlack);
    for (std::size_t i = 0; i < examples.size(); ++i)
    {
        const std::vector<float> samples = Lab::bothSidesOf(Lab::playEvent(examples[i], settings));
        tell(examples[i].title(), samples);
        drawSpectrogram(
            board,
            {int(i) % kColumns * (kWidth + kGap), int(i) / kColumns * (kHeight + kGap), kWidth, kHeight},
            samples, Lab::SoundRoom::kRate, examples[i].title());
    }
    return board.save(file);
}

// Writes one scene behind the other, and draws them below each other.
bool showDevices(const std::string& wav, const std::string& png)
{
    constexpr int kWidth = 600, kHeight = 220, kGap = 8;
    const std::vector<Lab::DeviceScene> scenes = Lab::playDeviceScenes();
    Lab::Board board(2 * (kWidth + kGap), int(scenes.size() + 1) / 2 * (kHeight + kGap), Lab::kBlack);
    std::vector<std::int16_t> all;
    for (std::size_t i = 0; i < scenes.size(); ++i)
    {
        const std::vector<float> samples = Lab::bothSidesOf(scenes[i].frames);
        tell(scenes[i].title, samples, Lab::kDeviceRate);
        drawSpectrogram(board, {int(i) % 2 * (kWidth + kGap), int(i) / 2 * (kHeight + kGap), kWidth, kHeight},
                        samples, Lab::kDeviceRate, scenes[i].title);
        all.insert(all.end(), scenes[i].frames.begin(), scenes[i].frames.end());
    }
    if (all.empty())
        std::printf("data/audio/lab.bnk cannot be played\n");
    return !all.empty() && (wav.empty() || Lab::saveWav(all, wav, Lab::kDeviceRate)) &&
           (png.empty() || board.save(png));
}

int audio(const Lab::Arguments& arguments)
{
    const std::vector<std::string> settings = arguments.settings();
    if (arguments.has("--check"))
    {
        const bool isGood = Lab::checkEventSounds(settings);
        return Lab::checkMatchSound(arguments.number("--matches", 8), settings) && isGood ? 0 : 1;
    }
    if (arguments.has("--devices"))
        return showDevices(arguments.value("--wav"), arguments.value("--png")) ? 0 : 1;
    if (arguments.has("--sheet"))
        return drawSheet(arguments.value("--sheet"), settings) ? 0 : 1;

    const auto show = [&](const std::string& title, const std::vector<std::int16_t>& frames)
    {
        const std::vector<float> samples = Lab::bothSidesOf(frames);
        tell(title, samples);
        if (arguments.has("--wav") && !Lab::saveWav(frames, arguments.value("--wav")))
            return 1;
        if (!arguments.has("--png"))
            return 0;
        Lab::Board board(1200, 400, Lab::kBlack);
        drawSpectrogram(board, {0, 0, 1200, 400}, samples, Lab::SoundRoom::kRate, title);
        return board.save(arguments.value("--png")) ? 0 : 1;
    };
    if (arguments.has("--chant"))
    {
        constexpr int kLongest = 120; // seconds
        const std::string name = arguments.value("--chant");
        if (FILE_find("data/audio/chants/" + name + ".asf").empty())
        {
            std::printf("There is no chant %s\n", name.c_str());
            return 1;
        }
        Lab::EventStage stage({AudioEvent::count}, settings);
        Lab::playChant(stage.room, name + ".asf", arguments.number("--seconds", kLongest));
        return show(name, stage.room.frames());
    }

    const std::vector<std::string>& words = arguments.words();
    const auto event = std::ranges::find(kAudioEvents, words.empty() ? "" : words[0], &AudioName::name);
    if (event == kAudioEvents.end())
    {
        std::printf("The events are");
        for (const AudioName& known : kAudioEvents)
            std::printf(" %s", known.name.data());
        std::printf("\n");
        return Lab::kUsageError;
    }
    Lab::EventExample example{AudioEvent(event - kAudioEvents.begin())};
    for (std::size_t i = 1; i < words.size() && i <= example.arguments.size(); ++i)
        example.arguments[i - 1] = NUMBER_read<int>(words[i]).value_or(0);
    example.seconds = arguments.number("--seconds", 4);
    return show(example.title(), Lab::playEvent(example, settings));
}

const Lab::Subject
    kSubject("audio", "the game's sounds: EVENT [VALUE ...], or a sheet of all",
             {{"WORD ...", "a sound event and its values, for example: sfx_kick 0 500 80"},
              {"--chant NAME", "plays one of the fans' songs (content/sound/chants/songs.txt)"},
              {"--seconds N", "how long a lasting event is held, or how much of a chant is played"},
              {"--wav FILE", "writes what is heard"},
              {"--png FILE", "draws its frequencies over time"},
              {"--sheet FILE", "draws all events"},
              {"--devices", "plays device voices and the effects bus, which the game doesn't use"},
              {"--check", "fails if a sound is missing or wrong, or matches don't sound as they should"},
              {"--matches COUNT", "how many matches --check plays (8)"},
              Lab::kSettingsOption},
             audio);

} // namespace
