#include "save/squads.h"

#include "db/database.h"
#include "db/select.h"
#include "db/texts.h"
#include "db/update.h"
#include "save/fields.h"
#include "save/saved_files.h"
#include "system/print.h"
#include "system/stamp.h"

namespace
{

constexpr std::string_view kSquadTables[] = {"teamplayerlinks", "teams", "specialteamplayers"};
constexpr std::uint16_t kSquadsVersion = 1;

struct SquadBlobs
{
    std::array<std::vector<std::byte>, std::size(kSquadTables)> tables;
};

std::vector<std::byte> blobOf(std::string_view table)
{
    const DB::Table& source = DB::OpenTable(table);
    std::vector<std::byte> blob(source.BlobSize());
    source.SaveBlob(blob);
    return blob;
}

template<class Fields>
void listFields(Fields& fields, SquadBlobs& squads)
{
    std::uint16_t version = kSquadsVersion;
    fields.number("version", version, kSquadsVersion, kSquadsVersion);
    for (std::size_t i = 0; i < squads.tables.size(); ++i)
        fields.bytes(std::string("changes in ").append(kSquadTables[i]), squads.tables[i]);
}

SquadBlobs presentSquads()
{
    SquadBlobs squads;
    std::ranges::transform(kSquadTables, squads.tables.begin(), blobOf);
    return squads;
}

bool putInForce(const SquadBlobs& squads, std::string_view source)
{
    bool good = true;
    for (std::size_t i = 0; good && i < squads.tables.size(); ++i)
        good = DB::OpenTable(kSquadTables[i]).LoadBlob(squads.tables[i], source);
    return good;
}

std::optional<SquadBlobs> readSquads(std::span<const std::byte> content)
{
    SquadBlobs squads;
    SaveReader fields(content);
    listFields(fields, squads);
    return fields.isComplete() ? std::optional(std::move(squads)) : std::nullopt;
}

std::optional<SquadBlobs> s_kept; // the player's squads while a competition runs

std::optional<std::vector<std::byte>> packSquads(const GUI::SaveFileEntry&)
{
    SquadBlobs squads = s_kept ? *s_kept : presentSquads();
    SaveWriter fields;
    listFields(fields, squads);
    return fields.take();
}

// If one table refuses its part of the file, all tables are restored.
bool loadSquads(const GUI::SaveFileEntry& entry, std::span<const std::byte> content)
{
    const SquadBlobs before = presentSquads();
    std::optional<SquadBlobs> squads = readSquads(content);
    const bool fits = squads && putInForce(*squads, entry.fileName);
    if (squads && (s_kept || !fits))
        putInForce(before, "the squads before");
    if (fits && s_kept) // they wait for the end of the competition
        s_kept = std::move(squads);
    if (fits)
        return true;
    PRINT_message("Quor::SavedSquads - %s does not fit the game's teams; it is left as it is\n",
                  entry.fileName.c_str());
    return false;
}

std::string printSquads(std::span<const std::byte> content)
{
    std::optional<SquadBlobs> squads = readSquads(content);
    SavePrinter fields;
    if (squads)
        listFields(fields, *squads);
    return fields.result();
}

// The first two teams trade a player, and one gets another formation.
void makeSampleSquads()
{
    const DB::RowSet1 links = DB::Select(DB::Selection::AllRows("teamplayerlinks"));
    const int first = links.GetFirstIntByName("playerid"), team = links.GetFirstIntByName("teamid");
    const std::size_t last = links.Count() - 1;
    const int other = links.GetIntByName(last, "playerid"), otherTeam = links.GetIntByName(last, "teamid");
    DB::FieldRef::FromTable("teamplayerlinks", DB::Condition("playerid", first))
        .Apply({DB::ColumnSet("teamid", otherTeam)});
    DB::FieldRef::FromTable("teamplayerlinks", DB::Condition("playerid", other))
        .Apply({DB::ColumnSet("teamid", team)});
    DB::FieldRef::FromTable("teams", DB::Condition("teamid", team)).Apply({DB::ColumnAdd("formationid", 1)});
    Quor::MarkSquadsChanged();
}

const SavedKind kSquads({.type = SaveType::rosters,
                         .fileStem = "squads",
                         .onlyOneOpen = true,
                         .pack = packSquads,
                         .load = loadSquads,
                         .print = printSquads,
                         .makeSample = makeSampleSquads});

} // namespace

namespace Quor
{

void MarkSquadsChanged()
{
    constexpr TextId kSquadsTitle{90000400};
    GUI::GuioStatus& files = GUI::GuioStatus::Get();
    if (!files.FindFirst(SaveType::rosters))
        files.AddEntryUtf8(SaveType::rosters, {}, DB::GetLocalizedText(kSquadsTitle), TIME_stamp());
    files.MarkChanged(SaveType::rosters);
}

void KeepSquads()
{
    if (!s_kept)
        s_kept = presentSquads();
}

void BringBackSquads()
{
    if (const std::optional<SquadBlobs> squads = std::exchange(s_kept, {}))
        putInForce(*squads, "the squads before the competition");
}

void UseOriginalSquads()
{
    const SquadBlobs present = presentSquads();
    for (const std::string_view table : kSquadTables)
        DB::OpenTable(table).ResetToFile();
    if (!s_kept)
        return;
    s_kept = presentSquads();
    putInForce(present, "the squads of the competition");
}

StoredSquadChangeList& SavedSquads::Get()
{
    static StoredSquadChangeList list;
    return list;
}

void SavedSquads::Save()
{
    Get() = {true, blobOf("teamplayerlinks")};
}

void SavedSquads::Restore()
{
    if (std::exchange(Get().saved, false))
        DB::OpenTable("teamplayerlinks").LoadBlob(Get().links, "the squads before the change");
}

} // namespace Quor
