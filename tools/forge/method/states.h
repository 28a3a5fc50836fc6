// The statements of a method text that set the primitive state and the texture stages.
#pragma once

#include "forge/method/statements.h"
#include "qvgl/state/stage_block.h"

namespace Forge
{

struct StateWord
{
    std::uint32_t offset, value; // the offset in bytes into a QVGL::GeoPrimState
};

// Reads "KEYWORD MEMBER VALUE".
StateWord readStateWord(const MethodStatement& statement);
// Reads "stage NUMBER colour|alpha OPERATION ARGUMENT…" or "stage NUMBER uv SET [moved]" into the block.
void readStage(const MethodStatement& statement, QVGL::TextureStageBlock& block);

} // namespace Forge
