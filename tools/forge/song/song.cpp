#include "forge/song/song.h"

#include "forge/forge.h"

#include <numbers>

namespace Forge
{
namespace
{

constexpr int kSteps = 4; // to a beat
constexpr int kStepsOfBar = 16;

// In titles a "_" stands for a blank, which would end the word.
std::string takeTitle(SoundLine& line, const std::string& key)
{
    std::string title = line.take(key);
    std::ranges::replace(title, '_', ' ');
    return title;
}

// Semitones above the C of octave 0. Reads "c", "c#" or "c_" (flat) from the front of the text.
int takeNoteName(std::string_view& text, const SoundLine& line)
{
    constexpr int kSemitones[] = {9, 11, 0, 2, 4, 5, 7}; // from A to G
    const char letter = text.empty() ? '?' : char(std::tolower(text[0]));
    if (letter < 'a' || letter > 'g')
        line.fail("\"" + std::string(text) + "\" begins with no note from a to g");
    text.remove_prefix(1);
    int semitone = kSemitones[letter - 'a'];
    for (; !text.empty() && (text[0] == '#' || text[0] == '_'); text.remove_prefix(1))
        semitone += text[0] == '#' ? 1 : -1;
    return semitone;
}

float pitchOf(int semitone) // above the C of octave 0
{
    constexpr int kA4 = 57;
    return 440 * std::exp2(float(semitone - kA4) / 12);
}

// What lies in a pattern's chords: their root first, in semitones above the C of octave 0.
struct Chord
{
    int steps;
    std::vector<int> tones;
};

// "Am7:4" for four beats.
Chord readChord(const std::string& text, const SoundLine& line)
{
    static const std::map<std::string_view, std::vector<int>> kKinds = {
        {"", {0, 4, 7}},           {"m", {0, 3, 7}},    {"7", {0, 4, 7, 10}}, {"m7", {0, 3, 7, 10}},
        {"M7", {0, 4, 7, 11}},     {"5", {0, 7, 12}},   {"sus", {0, 5, 7}},   {"9", {0, 4, 7, 10, 14}},
        {"m9", {0, 3, 7, 10, 14}}, {"6", {0, 4, 7, 9}}, {"dim", {0, 3, 6}},   {"add", {0, 4, 7, 14}}};
    const std::size_t colon = std::min(text.find(':'), text.size());
    std::string_view name = std::string_view(text).substr(0, colon);
    const int root = takeNoteName(name, line);
    const auto kind = kKinds.find(name);
    if (kind == kKinds.end())
        line.fail("there is no chord \"" + text + "\"");
    const double beats = colon < text.size() ? line.number(text.substr(colon + 1), 0.25, 64) : 4;
    Chord chord{int(std::lround(beats * kSteps)), kind->second};
    for (int& tone : chord.tones)
        tone += root;
    return chord;
}

class SongReader
{
public:
    explicit SongReader(Song& song) : m_song(song) {}
    void readLine(SoundLine& line);

private:
    void readHead(SoundLine& line);
    void readPattern(SoundLine& line);
    void readDrums(SoundLine& line);
    void readInstrumentPart(SoundLine& line);
    std::vector<Note> readFigure(SoundLine& line, const std::string& figure, int octave) const;
    std::vector<Note> readNotes(SoundLine& line, const std::string& text) const;
    const Chord& chordAt(int step) const;
    double timeOf(int step) const;
    float accentOf(int step) const;

    Song& m_song;
    SongPattern* m_pattern = nullptr;
    int m_steps = 0; // of the pattern
    std::vector<Chord> m_chords;
    double m_swing = 0;
};

double SongReader::timeOf(int step) const
{
    return (step + (step % 2 ? m_swing : 0)) * m_song.beat / kSteps;
}

// People stress the beats.
float SongReader::accentOf(int step) const
{
    return step % kStepsOfBar == 0 ? 1.0f : step % kSteps == 0 ? 0.92f : step % 2 == 0 ? 0.84f : 0.76f;
}

const Chord& SongReader::chordAt(int step) const
{
    int all = 0;
    for (const Chord& chord : m_chords)
        all += chord.steps;
    step %= all;
    for (const Chord& chord : m_chords)
        if ((step -= chord.steps) < 0)
            return chord;
    return m_chords.back();
}

void SongReader::readHead(SoundLine& line)
{
    m_song.name = line.name;
    m_song.title = takeTitle(line, "title");
    m_song.artist = takeTitle(line, "artist");
    m_song.album = takeTitle(line, "album");
    m_song.country = takeTitle(line, "country");
    m_song.beat = 60 / line.takeNumber("tempo", 120, 40, 240);
    m_song.room = float(line.takeNumber("room", double(m_song.room), 0.1, 8));
    m_song.loops = line.takeNumber("loops", 0, 0, 1) != 0;
    m_song.drumTune = float(line.takeNumber("drum_tune", double(m_song.drumTune), 0.25, 4));
    m_song.drumLevel = float(line.takeNumber("drum_level", double(m_song.drumLevel), 0, 4));
    m_song.drumRoom = float(line.takeNumber("drum_room", double(m_song.drumRoom), 0, 1));
    m_song.order = splitAt(line.take("order"), ',');
    m_swing = line.takeNumber("swing", 0, 0, 0.7);
}

void SongReader::readPattern(SoundLine& line)
{
    m_pattern = &m_song.patterns[line.name];
    m_steps = int(line.takeNumber("bars", 4, 1, 64)) * kStepsOfBar;
    m_pattern->seconds = m_steps * m_song.beat / kSteps;
    if (const std::string chords = line.take("chords"); !chords.empty())
    {
        m_chords.clear();
        for (const std::string& chord : splitAt(chords, ','))
            m_chords.push_back(readChord(chord, line));
    }
}

void SongReader::readDrums(SoundLine& line)
{
    SongPart& part = m_pattern->parts.emplace_back();
    const auto level = float(line.takeNumber("level", 1, 0, 4));
    for (const std::string_view drum : drumNames())
    {
        const std::string steps = line.take(std::string(drum));
        for (int step = 0; step < m_steps && !steps.empty(); ++step)
        {
            const char hit = steps[std::size_t(step) % steps.size()];
            if (hit != '.' && hit != 'x' && hit != 'X' && hit != 'o')
                line.fail("a drum's steps are \".\", \"o\" (softly), \"x\" and \"X\" (loudly)");
            if (hit != '.')
                part.hits[std::string(drum)].push_back(
                    {timeOf(step), level * (hit == 'X'   ? 1.2f
                                            : hit == 'o' ? 0.45f
                                                         : accentOf(step))});
        }
    }
}

// Each letter is a step: a number is a tone of the chord, from its root, "c" all of them, "-" holds what
// sounds.
std::vector<Note> SongReader::readFigure(SoundLine& line, const std::string& figure, int octave) const
{
    if (m_chords.empty())
        line.fail("a figure needs a pattern with chords");
    std::vector<Note> notes;
    for (int step = 0; step < m_steps; ++step)
    {
        const auto at = [&](int number) { return figure[std::size_t(number) % figure.size()]; };
        const char letter = at(step);
        if (letter == '.' || letter == '-')
            continue;
        int end = step + 1;
        while (end < m_steps && at(end) == '-')
            ++end;
        const double begin = timeOf(step), length = timeOf(end) - begin;
        const std::vector<int>& tones = chordAt(step).tones;
        const auto add = [&](int semitone, float level) {
            notes.push_back({begin, length, pitchOf(semitone + 12 * octave), level * accentOf(step)});
        };
        if (letter == 'c')
            // Close together, whatever the root: chords go over into each other without jumps.
            for (const int tone : tones)
                add((tone % 12 + 12) % 12, 1 / std::sqrt(float(tones.size())));
        else if (letter >= '0' && letter <= '9')
        {
            // 1 3 5 7 are the chord's tones, 8 and 9 the root and the third above, 0 the root below.
            const int number = letter - '0';
            const std::size_t tone = number == 0 || number == 8 ? 0
                                     : number == 9              ? 1
                                                                : std::size_t(number - 1) / 2;
            const int shift = number >= 8 ? 12 : number == 0 ? -12 : 0;
            add(tone < tones.size() ? tones[tone] + shift : tones[0] + 12, 1);
        }
        else
            line.fail("a figure's steps are \"0\" to \"9\", \"c\", \"-\" and \".\"");
    }
    return notes;
}

// "a3:2" lasts two steps, "a3+c4+e4" is a chord, "-:8" a rest. Without a length a note lasts a beat.
std::vector<Note> SongReader::readNotes(SoundLine& line, const std::string& text) const
{
    const std::vector<std::string> words = splitAt(text, ',');
    std::vector<Note> notes;
    int step = 0;
    while (step < m_steps)
        for (const std::string& word : words)
        {
            const std::size_t colon = std::min(word.find(':'), word.size());
            const int steps =
                colon < word.size() ? int(line.number(word.substr(colon + 1), 1, 1024)) : kSteps;
            if (word[0] != '-' && step < m_steps)
                for (const std::string& name : splitAt(word.substr(0, colon), '+'))
                {
                    std::string_view rest = name;
                    const int semitone = takeNoteName(rest, line);
                    const int octave = int(line.number(rest, 0, 8));
                    notes.push_back({timeOf(step), timeOf(step + steps) - timeOf(step),
                                     pitchOf(semitone + 12 * octave), accentOf(step)});
                }
            step += steps;
        }
    return notes;
}

void SongReader::readInstrumentPart(SoundLine& line)
{
    const auto instrument = m_song.instruments.find(line.kind);
    if (instrument == m_song.instruments.end())
        line.fail("there is no instrument \"" + line.kind + "\"");
    const std::string figure = line.take("figure"), notes = line.take("notes");
    if (figure.empty() == notes.empty())
        line.fail("an instrument has either a figure or notes");
    SongPart& part = m_pattern->parts.emplace_back();
    part.instrument = line.kind;
    part.notes = figure.empty() ? readNotes(line, notes)
                                : readFigure(line, figure,
                                             int(line.takeNumber("octave", instrument->second.octave, 0, 7)));
    const auto level = float(line.takeNumber("level", 1, 0, 4)),
               open = float(line.takeNumber("open", 0, -5, 5)),
               opens = float(line.takeNumber("opens", 0, -5, 5));
    for (Note& note : part.notes)
    {
        note.level *= level;
        note.open = open + opens * float(note.begin / m_pattern->seconds);
    }
}

void SongReader::readLine(SoundLine& line)
{
    if (line.kind == "song")
        readHead(line);
    else if (line.kind == "instrument")
        m_song.instruments[line.name] = Instrument::read(line);
    else if (line.kind == "pattern")
        readPattern(line);
    else if (!m_pattern)
        line.fail("this line belongs into a pattern");
    else if (line.kind == "drums")
        readDrums(line);
    else
        readInstrumentPart(line);
    line.finish();
}

} // namespace

double Song::seconds() const
{
    double sum = 0;
    for (const std::string& pattern : order)
        sum += patterns.at(pattern).seconds;
    return sum;
}

Song readSong(std::string_view text, const std::string& source)
{
    Song song;
    SongReader reader(song);
    for (SoundLine& line : readSoundLines(text, source))
        reader.readLine(line);
    for (const std::string& pattern : song.order)
        if (!song.patterns.contains(pattern))
            throw Error(source + ": there is no pattern \"" + pattern + "\"");
    if (song.name.empty() || song.order.empty())
        throw Error(source + ": a song has a name and an order of patterns");
    return song;
}

} // namespace Forge
