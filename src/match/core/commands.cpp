/*
 * Stores commands as bytes and carries them out at the end of the frame. AICMD_record appends an
 * entry to the buffer being filled: the command's byte and, for a command with an argument, two
 * bytes of length and the argument itself. CMD_END_FRAME or CMD_END_FILE makes runQueue switch
 * buffers and hand the filled one to AICMD_runBuffer, which splits it up again for AICMD_execute.
 * The state is kept in s_queue, which AICMD_reset clears for a new start.
 */
#include "match/core/commands.h"

#include "input/sides.h"
#include "match/control/handover.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "system/byte_order.h"
#include "system/random.h"

#include <cstring>

namespace
{

struct CommandKind
{
    std::string_view name;
    std::uint16_t argumentSize;
};
constexpr CommandKind kInput = {"CMD_CONTROL_INPUT", sizeof(ControllerInput)};
// Indexed by command number less CMD_CONTROLLER_SELECT, so the order must be that of FrameCommand;
// the assertion below checks only the count. A size of 0 also means that an entry carries no
// length.
constexpr CommandKind kKinds[] = {{"CMD_CONTROLLER_SELECT", sizeof(ControllerSelect)},
                                  {"CMD_CONTROLLER_CHANGED", 8},
                                  {"CMD_CONTROLLER_SKIP", 0},
                                  {"CMD_OPTIONS_NOTIFY", 0},
                                  {"CMD_OPTIONS_RANDOMSEED", 4},
                                  {"CMD_OPTIONS_ALLOPTIONS", 4096},
                                  {"CMD_TEAM_MANAGEMENT_SUBSTITUTION", 8},
                                  {"CMD_TEAM_MANAGEMENT_FORMATION", 16384},
                                  {"CMD_ANNOTATION_ADD", 16384},
                                  {"CMD_DEBUG_BALLPOS", 12},
                                  {"CMD_DEBUG_FRAMENUM", 4},
                                  {"CMD_DEBUG_FRAMETIME", 4},
                                  {"CMD_DEBUG_STUPIDTEAM", 4},
                                  {"CMD_DEBUG_STUPIDGOALIE", 4},
                                  {"CMD_DEBUG_ENDHALF", 0},
                                  {"CMD_DEBUG_SETPIECE", 64},
                                  {"CMD_TESTBED_CONFIG", 0},
                                  {"CMD_TESTBED_PLATFORM", 0},
                                  {"CMD_TESTBED_MOVEBALL", 0},
                                  {"CMD_TESTBED_MOVEBALLTRAJ", 0},
                                  {"CMD_TESTBED_MOVEPLAYER", 0},
                                  {"CMD_TESTBED_CAUSEFOUL", 0},
                                  {"CMD_TESTBED_CAUSEINJURY", 0},
                                  {"CMD_TESTBED_CAUSEPENALTY", 0},
                                  {"CMD_END_FRAME", 0},
                                  {"CMD_END_FILE", 0}};
static_assert(std::size(kKinds) == CMD_END_FILE - CMD_CONTROLLER_SELECT + 1);

// A number past CMD_END_FILE gets size 0, so AICMD_runBuffer steps over it as a single byte.
const CommandKind& kindOf(FrameCommand command)
{
    static constexpr CommandKind kNone = {"", 0};
    return command < CMD_CONTROLLER_SELECT ? kInput
           : command <= CMD_END_FILE       ? kKinds[command - CMD_CONTROLLER_SELECT]
                                           : kNone;
}

struct CommandBuffer
{
    static constexpr std::size_t kBytes = 16384;
    std::array<std::byte, kBytes> bytes;
    std::size_t end = 0;
    int commands = 0;
};

struct CommandQueue
{
    // What a command queues in its turn waits in the other buffer for the next frame.
    std::array<CommandBuffer, 2> buffers;
    std::size_t filled = 0;
    int frames = 0;
    bool started = false, held = false;
};
CommandQueue s_queue;

constexpr std::size_t kLengthBytes = 2;

// Copies, since an argument may start at any byte of the buffer, aligned or not. The caller must
// have checked the size, as AICMD_execute does.
template<class Argument>
Argument read(std::span<const std::byte> bytes)
{
    Argument argument;
    std::memcpy(&argument, bytes.data(), sizeof argument);
    return argument;
}

void takeInput(int number, const ControllerInput& input)
{
    MatchController& controller = match().controllers[number];
    // AICMD_recordInput has put the new pad state in the slot that is not current, so the turn
    // makes it the current one. The layout is read after that, from the new state.
    controller.current = 1 - controller.current;
    controller.snapshots = input.snapshots;
    controller.layout = PadLayout(controller.now().values[18] != 0);
}

void runQueue()
{
    // The switch has to come before the run: an entry appended to the running buffer would be
    // wiped below.
    CommandBuffer& buffer = s_queue.buffers[std::exchange(s_queue.filled, 1 - s_queue.filled)];
    AICMD_runBuffer(buffer.commands, std::span(buffer.bytes).first(buffer.end));
    buffer.end = 0;
    buffer.commands = 0;
}

} // namespace

int AICMD_record(FrameCommand command, std::span<const std::byte> argument)
{
    const int size = AICMD_getArgumentSize(command);
    const bool endsFrame = command == CMD_END_FRAME || command == CMD_END_FILE;
    // Dropped commands still return their size, so the result doesn't tell whether one was queued.
    if (AICMD_isLocalOnly(command) || (s_queue.held && !endsFrame))
        return size;
    CommandBuffer& buffer = s_queue.buffers[s_queue.filled];
    // A CMD_CONTROLLER_SELECT takes 1 + 2 + 16 = 19 bytes. An entry goes in whole or not at all.
    const std::size_t needed = 1 + (size ? kLengthBytes + argument.size() : 0);
    if (buffer.end + needed < CommandBuffer::kBytes)
    {
        std::byte* entry = &buffer.bytes[buffer.end];
        *entry++ = std::byte(command);
        if (size)
        {
            // The length written is the argument's own, which may differ from the table's.
            BYTES_writeLittle<std::uint16_t>(entry, std::uint16_t(argument.size()));
            std::ranges::copy(argument, entry + kLengthBytes);
        }
        buffer.end += needed;
        ++buffer.commands;
    }
    if (endsFrame)
        runQueue();
    return size;
}

// Record a controller once a frame: with current at 0, two records would both fill slot 1, and the
// second turn in takeInput would bring back slot 0, the older state.
void AICMD_recordInput(int number, const PadSnapshot& pad)
{
    const MatchController& controller = match().controllers[number];
    ControllerInput input{controller.snapshots};
    input.snapshots[1 - controller.current] = pad;
    AICMD_record(FrameCommand(CMD_CONTROL_INPUT0 + number), input);
}

void AICMD_recordSides()
{
    INPUTSYS_recordsides(
        [](int controller, InputSide side) {
            AICMD_record(CMD_CONTROLLER_SELECT, ControllerSelect{controller, int(side)});
        });
}

void AICMD_hold(bool held)
{
    s_queue.held = held;
}

void AICMD_reset()
{
    if (s_queue.started)
        return;
    // Also sets the frame count to 0 and ends a hold.
    s_queue = {};
    s_queue.started = true;
}

void AICMD_release()
{
    s_queue.started = false;
}

void AICMD_stop()
{
    // AICMD_reset leaves a started queue alone, hence the release first.
    AICMD_release();
    AICMD_reset();
}

bool AICMD_isStarted()
{
    return s_queue.started;
}

int AICMD_countFrames()
{
    return s_queue.frames;
}

void AICMD_execute(FrameCommand command, std::span<const std::byte> argument)
{
    const bool isText = command == CMD_OPTIONS_ALLOPTIONS;
    // A longer argument passes and its surplus is ignored. The options' size in the table is only
    // nominal here, so their text may have another length.
    if (!isText && argument.size() < std::size_t(AICMD_getArgumentSize(command)))
        return;
    if (command < CMD_CONTROLLER_SELECT)
        return takeInput(command, read<ControllerInput>(argument));
    switch (command)
    {
    case CMD_CONTROLLER_SELECT:
        if (const auto select = read<ControllerSelect>(argument);
            select.controller >= 0 && select.controller < kMatchControllers)
            CONTROL_assignController(select.controller, select.side);
        break;
    case CMD_CONTROLLER_SKIP:
        return EVENT_post(GameEvent::skipRequested);
    case CMD_OPTIONS_NOTIFY:
        return EVENT_post(GameEvent::optionsChanged);
    case CMD_OPTIONS_RANDOMSEED:
        RAND_seed16(read<std::uint32_t>(argument));
        return RAND_seed(read<std::uint32_t>(argument));
    case CMD_OPTIONS_ALLOPTIONS:
        return gApplyOptionsText({reinterpret_cast<const char*>(argument.data()), argument.size()});
    case CMD_END_FRAME:
        ++s_queue.frames;
        break;
    case CMD_END_FILE:
        return AICMD_stop();
    default:
        break;
    }
}

// The commands before a damaged one have been carried out by then. If the first takes 19 bytes and
// the second is cut short, the result is 19.
std::size_t AICMD_runBuffer(int count, std::span<const std::byte> buffer)
{
    std::size_t at = 0;
    for (int i = 0; i < count && at < buffer.size(); ++i)
    {
        const auto command = FrameCommand(buffer[at]);
        std::size_t begin = at + 1, length = 0;
        if (AICMD_getArgumentSize(command))
        {
            if (buffer.size() - begin < kLengthBytes)
                return at;
            length = BYTES_readLittle<std::uint16_t>(&buffer[begin]);
            begin += kLengthBytes;
        }
        if (buffer.size() - begin < length)
            return at;
        AICMD_execute(command, buffer.subspan(begin, length));
        at = begin + length;
    }
    return at;
}

int AICMD_getArgumentSize(FrameCommand command)
{
    return kindOf(command).argumentSize;
}

bool AICMD_isSyncedCommand(FrameCommand command)
{
    return command < CMD_CONTROLLER_SELECT || command == CMD_OPTIONS_ALLOPTIONS;
}

// AICMD_record turns these away, so the options text has to reach AICMD_execute directly or
// through AICMD_runBuffer.
bool AICMD_isLocalOnly(FrameCommand command)
{
    return command == CMD_OPTIONS_ALLOPTIONS ||
           (command >= CMD_ANNOTATION_ADD && command <= CMD_DEBUG_FRAMETIME);
}

std::string_view AICMD_commandName(FrameCommand command)
{
    return kindOf(command).name;
}
