// The graphics device on OpenGL 3.3. Before each draw it compares the settings with those that OpenGL was
// last given, and sends only the differences.

#include "platform/gpu/adapter.h"
#include "platform/gpu/buffers.h"
#include "platform/gpu/driver.h"
#include "platform/gpu/picture.h"
#include "platform/gpu/pipelines.h"
#include "platform/gpu/states.h"
#include "platform/gpu/textures.h"
#include "platform/window.h"

#include <epoxy/gl.h>

#include <SDL.h>

#include <algorithm>

namespace
{

// The vertex layout of the last draw.
struct Layout
{
    GpuVertexShader shader = GpuVertexShader::none;
    bool fromMemory = false;
    // Only for vertices from the caller's memory. A buffer's stride needs no place here, since
    // changing it sets kGpuInputs.
    int stride = 0;
    friend bool operator==(const Layout&, const Layout&) = default;
};

// Owns the OpenGL context and all objects in it. draw() relies on remembered state, so methods
// that may disturb that state call forget() first; the next draw then sends everything again.
class OpenGlDriver final : public GpuDriver
{
public:
    // The context must be current already, which SDL_GL_CreateContext() sees to.
    explicit OpenGlDriver(SDL_GLContext context) : m_context{context}
    {
        glGenVertexArrays(1, &m_vertexArray);
        GLint step = 0;
        // OpenGL accepts a uniform range only at a multiple of this step. With a step of 256, a
        // block of 300 bytes at 0 can be followed by the next at 512 at the earliest. If the query
        // yields nothing, 16 is used.
        glGetIntegerv(GL_UNIFORM_BUFFER_OFFSET_ALIGNMENT, &step);
        m_blockStep = std::size_t(std::max(step, 16));
    }
    ~OpenGlDriver() override { glDeleteVertexArrays(1, &m_vertexArray); }

    // No loss is ever reported, so with this driver the status tests in Gpu hold nothing back.
    GpuStatus status() override { return GpuStatus::ready; }
    bool reset(const GpuSetup& setup) override;

    GpuTexture makeTexture(GpuFormat format, int width, int height, int levels) override
    {
        forget();
        return m_textures.make(format, width, height, levels, problem);
    }
    void writeTexture(GpuTexture texture, int level, const GpuArea& area, std::span<const std::byte> pixels,
                      std::size_t pitch, std::span<const std::uint32_t> palette) override
    {
        forget();
        m_textures.write(texture, level, area, pixels, pitch, palette);
    }
    void freeTexture(GpuTexture texture) override
    {
        forget();
        m_textures.free(texture);
    }

    // The buffer calls need no forget(): a vertex pointer keeps the buffer that was bound when it
    // was set, and drawCorners() binds the index buffer at each indexed draw.
    GpuBuffer makeBuffer(std::size_t size) override { return m_buffers.make(size); }
    std::span<std::byte> lock(GpuBuffer buffer, std::size_t offset, std::size_t size, GpuLock mode) override
    {
        return m_buffers.lock(buffer, offset, size, mode);
    }
    void unlock(GpuBuffer buffer) override { m_buffers.unlock(buffer); }
    void freeBuffer(GpuBuffer buffer) override { m_buffers.free(buffer); }

    GpuVertexShader makeVertexShader(std::span<const GpuElement> elements, std::string_view body) override
    {
        forget();
        return m_pipelines.make(elements, body, problem);
    }
    GpuPixelShader makePixelShader(std::string_view body) override
    {
        forget();
        return m_pipelines.make(body, problem);
    }
    void freeShader(GpuVertexShader shader) override
    {
        forget();
        m_pipelines.free(shader);
    }
    void freeShader(GpuPixelShader shader) override
    {
        forget();
        m_pipelines.free(shader);
    }

    void clear(const GpuViewPort& viewPort, std::uint32_t what, std::uint32_t colour, float depth,
               std::uint32_t stencil) override
    {
        forget();
        m_picture.select();
        // OpenGL limits a clear by the scissor box, not by the view port, so both are set before
        // clearing.
        selectViewPort(viewPort);
        m_picture.clear(what, colour, depth, stencil);
    }
    void draw(const GpuSettings& settings, std::uint32_t changed, const GpuDraw& call) override;
    void present() override
    {
        forget();
        m_picture.show();
    }
    void read(std::span<std::byte> pixels, int width, int height) override
    {
        forget();
        m_picture.read(pixels, width, height);
    }
    void setGamma(const GpuGamma& gamma) override
    {
        forget();
        m_picture.setGamma(gamma);
    }

private:
    // Marks OpenGL's state as unknown, so that the next draw sends all settings.
    void forget()
    {
        // The remembered values below may stay stale, because draw() treats every setting as
        // changed while this is false.
        m_known = false;
        m_states.forget();
        m_pipelines.forget();
    }
    void selectViewPort(const GpuViewPort& viewPort);
    void selectTextures(const GpuSettings& settings);
    bool selectVertices(const GpuSettings& settings, const GpuDraw& call);
    void sendBlock(GpuBlock block, const void* data, std::size_t size);
    void sendNumbers(const GpuSettings& settings, std::uint32_t changed);
    void drawCorners(const GpuSettings& settings, const GpuDraw& call);

    struct Context // the first member, so that it is destroyed last
    {
        ~Context() { SDL_GL_DeleteContext(name); }
        SDL_GLContext name;
    } m_context;
    // Members are destroyed in reverse order, so these can still use the context when they go.
    GpuPicture m_picture;
    GpuStates m_states;
    GpuTextures m_textures;
    GpuBuffers m_buffers;
    GpuPipelines m_pipelines;
    // Rings for vertices and indices that a draw takes from the caller's memory; drawCorners()
    // fills them.
    GpuStream m_vertices{4 << 20}, m_indices{1 << 20};
    // A ring for each GpuBlock. They don't share one, because a ring that starts again loses its contents,
    // and only the block that is being sent would be written again.
    GpuStream m_blocks[3] = {GpuStream(1 << 20), GpuStream(1 << 20), GpuStream(1 << 20)};
    std::size_t m_blockStep;
    GLuint m_vertexArray = 0;

    bool m_known = false; // whether OpenGL's state still is what the following members say
    GLuint m_bound[kGpuStages] = {};
    std::uint32_t m_ambient = 0;
    // The block last sent, with which sendNumbers() compares the new one.
    GpuPixelBlock m_pixelBlock = {};
    Layout m_layout;
    bool m_canRead = false; // every buffer that the layout needs is there
};

bool OpenGlDriver::reset(const GpuSetup& setup)
{
    forget();
    // Has to precede the OpenGL calls below, which act on the current context.
    if (SDL_GL_MakeCurrent(setup.window->handle(), m_context.name) != 0)
    {
        problem = SDL_GetError();
        return false;
    }
    m_buffers.freeAll();
    // The flag becomes an interval of 1 or 0 refreshes. The result is not tested, so a refusal
    // doesn't make the reset fail.
    SDL_GL_SetSwapInterval(setup.waitForScreen);
    setup.window->setPictureSize({setup.width, setup.height});
    if (m_picture.make(setup))
        return true;
    problem = "there is no room for a picture of " + std::to_string(setup.width) + " x " +
              std::to_string(setup.height) + " pixels";
    return false;
}

void OpenGlDriver::selectViewPort(const GpuViewPort& viewPort)
{
    // The picture is drawn upside down, so the first row is the same for the view port and for OpenGL.
    glEnable(GL_SCISSOR_TEST);
    glViewport(viewPort.x, viewPort.y, viewPort.width, viewPort.height);
    glScissor(viewPort.x, viewPort.y, viewPort.width, viewPort.height);
    glDepthRange(viewPort.minDepth, viewPort.maxDepth);
}

void OpenGlDriver::selectTextures(const GpuSettings& settings)
{
    for (std::size_t stage = 0; stage < settings.stages.size(); ++stage)
    {
        const GLuint name = m_textures.nameOf(settings.stages[stage].texture);
        // m_bound counts only while the state is known; otherwise even an equal name is bound
        // again.
        if (m_known && m_bound[stage] == name)
            continue;
        m_bound[stage] = name;
        // Binding acts on the active unit, so the unit is chosen first. Stage n uses unit n.
        glActiveTexture(GLenum(GL_TEXTURE0 + stage));
        glBindTexture(GL_TEXTURE_2D, name);
    }
}

// Puts the data in a new place in the block's ring and points the binding of that number at it.
void OpenGlDriver::sendBlock(GpuBlock block, const void* data, std::size_t size)
{
    GpuStream& ring = m_blocks[block];
    const std::size_t place = ring.put(data, size, m_blockStep);
    glBindBufferRange(GL_UNIFORM_BUFFER, block, ring.name(), GLintptr(place), GLsizeiptr(size));
}

void OpenGlDriver::sendNumbers(const GpuSettings& settings, std::uint32_t changed)
{
    // The ambient colour is a state, so changing it sets kGpuStates and not kGpuScene. As it
    // triggers the scene block here, it has to be compared separately.
    if (changed & kGpuScene || settings[GpuState::ambient] != m_ambient)
    {
        m_ambient = settings[GpuState::ambient];
        selectViewPort(settings.viewPort);
        const GpuSceneBlock block = GPU_sceneBlock(settings);
        sendBlock(kGpuSceneBlock, &block, sizeof block);
    }
    // A changed state need not alter this block, so it is built and compared, and sent only if it
    // differs or OpenGL's state is unknown.
    if (changed & (kGpuStates | kGpuPixelNumbers))
        if (const GpuPixelBlock block = GPU_pixelBlock(settings); !m_known || block != m_pixelBlock)
        {
            m_pixelBlock = block;
            sendBlock(kGpuPixelBlock, &block, sizeof block);
        }
    // The whole array is sent even if one constant changed, because the block moves to a new place
    // each time.
    if (changed & kGpuVertexNumbers)
        sendBlock(kGpuConstantsBlock, settings.vertexConstants, sizeof settings.vertexConstants);
}

// Tells OpenGL where each input of the vertex shader lies. Returns false if one of the buffers was freed.
bool OpenGlDriver::selectVertices(const GpuSettings& settings, const GpuDraw& call)
{
    struct Kind
    {
        GLint size;
        GLenum type;
        bool normalised;
    };
    // Indexed by GpuElement::Type, so the order must match that enum. GL_BGRA with normalising
    // reads a colour 0xAARRGGBB from little-endian memory: 0xFF800000 gives a red of 128 / 255,
    // about 0.5, and an alpha of 1. The other integer kinds keep their whole values.
    static constexpr Kind kKinds[] = {{1, GL_FLOAT, false},
                                      {2, GL_FLOAT, false},
                                      {3, GL_FLOAT, false},
                                      {4, GL_FLOAT, false},
                                      {GL_BGRA, GL_UNSIGNED_BYTE, true},
                                      {4, GL_UNSIGNED_BYTE, false},
                                      {2, GL_SHORT, false},
                                      {4, GL_SHORT, false}};
    constexpr GLuint kInputs = 16, kColour = 5;
    std::uint32_t used = 0;
    for (const GpuElement& element : m_pipelines.elementsOf(settings.vertexShader))
    {
        const GpuSettings::Stream& stream = settings.streams[element.stream];
        // Only stream 0 can come from the caller's memory; the other streams still read their
        // buffers.
        const bool fromMemory = call.vertices && element.stream == 0;
        const GLuint name = fromMemory ? m_vertices.name() : m_buffers.nameOf(stream.buffer);
        if (!name)
            return false;
        const Kind& kind = kKinds[element.type];
        glBindBuffer(GL_ARRAY_BUFFER, name);
        glEnableVertexAttribArray(element.input);
        // With a buffer bound, the last argument is an offset in bytes. It covers only the place
        // within a vertex; the first vertex is given at the draw, so these pointers stay valid
        // while the ring moves on.
        glVertexAttribPointer(element.input, kind.size, kind.type, kind.normalised,
                              fromMemory ? call.stride : stream.stride,
                              reinterpret_cast<const void*>(std::uintptr_t(element.offset)));
        used |= 1u << element.input;
    }
    for (GLuint input = 0; input < kInputs; ++input)
        if (!(used >> input & 1))
        {
            const float value = input == kColour; // vertices without a colour are white
            // An array that an earlier shader enabled would still be read, so it is switched off.
            // The input then has one fixed value for all vertices: 0, 0, 0, 1, or all ones for
            // input 5.
            glDisableVertexAttribArray(input);
            glVertexAttrib4f(input, value, value, value, 1);
        }
    return true;
}

// Sends what changed and then draws. The pipeline comes first, since it is the step that can fail;
// m_known is set only after all the rest has been sent.
void OpenGlDriver::draw(const GpuSettings& settings, std::uint32_t changed, const GpuDraw& call)
{
    if (!m_known)
    {
        changed = ~0u;
        m_picture.select();
        glBindVertexArray(m_vertexArray);
    }
    // Gpu::issue() has already cleared its change bits, so after a failure only forget() makes the
    // next draw send them.
    if (changed & (kGpuStates | kGpuInputs) && !m_pipelines.select(settings, problem))
    {
        forget(); // the changed settings were not sent, so the next draw must send them
        return;
    }
    if (changed & kGpuStates)
    {
        m_states.send(settings, m_picture.hasAlpha());
        selectTextures(settings);
    }
    sendNumbers(settings, changed);
    const Layout layout = {settings.vertexShader, call.vertices != nullptr, call.stride};
    // Turning from buffers to the caller's memory changes no setting, so the layout is compared as
    // well as the change bits.
    if (changed & kGpuInputs || layout != m_layout)
    {
        m_layout = layout;
        m_canRead = selectVertices(settings, call);
    }
    m_known = true;
    // A missing buffer skips only the drawing. The settings were sent, and m_canRead stays false
    // until the inputs or the layout change.
    if (m_canRead)
        drawCorners(settings, call);
}

void OpenGlDriver::drawCorners(const GpuSettings& settings, const GpuDraw& call)
{
    // Gpu::issue() lets only the kinds 1 to 6 through, so the 0 in front is not used.
    static constexpr GLenum kPrimitives[] = {
        0, GL_POINTS, GL_LINES, GL_LINE_STRIP, GL_TRIANGLES, GL_TRIANGLE_STRIP, GL_TRIANGLE_FAN};
    const GLenum primitive = kPrimitives[std::uint32_t(call.primitive)];
    int firstVertex = call.indexed ? settings.baseVertex : call.first;
    if (call.vertices)
    {
        const auto stride = std::size_t(call.stride);
        // Aligning to the stride makes the division exact: at byte 4800 with a stride of 24, the
        // first vertex is 200.
        firstVertex =
            int(m_vertices.put(call.vertices, std::size_t(call.vertexCount) * stride, stride) / stride);
    }
    if (!call.indexed)
    {
        glDrawArrays(primitive, firstVertex, call.count);
        return;
    }
    // Indices have two bytes each, so first index 6 lies at byte 12. Indices from memory replace
    // this place with theirs in the ring.
    std::size_t place = std::size_t(call.first) * 2;
    if (call.indices)
        place = m_indices.put(call.indices, std::size_t(call.count) * 2, 2);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER,
                 call.indices ? m_indices.name() : m_buffers.nameOf(settings.indices));
    // OpenGL adds firstVertex to every index: index 3 with a first vertex of 200 reads vertex 203.
    glDrawElementsBaseVertex(primitive, call.count, GL_UNSIGNED_SHORT, reinterpret_cast<const void*>(place),
                             firstVertex);
}

class OpenGlSystem final : public GpuSystem
{
public:
    const GpuAdapter& adapter() override { return m_adapter; }
    std::unique_ptr<Gpu> open(const GpuSetup& setup) override
    {
        const SDL_GLContext context = SDL_GL_CreateContext(setup.window->handle());
        if (!context)
        {
            problem =
                std::string("this machine's graphics driver offers no OpenGL 3.3 (") + SDL_GetError() + ")";
            return nullptr;
        }
        // From here on the driver owns the context, so it is deleted on the failing path too.
        auto driver = std::make_unique<OpenGlDriver>(context);
        // Must succeed before the Gpu is made, whose constructor takes the driver as set up.
        if (driver->reset(setup))
            return std::make_unique<Gpu>(std::move(driver), setup);
        // Copied now, because the driver and its text are gone after the return.
        problem = driver->problem;
        return nullptr;
    }

private:
    const GpuAdapter m_adapter = GPU_idealAdapter();
};

} // namespace

// Creates no context yet, so a machine without OpenGL 3.3 shows only when open() is called.
std::unique_ptr<GpuSystem> GPU_openSystem()
{
    return std::make_unique<OpenGlSystem>();
}
