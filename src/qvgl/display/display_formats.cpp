// What a display asks of the adapter: pictures of so many bits, a depth buffer, and when they are shown.

#include "qvgl/display/device_caps.h"
#include "qvgl/display/display.h"

namespace QVGL
{

namespace
{

// The best first.
constexpr GpuFormat k32Bits[] = {GpuFormat::a8r8g8b8, GpuFormat::x8r8g8b8};
// The order matters, as findFullScreen returns the first pair that the adapter offers.
constexpr GpuFormat k16Bits[] = {GpuFormat::r5g6b5, GpuFormat::a1r5g5b5, GpuFormat::x1r5g5b5,
                                 GpuFormat::a8r3g3b2, GpuFormat::x4r4g4b4};

struct DepthKind
{
    GpuFormat format;
    int depth, stencil;
};
constexpr DepthKind kD16 = {GpuFormat::d16, 16, 0}, kD15S1 = {GpuFormat::d15s1, 15, 1},
                    kD24X8 = {GpuFormat::d24x8, 24, 0}, kD24S8 = {GpuFormat::d24s8, 24, 8},
                    kD24X4S4 = {GpuFormat::d24x4s4, 24, 4}, kD32 = {GpuFormat::d32, 32, 0};

bool contains(const std::vector<GpuFormat>& formats, GpuFormat format)
{
    return std::find(formats.begin(), formats.end(), format) != formats.end();
}

// A depth format is usable only if it is in both of the adapter's lists, this one and the one in
// matches.
bool exists(const DepthKind& kind)
{
    return contains(gGpuSystem->adapter().depths, kind.format);
}

bool matches(const DepthKind& kind)
{
    return contains(gGpuSystem->adapter().matchingDepths, kind.format);
}

// Goes from small to large kinds and takes the first that holds at least the requested bits. A
// request for 16 and 0 tries d16, then d24x8, then d24s8; one for 24 and 8 begins at d24s8. The
// later fallbacks may give less than was asked.
std::optional<DepthKind> findDepth(int depth, int stencil)
{
    const auto fits = [](const DepthKind& kind) { return exists(kind) && matches(kind); };
    if (depth <= 16 && stencil == 0 && fits(kD16))
        return kD16;
    if (depth <= 15 && stencil <= 1 && fits(kD15S1))
        return kD15S1;
    if (depth <= 24 && stencil == 0 && fits(kD24X8))
        return kD24X8;
    if (depth <= 24 && stencil <= 8 && fits(kD24S8))
        return kD24S8;
    if (depth <= 24 && stencil <= 4 && exists(kD24X4S4))
    {
        if (matches(kD24X4S4))
            return kD24X4S4;
        // Here d24x4s4 exists but does not match, so a stencil may be given up for a depth buffer
        // that works.
        if (fits(kD16))
            return kD16;
    }
    // Also reached by requests above 24 bits or with a large stencil. The first kind that exists
    // decides: if it does not match, the search ends without trying the rest.
    if (depth <= 32)
        for (const DepthKind& kind : {kD32, kD24S8, kD24X4S4, kD24X8})
            if (exists(kind))
                return matches(kind) ? std::optional(kind) : std::nullopt;
    return std::nullopt;
}

// Of the screen and of the picture.
std::optional<std::pair<GpuFormat, GpuFormat>> findFullScreen(std::span<const GpuFormat> list)
{
    const auto& pairs = gGpuSystem->adapter().fullScreen;
    // The screen format has priority over the picture format. If the adapter offers x8r8g8b8
    // screens with either 32-bit picture, the result is the picture with alpha.
    for (const GpuFormat screen : list)
        for (const GpuFormat picture : list)
            if (std::find(pairs.begin(), pairs.end(), std::pair(screen, picture)) != pairs.end())
                return std::pair(screen, picture);
    return std::nullopt;
}

// Stricter than findFullScreen: the screen and the picture must have the same format.
bool hasFullScreen(std::span<const GpuFormat> list)
{
    const auto& pairs = gGpuSystem->adapter().fullScreen;
    return std::any_of(
        list.begin(), list.end(),
        [&](GpuFormat format)
        { return std::find(pairs.begin(), pairs.end(), std::pair(format, format)) != pairs.end(); });
}

} // namespace

// Counts unused bits too, so x8r8g8b8 has 32. CaptureImage relies on this for the size of its
// buffer.
int FormatBits(GpuFormat format)
{
    switch (format)
    {
    case GpuFormat::r8g8b8:
        return 24;
    case GpuFormat::a8r8g8b8:
    case GpuFormat::x8r8g8b8:
        return 32;
    case GpuFormat::r3g3b2:
    case GpuFormat::a8:
        return 8;
    case GpuFormat::r5g6b5:
    case GpuFormat::x1r5g5b5:
    case GpuFormat::a1r5g5b5:
    case GpuFormat::a4r4g4b4:
    case GpuFormat::a8r3g3b2:
    case GpuFormat::x4r4g4b4:
        return 16;
    default:
        return 0;
    }
}

bool PCDisplay::ChooseFullScreenFormats(bool forCaps)
{
    auto found = m_colourBits > 16 ? findFullScreen(k32Bits) : findFullScreen(k16Bits);
    // A request for more than 16 bits may fall back to 16, but one for 16 or fewer never rises to
    // 32.
    if (!found && m_colourBits > 16)
    {
        found = findFullScreen(k16Bits);
        if (found)
            m_colourBits = 16;
    }
    if (!found)
        return false;
    // The screen's format only served the search; the setup takes the picture's.
    m_setup.picture = found->second;

    m_setup.waitForScreen = true;
    // While the capabilities are still being determined, they can't be used yet.
    const DeviceCaps* caps = forCaps ? nullptr : GetCaps();
    // Without capabilities the formats are accepted as they are, with waiting on.
    if (!caps)
        return true;
    if (!m_vsync && caps->abilities.presentAtOnce)
        m_setup.waitForScreen = false;
    // Turning vsync off has an effect only if the adapter can present at once; otherwise waiting
    // stays on. Waiting in turn needs presentOnScreenRefresh, and without it the choice fails.
    return !m_setup.waitForScreen || caps->abilities.presentOnScreenRefresh;
}

void PCDisplay::ChooseWindowedFormats()
{
    m_setup.picture = gGpuSystem->adapter().desktop.format;
    const int bits = FormatBits(m_setup.picture);
    // Depth and stencil are kept if they add up to the desktop's bits and a format is found: 24 +
    // 8 suits a 32-bit desktop. With 16 + 0 there, m_depthBits becomes 32, and CreateDevice or
    // ResetDevice searches again.
    if (m_stencilBits + m_depthBits != bits || !ChooseDepthFormat())
        m_depthBits = bits;
    m_colourBits = bits;
    // In a window, m_vsync is not consulted.
    m_setup.waitForScreen = true;
}

bool PCDisplay::ChooseDepthFormat()
{
    const auto found = findDepth(m_depthBits, m_stencilBits);
    if (!found)
        return false;
    // The request is overwritten with what was found, so the getters report real values and a
    // later Open starts from them. On failure nothing changes.
    m_setup.depth = found->format;
    m_depthBits = found->depth;
    m_stencilBits = found->stencil;
    return true;
}

bool PCDisplay::IsDepthFormatSupported(int colourBits, int depthBits, int stencilBits, bool windowed)
{
    if (!gGpuSystem)
        return false;
    // Above 16 bits either list will do, as ChooseFullScreenFormats can fall back; otherwise a
    // 16-bit mode is needed.
    if (!windowed && !(colourBits > 16 && hasFullScreen(k32Bits)) && !hasFullScreen(k16Bits))
        return false;
    for (const DepthKind& kind : {kD16, kD15S1, kD24X8, kD24S8, kD24X4S4, kD32})
        if (kind.depth == depthBits && (kind.stencil == stencilBits || depthBits == 32))
            return exists(kind) && matches(kind);
    return false;
}

} // namespace QVGL
