#include "tm/control/season_image.h"

#include "db/database.h"
#include "save/squads.h"
#include "system/print.h"
#include "system/settings.h"
#include "tm/control/build_definition.h"
#include "tm/control/control.h"
#include "tm/control/team_select.h"
#include "tm/modes/quor.h"
#include "tm/people/lookups.h"
#include "tm/people/morale.h"
#include "tm/people/news.h"

#include <ranges>

namespace TM
{

namespace
{

// The offset of each part. Unused bytes between the parts are 0.
enum Offset : std::size_t
{
    kUserTeams = 0, // the number of teams, followed by their ids
    kResultCount = 36,
    kUserDivision = 40,
    kDivisionCount = 44,
    kCompetitionCount = 48,
    kFileIndices = 52,
    kContinental = 84,
    kKinds = 116,
    kSeeds = 148,
    kPlacedTeams = 292,
    kPlacedCount = 692,
    kResults = 700,
    kSelection = 5700,
    kTeamGroups = 5760,
    kDrawnOrder = 13440,
    kFinalsTeams = 13480,
    kHasDrawnOrder = 13544,
    kHasFinalsTeams = 13545,
    kSeasonCount = 13548,
    kDefinitionNumber = 13552,
    kLeaders = 13560,
    kOptionBytes = 13632,
    kMatchOptions = 13640,
    kCustomOptions = 13656,
    kMorale = 13684
};
constexpr std::size_t kTeamGroupBytes = 512;

// The tables that a competition changes. The language table is not included, so that a saved game can be
// continued in another language.
struct TableRegion
{
    std::string_view table;
    std::size_t offset; // of the blob's size, which is followed by the blob
    std::size_t room;
};
constexpr TableRegion kTables[] = {{"teams", 23188, 1620},
                                   {"players", 24812, 380},
                                   {"teamplayerlinks", 25196, 24896},
                                   {"playerstats", 50096, 56436},
                                   {"playerstasis", 106536, 16216},
                                   {"playergrowth", 122756, 128},
                                   {"leagueteamlinks", 122888, 128},
                                   {"specialteamplayers", 123020, 984},
                                   {"teamstats", 124008, 1760},
                                   {"teamkits", 125772, 148}};

// Reads or writes an image. Both directions use the same list of fields, so they can't differ. Reading also
// checks the values.
class ImageStream
{
public:
    explicit ImageStream(std::span<std::byte> target) : m_target(target), m_source(target) {}
    explicit ImageStream(std::span<const std::byte> source) : m_source(source) {}

    bool writes() const { return !m_target.empty(); }
    bool good() const { return m_good; }
    void check(bool valid) { m_good = m_good && valid; }
    void seek(std::size_t offset) { m_at = offset; }

    template<class Stored, class Value>
    void field(Value& value)
    {
        Stored stored{};
        if (m_at + sizeof stored > m_source.size())
        {
            m_good = false;
            return;
        }
        if (writes())
        {
            stored = Stored(value);
            std::memcpy(m_target.data() + m_at, &stored, sizeof stored);
        }
        else
        {
            std::memcpy(&stored, m_source.data() + m_at, sizeof stored);
            value = Value(stored);
        }
        m_at += sizeof stored;
    }
    template<class Value>
    void word(Value& value)
    {
        field<std::int32_t>(value);
    }
    template<class Value>
    void byte(Value& value)
    {
        field<std::uint8_t>(value);
    }
    void words(std::ranges::range auto&& values)
    {
        for (auto& value : values)
            word(value);
    }
    // Reads or writes a list whose number of entries is stored elsewhere.
    template<class Stored, class Entry>
    void count(std::vector<Entry>& list, std::size_t most)
    {
        std::size_t size = list.size();
        field<Stored>(size);
        check(size <= most);
        if (!writes())
            list.resize(m_good ? size : 0);
    }

private:
    std::span<std::byte> m_target;
    std::span<const std::byte> m_source;
    std::size_t m_at = 0;
    bool m_good = true;
};

// The whole state of a competition, except the database.
struct CompetitionState
{
    TmControlImpl definition;
    int seasonCount = 0;
    TeamSelect selection;
    std::vector<int> drawnOrder, finalsTeams;
    std::vector<MoraleTeam> morale;
};

void streamDefinition(ImageStream& image, TmControlImpl& definition)
{
    image.seek(kUserTeams);
    image.count<std::int32_t>(definition.userTeams, TmControlImpl::kMostUserTeams);
    image.words(definition.userTeams);
    image.seek(kResultCount);
    image.count<std::int32_t>(definition.results, TmControlImpl::kMostResults);
    image.seek(kUserDivision);
    image.word(definition.userDivision);
    image.word(definition.divisionCount);
    image.seek(kCompetitionCount);
    image.count<std::int32_t>(definition.competitions, TmControlImpl::kMostCompetitions);
    image.seek(kFileIndices);
    image.words(definition.competitions | std::views::transform(&CompetitionEntry::fileIndex));
    image.seek(kContinental);
    image.words(definition.competitions | std::views::transform(&CompetitionEntry::continental));
    image.seek(kKinds);
    image.words(definition.competitions | std::views::transform(&CompetitionEntry::kind));
    image.seek(kSeeds);
    image.words(definition.seeds);
    image.seek(kPlacedCount);
    image.count<std::int32_t>(definition.placedTeams, TmControlImpl::kMostPlaced);
    image.seek(kPlacedTeams);
    for (PlacedTeam& placed : definition.placedTeams)
    {
        image.word(placed.slot);
        image.word(placed.teamId);
    }
    image.seek(kResults);
    for (StoredResult& result : definition.results)
        for (std::uint8_t* const value :
             {&result.homeGoals, &result.awayGoals, &result.homeShootout, &result.awayShootout, &result.mark})
            image.byte(*value);
    image.seek(kDefinitionNumber);
    image.field<std::uint16_t>(definition.definition);
    image.seek(kLeaders);
    for (std::uint64_t& profile : definition.leaders)
        image.field<std::uint64_t>(profile);
    image.seek(kOptionBytes);
    for (const std::size_t i : {0, 2, 1, 3, 4, 5, 6, 7})
        image.byte(definition.optionBytes[i]);
    MatchOptions& options = definition.matchOptions;
    for (int* const value :
         {&options.difficulty, &options.halfLength, &options.injuries, &options.suspensions})
        image.word(*value);
    CustomOptions& custom = definition.customOptions;
    for (int* const value : {&custom.extraTime, &custom.awayGoals, &custom.groupLegs, &custom.knockoutLegs,
                             &custom.finalLegs, &custom.format, &custom.teamCount})
        image.word(*value);
}

void streamSelection(ImageStream& image, TeamSelect& selection)
{
    image.seek(kSelection);
    image.word(selection.mode);
    for (int* const value :
         {&selection.definitionNumber, &selection.country, &selection.division, &selection.competitionKey,
          &selection.relegationCount, &selection.yellowCardLimit})
        image.word(*value);
    image.words(selection.countryCompetitions);
    for (std::size_t i = 0; i < TeamSelect::kGroups; i++)
    {
        TeamGroup& group = selection.groups[i];
        image.seek(kTeamGroups + i * kTeamGroupBytes);
        image.word(group.used);
        image.word(group.groupValue);
        image.count<std::int32_t>(group.teams, TeamGroup::kMostTeams);
        image.words(group.teams);
    }
    image.check(selection.mode >= CompetitionMode::none && selection.mode <= CompetitionMode::quor);
}

void streamDraws(ImageStream& image, CompetitionState& state)
{
    const auto stream = [&](std::vector<int>& teams, std::size_t flag, std::size_t offset, std::size_t size)
    {
        bool drawn = !teams.empty();
        image.seek(flag);
        image.byte(drawn);
        teams.resize(drawn ? size : 0);
        image.seek(offset);
        image.words(teams);
    };
    stream(state.drawnOrder, kHasDrawnOrder, kDrawnOrder, Quor::kPlayOffTeams);
    stream(state.finalsTeams, kHasFinalsTeams, kFinalsTeams, Quor::kFinalists);
}

void streamMorale(ImageStream& image, std::vector<MoraleTeam>& teams)
{
    image.seek(kMorale);
    image.count<std::int32_t>(teams, Morale::kMostTeams);
    for (MoraleTeam& team : teams)
    {
        image.word(team.teamId);
        image.word(team.historyLength);
        image.check(team.historyLength >= 1 && team.historyLength <= int(MoraleTeam::kMatches));
        SeasonDate last = team.lastMatch.value_or(SeasonDate{-1, -1, -1});
        for (int* const value : {&last.day, &last.month, &last.year})
            image.word(*value);
        image.check(last.day < 0 || isDate(last));
        team.lastMatch = last.day < 0 ? std::nullopt : std::optional(last);
        image.words(team.opponents);
        for (MoralePlayer& player : team.players)
        {
            image.word(player.playerId);
            for (int* const value : {&player.rating, &player.moraleClass, &player.position})
                image.field<std::int8_t>(*value);
        }
        for (auto* const history : {&team.morale, &team.events})
            for (auto& match : *history)
                for (std::uint8_t& value : match)
                    image.byte(value);
    }
}

void streamState(ImageStream& image, CompetitionState& state)
{
    streamDefinition(image, state.definition);
    image.seek(kSeasonCount);
    image.word(state.seasonCount);
    streamSelection(image, state.selection);
    streamDraws(image, state);
    streamMorale(image, state.morale);
}

CompetitionState currentState()
{
    CompetitionControl& control = CompetitionControl::get();
    const Quor& quor = Quor::get();
    const bool championship = control.mode() == CompetitionMode::quor;
    return {control.definition(),
            control.seasonCount,
            TeamSelect::get(),
            championship ? quor.drawnOrder : std::vector<int>(),
            championship ? quor.finalsTeams : std::vector<int>(),
            Morale::get().teams};
}

bool saveTables(std::span<std::byte> image)
{
    for (const TableRegion& region : kTables)
    {
        const DB::Table& table = DB::OpenTable(region.table);
        const std::size_t size = table.BlobSize();
        if (size > region.room || !table.SaveBlob(image.subspan(region.offset + 4, region.room)))
        {
            PRINT_message("saveSeason - the table %s has changed too much: %zu of %zu bytes\n",
                          table.Name().c_str(), size, region.room);
            return false;
        }
        const auto stored = std::uint32_t(size);
        std::memcpy(image.data() + region.offset, &stored, sizeof stored);
    }
    return true;
}

using TableBlobs = std::vector<std::vector<std::byte>>;

TableBlobs tableBlobs()
{
    TableBlobs blobs;
    for (const TableRegion& region : kTables)
    {
        const DB::Table& table = DB::OpenTable(region.table);
        table.SaveBlob(blobs.emplace_back(table.BlobSize()));
    }
    return blobs;
}

std::optional<TableBlobs> readTables(std::span<const std::byte> image)
{
    TableBlobs blobs;
    for (const TableRegion& region : kTables)
    {
        std::uint32_t size = 0;
        std::memcpy(&size, image.data() + region.offset, sizeof size);
        if (size > region.room)
            return {};
        const auto blob = image.subspan(region.offset + 4, size);
        blobs.emplace_back(blob.begin(), blob.end());
    }
    return blobs;
}

bool loadTables(const TableBlobs& blobs, std::string_view source)
{
    for (std::size_t i = 0; i < blobs.size(); i++)
        if (!DB::OpenTable(kTables[i].table).LoadBlob(blobs[i], source))
            return false;
    return true;
}

void apply(CompetitionState state)
{
    TeamSelect::get() = std::move(state.selection);
    Quor::get().drawnOrder = std::move(state.drawnOrder);
    Quor::get().finalsTeams = std::move(state.finalsTeams);
    Morale::get().teams = std::move(state.morale);
}

} // namespace

std::optional<std::vector<std::byte>> saveSeason()
{
    CompetitionControl& control = CompetitionControl::get();
    if (!control.hasSeason())
    {
        PRINT_message("saveSeason - no competition runs\n");
        return {};
    }
    if (control.season())
        control.season()->scheduleImage(control.definition());
    storeMatchOptions(control.definition()); // the user may have changed them since the competition began
    std::vector<std::byte> bytes(kSeasonImageBytes);
    ImageStream image{std::span(bytes)};
    CompetitionState state = currentState();
    streamState(image, state);
    if (!image.good() || !saveTables(bytes))
    {
        PRINT_message("saveSeason - the competition cannot be saved\n");
        return {};
    }
    return bytes;
}

bool loadSeason(std::span<const std::byte> bytes, std::string_view source)
{
    const auto refuse = [&]
    {
        PRINT_message("loadSeason - %.*s holds no competition that can be played on\n", int(source.size()),
                      source.data());
        return false;
    };
    if (bytes.size() != kSeasonImageBytes)
        return refuse();
    CompetitionState state{.selection = TeamSelect::get()};
    state.selection.selectionValid = true;
    ImageStream image(bytes);
    streamState(image, state);
    const std::optional<TableBlobs> tables = readTables(bytes);
    if (!image.good() || !tables)
        return refuse();

    // Saves the present state, which is restored if the database or the script turns out to be invalid.
    CompetitionControl& control = CompetitionControl::get();
    const bool isFirst = !control.hasSeason();
    ::Quor::KeepSquads();
    CompetitionState before = currentState();
    const TableBlobs tablesBefore = tableBlobs();
    TmControlImpl definition = state.definition;
    const int seasonCount = state.seasonCount;
    apply(std::move(state));
    if (!loadTables(*tables, source) || !control.resume(std::move(definition), seasonCount))
    {
        loadTables(tablesBefore, "the running competition");
        apply(std::move(before));
        if (isFirst)
            ::Quor::BringBackSquads();
        return refuse();
    }
    control.keepPlayersChoice();
    applyDefinitionOptions(control.definition());
    if (control.mode() == CompetitionMode::quor)
        Quor::get().takeLoadedSeason();
    return true;
}

std::string describeSeason(std::span<const std::byte> bytes)
{
    CompetitionState state;
    ImageStream image(bytes);
    streamState(image, state);
    if (bytes.size() != kSeasonImageBytes || !image.good())
        return {};
    std::string text = CompetitionControl::get().competitionName(state.selection.competitionKey) + ", " +
                       std::to_string(state.definition.results.size()) + " matches played, with";
    for (const int team : state.definition.userTeams)
        text += " " + teamShortName(team);
    return text + "\n";
}

void storeMatchOptions(TmControlImpl& definition)
{
    definition.matchOptions = {VAR_getint("OPTIONS/DIFFICULTY_LEVEL"), VAR_getint("OPTIONS/HALF_LENGTH"),
                               VAR_getint("OPTIONS/INJURIES"), VAR_getint("OPTIONS/SUSPENSIONS")};
}

void applyDefinitionOptions(const TmControlImpl& definition)
{
    VAR_setint("OPTIONS/DIFFICULTY_LEVEL", definition.matchOptions.difficulty);
    VAR_setint("OPTIONS/HALF_LENGTH", definition.matchOptions.halfLength);
    VAR_setint("OPTIONS/INJURIES", definition.matchOptions.injuries);
    VAR_setint("OPTIONS/SUSPENSIONS", definition.matchOptions.suspensions);
    if (definition.definition != kCustomDefinition)
        return;
    VAR_setint("CUSTOM/ETFORMAT", definition.customOptions.extraTime);
    VAR_setint("OPTIONS/AWAY_GOAL_RULE", definition.customOptions.awayGoals);
}

} // namespace TM
