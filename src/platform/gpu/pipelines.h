// An OpenGL device's linked shader programs. A program is made when a draw first needs its combination of
// settings, and kept.
#pragma once

#include "platform/gpu/programs.h"

#include <unordered_map>

// The binding points of the shaders' uniform blocks.
enum GpuBlock : std::uint32_t
{
    kGpuSceneBlock,
    kGpuPixelBlock,
    kGpuConstantsBlock
};

class GpuPipelines
{
public:
    GpuPipelines() = default;
    ~GpuPipelines();
    GpuPipelines(const GpuPipelines&) = delete;
    GpuPipelines& operator=(const GpuPipelines&) = delete;

    // Returns none, with the compiler's message in `problem`, if the body is faulty. Each of these four
    // functions may change OpenGL's current program.
    GpuVertexShader make(std::span<const GpuElement> elements, std::string_view body, std::string& problem);
    GpuPixelShader make(std::string_view body, std::string& problem);
    void free(GpuVertexShader shader);
    void free(GpuPixelShader shader);

    // Makes the program for these settings the current one. Returns false, with the reason, if it can't be
    // linked.
    bool select(const GpuSettings& settings, std::string& problem);
    void forget() { m_selected = 0; } // to be called after other code has changed OpenGL's current program

    const std::vector<GpuElement>& elementsOf(GpuVertexShader shader);

private:
    std::uint32_t link(const GpuPipeline& pipeline, std::string& problem) const;
    template<class Test>
    void freeWhere(Test isGone);

    struct VertexBody
    {
        std::vector<GpuElement> elements;
        std::string text;
    };
    // By GpuVertexShader; the entries of vertex formats have no text.
    std::unordered_map<std::uint32_t, VertexBody> m_vertexBodies;
    std::unordered_map<std::uint32_t, std::string> m_pixelBodies;
    // OpenGL's names, 0 for one that can't be linked
    std::unordered_map<GpuPipeline, std::uint32_t, GpuPipelineHash> m_programs;
    std::uint32_t m_lastId = 0, m_selected = 0;
    GpuPipeline m_pipeline; // the settings of the selected program
};
