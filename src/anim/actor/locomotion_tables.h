// The moves that actors start by themselves: the basic groups, turn transitions and idles. They are looked up
// once, when the match's bank is loaded.
#pragma once

#include "anim/bank/bank.h"

namespace Animation
{

// Returns which of eight sectors an angle lies in: 0 around 0, 2 around a quarter turn, 4 around half a turn.
inline int ANIM_directionSector(float turns)
{
    return int((ANIM_wrapPhase(turns) + 1 / 16.0f) * 8) % 8;
}

// Returns which half of the cycle of two steps a phase lies in, and so which foot comes next: 0 or 1.
inline int ANIM_footPhase(float phase)
{
    constexpr float kSecondFootFrom = 0.13f, kSecondFootUntil = 0.63f;
    phase = ANIM_wrapPhase(phase);
    return phase > kSecondFootFrom && phase <= kSecondFootUntil;
}

enum class SpeedBand
{
    standing,
    walking,
    jogging,
    running
};

inline SpeedBand ANIM_speedBand(float speed)
{
    constexpr float kRunsFrom = 6.5f, kJogsAbove = 3, kWalksAbove = 0.04f;
    if (speed >= kRunsFrom)
        return SpeedBand::running;
    if (speed > kJogsAbove)
        return SpeedBand::jogging;
    return speed > kWalksAbove ? SpeedBand::walking : SpeedBand::standing;
}

// Categories of sequences (BankItem::category).
inline constexpr int kCategoryTransition = 1;
inline constexpr int kCategoryLocomotionEntry = 18; // not played: the actor goes on in its move group instead
inline constexpr int kCategoryIdle = 21;

// Flags of idles. Every other bit stands for an occasion that an actor's idle mask can allow.
inline constexpr std::uint32_t kIdleExclusive = 0x1; // only for masks that have this bit too
inline constexpr std::uint32_t kIdleMarked = 0x40;   // see VORNActor::getIdleSequenceFlag()

// The change that a runner wants to make, and the stride he is in.
struct TurnRequest
{
    float turn;         // wanted minus present movement direction
    float speed, phase; // at present
    float bodyAngle;    // facing minus movement direction, at present
    float wantedBodyAngle;
};

struct LocomotionTables
{
    static constexpr std::size_t kMostTransitions = 40, kMostIdles = 39;

    const MoveGroup *runGroup, *walkGroup;
    const MoveGroup* keeperWithBallGroup; // may be null
    const MoveGroup* armUpGroup;          // a run with a raised arm; may be null
    const Sequence *stand, *defaultIdle;

    struct Transition
    {
        std::uint32_t key;
        const Sequence* sequence;
    };
    std::vector<Transition> transitions;

    struct Idle
    {
        const Sequence* sequence;
        int weight;
    };
    std::vector<Idle> idles;
};

// Returns nothing, with a message, when the bank lacks a move that every actor needs.
std::optional<LocomotionTables> ANIM_buildLocomotionTables(const SequenceBank& bank);

// Returns the turn sequence made for that change of direction, speed and foot, or null.
const Sequence* ANIM_findTransition(const LocomotionTables& tables, const TurnRequest& request);

// Draws an idle by weight from those that the mask allows, with one RAND_next16. Returns null when there is
// none.
const Sequence* ANIM_drawIdle(const LocomotionTables& tables, std::uint32_t mask);

} // namespace Animation
