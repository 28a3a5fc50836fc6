/*
 * Simulates the cloth as point masses joined by damped springs and supplies the triangles to draw
 * it with. One fixed list, lattice(), numbers the nodes; springs, triangles and positions refer to
 * that numbering, so its order and size bind them together. Each step builds a linear system from
 * the current positions and velocities, solves it for the change of velocity and then moves the
 * nodes. The constructor lets the cloth sag and stores that shape, which reset brings back;
 * applyImpact disturbs it between steps.
 */
#include "render/effects/spring_net.h"

#include <algorithm>

namespace Effects::RM_NET
{

namespace
{

constexpr int kCell = 32; // units
// Each has to be a multiple of kCell: 384 / 32 gives 12 columns, 128 / 32 gives 4 rows and 4 cells
// of depth. Springnet::kNodes must be changed along with them.
constexpr int kHalfWidth = 192, kHeight = 128, kDepth = 128;
// From the lattice to the goal's frame.
constexpr Vector3 kScale = {1.0763178f, 1.07f, 1};

struct LatticePoint
{
    int x, y, z;

    friend bool operator==(LatticePoint, LatticePoint) = default;
};

// Points that two faces share are entered once: addBack leaves out both ends, and the row at
// kHeight comes with the roof. That gives 21 on the ground, 65 on the roof and 3 * 21 between, 149
// in all.
std::vector<LatticePoint> makeLattice()
{
    std::vector<LatticePoint> points;
    const auto addSide = [&](int x, int y, int fromZ, int step)
    {
        for (int i = 0; i <= kDepth / kCell; ++i)
            points.push_back({x, y, fromZ + i * step});
    };
    const auto addBack = [&](int y, int step)
    {
        for (int x = kHalfWidth - kCell; x > -kHalfWidth; x -= kCell)
            points.push_back({step > 0 ? -x : x, y, -kDepth});
    };
    addSide(-kHalfWidth, 0, -kDepth, kCell);
    addBack(0, kCell);
    addSide(kHalfWidth, 0, -kDepth, kCell);
    for (int x = -kHalfWidth; x <= kHalfWidth; x += kCell)
        addSide(x, kHeight, -kDepth, kCell);
    for (int y = kCell; y < kHeight; y += kCell)
    {
        addSide(-kHalfWidth, y, -kDepth, kCell);
        addSide(kHalfWidth, y, 0, -kCell);
        addBack(y, -kCell);
    }
    return points;
}

const std::vector<LatticePoint>& lattice()
{
    static const std::vector<LatticePoint> s_points = makeLattice();
    return s_points;
}

// The net is tied to the ground, to the posts and the bar, and at its two upper back corners.
bool isPinned(LatticePoint p)
{
    return p.y == 0 || p.z == 0 || (p.y == kHeight && p.z == -kDepth && std::abs(p.x) == kHalfWidth);
}

bool isFrameEdge(LatticePoint a, LatticePoint b)
{
    const auto both = [&](auto condition) { return condition(a) && condition(b); };
    // Neighbours lie on an edge of the box when they share two of its faces. From (-192, 128, -64)
    // to (-192, 128, -32) both are on the side and the top but not on the back, which makes a
    // frame spring.
    const bool side = both([](LatticePoint p) { return std::abs(p.x) == kHalfWidth; }),
               top = both([](LatticePoint p) { return p.y == kHeight; }),
               back = both([](LatticePoint p) { return p.z == -kDepth; });
    return side + top + back == 2;
}

std::vector<NetSpring> makeSprings()
{
    const std::vector<LatticePoint>& points = lattice();
    std::vector<NetSpring> springs;
    for (std::size_t a = 0; a < points.size(); ++a)
        for (std::size_t b = a + 1; b < points.size(); ++b)
        {
            const LatticePoint from = points[a], to = points[b];
            const int distance = std::abs(from.x - to.x) + std::abs(from.y - to.y) + std::abs(from.z - to.z);
            if (distance == kCell && !(isPinned(from) && isPinned(to)))
                springs.push_back({std::uint16_t(a), std::uint16_t(b),
                                   isFrameEdge(from, to) ? NetSpring::Type::frame : NetSpring::Type::mesh});
        }
    return springs;
}

std::uint16_t nodeAt(LatticePoint point)
{
    return std::uint16_t(std::ranges::find(lattice(), point) - lattice().begin());
}

std::vector<NetTriangle> makeTriangles()
{
    constexpr float kTextureRepeats = 6;
    using Offsets = std::array<std::array<int, 2>, 6>;
    // Steps along a face's two axes, two triangles to a cell. The orders differ because the axes
    // do: by the right-hand rule the normals of the four faces point out of the goal.
    constexpr Offsets kRoof = {{{0, 0}, {0, 1}, {1, 1}, {1, 1}, {1, 0}, {0, 0}}},
                      kLeft = {{{0, 0}, {1, 0}, {1, 1}, {1, 1}, {0, 1}, {0, 0}}},
                      kRightAndBack = {{{1, 0}, {0, 0}, {0, 1}, {0, 1}, {1, 1}, {1, 0}}};
    std::vector<NetTriangle> triangles;
    // `pointAt` and `textureAt` map a face's two axes.
    const auto addFace = [&](int columns, int rows, const Offsets& offsets, auto pointAt, auto textureAt)
    {
        for (int column = 0; column < columns; ++column)
            for (int row = 0; row < rows; ++row)
                for (std::size_t first = 0; first < offsets.size(); first += 3)
                {
                    NetTriangle& triangle = triangles.emplace_back();
                    for (std::size_t corner = 0; corner < 3; ++corner)
                    {
                        const auto [right, up] = offsets[first + corner];
                        const LatticePoint point = pointAt((column + right) * kCell, (row + up) * kCell);
                        // Taken from the lattice and not from the moving cloth, so the pattern
                        // stays fixed to the nodes. A cell is 0.5 here and thus 3 repeats.
                        const auto [u, v] =
                            textureAt(Vector3{float(point.x), float(point.y), float(point.z)} / (2 * kCell));
                        triangle[corner] = {nodeAt(point), u * kTextureRepeats, v * kTextureRepeats};
                    }
                }
    };
    using TexturePoint = std::array<float, 2>;
    constexpr int kColumns = 2 * kHalfWidth / kCell, kRows = kHeight / kCell, kDeep = kDepth / kCell;
    addFace(
        kColumns, kDeep, kRoof,
        [](int x, int z) {
            return LatticePoint{x - kHalfWidth, kHeight, z - kDepth};
        },
        [](Vector3 p) {
            return TexturePoint{p.z + 1.5f, p.x + 0.5f};
        });
    addFace(
        kDeep, kRows, kLeft,
        [](int z, int y) {
            return LatticePoint{-kHalfWidth, y, z - kDepth};
        },
        [](Vector3 p) {
            return TexturePoint{p.z + 1.5f, p.y - 0.5f};
        });
    addFace(
        kDeep, kRows, kRightAndBack,
        [](int z, int y) {
            return LatticePoint{kHalfWidth, y, z - kDepth};
        },
        [](Vector3 p) {
            return TexturePoint{-p.z - 0.5f, p.y - 0.5f};
        });
    // At x = -192 the back's u is 3.5 and the left side's is -0.5. Times 6 they are 24 whole
    // repeats apart, so the pattern meets at the corner.
    addFace(
        kColumns, kRows, kRightAndBack,
        [](int x, int y) {
            return LatticePoint{x - kHalfWidth, y, -kDepth};
        },
        [](Vector3 p) {
            return TexturePoint{-p.x + 0.5f, p.y - 0.5f};
        });
    return triangles;
}

// An even matrix plus a share of the projection onto a direction.
SymBlock isotropic(float diagonal, float alongDirection, Vector3 u)
{
    return {diagonal + alongDirection * u.x * u.x,
            diagonal + alongDirection * u.y * u.y,
            diagonal + alongDirection * u.z * u.z,
            alongDirection * u.y * u.z,
            alongDirection * u.x * u.z,
            alongDirection * u.x * u.y};
}

float dot(const Vector3N& a, const Vector3N& b)
{
    float sum = 0;
    for (std::size_t i = 0; i < a.size(); ++i)
        sum += VEC3_dot(a[i], b[i]);
    return sum;
}

// a += s * b
void addScaled(Vector3N& a, float s, const Vector3N& b)
{
    for (std::size_t i = 0; i < a.size(); ++i)
        a[i] += s * b[i];
}

// Pinned nodes take no part in the motion.
void holdPinned(Vector3N& changes)
{
    // With the residual and the product both zeroed for these nodes, their search direction and
    // change stay zero, and so do their velocities.
    static const auto s_pinned = []
    {
        std::vector<std::size_t> pinned;
        for (std::size_t node = 0; node < lattice().size(); ++node)
            if (isPinned(lattice()[node]))
                pinned.push_back(node);
        return pinned;
    }();
    for (const std::size_t node : s_pinned)
        changes[node] = {};
}

} // namespace

SymBlock& SymBlock::operator+=(const SymBlock& b)
{
    xx += b.xx, yy += b.yy, zz += b.zz, yz += b.yz, xz += b.xz, xy += b.xy;
    return *this;
}

Springnet::Springnet()
    : m_velocities(kNodes), m_springs(makeSprings()), m_diagonal(kNodes), m_couplings(m_springs.size()),
      m_residual(kNodes), m_change(kNodes), m_direction(kNodes), m_product(kNodes)
{
    for (const LatticePoint p : lattice())
        m_positions.push_back({float(p.x) * kScale.x, float(p.y) * kScale.y, float(p.z) * kScale.z});
    // Five seconds in all, the longest step first. The speed left over is cleared by reset, which
    // needs m_rest to be stored before it.
    for (const float seconds : {2.0f, 1.0f, 1.0f, 0.5f, 0.25f, 0.25f})
        step(seconds);
    m_rest = m_positions;
    reset();
}

void Springnet::reset()
{
    m_positions = m_rest;
    std::ranges::fill(m_velocities, Vector3());
}

void Springnet::applyImpact(Vector3 position, Vector3 velocity)
{
    constexpr std::size_t kTouched = 6;
    constexpr float kPush = 1, kSwing = 10;
    std::vector<std::uint16_t> nearest;
    for (std::uint16_t node = 0; node < kNodes; ++node)
        if (!isPinned(lattice()[node]))
            nearest.push_back(node);
    // The sort is stable, so equal distances go to the lower node and the same hit gives the same
    // result.
    std::ranges::stable_sort(nearest, {},
                             [&](std::uint16_t node) { return VEC3_distance(m_positions[node], position); });
    for (std::size_t k = 0; k < kTouched; ++k)
    {
        // Weights run from 1 down to 1/6: a velocity of 3 moves the nearest node by 3 and adds 30
        // to its velocity, the sixth by 0.5 and 5.
        const float weight = float(kTouched - k) / kTouched;
        m_positions[nearest[k]] += kPush * weight * velocity;
        m_velocities[nearest[k]] += kSwing * weight * velocity;
    }
}

// The backward Euler step solves (1 - h^2 dF/dx - h dF/dv) change = h (F + h dF/dx v) for the change of the
// velocities v, where h is the step's length. A node's mass is 1.
void Springnet::buildSystem(float seconds)
{
    struct Kind
    {
        float stiffness, restLength;
    };
    // The frame's negative length keeps its edges tight.
    constexpr Kind kKinds[] = {{200, -2.0f * kCell}, {100, 0.8f * kCell}}; // by NetSpring::Type
    constexpr Vector3 kWeight = {0, -125, 0};
    constexpr float kShortest = 0.01f, kDamping = 3, kDrag = 1;

    for (std::size_t node = 0; node < kNodes; ++node)
    {
        // Drag enters the matrix through this term and the right-hand side through the current
        // velocity. The assignment also clears the last step's block.
        const float diagonal = 1 + seconds * kDrag;
        m_diagonal[node] = {diagonal, diagonal, diagonal};
        m_residual[node] = seconds * (kWeight - kDrag * m_velocities[node]);
    }
    for (std::size_t i = 0; i < m_springs.size(); ++i)
    {
        const NetSpring spring = m_springs[i];
        const auto [stiffness, restLength] = kKinds[std::size_t(spring.type)];
        const Vector3 way = m_positions[spring.a] - m_positions[spring.b];
        // Keeps the divisions finite. Two nodes at one spot give u = 0 and so no force.
        const float length = std::max(VEC3_length(way), kShortest);
        const Vector3 u = way / length, relative = m_velocities[spring.a] - m_velocities[spring.b];
        // Positive when the ends move apart; the damping then pulls them together.
        const float approach = VEC3_dot(relative, u);
        // The stiffness across the spring is stiffness + across. Without relative motion that is
        // stiffness * (1 - restLength / length): a mesh spring pressed to 16 has 100 * (1 - 25.6 /
        // 16) = -60, and this is how the system can lose its definiteness. A frame spring's
        // negative length keeps it positive.
        const float across = (kDamping * approach - stiffness * restLength) / length;
        const Vector3 force = (stiffness * (restLength - length) - kDamping * approach) * u;
        const Vector3 drift = isotropic(stiffness + across, -across, u) * relative;
        const Vector3 push = seconds * (force - seconds * drift);
        m_residual[spring.a] += push;
        m_residual[spring.b] -= push;

        const float square = seconds * seconds;
        // This spring's share of -h^2 dF/dx - h dF/dv. It is added to the diagonal blocks of both
        // ends, and multiplySystem subtracts it between them, which keeps the matrix symmetric as
        // conjugate gradients require.
        m_couplings[i] = isotropic(square * (stiffness + across), seconds * kDamping - square * across, u);
        m_diagonal[spring.a] += m_couplings[i];
        m_diagonal[spring.b] += m_couplings[i];
    }
    holdPinned(m_residual);
}

void Springnet::multiplySystem(const Vector3N& vector, Vector3N& product) const
{
    // The product must be another vector than the input, which the second loop still reads.
    for (std::size_t node = 0; node < kNodes; ++node)
        product[node] = m_diagonal[node] * vector[node];
    for (std::size_t i = 0; i < m_springs.size(); ++i)
    {
        const NetSpring spring = m_springs[i];
        product[spring.a] -= m_couplings[i] * vector[spring.b];
        product[spring.b] -= m_couplings[i] * vector[spring.a];
    }
    holdPinned(product);
}

// Solves the system by conjugate gradients.
void Springnet::step(float seconds)
{
    constexpr int kMostIterations = 100;
    constexpr float kTolerance = 0.1f;
    buildSystem(seconds);
    std::ranges::fill(m_change, Vector3());
    m_direction = m_residual;
    float delta = dot(m_residual, m_residual);
    // Squared like delta, so the solver stops when the residual is a tenth as long as at the
    // start: delta falls from 400 to 4, say. A zero residual skips the loop and its divisions.
    const float enough = kTolerance * kTolerance * delta;
    for (int i = 0; i < kMostIterations && delta > enough; ++i)
    {
        multiplySystem(m_direction, m_product);
        const float curvature = dot(m_direction, m_product);
        if (!(curvature > 0)) // a crumpled net's system need not be positive definite
            break;
        const float alpha = delta / curvature;
        addScaled(m_change, alpha, m_direction);
        addScaled(m_residual, -alpha, m_product);
        const float before = std::exchange(delta, dot(m_residual, m_residual));
        for (std::size_t node = 0; node < kNodes; ++node)
            m_direction[node] = m_residual[node] + (delta / before) * m_direction[node];
    }
    // Velocities first: the positions move with the new ones, as backward Euler demands. After an
    // early stop the change found so far is used.
    addScaled(m_velocities, 1, m_change);
    addScaled(m_positions, seconds, m_velocities);
}

// Built once. The corners' node numbers follow the order of Springnet::positions(), so they stay
// valid while the cloth moves.
const std::vector<NetTriangle>& NET_triangles()
{
    static const std::vector<NetTriangle> s_triangles = makeTriangles();
    return s_triangles;
}

} // namespace Effects::RM_NET
