// What a team's goalkeeper remembers from one frame to the next. The controls, the kicks and the restart
// tasks write to it too. A stored kick count that still equals BallState::kickCount means that nobody has
// touched the ball since.
#pragma once

#include "match/core/refs.h"
#include "system/vector.h"

// Where a penalty is aimed, or where the keeper dives. Left and right are the taker's.
enum class PenaltyDirection : std::uint8_t
{
    highLeft,
    lowLeft,
    middle,
    highRight,
    lowRight
};
inline constexpr int kPenaltyDirections = 5;

// What a move does with the ball.
enum class SaveKind : std::uint8_t
{
    caught = 0,
    parried = 1,
    missed = 2,
    atFeet = 4,
    punched = 5
};

// Where the keeper is stepping, seen from his facing. The values are bits, so that a move can allow several.
enum class StepDirection : std::uint8_t
{
    standing = 1,
    right = 2,
    left = 4,
    forward = 8,
    back = 16
};

enum class DistributionKind : std::uint8_t
{
    longThrowLeft,
    longThrowRight,
    longThrowForward,
    lowThrowLeft,
    lowThrowRight,
    lowThrowForward,
    rollLeft,
    rollRight,
    rollForward,
    dropKick,
    punt,
    clearance, // of a ball taken at the feet
    overheadThrow
};

inline constexpr int kNoKick = -1;

// A save or an interception, from its choice until the keeper has met or missed the ball.
struct SavePlan
{
    bool savePending = false;    // a move has been chosen for the present shot
    bool saveStarted = false;    // the move, or the run before it, is under way
    bool preMoveRunning = false; // a preparatory step plays, and the save move follows it
    bool interceptArmed = false; // he runs to the take-off point of an interception
    bool delayedStartArmed = false;
    SaveKind saveKind = SaveKind::missed;
    int saveMove = -1, preMove = -1; // indices into KeeperMoves::all; -1 for none
    int plannedKick = kNoKick;
    int contactFrame = 0;
    Vector3 contactPoint;
    int delayedStartFrame = -1; // of a dive without a chance
    Vector3 holdPosition;       // where he waits for the moment to start
    Vector3 runTarget;          // the take-off point: where the move must start in order to meet the ball
    float interceptRunSpeed = 0;
    float moveHeading = 0; // his facing at the start of the move

    // A parry meets the ball one frame early.
    int meetingFrame() const { return contactFrame - (saveKind == SaveKind::parried); }
    // Ends the plan. The move stays known, so that he can get up from it.
    void cancel() { savePending = saveStarted = preMoveRunning = interceptArmed = delayedStartArmed = false; }

    void addTo(StateHash& hash) const
    {
        hash.add(savePending, saveStarted, preMoveRunning, interceptArmed, delayedStartArmed, saveKind,
                 saveMove, preMove, plannedKick, contactFrame, contactPoint, delayedStartFrame, holdPosition,
                 runTarget, interceptRunSpeed, moveHeading);
    }
};

struct DistributionRequest
{
    PlayerRef receiver;
    Vector3 error; // by which the ball misses him

    void addTo(StateHash& hash) const { hash.add(receiver, error); }
};

struct KeeperState
{
    SavePlan plan;
    int holdUntilFrame = 0; // before it he starts neither a planned save nor an interception out of a charge
    int saveDifficulty = 0; // of the last shot, 0..100: below 20 an easy save, from 50 a great one
    int ignoredKick = kNoKick;   // he plans no interception of this kick
    int chargeKick = kNoKick;    // a cross for which he stays on his line until it has bounced
    int claimRollKick = kNoKick; // the cross for which that has been decided
    // Set by the free-kick set-up: he catches the next shot over the wall; he needs a move that fits exactly.
    bool wallCatch = false, wallExact = false;

    StepDirection stepDirection = StepDirection::standing;
    int stepDirectionAge = 0; // frames
    float facingToThreat = 0;
    bool shotWarned = false; // he has seen a shot coming and is set for it

    bool ballInHands = false;
    DistributionKind distributionChoice = DistributionKind::punt;
    DistributionRequest distributionRequest;

    bool ballReleaseFlag = false; // an opponent is charging a kick; cleared when the ball changes hands
    PenaltyDirection penaltyDiveChoice = PenaltyDirection::middle;
    ControllerRef humanPositionRequest; // the controller that calls the keeper out in this frame

    void addTo(StateHash& hash) const
    {
        hash.add(plan, holdUntilFrame, saveDifficulty, ignoredKick, chargeKick, claimRollKick, wallCatch,
                 wallExact, stepDirection, stepDirectionAge, facingToThreat, shotWarned, ballInHands,
                 distributionChoice, distributionRequest, ballReleaseFlag, penaltyDiveChoice,
                 humanPositionRequest);
    }
};
