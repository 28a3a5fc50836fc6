// An effect in use: its shaders are compiled, each technique is tested against the adapter's abilities, and
// each slot has the first technique that passed. The PCode's draw instructions apply the current slot's
// technique pass by pass.
#pragma once

#include "platform/gpu/adapter.h"
#include "qvgl/program/effect_block.h"
#include "qvgl/state/prim_state.h"
#include "qvgl/state/shaders.h"
#include "qvgl/state/stage_block.h"

namespace QVGL
{
class TAR;
// The textures of the draw in progress, which its passes bind to stages.
inline std::array<const TAR*, kGpuStages> gStageTextures = {};
} // namespace QVGL

class ETTStateAssignment
{
public:
    static ETTStateAssignment Read(const EffectAssignment& source, GpuTokens declaration);
    bool IsSupported(const GpuAbilities& abilities, std::uint32_t adapterId) const;
    void Apply(QVGL::GeoPrimState& state) const;
    bool IsStageBlock() const { return m_stages != nullptr; }

private:
    EffectAssignment::Kind m_kind = EffectAssignment::Kind::none;
    std::uint32_t m_target = 0, m_value = 0; // stage and texture, or offset and value
    std::unique_ptr<QVGL::TextureStageBlock> m_stages;
    std::shared_ptr<QVGL::VertexShaderObject> m_vertexShader;
    std::shared_ptr<QVGL::PixelShaderObject> m_pixelShader; // null if the adapter can't run it
};

struct ETTPass
{
    std::vector<ETTStateAssignment> assignments;
};

struct ETTTechnique
{
    bool Validate() const; // against the present adapter; false without one

    std::uint32_t slot = 0;
    std::vector<ETTStateAssignment> assignments;
    std::vector<ETTPass> passes;
};

class ETTObject
{
public:
    // Returns an effect in the memory region, since render methods refer to it.
    static std::shared_ptr<ETTObject> Read(const EffectBlock& block);

    std::size_t GetSlotCount() const { return m_selected.size(); }
    std::size_t GetTechniqueCount() const { return m_techniques.size(); }
    // Returns the index of the slot's technique, or nothing if no valid one is left for it.
    std::optional<std::size_t> GetSelectedIndex(std::size_t slot) const { return m_selected[slot]; }

    void SetCurrentSlot(std::size_t slot) { m_current = &m_techniques[*m_selected[slot]]; }
    // Applies the assignments of the current slot's technique and returns its number of passes.
    std::size_t BeginTechnique(QVGL::GeoPrimState& state) const;
    void ApplyPass(std::size_t pass, QVGL::GeoPrimState& state) const;

    bool hasReportedEmptySlot = false;

private:
    void SelectTechniques(const std::vector<bool>& valid);

    std::vector<ETTTechnique> m_techniques;
    std::vector<std::optional<std::size_t>> m_selected; // by slot
    const ETTTechnique* m_current = nullptr;
};
