#include "platform/gpu/fake.h"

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
    void draw(const GpuSettings&, std::uint32_t, const GpuDraw& call) override
    {
        if (m_system.onDraw)
            m_system.onDraw(call);
    }
    void present() override {}
    std::vector<std::byte> read(int width, int height) override
    {
        return std::vector<std::byte>(std::size_t(width) * std::size_t(height) * 4);
    }
    void setGamma(const GpuGamma&) override {}

private:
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
