// The animation data of a match: skeleton, pose engine with its clips, and the bank of moves. It is loaded at
// match entry and freed at the match's end; only the skeleton stays for the next match.
#pragma once

#include "anim/bank/bank.h"

namespace Animation
{

struct LocomotionTables;

// Loads qvglanim.big, moai.viv and animlist.bin from data/cmn/be. Returns false, with a message that names
// the file, when one is missing or damaged; nothing stays half loaded then.
bool ANIM_initMatchAnimation();
// The same with the first two archives given as they lie in memory.
bool ANIM_initMatchAnimation(std::span<const std::byte> skeletons, std::span<const std::byte> clips);
// All actors must be gone before.
void ANIM_shutdownMatchAnimation();

// Identifies the bank's list of moves. Recorded poses name a move by its place in this list, so another list
// would show other moves. Also works outside a match; returns 0 when the file cannot be read.
std::uint64_t ANIM_getMoveListHash();

// The functions below are valid only between ANIM_initMatchAnimation() and ANIM_shutdownMatchAnimation().
MOPoseEngine& ANIM_getPoseEngine();
const SequenceBank& ANIM_getGlobalBank();
const LocomotionTables& ANIM_getLocomotionTables();

// These return the item of the match's bank with that name; null when there is none, or it is of another
// type.
const BankItem* MOVEGROUP_find(std::string_view name);
const Sequence* ANIM_findSequence(std::string_view name);
const MoveGroup* ANIM_findMoveGroup(std::string_view name);

} // namespace Animation
