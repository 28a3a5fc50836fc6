/*
 * Computes field values from the stored columns of a row, partly with the help of other tables.
 * The fields stand in one list that begins with the built-in ones and that RegisterDerivedField()
 * extends. A query finds a field by name with FindDerivedField() and passes it with a Record to
 * one of the two getters, which call the field's function.
 */
#include "db/derived.h"

#include "db/database.h"
#include "db/dates.h"
#include "db/names.h"
#include "db/rating.h"
#include "db/texts.h"

namespace DB
{

// A missing column looks the same as a stored 0, so the caller can't tell them apart.
std::int32_t Record::Int(std::string_view column) const
{
    const std::size_t found = table.FindColumn(column);
    return found == kNoColumn ? 0 : table.ReadIntColumn(row, found);
}

std::string_view Record::Text(std::string_view column) const
{
    const std::size_t found = table.FindColumn(column);
    return found == kNoColumn ? std::string_view() : table.ReadTextColumn(row, found);
}

std::optional<Record> FindRecord(std::string_view name, std::string_view key, std::int32_t value)
{
    // A missing table or column is passed down as kNoColumn and then kNoRow, so each step is
    // skipped once an earlier one has failed and the null table is never used.
    const Table* table = FindNamedEntry(name);
    const std::size_t column = table ? table->FindColumn(key) : kNoColumn;
    const std::uint32_t row = column == kNoColumn ? kNoRow : table->FindRow(column, value);
    return row == kNoRow ? std::nullopt : std::optional(Record{*table, row});
}

static System::VornString FullName(const Record& player)
{
    // Without a first name the result is the surname alone, with no space before it.
    const std::string first(player.Text("firstname")), surname(player.Text("surname"));
    return first.empty() ? surname : first + " " + surname;
}

// Collects the skills from the player's columns and rates them for the class of his first
// preferred position. The same skills can therefore rate differently for another position.
static std::int32_t Rating(const Record& player)
{
    const RatedSkills skills{.ballControl = player.Int("ballcontrol"),
                             .dribbling = player.Int("dribbling"),
                             .handling = player.Int("handling"),
                             .heading = player.Int("heading"),
                             .longBalls = player.Int("longballs"),
                             .marking = player.Int("marking"),
                             .passing = player.Int("passing"),
                             .reflexes = player.Int("reflexes"),
                             .rushing = player.Int("rushing"),
                             .shotAccuracy = player.Int("shotaccuracy"),
                             .shotPower = player.Int("shotpower"),
                             .tackling = player.Int("tackling")};
    return OverallRating(skills, PositionClassOf(player.Int("preferredposition1")));
}

// Returns a column of the player's row in the table of injuries and cards, or 0 if he has none.
static std::int32_t Stasis(const Record& player, std::string_view column)
{
    const std::optional<Record> stasis = FindRecord("playerstasis", "playerid", player.Int("playerid"));
    return stasis ? stasis->Int(column) : 0;
}

// The language table has ten consecutive ids for the texts of each team, league or stadium. kFirst selects
// one of them.
template<int kFirst>
static System::VornString TextOf(const Record& record, std::string_view idColumn)
{
    // Team 12 with kFirst 30000003 gives text 30000123. The product is made in 64 bits because ten
    // times a large id would overflow 32.
    return GetLocalizedText(TextId{std::int32_t(std::int64_t(record.Int(idColumn)) * 10 + kFirst)});
}

static std::vector<DerivedField>& Fields()
{
    // The list is built on first use, so other code can register fields at any time, even while
    // static objects are being constructed. Fields with a text pass nullptr in place of the number
    // function. The column only selects the table and need not be the one that is read:
    // "_totalgamesplayed" is found through "possession" but returns "gamesplayed".
    static std::vector<DerivedField> all = {
        {"_name", "surname", nullptr, FE_playerDisplayName},
        {"_fullname", "surname", nullptr, FullName},
        {"_age", "birthdate", [](const Record& player) { return AgeInYears(player.Int("birthdate")); }},
        {"_overall", "ballcontrol", Rating},
        {"_quorskill", "ballcontrol", Rating},
        {"_injured", "playerid",
         [](const Record& player) { return std::int32_t(Stasis(player, "injurydaysout") > 0); }},
        // 2: the player has a red card, 1: yellow cards only.
        {"_card", "playerid",
         [](const Record& player)
         {
             // The red card is tested first, so a player with both kinds gets 2.
             return Stasis(player, "currentredcardcount") > 0      ? 2
                    : Stasis(player, "currentyellowcardcount") > 0 ? 1
                                                                   : 0;
         }},
        {"_totalgamesplayed", "possession", [](const Record& stats) { return stats.Int("gamesplayed"); }},
        {"_teamname15", "teamid", nullptr, [](const Record& row) { return TextOf<30000003>(row, "teamid"); }},
        {"_teamname5", "teamid", nullptr, [](const Record& row) { return TextOf<30000001>(row, "teamid"); }},
        {"_leaguename", "leagueid", nullptr,
         [](const Record& row) { return TextOf<40000002>(row, "leagueid"); }},
        {"_leaguename15", "leagueid", nullptr,
         [](const Record& row) { return TextOf<40000003>(row, "leagueid"); }},
        {"_stadiumname", "stadiumid", nullptr,
         [](const Record& row) { return TextOf<20000000>(row, "stadiumid"); }},
    };
    return all;
}

void RegisterDerivedField(const DerivedField& field)
{
    // Removing the old field first keeps names unique, so a search can't find the replaced one.
    // The list stores only a view of the name, whose characters must live as long as the list, as
    // those of a literal do.
    std::erase_if(Fields(), [&](const DerivedField& other) { return other.name == field.name; });
    Fields().push_back(field);
}

// The pointer leads into the list itself. Registering another field can move the elements, so look
// the field up again after that.
const DerivedField* FindDerivedField(std::string_view name)
{
    for (const DerivedField& field : Fields())
        if (field.name == name)
            return &field;
    return nullptr;
}

std::int32_t GetDerivedIntField(const DerivedField& field, const Record& record)
{
    return field.number ? field.number(record) : 0;
}

System::VornString GetDerivedStringField(const DerivedField& field, const Record& record)
{
    // A field with a number can be read as text too: an age of 23 gives "23". The reverse does not
    // work, as a text field has no number to give.
    return field.text ? field.text(record) : System::VornString::fromInt(GetDerivedIntField(field, record));
}

} // namespace DB
