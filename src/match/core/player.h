// The state of one of the 22 players on the pitch. Fields are grouped by the module that writes them.
#pragma once

#include "ai/player/tackle/tackle_state.h"
#include "match/core/refs.h"
#include "match/core/task_id.h"
#include "match/core/task_scratch.h"
#include "system/state_hash.h"
#include "system/vector.h"

#include <array>

enum PlayerFlag : std::uint32_t
{
    kPlayerUnavailable = 0x01, // injured or leaving: most searches skip him
    kPlayerExcluded = 0x02,    // every search skips him
    kPlayerTaskSwitched = 0x10,
    kPlayerNotInPlace = 0x20, // on his way to his place at a restart
    kPlayerTaskMark = 0x40,   // cleared when the task changes
    kPlayerShown = 0x80,      // this and the next two: for the display, cleared every frame
    kPlayerNumberShown = 0x100,
    kPlayerPointedAt = 0x200,
    kPlayerTakesDefaultTask = 0x400,
    kPlayerLetsBallThrough = 0x800,
};

// Line-up positions: 0 is the goalkeeper's, 1..31 are the outfield ones.
inline constexpr int kKeeperPosition = 0;
inline constexpr int kNoPosition = -1;         // in a search: no position is passed over
inline constexpr int kPositionUnassigned = 34; // until the line-up gives out the positions

// Names what runs once for a player when his timedCallbackFrame is reached.
enum class TimedCallback : std::uint8_t
{
    none,
    armUpForRun,
    armDown
};

// What a player in open play turns his head to. A new one is drawn every second or two.
enum class HeadLook : std::uint8_t
{
    ahead,
    ball,
    landingPoint,
    left,
    right,
    marker,
    markingTarget,
    count
};

// How ready a goalkeeper without the ball stands.
enum class KeeperStance : std::uint8_t
{
    relaxed,
    aggressive,
    set,
    alert
};

struct MatchPlayer
{
    static constexpr int kBodyParts = 15;

    // Identity.
    int slot = 0;       // his place in the team's list, 0..10
    int id = 0;         // in the database
    int sheetIndex = 0; // his place in the team sheet, its attributes and the statistics
    int positionCode = kPositionUnassigned;
    int formationSlot = 0; // 0 the keeper's, 1..10
    TeamRef team;
    ControllerRef controller; // none: the computer plays him
    std::uint32_t flags = 0;  // PlayerFlag
    bool replaced = false;    // the computer has sent a substitute for him

    // Condition.
    float energy = 0; // 0..1; short-term, spent by sprinting and quickly recovered
    float recoveryRate = 0;
    float stamina = 0; // 0.1..1; long-term, declines over the match

    // The current task.
    Task task = Task::stoppageIdle, previousTask = Task::stoppageIdle;
    int subState = 0;       // the stage of the task
    int subStateFrames = 0; // since this stage began
    std::array<std::int32_t, 2> taskArguments{};
    int contactReaction = 0;
    int injuryLockFrames = 0;
    TimedCallback timedCallback = TimedCallback::none;
    int timedCallbackFrame = -1; // -1 none
    bool tacticsFree = false;    // the team's tactics may give him a role
    bool keeperEngaged = false;
    bool jostleHandOver = false;
    TaskScratch taskScratch;

    // Runs that a human calls for, and the computer's runs against the offside line.
    int runStage = 0; // 1..3
    Vector3 runTarget;
    int runStartFrame = 0, runDuration = 0;

    // State used while a human controls the player.
    Vector3 runDirection; // a vector of length 384
    int idleStickFrames = 0;
    int passReadyFrame = 0; // no further pass, shot or lob before it

    // Contact with the ball.
    bool ballClaim = false;
    int possessionCounter = 0;
    int lastGainFrame = 0;
    int lastFeintFrame = 0; // in which his last feint against a defender ended
    float ballDistance = 0;
    int struckKickCount = 0; // the ball's kick that last struck him, or that he made
    int noStrikeFrame = 0;   // the ball cannot strike him before it
    int struckBodyPart = -1;
    std::array<bool, kBodyParts> bodyPartEnabled{};

    // Opponents.
    PlayerRef marks, markedBy;
    PlayerRef marker, markingTarget; // by the tactics' roles
    int noPairingFrame = 0;          // not paired for a jostle before it
    PlayerTackleState tackle;

    // At the last offside snapshot: the distance beyond the line (0 if onside) and the player's position.
    float offsideDepth = 0;
    Vector3 snapshotPosition;

    // Where he looks.
    HeadLook headLookKind = HeadLook::ahead;
    int headLookCountdown = 0;

    // Used by the team AI.
    std::array<std::uint8_t, 7> regions{}; // his cell in each partition of the pitch; 255 none
    int messageValue = 0;
    int lastRoleUpdate = 0;
    KeeperStance keeperStance = KeeperStance::relaxed;

    bool isKeeper() const { return positionCode == kKeeperPosition; }

    void addTo(StateHash& hash) const
    {
        hash.add(slot, id, sheetIndex, positionCode, formationSlot, team, controller, flags, replaced, energy,
                 recoveryRate, stamina, task, previousTask, subState, subStateFrames, taskArguments,
                 contactReaction, injuryLockFrames, timedCallback, timedCallbackFrame, tacticsFree,
                 keeperEngaged, jostleHandOver, taskScratch, runStage, runTarget, runStartFrame, runDuration,
                 runDirection, idleStickFrames, passReadyFrame, ballClaim, possessionCounter, lastGainFrame,
                 lastFeintFrame, ballDistance, struckKickCount, noStrikeFrame, struckBodyPart,
                 bodyPartEnabled, marks, markedBy, marker, markingTarget, noPairingFrame, offsideDepth,
                 snapshotPosition, headLookKind, headLookCountdown, regions, messageValue, lastRoleUpdate,
                 keeperStance);
        hash.add(tackle);
    }
};

// Returns the task's private data, which AITASK_start() fills with zeros.
template<class T>
T& AITASK_data(MatchPlayer& player)
{
    return player.taskScratch.as<T>();
}
