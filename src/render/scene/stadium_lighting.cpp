#include "render/scene/stadium_lighting.h"

#include "file/loader.h"
#include "qvgl/shape/swizzle.h"
#include "render/format/file_name_format.h"
#include "render/frame/overlays.h"
#include "render/frame/projection.h"
#include "render/scene/model_light.h"
#include "system/memory.h"

namespace
{

constexpr IrradianceBlock kDefaultIrradiance = {{{1.08337f, 1.1657f, 1.23266f, 0},
                                                 {0.055184f, 0.045014f, 0.057963f, 0},
                                                 {-0.055184f, -0.045014f, -0.057963f, 0},
                                                 {0.258974f, 0.305228f, 0.52074f, 0},
                                                 {-0.27574f, -0.283856f, -0.258306f, 0},
                                                 {-0.038711f, -0.043221f, -0.07261f, 0},
                                                 {0.108117f, 0.133604f, 0.232334f, 0},
                                                 {0.128387f, 0.075271f, -0.093406f, 0},
                                                 {0.590283f, 0.708094f, 1.04521f, 0},
                                                 {0.333611f, 0.40726f, 0.721652f, 0}}};

void requestLightFile(const std::string& name, std::uint32_t memoryFlags,
                      std::function<void(std::span<std::byte>)> use)
{
    constexpr int kPriority = 10;
    const auto complete = [use](void* data, std::size_t size, System::AsynchLoader::Handle)
    {
        if (!data)
            return;
        use({static_cast<std::byte*>(data), size});
        System::AsynchLoader::get().release(data);
    };
    System::AsynchLoader::get().requestFile("Effects", name, kPriority, memoryFlags, complete);
}

std::string_view textOfLightFile(std::span<const std::byte> file)
{
    return {reinterpret_cast<const char*>(file.data()), file.size()};
}

CoverageMap readCoverageMap(std::span<std::byte> bytes, const std::string& name)
{
    ShapeFile* const file = SHAPE_openFile(bytes, name);
    const SHAPE* const first = file ? SHAPE_getEntry(*file, 0) : nullptr;
    if (!first)
        return {};
    const LinearShape shape(*first);
    const int bytesPerPixel = shape && !SHAPE_isDxt(shape->code) ? SHAPE_getStorageBits(shape->code) / 8 : 0;
    if (!bytesPerPixel)
    {
        SGR_print("LIGHTS_loadStadiumLighting - %s needs whole bytes for its pixels\n", name.c_str());
        return {};
    }
    CoverageMap map = {shape->width, shape->height};
    for (int y = 0; y < map.height; ++y)
        for (int x = 0; x < map.width; ++x)
        {
            const auto value =
                std::uint8_t(SHAPE_getPixels(*shape)[y * SHAPE_getPitch(*shape) + x * bytesPerPixel]);
            map.pixels.push_back(value);
            map.minimum = std::min(map.minimum, value);
            map.maximum = std::max(map.maximum, value);
        }
    return map;
}

// Returns where the value lies between the bounds, from 0 to 1.
float shareBetween(float value, float low, float high)
{
    return value <= low ? 0 : value >= high ? 1 : (value - low) / (high - low);
}

std::array<float, kLightZonesAcross * kLightZonesAlong> weighZones(const IrradianceFile& light, Vector3 at)
{
    const float across = shareBetween(at.x, light.x0, light.x1);
    const float first = 1 - shareBetween(at.z, light.z0, light.z1);
    const float last = shareBetween(at.z, light.z1, light.z2), middle = 1 - first - last;
    return {(1 - across) * first, (1 - across) * middle, (1 - across) * last,
            across * first,       across * middle,       across * last};
}

float getCameraMultiplier(const IrradianceFile& light)
{
    constexpr float kHeightWhileOff = 10;
    const float height = (gCameraHeightHook ? gCameraHeightHook() : std::nullopt).value_or(kHeightWhileOff);
    return std::lerp(light.irradMultiplierLow, light.irradMultiplierHigh,
                     shareBetween(height, light.irradMultiplierLowPos, light.irradMultiplierHighPos));
}

void storeLightSets(const StadiumLightSets& sets)
{
    for (const LightSet set : {LightSet::shaded, LightSet::lit})
        for (int slot = 0; const Vector3& colour : sets[std::size_t(set)].colours)
            SGR_storeLight(set, slot++, {1, colour.x, colour.y, colour.z});
}

} // namespace

LightingRecord::LightingRecord()
{
    LIGHTS_setDefaults(*this);
}

void LIGHTS_setDefaults(LightingRecord& record)
{
    constexpr std::array<Vector3, 3> kAxes = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
    constexpr Vector3 kGrey = {0.5f, 0.5f, 0.5f}, kAmbient = {0.1f, 0.1f, 0.1f};
    record.zoneBlocks.fill(kDefaultIrradiance);
    record.lightSets[0] = {kAxes, {{{1, 0, 0}, {0.5f, 1, 0.5f}, {0.2f, 0.2f, 1}, kAmbient}}};
    record.lightSets[1] = {kAxes, {kGrey, kGrey, kGrey, kAmbient}};
}

void LIGHTS_loadStadiumLighting(LightingRecord& record)
{
    LIGHTS_setDefaults(record);
    LIGHTS_releaseCoverage(record);
    const std::int32_t stadium = gMatchSetup.stadium.nWhichStadium;
    const std::int32_t code = std::clamp(int(gMatchSetup.lightCode), 0, int(std::size(kLightNames)) - 1);
    System::AsynchLoader& loader = System::AsynchLoader::get();

    if (const std::string name = *SGSM_formatFileName("covmap%02d.fsh", {&stadium, 1});
        loader.fileExists(name))
        requestLightFile(name, 0,
                         [&record, name](std::span<std::byte> file)
                         { record.coverage = readCoverageMap(file, name); });

    requestLightFile(SGR_isIrradianceDisabled() ? "baked.ini"
                                                : std::string("direct_") + kLightNames[code].letters + ".ini",
                     kMemTop,
                     [&record](std::span<std::byte> file)
                     { LIGHTS_readSets(textOfLightFile(file), record.lightSets); });

    std::string name = *SGSM_formatFileName("i_%d_%d.irr", std::array{stadium, code});
    if (!loader.fileExists(name))
        name = *SGSM_formatFileName("i_xx_%d.irr", {&code, 1});
    requestLightFile(name, kMemTop,
                     [&record, name](std::span<std::byte> file)
                     {
                         if (!IRRAD_readFile(textOfLightFile(file), record))
                             SGR_print("Could not load irradiance file %s\n", name.c_str());
                     });
}

void LIGHTS_releaseCoverage(LightingRecord& record)
{
    record.coverage = {};
}

float LIGHTS_getCoverage(Vector3 position, const LightingRecord& record)
{
    const CoverageMap& map = record.coverage;
    const Vector4& corner = gMatchSetup.cornerFlags[0].position;
    if (map.maximum <= map.minimum || corner.z == 0)
        return 0;
    const auto pixelAt = [](float share, int size)
    { return share > 0 ? int(std::min(share * float(size), float(size - 1))) : 0; };
    const float reach = corner.x + kCoverageMargin;
    const int column = pixelAt((corner.z - position.z) / (2 * corner.z), map.width);
    const int row = pixelAt((reach + position.x) / (2 * reach), map.height);
    const int value = map.pixels[row * map.width + column];
    return 1 - float(value - map.minimum) / float(map.maximum - map.minimum);
}

const IrradianceBlock& LIGHTS_applyToModel(LightingRecord& record, Vector3 position)
{
    IrradianceBlock& result = record.resultBlock;
    if (record.locked)
        return result;
    storeLightSets(record.lightSets);
    result = record.baseBlock;
    IRRAD_rotateBlock(result, SGR_getViewMatrix());

    const auto weights = weighZones(record, position);
    const float multiplier = getCameraMultiplier(record);
    const float shade = LIGHTS_getCoverage(position, record) * record.shadowToneDown, open = 1 - shade;
    for (std::size_t term = 0; term < result.size(); ++term)
    {
        Vector3 colour = term == 0 ? record.shadowScale * shade : Vector3();
        for (std::size_t zone = 0; zone < weights.size(); ++zone)
        {
            const Vector4& coefficient = record.zoneBlocks[zone][term];
            colour += Vector3{coefficient.x, coefficient.y, coefficient.z} * (weights[zone] * open);
        }
        colour = colour * multiplier;
        result[term] = {colour.x, colour.y, colour.z, result[term].w * std::max(open, record.rimShadowBias)};
    }
    return result;
}

void IRRAD_setBlock(const IrradianceBlock& block, LightingRecord& record)
{
    record.resultBlock = block;
    record.locked = true;
}

IrradianceBlock IRRAD_getBlock(LightingRecord& record)
{
    return LIGHTS_applyToModel(record, {});
}
