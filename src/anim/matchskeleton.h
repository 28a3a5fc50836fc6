// The skeleton that all players share, and the bank of their faces and hands. Both stay loaded while the
// program runs.
#pragma once

#include "qvgl/anim/bank.h"
#include "qvgl/anim/skeleton.h"

class DynamicLoader;

namespace Animation
{

struct MOQvglAnim
{
    std::unique_ptr<DynamicLoader> skeletonLoader, bankLoader;
    const Skeleton* skeleton = nullptr;
    const AnimationBank* bank = nullptr;
    QVGLAnim::BoneMask face, hand; // hand: the one whose fingers hand clips move
};

// From the archive data/cmn/be/qvglanim.big as it lies in memory. Once it has loaded, later calls change
// nothing. Null, with a message, when it cannot be used: then no match can be entered.
const MOQvglAnim* ANIM_loadMatchSkeleton(std::span<const std::byte> archive);
void ANIM_releaseMatchSkeleton();

} // namespace Animation
