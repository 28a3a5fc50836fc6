// An OpenGL device's programs: one for each way of drawing that its settings have asked for so far.
#pragma once

#include "platform/gpu/programs.h"

#include <unordered_map>

// Where a program finds its blocks of numbers.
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

    // None, with what is wrong, for a faulty body. These four select programs of their own.
    GpuVertexShader make(std::span<const GpuElement> elements, std::string_view body, std::string& problem);
    GpuPixelShader make(std::string_view body, std::string& problem);
    void free(GpuVertexShader shader);
    void free(GpuPixelShader shader);

    // False, with the reason, when there is no such program.
    bool select(const GpuSettings& settings, std::string& problem);
    void forget() { m_selected = 0; } // somebody else selected one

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
    std::unordered_map<std::uint32_t, VertexBody> m_vertexBodies; // without a text for a format
    std::unordered_map<std::uint32_t, std::string> m_pixelBodies;
    std::unordered_map<GpuPipeline, std::uint32_t, GpuPipelineHash> m_programs; // OpenGL's names
    std::uint32_t m_lastId = 0, m_selected = 0;
    GpuPipeline m_pipeline; // of the selected one
};
