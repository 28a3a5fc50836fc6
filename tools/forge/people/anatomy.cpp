#include "forge/people/anatomy.h"

#include "forge/model/surfaces.h"
#include "forge/people/shading.h"
#include "forge/text/lines.h"
#include "system/number.h"

namespace People
{

Vector3 Ring::point(float around) const
{
    const float across = -std::cos(around * kTurn), ahead = std::sin(around * kTurn);
    const float radius = std::pow(
        std::pow(std::abs(across), squareness) + std::pow(std::abs(ahead), squareness), -1 / squareness);
    return {x + across * radius * width / 2, y, z + ahead * radius * depth / 2};
}

Ring Ring::grown(float margin) const
{
    return {y, width + 2 * margin, depth + 2 * margin, x, z, squareness, coarsest};
}

Mesh tube(const Rings& rings, int sides)
{
    const float halfSide = kTurn / 2 / float(sides), widening = halfSide / std::sin(halfSide);
    const auto [lowest, highest] = std::ranges::minmax(rings, {}, &Ring::y);
    const int rows = int(rings.size()) - 1;
    return Forge::grid(sides, rows,
                       [&](MeshVertex& vertex)
                       {
                           Ring ring = rings[std::size_t(std::lround(vertex.uv.v * float(rows)))];
                           ring.width *= widening;
                           ring.depth *= widening;
                           vertex.position = ring.point(vertex.uv.u);
                           vertex.uv.v = (highest.y - ring.y) / (highest.y - lowest.y);
                       });
}

Rings withHem(Rings rings, float thickness)
{
    constexpr float kTuck = 0.002f;
    Ring inner = rings.back().grown(-thickness);
    inner.y -= kTuck;
    rings.push_back(inner);
    return rings;
}

float numberIn(const std::vector<std::string>& words, std::size_t index)
{
    const std::optional<float> number =
        index < words.size() ? NUMBER_read<float>(words[index]) : std::nullopt;
    if (!number)
        throw Forge::Error("word " + std::to_string(index + 1) + " must be a number");
    return *number;
}

Anatomy::Anatomy(const Forge::Place& place) : m_skeleton(Motion::readBody(place))
{
    Rings* surface = nullptr;
    forEachLine(place, "content/people/body.txt",
                [&](const std::vector<std::string>& words)
                {
                    const auto number = [&](std::size_t index) { return numberIn(words, index); };
                    if (words[0] == "surface" && words.size() == 2)
                        surface = &m_surfaces[words[1]];
                    else if (surface)
                        surface->push_back({number(0), number(1), number(2), number(3), number(4), number(5),
                                            Level(number(6))});
                    else
                        throw Forge::Error("expected: surface NAME");
                });
}

int Anatomy::bone(std::string_view name) const
{
    const int found = Motion::findBone(m_skeleton, name);
    if (found < 0)
        throw Forge::Error("the skeleton has no bone " + std::string(name));
    return found;
}

Vector3 Anatomy::joint(std::string_view name) const
{
    Vector3 place;
    for (int above = bone(name); above >= 0; above = m_skeleton[above].parent)
        place += m_skeleton[above].joint;
    return place;
}

BoneChain::Link Anatomy::link(std::string_view name, float blend) const
{
    return {bone(name), joint(name), blend};
}

Rings Anatomy::rings(std::string_view surface, Level level) const
{
    Rings kept;
    if (const auto found = m_surfaces.find(surface); found != m_surfaces.end())
        std::ranges::copy_if(found->second, std::back_inserter(kept),
                             [&](const Ring& ring) { return ring.coarsest >= level; });
    if (kept.size() < 2)
        throw Forge::Error("content/people/body.txt: the surface " + std::string(surface) +
                           " needs two rings at each level");
    return kept;
}

Ring Anatomy::ringAt(std::string_view surface, float y) const
{
    const Rings all = rings(surface, Level::high);
    const auto below =
        std::find_if(all.begin() + 1, all.end() - 1, [&](const Ring& ring) { return ring.y <= y; });
    const Ring &a = below[-1], &b = *below;
    const float share = std::clamp((a.y - y) / (a.y - b.y), 0.0f, 1.0f);
    return {y,
            mix(a.width, b.width, share),
            mix(a.depth, b.depth, share),
            mix(a.x, b.x, share),
            mix(a.z, b.z, share),
            mix(a.squareness, b.squareness, share)};
}

Mesh Anatomy::mirrored(Mesh left) const
{
    return left.mirror([&](int index) { return m_skeleton[index].mirror; });
}

// The shirt and the shorts share these weights, so that neither comes through the other.
BoneWeights Anatomy::trunkWeights(Vector3 point) const
{
    constexpr float kBlend = 0.1f, kMiddleHalfWidth = 0.04f;
    const BoneWeights spine = BoneChain{
        {link("pelvis"), link("waist", kBlend), link("spine", kBlend),
         link("chest", kBlend)}}.weightsAt(point);
    // The seat stays with the pelvis further down than the groin does, or it would flatten in a stride.
    constexpr float kSeatDrop = 0.25f, kBelowJoint = 0.035f;
    const float hipHeight = joint("left_hip").y - kBelowJoint + kSeatDrop * std::min(point.z, 0.0f);
    const float onThigh = ramp(hipHeight + kBlend, hipHeight - kBlend, point.y);
    constexpr float kCrotchHeight = 0.82f;
    if (point.y > kCrotchHeight && std::abs(point.x) < kMiddleHalfWidth / 2)
        return Forge::mixWeights(spine, Forge::mixWeights(on("left_hip"), on("right_hip"), 0.5f),
                                 onThigh > 0.4f ? 0.5f : 0);
    return Forge::mixWeights(spine, on(point.x > 0 ? "left_hip" : "right_hip"), onThigh);
}

BoneWeights Anatomy::armWeights(Vector3 point) const
{
    return BoneChain{{link("left_shoulder"), link("left_upper_arm", 0.1f), link("left_elbow", 0.06f),
                      link("left_forearm", 0.1f), link("left_wrist", 0.03f)}}
        .weightsAt(point);
}

BoneWeights Anatomy::legWeights(Vector3 point) const
{
    return BoneChain{{link("left_hip"), link("left_knee", 0.07f), link("left_ankle", 0.05f)}}.weightsAt(
        point);
}

Mesh weighed(Mesh mesh, const Anatomy& anatomy, BoneWeights (Anatomy::*weightsAt)(Vector3) const)
{
    return mesh.forEachVertex([&](MeshVertex& vertex)
                              { vertex.weights = (anatomy.*weightsAt)(vertex.position); });
}

} // namespace People
