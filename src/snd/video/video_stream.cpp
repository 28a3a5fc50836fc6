/*
 * Plays a film by joining three parts: feeds that read chunks into buffers, the codec that turns
 * picture chunks into frames, and a sound stream that takes the sound's chunks. Open() sets up the
 * feeds and starts reading, Start() decodes the first frame and starts sound and clock, and then
 * IsFrameDue() and NextFrame() alternate until Close(). The codec pulls its packets through next()
 * and gives them back through release(). The film's time comes from VideoClock, corrected by
 * synchronisedTime() when the sound drifts away from it.
 */
#include "snd/video/video_stream.h"

#include "file/requests.h"
#include "platform/clock.h"
#include "snd/core/library.h"
#include "system/byte_order.h"
#include "system/memory.h"
#include "system/periodic.h"
#include "system/threads.h"

namespace AV
{

static std::function<std::int64_t()> s_clockSource;

void VideoClock::setSource(std::function<std::int64_t()> milliseconds)
{
    s_clockSource = std::move(milliseconds);
}

void VideoClock::setRate(int rate)
{
    // Books the time passed so far at the old rate; otherwise the new rate would count for it too.
    elapsed();
    m_rate = std::clamp(rate, 0, kFastestRate);
}

std::int64_t VideoClock::elapsed()
{
    const std::int64_t now =
        s_clockSource ? s_clockSource() : std::int64_t(PLATFORM_nanoseconds() / 1'000'000);
    // The first call only notes where the clock begins.
    const std::int64_t passed = m_last < 0 ? 0 : now - m_last;
    m_last = now;
    // The remainder keeps fractions of a millisecond, in 1/4096. At rate 2048, 5 ms give 10240: 2
    // ms and a remainder of 2048. The next 5 ms make it 12288, which is 3 ms, so nothing is lost
    // however often this is called.
    m_remainder += passed * m_rate;
    m_elapsed += m_remainder / kNormalRate;
    m_remainder %= kNormalRate;
    return m_elapsed;
}

// Owns what one source needs: the buffer's memory, the stream buffer in it and, for
// SourceKind::wholeFile, the loaded file.
class VideoStream::Feed
{
public:
    ~Feed()
    {
        // The stream buffer goes first, since it lies in m_memory and may read from m_file.
        // m_memory is freed after this body, as a member.
        STRM_destroy(m_buffer);
        MEM_free(m_file);
    }
    bool open(const VideoSource& source, SourceKind kind, int readStreams);
    // Begins to read. Returns 0 if that fails.
    StreamItem start(const VideoSource& source, SourceKind kind) const;
    StreamBuffer* buffer() const { return m_buffer; }
    ReadStream* stream(int number) const { return STRM_getstream(m_buffer, number); }

private:
    std::unique_ptr<std::byte[]> m_memory;
    StreamBuffer* m_buffer = nullptr;
    void* m_file = nullptr; // a whole file
    std::size_t m_fileSize = 0;
};

bool VideoStream::Feed::open(const VideoSource& source, SourceKind kind, int readStreams)
{
    constexpr int kRequests = 2;
    m_memory = std::make_unique_for_overwrite<std::byte[]>(source.bufferSize);
    m_buffer = STRM_create(kRequests, readStreams, readStreams, {m_memory.get(), source.bufferSize});
    if (kind != SourceKind::wholeFile || !m_buffer)
        return m_buffer != nullptr;

    // Blocks the caller until the whole file is loaded, and keeps running the synchronous tasks
    // meanwhile. A failed load leaves m_file null, which makes open() return false.
    const AsyncFile file = ASYNCFILE_load(source.name);
    while (ASYNCFILE_status(file) == AsyncStatus::pending)
    {
        SYNCTASK_run();
        THREAD_sleep(1);
    }
    ASYNCFILE_release(file, &m_file, &m_fileSize);
    return m_file != nullptr;
}

StreamItem VideoStream::Feed::start(const VideoSource& source, SourceKind kind) const
{
    constexpr std::uint32_t kNoEndTag = 0;
    if (kind == SourceKind::file)
        return STRM_openfile(m_buffer, source.name, source.offset, kNoEndTag);
    std::span<const std::byte> chunks = source.memory;
    if (kind == SourceKind::wholeFile)
        chunks = {static_cast<const std::byte*>(m_file), m_fileSize};
    // An offset behind the end gives an empty span; subspan() must not be called with more than
    // the size.
    return STRM_openindexed(m_buffer, chunks.subspan(std::min<std::size_t>(source.offset, chunks.size())),
                            kNoEndTag);
}

// Defined here and not in the header, because the unique_ptr members need the complete Feed.
VideoStream::VideoStream() = default;
VideoStream::~VideoStream()
{
    Close();
}

bool VideoStream::Open(const VideoSource& video, SourceKind kind, Sound sound, const VideoSource* audio)
{
    Close();
    const bool hasSound = sound == Sound::on && SND_isStarted(), isMixed = hasSound && !audio;
    m_videoFeed = std::make_unique<Feed>();
    if (!m_videoFeed->open(video, kind, isMixed ? 2 : 1))
        return false;
    // The routing has to be set before start() begins to read. Sound chunks go to stream 2 if they
    // are wanted; if the sound is off or has its own source, they are dropped.
    STRM_setchunk(m_videoFeed->buffer(), 1, kSoundTagMask, kSoundTag, isMixed ? 2 : kStreamDrop);
    m_packets = m_videoFeed->stream(1);
    const StreamItem item = m_videoFeed->start(video, kind);
    if (isMixed)
    {
        m_soundChunks = m_videoFeed->stream(2);
        m_soundItem = item;
    }
    else if (hasSound)
    {
        m_audioFeed = std::make_unique<Feed>();
        if (!m_audioFeed->open(*audio, kind, 1))
            return false;
        m_soundChunks = m_audioFeed->stream(1);
        m_soundItem = m_audioFeed->start(*audio, kind);
    }
    return item != 0;
}

FRAME* VideoStream::Start(int framesInFlight, int offset)
{
    constexpr int kWaiting = 1, kPieces = 30;
    if (!m_packets)
        return nullptr;
    // Set before the codec gets this object as its source, since it can ask framesInFlight() from
    // then on.
    m_framesInFlight = framesInFlight;
    m_offset = offset;
    m_codec.Reset(this);
    FRAME* const frame = m_codec.Decode(0);
    if (m_soundChunks)
        m_soundStream = SND_openStreamOnBuffer(m_soundChunks, {}, kWaiting, kPieces);
    if (m_soundStream >= 0)
        SND_queueStreamItem(m_soundStream, 0, m_soundItem);
    // The clock starts only after the first frame is decoded, so the wait for it does not count as
    // film time. The new clock runs at the normal rate: a rate set before Start() does not last.
    m_clock = {};
    m_clockBase = m_clock.elapsed();
    return frame;
}

void VideoStream::Close()
{
    // The codec and the sound stream are detached first, because both work on streams inside the
    // feeds that are destroyed below.
    m_codec.Reset(nullptr);
    if (m_soundStream >= 0)
        SND_closeStream(m_soundStream);
    m_soundStream = -1;
    m_packets = m_soundChunks = nullptr;
    m_videoFeed = nullptr;
    m_audioFeed = nullptr;
    m_lastSoundTime = 0;
    m_drift = 0;
}

std::span<const std::byte> VideoStream::next()
{
    for (;;)
    {
        // Asked first: what arrives in between is found in the next round.
        const bool isOver =
            STRM_isidle(m_packets) || STRM_getstate(m_videoFeed->buffer()) == StreamState::full;
        const std::span<const std::byte> chunk = STRM_nextblock(m_packets);
        if (chunk.empty())
        {
            // A full buffer counts as the end as well, if it has no chunk left for the picture.
            if (isOver)
                return {};
            SYNCTASK_run();
            THREAD_sleep(1);
            continue;
        }
        const auto tag = BYTES_readLittle<std::uint32_t>(chunk.data());
        if (tag == kKeyFrame || tag == kPredictedFrame || tag == kDisposableFrame)
            return chunk;
        // Chunks with other tags are given back at once. Picture chunks stay taken until the codec
        // releases them.
        release(chunk);
    }
}

void VideoStream::release(std::span<const std::byte> packet)
{
    STRM_releaseblock(m_packets, const_cast<std::byte*>(packet.data()));
}

int VideoStream::GetSoundTime() const
{
    if (m_soundStream < 0)
        return -1;
    const SndStreamPosition position = SND_getStreamPosition(m_soundStream);
    const SndBlockTimes times = SND_getStreamTimes(position.first);
    // What is still on its way to the loudspeaker has not been heard: 500 ms played at a latency
    // of 40 give 460. The floor of 0 keeps the result apart from -1.
    return times.state == SndBlockTimes::State::playing ? std::max(times.played - SND_getOutputLatency(), 0)
                                                        : -1;
}

// The clock's time, which follows the sound if the loudspeaker runs at another speed. Single jumps of the
// sound's position change nothing.
std::int64_t VideoStream::synchronisedTime()
{
    constexpr std::int64_t kMean = 8, kMostDrift = 265; // ms
    std::int64_t time = m_clock.elapsed() - m_clockBase;
    const int soundTime = GetSoundTime();
    // The sound's position can stand still between calls, so only a new one is compared with the
    // clock.
    if (soundTime > m_lastSoundTime)
    {
        m_lastSoundTime = soundTime;
        // With a constant lead, m_drift grows until an eighth of it equals that lead. A lead of 33
        // ms levels off at 264 and moves nothing; one of 40 ms gives 40, 75, 106 and so on,
        // reaches 266 at the 13th new position, and moves the time forward by 33 ms. If the sound
        // lags, the time moves back.
        m_drift += soundTime - time - m_drift / kMean;
        if (std::abs(m_drift) >= kMostDrift)
        {
            m_clockBase -= m_drift / kMean;
            time += m_drift / kMean;
            m_drift = 0;
        }
    }
    return time;
}

bool VideoStream::IsFrameDue()
{
    // At 25 frames a second, 1000 ms are position 25. After Start() one packet has been taken, so
    // the second frame is due at about 40 ms, or earlier by a positive offset.
    m_position = GetFrameRate() * 0.001f * float(synchronisedTime() + m_offset);
    return m_position >= float(GetDecodedCount());
}

FRAME* VideoStream::NextFrame()
{
    // Uses the position that the last IsFrameDue() has computed, so that has to be called before
    // each frame. The codec leaves frames out if the position has run ahead.
    return m_codec.Decode(int(m_position));
}

void VideoStream::SetRate(int rate)
{
    m_clock.setRate(rate);
    if (m_soundStream >= 0)
        SND_setStreamPitch(m_soundStream, rate);
}

void VideoStream::SetVolume(int volume)
{
    if (m_soundStream >= 0)
        SND_setStreamVolume(m_soundStream, volume);
}

bool VideoStream::HasSoundEnded() const
{
    return m_soundStream < 0 || SND_getStreamPosition(m_soundStream).blocks == 0;
}

} // namespace AV
