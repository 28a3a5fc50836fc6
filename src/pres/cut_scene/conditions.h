// Chooses the shots of a script. A script is a tree: its choices go by chance, stadium, star player, time of
// day, side, result or team.
#pragma once

#include "match/core/refs.h"
#include "pres/cut_scene/script_library.h"

namespace Animation
{

struct SceneContext
{
    PlayerRef subject;    // whom the scene is about
    PlayerRef bestPlayer; // so far
    bool night = false;
};

inline constexpr std::size_t kMostSelectedNodes = 32;

// Returns the shots and transitions to play, in their order. They point into the tree.
std::vector<const SceneNode*> NIS_selectShots(std::span<const SceneNode> roots, const SceneContext& context);

} // namespace Animation
