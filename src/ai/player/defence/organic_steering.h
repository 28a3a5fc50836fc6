// Where a defender in organic defence runs, and the tests of his place beside or behind the attacker, which
// the shoulder duel and shielding use too. Angles are turns, speeds units per frame.
#pragma once

#include "geom2d/measure.h"
#include "match/core/player.h"

// The scratch block of Task::organicDefence.
struct OrganicDefenceState
{
    PlayerRef attacker;

    // Where the attacker will next touch the ball.
    bool hasGuardPoint;
    int guardExpiry;
    Vector3 guardPoint;

    // While he reacts to a feint.
    bool feintWindow;
    int feintExpiry;
    PlayerRef feinter;
    bool mayWinBall;

    bool standTacklePending;
    bool attackerKicks; // so he may block, but does not lunge
};

struct DefenceRun
{
    Vector3 target;
    float speed;
};
// Returns the point to steer at in this frame. For a human it also sets the actor's acceleration.
DefenceRun AI_organicDefenceSteer(const MatchPlayer& defender, const OrganicDefenceState& state);

// Returns the speed and heading with which the player keeps up with a point that moves at `velocity`, and
// closes the gap to it at up to `closingSpeed`.
PlaneHeading AI_closingVelocity(const MatchPlayer& player, Vector3 point, Vector3 velocity,
                                float closingSpeed);

inline constexpr float kJostleStartAngle = 0.27777779f; // just behind the attacker's shoulder
inline constexpr float kAtJostlePoint = 16;             // a defender so near to the point has reached it
inline constexpr float kWideJostle = 5.0f / 360;        // hysteresis for a duel that has begun
// Returns the place on the defender's side of the attacker, that far round from his direction to the ball.
Vector3 AI_jostlePoint(const MatchPlayer& attacker, const MatchPlayer& defender, float angle);
// Tells whether the defender can run shoulder to shoulder with a dribbler: he is level with him, or the
// dribbler is in his way. `slack` is how far behind the shoulder still counts.
bool AI_organicDefenceJostleTest(const MatchPlayer& attacker, const MatchPlayer& defender, float slack = 0);
// Tells whether the defender stands close beside or behind an attacker whose ball hardly moves.
bool AI_organicDefenceBehindTest(const MatchPlayer& attacker, const MatchPlayer& defender);
