// The cloth over the shoulders. A shirt that only knew the trunk and the upper arm would be pinched between
// them when an arm is lifted above the head.
#pragma once

#include "anim/pose/pose.h"

// Changes the world matrices that this pose has given to the two collar bones: each gets half of the rotation
// from the chest to the arm, about the shoulder joint. The shirt's shoulders are attached to them.
void RMPLAYER_halveShoulders(std::span<const QVGLAnim::BonePose> pose, std::span<Matrix44> world);
