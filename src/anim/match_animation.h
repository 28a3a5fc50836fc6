// What moves the players of a match: the pose engine and the bank of moves. Made when a match is entered,
// gone at its end.
#pragma once

#include "anim/bank/bank.h"
#include "anim/pose/pose.h"

namespace Animation
{

// The archives qvglanim.big and moai.viv as they lie in memory; the moves are read from animlist.bin. False,
// with one message, when something is missing or damaged: then the match cannot be entered, and nothing stays
// half loaded.
bool ANIM_initMatchAnimation(std::span<const std::byte> skeletons, std::span<const std::byte> clips);
void ANIM_shutdownMatchAnimation();

// Only during a match.
MOPoseEngine& ANIM_getPoseEngine();
const SequenceBank& ANIM_getGlobalBank();
// Any move of the match's bank by its name; null when there is none.
const BankItem* MOVEGROUP_find(std::string_view name);

} // namespace Animation
