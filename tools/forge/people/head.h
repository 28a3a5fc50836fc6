// A face's meshes and its page of skin.
#pragma once

#include "forge/people/shading.h"
#include "forge/people/skull.h"

namespace People
{

struct Face
{
    int id = 0;
    Vector3 skin, iris;
    FaceFigures figures;
    std::optional<Vector3> ownHairColour;
};
std::vector<Face> readFaces(const Forge::Place& place);

// Returns the skin of head and neck with the grid's texture coordinates. `lift` gives how far a point is
// raised off it, for beards.
Mesh headSkin(const Anatomy& anatomy, const Skull& skull, Level level,
              const std::function<float(Vector3)>& lift = nullptr);
// Returns the head with its ears and eyelids, placed in the skin page.
Mesh head(const Anatomy& anatomy, const Face& face, Level level);

Forge::Picture paintSkinPage(const Anatomy& anatomy, const Face& face);

} // namespace People
