// The command queue, the only way to affect a running match from outside. Commands are carried out at the
// start of the next step, in the order in which they were queued. The same commands therefore give the same
// match, whether they come from local players, a recording or another machine.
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
    int side = 0; // 0 or 1; any other value detaches the controller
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
// Queues a ControllerSelect for every controller, with the side that it is on in the input system.
void AICMD_recordSides();
void AICMD_endFrame(); // carries out what is queued
void AICMD_reset();    // discards the queue
