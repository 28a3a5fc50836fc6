/*
 * Loads competition scripts and turns them into groups and fixtures. ScriptFile::read() finds the
 * scripts through the table of offsets at the file's start, cuts each one off at its end code and
 * gives it to its own ScriptReader. That reader takes the header, then group after group, each
 * with its options and fixtures. Errors are only noted while parsing and are checked in the loops
 * and at the end. One bad script refuses the whole file, so the competitions in a ScriptFile have
 * all been parsed.
 */
#include "tm/script/script_file.h"

#include "file/files.h"
#include "system/byte_reader.h"
#include "system/print.h"

namespace TM
{

std::string competitionFile(int country)
{
    constexpr std::string_view files[] = {"",         "england",  "france", "germany", "spain",   "italy",
                                          "austria",  "belgium",  "brazil", "denmark", "holland", "norway",
                                          "portugal", "scotland", "sweden", "usa",     "korea",   "swiss",
                                          "quor",     "quor2004", "custom"};
    // Entry 0 is a placeholder, so country 0 has no file, like numbers outside the list.
    if (country <= 0 || country >= int(std::size(files)))
        return {};
    return "data/cmn/fe/" + std::string(files[country]) + ".trm";
}

namespace
{

// Parses one script. After an error the script counts as invalid, and further reads return zeros.
class ScriptReader
{
public:
    explicit ScriptReader(std::span<const std::byte> script) : m_bytes(script) {}

    std::optional<CompetitionScript> read();

private:
    std::uint8_t take()
    {
        const auto byte = m_bytes.take<std::uint8_t>();
        m_ended = m_ended || byte == ScriptCode::kEndOfScript; // no value in a script is as high as this code
        return byte;
    }
    // An excessive count makes the script invalid and returns 0, so the loops that use it don't
    // run at all.
    int takeCount(std::size_t most)
    {
        const int count = take();
        m_valid = m_valid && std::size_t(count) <= most;
        return m_valid ? count : 0;
    }
    // Marks the script as invalid unless the condition holds.
    void check(bool valid) { m_valid = m_valid && valid; }
    bool good() const { return m_valid && m_bytes.good(); }

    int readHeader(CompetitionHeader& header);
    void readGroup(ScriptedGroup& scripted);
    void readOption(std::uint8_t code, SeasonGroup& group);
    void readTieBreaks(SeasonGroup& group);
    void readFixtures(ScriptedGroup& scripted);

    ByteReader m_bytes;
    bool m_valid = true, m_ended = false;
};

std::optional<CompetitionScript> ScriptReader::read()
{
    CompetitionScript script;
    const int groups = readHeader(script.header);
    for (int i = 0; i < groups && good(); i++)
    {
        // The header promised another group, but the end code has already been read. Groups beyond
        // the promised number are ignored.
        check(!m_ended);
        readGroup(script.groups.emplace_back());
    }
    return good() ? std::optional(std::move(script)) : std::nullopt;
}

// Returns the number of groups. The code that ends the header belongs to the first group, and has been read
// as well.
int ScriptReader::readHeader(CompetitionHeader& header)
{
    int groups = 0;
    while (good())
        switch (take())
        {
        case ScriptCode::kGroupNumber:
            return groups;
        case ScriptCode::kCompetitionKind:
            header.kind = take();
            break;
        case ScriptCode::kGroupCount:
            groups = take();
            break;
        case ScriptCode::kHeaderTriples:
            // The braces guarantee that the three calls run from left to right. As arguments of a
            // function in parentheses they could run in any order and mix up the values.
            for (int left = takeCount(ScriptCode::kMostTriples); left > 0; left--)
                header.triples.push_back({take(), take(), take()});
            break;
        // Skips just the code. A new code that has a value needs its own case, or the value would
        // be read as the next code.
        default:
            break;
        }
    return 0;
}

// Expects that the code kGroupNumber has been taken already, by readHeader() or by the end of the
// previous call. The bytes 3, 5, 2, 12, 4, 8 then describe group 3, a league with 4 teams, and its
// fixtures follow.
void ScriptReader::readGroup(ScriptedGroup& scripted)
{
    SeasonGroup& group = scripted.group;
    group.groupNumber = take();
    for (std::uint8_t code = take(); good() && code != ScriptCode::kEndOfGroup; code = take())
        readOption(code, group);
    // A draw has no list of fixtures. Reading one would take the next group's starting code, 0,
    // for a home slot.
    if (group.stageType != StageType::draw)
        readFixtures(scripted);
    // After this code follows the number of the next group.
    while (good() && !m_ended && take() != ScriptCode::kGroupNumber)
        ;
}

void ScriptReader::readOption(std::uint8_t code, SeasonGroup& group)
{
    switch (code)
    {
    case ScriptCode::kGroupNumber:
        group.groupNumber = take();
        break;
    case ScriptCode::kStageType:
        group.stageType = StageType(take());
        // The cast accepts every byte, so the range has to be checked before other code decides by
        // the type.
        check(group.stageType >= StageType::friendlies && group.stageType <= StageType::openMatches);
        break;
    case ScriptCode::kStage:
        group.stage = take();
        break;
    case ScriptCode::kTeamSource:
        group.takesTeams = take() >= 1;
        break;
    case ScriptCode::kThreeOptions:
        take(), take(), take();
        break;
    case ScriptCode::kTeamCount:
        group.setTeamCount(std::size_t(takeCount(SeasonGroup::kMostTeams)));
        break;
    case ScriptCode::kQualifiers:
        // Each triple is the rank, the target group and the target slot. Whether that slot exists
        // is checked by Season::qualifiersHavePlaces(), when all groups are known.
        for (int left = takeCount(ScriptCode::kMostQualifiers); left > 0; left--)
            group.qualifiers.push_back({take(), take(), take()});
        break;
    case ScriptCode::kTieKind:
        group.tieKind = TieKind(take());
        check(group.tieKind <= TieKind::oneMatchToo);
        break;
    case ScriptCode::kTieBreaks:
        readTieBreaks(group);
        break;
    case ScriptCode::kRound:
        group.round = Round(take());
        break;
    case ScriptCode::kLegs:
        group.legs = take();
        break;
    case ScriptCode::kSeedsForAll:
        group.seedsForAll = take();
        break;
    case ScriptCode::kDrawsOrder:
        group.drawsOrder = take() == 1;
        break;
    case ScriptCode::kTeamRules:
        for (int left = takeCount(ScriptCode::kMostRules); left > 0; left--)
            group.rules.push_back({take(), take(), take()});
        break;
    case ScriptCode::kTakesSeeds:
        group.takesSeeds = take() != 0;
        break;
    case ScriptCode::kCompetitionIndex: // ignored: it follows from the script's place in the season
    case ScriptCode::kOption:
        take();
        break;
    default:
        break;
    }
}

void ScriptReader::readTieBreaks(SeasonGroup& group)
{
    for (int left = takeCount(ScriptCode::kMostTieBreaks); left > 0; left--)
        group.tieBreaks.push_back(TieBreak(take()));
}

void ScriptReader::readFixtures(ScriptedGroup& scripted)
{
    constexpr int kickoffSlots = 64;
    // Each fixture takes eight bytes, the first being the home slot. Both 0xFE and 0xFF end the
    // list, so slots go up to 253.
    for (std::uint8_t home = take(); good() && home < ScriptCode::kEndOfFixtures; home = take())
    {
        Fixture& fixture = scripted.fixtures.emplace_back();
        fixture.homeSlot = home;
        fixture.awaySlot = take();
        fixture.option = take();
        fixture.leg = take();
        fixture.kickoffSlot = take();
        // The file counts days from 1 but months from 0. A day of 0 becomes -1, which isDate()
        // rejects.
        fixture.date.day = take() - 1;
        fixture.date.month = take();
        fixture.date.year = take();
        // The slot must fit into the six lowest bits of a DateKey. A slot of 64 would change the
        // bits of the day and so the order of the schedule.
        check(fixture.kickoffSlot < kickoffSlots && isDate(fixture.date));
    }
}

// Returns the offsets of the scripts. The table of offsets ends where the first script begins, so its length
// isn't stored.
std::vector<std::size_t> readOffsets(std::span<const std::byte> file)
{
    std::vector<std::size_t> offsets;
    std::size_t end = file.size();
    // If the first offset is 10, the table covers bytes 4 to 9 and the file has three scripts.
    for (std::size_t at = ScriptCode::kFirstOffset; at + 2 <= end; at += 2)
    {
        const std::size_t offset = std::size_t(file[at]) << 8 | std::size_t(file[at + 1]);
        // An offset may not point into the part of the table read so far, nor past the file. The
        // empty list tells the caller that the table is unusable.
        if (offset < at + 2 || offset >= file.size())
            return {};
        offsets.push_back(offset);
        // The lowest offset ends the table, so the scripts needn't be stored in the order of their
        // offsets.
        end = std::min(end, offset);
    }
    return offsets;
}

} // namespace

std::optional<ScriptFile> ScriptFile::open(std::string_view path)
{
    const std::optional<std::string> file = FILE_readtext(path);
    if (!file)
    {
        PRINT_message("ScriptFile::open - there is no %.*s\n", int(path.size()), path.data());
        return {};
    }
    return read(std::as_bytes(std::span(*file)), path);
}

std::optional<ScriptFile> ScriptFile::read(std::span<const std::byte> file, std::string_view name)
{
    // The number in the message counts from 0. It is also 0 if the table of offsets or the file's
    // size is at fault.
    const auto refuse = [&](std::size_t competition)
    {
        PRINT_message("ScriptFile::read - %.*s is damaged in competition %zu\n", int(name.size()),
                      name.data(), competition);
        return std::nullopt;
    };
    ScriptFile result;
    result.m_name = name;
    const std::vector<std::size_t> offsets =
        file.size() <= ScriptCode::kMostFileBytes ? readOffsets(file) : std::vector<std::size_t>();
    if (offsets.empty())
        return refuse(0);
    for (const std::size_t offset : offsets)
    {
        const auto rest = file.subspan(offset);
        // The first 0xFF ends the script wherever it stands, which is why no value may be 0xFF.
        const auto end = std::ranges::find(rest, std::byte(ScriptCode::kEndOfScript));
        // The parser may read one byte beyond the end code.
        const auto size = std::size_t(end - rest.begin()) + 2;
        // The reader gets the bytes up to and including the end code, so it can't run into the
        // next script.
        auto script = end != rest.end() && size <= ScriptCode::kMostScriptBytes
                          ? ScriptReader(rest.first(size - 1)).read()
                          : std::nullopt;
        if (!script)
            return refuse(result.m_competitions.size());
        result.m_competitions.push_back(std::move(*script));
    }
    return result;
}

// The pointer refers to an element of this object and must not be used after the ScriptFile is
// replaced or destroyed.
const CompetitionScript* ScriptFile::competition(int index) const
{
    if (index >= 0 && index < int(m_competitions.size()))
        return &m_competitions[index];
    PRINT_message("ScriptFile - %s has no competition %d\n", m_name.c_str(), index);
    return nullptr;
}

} // namespace TM
