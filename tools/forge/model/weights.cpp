/*
 * Works out, mixes and rounds bone weights. weightsAt walks along a chain and passes the share on
 * at each joint through mixWeights; quantise cuts weights down to a few whole steps.
 */
#include "forge/model/weights.h"

#include "forge/forge.h"

namespace Forge
{

BoneWeights mixWeights(const BoneWeights& from, const BoneWeights& to, float share)
{
    BoneWeights mixed;
    for (const auto& [bone, weight] : from)
        mixed[bone] += weight * (1 - share);
    for (const auto& [bone, weight] : to)
        mixed[bone] += weight * share;
    std::erase_if(mixed, [](const auto& entry) { return entry.second <= 0; });
    return mixed;
}

BoneWeights BoneChain::weightsAt(Vector3 point) const
{
    BoneWeights weights = onBone(links.at(0).bone);
    for (std::size_t i = 1; i < links.size(); ++i)
    {
        const Link& link = links[i];
        const float beyond = VEC3_dot(point - link.joint, VEC3_normalize(link.joint - links[i - 1].joint));
        // With a blend of 2, a point 1 beyond the joint gives this link 0.75. Without a blend the
        // joint is a sharp cut.
        const float share =
            link.blend > 0 ? std::clamp(0.5f + beyond / (2 * link.blend), 0.0f, 1.0f) : beyond > 0;
        // A joint not yet reached ends the walk, so later links cannot take hold.
        if (share == 0)
            break;
        weights = mixWeights(weights, onBone(link.bone), share);
    }
    return weights;
}

Mixture quantise(const BoneWeights& weights)
{
    constexpr std::size_t kMostBones = 3;
    std::vector<std::pair<int, float>> strongest(weights.begin(), weights.end());
    std::ranges::stable_sort(strongest, std::greater(), &std::pair<int, float>::second);
    // No weights at all become the whole of bone 0.
    strongest.resize(std::clamp<std::size_t>(strongest.size(), 1, kMostBones), {0, 1});
    float total = 0;
    for (const auto& [bone, weight] : strongest)
        total += weight;

    // Each quarter goes to the bone that is owed the most.
    Mixture mixture;
    for (int step = 0; step < kMixtureSteps; ++step)
    {
        // Of weights 0.9 and 0.1, the first is still owed 0.15 after three quarters, so it takes
        // the fourth too and the weak bone drops out.
        auto& [bone, owed] = *std::ranges::max_element(strongest, {}, &std::pair<int, float>::second);
        if (bone < 0 || bone > UINT8_MAX)
            throw Error("there is no bone " + std::to_string(bone));
        ++mixture[std::uint8_t(bone)];
        owed -= total / kMixtureSteps;
    }
    return mixture;
}

} // namespace Forge
