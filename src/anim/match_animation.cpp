/*
 * Owns the pose engine, the move bank and the locomotion tables, which are built in that order,
 * since the bank is loaded with the engine and the tables are made from the bank. A failed step
 * leaves the later ones empty, so the tables alone show whether loading succeeded. The getters and
 * finders dereference these objects without a check. The hash function can also read the move file
 * by itself.
 */
#include "anim/match_animation.h"

#include "anim/actor/locomotion_tables.h"
#include "anim/pose/pose.h"
#include "file/files.h"
#include "system/memory.h"
#include "system/print.h"
#include "system/state_hash.h"

namespace Animation
{

namespace
{

std::unique_ptr<MOPoseEngine> s_poses;
std::unique_ptr<SequenceBank> s_bank;
std::optional<LocomotionTables> s_locomotion;

constexpr const char* kMoves = "data/cmn/be/animlist.bin";

// A file that is in memory for as long as this object lives.
class AnimationFile
{
public:
    explicit AnimationFile(const char* path) : m_file(APP_loadfile("Animation", path))
    {
        if (!m_file)
            PRINT_message("ANIM_initMatchAnimation - %s cannot be read\n", path);
    }
    ~AnimationFile() { MEM_free(m_file.data); }
    // A copy would free the same memory a second time.
    AnimationFile(const AnimationFile&) = delete;
    AnimationFile& operator=(const AnimationFile&) = delete;

    explicit operator bool() const { return bool(m_file); }
    std::span<const std::byte> bytes() const
    {
        return {static_cast<const std::byte*>(m_file.data), m_file.size};
    }

private:
    LoadedFile m_file;
};

} // namespace

bool ANIM_initMatchAnimation()
{
    // Both files are opened before either is tested, so two missing files give two messages. Their
    // memory is freed on return, so nothing that is kept may point into it.
    const AnimationFile skeletons("data/cmn/be/qvglanim.big"), clips("data/cmn/be/moai.viv");
    return skeletons && clips && ANIM_initMatchAnimation(skeletons.bytes(), clips.bytes());
}

bool ANIM_initMatchAnimation(std::span<const std::byte> skeletons, std::span<const std::byte> clips)
{
    // Without this, a bank from an earlier load would pass the test below even when the new one
    // failed.
    ANIM_shutdownMatchAnimation();
    const MOQvglAnim* const skeleton = ANIM_loadMatchSkeleton(skeletons);
    if (!skeleton)
        return false;
    s_poses = std::make_unique<MOPoseEngine>(*skeleton);
    if (POSE_loadAnimationNames(*s_poses, clips, "moai.viv"))
        if (const AnimationFile moves(kMoves); moves)
            s_bank = SequenceBank::load(moves.bytes(), kMoves, *s_poses);
    if (s_bank)
        s_locomotion = ANIM_buildLocomotionTables(*s_bank);
    // Also frees a pose engine or bank that was made before a later step failed.
    if (!s_locomotion)
        ANIM_shutdownMatchAnimation();
    return s_locomotion.has_value();
}

void ANIM_shutdownMatchAnimation()
{
    // The reverse of the order in which they were built.
    s_locomotion.reset();
    s_bank.reset();
    s_poses.reset();
}

std::uint64_t ANIM_getMoveListHash()
{
    // Items are added in list order, so moving, renaming or retyping one changes the result.
    const auto hashOf = [](std::span<const std::unique_ptr<BankItem>> items)
    {
        StateHash hash;
        for (const auto& item : items)
            hash.add(item->type, item->name);
        return hash.result();
    };
    if (s_bank)
        return hashOf(s_bank->items());
    const AnimationFile moves(kMoves);
    const std::optional<BankFile> list = moves ? ANIM_readBankFile(moves.bytes(), kMoves) : std::nullopt;
    return list ? hashOf(list->items) : 0;
}

MOPoseEngine& ANIM_getPoseEngine()
{
    return *s_poses;
}

const SequenceBank& ANIM_getGlobalBank()
{
    return *s_bank;
}

const LocomotionTables& ANIM_getLocomotionTables()
{
    return *s_locomotion;
}

const BankItem* MOVEGROUP_find(std::string_view name)
{
    return MOVEGROUP_findByName(*s_bank, name);
}

const Sequence* ANIM_findSequence(std::string_view name)
{
    return ANIM_findItem<Sequence>(*s_bank, name);
}

const MoveGroup* ANIM_findMoveGroup(std::string_view name)
{
    return ANIM_findItem<MoveGroup>(*s_bank, name);
}

} // namespace Animation
