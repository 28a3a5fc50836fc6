// The layout of indctors.hud, which forge writes and the HUD reads. The file is a tagged tree
// (system/ugroup.h) with one group for each element. Lengths are pixels of a 640 x 480 reference picture; y
// points up.
#pragma once

#include "system/ugroup.h"

#include <array>

inline constexpr const char* kHudFile = "data/Effects/indctors.hud";
inline constexpr std::uint32_t kHudGroupId = UGROUP_id("GR  ");
inline constexpr std::uint32_t kHudNameId = UGROUP_id("Name");    // a text that ends with a zero
inline constexpr std::uint32_t kHudAnchorId = UGROUP_id("TRAN");  // x and y from the picture's centre
inline constexpr std::uint32_t kHudPrimitiveId = UGROUP_id("PR"); // plus the primitive's index
inline constexpr std::size_t kMostHudPrimitives = 32;
inline constexpr float kHudReferenceWidth = 640, kHudReferenceHeight = 480;

enum HudFlag : std::uint32_t
{
    kHudMirrorX = 1,
    kHudMirrorY = 2,
    kHudHidden = 4,
    kHudFromFarEdge = 8 // a scaled quad keeps its right and bottom edges
};

enum class HudAlign : std::int32_t
{
    left,
    centre,
    right
};

// A quad or a text. The HUD draws from a copy, which the element's handler may change.
struct HudPrimitive
{
    float x = 0, y = 0; // of the centre, from the group's anchor
    float width = 0, height = 0;
    float scaleX = 1, scaleY = 1;
    std::array<float, 2> reserved0{};
    std::array<std::uint32_t, 4> colours{}; // 0xRRGGBBAA: top left, top right, bottom left, bottom right
    std::array<char, 4> textureCode{};      // a sub-image of the page "indc"
    std::int32_t textureIndex = 0;          // set at load
    std::uint32_t flags = 0;                // HudFlag
    std::int32_t reserved1 = 0;
    std::int32_t id = 0; // by which the handler knows it
    std::array<std::int32_t, 2> reserved2{};
    float offsetX = 0, offsetY = 0; // where the anchor lies in this frame; y points down
    float rotation = 0;             // turns, clockwise
    std::int32_t centred = 0;
    std::int32_t reserved3 = 0;
    float pointSize = 0; // 0 for a quad; all texts are drawn at HUD_PTSIZE
    HudAlign align = HudAlign::left;
    std::array<float, 4> textColour{}; // red, green, blue, alpha from 0 to 1
    std::int32_t reserved4 = 0;

    bool isText() const { return pointSize != 0; }
};
static_assert(sizeof(HudPrimitive) == 124 && offsetof(HudPrimitive, id) == 64 &&
              offsetof(HudPrimitive, pointSize) == 96);
