// One run of a drill of `lab play`. The drill sets the scene and judges the outcome by the match's state; in
// between it plays only through the seat. Places are as the seat's team sees them: it plays towards +z.
#pragma once

#include "lab/play/seat.h"
#include "system/random.h"

namespace Lab
{

class Trial
{
public:
    // What the picture shows of one frame.
    struct Trace
    {
        Vector3 steered, ball;
        int buttons;
    };

    // The number decides device, end, pad layout and seed. The match then stands before its kick-off.
    Trial(Seat& seat, int number);

    // --- Setting the scene
    // Plays the kick-off and takes the outfield players of both teams away to the seat's own goal line.
    void clearPitch();
    static MatchPlayer& mate(int slot) { return *match().teams[0].players[slot]; }
    static MatchPlayer& opponent(int slot) { return *match().teams[1].players[slot]; }
    MatchPlayer& place(MatchPlayer& player, Vector3 point, float facing = 0);
    // Keeps the player where he is until he is sent to the ball.
    void hold(MatchPlayer& player);
    void giveBall(MatchPlayer& player);
    void steer(MatchPlayer& player);
    void releaseAll() { m_held.clear(); }
    float draw(float low, float high);
    // Convert between the team's view and the pitch.
    static Vector3 turned(Vector3 point);
    static float turned(float heading);

    // --- Playing
    const Sight& sight() const { return seat.sight(); }
    bool isClassic() const { return seat.setUp().layout == PadLayout::classic; }
    float stickFor(float heading) const { return sight().stickFor(turned(heading)); }
    float stickAt(const MatchPlayer& player) const;
    void step(const Hands& hands);
    void play(int frames, const Hands& hands);
    // Plays until `done`, and returns false if that takes more than `limit` frames.
    bool playUntil(
        int limit, const std::function<bool()>& done,
        const std::function<Hands()>& hands = [] { return Hands{}; });
    // Holds the buttons for that many frames and waits for the kick. Returns whether the ball was kicked.
    bool kick(const Hands& hands, int frames = kTapFrames);
    // Waits until somebody other than the last kicker touches the ball, and returns him.
    PlayerRef nextToTouch();

    static constexpr int kTapFrames = 5;

    Seat& seat;
    const int number;
    std::optional<int> responseFrames; // of the first kick: from the press, or a gauge's release, to the kick
    std::vector<Trace> trace;

private:
    Random16 m_random;
    std::vector<std::pair<PlayerRef, Vector3>> m_held;
};

// The slots of the player whom dribbleFrom() sends and of the team-mate who gets the ball from him.
inline constexpr int kCarrier = 6, kRunner = 9;
// Runs with the ball for a moment, so that the next press comes at any phase of the stride.
MatchPlayer& dribbleFrom(Trial& trial, Vector3 point, float heading = 0);
// Returns what asks for a trick to that side while he runs up the pitch. Keys have no second stick, so with
// the second layout they only have the fake shot.
Hands trickTo(const Trial& trial, float side);

struct PlayDrill
{
    std::string_view name;
    bool (*run)(Trial&); // returns whether it succeeded
    float leastPercent;
};
std::span<const PlayDrill> attackDrills();
std::span<const PlayDrill> receiveDrills();
std::span<const PlayDrill> wonBallDrills();
std::span<const PlayDrill> defenceDrills();
std::span<const PlayDrill> restartDrills();
std::span<const PlayDrill> steeringDrills();

} // namespace Lab
