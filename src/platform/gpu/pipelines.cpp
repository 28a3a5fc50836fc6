/*
 * Keeps linked programs in a map whose key is the pipeline that GPU_pipelineOf() distils from the
 * settings. select() looks the key up and links on a miss, while make() stores a shader's text and
 * link() finds it again by its number. Vertex formats and vertex shaders share one number space
 * and one map, told apart by even and odd. Freeing a shader also deletes the programs linked with
 * it.
 */
#include "platform/gpu/pipelines.h"

#include "platform/gpu/shader.h"

#include <epoxy/gl.h>

// Deletes OpenGL objects, so the context must still be current.
GpuPipelines::~GpuPipelines()
{
    freeWhere([](const GpuPipeline&) { return true; });
}

template<class Test>
void GpuPipelines::freeWhere(Test isGone)
{
    std::erase_if(m_programs,
                  [&](const auto& entry)
                  {
                      const bool gone = isGone(entry.first);
                      if (gone)
                          glDeleteProgram(entry.second);
                      return gone;
                  });
    // The deleted program may be the selected one. Without this, select() could take its key for a
    // match and skip glUseProgram().
    forget();
}

// A new shader is linked at once, together with the simplest partner, so that errors in it are reported here
// and not at the first draw.
GpuVertexShader GpuPipelines::make(std::span<const GpuElement> elements, std::string_view body,
                                   std::string& problem)
{
    GpuPipeline pipeline;
    // The counter is shared with the pixel shaders and never goes back, so a freed number isn't
    // handed out again soon. The first count, 1, gives 3.
    pipeline.vertexShader = ++m_lastId * 2 + 1; // odd, to differ from vertex formats, which are even
    const auto shader = GpuVertexShader(pipeline.vertexShader);
    // Has to be stored before link(), which looks the text up by number. Elements and text are
    // copied, so the caller may drop its own.
    m_vertexBodies[pipeline.vertexShader] = {{elements.begin(), elements.end()}, std::string(body)};
    if (const std::uint32_t program = link(pipeline, problem))
    {
        m_programs[pipeline] = program;
        return shader;
    }
    // No program has been stored yet; this removes the text that didn't link.
    free(shader);
    return GpuVertexShader::none;
}

GpuPixelShader GpuPipelines::make(std::string_view body, std::string& problem)
{
    GpuPipeline pipeline;
    pipeline.vertexShader = GpuVertexFormat::kPosition;
    // Counting starts at 1, because 0 in a pipeline means that there is no pixel shader.
    pipeline.pixelShader = ++m_lastId;
    const auto shader = GpuPixelShader(pipeline.pixelShader);
    m_pixelBodies[pipeline.pixelShader] = body;
    if (const std::uint32_t program = link(pipeline, problem))
    {
        m_programs[pipeline] = program;
        return shader;
    }
    free(shader);
    return GpuPixelShader::none;
}

void GpuPipelines::free(GpuVertexShader shader)
{
    m_vertexBodies.erase(std::uint32_t(shader));
    freeWhere([&](const GpuPipeline& pipeline) { return pipeline.vertexShader == std::uint32_t(shader); });
}

void GpuPipelines::free(GpuPixelShader shader)
{
    m_pixelBodies.erase(std::uint32_t(shader));
    freeWhere([&](const GpuPipeline& pipeline) { return pipeline.pixelShader == std::uint32_t(shader); });
}

std::uint32_t GpuPipelines::link(const GpuPipeline& pipeline, std::string& problem) const
{
    // A number without an entry gets an empty text. That does no harm for vertex formats and pixel
    // shader 0, whose shaders are generated from the pipeline alone.
    const auto vertices = m_vertexBodies.find(pipeline.vertexShader);
    const auto pixels = m_pixelBodies.find(pipeline.pixelShader);
    const std::uint32_t program =
        GPU_link(GPU_vertexText(pipeline, vertices == m_vertexBodies.end() ? "" : vertices->second.text),
                 GPU_pixelText(pipeline, pixels == m_pixelBodies.end() ? "" : pixels->second), problem);
    if (!program)
        return 0;
    // glUniform1i() below acts on the current program, so this one has to become current first.
    glUseProgram(program);
    // A program that doesn't declare a block, such as Constants with a vertex format, reports an
    // invalid index and is passed over.
    for (const auto& [name, block] : {std::pair("Scene", kGpuSceneBlock), std::pair("Pixel", kGpuPixelBlock),
                                      std::pair("Constants", kGpuConstantsBlock)})
        if (const GLuint index = glGetUniformBlockIndex(program, name); index != GL_INVALID_INDEX)
            glUniformBlockBinding(program, index, block);
    // Sampler stage N reads texture unit N. For a sampler that the linker dropped the location is
    // -1, which OpenGL ignores.
    for (int stage = 0; stage < kGpuStages; ++stage)
        glUniform1i(glGetUniformLocation(program, ("stage" + std::to_string(stage)).c_str()), stage);
    return program;
}

bool GpuPipelines::select(const GpuSettings& settings, std::string& problem)
{
    const GpuPipeline pipeline = GPU_pipelineOf(settings);
    if (m_selected && pipeline == m_pipeline)
        return true;
    auto found = m_programs.find(pipeline);
    // A failed link is stored as 0, so the same faulty combination isn't compiled again at each
    // draw.
    if (found == m_programs.end())
        found = m_programs.emplace(pipeline, link(pipeline, problem)).first;
    m_pipeline = pipeline;
    m_selected = found->second;
    glUseProgram(m_selected);
    return m_selected != 0;
}

// Lays out a packed vertex in the fixed order of the calls below. Position, normal, diffuse colour
// and one coordinate set lie at 0, 12, 24 and 28, if there are no weights. The input numbers are
// the locations of v0 to v15 in GPU_vertexText().
static std::vector<GpuElement> elementsOfFormat(std::uint32_t format)
{
    std::vector<GpuElement> elements;
    std::uint16_t offset = 0;
    const auto add = [&](std::uint32_t flag, std::uint8_t input, GpuElement::Type type, int size)
    {
        // A flag may have several bits, and all must be set. Flag 0 passes every time, which the
        // coordinate sets rely on.
        if ((format & flag) != flag)
            return;
        elements.push_back({0, input, type, offset});
        offset = std::uint16_t(offset + size);
    };
    // A weighted position takes 16 bytes though only 12 are read; the offset steps over the rest.
    if (GpuVertexFormat::isOnScreen(format))
        add(GpuVertexFormat::kScreenPosition, 0, GpuElement::float4, 16);
    else
        add(GpuVertexFormat::kPosition, 0, GpuElement::float3, GpuVertexFormat::isWeighted(format) ? 16 : 12);
    add(GpuVertexFormat::kNormal, 3, GpuElement::float3, 12);
    add(GpuVertexFormat::kDiffuse, 5, GpuElement::colour, 4);
    add(GpuVertexFormat::kSpecular, 6, GpuElement::colour, 4);
    // Bits 8 to 11 hold the number of sets: 0x200 means two, for inputs 7 and 8.
    for (std::uint32_t set = 0; set < (format >> 8 & 15); ++set)
        add(0, std::uint8_t(7 + set), GpuElement::float2, 8);
    return elements;
}

const std::vector<GpuElement>& GpuPipelines::elementsOf(GpuVertexShader shader)
{
    // A shader's entry was made by make(); a format's is made here at its first use. The reference
    // returned stays valid until the entry is erased, even if the map grows.
    const auto [entry, isNew] = m_vertexBodies.try_emplace(std::uint32_t(shader));
    if (isNew)
        entry->second.elements = elementsOfFormat(std::uint32_t(shader));
    return entry->second.elements;
}
