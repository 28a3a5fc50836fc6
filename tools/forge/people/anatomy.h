// What all generators of people start from: the skeleton and the rings of content/people/body.txt. They work
// in metres, with x to the person's left, y up and z forward.
#pragma once

#include "forge/model/mesh.h"
#include "forge/motion/skeleton.h"

namespace People
{

using Forge::BoneChain;
using Forge::BoneWeights;
using Forge::Mesh;
using Forge::MeshVertex;
using Forge::Uv;

inline constexpr float kTurn = 6.2831853f, kDegree = kTurn / 360; // radians

// The levels of detail. Heads have the first three.
enum class Level
{
    high,
    medium,
    low,
    superLow
};

// Returns the entry for this level.
template<class Value>
Value atLevel(Level level, const Value (&values)[4])
{
    return values[std::size_t(level)];
}

// A horizontal cross-section.
struct Ring
{
    float y = 0, width = 0, depth = 0, x = 0, z = 0;
    float squareness = 2;
    Level coarsest = Level::superLow; // that has this ring

    // `around` is 0 at -x, 0.25 in front, 0.5 at +x and 0.75 behind.
    Vector3 point(float around) const;
    Ring grown(float margin) const; // on every side
};
using Rings = std::vector<Ring>; // from the top down

// Returns the surface through the rings, with u as in Ring::point and v in proportion to the height. With few
// sides it is widened, so that it looks as thick as a round one.
Mesh tube(const Rings& rings, int sides);
// Returns the rings with one more, which turns the lower edge inwards: cloth then shows a thickness.
Rings withHem(Rings rings, float thickness);

class Anatomy
{
public:
    explicit Anatomy(const Forge::Place& place);

    const Motion::Body& skeleton() const { return m_skeleton; }
    int bone(std::string_view name) const;
    Vector3 joint(std::string_view name) const;
    BoneWeights on(std::string_view name) const { return Forge::onBone(bone(name)); }
    BoneChain::Link link(std::string_view name, float blend = 0) const;

    Rings rings(std::string_view surface, Level level) const;
    Ring ringAt(std::string_view surface, float y) const; // interpolated

    Mesh mirrored(Mesh left) const;
    Mesh bothSides(Mesh left) const { return left.append(mirrored(left)); }

    // These return the weights for a point of the trunk or of a left limb.
    BoneWeights trunkWeights(Vector3 point) const;
    BoneWeights armWeights(Vector3 point) const;
    BoneWeights legWeights(Vector3 point) const;

private:
    Motion::Body m_skeleton;
    std::map<std::string, Rings, std::less<>> m_surfaces;
};

// Gives each vertex the weights that a member of Anatomy returns for its position.
Mesh weighed(Mesh mesh, const Anatomy& anatomy, BoneWeights (Anatomy::*weightsAt)(Vector3) const);

// Reads a word of a table as a number, or throws.
float numberIn(const std::vector<std::string>& words, std::size_t index);

} // namespace People
