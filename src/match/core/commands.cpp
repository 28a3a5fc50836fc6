#include "match/core/commands.h"

#include "input/sides.h"
#include "match/control/handover.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "system/random.h"

#include <vector>

static std::vector<FrameCommand> g_queue, g_spare; // the spare one keeps its memory for the next frame

namespace
{

struct CarryOut
{
    void operator()(const ControllerInput& input) const
    {
        MatchController& controller = match().controllers[input.controller];
        controller.current = 1 - controller.current;
        controller.snapshots[controller.current] = input.pad;
        controller.layout = PadLayout(input.pad.values[18]);
    }
    void operator()(const ControllerSelect& select) const
    {
        CONTROL_assignController(select.controller, select.side);
    }
    void operator()(const SkipRequest&) const { EVENT_post(GameEvent::skipRequested); }
    void operator()(const OptionsNotify&) const { EVENT_post(GameEvent::optionsChanged); }
    void operator()(const RandomSeed& seed) const
    {
        RAND_seed16(seed.seed);
        RAND_seed(seed.seed);
    }
};

} // namespace

void AICMD_record(const FrameCommand& command)
{
    g_queue.push_back(command);
}

void AICMD_recordSides()
{
    INPUTSYS_recordsides(
        [](int controller, InputSide side) {
            AICMD_record(ControllerSelect{controller, int(side)});
        });
}

void AICMD_endFrame()
{
    // What a command queues waits for the next frame.
    std::vector<FrameCommand> commands = std::exchange(g_queue, std::exchange(g_spare, {}));
    for (const FrameCommand& command : commands)
        std::visit(CarryOut{}, command);
    commands.clear();
    g_spare = std::move(commands);
}

void AICMD_reset()
{
    g_queue.clear();
}
