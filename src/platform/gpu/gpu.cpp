/*
 * Holds all drawing settings in memory and gives them to a driver only when something is drawn. A
 * setter compares the new value with the stored one; if they differ, it stores the value and sets
 * a bit in m_changed. Every draw method ends in issue(), which passes the whole settings with
 * those bits to the driver and then clears the bits. Calls for textures, buffers and shaders go
 * straight to the driver, but a free method first takes the object out of the settings, so that no
 * later draw names it.
 */
#include "platform/gpu/gpu.h"

#include "platform/gpu/driver.h"

#include <algorithm>
#include <cstring>

GpuSettings::GpuSettings()
{
    // The cast converts numbers by value, so a float must come in as its bits: a plain 1.0f would
    // be stored as the integer 1.
    const auto set = [&](GpuState state, auto value) { states[std::size_t(state)] = std::uint32_t(value); };
    // States that are not named below start at 0.
    states.fill(0);
    set(GpuState::depthEnable, 1);
    set(GpuState::depthWrite, 1);
    set(GpuState::depthCompare, GpuCompare::lessOrEqual);
    set(GpuState::alphaCompare, GpuCompare::always);
    set(GpuState::sourceBlend, GpuBlend::one);
    set(GpuState::destinationBlend, GpuBlend::zero);
    set(GpuState::blendOperation, GpuBlendOperation::add);
    set(GpuState::cull, GpuCull::anticlockwise);
    set(GpuState::fill, GpuFill::solid);
    set(GpuState::shade, GpuShade::smooth);
    set(GpuState::colourWrite, 15);
    for (const GpuState state : {GpuState::stencilFail, GpuState::stencilDepthFail, GpuState::stencilPass})
        set(state, GpuStencil::keep);
    set(GpuState::stencilCompare, GpuCompare::always);
    set(GpuState::stencilMask, ~0u);
    set(GpuState::stencilWriteMask, ~0u);
    set(GpuState::fogEnd, std::bit_cast<std::uint32_t>(1.0f));
    set(GpuState::fogDensity, std::bit_cast<std::uint32_t>(1.0f));
    set(GpuState::lighting, 1);
    set(GpuState::textureFactor, ~0u);

    for (std::size_t i = 0; i < stages.size(); ++i)
    {
        const auto setStage = [&](GpuStageState state, auto value)
        { stages[i].states[std::size_t(state)] = std::uint32_t(value); };
        stages[i].states.fill(0);
        // Only stage 0 works at first, multiplying its texture by the current colour; the later
        // stages are disabled.
        setStage(GpuStageState::colourOperation, i ? GpuOperation::disable : GpuOperation::modulate);
        setStage(GpuStageState::alphaOperation, i ? GpuOperation::disable : GpuOperation::first);
        for (const GpuStageState argument :
             {GpuStageState::colourArgument0, GpuStageState::colourArgument2, GpuStageState::alphaArgument0,
              GpuStageState::alphaArgument2, GpuStageState::result})
            setStage(argument, GpuArgument::current);
        setStage(GpuStageState::colourArgument1, GpuArgument::texture);
        setStage(GpuStageState::alphaArgument1, GpuArgument::texture);
        // Stage 3 starts with 3, for example. Besides this, only the two operations differ between
        // the stages.
        setStage(GpuStageState::coordinates, i);
        for (const GpuStageState address :
             {GpuStageState::addressU, GpuStageState::addressV, GpuStageState::addressW})
            setStage(address, GpuAddress::wrap);
        setStage(GpuStageState::anisotropy, 1);
        setStage(GpuStageState::magnify, GpuFilter::point);
        setStage(GpuStageState::minify, GpuFilter::point);
    }
    // The comparison yields 1 on the diagonal and 0 elsewhere, so each transform starts as the
    // identity.
    for (auto& matrix : transforms)
        for (int row = 0; row < 4; ++row)
            for (int column = 0; column < 4; ++column)
                matrix[row][column] = row == column;
}

// The driver must have been reset with the same setup before, since nothing here does it.
// m_changed starts with all bits set, so the first draw sends everything.
Gpu::Gpu(std::unique_ptr<GpuDriver> driver, const GpuSetup& setup)
    : m_driver(std::move(driver)), m_setup(setup)
{
    setViewPort({0, 0, setup.width, setup.height, 0, 1});
}

// Defined here because the header only declares GpuDriver, and unique_ptr needs the whole type to
// delete it.
Gpu::~Gpu() = default;

GpuStatus Gpu::status() const
{
    return m_driver->status();
}

bool Gpu::reset(const GpuSetup& setup)
{
    // The driver goes first: if it fails, the setup and settings kept here stay as they were.
    if (!m_driver->reset(setup))
        return false;
    m_setup = setup;
    m_settings = {};
    // The line above replaces the settings without change(), so every bit must be set by hand.
    m_changed = ~0u;
    setViewPort({0, 0, setup.width, setup.height, 0, 1});
    ++m_counts.resets;
    return true;
}

std::string Gpu::takeProblem()
{
    return std::exchange(m_driver->problem, {});
}

// Copies the bytes and returns whether any of them differed.
static bool update(void* to, const void* from, std::size_t size)
{
    // Compares bytes, not numbers: -0.0f differs from 0.0f, while a NaN with the same bits counts
    // as equal.
    if (std::memcmp(to, from, size) == 0)
        return false;
    std::memcpy(to, from, size);
    return true;
}

// Does the bookkeeping of change() for arrays, which update() has already compared and copied.
void Gpu::note(GpuChange what)
{
    m_changed |= what;
    ++m_counts.changes;
}

void Gpu::setTransform(GpuTransform which, const float (&matrix)[4][4])
{
    // `matrix` is a reference to an array, so sizeof gives all 64 bytes and not the size of a
    // pointer.
    if (update(m_settings.transforms[std::size_t(which)], matrix, sizeof matrix))
        note(kGpuScene);
}

void Gpu::setVertexConstants(int first, const float* values, int count)
{
    // Cuts off what would pass the end: with first two below the limit and a count of 5, two
    // constants are written.
    count = std::min(count, kGpuVertexConstants - first);
    // A negative `first` passes the cut above, so it is tested before it is used as an index. One
    // constant is four floats, 16 bytes.
    if (first >= 0 && count > 0 && update(m_settings.vertexConstants[first], values, std::size_t(count) * 16))
        note(kGpuVertexNumbers);
}

void Gpu::setPixelConstants(int first, const float* values, int count)
{
    // The same limits as for vertex constants, but with a change bit of its own, so the driver can
    // leave the other block alone.
    count = std::min(count, kGpuPixelConstants - first);
    if (first >= 0 && count > 0 && update(m_settings.pixelConstants[first], values, std::size_t(count) * 16))
        note(kGpuPixelNumbers);
}

void Gpu::setIndices(GpuBuffer buffer, int baseVertex)
{
    change(m_settings.indices, buffer, kGpuInputs);
    change(m_settings.baseVertex, baseVertex, kGpuInputs);
}

GpuTexture Gpu::makeTexture(GpuFormat format, int width, int height, int levels)
{
    return m_driver->makeTexture(format, width, height, levels);
}

void Gpu::writeTexture(GpuTexture texture, int level, const GpuArea& area, std::span<const std::byte> pixels,
                       std::size_t pitch, std::span<const std::uint32_t> palette)
{
    m_driver->writeTexture(texture, level, area, pixels, pitch, palette);
}

void Gpu::freeTexture(GpuTexture texture)
{
    // Going through setTexture() also marks the change, so the next draw binds something else in
    // these stages.
    for (int stage = 0; stage < kGpuStages; ++stage)
        if (m_settings.stages[stage].texture == texture)
            setTexture(stage, GpuTexture::none);
    m_driver->freeTexture(texture);
}

GpuBuffer Gpu::makeBuffer(std::size_t size)
{
    return m_driver->makeBuffer(size);
}

std::span<std::byte> Gpu::lock(GpuBuffer buffer, std::size_t offset, std::size_t size, GpuLock mode)
{
    return m_driver->lock(buffer, offset, size, mode);
}

void Gpu::unlock(GpuBuffer buffer)
{
    m_driver->unlock(buffer);
}

void Gpu::freeBuffer(GpuBuffer buffer)
{
    // One buffer may serve several streams and the indices too, so all of them are searched.
    for (int stream = 0; stream < kGpuStreams; ++stream)
        if (m_settings.streams[stream].buffer == buffer)
            setStream(stream, GpuBuffer::none, 0);
    if (m_settings.indices == buffer)
        setIndices(GpuBuffer::none, 0);
    m_driver->freeBuffer(buffer);
}

GpuVertexShader Gpu::makeVertexShader(std::span<const GpuElement> elements, std::string_view body)
{
    return m_driver->makeVertexShader(elements, body);
}

GpuPixelShader Gpu::makePixelShader(std::string_view body)
{
    return m_driver->makePixelShader(body);
}

void Gpu::freeShader(GpuVertexShader shader)
{
    // Without a vertex shader, issue() drops every draw until another one is set.
    if (m_settings.vertexShader == shader)
        setVertexShader(GpuVertexShader::none);
    m_driver->freeShader(shader);
}

void Gpu::freeShader(GpuPixelShader shader)
{
    // Drawing goes on without a pixel shader; the texture stages take over.
    if (m_settings.pixelShader == shader)
        setPixelShader(GpuPixelShader::none);
    m_driver->freeShader(shader);
}

void Gpu::clear(std::uint32_t what, std::uint32_t colour, float depth, std::uint32_t stencil)
{
    if (status() != GpuStatus::ready)
        return;
    m_driver->clear(m_settings.viewPort, what, colour, depth, stencil);
    ++m_counts.clears;
}

void Gpu::issue(GpuDraw call, int primitives)
{
    const auto [each, lost] = GPU_primitiveRule(call.primitive);
    const std::uint32_t kind = std::uint32_t(call.primitive);
    // Must come before m_changed is cleared, so that a refused draw leaves its bits for the next
    // one. The kinds 1 to 6 are also the valid places in the driver's table of primitives.
    if (primitives <= 0 || kind < 1 || kind > 6 || m_settings.vertexShader == GpuVertexShader::none ||
        m_settings.viewPort.width <= 0 || m_settings.viewPort.height <= 0 || status() != GpuStatus::ready)
        return;
    // Turns primitives into corners: with each = 1 and lost = 2, as a triangle strip needs, 10
    // primitives take 12 corners.
    call.count = primitives * each + lost;
    m_driver->draw(m_settings, std::exchange(m_changed, 0), call);
    ++m_counts.draws;
}

void Gpu::draw(GpuPrimitive primitive, int firstVertex, int primitives)
{
    issue({.primitive = primitive, .first = firstVertex}, primitives);
}

void Gpu::drawIndexed(GpuPrimitive primitive, int firstIndex, int primitives)
{
    if (m_settings.indices != GpuBuffer::none)
        issue({.primitive = primitive, .first = firstIndex, .indexed = true}, primitives);
}

void Gpu::drawData(GpuPrimitive primitive, int primitives, const void* vertices, int stride)
{
    // issue() works out the corners again, but the driver also needs vertexCount to know how many
    // bytes to copy.
    const auto [each, lost] = GPU_primitiveRule(primitive);
    issue({.primitive = primitive,
           .vertices = vertices,
           .vertexCount = primitives * each + lost,
           .stride = stride},
          primitives);
    // Happens even if issue() refused the draw.
    setStream(0, GpuBuffer::none, 0);
}

// The caller gives vertexCount, because it can't be derived from the number of primitives when
// indices share vertices. The indices count from the start of `vertices`; the base vertex in the
// settings is not used.
void Gpu::drawIndexedData(GpuPrimitive primitive, int primitives, const void* vertices, int vertexCount,
                          int stride, const std::uint16_t* indices)
{
    issue({.primitive = primitive,
           .indexed = true,
           .vertices = vertices,
           .vertexCount = vertexCount,
           .stride = stride,
           .indices = indices},
          primitives);
    setStream(0, GpuBuffer::none, 0);
    setIndices(GpuBuffer::none, 0);
}

GpuStatus Gpu::present()
{
    // The state from before the picture is shown is what the caller gets, and only a ready device
    // shows and counts it.
    const GpuStatus now = status();
    if (now == GpuStatus::ready)
    {
        m_driver->present();
        ++m_counts.presents;
    }
    return now;
}

bool Gpu::read(std::span<std::byte> pixels, int width, int height)
{
    // On failure `pixels` is left untouched.
    if (status() != GpuStatus::ready)
        return false;
    m_driver->read(pixels, width, height);
    return true;
}

void Gpu::setGamma(const GpuGamma& gamma)
{
    m_driver->setGamma(gamma);
}
