// forge kits: a kit for each row of the database's teamkits, the officials' kits, the boots and the fonts for
// names and numbers, into data/kits/.

#include "forge/db/db_source.h"
#include "forge/paint/flags.h"
#include "forge/paint/script.h"
#include "forge/people/kit_paint.h"
#include "forge/people/page_files.h"
#include "forge/text/lines.h"

namespace People
{

namespace
{

const std::string kFontFolder = "/usr/share/fonts/truetype/", kDesigns = "content/people/kits.txt";
const std::string kSchema = "content/db/schema.txt", kTables = "content/db/main/";
constexpr int kKeeperType = 2, kOfficialsType = 5;

using Row = std::map<std::string, int>;

struct KitId
{
    int team, type;
    auto operator<=>(const KitId&) const = default;
};

std::vector<Row> readTable(const Forge::Place& place, const std::string& name)
{
    Forge::Faults faults;
    const std::string file = kTables + name + ".csv";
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

std::map<KitId, Kit> readTeamKits(const Forge::Place& place)
{
    std::map<int, Vector3> colours;
    for (const Row& row : readTable(place, "coloridtorgb"))
        colours[row.at("colorid")] = rgb(float(row.at("red")), float(row.at("green")), float(row.at("blue")));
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

// Carries out a line of the designs' file.
void applyLine(const Forge::Place& place, const KitPainter& painter, std::map<KitId, Kit>& kits,
               const std::vector<std::string>& words)
{
    const auto whole = [&](std::size_t index) { return int(numberIn(words, index)); };
    const auto colour = [&](std::size_t index)
    { return rgb(numberIn(words, index), numberIn(words, index + 1), numberIn(words, index + 2)); };
    if (words[0] == "design")
    {
        Kit& kit = findKit(kits, {whole(1), whole(2)});
        kit.strength = numberIn(words, 4);
        kit.pattern = patternNamed(words[3]);
    }
    else if (words[0] == "keeper")
        kits[{whole(1), kKeeperType}] = findKit(kits, {whole(2), kKeeperType});
    else if (words[0] == "officials")
        kits[{whole(1), kOfficialsType}] = {colour(2), colour(5), colour(8), colour(8), colour(8), colour(5)};
    else if (words[0] == "boots")
    {
        const Forge::NamedShape layer = layerOf("boot", kBootArea, painter.boots(colour(2), colour(5)));
        place.write("data/kits/boots_" + words[1] + ".fsh", Forge::writeShapeFile({&layer, 1}));
    }
    else if (words[0] == "font" && words.size() == 3)
        place.write("data/" + words[1], place.read(kFontFolder + words[2]));
    else
        throw Forge::Error("expected: design, keeper, officials, boots or font");
}

void buildKits(const Forge::Place& place)
{
    const KitPainter painter{Anatomy(place)};
    std::map<KitId, Kit> kits = readTeamKits(place);
    forEachLine(place, kDesigns,
                [&](const std::vector<std::string>& words) { applyLine(place, painter, kits, words); });

    const std::map<int, std::string> flags = listFlags(place);
    const std::vector<std::pair<KitId, Kit>> listed(kits.begin(), kits.end());
    Forge::forEachInParallel(
        listed.size(),
        [&](std::size_t index)
        {
            auto [id, kit] = listed[index];
            std::optional<Forge::Picture> flag;
            if (flags.contains(id.team))
                kit.badge = &flag.emplace(paintSource(place, flags.at(id.team), Forge::PictureSize{30, 28}));
            const Forge::NamedShape layers[] = {layerOf("shrt", kShirtArea, painter.shirt(kit)),
                                                layerOf("trim", kTrimmingsArea, painter.trimmings(kit)),
                                                layerOf("shor", kShortsArea, painter.shorts(kit)),
                                                layerOf("sock", kSockArea, painter.socks(kit))};
            place.write("data/kits/kit_" + std::to_string(id.team) + "_" + std::to_string(id.type) + ".fsh",
                        Forge::writeShapeFile(layers));
        });
}

const Forge::Registration kKitsFormat({
    .name = "kits",
    .summary = "the teams' and officials' kits, the boots and the fonts for shirts",
    .sources = {kDesigns, "content/people/body.txt", "content/motion/skeleton.txt", kSchema,
                kTables + "teamkits.csv", kTables + "coloridtorgb.csv", std::string(Forge::kFlagFolder),
                kFontFolder + "dejavu", kFontFolder + "roboto"},
    .build = buildKits,
    .heavy = true,
});

} // namespace

} // namespace People
