// lab music: plays the songs through the game's own music, and measures them.

#include "audio/music/music.h"
#include "audio/control.h"
#include "audio/music/import.h"
#include "audio/music/jukebox.h"
#include "file/config.h"
#include "forge/forge.h"
#include "forge/song/song.h"
#include "lab/audio/measure.h"
#include "lab/audio/sound_room.h"
#include "lab/audio/spectrogram.h"
#include "lab/expect.h"
#include "lab/lab.h"
#include "match/core/events.h"
#include "platform/files.h"
#include "snd/stream/stream.h"
#include "system/periodic.h"
#include "system/settings.h"

#include <filesystem>
#include <fstream>
#include <numbers>
#include <numeric>
#include <ranges>
#include <set>

namespace fs = std::filesystem;

namespace Lab
{
namespace
{

// The whole song, or as much of it as is asked for.
std::vector<std::int16_t> playSong(int song, double seconds)
{
    // The loop ends with the song or at the limit, whichever comes first. A stream that is idle
    // from the start leaves the frames empty, which showMusic takes to mean that there is no such
    // song.
    SoundRoom room;
    MUSIC_setLevel(100);
    MUSIC_playSong(song, 0);
    const std::size_t most = std::size_t(seconds * SoundRoom::kRate);
    while (room.length() < most && !AUDIO_streamIdle(MUSIC_sharedStream()))
        room.playStep();
    // The room is destroyed on return, so its frames are moved out. Without the move they would be
    // copied, as they are not a local variable of this function.
    return std::move(room.frames());
}

// The power in each octave from 63 Hz to 4 kHz, in dB.
std::array<float, 7> octavesOf(std::span<const float> samples)
{
    std::array<float, 7> levels;
    for (std::size_t octave = 0; octave < levels.size(); ++octave)
    {
        // Two band-passes in a row, an octave wide.
        const double centre = 62.5 * double(1 << octave), q = std::numbers::sqrt2;
        // These are the terms of a second-order band-pass with a gain of 1 at its centre; a q of
        // the square root of 2 makes it one octave wide. The centres run from 62.5 Hz for octave 0
        // to 62.5 * 64 = 4000 Hz for octave 6.
        const double turn = 2 * std::numbers::pi * centre / SoundRoom::kRate,
                     alpha = std::sin(turn) / (2 * q);
        // Each octave filters a fresh copy, since the passes write their output over their input.
        std::vector<float> band(samples.begin(), samples.end());
        for (int pass = 0; pass < 2; ++pass)
        {
            // The filter's memory is cleared for each pass, so that the end of the samples does
            // not ring on into their start.
            double x1 = 0, x2 = 0, y1 = 0, y2 = 0;
            for (float& sample : band)
            {
                // x1 is missing from the formula because its coefficient is zero in a band-pass.
                // It is kept only to become x2 one sample later.
                const double x = sample, y = (alpha * (x - x2) + 2 * std::cos(turn) * y1 - (1 - alpha) * y2) /
                                             (1 + alpha);
                x2 = std::exchange(x1, x);
                y2 = std::exchange(y1, y);
                sample = float(y);
            }
        }
        levels[octave] = levelOf(band);
    }
    return levels;
}

// How much more alike the song's loudness is to itself a bar later than at odd times, from -1 to 1.
double beatOf(std::span<const float> samples, double beat)
{
    // The samples are cut into windows of 10 ms, and a rest shorter than that at the end is left
    // out. The song's beat is then sought in the rises of loudness from window to window, not in
    // the sound itself.
    constexpr int kPerSecond = 100;
    std::vector<double> rises;
    double before = 0;
    for (std::size_t i = 0; i + SoundRoom::kRate / kPerSecond <= samples.size();
         i += SoundRoom::kRate / kPerSecond)
    {
        double power = 0;
        for (std::size_t k = 0; k < SoundRoom::kRate / kPerSecond; ++k)
            power += double(samples[i + k] * samples[i + k]);
        // The added 1e4 keeps the logarithm finite in silence and stops tiny changes in nearly
        // silent windows from counting as large rises.
        const double level = std::log(power + 1e4);
        // Falls count as zero, so the starts of notes matter and their fading does not.
        rises.push_back(std::max(level - before, 0.0));
        before = level;
    }
    // Correlates the rises with themselves this many seconds later, divided by their own spread:
    // about 1 if they repeat exactly, about 0 if they have nothing in common.
    const auto likeness = [&](double delay)
    {
        const double mean = std::accumulate(rises.begin(), rises.end(), 0.0) / double(rises.size());
        double sum = 0, all = 0;
        // The extra 1 keeps the second value that is interpolated below inside the list.
        for (std::size_t i = 0; i + std::size_t(delay * kPerSecond) + 1 < rises.size(); ++i)
        {
            // A delay seldom falls on a whole window. With a beat of 0.47 s and a share of 1.11 it
            // is 208.68 windows, so the value is taken 0.68 of the way from window 208 to window
            // 209.
            const double at = double(i) + delay * kPerSecond;
            const double later =
                std::lerp(rises[std::size_t(at)], rises[std::size_t(at) + 1], at - std::floor(at));
            sum += (rises[i] - mean) * (later - mean);
            all += (rises[i] - mean) * (rises[i] - mean);
        }
        return sum / all;
    };
    // The odd times are 3.32, 4.44 and 4.76 beats, none of them a whole number. The best of them
    // is subtracted, so a song that resembles itself at any delay gets no credit. Starting from 0
    // means that a negative likeness there cannot raise the result.
    double odd = 0;
    for (const double share : {0.83, 1.11, 1.19})
        odd = std::max(odd, likeness(4 * beat * share));
    return likeness(4 * beat) - odd;
}

bool checkSongs()
{
    bool isGood = true;
    std::vector<float> levels;
    for (const std::string& file : Forge::Place(".", ".").list("content/music", ".song"))
    {
        // A looping song is passed over without adding a level, so the number of levels so far is
        // also the number of the next song to play. Of three files whose second loops, the first
        // is played as song 0 and the third as song 1.
        const Forge::Song song = Forge::readSong(Forge::Place(".", ".").readText(file), file);
        if (song.loops)
            continue;
        // The limit lies above the 150 s allowed below, so a song that is too long is still
        // measured as too long.
        const std::vector<std::int16_t> frames = playSong(int(levels.size()), 200);
        const std::vector<float> samples = bothSidesOf(frames);
        const std::array<float, 7> octaves = octavesOf(samples);
        const auto [softest, loudest] = std::ranges::minmax(octaves);
        // Counts the samples of both sides at either end of the 16-bit range; -32768 is included
        // because std::abs works on an int here.
        const auto clipped =
            std::ranges::count_if(frames, [](std::int16_t sample) { return std::abs(sample) >= 32767; });
        std::printf("%s, %zu s\n", song.title.c_str(), samples.size() / SoundRoom::kRate);
        levels.push_back(levelOf(samples));
        // The results are joined with &= and not with &&, so that a failure does not keep the
        // later figures from being measured.
        isGood &= expectWithin("  length in s", float(samples.size()) / SoundRoom::kRate, 90, 150);
        isGood &= expectWithin("  level in dBFS", levels.back(), -20, -14);
        isGood &= expectWithin("  clipped samples", float(clipped), 0, 0);
        isGood &= expectWithin("  between its octaves in dB", loudest - softest, 0, 25);
        // The song has to resemble itself one bar of four beats later by at least 0.05 more than
        // at the best of the odd times.
        isGood &=
            expectWithin("  the written tempo in its loudness", float(beatOf(samples, song.beat)), 0.05f, 1);
    }
    // There is no smallest or largest of an empty list, so this case has to leave before minmax.
    if (levels.empty())
        return expectWithin("songs", 0, 5, 99);
    const auto [softest, loudest] = std::ranges::minmax(levels);
    isGood &= expectWithin("songs", float(levels.size()), 5, 99);
    isGood &= expectWithin("between the songs in dB", loudest - softest, 0, 3);
    return isGood;
}

// Songs follow each other, but none that is switched off; the commentator halves the volume.
bool checkChoice()
{
    constexpr int kOff = 2, kChanges = 20;
    // A value of 1 switches the song off and 0 switches it on again.
    VAR_setint("OPTIONS/SONG" + std::to_string(kOff), 1);
    SoundRoom room;
    MUSIC_setLevel(100);
    MUSIC_registerEvents();
    int changes = 0, wrong = 0;
    std::set<int> heard;
    MUSIC_start();
    // Each round lets the music choose and the room play one step. A song number below 0 means
    // that nothing plays yet, and such a round is not counted.
    while (changes < kChanges)
    {
        MUSIC_update();
        room.playStep();
        if (const int song = MUSIC_currentSong(); song >= 0)
        {
            heard.insert(song);
            wrong += song == kOff;
            ++changes;
            // Stopping the stream makes the next update look for another song, so 20 changes do
            // not take the time of 20 songs.
            SND_stopStream(MUSIC_sharedStream().handle); // as if it had ended
        }
    }
    // Songs are played by number in the later checks too, so the setting must not stay behind.
    VAR_setint("OPTIONS/SONG" + std::to_string(kOff), 0);
    bool isGood = expectWithin("songs played that are switched off", float(wrong), 0, 0);
    isGood &= expectWithin("different songs in 20 changes", float(heard.size()), 3, 99);

    MUSIC_playSong(0, 0);
    // Plays 1.5 s after the event, so that a gradual change of volume has time to finish before it
    // is read.
    const auto volumeAfter = [&](GameEvent event)
    {
        EVENT_post(event);
        room.play(1.5);
        return float(AUDIO_streamStatus(MUSIC_sharedStream()));
    };
    // The two are measured in this order, first the undisturbed volume and then the lowered one.
    // Only their ratio is tested, so the song's own volume does not matter.
    const float alone = volumeAfter(GameEvent::speechEnded), spoken = volumeAfter(GameEvent::speechStarted);
    // Ends what MUSIC_registerEvents began above; checkHighlights registers the events again for
    // itself.
    EVENT_clearAll();
    isGood &= expectWithin("the volume under the commentator", spoken / alone, 0.45f, 0.55f);
    return isGood;
}

// At the end of a match, the highlights start once more while the music of the first time still fades out.
bool checkHighlights()
{
    SoundRoom room;
    MUSIC_setLevel(100);
    MUSIC_registerEvents();
    const auto volumeAfter = [&](bool highlightsRun, double seconds)
    {
        EVENT_post(GameEvent::highlightReel, CueEvent{highlightsRun});
        // Counts 60 steps to the second, so 0.5 s are 30 steps. Unlike in checkChoice, the music
        // is updated before each of them.
        for (int step = 0; step < int(seconds * 60); ++step)
        {
            MUSIC_update();
            room.playStep();
        }
        return float(AUDIO_streamStatus(MUSIC_sharedStream()));
    };
    // The order is the test: a second of highlights, a stop of only half a second, a second start,
    // and a stop of 2 s that lets the fade end. The start that interrupts the fade must bring back
    // exactly the first volume.
    const float first = volumeAfter(true, 1);
    volumeAfter(false, 0.5);
    const float again = volumeAfter(true, 1), after = volumeAfter(false, 2);
    EVENT_clearAll();
    bool isGood = expectWithin("the music's volume when highlights start again at once", again / first, 1, 1);
    isGood &= expectWithin("after them", after, 0, 0);
    return isGood;
}

// Runs the periodic tasks for this time, or until the jukebox starts a song. Returns the song, or else -1.
int waitForJukebox(std::chrono::milliseconds time)
{
    // The time is real time and not that of the sound room, since this loop plays no steps. A song
    // that is already current ends the wait before any task has run.
    const auto end = std::chrono::steady_clock::now() + time;
    while (MUSIC_currentSong() < 0 && std::chrono::steady_clock::now() < end)
    {
        SYNCTASK_run();
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return MUSIC_currentSong();
}

// "Next" leads from the song that the menus play to the one behind it; in a match, the jukebox is silent.
bool checkJukebox()
{
    constexpr int kPlaying = 2;
    // Nothing is played from the room here; it only has to exist while the music and the jukebox
    // are used.
    const SoundRoom room;
    MUSIC_playSong(kPlaying, 0);
    JUKEBOX_next();
    bool isGood = expectWithin("the jukebox's song after song 2",
                               float(waitForJukebox(std::chrono::seconds(10))), kPlaying + 1, kPlaying + 1);
    JUKEBOX_next();
    // The next song is asked for before the match's banks are loaded, so the jukebox has a request
    // that it must not carry out. Silence can only be shown by waiting, so a good result takes the
    // full 1.5 s.
    AUDIO_loadMatchBanks();
    isGood &=
        expectWithin("its song in a match", float(waitForJukebox(std::chrono::milliseconds(1500))), -1, -1);
    return isGood;
}

// Returns a WAV file of 24 bits at 48 kHz with a tone on both sides.
std::string makeWav(double seconds, double pitch)
{
    // The 36 bytes are those of the header behind its first size field: 4 for WAVE, 8 + 16 for the
    // format and 8 for the head of the data. Two seconds make 96000 frames, 576000 bytes of data
    // and a first size of 576036.
    constexpr std::uint32_t kRate = 48000, kSampleBytes = 3, kFrameBytes = 2 * kSampleBytes, kHeadBytes = 36;
    constexpr double kAmplitude = 4e6;
    const auto frames = std::uint32_t(seconds * kRate);
    std::string wav = "RIFF";
    // Appends the lowest bytes of the value, the least significant first, as WAV wants them: 48000
    // in 4 bytes becomes 80 BB 00 00.
    const auto put = [&](std::uint32_t value, std::uint32_t bytes)
    {
        for (std::uint32_t i = 0; i < bytes; ++i)
            wav += char(value >> 8 * i);
    };
    put(kHeadBytes + frames * kFrameBytes, 4);
    wav += "WAVEfmt ";
    for (const auto& [value, bytes] :
         std::initializer_list<std::pair<std::uint32_t, std::uint32_t>>{{16, 4}, // the format's size
                                                                        {1, 2},  // uncompressed
                                                                        {2, 2},  // channels
                                                                        {kRate, 4},
                                                                        {kRate * kFrameBytes, 4},
                                                                        {kFrameBytes, 2},
                                                                        {8 * kSampleBytes, 2}})
        put(value, bytes);
    wav += "data";
    put(frames * kFrameBytes, 4);
    // A negative sample goes through a signed integer first, because converting a negative double
    // straight to an unsigned one is undefined. Its lowest three bytes are then its 24-bit form.
    // The amplitude is a little under half of the full 8388607.
    for (std::uint32_t i = 0; i < frames; ++i)
        for (int channel = 0; channel < 2; ++channel)
            put(std::uint32_t(std::int32_t(kAmplitude * std::sin(2 * std::numbers::pi * pitch * i / kRate))),
                kSampleBytes);
    return wav;
}

// Whether the file plays a tone of this length and pitch.
bool checkTone(const fs::path& file, float seconds, float pitch)
{
    SoundRoom room;
    MUSIC_setLevel(100);
    MUSIC_playFile(file, 0);
    // The limit of 10 s ends the loop even if the stream never becomes idle.
    while (room.length() < 10 * SoundRoom::kRate && !AUDIO_streamIdle(MUSIC_sharedStream()))
        room.playStep();
    const std::vector<float> samples = room.heard();
    // A tone rises through zero once in each period, so 2 s at 440 Hz give about 880 crossings.
    const auto crossings =
        std::ranges::count_if(std::views::iota(std::size_t(1), samples.size()),
                              [&](std::size_t i) { return samples[i - 1] < 0 && samples[i] >= 0; });
    const std::string name = file.filename().string();
    bool isGood = expectWithin((name + ", length in s").c_str(), float(samples.size()) / SoundRoom::kRate,
                               seconds - 0.1f, seconds + 0.2f);
    // Divides by the expected length and not by the one heard, so that silence behind the tone
    // does not lower the pitch. The 8 Hz allowed are 16 crossings in 2 s.
    isGood &=
        expectWithin((name + ", pitch in Hz").c_str(), float(crossings) / seconds, pitch - 8, pitch + 8);
    return isGood;
}

// An MP3, a WAV, a WAV whose damaged header names an absurd sample rate, and a file that is neither.
bool checkImport()
{
    constexpr float kSeconds = 2, kPitch = 440;
    // The sample rate stands behind 12 bytes of RIFF header, 8 of the format's head, 2 of its kind
    // and 2 of its channels, which makes 24.
    constexpr std::size_t kPlaceOfRate = 24, kRateBytes = 4;
    // The process number keeps runs at the same time out of each other's folder.
    const fs::path folder =
        fs::temp_directory_path() / ("vorn-import-" + std::to_string(PLATFORM_processId()));
    fs::create_directories(folder);
    fs::copy_file("tests/audio/tone.mp3", folder / "tone.mp3");
    std::string wave = makeWav(double(kSeconds), double(kPitch));
    // Each stream is a temporary that closes at the end of its statement, so the files are
    // complete before the import reads them. This one has to be written before the replacement
    // below changes the same string.
    std::ofstream(folder / "wave.wav", std::ios::binary) << wave;
    std::ofstream(folder / "damaged.wav", std::ios::binary)
        << wave.replace(kPlaceOfRate, kRateBytes, kRateBytes, '\x7F');
    std::ofstream(folder / "junk.mp3", std::ios::binary) << std::string(5000, 'x');

    const std::atomic<bool> stop = false;
    // The second import starts when the first has finished, and so meets the files that it made.
    const ImportResult result = MUSIC_importFolder(folder, stop), again = MUSIC_importFolder(folder, stop);
    bool isGood = expectWithin("songs imported", float(result.imported), 2, 2);
    isGood &= expectWithin("files refused", float(result.refused.size()), 2, 2);
    isGood &= expectWithin("songs imported a second time", float(again.imported), 0, 0);
    // The folder should hold six files: the four written above, refused ones included, and the two
    // converted ones, which are subtracted.
    isGood &= expectWithin("originals left",
                           float(std::distance(fs::directory_iterator(folder), fs::directory_iterator()) - 2),
                           4, 4);
    for (const char* const name : {"tone.asf", "wave.asf"})
        isGood &= checkTone(folder / name, kSeconds, kPitch);
    fs::remove_all(folder);
    return isGood;
}

int showMusic(const Arguments& arguments)
{
    CONFIG_load(arguments.settings());
    if (arguments.has("--check"))
    {
        // The checks run one after another whatever the earlier ones gave; only --brief skips the
        // last, which has to play whole songs.
        bool isGood = checkChoice();
        isGood &= checkHighlights();
        isGood &= checkJukebox();
        isGood &= checkImport();
        isGood &= arguments.has("--brief") || checkSongs();
        return isGood ? 0 : 1;
    }
    const std::vector<std::int16_t> frames =
        playSong(arguments.number("--song", 0), arguments.number("--seconds", 200));
    if (frames.empty())
        return std::puts("lab music: there is no such song"), 1;
    const std::vector<float> samples = bothSidesOf(frames);
    std::printf("%.1f s, %.1f dBFS; octaves from 63 Hz:", double(samples.size()) / SoundRoom::kRate,
                double(levelOf(samples)));
    for (const float level : octavesOf(samples))
        std::printf(" %.0f", double(level));
    std::printf("\n");
    // A WAV file and a picture can be asked for together, but if the WAV file cannot be saved, no
    // picture is drawn.
    if (arguments.has("--wav") && !saveWav(frames, arguments.value("--wav")))
        return 1;
    if (!arguments.has("--png"))
        return 0;
    Board board(1800, 500, kBlack);
    drawSpectrogram(board, {0, 0, 1800, 500}, samples, SoundRoom::kRate,
                    "song " + arguments.value("--song", "0"));
    return board.save(arguments.value("--png")) ? 0 : 1;
}

// With --check, the options for a song, its length and the two files are not read; --brief matters
// only with --check.
const Subject kSubject("music", "the songs of the menus",
                       {{"--song N", "plays this one, from 0"},
                        {"--seconds N", "no more than these"},
                        {"--wav FILE", "writes what is heard"},
                        {"--png FILE", "draws its frequencies over time"},
                        {"--check", "fails if songs, their choice, the jukebox or the import are wrong"},
                        {"--brief", "leaves out the songs' own figures"},
                        kSettingsOption},
                       showMusic);

} // namespace
} // namespace Lab
