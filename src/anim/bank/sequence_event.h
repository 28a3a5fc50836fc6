// What happens at a frame of a sequence: the foot meets the ball, hands let go. Whoever plays a sequence
// looks its events up by kind.
#pragma once

#include "system/vector.h"

#include <array>
#include <cstdint>
#include <string>

namespace Animation
{

// The kinds that the game reads. A bank may hold other numbers; EVENT_layout() knows them all.
enum class EventKind : std::uint16_t
{
    partnerContact = 14,
    side = 20, // laid out like `way`; for a fall, the direction that the push comes from
    way = 21,
    stickPattern = 22, // four steps in `words`: five bits of required directions, and excluding ones above
    ballContact = 27,
    ballRelease = 28,
    role = 34, // in a cut-scene: the text names the role, the words say who may play it
    idleWeight = 38,
    groupSpeed = 39, // of a clip in a speed group; overrides the speed of its root
    groupTurn = 40,  // degrees
    setSpeed = 42,   // for which speed or height a clip of a set was made
    bodyContact = 45,
    touchDelay = 46,
    ballCarried = 50, // in a ball script: a sequence carries the ball until lastFrame
    ballPath = 51,
    ballKick = 52,
    ballInHand = 53, // the left one
    ballInOtherHand = 54,
};

struct SequenceEvent
{
    static constexpr std::size_t kWords = 11;

    EventKind kind{};
    std::int16_t frame = 0;

    // The kind says which member is valid. Angles are turns, lengths units of the pitch.
    union
    {
        struct
        {
            // The ball's position, relative to the sequence's start position and facing.
            float angle;
            std::uint16_t distance, height;
        } contact; // ballContact; ballPath and ballKick begin with the same fields
        struct
        {
            float angle;
            std::uint16_t distance, height;
            // The part of the body that meets the ball, in the axes of the sequence's start.
            float normal[3];    // of its skin, towards the ball
            float direction[3]; // in which it moves, of length 1
            float speed;        // units a frame
            float restitution, grip;
        } part; // ballPath and ballKick
        struct
        {
            std::uint32_t flag;
            float angle;
            std::uint16_t distance, height;
            std::int32_t frames; // from the sequence's start
        } release;
        struct
        {
            float direction, below, above; // serves from direction - below to direction + above
        } way;
        struct
        {
            std::int16_t lastFrame, unused;
            std::int16_t x, y, z; // in the hand, in 1/1024 units
        } hold;
        std::int16_t lastFrame; // bodyContact, ballCarried
        float number;
        std::int32_t count;
        std::array<std::uint32_t, kWords> words = {};
    };
    std::string text; // of some kinds
};

// Where the ball lies during an event of the kind ballInHand or ballInOtherHand.
struct HandHold
{
    int bone;
    Vector3 point; // in the bone's axes
};
HandHold EVENT_handHold(const SequenceEvent& event, bool mirror);

// The size in bytes of each value that an event stores in the file, ended by 0. In `words` the values are
// aligned like the members of a struct; a text goes to `text`. EVENT_layout() returns null for an unknown
// kind.
using EventLayout = std::array<std::uint8_t, 13>;
inline constexpr std::uint8_t kEventText = 0xFF;
const EventLayout* EVENT_layout(EventKind kind);

} // namespace Animation
