/*
 * Compiles a text of particle effects into effect files and packs them into an archive for each
 * ground and each kind of light. The text is read once into a list of EffectSource; placeEffects
 * then copies each layer, scales its lengths for the place where it stands and wraps it in a tree
 * of groups. The picture page is painted separately and put into each archive, while the film
 * grain goes into a file of its own. Names of pictures are looked up during reading, so a picture
 * line has to come before the effects that show it.
 */
#include "forge/effects/effects.h"

#include "forge/motion/lines.h"
#include "forge/paint/script.h"
#include "forge/settings/pitch_size.h"
#include "forge/shape/shape.h"
#include "forge/tree/tree_writer.h"
#include "qvgl/shape/shape.h"
#include "system/pack.h"

#include <map>
#include <numbers>

namespace Forge
{

using Ground::kMetre;

namespace
{

constexpr const char *kEffectsSource = "content/effects/effects.txt",
                     *kPageSource = "content/effects/page.paint";
constexpr float kUprightTurn = 32;    // 256ths of a turn by which a particle's square stands on its side
// A layer made at a lamp group of this width keeps its lengths; a group 20 metres wide doubles
// them.
constexpr float kPlainLampWidth = 10; // metres

// Reads the text in one pass, so read() serves once for each compiler. Lines of names open
// effects, and the indented lines after them fill in their layers.
class EffectCompiler
{
public:
    EffectCompiler(std::string_view text, std::string_view source) : m_lines(text, source) {}

    std::vector<EffectSource> read()
    {
        while (m_lines.next())
        {
            if (m_lines.indented())
            {
                // Both are 0 until a line of names has been read, so a property at the top of the
                // text is refused. A picture line leaves m_shared alone.
                if (m_shared == m_effects.size())
                    m_lines.fail("this belongs to no effect");
                // Only the last effect collects the properties; the loop below then copies its
                // whole layer to the others. Their lamps are left out of the copy, since each name
                // has its own.
                while (m_lines.more())
                    readProperty(m_effects.back());
                // The names of one line share all their properties.
                for (std::size_t i = m_shared; i < m_effects.size(); ++i)
                    m_effects[i].layer = m_effects.back().layer;
            }
            else if (m_lines.take("picture"))
            {
                EffectLayer::Frame& frame = m_pictures[m_lines.word()];
                // The braces make the three calls run from left to right, as the numbers stand in
                // the text. Plain function arguments would not promise that order.
                frame = {m_lines.number(), m_lines.number(), m_lines.number()};
            }
            else
                beginEffects();
        }
        return m_effects;
    }

private:
    void beginEffects()
    {
        // Set before the names are added, so that it marks the first of them.
        m_shared = m_effects.size();
        while (m_lines.more())
        {
            EffectSource& effect = m_effects.emplace_back(
                m_lines.word(), EffectLayer{.rotation = kUprightTurn, .probability = 1});
            // "at lamps" belongs only to the name before it. The count is raised to at least 1,
            // because 0 means an effect without lamps. With no number it stands for every group,
            // and placeEffects cuts SIZE_MAX down to the groups there are.
            if (m_lines.take("at") && m_lines.take("lamps"))
                effect.lamps = m_lines.more() ? std::size_t(std::max(m_lines.number(), 1.0f)) : SIZE_MAX;
        }
    }

    float metres() { return m_lines.number() * kMetre; }
    // Optional behind a value; without "vary" the variance is 0. The number is kept as written,
    // with no conversion of units.
    float varied() { return m_lines.take("vary") ? m_lines.number() : 0; }
    // The side of the square; the file counts its diagonals.
    float side() { return metres() * 2 * std::numbers::sqrt2_v<float>; }

    // Reads a colour and its alpha, and swaps red and blue for the key. "FF8000 128" becomes
    // 0x800080FF: alpha 0x80, blue 0, green 0x80, red 0xFF.
    EffectLayer::ColourKey colour()
    {
        const std::string word = m_lines.word();
        const auto rgb = NUMBER_read<std::uint32_t>(word, 16);
        // The length is tested as well, since "FFF" is a readable hexadecimal number too.
        if (!rgb || word.size() != 6)
            m_lines.fail("\"" + word + "\" is no colour RRGGBB");
        // Clamped before the conversion, as a negative float has no defined value as an unsigned
        // integer.
        const auto alpha = std::uint32_t(std::clamp(m_lines.number(), 0.0f, 255.0f));
        return {0, alpha << 24 | (*rgb & 255) << 16 | (*rgb & 0xFF00) | *rgb >> 16};
    }

    EffectType type()
    {
        // The position of a name is the value of its EffectType, so "overlay" gives 2. The order
        // here must follow the enumeration.
        constexpr std::string_view kNames[] = {"lamp", "near",  "overlay", "solid",
                                               "haze", "still", "flare",   "flash"};
        const auto name = std::ranges::find(kNames, m_lines.word());
        if (name == std::end(kNames))
            m_lines.fail("there is no such type");
        return EffectType(name - kNames);
    }

    // Takes one property with its numbers; read() repeats this until the line is used up. Where
    // two properties set the same field the later one wins: "wind" replaces an earlier "gravity",
    // and "life" the long life of "still". Gravity is stored with its sign turned, so a positive
    // number pulls down.
    void readProperty(EffectSource& effect)
    {
        EffectLayer& layer = effect.layer;
        if (m_lines.take("shows"))
        {
            const std::string name = m_lines.word();
            if (!m_pictures.contains(name))
                m_lines.fail("there is no picture \"" + name + "\"");
            // The frame is copied, so a later picture line of the same name does not alter this
            // effect.
            layer.frames.fill(m_pictures[name]);
            layer.frameCount = 1;
        }
        else if (m_lines.take("type"))
            layer.type = type();
        else if (m_lines.take("count"))
            layer.count = int(m_lines.number());
        else if (m_lines.take("burst"))
        {
            // Flags are only added, so "burst" and "still" can both be set, but each of them also
            // writes the duration.
            layer.flags |= EffectLayer::kBurst;
            layer.count = int(m_lines.number());
            layer.duration = 1;
        }
        else if (m_lines.take("still"))
        {
            constexpr float kWholeMatch = 1e5f; // seconds
            layer.flags |= EffectLayer::kOneAtATime;
            layer.duration = m_lines.number();
            layer.life = kWholeMatch;
        }
        else if (m_lines.take("life"))
        {
            layer.life = m_lines.number();
            layer.lifeVariance = varied();
        }
        else if (m_lines.take("probability"))
            layer.probability = m_lines.number();
        else if (m_lines.take("speed"))
        {
            layer.speed = metres();
            layer.speedVariance = varied();
        }
        else if (m_lines.take("spread"))
            layer.spreadX = layer.spreadZ = m_lines.number();
        else if (m_lines.take("gravity"))
            layer.acceleration[1] = -metres();
        else if (m_lines.take("wind"))
            layer.acceleration = {metres(), metres(), metres()};
        else if (m_lines.take("size"))
        {
            // Both ends get the size first, so that without "to" the particle keeps it.
            layer.size = layer.endSize = side();
            if (m_lines.take("to"))
                layer.endSize = side();
        }
        else if (m_lines.take("turn"))
        {
            // From degrees to 256ths of a turn: 90 becomes 64.
            layer.rotationSpeed = m_lines.number() * 256 / 360;
            // One number varies both the speed of turning and the angle itself.
            layer.rotationSpeedVariance = layer.rotationVariance = varied();
        }
        else if (m_lines.take("colour"))
        {
            // Two keys are used in either case; a single colour simply stands in both.
            layer.keys.fill(colour());
            if (m_lines.take("to"))
                layer.keys[1] = colour();
            layer.keyCount = 2;
        }
        else
            m_lines.fail("\"" + m_lines.word() + "\" is no property");
    }

    Motion::Lines m_lines;
    std::map<std::string, EffectLayer::Frame> m_pictures;
    std::vector<EffectSource> m_effects;
    std::size_t m_shared = 0; // the first effect of the last line of names
};

void scaleLengths(EffectLayer& layer, float factor)
{
    // Speed and acceleration grow with the sizes, so the paths of the particles grow by the same
    // factor while their times stay as they are.
    for (float* const length : {&layer.speed, &layer.size, &layer.endSize, &layer.acceleration[0],
                                &layer.acceleration[1], &layer.acceleration[2]})
        *length *= factor;
}

std::vector<std::byte> writeEffect(const EffectLayer& layer, Vector3 metres)
{
    constexpr float kOnePoint[] = {1, 0, 0, 0};
    EffectPlace place = {};
    // From metres to the units of EffectPlace. An empty vector puts the effect at the origin.
    const Vector3 translation = metres * (kMetre / EffectPlace::kUnits);
    place.matrix.SetTranslation(translation.x, translation.y, translation.z);
    TreeGroup root;
    // This refers into root.groups, so root must get no further group until the effect is filled.
    TreeGroup& effect = root.groups.emplace_back(kEffectGroupId);
    effect.add<EffectPlace>(kEffectPlaceId, {&place, 1});
    effect.add<float>(kEffectPointsId, kOnePoint);
    effect.groups.emplace_back(kEffectLayerGroupId).add<EffectLayer>(kEffectLayerId, {&layer, 1});
    return writeTree(root);
}

// Black and white specks, most of them faint. It tiles.
Picture paintGrain()
{
    constexpr int kSide = 512; // a texel is about a pixel
    // A fixed seed, so that each build paints the same grain.
    Ground::Dice dice(1);
    return Ground::paintPixels(kSide, kSide,
                               [&](float, float)
                               {
                                   // The sign chooses black or white and the square gives the
                                   // strength: -0.5 becomes black at 0.25.
                                   const float strength = dice.between(-1, 1);
                                   return Ground::toPixel(Ground::grey(strength > 0 ? 1 : 0),
                                                          strength * strength);
                               });
}

void buildEffects(const Place& place)
{
    // Ground 3 gets fx3, fx53, fx103 and fx153. Numbers of grounds must stay below 50, or two
    // grounds would share a name, as 53 + 0 and 3 + 50 do.
    constexpr int kLights[] = {0, 50, 100, 150}, kFloodlit = 100; // added to a ground's number
    // Read before the loops: a mistake in the text throws before an archive is written.
    const std::vector<EffectSource> effects = readEffects(place.readText(kEffectsSource), kEffectsSource);
    const std::vector<std::byte> page = writeShapeFile(
        std::array{NamedShape{"fx", makeShape(paintSource(place, kPageSource), {.mips = true})}});
    for (const auto& [number, places] : Ground::readAllPlaces(place))
        for (const int light : kLights)
        {
            // Without lamps the effects marked "at lamps" drop out, so only the floodlit archive
            // has them.
            std::vector<ArchiveSource> members =
                placeEffects(effects, light == kFloodlit ? places.lamps : std::vector<Ground::LampGroup>());
            members.push_back({std::string(kEffectPage), page});
            place.write("data/fx" + std::to_string(number + light) + ".big", PACK_encode(BIG_build(members)));
        }
    Ground::writeGroundFile(
        place, "grain.fsh",
        writeShapeFile(std::array{Ground::makePage("noiz", paintGrain(), ShapeCode::a4r4g4b4)}));
}

const Registration kRegistered({.name = "effects",
                                .summary = "the particle effects of each ground, and film grain",
                                .sources = {kEffectsSource, kPageSource, std::string(Ground::kGroundFolder),
                                            kPitchSettings, kBoardsSource},
                                .build = buildEffects});

} // namespace

// Each call has a compiler of its own, so pictures named in one text are unknown in another.
std::vector<EffectSource> readEffects(std::string_view text, std::string_view source)
{
    return EffectCompiler(text, source).read();
}

std::vector<ArchiveSource> placeEffects(std::span<const EffectSource> effects,
                                        std::span<const Ground::LampGroup> lamps)
{
    std::vector<ArchiveSource> members;
    const auto add = [&](const std::string& name, const EffectLayer& layer, Vector3 place) {
        members.push_back({name + std::string(kEffectEnding), writeEffect(layer, place)});
    };
    for (const auto& [name, layer, mostLamps] : effects)
    {
        EffectLayer written = layer;
        if (mostLamps == 0)
        {
            // Divides by the enlargement, which a later enlargement by the same factor cancels.
            // The flash is recognised by the beginning of its name, while the rain light's
            // constant includes the ending, which is therefore added before comparing.
            if (name.starts_with(kFlashEffect))
                scaleLengths(written, 1 / kFlashEnlargement);
            else if (name + std::string(kEffectEnding) == kRainLightEffect)
                scaleLengths(written, 1 / kRainLightEnlargement);
            add(name, written, {});
        }
        // This is 0 for an effect without lamps and for a ground without them; the loop is then
        // skipped, and with it the division by count.
        const std::size_t count = std::min(lamps.size(), mostLamps);
        for (std::size_t i = 0; i < count; ++i)
        {
            // Spreads the choice over all groups: 4 out of 10 are numbers 0, 2, 5 and 7. As count
            // is at most the number of groups, none is taken twice.
            const Ground::LampGroup& lamp = lamps[i * lamps.size() / count];
            // Starts again from the plain layer, since scaleLengths multiplies in place and the
            // factors would pile up from lamp to lamp.
            written = layer;
            scaleLengths(written, lamp.width / kPlainLampWidth);
            add(name + "." + std::to_string(i), written, lamp.centre);
        }
    }
    return members;
}

} // namespace Forge
