// The checks of screen space and of the scene manager.

#include "lab/render/checks.h"
#include "lab/render/showcase.h"
#include "qvgl/state/shared_texture.h"
#include "render/frame/projection.h"
#include "system/memory.h"

#include <numeric>

namespace
{

constexpr std::uint32_t kBlack = 0xFF000000, kWhite = 0xFFFFFFFF;

Forge::Picture pictureOf(const Lab::Showcase& showcase)
{
    return Lab::captureFrame([&] { showcase.drawScene(0); });
}

int countDifferences(const Forge::Picture& a, const Forge::Picture& b)
{
    return std::inner_product(a.pixels.begin(), a.pixels.end(), b.pixels.begin(), 0, std::plus(),
                              std::not_equal_to());
}

// The left half is a texture, the right half a quad for each pixel. The device samples 1/128 of a pixel
// beside the centre in x and y (platform/gpu/rules.h), so linear filtering mixes in 4/255 of the neighbours.
bool checkScreenSpace(std::string& figure)
{
    constexpr int kSide = 32, kLeft = 101, kTop = 53, kBlurOfCentreBias = 4;
    const auto colourAt = [](int x, int y) { return (x + y) % 2 ? kWhite : kBlack; };
    const OwnedShape texture = SHAPE_create({.width = kSide, .height = kSide});
    Forge::Picture expected = Lab::captureFrame([] {});
    for (int y = 0; y < kSide; ++y)
        for (int x = 0; x < 2 * kSide; ++x)
        {
            SHAPE_setPixel(*texture, x, y, 0, colourAt(x, y));
            expected.pixels[(kTop + y) * expected.width + kLeft + x] = colourAt(x, y);
        }
    const auto drawWith = [&](GpuFilter filter)
    {
        return Lab::captureFrame(
            [&]
            {
                SGR_setScreenSpace(true);
                SGR_setImmediateMatrix({});
                SGR_setTextureFilter(filter);
                RMSCREENFX_drawFlatQuad(kWhite, {kLeft, kTop, kSide, kSide}, texture.get());
                for (int y = 0; y < kSide; ++y)
                    for (int x = kSide; x < 2 * kSide; ++x)
                        RMSCREENFX_drawFlatQuad(colourAt(x, y), {kLeft + x, kTop + y, 1, 1});
            });
    };
    const int wrong = countDifferences(drawWith(GpuFilter::point), expected);
    const int blur = std::inner_product(
        expected.pixels.begin(), expected.pixels.end(), drawWith(GpuFilter::linear).pixels.begin(), 0,
        [](int a, int b) { return std::max(a, b); }, Lab::largestChannelDifference);
    SGR_releaseTAR(texture.get());
    figure = std::to_string(wrong) + " pixels wrong; filtered, at most " + std::to_string(blur) + " off";
    return wrong == 0 && blur <= kBlurOfCentreBias;
}

bool checkReload(std::string& figure)
{
    const Lab::Showcase showcase;
    if (!showcase.scene())
        return false;
    const Forge::Picture first = pictureOf(showcase);
    const auto reloadWithKit = [&](int kit)
    {
        gMatchSetup.kit[std::size_t(SceneKitIndex::home)].kitID = kit;
        return SGSM_reloadNow(*showcase.scene());
    };
    const int unchanged = reloadWithKit(0), changed = reloadWithKit(1);
    const int otherShirt = countDifferences(first, pictureOf(showcase));
    const int changedBack = reloadWithKit(0);
    figure = std::to_string(changed) + " file, " + std::to_string(otherShirt) + " pixels change";
    return unchanged == 0 && changed == 1 && changedBack == 1 && otherShirt > 0 &&
           countDifferences(first, pictureOf(showcase)) == 0;
}

bool checkReset(std::string& figure)
{
    const Lab::Showcase showcase;
    if (!showcase.scene())
        return false;
    const Forge::Picture before = pictureOf(showcase);
    const DisplayMode mode = {before.width, before.height, 32, true};
    if (!SGR_setDisplayMode({800, 600, 16, true}) || !SGR_setDisplayMode(mode))
        return false;
    const int differences = countDifferences(before, pictureOf(showcase));
    figure = std::to_string(differences) + " pixels differ";
    return differences == 0;
}

struct Resources
{
    std::size_t blocks = 0, bytes = 0, deviceTextures = QVGL::CountDeviceTextures();

    Resources()
    {
        for (const MemUse& use : MEM_uses())
        {
            blocks += use.blocks;
            bytes += use.bytes;
        }
    }
    friend bool operator==(const Resources&, const Resources&) = default;

    std::string text() const
    {
        return std::to_string(bytes) + " bytes, " + std::to_string(deviceTextures) + " textures";
    }
};

bool checkSwaps(std::string& figure)
{
    constexpr int kSwaps = 1000, kSwapsPerKitChange = 50;
    const Lab::Showcase showcase;
    if (!showcase.scene())
        return false;
    const Forge::Picture first = pictureOf(showcase);
    const Resources before;
    bool swapShows = false;
    for (int swap = 1; swap <= kSwaps; ++swap)
    {
        gMatchSetup.cornerFlags[0].nAnimationFrame = std::int32_t(SGRTEX_code(swap % 2 ? "chek" : "whit"));
        gMatchSetup.kit[std::size_t(SceneKitIndex::home)].kitID = swap / kSwapsPerKitChange % 2;
        SGSM_reloadNow(*showcase.scene());
        if (swap == kSwapsPerKitChange - 1)
            swapShows = countDifferences(first, pictureOf(showcase)) > 0;
    }
    const Resources after;
    figure = before.text() + " -> " + after.text();
    return after == before && swapShows && countDifferences(first, pictureOf(showcase)) == 0;
}

bool checkLoadsAndPurges(std::string& figure)
{
    constexpr int kLoads = 20;
    const auto loadDrawAndPurge = []
    {
        const Lab::Showcase showcase;
        return showcase.scene() && !pictureOf(showcase).pixels.empty();
    };
    bool loaded = loadDrawAndPurge(); // what is loaded once for the whole run comes with the first
    const Resources before;
    for (int load = 0; load < kLoads; ++load)
        loaded &= loadDrawAndPurge();
    const Resources after;
    figure = before.text() + " -> " + after.text();
    return loaded && after == before;
}

const Lab::RenderCheck kScreenSpace("a checker of single pixels in screen space is exact", checkScreenSpace);
const Lab::RenderCheck kReload("changing one variable reloads one file", checkReload);
const Lab::RenderCheck kReset("the picture is the same after a device reset", checkReset);
const Lab::RenderCheck kSwaps("1,000 swaps leave memory and textures as they were", checkSwaps);
const Lab::RenderCheck kLoads("20 loads and purges leave memory and textures as they were",
                              checkLoadsAndPurges);

} // namespace
