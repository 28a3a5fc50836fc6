// forge shadows: the shadow file of each light, from the sun and the lamps of content/lights/.

#include "forge/light/light.h"
#include "render/format/shadow_file.h"

namespace People
{

namespace
{

struct ShadowLook
{
    float hardAlpha; // 0 for none
    float softAlpha; // 0 to 255
};
// By light code: overcast, sun, rain, night, sunset, night rain.
constexpr ShadowLook kLooks[] = {{0, 120}, {0.37f, 115}, {0, 105}, {0.1f, 16}, {0.33f, 95}, {0.08f, 15}};
static_assert(std::size(kLooks) == std::size(kLightNames));

ShadowFile shadowsOf(const Forge::MatchLight& light, ShadowLook look)
{
    constexpr Vector3 kTint = {0, 0.02f, 0.05f};           // of the sky, which still lights a shadow
    constexpr float kToeDarkening = 1.2f, kFade = 70;      // units of height over which it wears off
    constexpr float kFarthest = 50000, kSoftWidth = 0.55f; // of a person's height
    const int count = std::min(int(light.keys.size()), ShadowFile::kLights);
    ShadowFile file = {.hardCount = look.hardAlpha > 0 ? count : 0,
                       .softCount = count,
                       .softAlpha = {look.softAlpha, look.softAlpha},
                       .footHeight = {1, 30},
                       .footAlpha = {150, 0},
                       .footSize = {24, 40}};
    for (std::size_t i = 0; i < std::size_t(count); ++i)
    {
        Vector3 place = light.keys[i].place;
        place = VEC3_scaletolength(place, std::min(VEC3_length(place), kFarthest));
        file.hard[i] = {
            {kTint.x, kTint.y, kTint.z, look.hardAlpha}, look.hardAlpha * kToeDarkening, kFade, place};
        // A soft shadow's width is in proportion to its length, which a low light makes great.
        const float lengthOfHeight = std::hypot(place.x, place.z) / place.y;
        // The width over the length when the record's width factor is 1.
        constexpr float kWidthOfLength = 0.81f;
        file.soft[i] = {kSoftWidth / (kWidthOfLength * lengthOfHeight), 1, 1, place};
    }
    return file;
}

void buildShadows(const Forge::Place& place)
{
    const auto lights = Forge::readLights(place);
    for (std::size_t code = 0; code < lights.size(); ++code)
        place.write("data/shad_xx" + std::to_string(code) + ".shd",
                    SHADOWFILE_write(shadowsOf(lights[code], kLooks[code])));
}

const Forge::Registration kShadowsFormat({.name = "shadows",
                                          .summary = "the shadows of people and the ball in each light",
                                          .sources = {std::string(Forge::kLightFolder)},
                                          .build = buildShadows});

} // namespace

} // namespace People
