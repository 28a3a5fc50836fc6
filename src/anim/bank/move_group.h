// Running in all directions: a move group has a row for each way that a body can go while it looks ahead, and
// a row has loops from the slowest to the fastest. Two rows and two loops of each are mixed, all at the same
// phase of a cycle of two steps.
//
// Speeds are units a frame, angles turns. The relative direction is from where he runs to where he looks.
#pragma once

#include "anim/bank/sequence.h"

namespace Animation
{

// A phase or direction within one turn. What lies just below a whole one counts as 0.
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
    float turn = 0;             // the way they go
};

struct MoveGroup : BankItem
{
    MoveGroup() : BankItem(ItemType::moveGroup) {}

    // In a list of groups: the relative direction that this one is for, and how far it can be stretched.
    float direction = 0, leftTolerance = 0, rightTolerance = 0;
    struct Row
    {
        ItemReference<SpeedGroup> group;
        float direction = 0;
    };
    std::vector<Row> rows; // rising; the last one is the first again, a turn later

    // The phase that a runner has reached who began at rest, for each speed in steps of kPhaseStep.
    static constexpr float kPhaseStep = 0.4f;
    std::vector<float> startPhases;
};

// Which two entries of a row make a speed, or which two rows a direction.
struct GroupBracket
{
    int low = 0, high = 0;
    float blend = 0; // the high one's share
};
struct SpeedBracket : GroupBracket
{
    float rate = 0; // cycles a frame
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
// How much of a cycle a runner goes through while his speed changes.
float MOVEGROUP_getPhaseDifference(const MoveGroup& group, float speedBefore, float speedAfter);

// One who runs along `moveDirection` and looks elsewhere by the relative direction.
struct GroupMotion
{
    float moveDirection, speed, phase, relativeDirection;
};
void MOVEGROUP_evaluatePose(const MoveGroup& group, const GroupMotion& motion, PoseList& pose,
                            AnimHandleCache& handles, bool withTracks);

// For the loader, once what they hold is ready.
void MOVEGROUP_prepare(SpeedGroup& row);
void MOVEGROUP_prepare(MoveGroup& group);

} // namespace Animation
