// A sequence: clips in a row, played as one move. It answers where the move leads a player, what his body
// does, and what happens when. Nodes and the player's plans ask it every frame.
//
// Times are frames of the sequence, angles turns, lengths the pitch's. Places are seen from where the
// sequence begins, looking along +z. A mirrored sequence does with the left what it did with the right.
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
        std::int16_t offset = 0; // between the clip's frames and the sequence's
        std::int16_t firstFrame = 0, lastFrame = 0, overlap = 0;
        float facingOffset = 0; // he turns so much where the segment begins
        float timeScale = 4;    // the clip's units of time in a frame
        bool mirrored = false;

        const PoseAnimation* clip = nullptr;
        float preRollTurn = 0; // what the clip has turned before its first frame here
        float startFacing = 0; // the sequence's

        float begin() const { return float(offset + firstFrame); }
        float handOver() const { return float(offset + lastFrame - overlap); }
        float end() const { return float(offset + lastFrame); }
    };
    // A face or a hand. Without one they are at rest.
    struct Track
    {
        std::string name;
        ClipKind kind{};
        std::uint16_t timeOffset = 0, startFrame = 0, endFrame = 0;
        float timeScale = 1;
        int record = -1; // of the animation bank
    };
    // Moves the root aside on its way from one frame to another.
    struct Correction
    {
        std::uint16_t kind = 0; // 0; 1 has one value and moves nothing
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
    // The ball's, in moves that lead or hold one.
    Vector3 getSecondPointPosition(float time, bool mirror) const;
    // The way from one time to another, seen from where he looks at the third.
    PlaneHeading getDisplacement(float from, float to, float reference, bool mirror) const;
    // What the corrections add between two times.
    Vector3 getCorrections(float from, float to, bool mirror) const;

    // `facing` is where the sequence began to look. The list must be empty. Face and hands only when asked
    // for.
    void evaluatePose(float facing, bool mirror, float time, PoseList& pose, AnimHandleCache& handles,
                      bool withTracks) const;

    // The first of its kind, or null.
    const SequenceEvent* findEvent(EventKind kind) const;
    const SequenceEvent* findEventAfter(EventKind kind, float time) const;
    const SequenceEvent* findEventBetween(EventKind kind, float from, float to) const; // both included
};

inline float ANIM_getSequenceLength(const Sequence& sequence)
{
    return sequence.length();
}

} // namespace Animation
