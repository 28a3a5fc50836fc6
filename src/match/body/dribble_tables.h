// The moves with the ball at the feet, looked up once when the match's bank is loaded, and the rules that
// choose one for a direction, a speed and a foot. The dribble and marking nodes and the player AI use them.
#pragma once

#include "anim/actor/locomotion_tables.h"

namespace Animation
{

// The dribbler's pace. The order matters: classes are compared and stepped.
enum class DribbleClass : std::uint8_t
{
    slow,
    running,
    sprinting,
    jostling
};

inline DribbleClass ANIM_speedClass(bool jostling, float speed)
{
    if (jostling)
        return DribbleClass::jostling;
    const SpeedBand band = ANIM_speedBand(speed);
    if (band == SpeedBand::running)
        return DribbleClass::sprinting;
    return band == SpeedBand::jogging ? DribbleClass::running : DribbleClass::slow;
}

// Categories of sequences (BankItem::category).
inline constexpr int kCategoryRunningTrap = 7;
inline constexpr int kCategoryBallTouch = 20;
inline constexpr int kCategoryFeint = 29;

// Flags of kCategoryBallTouch.
inline constexpr std::uint32_t kTouchKeepsBall = 0x1;    // a turn or a touch that takes the ball along
inline constexpr std::uint32_t kTouchKickClasses = 0x1E; // pass, lofted pass, shot, chip
inline constexpr std::uint32_t kTouchHighBall = 0x20;
inline constexpr std::uint32_t kTouchJostled = 0x80;
inline constexpr std::uint32_t kTouchMirrored = 0x400;

struct DribbleTables
{
    static constexpr std::size_t kMostTraps = 64, kMostKicks = 160;

    struct Entry
    {
        std::uint32_t key;
        const Sequence* sequence;
    };
    std::vector<Entry> traps, kicks; // sorted by key

    // The variants are the plain dribble group where the bank lacks them.
    const MoveGroup *dribbleGroup, *closeControlGroup, *jostleLeftGroup, *jostleRightGroup;
    const MoveGroup* markingGroup;
    const BankItem* runningTraps; // a list of speed sets, by the ball's height
    const Sequence* closeFootTrap;

    // Each of these is null if the bank lacks it or it has no ball contact.
    const Sequence *slowToStand, *trapFromChest, *trapFromGround;
    struct SkilledVariant
    {
        const Sequence *plain, *skilled;
    };
    std::array<SkilledVariant, 2> halfTurns;
    std::array<SkilledVariant, 2> basicCuts; // to the left, to the right

    std::array<int, 4> turnDelays; // in frames, by skill grade
};

// Builds the tables for the match. Returns false, with a message, if the bank lacks a move without which
// nobody could receive or dribble.
bool ANIM_buildDribbleTables(const SequenceBank& bank);
const DribbleTables& ANIM_getDribbleTables();

// Returns the turn or touch for that pace, change of direction (in turns) and phase of the run, or null.
const Sequence* ANIM_findTrap(bool highBall, DribbleClass pace, float angle, float phase);

// These look up a kick by its flags, the player's speed and the kick's angle to his facing, or return null.
// The first one takes either foot. It prefers a kick whose mirror flag matches, then one that suits the side.
const Sequence* ANIM_findBestSequence(std::uint32_t flags, float speed, float angle, bool mirror, float side);
const Sequence* ANIM_findSequenceByKey(std::uint32_t flags, float speed, float angle, float phase);
// Returns whether the side that a move's flags name (-1, 0 or 1) is within 0.5 of the value.
bool ANIM_sideClassFits(const BankItem& item, float side);

// Searches the item's exits for a sequence of the category that shares a flag with the mask (any for 0).
// Returns the first one in the direction's sector, else the nearest in direction, else null.
const Sequence* MOVEGROUP_selectByDirection(const BankItem& item, float direction, int category,
                                            std::uint32_t mask);

// Returns the direction, relative to its starting facing, in which a sequence takes the ball; 0 without one.
float ANIM_getExitDirection(const Sequence& sequence);
// Returns where a move must start, at that facing, for its contact to meet the ball on its predicted path.
Vector3 ANIM_getContactStart(const SequenceEvent& contact, float facing);

} // namespace Animation
