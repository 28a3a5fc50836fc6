// A display: the window that shows what the library draws, how the picture is made up, and the view ports
// drawn into it. There is one graphics device, which the display that opens takes over.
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
    externalFullScreen, // in the caller's
    externalWindowed
};

struct Resolution
{
    float width, height;
};

// The list of view ports, and what they need of the display that shows them.
class Display
{
public:
    virtual ~Display() = default;
    virtual void PumpMessages() = 0;
    virtual void Flip() = 0;
    virtual Resolution GetResolution() const = 0;

    ViewPort* CreateViewPort();
    void DestroyViewPort(ViewPort* viewPort);
    ViewPort* GetCurrentViewPort() const { return m_current; } // between its Begin and End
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
    PCDisplay(); // by DisplayManager::CreateDisplay
    ~PCDisplay() override;

    // What Open makes. Later changes count from the next Open.
    void SetResolution(float width, float height);
    void SetColourDepth(int bits) { m_colourBits = bits; }
    void SetDepthBits(int bits) { m_depthBits = bits; } // 0 for none
    void SetStencilBits(int bits) { m_stencilBits = bits; }
    void SetVSync(bool on) { m_vsync = on; }
    void SetBackBufferCount(int count) { m_backBufferCount = count; }
    void SetWindowMode(WindowMode mode) { m_windowMode = mode; }
    void SetExternalWindow(Window* window) { m_externalWindow = window; } // for the last two modes
    bool SetWindowTitle(std::string_view text); // false, and nothing changes, from 256 characters on

    // True when there is a device. Again after a change: the device is reset, the window kept where it can
    // be.
    bool Open();

    void PumpMessages() override; // begins a frame: the figures of the last one are gone
    void Flip() override;         // shows what was drawn; brings back a lost device
    void RecoverLostDevice();
    void PresentToFirstBuffer(); // so that no later flip hides a window that is drawn over the picture

    // Null when no device can be opened. Before any display is, it looks at one for a moment, unseen.
    static const DeviceCaps* GetCaps();

    Resolution GetResolution() const override { return {float(m_width), float(m_height)}; }
    int GetColourDepth() const { return m_colourBits; }
    int GetCurrentColourDepth() const { return m_colourBits; }
    int GetDepthBits() const { return m_depthBits; }
    int GetStencilBits() const { return m_stencilBits; }
    GpuFormat GetBackBufferFormat() const { return m_setup.picture; }
    std::size_t GetVideoMemory() const; // bytes, 0 while unknown

    // States that every device gets from this display. They also count at once.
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
    bool SetColourWriteEnable(std::uint32_t mask); // false where the adapter cannot
    void SetSoftwareVertexProcessing(bool on);

    void SetFog(const DisplayFog& fog) { m_fog = fog; } // render methods read it
    const DisplayFog& GetFog() const { return m_fog; }

    // While the device is lost, after it came back, and when it could not be reset. By default: waits 1 ms,
    // nothing, closes the window.
    using Callback = std::function<void()>;
    void SetLostDeviceCallback(Callback call) { m_whileLost = std::move(call); }
    void SetRestoreCallback(Callback call) { m_afterRestore = std::move(call); }
    void SetResetFailedCallback(Callback call) { m_resetFailed = std::move(call); }

    // The picture as drawn, from the top row without gaps, in the back buffer's format.
    std::vector<std::byte> CaptureImage() const;
    // As a TGA file. False when it could not be written whole; then there is no file.
    bool SaveScreenshot(const std::string& fileName, bool opaque) const;

    // Whether full-screen or windowed pictures of so many bits can have such a depth buffer.
    static bool IsDepthFormatSupported(int colourBits, int depthBits, int stencilBits, bool windowed);

    // Brightness: 1 as drawn, more is brighter. Stays through resets.
    void SetGamma(float gamma);

private:
    // display_device.cpp. False when there is no device in the end.
    bool OpenOwnWindow(bool windowed);
    bool OpenOnExternalWindow(bool windowed, bool forCaps);
    bool OpenDevice(bool windowed, bool forCaps);
    bool CreateDevice();
    bool ResetDevice();
    static bool RetrieveCaps(bool windowed); // device_caps.cpp
    void setUpDevice();
    void sendGamma() const;

    // display_formats.cpp: the best that the adapter has of what was asked for.
    bool ChooseFullScreenFormats(bool forCaps);
    void ChooseWindowedFormats();
    bool ChooseDepthFormat();

    void setState(GpuState state, std::uint32_t value);
    void setState(GpuState state, GpuEnum auto value) { setState(state, std::uint32_t(value)); }

    int m_width = 0, m_height = 0;
    int m_colourBits = 0, m_depthBits = 0, m_stencilBits = 0;
    int m_backBufferCount = 1, m_backBuffer = 1; // how many, and which one the next flip shows
    bool m_vsync = true, m_windowed = false, m_opened = false;
    WindowMode m_windowMode = WindowMode::fullScreen;
    std::string m_title = "QVGL PC";
    std::unique_ptr<Window> m_ownWindow;
    Window* m_externalWindow = nullptr;
    GpuSetup m_setup; // its window is the one in use
    std::array<std::uint32_t, std::size_t(GpuState::count)> m_states;
    DisplayFog m_fog;
    float m_gamma = 1;
    Callback m_whileLost, m_afterRestore, m_resetFailed;
};

int FormatBits(GpuFormat format); // of a pixel; 0 for what is no picture

// How many pictures were shown since the device was opened or reset.
inline std::uint32_t gFramesPresented = 0;

} // namespace QVGL
