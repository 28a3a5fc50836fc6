// Who plays the roles of a cut-scene's shot.
#pragma once

#include "match/core/refs.h"
#include "pres/cut_scene/script_library.h"

namespace Animation
{

inline constexpr int kNobodyCast = -1;

// A person is named by the number of his body: see MatchActors.
struct SceneCast
{
    std::vector<int> actors; // in the order of the shot's people; kNobodyCast leaves a role out
};

// Who had which role in the earlier shots of the script.
using SceneRoles = std::map<std::string, int>;

// Returns the player that a casting names in the present match; none for castings that name no player, and
// where the match has no such player.
PlayerRef NIS_findCast(SceneCasting casting, int side);

// Casts the whole shot and adds its roles. The side is the one that the scene is about.
SceneCast NIS_castShot(const SceneShot& shot, int side, SceneRoles& roles);

} // namespace Animation
