#include "forge/people/kit_paint.h"

#include "forge/model/surfaces.h"
#include "forge/people/limbs.h"
#include "forge/people/pages.h"
#include "forge/people/shirt.h"

namespace People
{

namespace
{

constexpr float kEdge = 0.006f;      // metres over which two colours blend
constexpr float kHemHeight = 0.965f; // of the shirt
constexpr Vector3 kWhite = rgb(235, 235, 235), kBlack = rgb(20, 20, 22);

// ---- Light ----

// Returns the change of light on folds that run along the y axis of the given coordinates, one unit apart.
// One flank of each fold is lit and the other is shaded.
float folds(Vector3 at, std::uint32_t seed)
{
    const auto height = [&](float shift)
    {
        const float noise = solidNoise(at + Vector3{shift, 0, 0}, seed);
        return -std::sqrt(noise * noise + 0.03f);
    };
    constexpr float kStep = 0.1f;
    return 0.32f * (height(kStep) - height(-kStep)) / kStep + 0.45f * (height(0) + 0.42f);
}

// Adds what the cloth reflects into its own folds to the light that falls on it. White cloth reflects the
// most, so that its folds stay pale: dark ones look like dirt.
float withReflections(float light, Vector3 colour)
{
    constexpr float kMostReflected = 0.75f;
    const float reflected = kMostReflected * std::min({colour.x, colour.y, colour.z});
    return light < 1 ? light / (1 - reflected * (1 - light)) : light;
}

float weave(Vector3 at)
{
    return 1 + 0.02f * solidNoise(at * 14, 1) + 0.012f * solidNoise(at * 90, 2);
}

float shirtLight(const SurfacePoint& point)
{
    const Vector3 at = point.position;
    const float x = std::abs(at.x), side = std::copysign(3.0f, at.x) + (at.z > 0);
    // Folds fall from the armpits towards the waist, hang from the chest, and bunch above the hem.
    const float diagonal =
        folds({(at.y - 1.3f * x) * 15, x * 4, side}, 3) * ease(0.03f, 0.13f, x) * bell(at.y - 1.3f, 0.2f);
    const float hanging = folds({point.uv.u * 9 + 0.5f * solidNoise(at * 7, 10), at.y * 4.5f, 0}, 4) *
                          ease(1.45f, 1.15f, at.y) * ease(0.5f, 0.45f, std::abs(point.uv.u - 0.5f));
    const float bunched = folds({at.y * 26 + 3 * x, at.x * 7, at.z * 7}, 5) * bell(at.y - 1.08f, 0.09f);
    const float flank = ease(0.75f, 1, std::abs(point.normal.x));
    const float seams = bell(at.z - 0.012f, 0.003f) + bell(at.y - kHemHeight - 0.02f, 0.002f);
    const float chest = at.z > 0 ? bell(at.y - 1.41f, 0.035f) * bell(x - 0.08f, 0.07f)
                                 : bell(x, 0.02f) * ease(1.6f, 1.45f, at.y);
    return weave(at) * (1 + 0.36f * diagonal + 0.24f * hanging + 0.3f * bunched) *
           (1 - 0.12f * seams - 0.05f * chest) * (1 - flank * (0.07f + 0.18f * bell(at.y - 1.43f, 0.09f))) *
           mix(0.93f, 1.0f, ramp(1, 1.5f, at.y));
}

// Sleeves are painted flat: u = 0.5 is the outside of the arm.
float sleeveLight(const SurfacePoint& point)
{
    const float inside = std::abs(2 * point.uv.u - 1);
    return weave(point.position) *
           (1 + 0.34f * inside * folds({point.uv.v * 5 + 2 * inside, point.uv.u * 3, 0}, 6)) *
           (1 - 0.2f * inside * inside);
}

float shortSleeveLight(const SurfacePoint& point)
{
    return sleeveLight(point) * (1 - 0.1f * bell(point.uv.v - 0.03f, 0.02f));
}

float shortsLight(const SurfacePoint& point)
{
    const Vector3 at = point.position;
    const float groin = folds({(at.y - 0.7f * at.x) * 22, at.x * 5, at.z * 6}, 7) * bell(at.y - 0.85f, 0.08f);
    const float hanging = folds({point.uv.u * 6 + 3 * at.y, at.y * 5, 0}, 8) * ease(0.9f, 0.74f, at.y);
    const float underShirt = ease(kHemHeight - 0.045f, kHemHeight, at.y),
                inside = ease(0.06f, 0, at.x) * ease(0.95f, 0.85f, at.y);
    return weave(at) * (1 + 0.34f * groin + 0.28f * hanging) * (1 - 0.25f * underShirt) *
           (1 - 0.25f * inside) * (1 - 0.12f * bell(at.y - 0.693f, 0.002f));
}

float sockLight(const SurfacePoint& point)
{
    constexpr float kRibs = 24, kTurnover = 0.17f;
    const float v = point.uv.v;
    return weave(point.position) * (1 + 0.012f * std::sin(point.uv.u * kRibs * kTurn)) *
           (1 + 0.14f * folds({v * 22, point.uv.u * 3, 0}, 9) * bell(v - 0.8f, 0.15f)) *
           (1 - 0.2f * bell(v - kTurnover - 0.01f, 0.015f)) * (1 - 0.2f * ease(0.8f, 1, v)) *
           (1 - 0.1f * ease(0.2f, -1, point.normal.x));
}

float bootLight(const SurfacePoint& point)
{
    // Leather shines along the toe cap and the heel.
    return weave(point.position * 3) * (1 + 0.25f * bell(point.normal.y - 0.65f, 0.18f));
}

// ---- Colours ----

// Returns 1 and 0 by turns, each for this width; 1 is centred on 0.
float alternate(float place, float width)
{
    return band(std::remainder(place, 2 * width), width / 2, kEdge);
}

// Returns how much of the second colour the pattern has at a point of the trunk.
float patternAt(Pattern pattern, const SurfacePoint& point)
{
    const Vector3 at = point.position;
    // Across the front or the back. Near the flanks the distance along the cloth counts, not that in x.
    const float along = (std::abs(point.uv.u - 0.5f) - 0.25f) * -1.04f;
    const float across =
        mix(std::abs(at.x), std::abs(along), ease(1.6f, 1.5f, at.y) * ease(0.1f, 0.2f, std::abs(along)));
    switch (pattern)
    {
    case Pattern::stripes:
        return 1 - alternate(across, 0.058f);
    case Pattern::pinstripes:
        return band(std::remainder(across - 0.021f, 0.042f), 0.0022f, kEdge);
    case Pattern::hoops:
        return alternate(at.y - 1.52f, 0.07f);
    case Pattern::halves:
        return ramp(-kEdge / 2, kEdge / 2, at.x);
    case Pattern::sash:
        return band(at.y - 1.33f + 1.75f * at.x, 0.095f, 2 * kEdge);
    case Pattern::chestBand:
        return band(at.y - 1.49f, 0.042f, kEdge) * (at.z > 0);
    case Pattern::checks:
        return std::abs(alternate(across, 0.075f) - alternate(at.y - 1.49f, 0.075f));
    case Pattern::yoke:
        return ramp(-kEdge, kEdge, at.y - 1.605f + 1.5f * at.x * at.x);
    case Pattern::panels:
        return ramp(-kEdge, kEdge, std::abs(along) - 0.205f + 0.03f * bell(at.y - 1.15f, 0.2f)) *
               ease(1.5f, 1.48f, at.y);
    case Pattern::plain:
    case Pattern::sleeves:
        break;
    }
    return 0;
}

Vector3 patternColour(const Kit& kit)
{
    const bool dark = kit.shirt.x + kit.shirt.y + kit.shirt.z < 0.8f;
    const Vector3 tone = dark ? kit.shirt * 1.2f + Vector3{0.04f, 0.04f, 0.04f} : kit.shirt * 0.87f;
    return mix(tone, kit.trim, kit.strength);
}

// A shield on the left breast.
Vector3 withBadge(Vector3 colour, const Kit& kit, Vector3 at)
{
    constexpr float kX = 0.088f, kY = 1.49f, kHalfWidth = 0.031f, kHalfHeight = 0.036f, kBorder = 0.004f;
    const float right = (at.x - kX) / kHalfWidth, down = (kY - at.y) / kHalfHeight;
    if (at.z < 0 || std::abs(right) > 1.2f || std::abs(down) > 1.2f)
        return colour;
    const float taper = std::max(down, 0.0f);
    const float inside = std::min(1 - taper * taper * taper - std::abs(right), down + 1) * kHalfWidth;
    Vector3 field = kit.trim;
    if (const Forge::Picture* flag = kit.badge)
    {
        const auto index = [](float place, int size)
        { return std::clamp(int((place + 1) / 2 * float(size)), 0, size - 1); };
        const std::uint32_t pixel =
            flag->pixels[index(down, flag->height) * flag->width + index(right, flag->width)];
        field = rgb(float(pixel >> 16 & 255), float(pixel >> 8 & 255), float(pixel & 255));
    }
    colour = mix(colour, rgb(206, 170, 84), ramp(-0.001f, 0.001f, inside));
    return mix(colour, field, ramp(kBorder - 0.001f, kBorder + 0.001f, inside));
}

Vector3 sleeveColour(const Kit& kit, Uv at, bool isShort)
{
    const float fromOutside = std::abs(at.u - 0.5f);
    float second = 0;
    if (kit.pattern == Pattern::sleeves)
        second = 1;
    else if (kit.pattern == Pattern::yoke)
        second = band(fromOutside, 0.13f, 0.01f);
    else if (kit.pattern == Pattern::stripes)
        second = band(std::remainder(fromOutside, 0.3f), 0.075f, 0.01f);
    else if (kit.pattern == Pattern::hoops)
        second = band(std::remainder(at.v - 0.5f, isShort ? 0.56f : 0.32f), isShort ? 0.14f : 0.08f, 0.02f);
    Vector3 colour = mix(kit.shirt, patternColour(kit), second);
    if (kit.pattern == Pattern::plain && kit.cut % 2) // piping down the arm
        colour = mix(colour, kit.trim, band(fromOutside, 0.022f, 0.01f));
    const Vector3 cuff = kit.pattern == Pattern::sleeves ? kit.shirt : kit.trim;
    return mix(colour, cuff, ramp(-0.01f, 0.01f, at.v - (isShort ? 0.88f : 0.93f)));
}

Vector3 swatchColour(const Kit& kit, Swatch swatch)
{
    const bool yellowish = kit.shirt.x > 0.6f && kit.shirt.y > 0.45f && kit.shirt.z < 0.5f;
    const Vector3 colours[] = {kWhite,
                               kBlack,
                               kit.shirt,
                               kit.trim,
                               rgb(225, 25, 30),
                               rgb(250, 220, 20),
                               rgb(226, 190, 96),
                               yellowish ? kBlack : rgb(245, 205, 30)};
    static_assert(std::size(colours) == std::size_t(Swatch::count));
    return colours[std::size_t(swatch)];
}

SurfaceMap mapOf(const Area& area, const Mesh& mesh)
{
    return {area.inset(mesh), area.width, area.height};
}

Mesh flatSheet()
{
    return Forge::quad({0, 0.3f, 0}, {0.4f, 0.3f, 0}, {0.4f, 0, 0}, {});
}

} // namespace

KitPainter::Cloth::Cloth(SurfaceMap surface, float (*lightAt)(const SurfacePoint&)) : map(std::move(surface))
{
    std::ranges::transform(map.points, std::back_inserter(light), lightAt);
}

Forge::Picture KitPainter::Cloth::dye(const std::function<Vector3(const SurfacePoint&)>& colourAt) const
{
    // Cloth is never quite white or black, and its sheen shows the folds of dark kits.
    constexpr float kRange = 0.96f, kFloor = 0.012f, kSheen = 0.16f;
    auto texelLight = light.begin();
    return paintSurface(map,
                        [&](const SurfacePoint& point)
                        {
                            const Vector3 colour = colourAt(point);
                            const float lit = withReflections(*texelLight++, colour),
                                        grey = kFloor + kSheen * std::max(lit - 0.96f, 0.0f);
                            return Texel{colour * (kRange * lit) + Vector3{grey, grey, grey}};
                        });
}

KitPainter::KitPainter(const Anatomy& anatomy)
    : m_shirt(mapOf(kShirtArea, shirtTrunk(anatomy, Level::high)), shirtLight),
      m_sleeve(mapOf(kSleeveArea, flatSheet()), shortSleeveLight),
      m_longSleeve(mapOf(kLongSleeveArea, flatSheet()), sleeveLight),
      m_shorts(mapOf(kShortsArea, leftShorts(anatomy, Level::high)), shortsLight),
      m_socks(mapOf(kSockArea, tube(anatomy.rings("sock", Level::high), limbSides(Level::high))), sockLight),
      m_boots(mapOf(kBootArea, leftBoot(anatomy, Level::high)), bootLight)
{
}

Forge::Picture KitPainter::shirt(const Kit& kit) const
{
    const Vector3 second = patternColour(kit);
    // A bold pattern leaves room for the name and the number.
    const bool bold = kit.strength > 0.5f && kit.pattern != Pattern::halves && kit.pattern != Pattern::yoke &&
                      kit.pattern != Pattern::panels;
    return m_shirt.dye(
        [&](const SurfacePoint& point)
        {
            const Vector3 at = point.position;
            float share = patternAt(kit.pattern, point);
            if (bold && at.z < 0)
                share *= 1 - band(at.x, 0.142f, kEdge) * band(at.y - 1.375f, 0.195f, kEdge);
            Vector3 colour = mix(kit.shirt, second, share);
            if (kit.pattern == Pattern::plain && kit.cut % 2) // piping along the shoulders
                colour = mix(colour, kit.trim, band(at.z - 0.012f, 0.008f, kEdge) * (at.y > 1.58f));
            return withBadge(colour, kit, at);
        });
}

Forge::Picture KitPainter::trimmings(const Kit& kit) const
{
    Forge::Picture strip = {kTrimmingsArea.width, kTrimmingsArea.height, {}};
    strip.pixels.resize(std::size_t(strip.width * strip.height));
    const auto put = [&](const Area& area, const Forge::Picture& picture)
    { pastePicture(strip, picture, area.x - kTrimmingsArea.x, area.y - kTrimmingsArea.y); };
    const auto paint = [&](const Area& area, const std::function<Vector3(Uv)>& colourAt)
    { put(area, paintSheet(area.width, area.height, [&](Uv at) { return Texel{colourAt(at)}; })); };

    put(kSleeveArea,
        m_sleeve.dye([&](const SurfacePoint& point) { return sleeveColour(kit, point.uv, true); }));
    put(kLongSleeveArea,
        m_longSleeve.dye([&](const SurfacePoint& point) { return sleeveColour(kit, point.uv, false); }));
    paint(kCollarArea,
          [&](Uv at)
          {
              return mix(kit.trim, kit.shirt, band(at.v - 0.8f, 0.04f, 0.03f) * float(kit.cut % 3 == 0)) *
                     mix(0.6f, 0.92f, ramp(0.1f, 0.5f, at.v));
          });
    paint(kGloveArea,
          [&](Uv at)
          {
              const float back = band(at.u - 0.5f, 0.2f, 0.03f) * band(at.v - 0.33f, 0.1f, 0.03f);
              return mix(mix(kWhite * 0.95f, rgb(240, 110, 30), back), kBlack,
                         band(at.v - 0.07f, 0.06f, 0.02f));
          });
    paint(kFlagArea,
          [](Uv at) { return (at.u < 0.5f) == (at.v < 0.5f) ? rgb(245, 225, 30) : rgb(235, 60, 30); });
    for (int swatch = 0; swatch < int(Swatch::count); ++swatch)
        paint(areaOf(Swatch(swatch)), [&](Uv) { return swatchColour(kit, Swatch(swatch)); });
    return strip;
}

Forge::Picture KitPainter::shorts(const Kit& kit) const
{
    return m_shorts.dye(
        [&](const SurfacePoint& point)
        {
            const float stripe = band(point.uv.u - 0.5f, kit.cut % 2 ? 0.012f : 0.028f, 0.006f);
            const float hem = ramp(0.695f, 0.691f, point.position.y);
            return mix(kit.shorts, kit.shortsTrim, kit.cut % 3 == 2 ? hem : stripe);
        });
}

Forge::Picture KitPainter::socks(const Kit& kit) const
{
    return m_socks.dye(
        [&](const SurfacePoint& point)
        {
            const float v = point.uv.v;
            const float turnover = band(v, 0.17f, 0.01f),
                        rings = band(std::abs(v - 0.09f) - 0.035f, 0.016f, 0.01f);
            const float hoop = band(v - 0.34f, 0.045f, 0.01f);
            return mix(kit.socks, kit.socksTrim, kit.cut % 5 < 2 ? turnover : kit.cut % 5 < 4 ? rings : hoop);
        });
}

Forge::Picture KitPainter::boots(Vector3 upper, Vector3 stripe) const
{
    return m_boots.dye(
        [&](const SurfacePoint& point)
        {
            const Vector3 at = point.position;
            const float onTop = ease(0.78f, 0.88f, point.normal.y) * band(at.z - 0.09f, 0.04f, kEdge);
            const float flash =
                band(at.y - 0.04f + 0.14f * (at.z - 0.03f), 0.008f * ramp(0.13f, 0, at.z), 0.002f) *
                band(at.z - 0.035f, 0.085f, kEdge);
            const Vector3 laces = mix(upper, rgb(130, 130, 130), 0.6f * alternate(at.z, 0.008f));
            return mix(mix(mix(upper, stripe, flash), laces, onTop), rgb(38, 38, 40),
                       ramp(0.013f, 0.01f, at.y));
        });
}

} // namespace People
