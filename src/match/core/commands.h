// The only way into a running match: everything that changes it from outside is queued as a command and
// carried out at the start of the next step, in the order of queuing. So the same commands give the same
// match, from people, from a recording or from another machine.
#pragma once

#include "input/snapshot.h"

#include <variant>

struct ControllerInput
{
    int controller = 0;
    PadSnapshot pad;
};
struct ControllerSelect
{
    int controller = 0;
    int side = 0; // 0, 1; any other takes it off the pitch
};
struct SkipRequest
{
};
struct OptionsNotify
{
};
struct RandomSeed
{
    std::uint32_t seed = 0;
};
using FrameCommand = std::variant<ControllerInput, ControllerSelect, SkipRequest, OptionsNotify, RandomSeed>;

void AICMD_record(const FrameCommand& command);
void AICMD_endFrame(); // carries out what is queued
void AICMD_reset();    // forgets it
