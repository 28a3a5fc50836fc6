// The graphics device: what draws, and the state by which it draws. The rules of its picture stand in
// rules.h; the graphics library (qvgl/) is its only user.
//
// Drawing goes through a fixed function, set up by states, texture stages, transforms and lights, or through
// programs for vertices and pixels. Settings that change nothing cost a comparison.
//
// A device can be lost, and then draws nothing until it is reset. Textures survive a reset; buffers do not:
// whoever made one makes it anew.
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

// A vertex of the fixed function holds, in this order:
namespace GpuVertexFormat
{
constexpr std::uint32_t kPosition = 0x002, // x, y, z
    kScreenPosition = 0x004,               // x, y in pixels, depth, 1 / w: past all transforms and lights
    kWeightedPosition = 0x006,             // x, y, z and one more word, which is skipped
    kNormal = 0x010, kDiffuse = 0x040, kSpecular = 0x080, // colours are 0xAARRGGBB
    kTexture = 0x100;                                     // n times this for n sets of two coordinates

constexpr bool isOnScreen(std::uint32_t format)
{
    return (format & kWeightedPosition) == kScreenPosition;
}
constexpr bool isWeighted(std::uint32_t format)
{
    return (format & kWeightedPosition) == kWeightedPosition;
}
} // namespace GpuVertexFormat

// Where a program finds its input v0 to v15. Within the fixed function position is 0, normal 3, diffuse 5,
// specular 6 and the first texture coordinates 7.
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
    keep,    // what lies there may be read and changed
    discard, // the whole buffer is written anew
    append   // nothing that was drawn from is touched; what is not written stays
};

enum class GpuStatus
{
    ready,
    lost,    // nothing can be done yet
    notReset // it is back and waits for a reset
};

enum GpuClear : std::uint32_t
{
    kGpuClearColour = 1,
    kGpuClearDepth = 2,
    kGpuClearStencil = 4
};

// What the picture is made of.
struct GpuSetup
{
    Window* window = nullptr; // shows it
    int width = 640, height = 480;
    GpuFormat picture = GpuFormat::x8r8g8b8; // of what is read back; everything is drawn in 32 bits
    GpuFormat depth = GpuFormat::none;
    bool waitForScreen = true; // when presenting
};

// Brightness as shown, for each brightness as drawn: red, green, blue.
using GpuGamma = std::array<std::array<std::uint16_t, 256>, 3>;

// What reached the driver.
struct GpuCounts
{
    std::uint64_t changes = 0, draws = 0, clears = 0, presents = 0, resets = 0;
};

enum GpuChange : std::uint32_t
{
    kGpuStates = 1, // of textures and stages too
    kGpuScene = 2,  // transforms, lights, material, view port
    kGpuInputs = 4, // buffers and what their vertices are like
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
    // Every setting is that of a new device again, and all buffers are gone.
    bool reset(const GpuSetup& setup);
    std::string takeProblem(); // why a call gave or drew nothing; empty the next time

    // Settings. Floats are given as floats or as their bits.
    void set(GpuState state, std::uint32_t value)
    {
        change(m_settings.states[std::size_t(state)], value, kGpuStates);
    }
    void set(GpuState state, float value) { set(state, std::bit_cast<std::uint32_t>(value)); }
    void set(GpuState state, GpuEnum auto value) { set(state, std::uint32_t(value)); }
    void setStage(int stage, GpuStageState state, std::uint32_t value)
    {
        change(m_settings.stages[std::size_t(stage)].states[std::size_t(state)], value, kGpuStates);
    }
    void setStage(int stage, GpuStageState state, GpuEnum auto value)
    {
        setStage(stage, state, std::uint32_t(value));
    }
    void setTexture(int stage, GpuTexture texture) // none is white
    {
        change(m_settings.stages[std::size_t(stage)].texture, texture, kGpuStates);
    }
    void setTransform(GpuTransform which, const float (&matrix)[4][4]);
    void setLight(int index, const GpuLight& light)
    {
        change(m_settings.lights[std::size_t(index)], light, kGpuScene);
    }
    void enableLight(int index, bool on) { change(m_settings.lit[std::size_t(index)], on, kGpuScene); }
    void setMaterial(const GpuMaterial& material) { change(m_settings.material, material, kGpuScene); }
    void setViewPort(const GpuViewPort& viewPort) { change(m_settings.viewPort, viewPort, kGpuScene); }
    const GpuSettings& settings() const { return m_settings; }

    // Textures. A row of pixels is `pitch` bytes after the one above; in packed formats, a row of 4 x 4
    // blocks.
    GpuTexture makeTexture(GpuFormat format, int width, int height, int levels);
    void writeTexture(GpuTexture texture, int level, const GpuArea& area, std::span<const std::byte> pixels,
                      std::size_t pitch, std::span<const std::uint32_t> palette = {});
    void freeTexture(GpuTexture texture);

    // Vertices, and indices of 16 bits.
    GpuBuffer makeBuffer(std::size_t size);
    std::span<std::byte> lock(GpuBuffer buffer, std::size_t offset, std::size_t size, GpuLock mode);
    void unlock(GpuBuffer buffer);
    void freeBuffer(GpuBuffer buffer);
    void setStream(int stream, GpuBuffer buffer, int stride)
    {
        change(m_settings.streams[std::size_t(stream)], {buffer, stride}, kGpuInputs);
    }
    void setIndices(GpuBuffer buffer, int baseVertex);

    // Programs, as bodies of GLSL functions.
    //   vertices: from v0 to v15 and the constants c[] to position, diffuse, specular, fog (1: none) and
    //             coordinates[8]
    //   pixels:   from diffuse, specular, coordinates[8], the textures stage0 to stage7 and the constants k[]
    //   to result
    GpuVertexShader makeVertexShader(std::span<const GpuElement> elements, std::string_view body);
    GpuPixelShader makePixelShader(std::string_view body);
    void freeShader(GpuVertexShader shader);
    void freeShader(GpuPixelShader shader);
    void setVertexShader(GpuVertexShader shader) { change(m_settings.vertexShader, shader, kGpuInputs); }
    void setPixelShader(GpuPixelShader shader) // none: the texture stages
    {
        change(m_settings.pixelShader, shader, kGpuStates);
    }
    void setVertexConstants(int first, const float* values, int count); // four floats each
    void setPixelConstants(int first, const float* values, int count);

    // Drawing. What cannot be drawn (no buffer, no primitives, a lost device) is left out.
    void clear(std::uint32_t what, std::uint32_t colour, float depth, std::uint32_t stencil); // the view port
    void draw(GpuPrimitive primitive, int firstVertex, int primitives);
    void drawIndexed(GpuPrimitive primitive, int firstIndex, int primitives);
    // From the caller's memory. Afterwards stream 0 is unset, and so are the indices where some were given.
    void drawData(GpuPrimitive primitive, int primitives, const void* vertices, int stride);
    void drawIndexedData(GpuPrimitive primitive, int primitives, const void* vertices, int vertexCount,
                         int stride, const std::uint16_t* indices);

    GpuStatus present();
    // Reads the picture, scaled to this size, in the setup's format, from the top row, without gaps. Returns
    // false if the device is lost.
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
