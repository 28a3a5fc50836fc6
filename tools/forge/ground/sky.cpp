#include "forge/ground/sky.h"

#include "forge/model/surfaces.h"
#include "system/angle.h"

namespace Forge::Ground
{

namespace
{

std::string skyCode(LightCode code)
{
    return "sky" + std::to_string(int(code));
}

// The picture's rows lie closest near the horizon, where most of the visible sky is. The dome ends a little
// below it, so that it costs nothing while a camera looks down.
Vector3 skyDirection(float u, float v)
{
    constexpr float kLowest = -0.02f, kZenith = 0.25f; // turns
    const float height = 1 - v;
    const SineCosine heading = MATH_sincos(u),
                     elevation = MATH_sincos(std::lerp(kLowest, kZenith, height * (0.35f + 0.65f * height)));
    return {heading.sine * elevation.cosine, elevation.sine, heading.cosine * elevation.cosine};
}

struct Clouds
{
    float threshold; // of the noise: the lower, the more of the sky they cover
    float softness;
    Vector3 lit, shaded;
};
// By LightCode.
constexpr Clouds kClouds[] = {
    {-0.45f, 0.9f, rgb(0xD2D5D9), rgb(0x8E949E)}, {0.12f, 0.34f, rgb(0xF6F6F4), rgb(0xB4C0D2)},
    {-0.5f, 0.9f, rgb(0x989CA2), rgb(0x565B64)},  {0.1f, 0.7f, rgb(0x1E2230), rgb(0x11141F)},
    {0.06f, 0.45f, rgb(0xFFC496), rgb(0x7E6A8A)}, {-0.4f, 0.9f, rgb(0x2C303A), rgb(0x14161E)}};

} // namespace

NamedShape paintSky(const MatchLight& light, LightCode code)
{
    const Clouds& clouds = kClouds[std::size_t(code)];
    const Vector3 sun = light.keys.front().directionFrom({});
    const auto pixelAt = [&](float u, float v)
    {
        const Vector3 way = skyDirection(u, v);
        const float height = std::max(way.y, 0.0f), towardsSun = std::max(VEC3_dot(way, sun), 0.0f);
        const float clearness = 1 - height;
        Vector3 colour = mix(light.skyTop, light.skyHorizon, clearness * clearness * clearness);
        if (hasSunshine(code))
            colour += light.keys.front().colour *
                      (0.3f * std::pow(towardsSun, 12.0f) + std::pow(towardsSun, 400.0f));

        // The clouds lie on a flattened dome. One is lit where it thins out towards the sun and the zenith.
        const Vector3 place = way * (2.2f / (height + 0.22f));
        const Vector3 aside = place * 0.97f + sun * 0.12f;
        const float density = layeredNoise(place.x, place.z, 5, std::uint32_t(code));
        const float thinning = density - layeredNoise(aside.x, aside.z, 3, std::uint32_t(code));
        const Vector3 cloud =
            mix(clouds.shaded, clouds.lit, ease(-0.45f, 0.3f, thinning - 0.35f * density + 0.1f));
        const float cover = ease(clouds.threshold, clouds.threshold + clouds.softness, density);
        return toPixel(mix(colour, cloud, cover * ease(0, 0.14f, height) * 0.95f));
    };
    const std::string name = skyCode(code);
    return {name,
            makeShape(paintPixels(1024, 256, pixelAt),
                      {.layer = LayerDescription{.page = SGRTEX_code(name), .mode = PageMode::inPlace}})};
}

std::vector<std::byte> makeSkyDome(const Methods& methods, LightCode code)
{
    constexpr float kRadius = 12000; // units: beyond every camera's near plane
    constexpr float kInset = 0.004f; // the picture repeats round the horizon, but must not from top to bottom
    const Mesh dome = grid(32, 12,
                           [&](MeshVertex& vertex)
                           {
                               vertex.position = skyDirection(vertex.uv.u, vertex.uv.v) * kRadius;
                               vertex.uv.v = std::clamp(vertex.uv.v, kInset, 1 - kInset);
                           });
    return packModel(methods, {"sky", {{dome, {"Sky", {{"Texture", {skyCode(code)}}}}}}});
}

std::string describeScreenEffects(const MatchLight& light, LightCode code)
{
    constexpr int kGlowAlpha = 90, kZenithAlpha = 30, kBlend = 0;
    const auto layer = [](bool enabled, Vector3 first, int firstAlpha, Vector3 second, int secondAlpha)
    {
        const auto colour = [](Vector3 shade, int alpha)
        {
            const std::uint32_t pixel = toPixel(shade);
            std::string text = " " + std::to_string(alpha);
            for (const int shift : {16, 8, 0})
                text += " " + std::to_string(pixel >> shift & 255);
            return text;
        };
        return std::to_string(int(enabled)) + colour(first, firstAlpha) + colour(second, secondAlpha) + " " +
               std::to_string(kBlend) + "\n";
    };
    return "0 108 114 128 0.172 0.763 0.283 0\n" + layer(false, grey(0.75f), 12, grey(0.75f), 12) +
           layer(isFloodlit(code), light.skyTop, kZenithAlpha, light.skyHorizon * 1.4f, kGlowAlpha) +
           "2.5 1.75\n";
}

} // namespace Forge::Ground
