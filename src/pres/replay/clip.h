// Recorded steps in a row, as differences from one to the next, and a position in them that moves both ways.
//
// The ring holds what was played last. A clip is copied out of it to be replayed or kept, so a replay never
// touches the recording.
#pragma once

#include "pres/replay/packed_frame.h"
#include "render/people/kit_dirt.h"

// A whole number of records, the oldest first.
struct ReplayClip
{
    int records = 0;
    PackedFrame newest; // the state that the last record leads to
    std::vector<std::byte> bytes;
    KitDirtState dirt{}; // of the kits at the clip's end

    int frames() const { return records + 1; }
};

// Walks all records. Returns false if one is damaged or their number is wrong. For clips from files.
bool REPLAY_checkClip(const ReplayClip& clip);
// Tells whether every state of a clip that REPLAY_checkClip() has accepted can be drawn. For clips from
// files, too.
bool REPLAY_checkStates(const ReplayClip& clip);

class ReplayRing
{
public:
    // Ten seconds of play or more.
    static constexpr std::size_t kBytes = 378116;

    ReplayRing() : m_bytes(kBytes) {}

    void clear();
    void append(const PackedFrame& frame);
    // Returns -1 while not even one state is recorded.
    int records() const { return m_records; }
    const PackedFrame& newest() const { return m_newest; }
    // Fills the clip with the newest records, at most that many.
    void copyRecent(int records, ReplayClip& clip) const;

private:
    std::size_t next(std::size_t record) const;

    std::vector<std::byte> m_bytes;
    std::size_t m_write = 0, m_oldest = 0;
    int m_records = -1;
    PackedFrame m_newest;
};

class ReplayPosition
{
public:
    static constexpr std::int32_t kFrame = 0x10000; // positions are in 65536ths of a step

    // Begins at the clip's end. The clip must have a record, and outlive the position.
    explicit ReplayPosition(const ReplayClip& clip);

    // Moves by that many 65536ths of a step. Returns true if an end was reached.
    bool seek(std::int64_t distance);

    // The states around the position.
    const ReplayFrameState& older() const { return m_olderState; }
    const ReplayFrameState& newer() const { return m_newerState; }
    std::int32_t fraction() const { return m_fraction; }
    // Returns how far the position lies into the clip, from 0 to 1.
    float share() const { return (float(m_index) + float(m_fraction) / kFrame) / float(m_clip.records); }
    int frames() const { return m_clip.frames(); } // of the whole clip
    // Returns the match clock's frame at the position.
    float frame() const { return float(m_olderState.frame) + float(m_fraction) / kFrame; }

private:
    std::span<const std::byte> recordAt(std::size_t offset) const;
    bool stepForward();
    bool stepBackward();

    const ReplayClip& m_clip;
    std::size_t m_record; // the one that leads from the older to the newer state
    int m_index;          // its number in the clip
    PackedFrame m_older, m_newer;
    ReplayFrameState m_olderState, m_newerState;
    std::int32_t m_fraction = kFrame;
};
