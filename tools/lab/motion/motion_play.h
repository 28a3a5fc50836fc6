// The game's moves as the game itself reads and samples them, for subjects that look at them.
#pragma once

#include "anim/bank/speed_set.h"
#include "anim/match_animation.h"
#include "anim/pose/pose_list.h"
#include "lab/motion/motion_sheet.h"

namespace Lab
{

inline constexpr float kMetres = 0.3048f / 16; // in a unit of the pitch

// Returns the body that has these bone matrices, with the fingers of the pose. The animation must be loaded.
BodyShot shotOfBones(const Animation::WorldBones& world, const Animation::Pose& pose, Vector3 root);

class MovePlayer
{
public:
    MovePlayer();
    ~MovePlayer();
    MovePlayer(const MovePlayer&) = delete;
    MovePlayer& operator=(const MovePlayer&) = delete;

    bool ready() const { return m_handles.has_value(); } // else the log says what is missing
    const Animation::SequenceBank& bank() const { return Animation::ANIM_getGlobalBank(); }

    Animation::Pose pose(const Animation::Sequence& move, float time);
    BodyShot shot(const Animation::Sequence& move, float time, bool mirror = false);
    // Two clips of a set, mixed.
    BodyShot shot(const Animation::SpeedSet::Bracket& mixed, float time);
    // One who runs ahead along +z and looks aside by the relative direction (degrees, + to the left).
    BodyShot shot(const Animation::MoveGroup& group, float metresPerSecond, float looks, float phase);

private:
    BodyShot shotOf(Animation::PoseList&& list, Vector3 root) const;

    std::optional<Animation::AnimHandleCache> m_handles;
};

} // namespace Lab
