// Two players who run into each other: their bodies exchange momentum, and each falls by the push he gets.
// Angles are turns.
#pragma once

#include "match/core/player.h"

#include <optional>

enum class FallSeverity : std::uint8_t
{
    light,
    medium,
    heavy // he falls forward
};

// Where the other player's body struck. It selects among the reacting forms of a fall.
enum class FallContact : std::uint8_t
{
    none,
    inner,
    outer,
    outerLeg
};

struct FallStyle
{
    bool directed = false; // a forward fall is chosen by the side that the other player is on
    bool react = false;    // use the forms in which the player reacts to the contact first
    FallContact contact = FallContact::none;
    bool upper = false; // the contact is above the hips
};

// Returns the name of the move for a fall. `bearing` is the victim's facing minus his direction to the other
// player.
std::string BODY_fallMoveName(FallSeverity severity, float bearing, const FallStyle& style);
// Makes the victim fall towards the direction. Returns false if he is sliding or the move is missing.
bool BODY_startFall(FallSeverity severity, float direction, const FallStyle& style, MatchPlayer& victim,
                    const MatchPlayer& other);

// Returns the velocities of two bodies after they collide with a restitution of 0.8.
std::pair<Vector3, Vector3> BODY_exchangeVelocity(float massA, float massB, Vector3 velocityA,
                                                  Vector3 velocityB);

struct Collider
{
    MatchPlayer& player;
    bool mayFall = true;
    std::optional<Vector3> contactPoint; // his position if there is none
};
// For each of the two, how he fell; nothing if he did not.
struct HitReaction
{
    std::optional<FallSeverity> a, b;

    explicit operator bool() const { return a || b; }
};
// Knocks the two players over if they touch or are about to; with `force`, wherever they stand. A player
// who lies on the ground does not fall again.
HitReaction BODY_startHitReaction(Collider a, Collider b, const FallStyle& style = {}, bool force = false);
