/*
 * Tells how events are stored by kind, searches a sequence's events and reads where a held ball
 * lies. A table indexed by the kind's number gives the value sizes needed to fill the event's
 * union. One linear search serves the three lookups, which differ only in their test on the frame.
 */
#include "anim/bank/sequence_event.h"

#include "anim/bank/sequence.h"
#include "anim/pose/bones.h"

namespace Animation
{

// The sizes must match the union's members. kPath takes 4 + 2 + 2 + 9 * 4 = 44 bytes, just the
// eleven words there are. In kShortAndTwo, alignment puts the second value at byte 4, where `hold`
// has x after its unused short.
static constexpr EventLayout kNothing = {}, kWord = {4}, kShort = {2}, kThree = {4, 4, 4},
                             kFour = {4, 4, 4, 4}, kPoint = {4, 2, 2}, kPlace = {4, 2, 2, 4, 4, 4},
                             kShortAndTwo = {2, 4, 4}, kShortAndFour = {2, 4, 4, 4, 4},
                             kRelease = {4, 4, 2, 2, 4}, kText = {kEventText},
                             kTextAndThree = {kEventText, 4, 4, 4},
                             kPath = {4, 2, 2, 4, 4, 4, 4, 4, 4, 4, 4, 4};

// clang-format off
static constexpr std::array kLayouts = {
    &kPlace,    &kPlace,    &kPlace,    &kText,        &kText,         // 0 to 4
    &kText,     &kWord,     &kShort,    &kShort,       &kNothing,      // 5 to 9
    &kNothing,  &kNothing,  &kNothing,  &kNothing,     &kNothing,      // 10 to 14
    &kNothing,  &kWord,     &kNothing,  &kNothing,     &kNothing,      // 15 to 19
    &kThree,    &kThree,    &kFour,     &kThree,       &kPoint,        // 20 to 24
    &kPoint,    &kPoint,    &kPoint,    &kRelease,     &kWord,         // 25 to 29
    &kNothing,  &kNothing,  &kNothing,  &kShortAndTwo, &kTextAndThree, // 30 to 34
    &kWord,     &kShortAndTwo, &kShortAndFour, &kWord, &kWord,         // 35 to 39
    &kWord,     &kWord,     &kWord,     &kWord,        &kWord,         // 40 to 44
    &kShort,    &kWord,     &kShortAndFour, &kPoint,   &kRelease,      // 45 to 49
    &kShort,    &kPath,     &kPath,     &kShortAndTwo, &kShortAndTwo}; // 50 to 54
// clang-format on

const EventLayout* EVENT_layout(EventKind kind)
{
    // The kind's number is the position in the table, so an entry inserted in the middle would
    // shift the later ones. A known kind without data gets an empty layout, not null.
    const auto number = std::size_t(kind);
    return number < kLayouts.size() ? kLayouts[number] : nullptr;
}

HandHold EVENT_handHold(const SequenceEvent& event, bool mirror)
{
    constexpr float kScale = 1 / 1024.0f;
    // Mirroring swaps the hand and flips the point's z. Any kind but ballInHand counts as the
    // other hand, so the caller must pass an event that holds a ball.
    const bool left = (event.kind == EventKind::ballInHand) != mirror;
    const Vector3 point{float(event.hold.x), float(event.hold.y),
                        float(mirror ? -event.hold.z : event.hold.z)};
    return {left ? kLeftHandBone : kRightHandBone, point * kScale};
}

template<class Fits>
static const SequenceEvent* firstOf(const Sequence& sequence, EventKind kind, Fits fits)
{
    // The result points into `events` and dangles once that vector reallocates.
    const auto found = std::ranges::find_if(sequence.events, [&](const SequenceEvent& event)
                                            { return event.kind == kind && fits(float(event.frame)); });
    return found == sequence.events.end() ? nullptr : &*found;
}

const SequenceEvent* Sequence::findEvent(EventKind kind) const
{
    return firstOf(*this, kind, [](float) { return true; });
}

const SequenceEvent* Sequence::findEventAfter(EventKind kind, float time) const
{
    // Strictly later: at time 12 an event on frame 12 is passed over.
    return firstOf(*this, kind, [&](float frame) { return frame > time; });
}

const SequenceEvent* Sequence::findEventBetween(EventKind kind, float from, float to) const
{
    // Adjoining ranges such as 0 to 5 and 5 to 10 both find an event on frame 5.
    return firstOf(*this, kind, [&](float frame) { return from <= frame && frame <= to; });
}

} // namespace Animation
