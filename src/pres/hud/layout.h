// The HUD's elements as loaded from its file, and where they lie on the screen.
#pragma once

#include "pres/hud/layout_file.h"
#include "render/format/texture_layer.h"
#include "render/frame/renderer.h"

#include <vector>

enum class HudElementId : std::uint8_t
{
    playerMark,
    playerMarkWithBall,
    caption,
    nameBarLeft,
    nameBarRight,
    tacticsLeft,
    tacticsRight,
    powerLeft,
    powerRight,
    fatigueLeft,
    fatigueRight,
    clock,
    chosenReceiver, // and two more, one for each candidate
    setPlaysLeft = 15,
    setPlaysRight,
    freeKick,
    shootoutTeams,
    shootoutKicks,
    countdown,          // and two more, for the left and the right side
    receiver = 23,      // and two more
    blankReceiver = 26, // and three more
    notice = 30,
    count
};
constexpr HudElementId operator+(HudElementId first, int number)
{
    return HudElementId(int(first) + number);
}

struct HudPoint
{
    float x = 0, y = 0;
};

struct HudElement
{
    HudPoint anchor; // as in the file
    std::vector<HudPrimitive> primitives;
};

struct HudLayout
{
    std::array<HudElement, std::size_t(HudElementId::count)> elements;
    std::vector<TextureCode> textureCodes; // by HudPrimitive::textureIndex
};

// Reads the file, which must lie in the memory region and is changed. A damaged file gives an empty layout,
// and a missing or overfull group an empty element; either is reported once.
HudLayout HUD_onFileLoaded(std::span<std::byte> file);

// The HUD is laid out in its own pixels. They are the screen's from 480 to 768 rows, smaller below and larger
// above.
struct HudScreen
{
    float scale = 1; // screen pixels for one of the HUD's
    float width = kHudReferenceWidth, height = kHudReferenceHeight;
    HudPoint safeMargin; // of the safe frame
};
HudScreen HUD_measureScreen(int width, int height, ScreenRect safeFrame);
// Returns an anchor's place, with y pointing down. Anchors keep their distance from the nearest edges.
HudPoint HUD_placeAnchor(HudPoint anchor, const HudScreen& screen);
