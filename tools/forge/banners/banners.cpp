// forge banners: what supporters hang from the stands and wave, into data/banners/. Each nation has eight
// cloths with its flag, its name and its colours. Sides without a nation get the same in two plain colours.
//
//     side_NATION_0_0.fsh, side_0_FIRST_SECOND.fsh    banners _bna, _bnb and _bnc, logos _lga and _lgb
//     flags_NATION_0_0.fsh, flags_0_FIRST_SECOND.fsh  the waved flags _fla, _flb and _flc

#include "forge/ground/art.h"
#include "forge/paint/flags.h"
#include "forge/paint/lettering.h"
#include "forge/paint/noise.h"
#include "forge/paint/script.h"
#include "forge/people/kit_designs.h"
#include "forge/people/kit_paint.h"
#include "render/format/banner_colours.h"
#include "system/angle.h"

namespace Forge::Ground
{

namespace
{

constexpr const char* kTypeface = "/usr/share/fonts/truetype/dejavu/DejaVuSansCondensed-Bold.ttf";
constexpr int kBannerWidth = 256, kBannerHeight = 64, kFlagWidth = 96, kFlagHeight = 64, kLogoSize = 64;

// What a side's cloths are made from.
struct Side
{
    Vector3 first, second;
    std::optional<Picture> flag;
    std::string name; // empty for plain cloths
};

// Cloth hangs in soft folds.
Vector3 folded(Vector3 colour, float u, float v, float folds)
{
    const float shade =
        tiledNoise(u * folds, v * 1.5f, 64, 64, 3) + 0.5f * tiledNoise(u * folds * 2.3f, v * 3, 64, 64, 4);
    return colour * (0.92f + 0.1f * shade);
}

float distanceOf(Vector3 a, Vector3 b)
{
    return VEC3_distance(a, b);
}

class SidePainter
{
public:
    SidePainter(const Side& side, std::span<const std::byte> typeface)
        : m_side(side),
          m_name(side.name.empty() ? std::nullopt
                                   : std::optional<Lettering>(std::in_place, typeface, side.name, 44))
    {
    }

    std::vector<NamedShape> banners() const
    {
        return {banner("_bna", &SidePainter::nameOnColour), banner("_bnb", &SidePainter::flagAndName),
                banner("_bnc", &SidePainter::stripes), logo("_lga", m_side.first, m_side.second),
                logo("_lgb", m_side.second, m_side.first)};
    }
    std::vector<NamedShape> flags() const
    {
        const auto flag = [&](const char* code, Vector3 (SidePainter::*colourAt)(float, float) const)
        {
            return page(code, kFlagWidth, kFlagHeight,
                        [&](float u, float v) { return folded((this->*colourAt)(u, v), u, v, 3); });
        };
        return {flag("_fla", &SidePainter::flagColour), flag("_flb", &SidePainter::halves),
                flag("_flc", &SidePainter::bands)};
    }

private:
    NamedShape page(const char* code, int width, int height,
                    const std::function<Vector3(float u, float v)>& colourAt) const
    {
        return makePage(code,
                        paintPixels(width, height, [&](float u, float v) { return toPixel(colourAt(u, v)); }),
                        ShapeCode::r5g6b5);
    }
    NamedShape banner(const char* code, Vector3 (SidePainter::*colourAt)(float, float) const) const
    {
        return page(code, kBannerWidth, kBannerHeight,
                    [&](float u, float v) { return folded((this->*colourAt)(u, v), u, v, 9); });
    }

    // Returns how much of the name covers this place, if it is fitted between the two shares of the width.
    float nameAt(float u, float v, float from, float to) const
    {
        if (!m_name)
            return 0;
        constexpr float kCapHeight = 0.73f, kTallest = 52;
        const double room = double(to - from) * kBannerWidth;
        const double em = std::min(room / m_name->width(), double(kTallest));
        const double left = double(from) * kBannerWidth + (room - em * m_name->width()) / 2;
        const double base = kBannerHeight / 2.0 + em * double(kCapHeight) / 2;
        return m_name->coverage(
            {(double(u) * kBannerWidth - left) / em, (double(v) * kBannerHeight - base) / em});
    }

    // The letters stand out against both colours.
    Vector3 letters(Vector3 ground) const
    {
        const Vector3 other = distanceOf(ground, m_side.first) > distanceOf(ground, m_side.second)
                                  ? m_side.first
                                  : m_side.second;
        if (distanceOf(ground, other) > 0.5f)
            return other;
        return ground.x + ground.y + ground.z > 1.5f ? grey(0.1f) : grey(0.92f);
    }

    Vector3 nameOnColour(float u, float v) const
    {
        const bool border = std::min(v, 1 - v) < 0.09f;
        const Vector3 ground = border ? m_side.second : m_side.first;
        return mix(ground, letters(m_side.first), nameAt(u, v, 0.06f, 0.94f));
    }
    Vector3 flagAndName(float u, float v) const
    {
        constexpr float kFlagShare = 1.5f * kBannerHeight / kBannerWidth;
        if (u < kFlagShare)
            return flagColour(u / kFlagShare, v);
        const Vector3 white = grey(0.9f);
        return mix(white, letters(white), nameAt(u, v, kFlagShare + 0.03f, 0.97f));
    }
    Vector3 stripes(float u, float v) const
    {
        return int(std::floor(u * 12 + v)) % 2 ? m_side.second : m_side.first;
    }
    Vector3 flagColour(float u, float v) const
    {
        if (!m_side.flag)
            return std::fabs(v - 0.5f) < 0.17f ? m_side.second : m_side.first;
        const Picture& flag = *m_side.flag;
        const int x = std::clamp(int(u * float(flag.width)), 0, flag.width - 1),
                  y = std::clamp(int(v * float(flag.height)), 0, flag.height - 1);
        return rgb(flag.pixels[y * flag.width + x] & 0xFFFFFF);
    }
    Vector3 halves(float u, float v) const { return (u < 0.5f) == (v < 0.5f) ? m_side.first : m_side.second; }
    Vector3 bands(float, float v) const
    {
        return std::fabs(v - 0.5f) < 1.0f / 6 ? m_side.second : m_side.first;
    }

    // A disc with a star of five points.
    NamedShape logo(const char* code, Vector3 ground, Vector3 sign) const
    {
        return page(code, kLogoSize, kLogoSize,
                    [&](float u, float v)
                    {
                        const float x = u - 0.5f, y = 0.53f - v, radius = std::hypot(x, y);
                        const float turns = std::atan2(x, y) / kRadiansPerTurn * 5;
                        const float point = 2 * std::fabs(turns - std::round(turns));
                        const float star = std::lerp(0.36f, 0.15f, point);
                        const Vector3 disc = mix(ground, sign, ease(0.44f, 0.46f, radius));
                        return folded(mix(disc, sign, ease(star + 0.01f, star - 0.01f, radius)), u, v, 2);
                    });
    }

    const Side& m_side;
    std::optional<Lettering> m_name;
};

// "content/flags/1362_england.paint" is ENGLAND's.
std::string nameOfFlag(const std::string& source)
{
    std::string name = source.substr(source.find('_') + 1);
    name.resize(name.find('.'));
    for (char& letter : name)
        letter = letter == '_' ? ' ' : char(std::toupper(static_cast<unsigned char>(letter)));
    return name;
}

void buildBanners(const Place& place)
{
    const std::vector<std::byte> typeface = place.read(kTypeface);
    std::vector<std::pair<std::string, Side>> sides;
    const std::map<People::KitId, People::Kit> kits = People::readTeamKits(place);
    for (const auto& [team, source] : listFlags(place))
        if (const auto kit = kits.find({team, 0}); kit != kits.end())
            sides.push_back(
                {std::to_string(team) + "_0_0",
                 {kit->second.shirt, kit->second.trim,
                  paintSource(place, source, PictureSize{kFlagWidth, kFlagHeight}), nameOfFlag(source)}});
    const std::map<int, Vector3> colours = People::readKitColours(place);
    const auto cloth = [&](int colour) { return colour == 0 ? grey(0.92f) : colours.at(colour); };
    for (const auto& [first, second] : kBannerColourPairs)
        sides.push_back({"0_" + std::to_string(first) + "_" + std::to_string(second),
                         {cloth(first), cloth(second), std::nullopt, ""}});
    forEachInParallel(sides.size(),
                      [&](std::size_t i)
                      {
                          const auto& [name, side] = sides[i];
                          const SidePainter painter(side, typeface);
                          place.write("data/banners/side_" + name + ".fsh",
                                      writeShapeFile(painter.banners()));
                          place.write("data/banners/flags_" + name + ".fsh", writeShapeFile(painter.flags()));
                      });
}

const Registration kBannersFormat({.name = "banners",
                                   .summary = "the supporters' banners and flags",
                                   .sources = People::withKitTables({std::string(kFlagFolder), kTypeface}),
                                   .build = buildBanners});

} // namespace

} // namespace Forge::Ground
