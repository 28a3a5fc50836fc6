#include "anim/match_animation.h"

#include "file/files.h"
#include "system/memory.h"
#include "system/print.h"

namespace Animation
{

static std::unique_ptr<MOPoseEngine> s_poses;
static std::unique_ptr<SequenceBank> s_bank;

bool ANIM_initMatchAnimation(std::span<const std::byte> skeletons, std::span<const std::byte> clips)
{
    ANIM_shutdownMatchAnimation();
    const MOQvglAnim* const skeleton = ANIM_loadMatchSkeleton(skeletons);
    if (!skeleton)
        return false;
    s_poses = std::make_unique<MOPoseEngine>(*skeleton);
    if (POSE_loadAnimationNames(*s_poses, clips, "moai.viv"))
    {
        constexpr const char* kMoves = "data/cmn/be/animlist.bin";
        const LoadedFile file = APP_loadfile("Animation", kMoves);
        if (file)
            s_bank =
                SequenceBank::load({static_cast<const std::byte*>(file.data), file.size}, kMoves, *s_poses);
        else
            PRINT_message("ANIM_initMatchAnimation - %s cannot be read\n", kMoves);
        MEM_free(file.data);
    }
    if (!s_bank)
        ANIM_shutdownMatchAnimation();
    return s_bank != nullptr;
}

void ANIM_shutdownMatchAnimation()
{
    s_bank.reset();
    s_poses.reset();
}

MOPoseEngine& ANIM_getPoseEngine()
{
    return *s_poses;
}

const SequenceBank& ANIM_getGlobalBank()
{
    return *s_bank;
}

const BankItem* MOVEGROUP_find(std::string_view name)
{
    return MOVEGROUP_findByName(*s_bank, name);
}

} // namespace Animation
