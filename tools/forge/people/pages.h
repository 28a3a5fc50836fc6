// Where things lie in the people's texture pages. The meshes and the painters both follow this.
#pragma once

#include "forge/model/mesh.h"

namespace People
{

struct Page
{
    const char* code;
    int width, height; // pixels
};
inline constexpr Page kKitPage = {"tp00", 512, 512}, kSkinPage = {"skin", 512, 256};
inline constexpr Page kHairPage = {"hair", 512, 128}, kBeardPage = {"berd", 256, 256};

struct Area
{
    const Page& page;
    int x, y, width, height; // pixels

    // Moves the mesh's texture coordinates from 0 to 1 into the area. They stay a texel inside, so that the
    // filter does not reach the neighbours.
    Forge::Mesh fit(Forge::Mesh mesh) const { return mesh.fitUv(at(1, 1), at(width - 1, height - 1)); }
    // The same for the area as a texture by itself: this is the mesh to paint it by.
    Forge::Mesh inset(Forge::Mesh mesh) const
    {
        const Forge::Uv texel = {1 / float(width), 1 / float(height)};
        return mesh.fitUv(texel, {1 - texel.u, 1 - texel.v});
    }
    // Gives the whole mesh the colour of the area's centre.
    Forge::Mesh fill(Forge::Mesh mesh) const
    {
        return mesh.fitUv(at(width / 2, height / 2), at(width / 2, height / 2));
    }
    Forge::Uv at(int right, int down) const
    {
        return {float(x + right) / float(page.width), float(y + down) / float(page.height)};
    }
};

// The kit page's layers. The shirt has its front on the left and its back on the right.
inline constexpr Area kShirtArea = {kKitPage, 0, 0, 512, 288}, kTrimmingsArea = {kKitPage, 0, 288, 512, 64},
                      kShortsArea = {kKitPage, 0, 352, 256, 160}, kSockArea = {kKitPage, 256, 352, 128, 160},
                      kBootArea = {kKitPage, 384, 352, 128, 160};

// Within the trimmings.
inline constexpr Area kSleeveArea = {kKitPage, 0, 288, 160, 64},
                      kLongSleeveArea = {kKitPage, 160, 288, 128, 64},
                      kCollarArea = {kKitPage, 288, 288, 64, 64}, kGloveArea = {kKitPage, 352, 288, 64, 64},
                      kFlagArea = {kKitPage, 416, 288, 64, 64};

// Plain colours, at the trimmings' right end.
enum class Swatch
{
    white,
    black,
    shirt,
    trim,
    red,
    yellow,
    gold,
    armband,
    count
};
constexpr Area areaOf(Swatch swatch)
{
    return {kKitPage, 480 + int(swatch) % 2 * 16, 288 + int(swatch) / 2 * 16, 16, 16};
}

inline constexpr Area kHeadArea = {kSkinPage, 0, 0, 384, 256}, kArmArea = {kSkinPage, 384, 0, 64, 128},
                      kLegArea = {kSkinPage, 448, 0, 64, 128}, kHandArea = {kSkinPage, 384, 128, 64, 64},
                      kEarArea = {kSkinPage, 448, 128, 64, 64}, kEyelidArea = {kSkinPage, 384, 192, 64, 64},
                      kThroatArea = {kSkinPage, 448, 192, 64, 64};

} // namespace People
