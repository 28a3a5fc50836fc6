// A seat in front of a match without a picture. Whoever sits in it can only press keys or move a pad, and
// sees only what a screen would show, a person's reaction time late.
#pragma once

#include "input/frame.h"
#include "lab/match/headless_match.h"
#include "match/core/match.h"
#include "platform/devices.h"

#include <deque>

namespace Lab
{

// The values are the controllers' numbers.
enum class Device
{
    keys,
    pad
};

// What the hands do in one frame. The sticks' angles are in turns: 0 is right and a quarter turn is up.
struct Hands
{
    std::optional<float> stick;
    int buttons = 0; // Button::Mask
    std::optional<float> secondStick;
};
void pressKeys(DeviceState& devices, const Hands& hands);
PadDevice heldPad(int id, const Hands& hands);

// What the screen shows. Players are numbered as in Match::players; the seat plays for the first eleven.
struct Sight
{
    static constexpr int kNobody = -1;

    std::array<Vector3, 22> players;
    Vector3 ball;
    int steered = kNobody;
    int holder = kNobody; // who has the ball at his feet or in his hands
    float gauge = 0;
    PlayState play = PlayState::kickOff;
    Vector3 goal;        // that the seat's team attacks
    Vector3 intoPicture; // the direction on the ground that appears as up

    Vector3 me() const { return players[std::max(steered, 0)]; }
    // Returns the stick angle that points along this heading in the picture.
    float stickFor(float heading) const;
    float stickTowards(Vector3 point) const;
};

struct SeatSetUp
{
    std::uint32_t seed = 1;
    Device device = Device::keys;
    PadLayout layout = PadLayout::classic;
    int period = 0; // in which the match begins: the halves are played towards opposite ends
    int level = 1;
};

class Seat
{
public:
    static constexpr int kReactionFrames = 12;

    // Enters a match between two copies of one team. Returns null, and prints why, if the game refuses it.
    static std::unique_ptr<Seat> enter(std::vector<std::string> settings);
    ~Seat();

    void start(const SeatSetUp& setUp);
    // Play one step: with the seat's own device held like this, or with devices() as they are.
    void step(const Hands& hands);
    void step();
    bool isOver() const { return m_match->isOver(); }

    // Returns the screen as it was the reaction time ago, and that many frames earlier (up to 8).
    const Sight& sight(int earlier = 0) const { return m_sights[kMemoryFrames - earlier]; }
    // Makes the present screen the one that is seen, as after a cut to a new scene.
    void forgetSights();

    const SeatSetUp& setUp() const { return m_setUp; }
    MatchController& controller() const { return match().controllers[int(m_setUp.device)]; }
    // Returns how the seat's own device was held last.
    const Hands& hands() const { return m_hands; }
    DeviceState& devices() { return m_devices; }

    // If set, called after each step.
    std::function<void()> observer;
    // If set, replaces the camera's heading: from what it looks at to the camera, in turns.
    std::optional<float> cameraHeading;

private:
    static constexpr int kMemoryFrames = 8;

    Sight look() const;

    std::unique_ptr<HeadlessMatch> m_match;
    SeatSetUp m_setUp;
    Hands m_hands;
    DeviceState m_devices;
    std::deque<Sight> m_sights; // the oldest first
};

} // namespace Lab
