/*
 * Keeps a display's view ports and settings, runs its frame cycle and reads its picture back.
 * setState stores a render state and passes it on if a device is open, and the stored values are
 * sent again when a device is set up. A frame starts with PumpMessages, which makes this display
 * the current one, and ends with Flip, which presents and starts recovery if the device is not
 * ready.
 */
#include "qvgl/display/display.h"

#include "file/files.h"
#include "qvgl/display/device_caps.h"
#include "qvgl/display/device_state.h"
#include "qvgl/display/display_manager.h"
#include "qvgl/object/debug_print.h"
#include "system/threads.h"

namespace QVGL
{

ViewPort* Display::CreateViewPort()
{
    // The vector holds pointers, so the returned address stays valid when the vector grows.
    m_viewPorts.push_back(std::make_unique<ViewPort>(*this));
    return m_viewPorts.back().get();
}

void Display::DestroyViewPort(ViewPort* viewPort)
{
    // The current port becomes null here, not its outer port, so that no pointer to the destroyed
    // one remains.
    if (m_current == viewPort)
        m_current = nullptr;
    // Closes the gap in the chain: if C lies in B and B in A, destroying B makes A the outer port
    // of C. This has to come before the erase, which frees viewPort.
    for (const auto& other : m_viewPorts)
        if (other->m_outer == viewPort)
            other->m_outer = viewPort->m_outer;
    std::erase_if(m_viewPorts, [&](const auto& owned) { return owned.get() == viewPort; });
}

PCDisplay::PCDisplay() : m_states(GpuSettings().states)
{
    // No device is needed here, as the values are just stored until setUpDevice sends them.
    const auto set = [&](GpuState state, std::uint32_t value) { m_states[std::size_t(state)] = value; };
    set(GpuState::blend, 1);
    set(GpuState::fogColour, ~0u);
    set(GpuState::normaliseNormals, 1);
    // Without a pause, the loop in RecoverLostDevice would keep a processor busy.
    m_whileLost = [] { THREAD_sleep(1); };
}

void PCDisplay::SetResolution(float width, float height)
{
    m_width = int(width);
    m_height = int(height);
}

bool PCDisplay::SetWindowTitle(std::string_view text)
{
    constexpr std::size_t kRoom = 256;
    // A text of 255 characters is the longest accepted; a refused one leaves the old title in
    // place.
    if (text.size() >= kRoom)
        return false;
    m_title = text;
    return true;
}

void PCDisplay::setState(GpuState state, std::uint32_t value)
{
    m_states[std::size_t(state)] = value;
    if (Gpu* device = GetDevice())
        device->set(state, value);
}

bool PCDisplay::SetColourWriteEnable(std::uint32_t mask)
{
    // GetCaps would open a hidden display if there is no device, so it is asked only when one is
    // open.
    const DeviceCaps* caps = GetDevice() ? GetCaps() : nullptr;
    const bool can = caps && caps->abilities.colourWrite;
    if (can)
        setState(GpuState::colourWrite, mask);
    else
        m_states[std::size_t(GpuState::colourWrite)] = mask;
    return can;
}

void PCDisplay::SetSoftwareVertexProcessing(bool on)
{
    // Needs an open device. The early return spares the state cache when nothing changes.
    Gpu* device = GetDevice();
    if (device->settings()[GpuState::softwareVertices] == std::uint32_t(on))
        return;
    ResetDeviceStateCache();
    device->set(GpuState::softwareVertices, std::uint32_t(on));
}

std::size_t PCDisplay::GetVideoMemory() const
{
    return gGpuSystem ? gGpuSystem->adapter().memory : 0;
}

void PCDisplay::PumpMessages()
{
    // This also changes what GetLastCreatedDisplay returns.
    SetCurrentDisplay(this);
    ResetRenderStats();
    WINDOW_pump();
}

void PCDisplay::Flip()
{
    if (const std::string problem = GetDevice()->takeProblem(); !problem.empty())
        DebugPrintf(0, "PCDisplay::Flip - something could not be drawn: %s\n", problem.c_str());
    if (GetDevice()->present() != GpuStatus::ready)
        RecoverLostDevice();
    // Counts through the back buffers and the front one: with two back buffers it goes 1, 2, 0, 1.
    m_backBuffer = (m_backBuffer + 1) % (m_backBufferCount + 1);
    // When the recovery above has set the counter to 0, it becomes 1 here.
    ++gFramesPresented;
}

void PCDisplay::PresentToFirstBuffer()
{
    // With two back buffers and m_backBuffer at 1, this presents twice (1, 2, 0). At 0 it does
    // nothing.
    while (m_backBuffer != 0)
    {
        GetDevice()->present();
        m_backBuffer = (m_backBuffer + 1) % (m_backBufferCount + 1);
    }
}

std::vector<std::byte> PCDisplay::CaptureImage() const
{
    if (!GetDevice())
        return {};
    const GpuSetup& drawn = GetDevice()->setup();
    // For example, 800 x 600 at 32 bits takes 1,920,000 bytes.
    std::vector<std::byte> pixels(std::size_t(drawn.width) * std::size_t(drawn.height) *
                                  std::size_t(FormatBits(drawn.picture)) / 8);
    // An empty result is the sign of failure that SaveScreenshot checks.
    if (!GetDevice()->read(pixels, drawn.width, drawn.height))
        pixels.clear();
    return pixels;
}

bool PCDisplay::SaveScreenshot(const std::string& fileName, bool opaque) const
{
    const std::vector<std::byte> pixels = CaptureImage();
    if (pixels.empty())
        return false;
    const GpuSetup& drawn = GetDevice()->setup();
    const auto bits = std::size_t(FormatBits(drawn.picture));
    constexpr std::size_t headerSize = 18;
    std::vector<std::byte> file(headerSize + pixels.size());
    // Keeps just the low byte, so sizes are written in two steps: a width of 800 (0x320) gives
    // 0x20, then 0x03.
    const auto put = [&](std::size_t place, std::size_t value) { file[place] = std::byte(value); };
    put(2, 2); // true colour, uncompressed
    put(12, std::size_t(drawn.width));
    put(13, std::size_t(drawn.width) >> 8);
    put(14, std::size_t(drawn.height));
    put(15, std::size_t(drawn.height) >> 8);
    put(16, bits);
    put(17, 0x28); // from the top left, with alpha

    const std::span<std::byte> image = std::span(file).subspan(headerSize);
    std::ranges::copy(pixels, image.begin());
    // Alpha is the last of the four bytes of a pixel.
    if (bits > 24 && opaque)
        for (std::size_t i = 3; i < image.size(); i += 4)
            image[i] = std::byte(0xFF);
    if (bits <= 16) // the file has five bits of green, and one of alpha
        for (std::size_t i = 0; i < image.size(); i += 2)
        {
            // Drops the lowest green bit and sets alpha: full green, 0x07E0, becomes 0x03E0 and
            // then 0x83E0.
            const auto pixel = std::uint32_t(image[i]) | std::uint32_t(image[i + 1]) << 8;
            const std::uint32_t kept = (pixel >> 1 & 0x7FE0) | (pixel & 0x1F) | 0x8000;
            image[i] = std::byte(kept);
            image[i + 1] = std::byte(kept >> 8);
        }
    return FILE_save(fileName, file.data(), file.size());
}

} // namespace QVGL
