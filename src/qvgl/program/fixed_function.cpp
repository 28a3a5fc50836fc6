/*
 * Sets lighting, vertex processing and fog for a technique, and keeps the switches, fog modes and
 * ambient colour in gRenderSettings in step with the device. BeginTechniqueState turns lighting
 * off, so SetFixedFunctionLights has to be called after it to have lights in the technique. A
 * device, a current display and its caps must exist by then.
 */
#include "qvgl/program/fixed_function.h"

#include "qvgl/display/device_caps.h"
#include "qvgl/display/device_state.h"
#include "qvgl/display/display_manager.h"
#include "qvgl/display/published.h"

#include <numbers>

namespace QVGL
{

namespace
{

// These adapters need every stage to read its own set of coordinates when a technique begins.
bool needsCoordinatesReset(std::uint32_t adapterId)
{
    constexpr std::uint32_t kAdapter = 0x104A0010, kVendorBits = 0x8086u << 16;
    return adapterId == kAdapter || (adapterId & kVendorBits) == kVendorBits;
}

void setFogModes(GpuFog vertexMode, GpuFog tableMode)
{
    GetDevice()->set(GpuState::fogVertexMode, gRenderSettings.fogVertexMode = vertexMode);
    GetDevice()->set(GpuState::fogTableMode, gRenderSettings.fogTableMode = tableMode);
}

void setFixedFunctionFog(const PCDisplay& display, const DeviceCaps& caps)
{
    const DisplayFog& fog = display.GetFog();
    const auto deviceDistance = [&](float distance)
    {
        // An adapter that can't fog by distance compares depths.
        if (const ViewPort* viewPort = display.GetCurrentViewPort(); viewPort && !caps.abilities.depthFog)
        {
            // Projects a point on the view axis, moved nearer by the near distance, and divides by
            // w to get its depth. A w of 0 gives depth 0 in place of a division by zero.
            const Vector4 clip =
                MAT4_transformpoint4({0, 0, distance - viewPort->GetNear()}, *ViewPort::gpProjectionMatrix);
            distance = clip.w != 0 ? clip.z / clip.w : 0;
        }
        // The sign changes last, so it applies to projected depths and plain distances alike.
        return caps.negatesFog ? -distance : distance;
    };
    setFogModes(fog.vertexMode, fog.tableMode);
    GetDevice()->set(GpuState::fogStart, deviceDistance(fog.start));
    GetDevice()->set(GpuState::fogEnd, deviceDistance(fog.end));
}

void setShaderFog(const DisplayFog& fog)
{
    constexpr float kLog2e = std::numbers::log2e_v<float>, kRootOfLog2e = 1.2011224f;
    // x and y are the slope and offset of a line that is 1 at the start of the fog and 0 at its
    // end. For 10 to 50 they are -0.025 and 1.25: distance 10 gives 1, distance 50 gives 0. An
    // empty range gives 0 and 1, thus no fog.
    Vector4& parameters = *RenderMethodConstants::gFogParameters;
    const float range = fog.end - fog.start;
    parameters.x = range != 0 ? -1 / range : 0;
    parameters.y = range != 0 ? fog.end / range : 1;
    // The factors turn powers of e into powers of 2: 2 to the -(d * density * log2e) is e to the
    // -(d * density). The squared mode takes the root, as the factor is squared along with the
    // distance. Other modes leave w as it was.
    if (fog.vertexMode == GpuFog::exponential)
        parameters.w = fog.density * kLog2e;
    else if (fog.vertexMode == GpuFog::squaredExponential)
        parameters.w = fog.density * kRootOfLog2e;
    // With a shader doing the fog, the device must not work out a second factor from modes that an
    // earlier technique left.
    setFogModes(GpuFog::none, GpuFog::none);
}

} // namespace

void BeginTechniqueState(bool fixedFunction)
{
    PCDisplay& display = *GetCurrentDisplay();
    const DeviceCaps& caps = *PCDisplay::GetCaps();
    if (needsCoordinatesReset(caps.adapterId))
        for (int stage = 0; stage < kGpuStages; ++stage)
            GetDevice()->setStage(stage, GpuStageState::coordinates, std::uint32_t(stage));
    SetFixedFunctionLights(nullptr);
    // Which hardware ability counts depends on the technique: transform and lighting for the fixed
    // function, vertex shaders otherwise. Without it the vertices are processed in software.
    display.SetSoftwareVertexProcessing(!(fixedFunction ? HasHardwareTnL() : UseHardwareVertexShaders()));

    gRenderSettings.fog = display.GetFog().enabled;
    GetDevice()->set(GpuState::fog, std::uint32_t(gRenderSettings.fog));
    if (gRenderSettings.fog && fixedFunction)
        setFixedFunctionFog(display, caps);
    else if (gRenderSettings.fog)
        setShaderFog(display.GetFog());
}

void SetFixedFunctionLights(const DirectionalLights* lights)
{
    Gpu& device = *GetDevice();
    gRenderSettings.lighting = lights != nullptr;
    device.set(GpuState::lighting, std::uint32_t(gRenderSettings.lighting));
    if (!lights)
        return;
    // The entry after the last light, at index kCount, is the ambient colour.
    gRenderSettings.ambient = PackColour(GetColourEntry(*lights, DirectionalLights::kCount));
    device.set(GpuState::ambient, gRenderSettings.ambient);
    // Lights beyond what the adapter can handle are dropped from the end.
    const int count = std::min(int(DirectionalLights::kCount), PCDisplay::GetCaps()->abilities.lights);
    for (int light = 0; light < count; ++light)
    {
        const Vector4& colour = lights->colours[light];
        // The device wants the direction in which the light travels, so the stored one is
        // reversed: (0, 1, 0) becomes (0, -1, 0).
        const Vector3 shining = -lights->direction(std::size_t(light));
        device.setLight(light, {{colour.x, colour.y, colour.z, colour.w}, {shining.x, shining.y, shining.z}});
    }
}

} // namespace QVGL
