// The cloth of a goal's net: masses on a lattice of 32 units, joined by springs, over the roof, the back and
// the sides. Its frame has x across the goal, y upwards and z = 0 on the goal line; the net lies at negative
// z. The match moves one net for both goals (render/modules/goal_nets.cpp), and `forge ground` makes the
// still nets from the settled cloth.
#pragma once

#include "system/vector.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace Effects::RM_NET
{

using Vector3N = std::vector<Vector3>;

// A symmetric matrix of 3 x 3.
struct SymBlock
{
    float xx = 0, yy = 0, zz = 0, yz = 0, xz = 0, xy = 0;

    SymBlock& operator+=(const SymBlock& b);
    Vector3 operator*(Vector3 v) const
    {
        return {xx * v.x + xy * v.y + xz * v.z, xy * v.x + yy * v.y + yz * v.z,
                xz * v.x + yz * v.y + zz * v.z};
    }
};

struct NetSpring
{
    enum class Type : std::uint8_t
    {
        frame, // the edges that hold the net's shape
        mesh
    };
    std::uint16_t a, b; // its nodes, the lower first
    Type type;
};

// The ball's touch, in the net's frame. Recorded states hold it in this form.
struct NetImpact
{
    Vector3 position, velocity; // units, and units per frame
    std::int32_t frame = 0;     // of the match clock; 0 before the first hit
};
static_assert(sizeof(NetImpact) == 28);

class Springnet
{
public:
    static constexpr std::size_t kNodes = 149, kSprings = 236;

    Springnet(); // settled under its own weight

    void reset(); // to the settled shape, at rest
    // Moves the net on by this time, in seconds. Steps up to two seconds are stable.
    void step(float seconds);
    void applyImpact(Vector3 position, Vector3 velocity);
    const Vector3N& positions() const { return m_positions; }

private:
    void buildSystem(float seconds);
    void multiplySystem(const Vector3N& vector, Vector3N& product) const;

    Vector3N m_rest, m_positions, m_velocities;
    std::vector<NetSpring> m_springs;
    // The linear system of a step. The blocks off its diagonal are minus those of the springs.
    std::vector<SymBlock> m_diagonal, m_couplings;
    Vector3N m_residual; // what the system's solution still lacks; before solving, its right-hand side
    // Temporaries of a step, kept so that it allocates nothing.
    Vector3N m_change, m_direction, m_product;
};

// How bright the nets' cords are, by SceneNet::nModel: in sunshine, under floodlights, under clouds and
// indoors.
inline constexpr float kNetBrightness[] = {0.96f, 1, 0.86f, 1};

// The net's surface, for drawing: 256 triangles.
struct NetCorner
{
    std::uint16_t node;
    float u, v; // of the texture "nett"
};
using NetTriangle = std::array<NetCorner, 3>;
const std::vector<NetTriangle>& NET_triangles();

} // namespace Effects::RM_NET
