// A sequence: clips in a row, played as one move. It gives the move's root motion, pose and events for any
// time. Nodes and the player AI query it every frame.
//
// Times are frames of the sequence, angles turns, lengths pitch units. Positions are relative to the
// sequence's start, facing +z. Mirroring exchanges left and right.
#pragma once

#include "anim/bank/bank_item.h"
#include "geom2d/measure.h"

namespace Animation
{

class AnimHandleCache;
struct PoseAnimation;
struct PoseList;
enum class ClipKind : std::uint8_t;

struct Sequence : BankItem
{
    Sequence() : BankItem(ItemType::sequence) {}

    // Clips follow each other on one clock. The next one takes over `overlap` frames before this one ends,
    // and their poses are mixed meanwhile.
    struct Segment
    {
        std::string clipName;
        std::int16_t offset = 0; // sequence frame minus clip frame
        std::int16_t firstFrame = 0, lastFrame = 0, overlap = 0;
        float facingOffset = 0; // an instant turn at the segment's start
        float timeScale = 4;    // clip time units per frame
        bool mirrored = false;

        const PoseAnimation* clip = nullptr;
        float preRollTurn = 0; // the clip's own turn up to firstFrame
        float startFacing = 0; // the sequence's facing at begin()

        float begin() const { return float(offset + firstFrame); }
        float handOver() const { return float(offset + lastFrame - overlap); }
        float end() const { return float(offset + lastFrame); }
    };
    // Animates the face or a hand. Where no track plays, the default face and hands show.
    struct Track
    {
        std::string name;
        ClipKind kind{};
        std::uint16_t timeOffset = 0, startFrame = 0, endFrame = 0;
        float timeScale = 1;
        int record = -1; // of the animation bank
    };
    // Adds an offset to the root, linearly from one frame to another.
    struct Correction
    {
        std::uint16_t kind = 0; // only kind 0 has an effect; kind 1 stores a single value
        std::uint16_t fromFrame = 0, toFrame = 0;
        float dx = 0, dz = 0;
    };

    std::vector<Segment> segments;
    std::vector<Track> tracks;
    std::vector<SequenceEvent> events;
    std::vector<Correction> corrections;

    float length() const { return segments.back().handOver(); }
    int segmentAt(float time) const;

    float getFacingAt(float time, bool mirror) const;
    float getTurn(bool mirror, float from, float to) const; // -0.5..0.5

    Vector3 getRootPosition(float time, bool mirror) const;
    // Returns the position of the ball's centre, in moves that dribble or hold one.
    Vector3 getSecondPointPosition(float time, bool mirror) const;
    // Returns the root's travel between two times, with the heading relative to the facing at `reference`.
    PlaneHeading getDisplacement(float from, float to, float reference, bool mirror) const;
    // Returns the offset that the corrections add between two times.
    Vector3 getCorrections(float from, float to, bool mirror) const;

    // Writes the pose into an empty list; face and hands only when `withTracks` is set. `facing` is the
    // facing at time 0.
    void evaluatePose(float facing, bool mirror, float time, PoseList& pose, AnimHandleCache& handles,
                      bool withTracks) const;

    // These return the first such event in stored order, or null.
    const SequenceEvent* findEvent(EventKind kind) const;
    const SequenceEvent* findEventAfter(EventKind kind, float time) const;
    const SequenceEvent* findEventBetween(EventKind kind, float from, float to) const; // both included
};

inline float ANIM_getSequenceLength(const Sequence& sequence)
{
    return sequence.length();
}

} // namespace Animation
