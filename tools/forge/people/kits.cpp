// forge kits: a kit for each row of the database's teamkits, the officials' kits, the boots and the fonts for
// names and numbers, into data/kits/.

#include "forge/paint/flags.h"
#include "forge/paint/script.h"
#include "forge/people/kit_designs.h"
#include "forge/people/page_files.h"
#include "forge/text/lines.h"

namespace People
{

namespace
{

const std::string kFontFolder = "/usr/share/fonts/truetype/";
constexpr int kOfficialsType = 5;

// Carries out a line of the designs' file.
void applyLine(const Forge::Place& place, const KitPainter& painter, std::map<KitId, Kit>& kits,
               const std::vector<std::string>& words)
{
    const auto whole = [&](std::size_t index) { return int(numberIn(words, index)); };
    const auto colour = [&](std::size_t index)
    { return rgb(numberIn(words, index), numberIn(words, index + 1), numberIn(words, index + 2)); };
    if (applyDesign(kits, words))
        return;
    if (words[0] == "officials")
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
    forEachLine(place, kKitDesigns,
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
    .sources = withKitTables({"content/people/body.txt", "content/motion/skeleton.txt",
                              std::string(Forge::kFlagFolder), kFontFolder + "dejavu",
                              kFontFolder + "roboto"}),
    .build = buildKits,
    .heavy = true,
});

} // namespace

} // namespace People
