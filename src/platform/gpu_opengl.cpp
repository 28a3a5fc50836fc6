// The graphics device on OpenGL 3.3. By the time something is drawn it compares what the settings say with
// what it told OpenGL last; nothing is sent twice.

#include "platform/gpu_adapter.h"
#include "platform/gpu_driver.h"
#include "platform/gpu_picture.h"
#include "platform/gpu_programs.h"
#include "platform/gpu_shader.h"
#include "platform/gpu_states.h"
#include "platform/gpu_texels.h"
#include "platform/window.h"

#include <epoxy/gl.h>

#include <SDL.h>

#include <algorithm>
#include <cstring>
#include <unordered_map>

namespace
{

// Room for data of one draw. Older draws may still read theirs, so it is filled from front to end and then
// begun anew.
class Stream
{
public:
    // Only the name is made here. The storage comes with the first put(), which finds m_next at 0.
    explicit Stream(GLsizeiptr size) : m_size(size) { glGenBuffers(1, &m_name); }
    ~Stream() { glDeleteBuffers(1, &m_name); }
    Stream(const Stream&) = delete;
    Stream& operator=(const Stream&) = delete;

    // Returns where it lies: at a multiple of `step`.
    GLintptr put(const void* data, std::size_t size, std::size_t step)
    {
        const auto length = GLsizeiptr(size);
        // Rounds up to a multiple of the step, which needn't be a power of two: with m_next at 100
        // and a step of 24, (100 + 23) / 24 * 24 is 120. The step must not be 0.
        GLintptr place = (m_next + GLintptr(step) - 1) / GLintptr(step) * GLintptr(step);
        // This target is neither part of the vertex array nor read by draws, so filling a buffer
        // through it leaves the bindings for drawing alone.
        glBindBuffer(GL_COPY_WRITE_BUFFER, m_name);
        // Allocating under the same name gives fresh storage, while OpenGL keeps the old one until
        // the draws that read it are done. Data longer than the whole buffer enlarges it for good.
        if (m_next == 0 || place + length > m_size)
        {
            m_size = std::max(m_size, length);
            glBufferData(GL_COPY_WRITE_BUFFER, m_size, nullptr, GL_STREAM_DRAW);
            place = 0;
        }
        // Unsynchronised means that OpenGL doesn't wait for earlier draws. That holds because the
        // range from `place` on hasn't been given out since the storage was last allocated;
        // reusing an earlier range would change vertices under a pending draw.
        void* room =
            glMapBufferRange(GL_COPY_WRITE_BUFFER, place, length,
                             GL_MAP_WRITE_BIT | GL_MAP_UNSYNCHRONIZED_BIT | GL_MAP_INVALIDATE_RANGE_BIT);
        if (room)
            std::memcpy(room, data, size);
        glUnmapBuffer(GL_COPY_WRITE_BUFFER);
        m_next = place + length;
        return place;
    }
    GLuint name() const { return m_name; }

private:
    GLuint m_name = 0;
    GLsizeiptr m_size, m_next = 0;
};

// The name belongs to the driver, which deletes it; the description comes from GPU_texelsOf and is
// merely pointed to.
struct Texture
{
    GLuint name;
    const GpuTexels* texels;
};

// What the vertex attributes were last set up from. As long as it stays equal and no inputs are
// reported as changed, draw() leaves the attributes alone.
struct Layout
{
    GpuVertexShader shader;
    // The vertices come with the call itself and lie in m_vertices, instead of in the buffer of
    // stream 0.
    bool fromMemory;
    int stride;
    friend bool operator==(const Layout&, const Layout&) = default;
};

// The size is kept so that lock() can check a range without asking OpenGL.
struct Buffer
{
    GLuint name;
    std::size_t size;
};

// Just the source: a body is linked anew for each pipeline that uses it, so there is no OpenGL
// object to keep here.
struct VertexProgram
{
    std::vector<GpuElement> elements;
    std::string body;
};

// The values are binding points for uniform buffers. selectProgram() ties a program's blocks to
// them and sendBlock() puts the data there, so both must use the same ones.
enum Block : GLuint
{
    kScene,
    kPixel,
    kConstants
};

// Indexed by the number of the call's primitive, so the order must follow that enumeration. The
// first entry just shifts the others to begin at 1.
constexpr GLenum kPrimitives[] = {
    0, GL_POINTS, GL_LINES, GL_LINE_STRIP, GL_TRIANGLES, GL_TRIANGLE_STRIP, GL_TRIANGLE_FAN};
// The fixed function's vertices.
std::vector<GpuElement> elementsOf(std::uint32_t format)
{
    // The parts are added in the order in which they lie in a vertex, and the offset grows with
    // each one present. Position, diffuse colour and one set of coordinates give offsets 0, 12 and
    // 16. Changing the order of the calls below would move the parts.
    std::vector<GpuElement> elements;
    std::uint16_t offset = 0;
    const auto add = [&](std::uint32_t flag, std::uint8_t input, GpuElement::Type type, int size)
    {
        // All bits of a flag must be set. A flag of 0 passes always, which the coordinates below
        // use.
        if ((format & flag) != flag)
            return;
        elements.push_back({0, input, type, offset});
        offset = std::uint16_t(offset + size);
    };
    add(GpuVertexFormat::kPosition, 0, GpuElement::float3, 12);
    add(GpuVertexFormat::kScreenPosition, 0, GpuElement::float4, 16);
    add(GpuVertexFormat::kNormal, 3, GpuElement::float3, 12);
    add(GpuVertexFormat::kDiffuse, 5, GpuElement::colour, 4);
    add(GpuVertexFormat::kSpecular, 6, GpuElement::colour, 4);
    // Bits 8 to 11 count the sets of coordinates: 0x200 gives two, for inputs 7 and 8.
    for (std::uint32_t set = 0; set < (format >> 8 & 15); ++set)
        add(0, std::uint8_t(7 + set), GpuElement::float2, 8);
    return elements;
}

// Owns the OpenGL context and all that is made in it. Callers hold numbers, which the maps turn
// into OpenGL's names; a number that isn't found is mostly treated as nothing there. draw() skips
// what hasn't changed, so a method that alters bindings or masks behind its back has to call
// forget(). reset() must succeed before the first draw, as it makes the picture that is drawn
// into.
class OpenGlDriver final : public GpuDriver
{
public:
    // The context must be current already: the three streams call OpenGL while the members are
    // being constructed, before this body runs.
    explicit OpenGlDriver(SDL_GLContext context) : m_context{context}
    {
        // The core profile doesn't draw without a vertex array. One serves for all layouts; draw()
        // binds it.
        glGenVertexArrays(1, &m_vertexArray);
        GLint step = 0;
        glGetIntegerv(GL_UNIFORM_BUFFER_OFFSET_ALIGNMENT, &step);
        // Uniform data may be bound only at multiples of this step. The minimum of 16 also covers
        // a query that leaves 0.
        m_blockStep = std::size_t(std::max(step, 16));

        // A single white texel stands in at stages without a texture, see selectTextures(). It
        // lies in m_textures like the others, so the destructor deletes it with them.
        constexpr std::uint32_t kWhite = ~0u;
        const GpuTexture white = makeTexture(GpuFormat::a8r8g8b8, 1, 1, 1);
        writeTexture(white, 0, {0, 0, 1, 1}, std::as_bytes(std::span(&kWhite, 1)), 4, {});
        m_white = m_textures.at(white).name;
    }

    ~OpenGlDriver() override
    {
        // The names in the maps have to be deleted by hand. The streams and the picture follow
        // after this body, and the context goes last.
        for (const auto& [id, texture] : m_textures)
            glDeleteTextures(1, &texture.name);
        freeBuffers();
        for (const auto& [pipeline, program] : m_programs)
            glDeleteProgram(program);
        glDeleteVertexArrays(1, &m_vertexArray);
    }

    GpuStatus status() override { return GpuStatus::ready; }

    bool reset(const GpuSetup& setup) override
    {
        // Buffers don't survive a reset, textures and shaders do. With a number from before,
        // lock() returns an empty span and draw() draws nothing from it.
        freeBuffers();
        forget();
        // SDL returns 0 on success.
        if (SDL_GL_MakeCurrent(setup.window->handle(), m_context.name) != 0)
        {
            problem = SDL_GetError();
            return false;
        }
        SDL_GL_SetSwapInterval(setup.waitForScreen);
        setup.window->setPictureSize({setup.width, setup.height});
        if (m_picture.make(setup))
            return true;
        problem = "no memory for a picture of " + std::to_string(setup.width) + " x " +
                  std::to_string(setup.height);
        return false;
    }

    GpuTexture makeTexture(GpuFormat format, int width, int height, int levels) override;
    void writeTexture(GpuTexture texture, int level, const GpuArea& area, std::span<const std::byte> pixels,
                      std::size_t pitch, std::span<const std::uint32_t> palette) override;
    void freeTexture(GpuTexture texture) override
    {
        // Takes the entry out and returns it in one search; for an unknown number the handle is
        // empty and nothing happens.
        if (const auto found = m_textures.extract(texture))
            glDeleteTextures(1, &found.mapped().name);
    }

    GpuBuffer makeBuffer(std::size_t size, bool) override
    {
        Buffer buffer = {0, size};
        glGenBuffers(1, &buffer.name);
        glBindBuffer(GL_COPY_WRITE_BUFFER, buffer.name);
        glBufferData(GL_COPY_WRITE_BUFFER, GLsizeiptr(size), nullptr, GL_DYNAMIC_DRAW);
        // Textures, buffers and shaders share this counter. It is raised before use, so numbers
        // begin at 1.
        const auto id = GpuBuffer(++m_lastId);
        m_buffers.emplace(id, buffer);
        return id;
    }
    std::span<std::byte> lock(GpuBuffer buffer, std::size_t offset, std::size_t size, GpuLock mode) override;
    void unlock(GpuBuffer buffer) override
    {
        if (const auto found = m_buffers.find(buffer); found != m_buffers.end())
        {
            // Bound again because other calls between lock() and unlock() may have used this
            // target for a different buffer.
            glBindBuffer(GL_COPY_WRITE_BUFFER, found->second.name);
            glUnmapBuffer(GL_COPY_WRITE_BUFFER);
        }
    }
    void freeBuffer(GpuBuffer buffer) override
    {
        if (const auto found = m_buffers.extract(buffer))
            glDeleteBuffers(1, &found.mapped().name);
    }

    GpuVertexShader makeVertexShader(std::span<const GpuElement> elements, std::string_view body) override;
    GpuPixelShader makePixelShader(std::string_view body) override;
    void freeShader(GpuVertexShader shader) override
    {
        // The source goes first, then the linked programs that contain it. They would otherwise
        // stay in m_programs with nothing left to ask for them.
        m_vertexPrograms.erase(std::uint32_t(shader));
        freePrograms([&](const GpuPipeline& pipeline)
                     { return pipeline.vertexShader == std::uint32_t(shader); });
    }
    void freeShader(GpuPixelShader shader) override
    {
        m_pixelPrograms.erase(std::uint32_t(shader));
        freePrograms([&](const GpuPipeline& pipeline)
                     { return pipeline.pixelShader == std::uint32_t(shader); });
    }

    void clear(const GpuViewPort& viewPort, std::uint32_t what, std::uint32_t colour, float depth,
               std::uint32_t stencil) override;
    void draw(const GpuSettings& settings, std::uint32_t changed, const GpuDraw& call) override;
    void present() override
    {
        // Showing the picture may change OpenGL's state without telling this class, so the next
        // draw sends everything again.
        m_picture.show();
        forget();
    }
    std::vector<std::byte> read() override { return m_picture.read(); }
    void setGamma(const GpuGamma& gamma) override
    {
        m_picture.setGamma(gamma);
        forget();
    }

private:
    // Makes the next draw() take everything as changed. Calling it too often costs time; leaving
    // it out after a change of bindings or masks lets a draw run with the wrong ones.
    void forget()
    {
        m_known = false;
        m_states.forget();
    }
    void freeBuffers()
    {
        for (const auto& [id, buffer] : m_buffers)
            glDeleteBuffers(1, &buffer.name);
        m_buffers.clear();
    }
    template<class Test>
    void freePrograms(Test isGone)
    {
        // The deletion happens inside the test, which is called once for each entry.
        std::erase_if(m_programs,
                      [&](const auto& entry)
                      {
                          if (!isGone(entry.first))
                              return false;
                          glDeleteProgram(entry.second);
                          return true;
                      });
        // m_pipeline may name a program that was just deleted, and selectProgram() would go on
        // using it.
        forget();
    }
    GLuint nameOf(GpuBuffer buffer) const
    {
        // 0 is no buffer's name in OpenGL; selectVertices() and draw() take it as a reason not to
        // draw.
        const auto found = m_buffers.find(buffer);
        return found == m_buffers.end() ? 0 : found->second.name;
    }
    void selectViewPort(const GpuViewPort& viewPort);
    bool selectProgram(const GpuSettings& settings);
    void selectTextures(const GpuSettings& settings);
    void sendBlock(Block block, const void* data, std::size_t size);
    bool selectVertices(const GpuSettings& settings, const GpuDraw& call);

    // Members are destroyed in reverse order, so being declared first keeps the context alive
    // while the streams below delete their buffers.
    struct Context // the last thing to go
    {
        ~Context() { SDL_GL_DeleteContext(name); }
        SDL_GLContext name;
    } m_context;
    GpuPicture m_picture;
    GpuStates m_states;
    std::uint32_t m_lastId = 0;
    std::unordered_map<GpuTexture, Texture> m_textures;
    std::unordered_map<GpuBuffer, Buffer> m_buffers;
    std::unordered_map<std::uint32_t, VertexProgram> m_vertexPrograms;
    std::unordered_map<std::uint32_t, std::string> m_pixelPrograms;
    // One linked program for each pipeline met so far. A 0 records that linking failed.
    std::unordered_map<GpuPipeline, GLuint, GpuPipelineHash> m_programs;
    // 4 MiB for vertices, 1 MiB each for indices and for uniform data. These are starting sizes,
    // not limits.
    Stream m_vertices{4 << 20}, m_indices{1 << 20}, m_numbers{1 << 20};
    std::size_t m_blockStep = 256;
    GLuint m_white = 0, m_vertexArray = 0;

    // What OpenGL was told last, where it still holds.
    bool m_known = false;
    GpuPipeline m_pipeline;
    GLuint m_program = 0;
    GpuPixelBlock m_pixelBlock = {};
    GLuint m_bound[kGpuStages] = {};
    std::uint32_t m_ambient = 0;
    Layout m_layout = {};
    bool m_canRead = false; // every buffer that the layout needs is there
};

GpuTexture OpenGlDriver::makeTexture(GpuFormat format, int width, int height, int levels)
{
    const GpuTexels* texels = GPU_texelsOf(format);
    // Null texels mean a format that has no counterpart here.
    GLint largest = 0;
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &largest);
    if (!texels || width < 1 || height < 1 || width > largest || height > largest)
    {
        problem = "no texture of format " + std::to_string(std::uint32_t(format)) + " has " +
                  std::to_string(width) + " x " + std::to_string(height) + " texels here";
        return GpuTexture::none;
    }
    // The full chain down to 1 x 1: for 256 x 64 the bit width of 256 is 9, so there are levels 0
    // to 8. A request for 0 levels gets one, and a request for too many gets the full chain.
    const int most = std::bit_width(unsigned(std::max(width, height)));
    levels = std::clamp(levels, 1, most);

    Texture texture = {0, texels};
    glGenTextures(1, &texture.name);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, texture.name);
    for (int level = 0; level < levels; ++level)
    {
        // The shorter side reaches 1 first and stays there: 8 x 2 becomes 2 x 1 at level 2, not 2
        // x 0.
        const int w = std::max(width >> level, 1), h = std::max(height >> level, 1);
        // Packed formats store blocks of 4 x 4 texels, and a started block counts in full. 10 x 6
        // texels take 3 x 2 blocks, which is 48 bytes at 8 bytes a block.
        if (texels->packed)
            glCompressedTexImage2D(GL_TEXTURE_2D, level, texels->inside, w, h, 0,
                                   (w + 3) / 4 * ((h + 3) / 4) * texels->bytes, nullptr);
        else
            glTexImage2D(GL_TEXTURE_2D, level, GLint(texels->inside), w, h, 0, texels->layout, texels->type,
                         nullptr);
    }
    // OpenGL otherwise expects levels down to 1 x 1 and treats a shorter chain as incomplete when
    // it filters between levels.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, levels - 1);
    // Four letters tell which stored channel the shader sees as red, green, blue and alpha; a
    // character other than R, G, B or A makes that channel read as 1. This lets formats with fewer
    // or reordered channels share the same shaders.
    GLint channels[4];
    for (int i = 0; i < 4; ++i)
    {
        const char source = texels->channels[i];
        channels[i] = source == 'R'   ? GL_RED
                      : source == 'G' ? GL_GREEN
                      : source == 'B' ? GL_BLUE
                      : source == 'A' ? GL_ALPHA
                                      : GL_ONE;
    }
    glTexParameteriv(GL_TEXTURE_2D, GL_TEXTURE_SWIZZLE_RGBA, channels);
    const auto id = GpuTexture(++m_lastId);
    m_textures.emplace(id, texture);
    // Texture unit 0 now holds this texture, whatever m_bound says.
    forget();
    return id;
}

void OpenGlDriver::writeTexture(GpuTexture id, int level, const GpuArea& area,
                                std::span<const std::byte> pixels, std::size_t pitch,
                                std::span<const std::uint32_t> palette)
{
    const auto found = m_textures.find(id);
    if (found == m_textures.end())
        return;
    const GpuTexels& texels = *found->second.texels;
    // From here on, columns and rows count blocks for packed formats and single texels otherwise:
    // an area 5 texels wide has 2 columns of blocks.
    const int step = texels.packed ? 4 : 1;
    const auto columns = std::size_t((area.width + step - 1) / step),
               rows = std::size_t((area.height + step - 1) / step);
    const std::size_t size = columns * std::size_t(texels.bytes);
    // The last row needs no gap after it: 4 rows of 20 bytes at a pitch of 32 need 3 * 32 + 20 =
    // 116 bytes. Testing for no rows first keeps rows - 1 from wrapping around.
    if (!rows || !columns || pixels.size() < (rows - 1) * pitch + size)
        return;

    // Row by row, without the gaps, and with a palette's colours in place of its numbers.
    std::vector<std::byte> texture(rows * size);
    for (std::size_t row = 0; row < rows; ++row)
        std::memcpy(&texture[row * size], &pixels[row * pitch], size);
    // Each byte is a number in the palette and becomes a 32-bit colour, so the data grows
    // fourfold. A number beyond the palette's end gives 0.
    if (texels.format == GpuFormat::p8)
    {
        std::vector<std::byte> colours(texture.size() * 4);
        for (std::size_t i = 0; i < texture.size(); ++i)
        {
            const auto entry = std::size_t(texture[i]);
            const std::uint32_t colour = entry < palette.size() ? palette[entry] : 0;
            std::memcpy(&colours[i * 4], &colour, 4);
        }
        texture = std::move(colours);
    }

    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, found->second.name);
    // The rows were joined without gaps. With OpenGL's default of 4, a row of 3 bytes would be
    // read as if a fourth followed.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    if (texels.packed)
        glCompressedTexSubImage2D(GL_TEXTURE_2D, level, area.x, area.y, area.width, area.height,
                                  texels.inside, GLsizei(texture.size()), texture.data());
    else
        glTexSubImage2D(GL_TEXTURE_2D, level, area.x, area.y, area.width, area.height, texels.layout,
                        texels.type, texture.data());
    forget();
}

std::span<std::byte> OpenGlDriver::lock(GpuBuffer id, std::size_t offset, std::size_t size, GpuLock mode)
{
    const auto found = m_buffers.find(id);
    // Subtracting after the offset has been checked avoids offset + size, which could wrap around
    // and pass. An empty range is turned away because OpenGL doesn't map one.
    if (found == m_buffers.end() || offset > found->second.size || size > found->second.size - offset ||
        !size)
        return {};
    // `keep` also maps for reading, which can't be combined with the invalidating flags, and
    // OpenGL may have to wait for draws. `discard` gives up the whole old content, so there is
    // nothing to wait for. The remaining mode doesn't wait either, and leaves it to the caller not
    // to touch what pending draws read.
    GLbitfield access = GL_MAP_WRITE_BIT;
    if (mode == GpuLock::keep)
        access |= GL_MAP_READ_BIT;
    else
        access |= mode == GpuLock::discard ? GL_MAP_INVALIDATE_BUFFER_BIT
                                           : GL_MAP_INVALIDATE_RANGE_BIT | GL_MAP_UNSYNCHRONIZED_BIT;
    glBindBuffer(GL_COPY_WRITE_BUFFER, found->second.name);
    void* room = glMapBufferRange(GL_COPY_WRITE_BUFFER, GLintptr(offset), GLsizeiptr(size), access);
    // A mapping that failed gives an empty span, like a range that was refused.
    return {static_cast<std::byte*>(room), room ? size : 0};
}

GpuVertexShader OpenGlDriver::makeVertexShader(std::span<const GpuElement> elements, std::string_view body)
{
    // Odd, as formats are not. Tried with the plainest pixels, so that a fault shows now.
    const std::uint32_t id = ++m_lastId * 2 + 1;
    // The number shares a field with vertex formats, hence the doubling: a counter that rises to 6
    // gives 13. selectVertices() tells the two apart by looking for the number in
    // m_vertexPrograms.
    GpuPipeline pipeline;
    pipeline.vertexShader = id;
    const GLuint program = GPU_link(GPU_vertexText(pipeline, body), GPU_pixelText(pipeline, ""), problem);
    if (!program)
        return GpuVertexShader::none;
    // The program was only a test. selectProgram() links the body again for the pipelines that it
    // is really drawn with.
    glDeleteProgram(program);
    m_vertexPrograms[id] = {{elements.begin(), elements.end()}, std::string(body)};
    return GpuVertexShader(id);
}

GpuPixelShader OpenGlDriver::makePixelShader(std::string_view body)
{
    // Not made odd like a vertex shader's, as no format shares this field.
    const std::uint32_t id = ++m_lastId;
    GpuPipeline pipeline;
    pipeline.pixelShader = id;
    // Tried with an empty vertex body, as makeVertexShader() tries its own with an empty pixel
    // body. If linking fails, the reason is in `problem` and nothing is stored.
    const GLuint program = GPU_link(GPU_vertexText(pipeline, ""), GPU_pixelText(pipeline, body), problem);
    if (!program)
        return GpuPixelShader::none;
    glDeleteProgram(program);
    m_pixelPrograms[id] = body;
    return GpuPixelShader(id);
}

void OpenGlDriver::selectViewPort(const GpuViewPort& viewPort)
{
    // Our rows are OpenGL's: the picture is drawn upside down.
    glViewport(viewPort.x, viewPort.y, viewPort.width, viewPort.height);
    // The viewport alone doesn't limit glClear, the scissor does; clear() depends on this.
    glScissor(viewPort.x, viewPort.y, viewPort.width, viewPort.height);
    glDepthRange(viewPort.minDepth, viewPort.maxDepth);
}

void OpenGlDriver::clear(const GpuViewPort& viewPort, std::uint32_t what, std::uint32_t colour, float depth,
                         std::uint32_t stencil)
{
    forget(); // the masks below
    m_picture.select();
    selectViewPort(viewPort);
    glEnable(GL_SCISSOR_TEST);
    // glClear obeys the write masks, so a preceding draw with depth writes turned off would
    // otherwise keep the depth from being cleared. Alpha stays masked if the picture has none.
    glColorMask(true, true, true, m_picture.hasAlpha());
    glDepthMask(true);
    glStencilMask(~0u);
    // Alpha is in the top byte, then red, green and blue: 0x80FF4000 becomes red 1, green 64 /
    // 255, blue 0 and alpha 128 / 255.
    glClearColor(float(colour >> 16 & 255) / 255, float(colour >> 8 & 255) / 255, float(colour & 255) / 255,
                 float(colour >> 24) / 255);
    glClearDepth(depth);
    glClearStencil(GLint(stencil));
    glClear((what & kGpuClearColour ? GL_COLOR_BUFFER_BIT : 0u) |
            (what & kGpuClearDepth ? GL_DEPTH_BUFFER_BIT : 0u) |
            (what & kGpuClearStencil ? GL_STENCIL_BUFFER_BIT : 0u));
}

bool OpenGlDriver::selectProgram(const GpuSettings& settings)
{
    const GpuPipeline pipeline = GPU_pipelineOf(settings);
    // A program of 0 is remembered too, so a pipeline that failed to link keeps returning false
    // without another attempt.
    if (m_known && pipeline == m_pipeline)
        return m_program;
    m_pipeline = pipeline;
    auto found = m_programs.find(pipeline);
    if (found == m_programs.end())
    {
        // A number without an entry, such as a vertex format, leaves the body empty, and the text
        // is made from the pipeline alone.
        const auto vertices = m_vertexPrograms.find(pipeline.vertexShader);
        const auto pixels = m_pixelPrograms.find(pipeline.pixelShader);
        const GLuint program = GPU_link(
            GPU_vertexText(pipeline, vertices == m_vertexPrograms.end() ? "" : vertices->second.body),
            GPU_pixelText(pipeline, pixels == m_pixelPrograms.end() ? "" : pixels->second), problem);
        if (program)
        {
            glUseProgram(program);
            // GLSL 3.30 can't state binding points in its source, so they are set once after
            // linking. A block that the program doesn't have gives GL_INVALID_INDEX and is passed
            // over.
            for (const auto& [name, block] :
                 {std::pair(GpuSceneBlock::kName, kScene), std::pair(GpuPixelBlock::kName, kPixel),
                  std::pair(kGpuConstantsBlock, kConstants)})
                if (const GLuint index = glGetUniformBlockIndex(program, name); index != GL_INVALID_INDEX)
                    glUniformBlockBinding(program, index, block);
            // Sampler N reads texture unit N, the one that selectTextures() fills. The program
            // keeps these values, but must be in use while they are set; a sampler that it lacks
            // has location -1, which OpenGL ignores.
            for (int stage = 0; stage < kGpuStages; ++stage)
                glUniform1i(glGetUniformLocation(program, ("stage" + std::to_string(stage)).c_str()), stage);
        }
        // Stored even if linking failed.
        found = m_programs.emplace(pipeline, program).first;
    }
    m_program = found->second;
    glUseProgram(m_program);
    return m_program;
}

void OpenGlDriver::selectTextures(const GpuSettings& settings)
{
    for (std::size_t stage = 0; stage < settings.stages.size(); ++stage)
    {
        const auto found = m_textures.find(settings.stages[stage].texture);
        // White leaves a colour unchanged when multiplied with it.
        const GLuint name = found == m_textures.end() ? m_white : found->second.name;
        if (m_known && m_bound[stage] == name)
            continue;
        m_bound[stage] = name;
        glActiveTexture(GLenum(GL_TEXTURE0 + stage));
        glBindTexture(GL_TEXTURE_2D, name);
    }
}

void OpenGlDriver::sendBlock(Block block, const void* data, std::size_t size)
{
    // A fresh copy each time, since earlier draws may still read the previous one. Binding the new
    // range switches the following draws over to it.
    const GLintptr place = m_numbers.put(data, size, m_blockStep);
    glBindBufferRange(GL_UNIFORM_BUFFER, block, m_numbers.name(), place, GLsizeiptr(size));
}

// Where each input of the vertex program comes from.
bool OpenGlDriver::selectVertices(const GpuSettings& settings, const GpuDraw& call)
{
    // Either a shader's number or, if no such shader exists, a vertex format that elementsOf()
    // takes apart.
    const auto shader = std::uint32_t(settings.vertexShader);
    const auto program = m_vertexPrograms.find(shader);
    const std::vector<GpuElement> elements =
        program == m_vertexPrograms.end() ? elementsOf(shader) : program->second.elements;

    struct Kind
    {
        GLint size;
        GLenum type;
        bool normalised;
    };
    // Indexed by the element's type, so the order must follow GpuElement::Type. GL_BGRA in place
    // of a count makes OpenGL swap red and blue of a packed colour, and normalising maps 255 to 1.
    // The other types arrive as plain numbers: a byte of 200 is read as 200.0.
    static constexpr Kind kKinds[] = {{1, GL_FLOAT, false},
                                      {2, GL_FLOAT, false},
                                      {3, GL_FLOAT, false},
                                      {4, GL_FLOAT, false},
                                      {GL_BGRA, GL_UNSIGNED_BYTE, true},
                                      {4, GL_UNSIGNED_BYTE, false},
                                      {2, GL_SHORT, false},
                                      {4, GL_SHORT, false}};
    std::uint32_t used = 0;
    for (const GpuElement& element : elements)
    {
        const GpuSettings::Stream& stream = settings.streams[element.stream];
        // Vertices that come with the call replace stream 0; other streams still read their
        // buffers.
        const bool own = call.vertices && element.stream == 0;
        const GLuint name = own ? m_vertices.name() : nameOf(stream.buffer);
        if (!name)
            return false;
        const Kind& kind = kKinds[element.type];
        glBindBuffer(GL_ARRAY_BUFFER, name);
        glEnableVertexAttribArray(element.input);
        // The pointer is an offset into the buffer bound above, and the attribute remembers that
        // buffer's name. As a Stream keeps its name when it gets new storage, this stays valid
        // from draw to draw.
        glVertexAttribPointer(element.input, kind.size, kind.type, kind.normalised,
                              own ? call.stride : stream.stride,
                              reinterpret_cast<const void*>(std::uintptr_t(element.offset)));
        used |= 1u << element.input;
    }
    // Inputs that the layout doesn't supply must be turned off, or they would go on reading the
    // arrays of an earlier layout. They get a constant instead.
    for (GLuint input = 0; input < 16; ++input)
        if (!(used >> input & 1))
        {
            glDisableVertexAttribArray(input);
            if (input == 5)
                glVertexAttrib4f(input, 1, 1, 1, 1); // no colour is white
            else
                glVertexAttrib4f(input, 0, 0, 0, 1);
        }
    return true;
}

void OpenGlDriver::draw(const GpuSettings& settings, std::uint32_t changed, const GpuDraw& call)
{
    // After forget() all flags count as set, whatever the caller reports.
    if (!m_known)
    {
        changed = ~0u;
        m_picture.select();
        glEnable(GL_SCISSOR_TEST);
        glBindVertexArray(m_vertexArray);
    }
    // Without a program nothing is drawn, and m_known isn't set.
    if (changed & (kGpuStates | kGpuInputs) && !selectProgram(settings))
        return;
    if (changed & kGpuStates)
    {
        m_states.send(settings, m_picture.hasAlpha());
        selectTextures(settings);
    }
    if (changed & (kGpuStates | kGpuPixelNumbers))
        if (const GpuPixelBlock block = GPU_pixelBlock(settings); !m_known || block != m_pixelBlock)
        {
            m_pixelBlock = block;
            sendBlock(kPixel, &block, sizeof block);
        }
    // The ambient light is a state but travels in the scene's block, so kGpuScene alone wouldn't
    // show that it changed.
    if (changed & kGpuScene || settings[GpuState::ambient] != m_ambient)
    {
        m_ambient = settings[GpuState::ambient];
        selectViewPort(settings.viewPort);
        const GpuSceneBlock block = GPU_sceneBlock(settings);
        sendBlock(kScene, &block, sizeof block);
    }
    if (changed & kGpuVertexNumbers)
        sendBlock(kConstants, settings.vertexConstants, sizeof settings.vertexConstants);

    int firstVertex = settings.baseVertex;
    if (call.vertices)
    {
        const auto stride = std::size_t(call.stride);
        // The division is exact because put() aligns to the stride: place 120 at a stride of 24 is
        // vertex 5. Moving the first vertex rather than the attribute pointers lets the layout
        // stay as it is.
        firstVertex =
            int(m_vertices.put(call.vertices, std::size_t(call.vertexCount) * stride, stride) / call.stride);
    }
    const Layout layout = {settings.vertexShader, call.vertices != nullptr, call.stride};
    // New buffers or offsets show up as kGpuInputs; the comparison catches a switch between memory
    // and buffers or another stride.
    if (changed & kGpuInputs || layout != m_layout)
    {
        m_layout = layout;
        m_canRead = selectVertices(settings, call);
    }
    // Set after the steps above, which still compare against the old value. It also holds if the
    // vertices can't be read, since the rest was sent.
    m_known = true;
    if (!m_canRead)
        return;

    const GLenum primitive = kPrimitives[std::uint32_t(call.primitive)];
    if (!call.indexed)
    {
        // The base vertex counts for indexed draws only; here it is call.first that chooses the
        // start in a buffer.
        glDrawArrays(primitive, call.vertices ? firstVertex : call.first, call.count);
        return;
    }
    // Indices have 16 bits, so index 30 begins at byte 60. Indices that come with the call are
    // read from their start, and call.first doesn't apply.
    GLintptr place = GLintptr(call.first) * 2;
    if (call.indices)
        place = m_indices.put(call.indices, std::size_t(call.count) * 2, 2);
    const GLuint indices = call.indices ? m_indices.name() : nameOf(settings.indices);
    if (!indices)
        return;
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indices);
    // firstVertex is added to each index: with 5, index 3 reads vertex 8. Indices can thus stay
    // relative to their own vertices wherever put() has placed those.
    glDrawElementsBaseVertex(primitive, call.count, GL_UNSIGNED_SHORT, reinterpret_cast<const void*>(place),
                             firstVertex);
}

// The adapter is described as better than anything that the game asks for; what a driver lacks is said when
// the device opens.
GpuAdapter describe()
{
    GpuAdapter adapter;
    adapter.description = "OpenGL";
    adapter.vendor = adapter.device = 1;
    adapter.memory = std::size_t(512) << 20;

    GpuAbilities& can = adapter.abilities;
    can.hardwareRasteriser = can.hardwareTransform = can.pure = true;
    can.tableFog = can.depthFog = can.vertexFog = true;
    can.colourWrite = can.blendOperation = can.temporaryArgument = true;
    can.presentAtOnce = can.presentOnScreenRefresh = true;
    // The highest versions that the readers in tokens.h take: 1.1 for vertices, 1.3 for pixels.
    can.vertexShader = 0x0101;
    can.pixelShader = 0x0103;
    can.vertexConstants = kGpuVertexConstants;
    can.textures = can.stages = kGpuStages;
    can.lights = kGpuLights;
    can.operations = 0x0300'ffff;
    can.depthCompares = can.alphaCompares = 0xff;
    can.sourceBlends = 0x1fff;
    can.destinationBlends = 0x07ff;
    for (int i = 0; i < 4; ++i)
        can.guardBand[i] = i < 2 ? -8192.0f : 8192.0f;

    const WindowSize screen = WINDOW_screenSize();
    adapter.desktop = {screen.width, screen.height, GpuFormat::x8r8g8b8};
    // The picture is scaled to the screen, so any size will do.
    for (const GpuFormat format : {GpuFormat::r5g6b5, GpuFormat::x8r8g8b8})
        for (const WindowSize size : {WindowSize{640, 480}, WindowSize{800, 600}, WindowSize{1024, 768},
                                      WindowSize{1280, 1024}, WindowSize{1600, 1200}, screen})
        {
            const GpuMode mode = {size.width, size.height, format};
            // The screen's own size comes last in the list and may equal one of the fixed sizes;
            // each mode is to be listed once.
            if (std::find(adapter.modes.begin(), adapter.modes.end(), mode) == adapter.modes.end())
                adapter.modes.push_back(mode);
        }
    adapter.fullScreen = {{GpuFormat::x8r8g8b8, GpuFormat::a8r8g8b8},
                          {GpuFormat::x8r8g8b8, GpuFormat::x8r8g8b8},
                          {GpuFormat::r5g6b5, GpuFormat::r5g6b5}};
    // makeTexture() refuses a format that GPU_texelsOf() doesn't know, so a format added here
    // needs an entry there.
    for (const GpuFormat format :
         {GpuFormat::r8g8b8, GpuFormat::a8r8g8b8, GpuFormat::x8r8g8b8, GpuFormat::r5g6b5, GpuFormat::x1r5g5b5,
          GpuFormat::a1r5g5b5, GpuFormat::a4r4g4b4, GpuFormat::a8, GpuFormat::x4r4g4b4, GpuFormat::p8,
          GpuFormat::l8, GpuFormat::a8l8, GpuFormat::v8u8, GpuFormat::dxt1, GpuFormat::dxt3, GpuFormat::dxt5})
        adapter.textures.push_back(format);
    adapter.depths = adapter.matchingDepths = {GpuFormat::d16, GpuFormat::d24x8, GpuFormat::d24s8};
    return adapter;
}

class OpenGlSystem final : public GpuSystem
{
public:
    const GpuAdapter& adapter() override
    {
        // Described at the first call and then kept, so the reference stays good as long as this
        // object. The empty description marks that it hasn't happened yet; describe() has to fill
        // it in.
        if (m_adapter.description.empty())
            m_adapter = describe();
        return m_adapter;
    }

    std::unique_ptr<Gpu> open(const GpuSetup& setup) override
    {
        // SDL also makes the new context current, which the driver's constructor relies on.
        const SDL_GLContext context = SDL_GL_CreateContext(setup.window->handle());
        if (!context)
        {
            problem =
                std::string("this machine's graphics driver offers no OpenGL 3.3 (") + SDL_GetError() + ")";
            return nullptr;
        }
        // The driver owns the context from here on, so returning after a failed reset() deletes it
        // as well.
        auto driver = std::make_unique<OpenGlDriver>(context);
        if (!driver->reset(setup))
        {
            // Copied out before the driver is destroyed.
            problem = driver->problem;
            return nullptr;
        }
        return std::make_unique<Gpu>(std::move(driver), setup);
    }

private:
    GpuAdapter m_adapter;
};

} // namespace

// Needs no window yet; the context is created in open().
std::unique_ptr<GpuSystem> GPU_openSystem()
{
    return std::make_unique<OpenGlSystem>();
}
