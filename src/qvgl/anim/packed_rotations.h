// The rotation arithmetic of the block-compressed channels, which their encoder must repeat exactly.
#pragma once

#include "qvgl/anim/compressed_records.h"
#include "system/quaternion.h"

// Completes a unit quaternion from x, y and z. If these are too long already, they are normalised and w is 0.
Quaternion QVGLANIM_rebuildQuatW(Vector3 parts, bool negative);

namespace QVGLAnim
{

// A hinge's bone rotation is after * (the rotation about the hinge's axis) * before.
struct HingeFrame
{
    Quaternion before, after;
};
HingeFrame hingeFrame(const HingeRange& range);

} // namespace QVGLAnim
