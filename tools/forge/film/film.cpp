// forge film NAME FRAME PICTURE.png; the game's build makes data/locale/NAME from content/films.

#include "forge/film/film.h"

#include "forge/paint/flags.h"
#include "forge/paint/script.h"
#include "forge/sound/sound_stream.h"
#include "system/byte_order.h"
#include "system/number.h"

namespace Forge
{

std::vector<FilmText> readFilms(const Place& place)
{
    const std::string folder = std::string(kFilmFolder) + "/", source = folder + "films.txt";
    std::vector<FilmText> films;
    // A "film" line opens a film, and the sound lines after it belong to that film until the next
    // one.
    for (SoundLine& line : readSoundLines(place.readText(source), source))
    {
        if (line.kind == "film")
        {
            if (line.name.empty())
                line.fail("a film needs a name");
            FilmCoding coding;
            // The defaults of FilmCoding stand where the line gives no number.
            coding.rate = int(line.takeNumber("frames", coding.rate, 1, 60));
            coding.quantiser = int(line.takeNumber("quantiser", coding.quantiser, 1, 127));
            const std::string picture = folder + line.take("picture");
            films.push_back({line.name, coding, readPaintStatements(place, picture), SoundRecipe(line)});
        }
        else if (films.empty() || !SoundRecipe::isPart(line.kind))
            line.fail("a line is a \"film\" or a part of its sound");
        else
            films.back().sound.add(line);
        line.finish();
    }
    return films;
}

// "0:100,2.5:300" is 100 at first and 300 after 2.5 seconds, with even steps between them; behind a "~" the
// way begins and ends slowly. Returns nothing for a word that is no such list.
static std::optional<double> valueAt(std::string_view word, double time)
{
    // Words without a colon, or with other characters such as letters, are left as they are.
    if (word.find(':') == word.npos || word.find_first_not_of("0123456789.-:,~") != word.npos)
        return std::nullopt;
    std::optional<double> value;
    double before = 0;
    char way = ',';
    while (!word.empty())
    {
        const std::size_t end = std::min(word.find_first_of(",~"), word.size());
        const std::string_view key = word.substr(0, end);
        // Without a colon the last character is split off in its place, which leaves the value
        // empty. The key is then refused below instead of reading past its end.
        const std::size_t colon = std::min(key.find(':'), key.size() - 1);
        const auto at = NUMBER_read<double>(key.substr(0, colon)),
                   next = NUMBER_read<double>(key.substr(colon + 1));
        if (!at || !next)
            throw Error("\"" + std::string(key) + "\" is no TIME:VALUE");
        // Keys must stand in rising order, as the first one later than the time decides. For
        // "0:100,2.5:300" at 1 second the share is 0.4 and the value 180; behind a "~" the share
        // becomes 0.352 and the value 170.4.
        if (time < *at)
        {
            // Before the first key its value already holds.
            if (!value)
                return next;
            double share = (time - before) / (*at - before);
            if (way == '~')
                share = share * share * (3 - 2 * share);
            return std::lerp(*value, *next, share);
        }
        value = next;
        before = *at;
        if (end == word.size())
            break;
        // The sign behind a key shapes the way from it to the next.
        way = word[end];
        word.remove_prefix(end + 1);
    }
    // After the last key its value stays.
    return value;
}

// The picture at this time: numbers take their values, and scenes come and go. In a scene time counts from
// the scene's begin.
static std::vector<PaintStatement> stillOf(std::span<const PaintStatement> statements, double time)
{
    std::vector<PaintStatement> still;
    for (const PaintStatement& statement : statements)
    {
        if (statement.command == "scene")
        {
            PaintArguments arguments(statement.arguments);
            const double begin = arguments.number(), end = arguments.number();
            // The end is left out, so of two scenes from 0 to 2 and from 2 to 4 only the second
            // shows at 2. The body takes the scene's place in the list, and scenes inside it count
            // from its begin.
            if (time >= begin && time < end)
                std::ranges::move(stillOf(statement.body, time - begin), std::back_inserter(still));
            continue;
        }
        // Works on a copy, since other frames need the lists of times in the original.
        PaintStatement& now = still.emplace_back(statement);
        for (std::string& word : now.arguments)
            if (const auto value = valueAt(word, time))
                word = std::to_string(*value);
        now.body = stillOf(statement.body, time);
    }
    return still;
}

Picture paintFilmFrame(const Place& place, const FilmText& film, std::size_t frame)
{
    // Frame 50 at 25 frames a second shows the picture at 2 seconds.
    return paintStatements(place, stillOf(film.picture, double(frame) / film.coding.rate));
}

std::vector<AV::FRAME> paintFilm(const Place& place, const FilmText& film)
{
    std::vector<AV::FRAME> frames(film.frames());
    // Frames depend on nothing but their number, so they can be painted in any order, each into
    // its own place.
    forEachInParallel(frames.size(),
                      [&](std::size_t i)
                      {
                          const Picture picture = paintFilmFrame(place, film, i);
                          // Checked before toFrame, because the encoder reads whole macroblocks
                          // and would run past the edge of other sizes.
                          if (picture.width % AV::kMacroblock != 0 || picture.height % AV::kMacroblock != 0)
                              throw Error(film.name + ": the picture's sides must be multiples of 16");
                          frames[i] = toFrame(picture);
                      });
    return frames;
}

std::vector<std::byte> joinFilm(std::span<const std::vector<std::byte>> packets, int rate,
                                const SoundSample& sound)
{
    constexpr double kAhead = 0.5; // seconds by which the sound comes before its picture
    const std::vector<std::byte> stream = buildStream(sound);
    std::span<const std::byte> chunks(stream);
    std::vector<std::byte> film;
    double heard = 0;
    // Moves whole chunks from the sound into the film until enough has been heard, so it can
    // overshoot by part of a chunk. A chunk has its kind at byte 0 and its full size at byte 4.
    const auto addSound = [&](double until)
    {
        while (!chunks.empty() && heard < until)
        {
            // Only chunks of samples advance the time, by the count at byte 8 over the rate.
            // Others are passed on as they come.
            if (BYTES_readLittle<std::uint32_t>(chunks.data()) == kSndDataChunk)
                heard += BYTES_readLittle<std::uint32_t>(&chunks[8]) / double(sound.rate);
            const auto size = BYTES_readLittle<std::uint32_t>(&chunks[4]);
            film.insert(film.end(), chunks.begin(), chunks.begin() + size);
            chunks = chunks.subspan(size);
        }
    };
    for (std::size_t i = 0; i < packets.size(); ++i)
    {
        // Sound goes in before the picture it leads: at 25 frames a second, frame 50 follows once
        // at least 2.5 seconds of sound are in, if there are that many.
        addSound(double(i) / rate + kAhead);
        film.insert(film.end(), packets[i].begin(), packets[i].end());
    }
    // Empties the stream, including any chunks behind the last samples.
    addSound(std::numeric_limits<double>::infinity());
    return film;
}

static void build(const Place& place)
{
    // A film is painted whole before its encoding begins, so all its frames are in memory
    // together.
    for (const FilmText& film : readFilms(place))
        place.write("data/locale/" + film.name, joinFilm(encodeFilm(paintFilm(place, film), film.coding),
                                                         film.coding.rate, film.sound.make(film.name)));
}

static int command(std::span<const std::string> arguments)
{
    if (arguments.size() != 3)
    {
        std::printf("forge film NAME FRAME PICTURE.png\n");
        return 1;
    }
    const Place place(".", ".");
    // Paints a single frame without encoding the film. A FRAME that is no number counts as 0, and
    // the result is 0 only if the picture was written.
    for (const FilmText& film : readFilms(place))
        if (film.name == arguments[0])
            return writePicture(
                       paintFilmFrame(place, film, NUMBER_read<std::size_t>(arguments[1]).value_or(0)),
                       arguments[2])
                       ? 0
                       : 1;
    std::printf("there is no film of this name\n");
    return 1;
}

static const Registration kFilms({.name = "film",
                                  .summary = "the films before the menus: NAME FRAME PICTURE.png",
                                  .sources = {std::string(kFilmFolder), std::string(kFlagFolder),
                                              "/usr/share/fonts/truetype/roboto"},
                                  .build = build,
                                  .command = command,
                                  .heavy = true});

} // namespace Forge
