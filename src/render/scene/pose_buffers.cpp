/*
 * Allocates the bone palette, publishes it as a global symbol, and turns animations into matrices
 * for model sets. SGR_selectAnimation attaches a controller to a model file; SGR_animateModelSet
 * later finds that controller, evaluates it into the shared pose buffer and converts the result
 * into the set's own pose. The conversions go through skeletonFits, so a set without a skeleton,
 * or with spans that are too short, is left untouched.
 */
#include "render/scene/pose_buffers.h"

#include "qvgl/object/symbols.h"
#include "system/memory.h"

namespace
{

using BonePalette = std::array<Matrix44, kPaletteBones>;

BonePalette* s_bonePalette = nullptr; // in the memory region, since object files refer to it
std::optional<QVGL::SymbolEntry<Ref<void>>> s_paletteSymbol;
std::array<QVGLAnim::BonePose, kPaletteBones> s_poseBuffer;

void SGR_initPoseBuffers()
{
    s_bonePalette = MEM_new<BonePalette>("SGSM::Bone palette", 0);
    if (!s_bonePalette)
        ERROR_report("SGR_initPoseBuffers - out of memory\n");
    s_paletteSymbol.emplace(QVGL::gGlobalSymbols, "QVGLAnimationBuffer", s_bonePalette);
}

void SGR_freePoseBuffers()
{
    // The symbol goes before the memory, so that the global table never refers to a freed palette.
    s_paletteSymbol.reset();
    MEM_delete(std::exchange(s_bonePalette, nullptr));
}

const ShellStep kStartPose(RendererStart::pose, "pose buffers", SGR_initPoseBuffers);
const ShellStep kEndPose(RendererEnd::pose, "pose buffers", SGR_freePoseBuffers);

// A file may bring a skeleton with more bones than the buffers have.
bool skeletonFits(const SGR::ModelSet& set, std::size_t inputBones, std::size_t outputBones)
{
    // Both spans must hold every working bone: with 128 input and 60 output entries, a skeleton of
    // 61 bones is refused.
    return set.skeleton && set.skeleton->boneCount <= std::min(inputBones, outputBones);
}

QVGLAnim::Controller* findAnimation(const SGR::ModelSet& set)
{
    for (const auto& model : set.models)
        if (model->file->animation)
            return model->file->animation.get();
    return nullptr;
}

} // namespace

std::span<Matrix44> SGR_getBonePalette()
{
    // Valid only between the init and end steps, because the pointer is null outside them.
    return *s_bonePalette;
}

QVGLAnim::PoseSpan SGR_getPoseBuffer()
{
    return s_poseBuffer;
}

void SGR_poseToSkinning(const SGR::ModelSet& set, std::span<const QVGLAnim::BonePose> pose,
                        std::span<Matrix44> skinning)
{
    if (skeletonFits(set, pose.size(), skinning.size()))
        set.skeleton->BuildSkinMatricesFromPose(pose, skinning);
}

void SGR_poseToWorld(const SGR::ModelSet& set, std::span<const QVGLAnim::BonePose> pose,
                     std::span<Matrix44> world)
{
    if (skeletonFits(set, pose.size(), world.size()))
        set.skeleton->BuildWorldMatrices(pose, world);
}

void SGR_worldToSkinning(const SGR::ModelSet& set, std::span<const Matrix44> world,
                         std::span<Matrix44> skinning)
{
    if (skeletonFits(set, world.size(), skinning.size()))
        set.skeleton->BuildSkinMatrices(world, skinning);
}

int SGR_getBoneCount(const SGR::ModelSet& set)
{
    return set.skeleton ? int(set.skeleton->boneCount) : 0;
}

void SGR_setBoneCount(SGR::ModelSet& set, int count)
{
    if (set.skeleton)
        set.skeleton->boneCount = std::uint32_t(count);
}

bool SGR_selectAnimation(SGR::ModelSet& set, std::string_view name)
{
    for (const auto& model : set.models)
    {
        const AnimationBank* const bank = model->file->animationBank;
        if (!bank || !bank->recordCount)
            continue;
        // Entry 0 exists because empty banks were skipped above. A negative entry means that this
        // bank lacks the name, and the search goes on to the next file.
        if (const int entry = name.empty() ? 0 : QVGLANIM_findChannelByName(*bank, name); entry >= 0)
        {
            model->file->animation = QVGLANIM_createChannel(bank->record(entry));
            return model->file->animation != nullptr;
        }
    }
    return false;
}

void SGR_animateModelSet(SGR::ModelSet& set, float time)
{
    QVGLAnim::Controller* const animation = findAnimation(set);
    if (!animation || !skeletonFits(set, s_poseBuffer.size(), set.pose.size()))
        return;
    // The buffer is shared, so it starts from the rest pose rather than from what its last user
    // left in it.
    set.skeleton->SetRestPose(s_poseBuffer);
    animation->EvaluateMasked(time, s_poseBuffer, nullptr);
    SGR_poseToSkinning(set, s_poseBuffer, set.pose);
}

float SGR_getAnimationValue(const SGR::ModelSet& set)
{
    const QVGLAnim::Controller* const animation = findAnimation(set);
    return animation ? animation->GetLength().value_or(0) : 0;
}
