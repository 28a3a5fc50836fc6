// Running in all directions: a move group has a row for each direction of movement relative to the facing,
// and a row has looping clips from the slowest to the fastest. Two rows and two loops of each are blended,
// all at the same phase of a cycle of two steps.
//
// Speeds are units per frame, angles turns. The relative direction is the facing minus the movement
// direction.
#pragma once

#include "anim/bank/sequence.h"

namespace Animation
{

// Reduces a phase or a direction to [0, 1). Values just below 1 become 0.
inline float ANIM_wrapPhase(float value)
{
    const float rest = value - std::floor(value);
    return rest > 0.9999f ? 0 : rest;
}

struct SpeedGroup : BankItem
{
    SpeedGroup() : BankItem(ItemType::speedGroup) {}

    struct Entry
    {
        ItemReference<Sequence> sequence;
        float length = 0, speed = 0;
    };
    std::vector<Entry> entries; // the slowest first
    float turn = 0;             // their movement direction minus their facing
};

struct MoveGroup : BankItem
{
    MoveGroup() : BankItem(ItemType::moveGroup) {}

    // In a list of groups: the relative direction that this one is for, and the window around it that it can
    // serve.
    float direction = 0, leftTolerance = 0, rightTolerance = 0;
    struct Row
    {
        ItemReference<SpeedGroup> group;
        float direction = 0;
    };
    std::vector<Row> rows; // sorted by direction; the last repeats the first, plus one turn

    // For each speed in steps of kPhaseStep, the phase reached by a runner who accelerates to it from rest.
    static constexpr float kPhaseStep = 0.4f;
    std::vector<float> startPhases;
};

// The two neighbours to blend: entries of a row for a speed, or rows for a direction.
struct GroupBracket
{
    int low = 0, high = 0;
    float blend = 0; // the high one's share
};
struct SpeedBracket : GroupBracket
{
    float rate = 0; // cycles per frame
};
SpeedBracket MOVEGROUP_setSpeed(const SpeedGroup& row, float speed);
GroupBracket MOVEGROUP_selectRows(const MoveGroup& group, float relativeDirection);

// The two rows around a relative direction, for whoever has several questions about the same direction.
class GroupRows
{
public:
    GroupRows(const MoveGroup& group, float relativeDirection);

    float topSpeed() const;
    float lowSpeed() const;
    float cycleLength(float speed) const; // frames

private:
    const SpeedGroup *m_low, *m_high;
    float m_blend;
};

float MOVEGROUP_getTopSpeed(const MoveGroup& group, float relativeDirection);
float MOVEGROUP_getLowSpeed(const MoveGroup& group, float relativeDirection);
float MOVEGROUP_getCycleLength(const MoveGroup& group, float relativeDirection, float speed); // frames
// Returns the share of a cycle that passes while a runner accelerates from one speed to the other.
float MOVEGROUP_getPhaseDifference(const MoveGroup& group, float speedBefore, float speedAfter);

// The state of a runner, whose facing is `moveDirection` plus `relativeDirection`.
struct GroupMotion
{
    float moveDirection, speed, phase, relativeDirection;
};
void MOVEGROUP_evaluatePose(const MoveGroup& group, const GroupMotion& motion, PoseList& pose,
                            AnimHandleCache& handles, bool withTracks);

// The loader calls these to derive speeds, directions and start phases, after preparing the items referred
// to.
void MOVEGROUP_prepare(SpeedGroup& row);
void MOVEGROUP_prepare(MoveGroup& group);

} // namespace Animation
