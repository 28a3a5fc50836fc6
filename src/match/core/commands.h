// The queue of frame commands, the only way to affect a running match from outside. A command is stored as
// bytes, and the end of the frame carries out all of them in the order in which they were queued. The same
// bytes therefore give the same match, whether they come from local players, a recording or another machine.
#pragma once

#include "input/snapshot.h"

#include <functional>
#include <span>
#include <string_view>

enum FrameCommand : std::uint8_t
{
    CMD_CONTROL_INPUT0 = 0, // and the next 19, one for each controller: its ControllerInput
    CMD_CONTROLLER_SELECT = 20,
    CMD_CONTROLLER_CHANGED,
    CMD_CONTROLLER_SKIP,
    CMD_OPTIONS_NOTIFY,
    CMD_OPTIONS_RANDOMSEED, // both generators go on from this number of 32 bits
    CMD_OPTIONS_ALLOPTIONS,
    CMD_TEAM_MANAGEMENT_SUBSTITUTION, // this one and those up to the end of the frame do nothing
    CMD_TEAM_MANAGEMENT_FORMATION,
    CMD_ANNOTATION_ADD,
    CMD_DEBUG_BALLPOS,
    CMD_DEBUG_FRAMENUM,
    CMD_DEBUG_FRAMETIME,
    CMD_DEBUG_STUPIDTEAM,
    CMD_DEBUG_STUPIDGOALIE,
    CMD_DEBUG_ENDHALF,
    CMD_DEBUG_SETPIECE,
    CMD_TESTBED_CONFIG,
    CMD_TESTBED_PLATFORM,
    CMD_TESTBED_MOVEBALL,
    CMD_TESTBED_MOVEBALLTRAJ,
    CMD_TESTBED_MOVEPLAYER,
    CMD_TESTBED_CAUSEFOUL,
    CMD_TESTBED_CAUSEINJURY,
    CMD_TESTBED_CAUSEPENALTY,
    CMD_END_FRAME, // carries out the queue
    CMD_END_FILE   // the same, and stops it
};

struct ControllerInput
{
    std::array<PadSnapshot, 2> snapshots; // as MatchController holds them, after it has turned to the other
};
static_assert(sizeof(ControllerInput) == 96);
struct ControllerSelect
{
    std::int32_t controller = 0;
    std::int32_t side = 0; // 0 or 1; any other value detaches the controller
    std::array<std::int32_t, 2> unused{};
};
static_assert(sizeof(ControllerSelect) == 16);

// Returns the size of the command's argument in bytes. What doesn't fit into the queue's 16 KB is left out.
int AICMD_record(FrameCommand command, std::span<const std::byte> argument = {});
template<class Argument>
requires(!std::convertible_to<const Argument&, std::span<const std::byte>>) int AICMD_record(
    FrameCommand command, const Argument& argument)
{
    return AICMD_record(command, std::as_bytes(std::span(&argument, 1)));
}
void AICMD_recordInput(int controller, const PadSnapshot& pad);
// Queues a CMD_CONTROLLER_SELECT for every controller, with the side that it is on in the input system.
void AICMD_recordSides();
inline void AICMD_endFrame()
{
    AICMD_record(CMD_END_FRAME);
}
void AICMD_hold(bool held); // meanwhile, what is queued is lost; frames end as ever

void AICMD_reset();   // empties the queue and begins, unless it has begun already
void AICMD_release(); // the match is over
void AICMD_stop();    // both
bool AICMD_isStarted();
int AICMD_countFrames(); // that have ended since the beginning

// Carries out one command. Does nothing if the argument is too short.
void AICMD_execute(FrameCommand command, std::span<const std::byte> argument);
// Carries out that many commands of a buffer and returns the bytes that they take, fewer if it is damaged.
std::size_t AICMD_runBuffer(int count, std::span<const std::byte> buffer);

int AICMD_getArgumentSize(FrameCommand command); // 0 for a number that is no command
bool AICMD_isSyncedCommand(FrameCommand command);
bool AICMD_isLocalOnly(FrameCommand command); // it acts on this machine alone and is never queued
std::string_view AICMD_commandName(FrameCommand command);

// Takes the argument of CMD_OPTIONS_ALLOPTIONS: all options, as Options::BuildOptionsString gives them.
inline std::function<void(std::string_view)> gApplyOptionsText = [](std::string_view) {};
