#include "pres/replay/clip.h"

#include <cstring>

static std::size_t sizeAt(const std::vector<std::byte>& bytes, std::size_t place)
{
    std::uint16_t size;
    std::memcpy(&size, &bytes[place], sizeof size);
    return size;
}

bool REPLAY_checkClip(const ReplayClip& clip)
{
    std::span<const std::byte> rest = clip.bytes;
    int records = 0;
    for (; !rest.empty(); ++records)
    {
        const std::size_t size = REPLAY_checkDelta(rest);
        if (size == 0)
            return false;
        rest = rest.subspan(size);
    }
    return records > 0 && records == clip.records;
}

// Returns whether all numbers of the frame are small enough to be drawn. A pose consists of numbers and ids;
// an id that is read as a number is extremely small, so it needs no exception.
static bool canBeDrawn(const PackedFrame& frame)
{
    using Animation::FrameRecord, Animation::RecordWriter;
    constexpr float kLargestValue = 1e6f;
    constexpr int kSlots = ReplayFrameState::kActorsOfSide;
    const auto isSound = [](float value) { return std::fabs(value) <= kLargestValue; }; // false for a NaN
    const auto isPoseSound = [&](const FrameRecord& pose)
    {
        return pose.wordCount <= FrameRecord::kMostWords && isSound(pose.lookYaw) &&
               isSound(pose.lookPitch) &&
               std::ranges::all_of(pose.root(),
                                   [&](std::uint32_t word)
                                   {
                                       return word == RecordWriter::kBlend ||
                                              word == RecordWriter::kNoInput ||
                                              isSound(std::bit_cast<float>(word));
                                   });
    };
    return std::ranges::all_of(frame.playerCounts, [](int count) { return count <= kSlots; }) &&
           frame.holderTeam >= -1 && frame.holderTeam <= 1 && frame.holderSlot >= 0 &&
           frame.holderSlot < kSlots && std::ranges::all_of(frame.poses, isPoseSound);
}

bool REPLAY_checkStates(const ReplayClip& clip)
{
    PackedFrame frame = clip.newest;
    std::size_t end = clip.bytes.size();
    while (canBeDrawn(frame) && end > 0)
    {
        const std::size_t size = sizeAt(clip.bytes, end - kDeltaTrailerBytes);
        end -= size;
        REPLAY_applyDelta(std::span(clip.bytes).subspan(end, size), frame, DeltaDirection::backward);
    }
    return end == 0 && canBeDrawn(frame);
}

void ReplayRing::clear()
{
    m_write = m_oldest = 0;
    m_records = -1;
}

// A record is only started where the longest one still fits.
std::size_t ReplayRing::next(std::size_t record) const
{
    record += sizeAt(m_bytes, record);
    return record > kBytes - kLongestDelta ? 0 : record;
}

void ReplayRing::append(const PackedFrame& frame)
{
    const bool first = ++m_records == 0;
    if (!first)
    {
        // Whatever the new record could overwrite goes first.
        while (m_records > 1 && m_oldest >= m_write && m_oldest < m_write + kLongestDelta)
        {
            m_oldest = next(m_oldest);
            m_records--;
        }
        REPLAY_encodeDelta(m_newest, frame, std::span(m_bytes).subspan(m_write, kLongestDelta));
        m_write = next(m_write);
    }
    m_newest = frame;
}

void ReplayRing::copyRecent(int records, ReplayClip& clip) const
{
    clip.newest = m_newest;
    clip.records = std::clamp(records, 0, std::max(m_records, 0));
    clip.bytes.clear();
    std::size_t record = m_oldest;
    for (int skipped = std::max(m_records, 0) - clip.records; skipped > 0; skipped--)
        record = next(record);
    for (int i = 0; i < clip.records; i++, record = next(record))
    {
        const auto from = m_bytes.begin() + std::ptrdiff_t(record);
        clip.bytes.insert(clip.bytes.end(), from, from + std::ptrdiff_t(sizeAt(m_bytes, record)));
    }
}

ReplayPosition::ReplayPosition(const ReplayClip& clip)
    : m_clip(clip), m_record(clip.bytes.size() - sizeAt(clip.bytes, clip.bytes.size() - kDeltaTrailerBytes)),
      m_index(clip.records - 1), m_older(clip.newest), m_newer(clip.newest)
{
    REPLAY_applyDelta(recordAt(m_record), m_older, DeltaDirection::backward);
    m_olderState = REPLAY_unpackFrame(m_older);
    m_newerState = REPLAY_unpackFrame(m_newer);
}

std::span<const std::byte> ReplayPosition::recordAt(std::size_t offset) const
{
    return std::span(m_clip.bytes).subspan(offset, sizeAt(m_clip.bytes, offset));
}

bool ReplayPosition::stepForward()
{
    const std::size_t next = m_record + recordAt(m_record).size();
    if (next == m_clip.bytes.size())
        return false;
    m_record = next;
    m_index++;
    m_older = m_newer;
    REPLAY_applyDelta(recordAt(m_record), m_newer, DeltaDirection::forward);
    return true;
}

bool ReplayPosition::stepBackward()
{
    if (m_record == 0)
        return false;
    m_record -= sizeAt(m_clip.bytes, m_record - kDeltaTrailerBytes);
    m_index--;
    m_newer = m_older;
    REPLAY_applyDelta(recordAt(m_record), m_older, DeltaDirection::backward);
    return true;
}

bool ReplayPosition::seek(std::int64_t distance)
{
    std::int64_t position = m_fraction + distance;
    bool atEnd = false, moved = false;
    for (; position >= kFrame && !atEnd; position -= kFrame)
        if (stepForward())
            moved = true;
        else
        {
            atEnd = true;
            position = 2 * kFrame; // stays at the newer state
        }
    for (; position < 0 && !atEnd; position += kFrame)
        if (stepBackward())
            moved = true;
        else
        {
            atEnd = true;
            position = -kFrame; // stays at the older state
        }
    m_fraction = std::int32_t(position);
    if (moved)
    {
        m_olderState = REPLAY_unpackFrame(m_older);
        m_newerState = REPLAY_unpackFrame(m_newer);
    }
    return atEnd;
}
