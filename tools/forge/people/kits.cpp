// forge kits: a kit for each row of the database's teamkits, the officials' kits, the boots and the fonts for
// names and numbers, into data/kits/.

#include "forge/paint/flags.h"
#include "forge/paint/noise.h"
#include "forge/paint/script.h"
#include "forge/people/kit_designs.h"
#include "forge/people/page_files.h"
#include "forge/text/lines.h"

namespace People
{

namespace
{

// Prefixes the fonts that the designs' lines name as well as the two font folders among the
// sources below, so both follow a change here.
const std::string kFontFolder = "/usr/share/fonts/truetype/";
constexpr int kOfficialsType = 5;

// Returns the cloth as it looks in the rain: darker, in large patches, and a little see-through.
Forge::Picture soaked(Forge::Picture cloth)
{
    constexpr float kPatch = 36; // pixels
    constexpr Vector3 kSkin = {0.55f, 0.42f, 0.34f};
    for (int index = 0; std::uint32_t & pixel : cloth.pixels)
    {
        const float x = float(index % cloth.width) / kPatch, y = float(index / cloth.width) / kPatch;
        // Where the noise is 0, wetness is 0.75: a red of 200 drops by 27 percent to 146, then
        // moves 5.25 percent of the way to the skin's 140.25 and ends as 145.
        const float wetness = 0.75f + 0.25f * Forge::tiledNoise(x, y, 64, 64, 5);
        const Vector3 dry = {float(pixel >> 16 & 255), float(pixel >> 8 & 255), float(pixel & 255)};
        const Vector3 dark = dry * (1 - 0.36f * wetness);
        const Vector3 wet = dark + (kSkin * 255 - dark) * (0.07f * wetness);
        // Clamped first, because a negative float has no defined unsigned value and one of 256 or
        // more would spill into the neighbouring channel. Fractions are cut off.
        const auto channel = [](float value) { return std::uint32_t(std::clamp(value, 0.0f, 255.0f)); };
        pixel = (pixel & 0xFF000000) | channel(wet.x) << 16 | channel(wet.y) << 8 | channel(wet.z);
        ++index;
    }
    return cloth;
}

// Carries out a line of the designs' file.
void applyLine(const Forge::Place& place, const KitPainter& painter, std::map<KitId, Kit>& kits,
               const std::vector<std::string>& words)
{
    const auto whole = [&](std::size_t index) { return int(numberIn(words, index)); };
    const auto colour = [&](std::size_t index)
    { return rgb(numberIn(words, index), numberIn(words, index + 1), numberIn(words, index + 2)); };
    if (applyDesign(kits, words))
        return;
    // Words 2 to 4 colour the shirt, 5 to 7 its trim and the socks' trim, 8 to 10 the shorts,
    // their trim and the socks. The pattern stays plain, and an entry already under this key is
    // replaced.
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

// The order matters: the tables fill the map, the designs' lines then amend it, and painting
// starts once no line can change a kit any more. Boots and fonts are written while the lines are
// read.
void buildKits(const Forge::Place& place)
{
    // The Anatomy lives for this statement alone. The painter keeps its cloths with their light,
    // and the parallel jobs share them through const methods.
    const KitPainter painter{Anatomy(place)};
    std::map<KitId, Kit> kits = readTeamKits(place);
    forEachLine(place, kKitDesigns,
                [&](const std::vector<std::string>& words) { applyLine(place, painter, kits, words); });

    const std::map<int, std::string> flags = listFlags(place);
    // A map cannot be reached by index, which the parallel loop needs.
    const std::vector<std::pair<KitId, Kit>> listed(kits.begin(), kits.end());
    Forge::forEachInParallel(
        listed.size(),
        [&](std::size_t index)
        {
            // A copy, so that setting the badge leaves the shared list alone.
            auto [id, kit] = listed[index];
            // Declared out here because the kit's badge points into it until the painting is done.
            // A team without a flag keeps a null badge.
            std::optional<Forge::Picture> flag;
            if (flags.contains(id.team))
                kit.badge = &flag.emplace(paintSource(place, flags.at(id.team), Forge::PictureSize{30, 28}));
            const Forge::Picture shirt = painter.shirt(kit), trimmings = painter.trimmings(kit),
                                 shorts = painter.shorts(kit), socks = painter.socks(kit);
            const std::string name =
                "data/kits/kit_" + std::to_string(id.team) + "_" + std::to_string(id.type);
            // Finishes the four pictures and packs them as layers of one file. The pictures are
            // painted once and serve both the dry file, ending in _0, and the wet one, ending in
            // _1. The soaking comes before layerOf reduces the colours.
            const auto write = [&](const char* ending, auto finish)
            {
                const Forge::NamedShape layers[] = {layerOf("shrt", kShirtArea, finish(shirt)),
                                                    layerOf("trim", kTrimmingsArea, finish(trimmings)),
                                                    layerOf("shor", kShortsArea, finish(shorts)),
                                                    layerOf("sock", kSockArea, finish(socks))};
                place.write(name + ending, Forge::writeShapeFile(layers));
            };
            write("_0.fsh", std::identity());
            write("_1.fsh", soaked);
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
