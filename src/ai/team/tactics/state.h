// What the team tactics remember from step to step. Their result is one TacticalOrders record for each
// player, which the players' tasks read through orders.h.
#pragma once

#include "ai/team/formation/reference.h"
#include "ai/team/manager/plan.h"
#include "ai/team/tactics/snapshot.h"
#include "match/core/player.h"
#include "system/state_hash.h"

// The behaviour that gave a player his target.
enum class TargetMode : std::uint8_t
{
    none = 0,
    supportPoint = 1,
    throughBallRun = 2,
    stepAround = 3,
    holdGround = 4,
    attackerSpacing = 5,
    defenderSpacing = 6,
    tuckIn = 7,
    returnPoint = 8,
    formation = 9,
    defensiveFormation = 10,
    closeDown = 11,
    secondDefender = 12,
    marking = 14,
    calledSecondDefender = 15,
    separation = 16
};

struct TacticalOrders
{
    Vector3 target;
    TargetMode mode = TargetMode::none;
    Vector3 targetOffset; // from the ball's owner to the target, as of when the target was set
    Vector3 facePoint;
    float pace = 0;            // the wanted speed, in units a frame
    float urgency = 0;         // the acceleration, in units a frame per frame
    bool arrives = false;      // he slows down before the target; otherwise he runs through it
    bool tackleChance = false; // he is near enough to the owner to challenge him
    bool engaged = false;      // he has been cleared to tackle

    Vector3 formationTarget; // his slot, copied less often the farther he is from the ball
    int nextRefresh = 0;     // the frame from which it is copied again

    float nearestDistance = 0; // to the nearest player of either team
    int neighbourCount = 0;    // of the players whom he is about to touch

    bool goalSide = false;    // he presses the owner from the side of his own goal
    bool anticipates = false; // he marks the place that his man is running to
    bool tuckedIn = false;    // he covered for a central defender in the last cycle
    bool sentOnRun = false;   // to a support point or behind the line, so that he ignores his slot

    void addTo(StateHash& hash) const
    {
        hash.add(target, mode, targetOffset, facePoint, pace, urgency, arrives, tackleChance, engaged,
                 formationTarget, nextRefresh, nearestDistance, neighbourCount, goalSide, anticipates,
                 tuckedIn, sentOnRun);
    }
};

enum class RoleKind : std::uint8_t
{
    none,
    press,          // the first defender on the ball's owner
    secondDefender, // stands behind the presser
    cover,          // only fills a column of the cost matrix
    mark,
    zone // keeps to his place in the formation
};

// A job for one defender.
struct TacticalRole
{
    RoleKind kind = RoleKind::none;
    float weight = 1; // the lower, the more urgent
    Vector3 position; // the attacker's; for the roles on the ball, the point that the defender is to go to
    PlayerRef attacker;

    void addTo(StateHash& hash) const { hash.add(kind, weight, position, attacker); }
};

struct DefenderEntry
{
    PlayerRef player;
    float distance = 0; // to the ball, weighted by his position
    // Where he would stand in each of the two roles on the ball.
    Vector3 pressPoint, secondDefenderPoint;

    void addTo(StateHash& hash) const { hash.add(player, distance, pressPoint, secondDefenderPoint); }
};

// The defenders get their roles in a cycle of three frames.
enum class DefencePhase : std::uint8_t
{
    build,
    solve,
    apply
};

// The cycle's working data. Rows are defenders and columns are roles.
struct RoleAssignment
{
    static constexpr int kSize = 10;

    int team = 0; // that defended when the lists were built
    int defenderCount = 0;
    std::array<DefenderEntry, kSize> defenders;
    std::array<TacticalRole, kSize> roles;
    std::array<std::int32_t, kSize * kSize> costs{};
    std::array<int, kSize> columns{};

    void addTo(StateHash& hash) const { hash.add(team, defenderCount, defenders, roles, costs, columns); }
};

// The attackers are served in a cycle of two frames.
enum class AttackPhase : std::uint8_t
{
    positions,
    runs
};

// A place beside the ball's owner, in a gap between the opponents around him.
struct SupportPoint
{
    Vector3 point;
    bool taken = true; // also set for an entry that is not in use

    void addTo(StateHash& hash) const { hash.add(point, taken); }
};

// How much the two distances count in the cost of a role.
struct RoleCostWeights
{
    float target = 0;    // from the defender to the role's place
    float formation = 0; // from the defender's slot to that place

    void addTo(StateHash& hash) const { hash.add(target, formation); }
};

// The settings of the tactics, read at match start.
struct TacticsSettings
{
    RoleCostWeights press, markNear, markFar;
    bool marksOffsideLine = false; // DEFEND_STYLE 1
    float autoSwitchScale = 0;
    bool supportRuns = false;

    void addTo(StateHash& hash) const
    {
        hash.add(press, markNear, markFar, marksOffsideLine, autoSwitchScale, supportRuns);
    }
};

// The last time that the tactics moved a controller.
struct ControlSwitch
{
    int frame = 0;
    float stickDirection = 0; // at that moment, in turns

    void addTo(StateHash& hash) const { hash.add(frame, stickDirection); }
};

// One player's support run (support.h).
struct SupportAttackStrategy
{
    enum class Kind : std::uint8_t
    {
        none, // the slot is free
        side,
        centre
    };
    enum class Side : std::uint8_t
    {
        right, // the lanes 0 and 1
        left,
        neither
    };
    enum class State : std::uint8_t
    {
        starting,
        offering,
        running, // behind the opponents' line
        stopping
    };

    Kind kind = Kind::none;
    Side side = Side::neither;
    State state = State::starting;
    PlayerRef player;
    Vector3 target;
    float speed = 0;
    int farFrames = 0;   // for how long he has been far from the ball
    int facedFrames = 0; // for how long the holder has been facing him

    void addTo(StateHash& hash) const
    {
        hash.add(kind, side, state, player, target, speed, farFrames, facedFrames);
    }
};

struct SupportAttackManager
{
    int possessionTeam = 0;
    int possessionFrames = 0; // for how long that team has kept the ball
    std::array<SupportAttackStrategy, 5> strategies;

    void addTo(StateHash& hash) const { hash.add(possessionTeam, possessionFrames, strategies); }
};

// The one-two that is being played (one_two.h).
struct OneTwoRecord
{
    enum class Kind : std::uint8_t // of the return pass
    {
        lofted,
        ground
    };
    enum class State : std::uint8_t
    {
        start,
        waitingForPartner,
        returning,
        ended
    };

    PlayerRef runner, partner;
    Kind kind = Kind::ground;
    State state = State::ended;
    float value = 0; // the gauge of a lofted one-two, 0..1
    Vector3 runTarget;
    int startFrame = 0; // of the state
    bool returnMade = false, cancelled = false;

    void addTo(StateHash& hash) const
    {
        hash.add(runner, partner, kind, state, value, runTarget, startFrame, returnMade, cancelled);
    }
};

struct TacticsState
{
    std::array<TeamPlan, 2> plans;
    TeamManagerState manager;
    TacticsSettings settings;

    int attackingTeam = 0;
    int attackingSince = 0; // the frame in which the attacking team last changed
    FormationReference reference;

    // Of this step. Depths are z coordinates.
    int updateFrame = 0;
    int level = 0;           // of difficulty
    float offsideLine = 0;   // that the attackers face
    float lastLineDepth = 0; // behind which the defenders do not drop
    // The outfield players who are more than 320 units nearer to the attacked goal line than the ball is.
    int attackersBeyondBall = 0, defendersBeyondBall = 0;

    AttackPhase attackPhase = AttackPhase::positions;
    DefencePhase defencePhase = DefencePhase::build;
    RoleAssignment assignment;
    std::array<SupportPoint, 3> supportPoints;
    int foulRiskFrame = 0; // when a defender last considered a tackle that may be a foul

    // By PlayerRef::number().
    std::array<TacticalOrders, 22> orders;
    std::array<TacticalRole, 22> roles; // attackers have none

    PositioningSnapshot snapshot;
    std::array<ControlSwitch, 20> lastSwitches; // by ControllerRef::number()
    SupportAttackManager support;
    OneTwoRecord oneTwo;

    void addTo(StateHash& hash) const
    {
        hash.add(plans, manager, settings, attackingTeam, attackingSince, reference, updateFrame, level,
                 offsideLine, lastLineDepth, attackersBeyondBall, defendersBeyondBall, attackPhase,
                 defencePhase, assignment, supportPoints, foulRiskFrame, orders, roles, snapshot,
                 lastSwitches, support, oneTwo);
    }
};
