// lab film: shows the films that the game plays by itself, and checks how they are coded and played.

#include "forge/film/film.h"
#include "file/config.h"
#include "lab/audio/sound_room.h"
#include "lab/drawing/screenshot.h"
#include "lab/expect.h"
#include "lab/lab.h"
#include "lab/replay/strip.h"
#include "lab/view/shown_match.h"
#include "render/frame/renderer.h"
#include "render/frame/video_player.h"

namespace Lab
{
namespace
{

std::string fileOf(const std::string& film)
{
    return "data/locale/" + film;
}

// The film's clock shows what this says, in ms.
class FilmTime
{
public:
    // The source keeps a pointer to this object, so it must not be moved or copied while it is in
    // use. The destructor takes the source away again. There is one source for all, so only one
    // FilmTime should live at a time.
    FilmTime()
    {
        AV::VideoClock::setSource([this] { return std::int64_t(now); });
    }
    ~FilmTime() { AV::VideoClock::setSource({}); }
    double now = 0;
};

// Twelve frames as they come to the screen.
bool drawFilm(const std::string& name, const std::string& png)
{
    constexpr int kPictures = 12;
    if (!startMatchRenderer(Strip::settings()))
        return false;
    FilmTime time;
    const auto film = SGSM_loadVideo(fileOf(name), AV::Sound::off);
    if (!film)
        return false;
    const Forge::Place place(".", ".");
    // Stays 0 if no film source has this name; the divisor below is then 1 and every frame is
    // taken.
    std::size_t frames = 0;
    for (const Forge::FilmText& text : Forge::readFilms(place))
        if (text.name == name)
            frames = text.frames();
    Strip strip;
    std::size_t frame = 0;
    SGSM_playVideo(*film,
                   [&]
                   {
                       // Takes a frame when the count of twelfths goes up after it. Of 240 frames
                       // the first is number 19, as 19 * 12 / 240 is 0 and 20 * 12 / 240 is 1,
                       // then 39 and so on to 239.
                       if (frame * kPictures / std::max<std::size_t>(frames, 1) !=
                           (frame + 1) * kPictures / std::max<std::size_t>(frames, 1))
                           strip.add(takeScreenshot(SGR_getDisplay()));
                       ++frame;
                       // Moves the clock to the next frame's time. It is cut to whole ms, and the
                       // 1 more keeps it from falling just short: at 15 frames a second, frame 1
                       // is due at 66.67 and the clock shows 67.
                       time.now = double(frame) * 1000 / double(film->GetFrameRate()) + 1;
                       return false;
                   });
    if (strip.isEmpty())
        std::printf("%s cannot be played\n", name.c_str());
    return !strip.isEmpty() && Forge::writePicture(strip.sheet(), png);
}

// Compares brightness only, and both frames must have the same size. A difference of 1 in every
// sample gives 48.1 dB. Equal frames would give infinity, for which 99 stands, also the upper
// limit in checkPicture.
double signalToNoise(const AV::FRAME& a, const AV::FRAME& b)
{
    double sum = 0;
    for (std::size_t i = 0; i < a.lumaSize(); ++i)
    {
        const int difference = a.samples[i] - b.samples[i];
        sum += difference * difference;
    }
    return sum > 0 ? 10 * std::log10(255.0 * 255 * double(a.lumaSize()) / sum) : 99;
}

// Plays the film's file on a clock set by hand and holds each frame against the painted one of the
// same number.
bool checkPicture(const Forge::FilmText& text, const std::vector<AV::FRAME>& painted)
{
    FilmTime time;
    AV::VideoStream film;
    if (!film.Open({.name = fileOf(text.name)}, AV::SourceKind::file, AV::Sound::off))
        return false;
    std::size_t frames = 0;
    double worst = 99;
    for (AV::FRAME* frame = film.Start(); frame; frame = film.NextFrame())
    {
        // Frames beyond the painted ones have nothing to be compared with, but they are counted
        // and so fail the check of the number.
        if (frames < painted.size())
            worst = std::min(worst, signalToNoise(*frame, painted[frames]));
        film.ReleaseFrame(frame);
        ++frames;
        time.now = double(frames) * 1000 / text.coding.rate + 1;
        film.IsFrameDue();
    }
    const auto count = float(painted.size());
    // A single & calls both checks, so the second figure is printed even if the first one fails.
    return bool(int(expectWithin("  frames that are played", float(frames), count, count)) &
                int(expectWithin("  the worst frame's PSNR in dB", float(worst), 32, 99)));
}

std::size_t sizeOf(const std::vector<std::vector<std::byte>>& packets)
{
    std::size_t size = 0;
    for (const std::vector<std::byte>& packet : packets)
        size += packet.size();
    return size;
}

bool checkSize(const Forge::FilmText& text, const std::vector<AV::FRAME>& painted)
{
    // A copy, as the pattern is changed below. The same pictures are coded twice, and the film's
    // own pattern may take at most half the bytes of key frames alone.
    Forge::FilmCoding coding = text.coding;
    const std::size_t size = sizeOf(Forge::encodeFilm(painted, coding));
    coding.pattern = Forge::FramePattern::keysAlone;
    return expectWithin("  its size, times that with key frames alone",
                        float(size) / float(sizeOf(Forge::encodeFilm(painted, coding))), 0, 0.5f);
}

// The loudspeaker runs 3 % faster than the machine's clock.
bool checkTime(const Forge::FilmText& text)
{
    // Each turn plays one step of sound but moves the clock by only 16.67 / 1.03 = 16.18 ms. Over
    // a minute that adds up to about 1.8 seconds, so the 100 ms allowed below can be kept in a
    // long film only if its time follows the sound.
    constexpr double kFaster = 1.03, kStep = 1000.0 / 60;
    SoundRoom room;
    FilmTime time;
    AV::VideoStream film;
    if (!film.Open({.name = fileOf(text.name)}, AV::SourceKind::file, AV::Sound::on))
        return false;
    std::int64_t farthest = 0;
    film.ReleaseFrame(film.Start());
    // The limit of 60 seconds on the clock ends the loop even if the sound never does.
    for (int heard = 0; !film.HasSoundEnded() && time.now < 60'000;)
    {
        room.playStep();
        time.now += kStep / kFaster;
        const bool isDue = film.IsFrameDue();
        // Measured only when the sound's time has moved on; between two such moments the old value
        // would look like a growing distance.
        if (const int now = film.GetSoundTime(); now > heard)
        {
            heard = now;
            farthest = std::max(farthest, std::abs(film.GetTime() - now));
        }
        // The pictures are not looked at here, just taken and given back at the pace the film asks
        // for.
        if (isDue)
            film.ReleaseFrame(film.NextFrame());
    }
    return expectWithin("  its distance from a fast loudspeaker in ms", float(farthest), 0, 100);
}

// `brief` leaves out the long ones.
bool checkFilms(bool brief)
{
    constexpr double kLong = 5; // seconds
    CONFIG_load({});
    const Forge::Place place(".", ".");
    bool isGood = true;
    for (const Forge::FilmText& text : Forge::readFilms(place))
    {
        if (brief && text.sound.seconds() > kLong)
            continue;
        std::printf("%s, %.0f seconds\n", text.name.c_str(), text.sound.seconds());
        const std::vector<AV::FRAME> painted = Forge::paintFilm(place, text);
        // With &= each check runs whatever the ones before it gave, so one call prints all the
        // figures.
        isGood &= checkPicture(text, painted);
        isGood &= checkSize(text, painted);
        isGood &= checkTime(text);
    }
    return isGood;
}

int showFilm(const Arguments& arguments)
{
    if (arguments.has("--check"))
        return checkFilms(arguments.has("--brief")) ? 0 : 1;
    if (arguments.words().size() != 1 || !arguments.has("--png"))
        return std::puts("lab film FILM --png FILE, or --check"), kUsageError;
    // The film and the strip are gone when drawFilm returns, and the renderer is shut down only
    // after that, also when drawing failed.
    const bool isDrawn = drawFilm(arguments.words()[0], arguments.value("--png"));
    SGR_shutdown();
    return isDrawn ? 0 : 1;
}

const Subject kSubject("film", "the films before the menus, such as int_engn.mad",
                       {{"FILM", "the file's name"},
                        {"--png FILE", "draws twelve frames as the screen shows them"},
                        {"--check", "fails if a film looks worse, is larger or runs out of time"},
                        {"--brief", "checks the short films only"}},
                       showFilm);

} // namespace
} // namespace Lab
