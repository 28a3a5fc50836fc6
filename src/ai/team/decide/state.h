// What the computer remembers while it decides what a player does with the ball (decide.h), and what is known
// of the last shot. Distances are on the ground, directions in turns.
#pragma once

#include "match/core/team.h"
#include "system/vector.h"

enum class CpuOptionKind : std::uint8_t
{
    OPTION_SHOT,
    OPTION_GROUND_PASS,
    OPTION_THROUGH_BALL,
    OPTION_LOB_PASS,
    OPTION_DRIBBLE,
    OPTION_CROSS,
    OPTION_CLEARANCE
};

enum class DribbleKind : std::uint8_t
{
    DRIBBLE_PLAIN,
    DRIBBLE_SPRINT,
    DRIBBLE_KNOCK, // past an opponent, with a feint
    DRIBBLE_HOLD   // waits for team-mates to move up
};

// 64 bits wide, because scores are products of numbers from tuning files.
using OptionScore = std::int64_t;

// One thing that the player could do with the ball.
struct CpuOption
{
    CpuOptionKind kind = CpuOptionKind::OPTION_SHOT;
    OptionScore score = 0; // the highest is played, if it is above 0

    DribbleKind dribble = DribbleKind::DRIBBLE_PLAIN;
    float direction = 0; // of a dribble

    PlayerRef receiver; // of a pass of any kind
    // Of a ground pass or a through ball: where it goes, how far that is, and the receiver's time to get
    // there.
    Vector3 point;
    float length = 0;
    float frames = 0;
    bool lofted = false;     // it goes through the air if it is long enough
    bool wastesTime = false; // a lob pass into the corner, to nobody

    void addTo(StateHash& hash) const
    {
        hash.add(kind, score, dribble, direction, receiver, point, length, frames, lofted, wastesTime);
    }
};

// Where something lies as seen from the snapshot's reference point.
struct OffsetRecord
{
    float distance = 0, direction = 0;

    void addTo(StateHash& hash) const { hash.add(distance, direction); }
};
using TeamOffsets = std::array<OffsetRecord, MatchTeam::kPlayers>; // indexed by MatchPlayer::slot

// What lies between a point and the goal.
struct ShotLine
{
    OffsetRecord goal; // its centre
    PlayerRef guard;   // the goalkeeper, if he is nearer to the goal than the point is
    int blockers = 0;  // outfield players in the way

    void addTo(StateHash& hash) const { hash.add(goal, guard, blockers); }
};

// The situation around the player who has the ball or is about to receive it.
struct CpuSnapshot
{
    PlayerRef holder;
    int frame = -1;
    Vector3 reference; // where he will play the ball
    TeamOffsets mates, opponents;
    TeamOffsets opponentsAhead; // where the opponents will be in 20 frames
    ShotLine shot;
    bool clearShot = false; // no outfield player stands in the way

    void addTo(StateHash& hash) const
    {
        hash.add(holder, frame, reference, mates, opponents, opponentsAhead, shot, clearShot);
    }
};

// Each call of a decision builds the options of one phase. The best of all is played after the third.
enum class DecisionPhase : std::uint8_t
{
    longBalls,
    groundPasses,
    dribbles,
    idle
};

// The direction in which the computer wants its player to run with the ball.
struct DribbleRequest
{
    float direction = 0;

    void addTo(StateHash& hash) const { hash.add(direction); }
};

// What was known when the last shot was planned. The shot kick and the goalkeeper read it.
struct ShotTargetRecord
{
    PlayerRef shooter;
    float runSpeed = 0;      // the shooter's, in units a frame
    float turn = 0;          // from his facing to the shot, 0 to 0.5
    int touchCount = 0;      // since he received the ball
    float flightHeight = 0;  // the apex of the ball's flight to him
    bool placedShot = false; // side-footed, low and accurate
    float loft = 0;          // the shot's power, 0 to 1
    bool mishit = false;     // the computer has meant it to miss; known once it is struck

    void addTo(StateHash& hash) const
    {
        hash.add(shooter, runSpeed, turn, touchCount, flightHeight, placedShot, loft, mishit);
    }
};

// How the goalkeeper's save test has classed the last shot, for the commentary.
enum class ShotClass : std::uint8_t
{
    ordinary = 0,
    offFrame = 2,
    farWide = 3
};

struct CpuDecisionState
{
    // The one decision that is under way.
    PlayerRef holder;
    DecisionPhase phase = DecisionPhase::longBalls;
    CpuOption best;
    int bestFrame = 0;        // in which `best` was last replaced
    bool lastWasKick = false; // the last option carried out was no dribble

    // Drawn once for each holder.
    bool badDribbleSpell = false; // he runs into trouble and overlooks most options
    bool flair = false;           // he turns away from an opponent who jostles him
    bool triesBlockedShot = false;

    CpuSnapshot snapshot;
    DribbleRequest dribble;
    ShotTargetRecord shotTarget;
    ShotClass shotClass = ShotClass::ordinary;

    void addTo(StateHash& hash) const
    {
        hash.add(holder, phase, best, bestFrame, lastWasKick, badDribbleSpell, flair, triesBlockedShot,
                 snapshot, dribble, shotTarget, shotClass);
    }
};
