// A head and its neck as an implicit surface, blended from ellipsoids, and the grid of rays by which it is
// meshed. Hair and beards use the same rays, so that they lie evenly on the skin at every level of detail.
#pragma once

#include "forge/people/anatomy.h"

namespace People
{

inline constexpr float kSkullAxisZ = 0.036f; // the rays start above one another at this z
inline constexpr float kMouthHeight = 1.715f;
inline constexpr Vector3 kEyeCentre = {0.032f, 1.787f, 0.12f}, kEarLobe = {0.078f, 1.747f, 0.036f};

// Each runs from -1 to 1; see content/people/faces.txt.
struct FaceFigures
{
    float jaw = 0, chin = 0, cheekbones = 0, brow = 0, noseWidth = 0, noseProminence = 0, lips = 0, eyes = 0;
};

class Skull
{
public:
    explicit Skull(const FaceFigures& figures);

    // Returns roughly how far the point lies outside the skin; negative inside.
    float distance(Vector3 point) const;
    // Returns where a ray from inside leaves the skin. The direction has length 1.
    Vector3 hit(Vector3 origin, Vector3 direction) const;
    // Returns the normal of the skin without its smallest bumps, as light that is scattered under it shows
    // it.
    Vector3 softNormal(Vector3 point) const;
    // Returns how open the skin is to the light around it, from 0 in a crease to 1.
    float openness(Vector3 point, Vector3 normal) const;

private:
    // A line with a thickness that changes from end to end, stretched along the axes.
    struct Lump
    {
        Vector3 centre, radii;
        float blend;
        Vector3 reach = {};  // from the centre to the other end
        float endScale = 1;  // of the radii there
        bool hollow = false; // it is carved out
    };
    std::vector<Lump> m_lumps;
};

struct HeadRay
{
    Vector3 origin, direction;
    float heading; // radians from straight ahead, positive to the left
    Uv uv;         // gives each cell of the finest grid the same share of the texture
    bool belowMouth;
};

// Returns a grid with a vertex for each ray of this level, from the crown down to the neck.
Mesh headGrid(Level level, const std::function<void(MeshVertex&, const HeadRay&)>& vertexAt);

// Returns the weights for a point of the head or the neck, without the face's bones.
BoneWeights headWeights(const Anatomy& anatomy, Vector3 point);

} // namespace People
