// Which bones move a vertex, and by how much.
#pragma once

#include "system/vector.h"

#include <cstdint>
#include <map>
#include <vector>

namespace Forge
{

// Shares by bone index; they add up to 1. None means bone 0.
using BoneWeights = std::map<int, float>;

inline BoneWeights onBone(int bone)
{
    return {{bone, 1}};
}

// Returns `from` at 0 and `to` at 1.
BoneWeights mixWeights(const BoneWeights& from, const BoneWeights& to, float share);

// The bones along a limb or the spine, in their order. Each takes over from the one before at its joint,
// gradually from `blend` before the joint to `blend` after it. The first one's joint only gives the
// direction.
struct BoneChain
{
    struct Link
    {
        int bone;
        Vector3 joint;
        float blend = 0;
    };
    std::vector<Link> links;

    BoneWeights weightsAt(Vector3 point) const;
};

// Weights as a model stores them: at most three bones, in quarters, so that few different ones remain.
using Mixture = std::map<std::uint8_t, int>;
inline constexpr int kMixtureSteps = 4;
Mixture quantise(const BoneWeights& weights);

} // namespace Forge
