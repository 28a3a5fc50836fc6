// The graphics device: it draws, and keeps the state by which it draws. rules.h defines the coordinates. The
// graphics library (qvgl/) is its only user.
//
// Vertices and pixels are processed either by the fixed function, which is set up by states, texture stages,
// transforms and lights, or by shaders. Setting a value that is set already costs only a comparison.
//
// A device can be lost; then it draws nothing until it is reset. A reset keeps the textures but frees all
// buffers, so their owners must create them again.
#pragma once

#include "platform/gpu/settings.h"

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

class GpuDriver;
class Window;
struct GpuDraw;

struct GpuArea
{
    int x, y, width, height;
};

// The flags of a vertex format for the fixed function. A vertex holds the parts whose flags are set, in this
// order:
namespace GpuVertexFormat
{
constexpr std::uint32_t kPosition = 0x002, // x, y, z
    kScreenPosition = 0x004,               // x, y in pixels, depth, 1 / w: neither transformed nor lit
    kWeightedPosition = 0x006,             // x, y, z and a weight, which is ignored
    kNormal = 0x010, kDiffuse = 0x040, kSpecular = 0x080, // colours are 0xAARRGGBB
    kTexture = 0x100; // this value times n adds n sets of two texture coordinates

constexpr bool isOnScreen(std::uint32_t format)
{
    return (format & kWeightedPosition) == kScreenPosition;
}
constexpr bool isWeighted(std::uint32_t format)
{
    return (format & kWeightedPosition) == kWeightedPosition;
}
} // namespace GpuVertexFormat

// An input of a vertex shader, v0 to v15: where it lies in a vertex. In vertices for the fixed function, the
// position is input 0, the normal 3, the diffuse colour 5, the specular colour 6 and the first texture
// coordinates 7.
struct GpuElement
{
    enum Type : std::uint8_t
    {
        float1,
        float2,
        float3,
        float4,
        colour,
        bytes4, // whole numbers 0..255
        short2,
        short4
    };
    std::uint8_t stream, input;
    Type type;
    std::uint16_t offset;
};

enum class GpuLock
{
    keep,    // the contents may be read and changed
    discard, // the caller writes the whole buffer anew
    append   // the caller writes only parts that no draw has used yet; the rest stays as it is
};

enum class GpuStatus
{
    ready,
    lost,    // lost, and can't be reset yet
    notReset // lost, and ready to be reset
};

enum GpuClear : std::uint32_t
{
    kGpuClearColour = 1,
    kGpuClearDepth = 2,
    kGpuClearStencil = 4
};

// The size and formats of the picture that the device draws.
struct GpuSetup
{
    Window* window = nullptr; // the window that shows the picture
    int width = 640, height = 480;
    // The format in which read() returns the picture; it is always drawn in 32 bits.
    GpuFormat picture = GpuFormat::x8r8g8b8;
    GpuFormat depth = GpuFormat::none;
    bool waitForScreen = true; // whether present() waits for the screen's refresh
};

// For red, green and blue, the brightness to show for each of the 256 drawn values.
using GpuGamma = std::array<std::array<std::uint16_t, 256>, 3>;

// What was sent to the driver, for tests and benchmarks.
struct GpuCounts
{
    std::uint64_t changes = 0, draws = 0, clears = 0, presents = 0, resets = 0;
};

enum GpuChange : std::uint32_t
{
    kGpuStates = 1, // also of textures and texture stages
    kGpuScene = 2,  // transforms, lights, material, view port
    kGpuInputs = 4, // buffers and the vertex format
    kGpuVertexNumbers = 8,
    kGpuPixelNumbers = 16
};

template<class Type>
concept GpuEnum = std::is_enum_v<Type>;

class Gpu
{
public:
    Gpu(std::unique_ptr<GpuDriver> driver, const GpuSetup& setup);
    ~Gpu();
    Gpu(const Gpu&) = delete;
    Gpu& operator=(const Gpu&) = delete;

    const GpuSetup& setup() const { return m_setup; }
    GpuStatus status() const;
    // Sets all settings to those of a new device, and frees all buffers.
    bool reset(const GpuSetup& setup);
    std::string takeProblem(); // returns and clears the text that tells why a call failed; empty if none did

    // Settings. States that hold a float take it either as a float or as its bits.
    void set(GpuState state, std::uint32_t value)
    {
        change(m_settings.states[std::size_t(state)], value, kGpuStates);
    }
    void set(GpuState state, float value) { set(state, std::bit_cast<std::uint32_t>(value)); }
    void set(GpuState state, GpuEnum auto value) { set(state, std::uint32_t(value)); }
    void setStage(int stage, GpuStageState state, std::uint32_t value)
    {
        change(m_settings.stages[stage].states[std::size_t(state)], value, kGpuStates);
    }
    void setStage(int stage, GpuStageState state, GpuEnum auto value)
    {
        setStage(stage, state, std::uint32_t(value));
    }
    void setTexture(int stage, GpuTexture texture) // without a texture, the stage reads white
    {
        change(m_settings.stages[stage].texture, texture, kGpuStates);
    }
    void setTransform(GpuTransform which, const float (&matrix)[4][4]);
    void setLight(int index, const GpuLight& light) { change(m_settings.lights[index], light, kGpuScene); }
    void enableLight(int index, bool on) { change(m_settings.lit[index], on, kGpuScene); }
    void setMaterial(const GpuMaterial& material) { change(m_settings.material, material, kGpuScene); }
    void setViewPort(const GpuViewPort& viewPort) { change(m_settings.viewPort, viewPort, kGpuScene); }
    const GpuSettings& settings() const { return m_settings; }

    // Textures. `pitch` is the distance in bytes from one row of pixels to the next; in compressed formats,
    // from one row of 4 x 4 blocks to the next.
    GpuTexture makeTexture(GpuFormat format, int width, int height, int levels);
    void writeTexture(GpuTexture texture, int level, const GpuArea& area, std::span<const std::byte> pixels,
                      std::size_t pitch, std::span<const std::uint32_t> palette = {});
    void freeTexture(GpuTexture texture);

    // Buffers for vertices, and for 16-bit indices.
    GpuBuffer makeBuffer(std::size_t size);
    std::span<std::byte> lock(GpuBuffer buffer, std::size_t offset, std::size_t size, GpuLock mode);
    void unlock(GpuBuffer buffer);
    void freeBuffer(GpuBuffer buffer);
    void setStream(int stream, GpuBuffer buffer, int stride)
    {
        change(m_settings.streams[stream], {buffer, stride}, kGpuInputs);
    }
    void setIndices(GpuBuffer buffer, int baseVertex);

    // Shaders. Each is given as the body of a GLSL function, which reads and writes these variables:
    //  vertex shaders: read the inputs v0 to v15 and the constants c[]; write position, diffuse, specular,
    //  fog (1: no fog) and coordinates[8]
    //  pixel shaders: read diffuse, specular, coordinates[8], the texels stage0 to stage7 and the constants
    //  k[]; write result
    GpuVertexShader makeVertexShader(std::span<const GpuElement> elements, std::string_view body);
    GpuPixelShader makePixelShader(std::string_view body);
    void freeShader(GpuVertexShader shader);
    void freeShader(GpuPixelShader shader);
    void setVertexShader(GpuVertexShader shader) { change(m_settings.vertexShader, shader, kGpuInputs); }
    void setPixelShader(GpuPixelShader shader) // without one, the texture stages colour the pixels
    {
        change(m_settings.pixelShader, shader, kGpuStates);
    }
    void setVertexConstants(int first, const float* values, int count); // four floats each
    void setPixelConstants(int first, const float* values, int count);

    // Drawing. Calls that can't be carried out (no buffer, no primitives, a lost device) do nothing.
    void clear(std::uint32_t what, std::uint32_t colour, float depth, std::uint32_t stencil);
    void draw(GpuPrimitive primitive, int firstVertex, int primitives);
    void drawIndexed(GpuPrimitive primitive, int firstIndex, int primitives);
    // Draws vertices that lie in the caller's memory. Afterwards vertex stream 0 has no buffer, and if
    // indices were given, there is no index buffer either.
    void drawData(GpuPrimitive primitive, int primitives, const void* vertices, int stride);
    void drawIndexedData(GpuPrimitive primitive, int primitives, const void* vertices, int vertexCount,
                         int stride, const std::uint16_t* indices);

    GpuStatus present();
    // Copies the picture into `pixels`, scaled to this size, in the format of GpuSetup::picture, from the top
    // row down, without padding. Returns false if the device is lost.
    bool read(std::span<std::byte> pixels, int width, int height);
    void setGamma(const GpuGamma& gamma);

    const GpuCounts& counts() const { return m_counts; }

private:
    template<class Value>
    void change(Value& value, const std::type_identity_t<Value>& wanted, GpuChange what)
    {
        if (value == wanted)
            return;
        value = wanted;
        m_changed |= what;
        ++m_counts.changes;
    }
    void note(GpuChange what);
    void issue(GpuDraw call, int primitives);

    std::unique_ptr<GpuDriver> m_driver;
    GpuSetup m_setup;
    GpuSettings m_settings;
    std::uint32_t m_changed = ~0u; // GpuChange, since the last draw
    GpuCounts m_counts;
};
