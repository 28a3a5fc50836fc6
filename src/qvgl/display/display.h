// A display is a window with its resolution, pixel formats and view ports. There is only one graphics device,
// and the display that opened last owns it. The game uses it through the renderer (render/frame/renderer.h).
//
//     QVGL::DisplayManager manager;
//     if (!manager.Init())
//         ERROR_report("… %s\n", manager.GetProblem().c_str());
//     QVGL::PCDisplay* display = manager.CreateDisplay();
//     display->SetResolution(800, 600);
//     display->SetWindowMode(QVGL::WindowMode::windowed);
//     if (!display->Open()) …
//     QVGL::ViewPort* port = display->CreateViewPort();
//     port->SetRect(0, 0, 800, 600, 0, 1);
//     port->SetClearColour(0xff204060);
//
// and in each frame
//
//     display->PumpMessages();
//     port->Begin();
//     port->Clear(QVGL::kClearColour | QVGL::kClearDepth);
//     … draw …
//     port->End();
//     display->Flip();
#pragma once

#include "platform/window.h"
#include "qvgl/display/device.h"
#include "qvgl/display/view_port.h"

namespace QVGL
{

enum class WindowMode
{
    fullScreen, // in a window of the display's own
    windowed,
    externalFullScreen, // these two use the caller's window
    externalWindowed
};

struct Resolution
{
    float width, height;
};

// Owns the view ports, and declares what they need from a display.
class Display
{
public:
    virtual ~Display() = default;
    virtual void PumpMessages() = 0;
    virtual void Flip() = 0;
    virtual Resolution GetResolution() const = 0;

    ViewPort* CreateViewPort();
    void DestroyViewPort(ViewPort* viewPort);
    ViewPort* GetCurrentViewPort() const { return m_current; } // null outside Begin and End
    void SetCurrentViewPort(ViewPort* viewPort) { m_current = viewPort; }

private:
    std::vector<std::unique_ptr<ViewPort>> m_viewPorts;
    ViewPort* m_current = nullptr;
};

struct DeviceCaps;

struct DisplayFog
{
    bool enabled = false;
    GpuFog tableMode = GpuFog::none, vertexMode = GpuFog::none;
    float start = 0, end = 1, density = 1;
};

class PCDisplay final : public Display
{
public:
    PCDisplay(); // use DisplayManager::CreateDisplay
    ~PCDisplay() override;

    // These settings take effect with the next Open.
    void SetResolution(float width, float height);
    void SetColourDepth(int bits) { m_colourBits = bits; }
    void SetDepthBits(int bits) { m_depthBits = bits; } // 0 for none
    void SetStencilBits(int bits) { m_stencilBits = bits; }
    void SetVSync(bool on) { m_vsync = on; }
    void SetBackBufferCount(int count) { m_backBufferCount = count; }
    void SetWindowMode(WindowMode mode) { m_windowMode = mode; }
    void SetExternalWindow(Window* window) { m_externalWindow = window; } // for the external modes
    bool SetWindowTitle(std::string_view text);                           // refuses 256 characters or more

    // Opens the window and the device, and returns whether that succeeded. A further call resets the device
    // with the new settings, and keeps the window if possible.
    bool Open();

    void PumpMessages() override; // begins a frame and clears the draw statistics
    void Flip() override;         // presents the frame, and recovers a lost device
    void RecoverLostDevice();
    void PresentToFirstBuffer(); // flips until the first buffer is in front, so that dialogs stay visible

    // Returns null if no device can be opened. If no display is open yet, this briefly opens a hidden one.
    static const DeviceCaps* GetCaps();

    Resolution GetResolution() const override { return {float(m_width), float(m_height)}; }
    int GetColourDepth() const { return m_colourBits; }
    int GetCurrentColourDepth() const { return m_colourBits; }
    int GetDepthBits() const { return m_depthBits; }
    int GetStencilBits() const { return m_stencilBits; }
    GpuFormat GetBackBufferFormat() const { return m_setup.picture; }
    std::size_t GetVideoMemory() const; // bytes, 0 while unknown

    // These states take effect at once, and are restored whenever the device is created or reset.
    void SetZWriteEnable(bool on) { setState(GpuState::depthWrite, on); }
    bool GetZWriteEnable() const { return m_states[std::size_t(GpuState::depthWrite)]; }
    void SetStencilEnable(bool on) { setState(GpuState::stencil, on); }
    void SetStencilFail(GpuStencil what) { setState(GpuState::stencilFail, what); }
    void SetStencilZFail(GpuStencil what) { setState(GpuState::stencilDepthFail, what); }
    void SetStencilPass(GpuStencil what) { setState(GpuState::stencilPass, what); }
    void SetStencilFunc(GpuCompare compare) { setState(GpuState::stencilCompare, compare); }
    void SetStencilRef(std::uint32_t reference) { setState(GpuState::stencilReference, reference); }
    void SetStencilMask(std::uint32_t mask) { setState(GpuState::stencilMask, mask); }
    void SetStencilWriteMask(std::uint32_t mask) { setState(GpuState::stencilWriteMask, mask); }
    bool SetColourWriteEnable(std::uint32_t mask); // returns false if the adapter lacks this ability
    void SetSoftwareVertexProcessing(bool on);

    void SetFog(const DisplayFog& fog) { m_fog = fog; } // render methods read it
    const DisplayFog& GetFog() const { return m_fog; }

    // Callbacks for a lost device. The first runs repeatedly while the device is lost (by default it waits 1
    // ms), the second after its recovery. If the reset fails, the window closes.
    using Callback = std::function<void()>;
    void SetLostDeviceCallback(Callback call) { m_whileLost = std::move(call); }
    void SetRestoreCallback(Callback call) { m_afterRestore = std::move(call); }

    // Returns the back buffer's pixels in its own format, from the top row down and without padding.
    std::vector<std::byte> CaptureImage() const;
    // Saves the back buffer as a TGA file. Returns false, and leaves no file, if writing fails.
    bool SaveScreenshot(const std::string& fileName, bool opaque) const;

    // Returns whether the adapter can combine this colour depth with this depth and stencil buffer.
    static bool IsDepthFormatSupported(int colourBits, int depthBits, int stencilBits, bool windowed);

    // Sets the gamma correction, which survives resets: 1 changes nothing, and higher values brighten.
    void SetGamma(float gamma);

private:
    // In display_device.cpp. These return whether a device is open afterwards.
    bool OpenOwnWindow(bool windowed);
    bool OpenOnExternalWindow(bool windowed, bool forCaps);
    bool OpenDevice(bool windowed, bool forCaps);
    bool CreateDevice();
    bool ResetDevice();
    static bool RetrieveCaps(bool windowed); // device_caps.cpp
    void setUpDevice();
    void sendGamma() const;

    // In display_formats.cpp. These choose the supported formats that are closest to the requested ones.
    bool ChooseFullScreenFormats(bool forCaps);
    void ChooseWindowedFormats();
    bool ChooseDepthFormat();

    void setState(GpuState state, std::uint32_t value);
    void setState(GpuState state, GpuEnum auto value) { setState(state, std::uint32_t(value)); }

    int m_width = 0, m_height = 0;
    int m_colourBits = 0, m_depthBits = 0, m_stencilBits = 0;
    int m_backBufferCount = 1, m_backBuffer = 1; // m_backBuffer is the one that the next flip shows
    bool m_vsync = true, m_windowed = false, m_opened = false;
    WindowMode m_windowMode = WindowMode::fullScreen;
    std::string m_title = "QVGL PC";
    std::unique_ptr<Window> m_ownWindow;
    Window* m_externalWindow = nullptr;
    GpuSetup m_setup; // holds the window in use, own or external
    std::array<std::uint32_t, std::size_t(GpuState::count)> m_states;
    DisplayFog m_fog;
    float m_gamma = 1;
    Callback m_whileLost, m_afterRestore;
};

int FormatBits(GpuFormat format); // bits per pixel; 0 if it is not a colour format

// The number of frames presented since the device was opened or reset.
inline std::uint32_t gFramesPresented = 0;

} // namespace QVGL
