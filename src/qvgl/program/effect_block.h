// The description of an effect as object files hold it, in 32-bit words: a vertex declaration and techniques,
// each a list of state assignments and passes. ETTObject (effect.h) puts a description to use; the assembler
// and the built-in methods write them.
#pragma once

#include "platform/gpu/tokens.h"

#include <optional>
#include <vector>

struct EffectAssignment
{
    enum class Kind : std::uint32_t
    {
        none = 0,
        texture = 3,      // words: the stage, and the index into QVGL::gStageTextures
        stageBlock = 4,   // words: a QVGL::TextureStageBlock
        stateWord = 5,    // words: a byte offset into the QVGL::GeoPrimState, and the value
        vertexShader = 6, // words: its tokens
        pixelShader = 7,  // words: its tokens; none selects the texture stages
        vertexFormat = 8  // words: GpuVertexFormat bits, for the fixed function
    };
    Kind kind = Kind::none;
    std::vector<std::uint32_t> words;
};

struct EffectTechnique
{
    std::uint32_t slot = 0;
    std::vector<EffectAssignment> assignments;
    std::vector<std::vector<EffectAssignment>> passes;
};

struct EffectBlock
{
    static constexpr std::uint32_t kMostSlots = 256;

    std::uint32_t slotCount = 1;
    std::vector<std::uint32_t> declaration;
    std::vector<EffectTechnique> techniques; // by ascending slot, the preferred one of each slot first

    // Returns nothing if the block does not end within the words, or holds a value that is out of range.
    static std::optional<EffectBlock> Parse(std::span<const std::uint32_t> words);
    std::vector<std::uint32_t> Write() const;
};
