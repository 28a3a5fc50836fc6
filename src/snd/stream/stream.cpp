/*
 * Plays queued blocks of sound data one after another through the voice of a stream. Queuing a
 * block puts its chunks into a stream buffer and appends a StreamBlock; serviceStreams then takes
 * the chunks out, headers to set the format and data to fill the SndStreamQueue that feeds the
 * voices. Samples played come back through countPlayed(), which ends finished blocks. The public
 * calls reach a stream through withStream, under the mixer lock that the service also takes.
 * Blocks and headers are matched by order alone, so each item in the buffer needs its block.
 */
#include "snd/stream/stream.h"

#include "snd/core/config.h"
#include "snd/core/library.h"
#include "snd/core/locks.h"
#include "snd/core/result.h"
#include "snd/mix/output.h"
#include "snd/stream/queue.h"
#include "snd/voice/sound.h"
#include "snd/voice/start.h"
#include "system/byte_order.h"
#include "system/print.h"

namespace
{

struct StreamBlock
{
    int number;
    // 0 means no wait. A negative value holds the block until SND_setBlockPrebuffer gives another
    // one.
    int prebuffer; // ms that must have been read before it plays
    // Stays 0 until a sound header has been read; readData() drops the chunks of a block without
    // it.
    int byteRate = 0;
    std::int64_t played = 0, total = 0, queued = 0; // samples; `queued` ones lie before the voices
    bool started = false;                           // a piece of it has been queued
    bool bigEndian = false;
};

// The queue's hooks keep a pointer to the stream, so it must not move in memory; s_streams holds
// it by unique_ptr.
class Stream
{
public:
    Stream(const SndPlayParams& options, int blocks, int pieces);
    ~Stream();

    bool createBuffer(std::span<std::byte> memory);
    void useBuffer(ReadStream* chunks) { m_chunks = chunks; }

    // The constructor's reserve sets the capacity, and with it the most blocks that can wait.
    // Erasing and clearing leave it unchanged.
    bool hasRoom() const { return m_blocks.size() < m_blocks.capacity(); }
    void append(int number, int prebuffer) { m_blocks.push_back({number, prebuffer}); }
    StreamBuffer* buffer() const { return STRM_getbuffer(m_chunks); }
    void stop();
    void service();

    SndStreamPosition position() const;
    SndBlockTimes times(int number) const;
    StreamBlock* find(int number);

    // Kept up to date by control(), so that a voice started later begins with the present
    // settings.
    SndPlayParams options;
    // Negative while no voice plays.
    int voice = SND_ERR_BADHANDLE;

private:
    // One below the first index, so that the next header moves m_current to block 0.
    static constexpr std::ptrdiff_t kNone = -1;

    void startVoices();
    bool adoptFormat();
    bool waits();
    void readHeader(std::span<std::byte> chunk);
    void readData(std::span<std::byte> chunk);
    void countPlayed(int samples);
    void endBlocks();
    void endFirstBlock();

    SndStreamQueue m_pieces;
    // Null if the chunks come from a buffer given to useBuffer().
    StreamBuffer* m_ownBuffer = nullptr;
    ReadStream* m_chunks = nullptr;
    std::vector<StreamBlock> m_blocks; // as many as were reserved
    std::ptrdiff_t m_current = kNone;  // the block whose header came last
    std::int64_t m_unplayed = 0;       // samples that the voices have or will get

    // The rate of a format that is not set is 0.
    SndStreamFormat m_format{.rate = 0}, m_nextFormat{.rate = 0};
    SndVoiceSetup m_setup, m_nextSetup;
    // While this is set service() reads no chunks, so the pieces in the queue are all in m_format.
    bool m_formatWaits = false; // the next format takes over when the voices have played what they have
};

} // namespace

static constexpr int kMostStreams = 32;
// The low 8 bits hold the handle, which is below 32, and the bits above hold the serial: serial
// 0x100 on stream 3 gives block 0x103, and 0x103 & 0xFF finds the stream again.
static constexpr int kHandleBits = 0xFF; // of a block's number
static std::array<std::unique_ptr<Stream>, kMostStreams> s_streams;
static int s_serial = 0; // of blocks, above the stream's handle

// Bytes a second that a format takes, for the time that a buffer holds.
static int byteRateOf(const SndStreamFormat& format)
{
    // Counting for 256 samples keeps the ratios whole. Stereo adpcm at 48000 Hz takes 48000 * 2 *
    // 136 / 256 = 51000 bytes a second.
    const auto bytesOf256Samples = [&]
    {
        switch (format.codec)
        {
        case SndCodec::lpcSmall:
            return 51;
        case SndCodec::pcm16:
            return 512;
        case SndCodec::pcm8:
            return 256;
        case SndCodec::adpcm:
            return 136;
        case SndCodec::lpc:
            return 102;
        }
        return 0;
    };
    return format.rate * format.channels * bytesOf256Samples() / 256;
}

// The queue starts with one channel; adoptFormat() sets the real number once a header is known.
// Its hooks run from flush(), under the mixer lock.
Stream::Stream(const SndPlayParams& start, int blocks, int pieces)
    : options(start), m_pieces(std::size_t(pieces), 1,
                               {[this](std::byte* chunk) { STRM_releaseblock(m_chunks, chunk); },
                                [this](int samples) { countPlayed(samples); }})
{
    m_blocks.reserve(std::size_t(blocks));
}

Stream::~Stream()
{
    {
        // Stopping empties the queue while the buffer still exists. The queue's own destructor,
        // which runs after this body, then has no chunk left to release into a destroyed buffer.
        const std::lock_guard guard(SND_mixerLock());
        stop();
    }
    STRM_destroy(m_ownBuffer);
}

bool Stream::createBuffer(std::span<std::byte> memory)
{
    m_ownBuffer = STRM_create(int(m_blocks.capacity()) + 2, 1, 1, memory);
    m_chunks = STRM_getstream(m_ownBuffer, 1);
    // Reading on only when two thirds have been played spares the disk.
    STRM_setlevel(m_ownBuffer, STRM_getbuffered(m_ownBuffer) / 3);
    return m_ownBuffer;
}

// The order matters. The voice must end before the queue is cleared; clearing gives chunks back to
// the buffer, so it comes before the buffer is flushed; and it may report played samples to
// countPlayed(), so blocks and counts are reset after it. With the rate back at 0 the next header
// counts as a new format and starts a voice.
void Stream::stop()
{
    if (voice >= 0)
        SND_stopVoice(voice);
    voice = SND_ERR_BADHANDLE;
    m_pieces.clear();
    STRM_flush(m_ownBuffer);
    m_blocks.clear();
    m_current = kNone;
    m_unplayed = 0;
    m_format = m_nextFormat = {.rate = 0};
    m_setup = m_nextSetup = {};
    m_formatWaits = false;
}

// If all voices are in use, the next service tries again.
void Stream::startVoices()
{
    voice = SND_startStreamVoice(m_pieces, m_format, m_setup, options);
}

// False while the voices still play in the format before.
bool Stream::adoptFormat()
{
    // The voices decode in one format, so all samples queued in the old one must have been played
    // first.
    if (m_unplayed > 0)
        return false;
    if (voice >= 0)
        SND_stopVoice(voice);
    // setChannels() needs an empty queue without voices, so it follows the stop and the clearing,
    // and the new voice starts last.
    m_pieces.clear();
    m_pieces.setChannels(m_nextFormat.channels);
    m_format = m_nextFormat;
    m_setup = std::move(m_nextSetup);
    m_nextSetup = {};
    m_formatWaits = false;
    startVoices();
    return true;
}

static int toMilliseconds(std::int64_t amount, int rate)
{
    // Serves samples with a sample rate and bytes with a byte rate: 24000 at 48000 a second are
    // 500 ms. A rate of 0, for a format not yet known, gives 0, and long times are capped at
    // INT32_MAX.
    return rate > 0 ? int(std::min<std::int64_t>(amount * 1000 / rate, INT32_MAX)) : 0;
}

bool Stream::waits()
{
    // Before the first header there is nothing to wait for: the header has to be read to learn the
    // byte rate.
    if (m_current == kNone)
        return false;
    StreamBlock& block = m_blocks[m_current];
    if (block.prebuffer == 0 || block.byteRate == 0)
        return false;
    const StreamState state = STRM_getstate(buffer());
    // At 51000 bytes a second, 25500 pending bytes satisfy a prebuffer of 500 ms. A full buffer,
    // or an idle one when no further block can be queued, also ends the wait, since it could
    // otherwise last forever. A negative prebuffer is never ready.
    const bool ready =
        block.prebuffer > 0 &&
        (toMilliseconds(std::int64_t(STRM_getpending(m_chunks)), block.byteRate) >= block.prebuffer ||
         state == StreamState::full || (state == StreamState::idle && !hasRoom()));
    // Cleared so that the block does not wait again when the buffer runs low later.
    if (ready)
        block.prebuffer = 0;
    return !ready;
}

void Stream::service()
{
    // Must come first: a block with another format has to wait until these voices have played the present
    // one.
    if (m_format.rate && voice < 0)
        startVoices();
    if (m_formatWaits && !adoptFormat())
        return;
    if (waits())
        return;

    constexpr std::size_t kMostChunks = 8;
    const bool ended = STRM_isidle(m_chunks);
    // Handles at most 8 chunks in one service, and no more than the queue has free slots, so
    // readData() does not find it full.
    for (std::size_t room = std::min(kMostChunks, m_pieces.free()); room > 0; --room)
    {
        const std::span<std::byte> chunk = STRM_nextblock(m_chunks);
        if (chunk.empty())
            break;
        // The tag is little-endian in any block; the other numbers of a data chunk follow the
        // order given by the header.
        const auto tag = BYTES_readLittle<std::uint32_t>(chunk.data());
        if (tag == kSndDataChunk)
            readData(chunk);
        else if (tag == kSndHeaderChunk)
        {
            // Ends the round, so that the next service checks the new block's format and prebuffer
            // before it touches the block's data.
            readHeader(chunk);
            break;
        }
        else
            STRM_releaseblock(m_chunks, chunk.data());
    }
    // Files that were missing or cut never play all that their blocks expect.
    while (ended && m_unplayed == 0 && !m_blocks.empty())
        endFirstBlock();
}

void Stream::readHeader(std::span<std::byte> chunk)
{
    // Parsed before the release, which gives the chunk's memory back to the buffer.
    const auto header = SND_parseStreamHeader(chunk.subspan(8), SND_outputConfig().channels);
    STRM_releaseblock(m_chunks, chunk.data());
    // No block was queued for this header, so it is ignored.
    if (std::size_t(m_current + 1) == m_blocks.size())
        return;
    ++m_current;
    // Earlier blocks with nothing left in the queue can end now that a later one is current. This
    // may shift m_current, so the block is looked up afterwards.
    endBlocks();
    // The block keeps a byte rate of 0, so its data chunks are released unplayed.
    if (!header)
    {
        PRINT_message("SND_runServices - a stream has a damaged header and is skipped\n");
        return;
    }
    StreamBlock& block = m_blocks[m_current];
    block.total = header->sampleCount;
    block.bigEndian = header->bigEndian;
    block.byteRate = byteRateOf(header->format);

    // Marks for the time-scaler belong to one block alone.
    const bool hasMarks =
        std::ranges::any_of(header->setup.timeMarks, [](const auto& marks) { return !marks.empty(); });
    // With the same format and setup the voices play on across the border of the blocks. The very
    // first header always differs, because m_format has the rate 0.
    if (header->format == m_format && header->setup == m_setup && !hasMarks)
        return;
    m_nextFormat = header->format;
    m_nextSetup = header->setup;
    m_formatWaits = true;
    // Succeeds at once if nothing is left to play; otherwise service() tries again on each call.
    adoptFormat();
}

void Stream::readData(std::span<std::byte> chunk)
{
    StreamBlock* const block =
        m_current != kNone && m_blocks[m_current].byteRate ? &m_blocks[m_current] : nullptr;
    const std::size_t channels = m_format.channels;
    // The sample count is at byte 8 and one offset for each channel follows from byte 12, so the
    // data of a stereo chunk begin at 20.
    const std::size_t begin = 12 + 4 * channels;
    SndStreamPiece piece{.chunk = chunk.data()};
    if (block && chunk.size() > begin)
    {
        const auto number = [&](std::size_t at)
        {
            return block->bigEndian ? BYTES_readBig<std::uint32_t>(&chunk[at])
                                    : BYTES_readLittle<std::uint32_t>(&chunk[at]);
        };
        // The mask clears the sign bit, so a damaged count cannot become negative.
        piece.samples = int(number(8) & INT32_MAX);
        // False for the first piece of a block, whose decoding starts from a fresh state.
        piece.continues = block->started;
        for (std::size_t i = 0; i < channels; ++i)
        {
            // Offsets count from `begin`. One that points past the chunk sets the sample count to
            // 0, which drops the whole piece. The subtraction cannot wrap, as the chunk was found
            // to be longer than `begin`.
            const std::size_t offset = number(12 + 4 * i);
            if (offset >= chunk.size() - begin)
                piece.samples = 0;
            else
                piece.data[i] = chunk.subspan(begin + offset);
        }
    }
    // A chunk that is not queued is released here; one that is queued belongs to m_pieces, which
    // releases it when every channel has finished with it.
    if (piece.samples == 0 || !m_pieces.queue(piece))
    {
        STRM_releaseblock(m_chunks, chunk.data());
        return;
    }
    block->started = true;
    block->queued += piece.samples;
    m_unplayed += piece.samples;
}

void Stream::countPlayed(int samples)
{
    // The voices play the blocks in order, so the samples are charged from the front: with 300 and
    // 1000 queued, a report of 500 gives 300 to the first block and 200 to the second.
    m_unplayed -= samples;
    for (StreamBlock& block : m_blocks)
    {
        const auto part = std::min<std::int64_t>(samples, block.queued);
        block.queued -= part;
        block.played += part;
        samples -= int(part);
    }
    endBlocks();
}

// Ends the blocks that have played whole. One before the current block gets no more samples, even if its
// header had promised them.
void Stream::endBlocks()
{
    while (!m_blocks.empty())
    {
        const StreamBlock& first = m_blocks.front();
        // A total of 0 means that no header has been read for the block, so it cannot count as
        // whole.
        const bool whole = first.total > 0 && first.played >= first.total;
        if (!whole && (m_current <= 0 || first.queued > 0))
            return;
        endFirstBlock();
    }
}

void Stream::endFirstBlock()
{
    // The indices move down with the erasure, and m_current with them. It stays at kNone when
    // service() drops blocks whose headers never came.
    m_blocks.erase(m_blocks.begin());
    m_current = std::max(m_current - 1, kNone);
}

SndStreamPosition Stream::position() const
{
    SndStreamPosition position{SND_OK, int(m_blocks.size())};
    if (m_blocks.empty())
        return position;
    position.first = m_blocks.front().number;
    // Counts what the voices have or will get. If that is nothing, the bytes waiting in the buffer
    // are converted at the first block's byte rate, which gives 0 until its header is known.
    position.buffered = toMilliseconds(m_unplayed, m_format.rate);
    if (position.buffered == 0)
        position.buffered =
            toMilliseconds(std::int64_t(STRM_getpending(m_chunks)), m_blocks.front().byteRate);
    return position;
}

StreamBlock* Stream::find(int number)
{
    const auto found = std::ranges::find(m_blocks, number, &StreamBlock::number);
    return found == m_blocks.end() ? nullptr : &*found;
}

SndBlockTimes Stream::times(int number) const
{
    const auto block = std::ranges::find(m_blocks, number, &StreamBlock::number);
    // An unknown number, such as that of a block that has ended, is no error: the status is SND_OK
    // and the other fields keep their defaults.
    if (block == m_blocks.end())
        return {SND_OK};
    const std::ptrdiff_t place = block - m_blocks.begin();
    // While a format waits, the current block is already in the next one and the blocks before it
    // still play in the present one.
    const int blockRate = m_formatWaits && place >= m_current ? m_nextFormat.rate : m_format.rate;
    using State = SndBlockTimes::State;
    return {SND_OK,
            m_current == kNone ? State::waiting
            : place == 0       ? State::playing
                               : State::queued,
            toMilliseconds(block->played, blockRate), toMilliseconds(block->total - block->played, blockRate),
            toMilliseconds(block->queued, blockRate)};
}

static void serviceStreams()
{
    const std::lock_guard guard(SND_mixerLock());
    for (const std::unique_ptr<Stream>& stream : s_streams)
        if (stream && stream->position().blocks > 0)
            stream->service();
}

// Runs the services and waits for the disk, up to four times, so the calling thread may block.
void SND_finishReading()
{
    // Holds the lock for the test alone, so that mixing goes on while the caller sleeps.
    const auto isReading = []
    {
        const std::lock_guard guard(SND_mixerLock());
        return std::ranges::any_of(
            s_streams, [](const std::unique_ptr<Stream>& stream)
            { return stream && STRM_getstate(stream->buffer()) == StreamState::reading; });
    };
    // What the voices take from a buffer makes room for more.
    for (int round = 0; round < 4; ++round)
    {
        SND_runServices();
        while (isReading())
            std::this_thread::sleep_for(std::chrono::microseconds(50));
    }
}

static int open(const SndPlayParams& options, int blocks, int pieces,
                const std::function<bool(Stream&)>& provideBuffer)
{
    if (!SND_isStarted())
        return SND_ERR_NOTSTARTED;
    // The configuration may allow fewer streams than the table has places.
    const auto places = std::span(s_streams).first(std::size_t(SND_outputConfig().streams));
    const auto place = std::ranges::find_if(places, [](const auto& stream) { return !stream; });
    if (place == places.end())
        return SND_ERR_NOFREE;
    // The stream and its buffer are made without the lock, which is taken once the stream is ready
    // to enter the table. If the buffer fails, the stream is destroyed here.
    auto stream = std::make_unique<Stream>(options, blocks, pieces);
    if (!provideBuffer(*stream))
        return SND_ERR_NOFREE;
    const std::lock_guard guard(SND_mixerLock());
    *place = std::move(stream);
    SND_addService(serviceStreams);
    SND_setShutdownHook(SndShutdownStep::streams, SND_closeAllStreams);
    return int(place - places.begin());
}

int SND_createStream(const SndPlayParams& options, int blocks, int pieces, std::span<std::byte> memory)
{
    // The buffer gets what lies behind this size: of 64000 bytes with records of 4000 it may use
    // 60000.
    const std::size_t records = SND_getStreamRecordSize(blocks, pieces);
    if (memory.size() < records)
        return SND_ERR_NOFREE;
    return open(options, blocks, pieces,
                [&](Stream& stream) { return stream.createBuffer(memory.subspan(records)); });
}

int SND_openStreamOnBuffer(ReadStream* chunks, const SndPlayParams& options, int blocks, int pieces)
{
    return open(options, blocks, pieces,
                [&](Stream& stream)
                {
                    stream.useBuffer(chunks);
                    return chunks != nullptr;
                });
}

// Calls the function with an open stream, under the mixer lock.
template<class Function>
static auto withStream(int handle, Function function) -> decltype(function(*s_streams[0]))
{
    // The braces let the same returns build an int or a result structure whose first member is the
    // status.
    if (!SND_isStarted())
        return {SND_ERR_NOTSTARTED};
    const std::lock_guard guard(SND_mixerLock());
    if (handle < 0 || handle >= kMostStreams || !s_streams[handle])
        return {SND_ERR_BADHANDLE};
    return function(*s_streams[handle]);
}

int SND_closeStream(int handle)
{
    // Waiting for the disk must not hold up the mixer.
    std::unique_ptr<Stream> closed;
    // The stream is only moved out under the lock. It is destroyed when `closed` goes out of
    // scope, after withStream has let the lock go.
    const int result = withStream(handle,
                                  [&](Stream&)
                                  {
                                      closed = std::move(s_streams[handle]);
                                      return int(SND_OK);
                                  });
    // The last stream to close takes the service and the shutdown hook with it; open() sets them
    // again.
    if (closed && std::ranges::all_of(s_streams, [](const auto& stream) { return !stream; }))
    {
        SND_removeService(serviceStreams);
        SND_setShutdownHook(SndShutdownStep::streams, nullptr);
    }
    return result;
}

void SND_closeAllStreams()
{
    // Empty places return SND_ERR_BADHANDLE, which is ignored.
    for (int handle = 0; handle < kMostStreams; ++handle)
        SND_closeStream(handle);
}

// `createItem` puts the block's chunks into the stream's buffer.
template<class CreateItem>
static int queueBlock(int handle, int prebuffer, CreateItem createItem)
{
    return withStream(handle,
                      [&](Stream& stream) -> int
                      {
                          if (!stream.hasRoom())
                              return SND_ERR_QUEUEFULL;
                          // Nothing is appended if the item fails. An extra block would be paired
                          // with the header of the next item, and all later ones would be shifted.
                          if (!createItem(stream.buffer()))
                              return SND_ERR_FAILED;
                          // Steps by 256 to leave the handle's bits clear. The mask keeps numbers
                          // positive, since negative ones are errors; after 0x7FFFFF00 the serial
                          // returns to 0.
                          s_serial = (s_serial + kHandleBits + 1) & INT32_MAX;
                          stream.append(s_serial | handle, prebuffer);
                          return s_serial | handle;
                      });
}

int SND_queueStreamFile(int stream, int prebuffer, std::string_view file, std::uint64_t offset)
{
    return queueBlock(stream, prebuffer,
                      [&](StreamBuffer* buffer)
                      { return STRM_openfile(buffer, file, offset, kSndEndChunk); });
}

int SND_queueStreamData(int stream, int prebuffer, std::span<const std::byte> data)
{
    return queueBlock(stream, prebuffer,
                      [&](StreamBuffer* buffer) { return STRM_openindexed(buffer, data, kSndEndChunk); });
}

int SND_queueStreamItem(int stream, int prebuffer, StreamItem item)
{
    // The caller has already put the item into the buffer, so only the block is added; an empty
    // item counts as a failure.
    return queueBlock(stream, prebuffer, [&](StreamBuffer*) { return item; });
}

int SND_setBlockPrebuffer(int number, int milliseconds)
{
    // A negative number, perhaps an error from queuing, is passed on unmasked and refused. Masked,
    // -256 would become handle 0 and reach the wrong stream.
    return withStream(number < 0 ? number : number & kHandleBits,
                      [&](Stream& stream) -> int
                      {
                          StreamBlock* const block = stream.find(number);
                          if (!block)
                              return SND_ERR_BADHANDLE;
                          // 0 lets the block play at the next service, and a negative value holds
                          // back its further chunks.
                          block->prebuffer = std::clamp(milliseconds, INT16_MIN, INT16_MAX);
                          return SND_OK;
                      });
}

int SND_stopStream(int handle)
{
    return withStream(handle,
                      [](Stream& stream)
                      {
                          stream.stop();
                          return int(SND_OK);
                      });
}

// Changes the stream's options, then what plays.
template<class Change, class Apply>
static int control(int handle, Change change, Apply apply)
{
    return withStream(handle,
                      [&](Stream& stream)
                      {
                          // The options are changed even without a voice, so that startVoices()
                          // applies them later.
                          change(stream.options);
                          if (stream.voice >= 0)
                              apply(stream.voice);
                          return int(SND_OK);
                      });
}

static std::uint8_t levelOf(int value)
{
    // Clamped before the cast, which would otherwise turn 256 into 0.
    return std::uint8_t(std::clamp(value, 0, 127));
}
static std::uint16_t wordOf(int value)
{
    return std::uint16_t(std::clamp(value, 0, UINT16_MAX));
}

int SND_setStreamVolume(int stream, int volume)
{
    return control(
        stream, [&](SndPlayParams& options) { options.volume = levelOf(volume); },
        [&](int voice) { SND_setVoiceVolume(voice, volume); });
}

int SND_fadeStreamVolume(int stream, int milliseconds, int volume)
{
    // The voice takes the time in steps of 10 ms, so 250 ms become 25. The options get the final
    // volume at once; a voice that starts during the fade begins there.
    return control(
        stream, [&](SndPlayParams& options) { options.volume = levelOf(volume); },
        [&](int voice) { SND_fadeVoiceVolume(voice, milliseconds / 10, levelOf(volume)); });
}

int SND_setStreamPitch(int stream, int factor)
{
    // At most four times kSndUnity; the options and the voice get the same clamped factor.
    const int allowed = std::clamp(factor, 0, 4 * kSndUnity);
    return control(
        stream, [&](SndPlayParams& options) { options.pitch = std::uint16_t(allowed); },
        [&](int voice) { SND_setVoicePitchFactor(voice, allowed); });
}

int SND_setStreamTempo(int stream, int tempo)
{
    return control(
        stream, [&](SndPlayParams& options) { options.tempo = wordOf(tempo); },
        [&](int voice) { SND_setTempo(voice, wordOf(tempo)); });
}

int SND_setStreamPosition(int stream, SndAngle azimuth, SndAngle elevation)
{
    return control(
        stream,
        [&](SndPlayParams& options)
        {
            options.azimuth = azimuth;
            options.elevation = elevation;
        },
        [&](int voice) { SND_setDirection(voice, azimuth, elevation); });
}

int SND_setStreamSend(int stream, int level)
{
    return control(
        stream, [&](SndPlayParams& options) { options.effectSend = levelOf(level); },
        [&](int voice) { SND_setParamByte(voice, level); });
}

int SND_setStreamLowPass(int stream, int cutoff)
{
    return control(
        stream, [&](SndPlayParams& options) { options.lowPass = wordOf(cutoff); },
        [&](int voice) { SND_setLowPassAll(voice, cutoff); });
}

int SND_setStreamHighPass(int stream, int cutoff)
{
    return control(
        stream, [&](SndPlayParams& options) { options.highPass = wordOf(cutoff); },
        [&](int voice) { SND_setHighPassAll(voice, cutoff); });
}

int SND_setStreamPlayLevel(int stream, int level)
{
    return control(
        stream, [&](SndPlayParams& options) { options.playLevel = levelOf(level); },
        [&](int voice) { SND_setPlayLevel(voice, level); });
}

int SND_getStreamStatus(int handle)
{
    // The volume now heard if a voice plays, which can differ from the stored one during a fade;
    // otherwise the volume at which the next voice will start.
    return withStream(
        handle, [](Stream& stream)
        { return stream.voice >= 0 ? SND_getVoiceVolume(stream.voice) : int(stream.options.volume); });
}

SndStreamPosition SND_getStreamPosition(int handle)
{
    return withStream(handle, [](Stream& stream) { return stream.position(); });
}

SndBlockTimes SND_getStreamTimes(int number)
{
    // As in SND_setBlockPrebuffer, negative numbers are not masked, so that an error code does not
    // name a stream.
    return withStream(number < 0 ? number : number & kHandleBits,
                      [&](Stream& stream) { return stream.times(number); });
}

int SND_getOutputLatency()
{
    return SND_isStarted() ? SND_getDeviceLatency() : 0;
}
