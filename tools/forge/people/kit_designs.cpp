#include "forge/people/kit_designs.h"

#include "forge/db/db_source.h"

namespace People
{

namespace
{

constexpr const char *kSchema = "content/db/schema.txt", *kTables = "content/db/main/";
constexpr int kKeeperType = 2;

using Row = std::map<std::string, int>;

std::vector<Row> readTable(const Forge::Place& place, const std::string& name)
{
    Forge::Faults faults;
    const std::string file = std::string(kTables) + name + ".csv";
    std::vector<Row> rows;
    for (const Forge::TableSchema& table : Forge::readSchema({kSchema, place.readText(kSchema)}, faults))
        if (table.name == name)
        {
            const DB::Records records = readRows(table, {file, place.readText(file)}, faults);
            rows.resize(records.count);
            for (std::uint32_t row = 0; row < records.count; ++row)
                for (std::size_t column = 0; column < records.columns.size(); ++column)
                    rows[row][records.columns[column].name] = int(records.Cell(row, column));
        }
    if (!faults.empty())
        throw Forge::Error(faults.front());
    return rows;
}

// These designs keep the shirt's first colour prevailing, so that a dark kit stays dark and a light one
// light.
void chooseDesign(Kit& kit, KitId id)
{
    using enum Pattern;
    constexpr std::pair<Pattern, float> kChoices[] = {
        {plain, 0},  {stripes, 0},       {yoke, 1},  {plain, 0},     {hoops, 0}, {panels, 1},
        {checks, 0}, {pinstripes, 0.5f}, {plain, 0}, {chestBand, 1}, {sash, 0}};
    const int number = id.team * 7 + id.type * 4;
    std::tie(kit.pattern, kit.strength) = kChoices[std::size_t(number) % std::size(kChoices)];
    kit.cut = id.team + id.type;
}

Kit& findKit(std::map<KitId, Kit>& kits, KitId id)
{
    if (!kits.contains(id))
        throw Forge::Error("teamkits has no such kit");
    return kits[id];
}

Pattern patternNamed(const std::string& word)
{
    constexpr std::string_view kNames[] = {"plain",     "stripes", "pinstripes", "hoops", "halves", "sash",
                                           "chestband", "checks",  "sleeves",    "yoke",  "panels"};
    const auto found = std::ranges::find(kNames, word);
    if (found == std::end(kNames))
        throw Forge::Error(word + " is no pattern");
    return Pattern(found - kNames);
}

} // namespace

std::vector<std::string> withKitTables(std::vector<std::string> sources)
{
    for (const char* const source :
         {kKitDesigns, kSchema, "content/db/main/teamkits.csv", "content/db/main/coloridtorgb.csv"})
        sources.emplace_back(source);
    return sources;
}

std::map<int, Vector3> readKitColours(const Forge::Place& place)
{
    std::map<int, Vector3> colours;
    for (const Row& row : readTable(place, "coloridtorgb"))
        colours[row.at("colorid")] = rgb(float(row.at("red")), float(row.at("green")), float(row.at("blue")));
    return colours;
}

std::map<KitId, Kit> readTeamKits(const Forge::Place& place)
{
    std::map<int, Vector3> colours = readKitColours(place);
    std::map<KitId, Kit> kits;
    for (const Row& row : readTable(place, "teamkits"))
    {
        const auto colour = [&](const char* column) { return colours[row.at(column)]; };
        const KitId id = {row.at("teamid"), row.at("kittype")};
        kits[id] = {colour("jerseycolor1"), colour("jerseycolor2"), colour("shortcolor1"),
                    colour("shortcolor2"),  colour("sockcolor1"),   colour("sockcolor2")};
        chooseDesign(kits[id], id);
    }
    return kits;
}

bool applyDesign(std::map<KitId, Kit>& kits, const std::vector<std::string>& words)
{
    const auto whole = [&](std::size_t index) { return int(numberIn(words, index)); };
    if (words[0] == "design")
    {
        Kit& kit = findKit(kits, {whole(1), whole(2)});
        kit.strength = numberIn(words, 4);
        kit.pattern = patternNamed(words[3]);
    }
    else if (words[0] == "keeper")
        kits[{whole(1), kKeeperType}] = findKit(kits, {whole(2), kKeeperType});
    else
        return false;
    return true;
}

} // namespace People
