#include "platform/gpu/fake.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <unordered_map>

namespace
{

class FakeDriver final : public GpuDriver
{
public:
    explicit FakeDriver(FakeGpuSystem& system) : m_system(system) { ++m_system.openDevices; }
    ~FakeDriver() override
    {
        freeBuffers();
        --m_system.openDevices;
    }

    GpuStatus status() override { return m_system.status; }
    bool reset(const GpuSetup&) override
    {
        if (!m_system.resets || m_system.status == GpuStatus::lost)
            return false;
        freeBuffers();
        m_system.status = GpuStatus::ready;
        return true;
    }

    GpuTexture makeTexture(GpuFormat, int, int, int) override
    {
        ++m_system.textures;
        return GpuTexture(++m_lastId);
    }
    void writeTexture(GpuTexture, int, const GpuArea&, std::span<const std::byte>, std::size_t,
                      std::span<const std::uint32_t>) override
    {
    }
    void freeTexture(GpuTexture texture) override { m_system.textures -= texture != GpuTexture::none; }

    GpuBuffer makeBuffer(std::size_t size) override
    {
        ++m_system.buffers;
        m_buffers[++m_lastId].resize(size);
        return GpuBuffer(m_lastId);
    }
    std::span<std::byte> lock(GpuBuffer buffer, std::size_t offset, std::size_t size, GpuLock) override
    {
        const auto found = m_buffers.find(std::uint32_t(buffer));
        return found == m_buffers.end() ? std::span<std::byte>()
                                        : std::span(found->second).subspan(offset, size);
    }
    void unlock(GpuBuffer) override {}
    void freeBuffer(GpuBuffer buffer) override
    {
        m_system.buffers -= int(m_buffers.erase(std::uint32_t(buffer)));
    }

    GpuVertexShader makeVertexShader(std::span<const GpuElement>, std::string_view) override
    {
        return GpuVertexShader(++m_lastId * 2 + 1);
    }
    GpuPixelShader makePixelShader(std::string_view) override { return GpuPixelShader(++m_lastId); }
    void freeShader(GpuVertexShader) override {}
    void freeShader(GpuPixelShader) override {}

    void clear(const GpuViewPort&, std::uint32_t, std::uint32_t, float, std::uint32_t) override {}
    void draw(const GpuSettings& settings, std::uint32_t changed, const GpuDraw& call) override
    {
        if (m_system.onFault)
            if (const std::string fault = findFault(settings, changed, call); !fault.empty())
                m_system.onFault(fault);
        if (m_system.onDraw)
            m_system.onDraw(call);
    }
    void present() override {}
    void read(std::span<std::byte> pixels, int, int) override { std::ranges::fill(pixels, std::byte(0)); }
    void setGamma(const GpuGamma&) override {}

private:
    // Returns what a real driver could not draw, or an empty text. Reads all indices and vertices of the
    // draw, so that the sanitizer sees reads beyond their ends.
    std::string findFault(const GpuSettings& settings, std::uint32_t changed, const GpuDraw& call) const
    {
        const GpuSettings::Stream& stream = settings.streams[0];
        const auto stride = std::size_t(call.vertices ? call.stride : stream.stride);
        std::span<const std::byte> vertices(static_cast<const std::byte*>(call.vertices),
                                            std::size_t(call.vertexCount) * stride);
        if (!call.vertices)
            vertices = contentsOf(stream.buffer);
        auto last = std::size_t((call.indexed ? 0 : call.first) + call.count - 1);
        if (call.indexed)
        {
            const auto count = std::size_t(call.count);
            std::span<const std::byte> indices(reinterpret_cast<const std::byte*>(call.indices), count * 2);
            if (!call.indices)
            {
                indices = contentsOf(settings.indices);
                if (const auto first = std::size_t(call.first); (first + count) * 2 <= indices.size())
                    indices = indices.subspan(first * 2, count * 2);
                else
                    return "indices behind the end of their buffer";
            }
            std::uint16_t largest = 0;
            for (std::size_t i = 0; i < count; ++i)
            {
                std::uint16_t index;
                std::memcpy(&index, &indices[i * 2], 2);
                largest = std::max(largest, index);
            }
            last = std::size_t(largest + (call.vertices ? 0 : settings.baseVertex));
        }
        if (stride == 0 || (last + 1) * stride > vertices.size())
            return "vertices behind the end of their buffer";
        const auto isFinite = [](const auto& rows)
        {
            const auto* const values = &rows[0][0];
            return std::all_of(values, values + sizeof rows / sizeof(float),
                               [](float value) { return std::isfinite(value); });
        };
        if (changed & kGpuVertexNumbers && !isFinite(settings.vertexConstants))
            return "a vertex constant that is no finite number";
        if (changed & kGpuScene && !std::ranges::all_of(settings.transforms, isFinite))
            return "a transform with a number that is not finite";
        return {};
    }

    std::span<const std::byte> contentsOf(GpuBuffer buffer) const
    {
        const auto found = m_buffers.find(std::uint32_t(buffer));
        return found == m_buffers.end() ? std::span<const std::byte>() : found->second;
    }

    void freeBuffers()
    {
        m_system.buffers -= int(m_buffers.size());
        m_buffers.clear();
    }

    FakeGpuSystem& m_system;
    std::uint32_t m_lastId = 0;
    std::unordered_map<std::uint32_t, std::vector<std::byte>> m_buffers;
};

} // namespace

FakeGpuSystem::FakeGpuSystem() : described(GPU_idealAdapter()) {}

std::unique_ptr<Gpu> FakeGpuSystem::open(const GpuSetup& setup)
{
    if (!opens)
    {
        problem = "it was told not to open";
        return nullptr;
    }
    auto driver = std::make_unique<FakeDriver>(*this);
    driver->reset(setup);
    return std::make_unique<Gpu>(std::move(driver), setup);
}
