/*
 * Lends a fixed set of streams to sound slots, with the more important sounds winning when streams
 * run short. Starting a sound takes a stream and gives the slot a numbered handle; the service
 * queues the file data afterwards, so a sound exists for a while without any blocks. Stopping,
 * pausing, resuming and polling look the stream up by that handle, and a slot whose stream went to
 * another sound finds nothing. Polling also passes on changed parameters, reports times and ends
 * finished sounds. The set itself is replaced or emptied under the mixer lock.
 */
#include "snd/module/stream_player.h"

#include "snd/core/library.h"
#include "snd/core/locks.h"
#include "snd/core/result.h"
#include "snd/module/sound_slot.h"
#include "snd/stream/stream.h"

static constexpr int kBlocks = 3, kPieces = 45;

namespace
{

using Values = std::array<std::int32_t, std::size_t(SndParameter::count)>;
constexpr Values kStartValues = {kSndUnity, kSndUnity, 32767, 0, 0, 0, 65535, 0, 32767};

// Outlives the sounds that borrow it: `values` carries over from one owner to the next, so it must
// change only together with the stream's real settings.
struct SharedStream
{
    int stream = -1;
    bool busy = false;
    int serial = 0; // the stream's number in the low bits, and a count of its uses
    int priority = 0;
    std::uint32_t stamp = 0; // when it was taken
    bool started = false;    // its files have been queued
    // The block with a looped sound's first part; stays -1 for sounds that play once.
    int introBlock = -1;
    // Measured by timesOf while the intro block plays, and 0 until then.
    int introLength = 0; // ms
    SndSoundEntry entry{};
    std::string file;
    std::uint32_t fileOffset = 0;
    Values values = kStartValues; // as the stream has them
};

class StreamPlayer : public SndPlayer
{
public:
    explicit StreamPlayer(bool loops) : m_loops(loops) {}
    int start(SndSoundSlot& slot, const SndSoundEntry& entry) override;
    void stop(SndSoundSlot& slot) override;
    void pause(SndSoundSlot& slot) override;
    void resume(SndSoundSlot& slot) override;
    bool poll(SndSoundSlot& slot) override;

private:
    const bool m_loops;
};

} // namespace

constexpr int kOnce = 1, kLooped = 2; // the players' kinds
// Leaves the low 7 bits of a handle for the stream's number, which gives room for 128 streams.
constexpr int kSerialStep = 128;
static std::vector<SharedStream> s_streams;
static std::uint32_t s_clock = 0;
static StreamPlayer s_once(false), s_looped(true);

// Returns null for a handle whose stream has been freed or taken again. Stream 2 first gets the
// handle 2 + 128 = 130, and 130 & 127 leads back to 2; after the next take its serial is 258, so
// 130 no longer matches.
static SharedStream* find(int handle)
{
    const auto number = std::size_t(handle & (kSerialStep - 1));
    return handle >= 0 && number < s_streams.size() && s_streams[number].busy &&
                   s_streams[number].serial == handle
               ? &s_streams[number]
               : nullptr;
}

// A free stream, or the oldest of those that matter least.
static SharedStream* take(int priority)
{
    // Tuples compare from left to right: free streams come first, then the lowest priority, then
    // the oldest stamp. A free stream's leftover priority counts as 0, so that only its age
    // matters.
    const auto rank = [](const SharedStream& stream)
    { return std::tuple(stream.busy, stream.busy ? stream.priority : 0, stream.stamp); };
    const auto best = std::ranges::min_element(s_streams, {}, rank);
    // A sound of equal priority does not displace one that plays. The end test comes first because
    // the set may be empty.
    if (best == s_streams.end() || (best->busy && best->priority >= priority))
        return nullptr;
    SND_stopStream(best->stream);
    best->busy = true;
    // Makes the previous owner's handle stale. The mask keeps handles from turning negative and,
    // being wider than 7 bits, leaves the stream's number intact when the count wraps.
    best->serial = (best->serial + kSerialStep) & 0x3FFFFFFF;
    best->priority = priority;
    best->stamp = ++s_clock;
    return &*best;
}

static void apply(SharedStream& shared, SndParameter parameter, std::int32_t value)
{
    const int stream = shared.stream;
    // Must be stored before the switch: azimuth and elevation are sent as a pair, and the lambda
    // reads both from `values`.
    shared.values[std::size_t(parameter)] = value;
    const auto angle = [&](SndParameter which) { return SndAngle(shared.values[std::size_t(which)]); };
    // Brings 0..32767 down to 0..127, as 32767 / 256 = 127; values outside are clamped first.
    const int level = std::clamp(value, 0, 32767) / 256;
    switch (parameter)
    {
    case SndParameter::pitch:
        SND_setStreamPitch(stream, value);
        break;
    case SndParameter::tempo:
        SND_setStreamTempo(stream, value);
        break;
    case SndParameter::volume:
        SND_setStreamVolume(stream, level);
        break;
    case SndParameter::azimuth:
    case SndParameter::elevation:
        SND_setStreamPosition(stream, angle(SndParameter::azimuth), angle(SndParameter::elevation));
        break;
    case SndParameter::effectSend:
        SND_setStreamSend(stream, level);
        break;
    case SndParameter::lowPass:
        SND_setStreamLowPass(stream, value);
        break;
    case SndParameter::highPass:
        SND_setStreamHighPass(stream, value);
        break;
    case SndParameter::playLevel:
        SND_setStreamPlayLevel(stream, level);
        break;
    case SndParameter::count:
        break;
    }
}

// Sends only what differs from the stream's present settings, so a reused stream loses its last
// owner's values without a call for each parameter.
static void applyChanges(SharedStream& shared, const Values& wanted)
{
    for (std::size_t i = 0; i < wanted.size(); ++i)
        if (shared.values[i] != wanted[i])
            apply(shared, SndParameter(i), wanted[i]);
}

// Only reserves and sets up the stream; supplyStreams queues the data once it sees `started` as
// false. A module without a stream file gets the same error as a full set.
int StreamPlayer::start(SndSoundSlot& slot, const SndSoundEntry& entry)
{
    const Ref<const char> file = slot.module->streamFile;
    SharedStream* const shared = file ? take(entry.priority) : nullptr;
    if (!shared)
        return SND_ERR_NOFREE;
    shared->started = false;
    shared->introBlock = -1;
    shared->introLength = 0;
    shared->entry = entry;
    shared->file = file.get();
    shared->fileOffset = slot.module->streamOffset;
    // Parameters that the slot doesn't carry fall back to the start values. Setting `applied` here
    // keeps poll from sending the same values again.
    Values values = kStartValues;
    for (SndSlotParameter& parameter : slot.parameters())
        values[std::size_t(parameter.parameter)] = parameter.applied = parameter.requested;
    applyChanges(*shared, values);
    if (slot.times())
        *slot.times() = {INT32_MAX, 0};
    return shared->serial;
}

// Does nothing if the stream already belongs to another sound, so a late stop can't cut off the
// new owner.
void StreamPlayer::stop(SndSoundSlot& slot)
{
    if (SharedStream* const shared = find(slot.playing))
    {
        SND_stopStream(shared->stream);
        applyChanges(*shared, kStartValues);
        shared->busy = false;
    }
}

// Works by silence and zero pitch; the stream keeps its blocks and its handle. The slot's
// requested values stay untouched, for resume to restore.
void StreamPlayer::pause(SndSoundSlot& slot)
{
    if (SharedStream* const shared = find(slot.playing))
    {
        apply(*shared, SndParameter::volume, 0);
        apply(*shared, SndParameter::pitch, 0);
    }
}

void StreamPlayer::resume(SndSoundSlot& slot)
{
    if (SharedStream* const shared = find(slot.playing))
        for (const SndParameter parameter : {SndParameter::pitch, SndParameter::volume})
            apply(*shared, parameter, slot.requested(parameter, kStartValues[std::size_t(parameter)]));
}

// Returns the remaining and the played time. INT32_MAX stands for a remaining time that isn't
// known or has no end.
static SndSlotTimes timesOf(SharedStream& shared)
{
    const SndStreamPosition position = SND_getStreamPosition(shared.stream);
    const SndBlockTimes times = SND_getStreamTimes(position.first);
    if (times.state != SndBlockTimes::State::playing)
        return {INT32_MAX, 0};
    // Past the intro, its length is added to the played time: after an intro of 4000 ms, 1500 ms
    // into a later block gives 5500.
    if (position.first != shared.introBlock)
        return {times.remaining, times.played + shared.introLength};
    // The sum is the block's whole length, whatever moment it is measured at. Nothing is reported
    // as remaining, since the loop follows.
    shared.introLength = times.played + times.remaining;
    return {INT32_MAX, times.played};
}

bool StreamPlayer::poll(SndSoundSlot& slot)
{
    SharedStream* const shared = find(slot.playing);
    // A sound that plays once ends when its blocks run out, but before `started` it has none yet
    // and must not be taken for finished. A looped sound ends here only by losing its stream.
    const bool plays =
        shared && (m_loops || !shared->started || SND_getStreamPosition(shared->stream).blocks > 0);
    if (!plays)
    {
        // Has to come before the reset, as stop finds the stream through slot.playing.
        if (shared)
            stop(slot);
        slot.reset();
        return false;
    }
    for (SndSlotParameter& parameter : slot.parameters())
        if (std::exchange(parameter.applied, parameter.requested) != parameter.requested)
            apply(*shared, parameter.parameter, parameter.requested);
    if (slot.times())
        *slot.times() = timesOf(*shared);
    return true;
}

// Runs on the main thread, since it queues files.
static void supplyStreams()
{
    // The player methods take no lock themselves; this one keeps the set from being swapped during
    // the walk.
    const std::lock_guard guard(SND_mixerLock());
    for (SharedStream& shared : s_streams)
    {
        if (!shared.busy)
            continue;
        const bool loops = shared.entry.player == kLooped;
        const auto queue = [&](int prebuffer, std::int32_t offset)
        {
            // The cast to unsigned keeps offsets from 2 GiB up from being sign-extended, and the
            // 64-bit sum can't wrap at 4 GiB.
            return SND_queueStreamFile(shared.stream, prebuffer, shared.file,
                                       shared.fileOffset + std::uint64_t(std::uint32_t(offset)));
        };
        // True on the first pass after a start only. Sounds that play once are queued then and
        // never again; looped ones get their second part on each later pass, which keeps the
        // blocks filled.
        const bool starts = !std::exchange(shared.started, true);
        if (!loops && starts)
            queue(0, shared.entry.first);
        else if (starts)
            shared.introBlock = queue(1000, shared.entry.first);
        else if (loops)
            queue(0, shared.entry.second); // fails while all blocks are taken
    }
}

int SND_installStreamPlayer(std::span<std::byte> memory, int count)
{
    if (!SND_isStarted())
        return SND_ERR_NOTSTARTED;
    // Takes the mixer lock itself, so it must run before the lock below. The old set is gone even
    // if opening the new one fails.
    SND_closeStreamSet();
    // Equal shares, rounded down to 16 bytes: 100000 bytes for 3 streams give 33333, then 33328
    // each.
    const std::size_t room = memory.size() / std::size_t(count) / 16 * 16;
    std::vector<SharedStream> streams(static_cast<std::size_t>(count));
    for (std::size_t i = 0; i < streams.size(); ++i)
    {
        streams[i].serial = int(i);
        streams[i].stream =
            SND_createStream({.effectSend = 0}, kBlocks, kPieces, memory.subspan(i * room, room));
        if (streams[i].stream < 0)
        {
            // Only the first i streams were opened; the failed one has nothing to close.
            for (const SharedStream& opened : std::span(streams).first(i))
                SND_closeStream(opened.stream);
            return streams[i].stream;
        }
    }
    const std::lock_guard guard(SND_mixerLock());
    // From here the players can find the streams, so the set is complete before it is published.
    s_streams = std::move(streams);
    SND_setPlayer(kOnce, &s_once);
    SND_setPlayer(kLooped, &s_looped);
    SND_setShutdownHook(SndShutdownStep::streamSet, [] { SND_closeStreamSet(); });
    SND_addService(supplyStreams);
    return int(room - SND_getStreamMemorySize(kBlocks, kPieces));
}

int SND_closeStreamSet()
{
    if (!SND_isStarted())
        return SND_ERR_NOTSTARTED;
    SND_removeService(supplyStreams);
    // The streams are moved out under the lock and closed after it is released, when no player can
    // reach them any more.
    std::vector<SharedStream> closed;
    {
        const std::lock_guard guard(SND_mixerLock());
        SND_setPlayer(kOnce, nullptr);
        SND_setPlayer(kLooped, nullptr);
        closed = std::move(s_streams);
        // A moved-from vector has no guaranteed content; clearing it makes find and take fail
        // reliably.
        s_streams.clear();
    }
    for (const SharedStream& shared : closed)
        SND_closeStream(shared.stream);
    return SND_OK;
}
