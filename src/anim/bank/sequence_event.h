// What happens at a frame of a sequence: the foot meets the ball, hands let go. Whoever plays a sequence
// looks its events up by kind.
#pragma once

#include "system/vector.h"

#include <array>
#include <cstdint>
#include <string>

namespace Animation
{

// The kinds that have a meaning of their own here. The others are known by number to whoever made them.
enum class EventKind : std::uint16_t
{
    partnerContact = 14,
    side = 20, // like `way`: of a fall, where the push comes from
    way = 21,
    ballContact = 27,
    ballRelease = 28,
    role = 34, // of a scene: the text names it, who can play it stands in the words
    idleWeight = 38,
    groupSpeed = 39, // of a clip in a speed group, when its way does not tell
    groupTurn = 40,  // degrees
    setSpeed = 42,   // for which speed or height a clip of a set was made
    bodyContact = 45,
    touchDelay = 46,
    ballCarried = 50, // in a ball script: a sequence carries the ball until lastFrame
    ballPath = 51,
    ballKick = 52,
    ballInHand = 53, // of bone 11
    ballInOtherHand = 54,
};

struct SequenceEvent
{
    static constexpr std::size_t kWords = 11;

    EventKind kind{};
    std::int16_t frame = 0;

    // Which of these holds depends on the kind. Angles are turns, lengths units of the pitch.
    union
    {
        struct
        {
            // The ball, from where the sequence begins and looks.
            float angle;
            std::uint16_t distance, height;
        } contact; // ballContact, ballPath and ballKick begin so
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
        std::int16_t lastFrame; // bodyContact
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

// How many bytes each value of a kind takes in the file, in order, up to the first 0. They lie in `words` as
// a struct would have them, but for a text. Null for a kind that does not exist.
using EventLayout = std::array<std::uint8_t, 13>;
inline constexpr std::uint8_t kEventText = 0xFF;
const EventLayout* EVENT_layout(EventKind kind);

} // namespace Animation
