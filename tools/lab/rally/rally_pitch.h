// A pitch on which a passer, a receiver and perhaps a challenger play one pass at a time. Their reception
// tasks are the game's own; what they want to do comes from the lab, and the other players stand far away.
#pragma once

#include "ai/player/receive/receive_plan.h"
#include "lab/actors/actor_lab.h"

#include <functional>

namespace Lab
{

enum class Pace
{
    standing,
    jogging,
    sprinting
};

enum class Delivery
{
    toFeet,
    intoRun,
    intoSpace, // along the ground, without a receiver
    lob,
    lobIntoSpace,
    drivenIntoSpace, // no higher than the hips
    cross,           // for a diving header or a volley
    crossForOverheadKick,
    shot
};

struct RallyPlayer
{
    Vector3 position; // at the moment of the pass, roughly
    float heading = 0;
    Pace pace = Pace::standing;
};

struct RallyPass
{
    RallyPlayer passer, receiver;
    Delivery delivery = Delivery::toFeet;
    float nextHeading = 0;  // in which the receiver wants to go on
    bool firstTime = false; // he plays the ball on at once: back to the passer or, after a cross, at the goal
    std::optional<Vector3> challenger;
};

struct RallyTouch
{
    PlayerRef player;
    bool isKick;       // and no trap or push
    bool isFirst;      // of his possession
    float gap, height; // of the ball from his body, and above the ground
    const Animation::BankItem* move;
};

struct RallyResult
{
    int kicksPlanned = 0, kicksMade = 0;
    int framesToKick = 0; // from the request to the touch
    PlayerRef nextToTouch;
    std::vector<RallyTouch> touches;
    std::uint32_t steps = 0; // a bit for each ReceiveStep that occurred
};

class RallyPitch
{
public:
    static std::unique_ptr<RallyPitch> enter(const std::vector<std::string>& settings);

    // Team 0 passes, and plays towards +z.
    static MatchPlayer& passer() { return match().players[5]; }
    static MatchPlayer& receiver() { return match().players[9]; }
    static MatchPlayer& challenger() { return match().players[14]; }

    // `afterStep` is called in every frame from the request of the pass on.
    RallyResult play(
        const RallyPass& pass, const std::function<void()>& afterStep = [] {});
    float draw(float low, float high) { return m_drill->draw(low, high); }

private:
    void setUp(const RallyPass& pass);
    void step(RallyResult& result);

    std::unique_ptr<Drill> m_drill;
};

} // namespace Lab
