// The render module RMGRASS: blades of grass for close views. The pitch just before the camera is drawn
// several times, each time a little higher, with a texture on which every speck is the cross-section of a
// blade.

#include "match/core/hooks.h"
#include "qvgl/shape/mips.h"
#include "qvgl/state/batch.h"
#include "qvgl/state/tar.h"
#include "render/format/binding_table.h"
#include "render/frame/projection.h"
#include "render/frame/view_volume.h"
#include "render/match/picture.h"
#include "render/scene/match_setup.h"
#include "render/scene/stadium_lighting.h"
#include "system/settings.h"

#include <random>

namespace
{

constexpr int kShells = 6;
constexpr float kLowest = 0.4f, kHighest = 1.6f; // units above the ground
constexpr float kFarthest = 652;                 // units beyond the near plane
// How far the grass reaches beyond the lines, as a share of half the pitch's width and length.
constexpr float kAreaWidth = 1.1f, kAreaLength = 1.12f;

struct GrassCorner
{
    float x, z, u, v;
};
struct GrassArea
{
    std::array<GrassCorner, 16> corners;
    std::size_t count = 0;

    void add(const GrassCorner& corner) { corners[count++] = corner; }
};

struct Grass
{
    OwnedShape shape;
    QVGL::TAR texture;
    QVGL::TextureBatch batch;
};
std::unique_ptr<Grass> s_grass; // null if it is switched off

OwnedShape paintBlades()
{
    constexpr int kSide = 128, kBlades = 5898;
    constexpr std::array<float, 4> kBase = {0.11f, 0.369f, 0.13f, 0.5f}, // blue, green, red, alpha
        kVariation = {0.1f, 0.2f, 0.15f, 0.3f};
    OwnedShape shape = SHAPE_create({.width = kSide, .height = kSide});
    if (!shape)
        return shape;
    auto* const texels = reinterpret_cast<std::uint32_t*>(SHAPE_getPixels(*shape));
    std::fill_n(texels, kSide * kSide, 0u);
    std::mt19937 random;
    for (int blade = 0; blade < kBlades; ++blade)
    {
        const auto x = random() % kSide, y = random() % kSide;
        std::uint32_t colour = 0;
        for (std::size_t channel = 0; channel < kBase.size(); ++channel)
        {
            const float spread = (float(random() % 32767) - 16383) / 32767;
            const float value = std::clamp(kBase[channel] + kVariation[channel] * spread, 0.0f, 1.0f);
            colour |= std::uint32_t(value * 255) << (8 * channel);
        }
        texels[y * kSide + x] = colour;
    }
    return shape;
}

void RMGRASS_purge(SGR::ModelSet&, void*)
{
    s_grass.reset();
}

void RMGRASS_init(SGR::ModelSet& set, void* argument)
{
    constexpr int kAlphaReference = 8;
    RMGRASS_purge(set, argument);
    if (VAR_getint("RMGRASS_ENABLED") != 1)
        return;
    auto grass = std::make_unique<Grass>();
    grass->shape = paintBlades();
    if (!grass->shape)
        return;
    grass->texture.CreateForShape(*grass->shape);
    grass->batch.Create();
    QVGL::GeoPrimState state;
    state.SetAlphaBlendMode(QVGL::AlphaBlendMode::blend);
    state.SetTransparencyMethod(QVGL::Transparency::alpha);
    state.SetAlphaTestMethod(GpuCompare::greaterOrEqual);
    state.SetAlphaCompareValue(kAlphaReference);
    state.SetZWritesEnable(false);
    grass->batch.SetState(state);
    grass->batch.SetTexture(&grass->texture);
    grass->batch.SetPrimType(GpuPrimitive::triangles);
    s_grass = std::move(grass);
}

// In open play the camera is too far away for blades.
bool isCloseView()
{
    // The camera keeps a scene's last view for some steps after its end, and a transition may freeze that
    // picture.
    const bool isScene = MATCH_hooks.cutScenes.isPlaying() || gPicture.shot == CameraShot::cutScene;
    return isScene || gPicture.replay;
}

GrassArea wholeArea()
{
    constexpr float kRepeatsAcross = 240, kRepeatsAlong = 137.14285f;
    const float x = kAreaWidth * gMatchSetup.pitch.geometry[0],
                z = kAreaLength * gMatchSetup.pitch.geometry[1];
    GrassArea area;
    for (const GrassCorner& corner : {GrassCorner{-x, -z, 0, 0},
                                      {x, -z, kRepeatsAcross, 0},
                                      {x, z, kRepeatsAcross, kRepeatsAlong},
                                      {-x, z, 0, kRepeatsAlong}})
        area.add(corner);
    return area;
}

// Keeps the part of the area on which blades can reach to the inside of the plane, whose normal points
// inwards.
GrassArea clipArea(const GrassArea& area, const Vector4& plane)
{
    GrassArea clipped;
    for (std::size_t i = 0; i < area.count; ++i)
    {
        const GrassCorner &from = area.corners[i], &to = area.corners[(i + 1) % area.count];
        const auto inside = [&](const GrassCorner& corner)
        { return plane.x * corner.x + plane.z * corner.z + plane.w + std::max(plane.y * kHighest, 0.0f); };
        const float here = inside(from), there = inside(to);
        if (here >= 0)
            clipped.add(from);
        if ((here >= 0) != (there >= 0))
        {
            const float share = here / (here - there);
            clipped.add({std::lerp(from.x, to.x, share), std::lerp(from.z, to.z, share),
                         std::lerp(from.u, to.u, share), std::lerp(from.v, to.v, share)});
        }
    }
    return clipped;
}

// Returns how visible the blades are at the corner: they fade with the distance and beyond the lines.
float visibilityOf(const GrassCorner& corner, const Vector4& farPlane)
{
    const float left = farPlane.x * corner.x + farPlane.z * corner.z + farPlane.w;
    const float halfWidth = gMatchSetup.pitch.geometry[0], halfLength = gMatchSetup.pitch.geometry[1];
    const float outX = std::max(std::fabs(corner.x) - halfWidth, 0.0f) / ((kAreaWidth - 1) * halfWidth),
                outZ = std::max(std::fabs(corner.z) - halfLength, 0.0f) / ((kAreaLength - 1) * halfLength);
    return std::clamp(left / kFarthest, 0.0f, 1.0f) * (1 - std::sqrt(outX * outX + outZ * outZ));
}

void addShell(const GrassArea& area, std::span<const float> visibility, std::span<const float> brightness,
              float height)
{
    constexpr float kLeanU = 0.021f, kLeanV = 0.003f;
    constexpr float kRootAlpha = 1, kTipAlpha = 0.35f;
    const auto addCorner = [&](std::size_t i)
    {
        const GrassCorner& corner = area.corners[i];
        const float alpha = std::clamp(std::lerp(kRootAlpha, kTipAlpha, height) * visibility[i], 0.0f, 1.0f);
        s_grass->batch.AddVertex({corner.x, std::lerp(kLowest, kHighest, height), corner.z, 1},
                                 std::uint32_t(alpha * 255) << 24 |
                                     std::uint32_t(brightness[i] * 255) * 0x010101,
                                 {corner.u + kLeanU * height, corner.v + kLeanV * height, 1});
    };
    for (std::size_t i = 1; i + 1 < area.count; ++i)
        for (const std::size_t corner : {std::size_t(0), i, i + 1})
            addCorner(corner);
}

void RMGRASS_render(SGR::ModelSet&, void*)
{
    constexpr float kFaintest = 0.05f;
    if (!s_grass || !isCloseView())
        return;
    SGR_setScreenSpace(false);
    const Matrix44& view = SGR_getViewMatrix();
    // What is left to the farthest blades, along the direction of view.
    const Vector4 farPlane = {view[0][2], view[1][2], view[2][2],
                              view[3][2] + SGR_getPerspective().nearPlane + kFarthest};
    GrassArea area = clipArea(wholeArea(), farPlane);
    for (const Vector4& plane : KivAuxComputeViewPlanes())
        area = clipArea(area, plane);
    if (area.count < 3)
        return;
    std::array<float, 16> visibility = {}, brightness = {};
    for (std::size_t i = 0; i < area.count; ++i)
    {
        const GrassCorner& corner = area.corners[i];
        visibility[i] = visibilityOf(corner, farPlane);
        brightness[i] = 1 - LIGHTS_getCoverage({corner.x, 0, corner.z}, gStadiumLighting) / 2;
    }
    if (std::ranges::max(visibility) <= kFaintest)
        return;
    for (int shell = 1; shell <= kShells; ++shell)
        addShell(area, visibility, brightness, float(shell) / kShells);
    s_grass->batch.Flush();
}

const SceneModule kGrassModule({{"RMGRASS_init", RMGRASS_init},
                                {"RMGRASS_render", RMGRASS_render},
                                {"RMGRASS_purge", RMGRASS_purge}});

} // namespace
