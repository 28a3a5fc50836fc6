// Records: what nodes write down about their present pose, so that the renderer and replays can evaluate it
// later, also between two simulation frames, without touching the match. A record is a run of 32-bit words.
//
// A blend node writes kBlend, the size of what follows in bytes, its primary's record, and then either the
// secondary's record and the primary's weight, or kNoInput. The other nodes write one of the structs below.
#pragma once

#include "anim/pose/pose_list.h"

namespace Animation
{

class AnimNode;

struct SequenceRecord
{
    std::uint32_t itemId, mirror;
    float time;
    float originFacing; // the facing at time 0 of the sequence
};

struct SpeedSetRecord
{
    SequenceRecord clip; // with the id of the set
    float speed;         // at which the set's clips are mixed
};

struct MoveGroupRecord
{
    std::uint32_t itemId;
    float speed, phase, facing, moveDirection;
};
static_assert(sizeof(SequenceRecord) == 16 && sizeof(SpeedSetRecord) == 20 && sizeof(MoveGroupRecord) == 20);

// The pose of one actor in one frame. Unused words are zero, so equal poses have equal bytes.
struct FrameRecord
{
    static constexpr std::size_t kMostWords = 61; // blend nodes three deep, with all inputs in use

    float lookYaw = 0, lookPitch = 0;
    std::uint32_t wordCount = 0;
    std::array<std::uint32_t, kMostWords> words{}; // the record of the actor's root

    std::span<const std::uint32_t> root() const { return {words.data(), wordCount}; }
};

class RecordWriter
{
public:
    static constexpr std::uint32_t kBlend = std::uint32_t(-1), kNoInput = std::uint32_t(-2);

    explicit RecordWriter(FrameRecord& frame) : m_frame(frame) {}

    // Appends a SequenceRecord, SpeedSetRecord or MoveGroupRecord.
    template<class Record>
    void write(const Record& record)
    {
        for (const std::uint32_t word : std::bit_cast<std::array<std::uint32_t, sizeof(Record) / 4>>(record))
            append(word);
    }
    void writeBlend(const AnimNode* primary, const AnimNode* secondary, float weight);

private:
    void append(std::uint32_t word);

    FrameRecord& m_frame;
};

// Writes the pose of one node's record into an empty list. A record that is cut short, or whose bank is no
// longer loaded, writes nothing.
void ANIM_evaluateRecord(std::span<const std::uint32_t> record, PoseList& pose, AnimHandleCache& handles,
                         bool withTracks);
void MOVEGROUP_evaluateRecord(const MoveGroupRecord& record, PoseList& pose, AnimHandleCache& handles,
                              bool withTracks);

struct PoseDetail
{
    bool faceAndHands = false;
    float threshold = 0; // inputs of a blend with a smaller share are left out
};

// Returns the pose at a fraction (0..1) of the way from one frame to the next, with the head turned to where
// the actor looks. Without a next frame it returns the pose of the first. The cache belongs to the caller.
Pose ANIM_evaluatePoseAt(const FrameRecord& frame, const FrameRecord* next, float fraction,
                         AnimHandleCache& handles, PoseDetail detail = {});

} // namespace Animation
