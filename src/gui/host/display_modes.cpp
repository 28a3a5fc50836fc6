/*
 * Builds the list afresh on each call through one helper, which skips a mode already listed and
 * marks, rather than drops, one that exceeds the screen in width or height.
 */
#include "gui/host/display_modes.h"

#include "platform/window.h"

std::vector<OfferedDisplayMode> APP_displayModes()
{
    constexpr std::pair<int, int> kClassicSizes[] = {
        {640, 480}, {800, 600}, {1024, 768}, {1280, 1024}, {1600, 1200}};
    const WindowSize screen = WINDOW_screenSize();
    std::vector<OfferedDisplayMode> modes;
    const auto offer = [&](int width, int height, int bits)
    {
        if (std::ranges::none_of(modes, [&](const auto& m)
                                 { return m.width == width && m.height == height && m.colourBits == bits; }))
            modes.push_back({width <= screen.width && height <= screen.height, width, height, bits});
    };
    for (const int bits : {16, 32})
        for (const auto& [width, height] : kClassicSizes)
            offer(width, height, bits);
    offer(1280, 720, 32);
    // On a 1600 x 1200 screen this adds nothing, because the loop has already listed that size at
    // 32 bits.
    offer(screen.width, screen.height, 32);
    return modes;
}
