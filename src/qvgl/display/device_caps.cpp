/*
 * Gathers what the graphics adapter can do into one shared record, and answers questions from it.
 * BuildDeviceCaps fills the record from the adapter's report and then applies the known quirks. If
 * GetCaps finds no record and no open device, it briefly opens a display on a hidden window to get
 * one.
 */
#include "qvgl/display/device_caps.h"

#include "platform/window.h"
#include "qvgl/display/display_manager.h"

namespace QVGL
{

namespace
{

// What a texture may be, in the order of DeviceCaps::textureFormats.
constexpr GpuFormat kTextureFormats[] = {
    GpuFormat::r8g8b8,   GpuFormat::a8r8g8b8,    GpuFormat::x8r8g8b8, GpuFormat::r5g6b5,
    GpuFormat::x1r5g5b5, GpuFormat::a1r5g5b5,    GpuFormat::a4r4g4b4, GpuFormat::r3g3b2,
    GpuFormat::a8,       GpuFormat::a8r3g3b2,    GpuFormat::x4r4g4b4, GpuFormat::a8p8,
    GpuFormat::p8,       GpuFormat::l8,          GpuFormat::a8l8,     GpuFormat::a4l4,
    GpuFormat::v8u8,     GpuFormat::l6v5u5,      GpuFormat::x8l8v8u8, GpuFormat::q8w8v8u8,
    GpuFormat::v16u16,   GpuFormat::w11v11u10,   GpuFormat::uyvy,     GpuFormat::yuy2,
    GpuFormat::dxt1,     GpuFormat::dxt2,        GpuFormat::dxt3,     GpuFormat::dxt4,
    GpuFormat::dxt5,     GpuFormat::d16lockable, GpuFormat::d32,      GpuFormat::d15s1,
    GpuFormat::d24s8,    GpuFormat::d16,         GpuFormat::d24x8,    GpuFormat::d24x4s4};
// Guards only the number of formats. Their order matters too, since entry i of the record stands
// for format i here.
static_assert(std::size(kTextureFormats) == std::tuple_size_v<decltype(DeviceCaps::textureFormats)>);

constexpr std::size_t kMostModes = 256;

std::optional<DeviceCaps> s_caps;

} // namespace

bool PCDisplay::RetrieveCaps(bool windowed)
{
    DisplayManager* manager = GetDisplayManager();
    const std::unique_ptr<Window> window =
        WINDOW_open("QVGL PC Caps Retrieval", 100, 100, WindowStyle::hidden);
    if (!manager || !window)
        return false;
    PCDisplay* display = manager->CreateDisplay();
    display->SetColourDepth(16);
    display->SetDepthBits(16);
    display->SetResolution(640, 480);
    display->SetExternalWindow(window.get());
    const bool opened = display->OpenOnExternalWindow(windowed, true);
    // The display goes before the window it was opened on, which closes when the function returns.
    manager->DestroyDisplay(display);
    return opened;
}

const DeviceCaps* PCDisplay::GetCaps()
{
    // While a device is open no second one is tried. If the attempt fails, the record stays empty
    // and the caller gets null.
    if (!s_caps && !GetDevice() && GetDisplayManager())
        RetrieveCaps(GetDisplayManager()->IsWindowed());
    return s_caps ? &*s_caps : nullptr;
}

void ForgetDeviceCaps()
{
    s_caps.reset();
}

void BuildDeviceCaps(const GpuAdapter& adapter)
{
    // Replaces any earlier record in place, so every field starts from its default.
    DeviceCaps& caps = s_caps.emplace();
    caps.description = adapter.description;
    // Vendor 0x1002 and device 0x4C57 give 0x10024C57. The mask keeps higher device bits out of
    // the vendor half.
    caps.adapterId = adapter.vendor << 16 | (adapter.device & 0xFFFF);
    caps.current = adapter.desktop;
    caps.abilities = adapter.abilities;
    // Keeps the adapter's order, skips repeated modes and drops new ones once the list is full.
    for (const GpuMode& mode : adapter.modes)
        if (caps.modes.size() < kMostModes &&
            std::find(caps.modes.begin(), caps.modes.end(), mode) == caps.modes.end())
            caps.modes.push_back(mode);
    for (std::size_t i = 0; i < caps.textureFormats.size(); ++i)
        if (std::find(adapter.textures.begin(), adapter.textures.end(), kTextureFormats[i]) !=
            adapter.textures.end())
            caps.textureFormats[i] = kTextureFormats[i];
    // Comes last, because it reads the id and corrects the abilities stored above.
    ApplyAdapterQuirks(caps);
}

bool UseHardwareVertexShaders()
{
    static constexpr std::uint32_t kUnreliable[] = {0x10024C57, 0x10025157, 0x104A0010,
                                                    0x10DE0171, 0x53339102, 0x10390330};
    const GpuAbilities& can = s_caps ? s_caps->abilities : GpuAbilities();
    // Without a record the abilities are default ones. These must fail one of the tests before the
    // last, which reads the id through s_caps.
    return can.hardwareRasteriser && can.hardwareTransform && can.pure && can.vertexShader >= 0x0100 &&
           std::find(std::begin(kUnreliable), std::end(kUnreliable), s_caps->adapterId) ==
               std::end(kUnreliable);
}

bool HasHardwareTnL()
{
    return s_caps && s_caps->abilities.hardwareRasteriser && s_caps->abilities.hardwareTransform;
}

} // namespace QVGL
