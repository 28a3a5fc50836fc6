// Connects model sets with their skeletons and animation banks. It owns the bone palette, which skinning
// render methods read as "QVGLAnimationBuffer", and one pose buffer that all modules share.
#pragma once

#include "render/scene/model_set.h"

inline constexpr std::size_t kPaletteBones = 128;

std::span<Matrix44> SGR_getBonePalette();
QVGLAnim::PoseSpan SGR_getPoseBuffer(); // as many bones as the palette has

// These run the set's skeleton over its working bone count, and do nothing if it has no skeleton.
void SGR_poseToSkinning(const SGR::ModelSet& set, std::span<const QVGLAnim::BonePose> pose,
                        std::span<Matrix44> skinning);
void SGR_poseToWorld(const SGR::ModelSet& set, std::span<const QVGLAnim::BonePose> pose,
                     std::span<Matrix44> world);
void SGR_worldToSkinning(const SGR::ModelSet& set, std::span<const Matrix44> world,
                         std::span<Matrix44> skinning);
// The count may be lowered for a while, so that only the first bones are worked on. It must be put back.
int SGR_getBoneCount(const SGR::ModelSet& set);
void SGR_setBoneCount(SGR::ModelSet& set, int count);

// Starts the animation of this name, or the first one if the name is empty, from the first of the set's model
// files that has it. Returns false if none has.
bool SGR_selectAnimation(SGR::ModelSet& set, std::string_view name);
// Writes the selected animation's skinning matrices at that time, in frames, into the set's pose.
void SGR_animateModelSet(SGR::ModelSet& set, float time);
// Returns the selected animation's length in frames, or 0.
float SGR_getAnimationValue(const SGR::ModelSet& set);
