// How a display gets its window and its device, keeps them through changes, and gives them back.

#include "qvgl/display/device_caps.h"
#include "qvgl/display/device_state.h"
#include "qvgl/display/display.h"
#include "system/threads.h"

namespace QVGL
{

// Whose picture the device draws.
static const PCDisplay* s_owner = nullptr;

PCDisplay::~PCDisplay()
{
    // A display that opened later has taken over the device, which must then outlive this one.
    if (s_owner != this)
        return;
    // The hooks run while the device still exists, and only if firstOpen has run for this display.
    if (m_opened)
        DEVICE_run(&DeviceHooks::close);
    // The device goes before m_ownWindow, which is destroyed as a member after this body.
    gDevice.reset();
    s_owner = nullptr;
}

bool PCDisplay::Open()
{
    const bool external =
        m_windowMode == WindowMode::externalFullScreen || m_windowMode == WindowMode::externalWindowed;
    const bool windowed =
        m_windowMode == WindowMode::windowed || m_windowMode == WindowMode::externalWindowed;
    if (!(external ? OpenOnExternalWindow(windowed, false) : OpenOwnWindow(windowed)))
        return false;

    // Shows opaque black first, so that the window does not start with leftover contents.
    GetDevice()->clear(kGpuClearColour | kGpuClearDepth, 0xFF000000, 1, 0);
    if (GetDevice()->present() != GpuStatus::ready)
        RecoverLostDevice();
    // The firstOpen hooks run once per display, the open hooks after each successful Open.
    if (!std::exchange(m_opened, true))
        DEVICE_run(&DeviceHooks::firstOpen);
    // An external window belongs to the caller, so the pointer is not confined for it.
    if (m_ownWindow)
        setpointerlimits(0, 0, m_width, m_height);
    // A new or reset device starts its buffers afresh, so the count in Flip does too.
    m_backBuffer = 1;
    DEVICE_run(&DeviceHooks::open);
    DEVICE_run(&DeviceHooks::forget);
    gFramesPresented = 0;
    return true;
}

bool PCDisplay::OpenOwnWindow(bool windowed)
{
    const WindowStyle style = windowed ? WindowStyle::framed : WindowStyle::fullScreen;
    if (!m_ownWindow)
    {
        m_ownWindow = WINDOW_open(m_title, m_width, m_height, style);
        if (!m_ownWindow)
            return false;
        setmainwindow(m_ownWindow.get());
    }
    else
    {
        // A window that has covered the screen keeps that size, and its title bar lies above the upper edge.
        const bool leavesFullScreen = windowed && !m_windowed;
        m_ownWindow->setTitle(m_title);
        m_ownWindow->setStyle(style);
        // m_windowed still describes the previous Open here, because OpenDevice overwrites it
        // later. A framed window that already has the right size is not moved.
        if (windowed && (leavesFullScreen || m_ownWindow->size() != WindowSize{m_width, m_height}))
        {
            m_ownWindow->move(0, 0); // so that a larger one has room
            m_ownWindow->resize(m_width, m_height);
            m_ownWindow->centre();
        }
    }
    m_setup.window = m_ownWindow.get();
    return OpenDevice(windowed, false);
}

bool PCDisplay::OpenOnExternalWindow(bool windowed, bool forCaps)
{
    if (!m_externalWindow)
        return false;
    m_setup.window = m_externalWindow;
    // If this fails, the display keeps its own window.
    if (!OpenDevice(windowed, forCaps))
        return false;
    m_ownWindow.reset(); // closed only now, when the device no longer uses it
    return true;
}

bool PCDisplay::OpenDevice(bool windowed, bool forCaps)
{
    m_windowed = windowed;
    m_setup.width = m_width;
    m_setup.height = m_height;
    if (windowed)
        ChooseWindowedFormats();
    else if (!ChooseFullScreenFormats(forCaps))
        return false;
    // There is one device for all displays. If another display opened it, it is reset with this
    // one's setup and so moves to this one's window.
    if (GetDevice() ? !ResetDevice() : !CreateDevice())
        return false;
    // Set only on success, so that after a failure the destructor of the previous owner still
    // closes the device.
    s_owner = this;
    return true;
}

bool PCDisplay::CreateDevice()
{
    // Clears the format of an earlier attempt, since ChooseDepthFormat leaves it alone when it
    // finds nothing.
    m_setup.depth = GpuFormat::none;
    if (m_depthBits != 0)
        ChooseDepthFormat(); // without any, the device has no depth buffer
    gDevice = gGpuSystem->open(m_setup);
    if (!gDevice)
        return false;
    setUpDevice();
    return true;
}

bool PCDisplay::ResetDevice()
{
    // Runs before anything can fail, whereas the afterReset hooks run only after a successful
    // reset.
    DEVICE_run(&DeviceHooks::beforeReset);
    m_setup.depth = GpuFormat::none;
    // In a window, the request starts again from the picture's bits: 32 makes findDepth take the
    // first existing kind of its last list, perhaps d24s8, and m_depthBits then becomes 24.
    if (m_windowed)
        m_depthBits = FormatBits(m_setup.picture);
    // Unlike CreateDevice, a reset fails if a depth buffer is wanted and none fits.
    if (m_depthBits != 0 && !ChooseDepthFormat())
        return false;

    Window& window = *m_setup.window;
    if (!GetDevice()->reset(m_setup))
    {
        // With some drivers, a lost device returns only after the window has been minimised for a moment.
        window.minimise();
        window.restore();
        window.focus();
        THREAD_sleep(1);
        // The second attempt is made only if the device says that it is waiting for a reset.
        if (GetDevice()->status() != GpuStatus::notReset || !GetDevice()->reset(m_setup))
            return false;
    }
    window.focus();
    setUpDevice();
    DEVICE_run(&DeviceHooks::afterReset);
    return true;
}

// Sends all settings of this display to a device that is new or was reset.
void PCDisplay::setUpDevice()
{
    Gpu& device = *GetDevice();
    // Replaces the requested depth with the real one: a request for 24 bits that got a8r8g8b8 now
    // reads 32.
    m_colourBits = FormatBits(m_setup.picture);
    BuildDeviceCaps(gGpuSystem->adapter());

    for (std::size_t i = 0; i < m_states.size(); ++i)
        device.set(GpuState(i), m_states[i]);
    // Fog and lighting come from the render settings and the display's fog. They follow the loop
    // so that they replace what it sent for the same states.
    device.set(GpuState::fog, std::uint32_t(gRenderSettings.fog));
    device.set(GpuState::fogTableMode, gRenderSettings.fogTableMode);
    device.set(GpuState::fogVertexMode, gRenderSettings.fogVertexMode);
    device.set(GpuState::fogStart, m_fog.start);
    device.set(GpuState::fogEnd, m_fog.end);
    device.set(GpuState::fogDensity, m_fog.density);
    device.set(GpuState::lighting, std::uint32_t(gRenderSettings.lighting));
    device.set(GpuState::ambient, gRenderSettings.ambient);
    // Turns on lights 0 to 2 and turns the others off explicitly.
    for (int light = 0; light < kGpuLights; ++light)
        device.enableLight(light, light < 3);
    // Ambient light is reflected in full, diffuse light not at all.
    device.setMaterial({.diffuse = {0, 0, 0, 0}, .ambient = {1, 1, 1, 1}, .emissive = {0, 0, 0, 0}});
    // Sending the stored value again is how the gamma survives a reset.
    sendGamma();
}

void PCDisplay::RecoverLostDevice()
{
    GpuStatus status = GetDevice()->status();
    while (status == GpuStatus::lost)
    {
        // A caller may have set an empty callback, and calling that would throw.
        if (m_whileLost)
            m_whileLost();
        // Messages are still handled during the wait, which can last as long as the device stays
        // lost.
        WINDOW_pump();
        status = GetDevice()->status();
    }
    // The device came back without a reset, so its contents are kept, and neither the hooks nor
    // the restore callback run.
    if (status == GpuStatus::ready)
        return;
    if (!ResetDevice())
        m_setup.window->requestClose();
    DEVICE_run(&DeviceHooks::forget);
    gFramesPresented = 0;
    if (m_afterRestore)
        m_afterRestore();
}

void PCDisplay::SetGamma(float gamma)
{
    m_gamma = gamma;
    // Without a device the value is just stored, and setUpDevice sends it later.
    if (GetDevice())
        sendGamma();
}

void PCDisplay::sendGamma() const
{
    GpuGamma ramp;
    // The ends stay at 0 and 65535, and values between them rise with the gamma. Entry 64 is 16448
    // at gamma 1 and about 32832 at gamma 2.
    for (std::size_t i = 0; i < 256; ++i)
        ramp[0][i] = std::uint16_t(std::lround(std::pow(float(i) / 255, 1 / m_gamma) * 65535));
    ramp[1] = ramp[2] = ramp[0];
    GetDevice()->setGamma(ramp);
}

} // namespace QVGL
