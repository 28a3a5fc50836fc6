// The body's pieces apart from the shirt and the head. All but the shorts are the left ones. Their texture
// coordinates run from 0 to 1.
#pragma once

#include "forge/people/anatomy.h"

namespace People
{

Mesh leftArm(const Anatomy& anatomy, Level level);
// `padding` thickens it into a glove. Only the finest hand has fingers, which follow their own bones.
Mesh leftHand(const Anatomy& anatomy, Level level, float padding);

Mesh leftShorts(const Anatomy& anatomy, Level level); // open where it joins its mirror image
Mesh leftLeg(const Anatomy& anatomy, Level level);
Mesh leftSock(const Anatomy& anatomy, Level level, float top, bool slim);
Mesh leftBoot(const Anatomy& anatomy, Level level);

int limbSides(Level level);

} // namespace People
