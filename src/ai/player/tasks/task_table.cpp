/*
 * Answers what a task is like and which functions run it, from two arrays indexed by the Task
 * value. The flags are fixed when the program is compiled. The handlers start out null and are
 * filled in by the constructors of TaskRegistration objects, so code that runs during static
 * initialization cannot count on finding them. Task switching and the frame loop read both arrays
 * through AITASK_hasFlag and AITASK_handlers.
 */
#include "ai/player/tasks/task_table.h"

static constexpr auto AITASK_taskTable = []
{
    constexpr std::uint32_t yields = kTaskYieldsToDefault, ownsHead = kTaskOwnsHead,
                            ownsPace = kTaskOwnsAcceleration, unavailable = kTaskUnavailable,
                            challenge = kTaskChallenge, free = kTaskTacticsFree,
                            keepsFree = kTaskKeepsTacticsFree, noTurns = kTaskNoTurnMoves,
                            noIdles = kTaskNoIdles;
    // The order of the rows is free, because each is stored at its task's own index.
    constexpr std::pair<Task, std::uint32_t> rows[] = {
        {Task::stoppageIdle, yields | free},
        {Task::watchBall, yields | free},
        {Task::runToPoint, yields | ownsPace | free},
        {Task::restartPosition, yields | free},
        {Task::openPlay, yields | ownsPace | free},
        {Task::cpuOffsideRun, yields | free},
        {Task::waitInjured, unavailable | free},
        {Task::injuryStoppage, ownsHead | unavailable | free},
        {Task::injuredDown, ownsHead | unavailable | free | noIdles},
        {Task::knockedDown, ownsHead | unavailable | noIdles},
        {Task::kickOff, ownsHead | free},
        {Task::kickOffPartner, ownsHead | free},
        {Task::throwIn, ownsHead},
        {Task::penaltyKick, free},
        {Task::shootoutKick, free},
        {Task::keeperAlert, yields | free | noTurns | noIdles},
        {Task::keeperPrepare, yields},
        {Task::keeperSave, yields},
        {Task::keeperStepToTarget, yields | ownsHead},
        {Task::keeperRecover, yields | ownsHead},
        {Task::unused20, yields},
        {Task::unused21, yields},
        {Task::keeperWithBall, yields | noIdles},
        {Task::keeperCharge, yields | free},
        {Task::keeperDistribute, yields},
        {Task::keeperBackToAlert, yields | free},
        {Task::keeperLeavePhase, yields | free},
        {Task::restartWait, ownsHead | noIdles},
        {Task::markingPosition, yields | free},
        {Task::takePossession, yields | free},
        {Task::tackleContact, challenge},
        {Task::unused31, yields | free},
        {Task::attackingRun, yields | free},
        {Task::stoppageGesture, yields | ownsHead | free | noIdles},
        {Task::runTackle, yields},
        {Task::receiveBall, yields | ownsHead | keepsFree | noIdles},
        {Task::challengeHolder, yields},
        {Task::genericJostle, yields},
        {Task::testHarness, yields | free},
        {Task::unused39, yields},
        {Task::unused40, yields},
        {Task::unused41, yields | free},
        {Task::organicDefence, yields | ownsPace | free | noTurns | noIdles},
        {Task::tackle, yields | ownsHead},
        {Task::tacklerFall, yields | ownsHead | keepsFree},
        {Task::consJostleTackle, yields},
        {Task::tackleJostle, yields | ownsHead | free},
        {Task::shield, yields | ownsHead | noIdles},
        {Task::jostleTest, yields | ownsHead},
        {Task::supportRun, yields | ownsPace | free},
        {Task::shortFreeKick, yields | ownsPace | noIdles},
        {Task::freeKickTaker, yields | ownsHead | ownsPace | noIdles},
        {Task::setPieceTaker, yields | ownsHead | noIdles},
        {Task::setPieceReceiver, yields | ownsHead | noIdles},
        {Task::setPiecePhase, yields | ownsHead | noIdles},
        {Task::setPieceStand, yields | ownsHead},
        {Task::cornerStand, yields | ownsHead | free},
        {Task::setPlayRun, yields | ownsHead | noTurns},
        {Task::randomPause, yields},
    };
    // Checks the number of rows, not which tasks they name. List each task once: of two rows for
    // one task the later wins, and a task without a row would have no flags.
    static_assert(std::size(rows) == kTasks);
    std::array<std::uint32_t, kTasks> table{};
    for (const auto& [task, flags] : rows)
        table[std::size_t(task)] = flags;
    return table;
}();

// Constant initialization puts the nulls in place before the registering constructors run,
// whichever source file they are in. Clearing the array later would wipe handlers already
// registered.
static constinit std::array<TaskHandlers, kTasks> g_taskHandlers{};

bool AITASK_hasFlag(Task task, TaskFlag flag)
{
    // Task::openPlay holds 0x001, 0x008 and 0x080, together 0x089. Masked with
    // kTaskOwnsAcceleration that leaves 0x008, which becomes true; masked with kTaskOwnsHead it
    // leaves 0, which becomes false.
    return AITASK_taskTable[std::size_t(task)] & flag;
}

const TaskHandlers& AITASK_handlers(Task task)
{
    return g_taskHandlers[std::size_t(task)];
}

TaskRegistration::TaskRegistration(Task task, TaskHandlers handlers)
{
    VORN_ASSERT(!AITASK_handlers(task).run);
    // Replaces the whole entry, so a task's run, leave and reset must come in one registration.
    g_taskHandlers[std::size_t(task)] = handlers;
}
