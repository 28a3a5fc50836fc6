// Compiles the particle effects of content/effects; the README there describes the text.
#pragma once

#include "file/archive.h"
#include "forge/ground/places.h"
#include "render/format/effect_file.h"

namespace Forge
{

struct EffectSource
{
    std::string name;
    EffectLayer layer;
    std::size_t lamps = 0; // it is made at so many groups of floodlights, while they are on; 0: only once
};

// Throws an Error that names the file and the line.
std::vector<EffectSource> readEffects(std::string_view text, std::string_view source);
// Returns the archive's members but for the page.
std::vector<ArchiveSource> placeEffects(std::span<const EffectSource> effects,
                                        std::span<const Ground::LampGroup> lamps);

} // namespace Forge
