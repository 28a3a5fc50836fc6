/*
 * Keeps the loudspeaker supplied. A thread wakes about every 10 ms and, under the mixer lock,
 * mixes up to the speaker's position plus a lead that adapts to how late the passes are. The
 * mixing is split at ticks, where voices and control are updated, so that their timing follows the
 * frames and not the thread. A speaker without a clock gets no thread; SND_renderOutput then
 * drives the same path. SND_startOutput must come first, as it opens the speaker and resets the
 * counts.
 */
#include "snd/mix/output.h"

#include "platform/clock.h"
#include "platform/loudspeaker.h"
#include "snd/core/library.h"
#include "snd/core/locks.h"
#include "snd/mix/engine.h"
#include "snd/stream/queue.h"
#include "snd/voice/output.h"
#include "snd/voice/tick.h"
#include "system/print.h"

namespace
{

// How far ahead the thread mixes: the longest that a pass was late lately, and some more.
class Lead
{
public:
    int milliseconds() const { return m_lead + kMore; }

    // Called after each pass with the time since the previous one.
    void note(int interval)
    {
        constexpr int kStall = 300; // the program was stopped: no measure
        if (interval > kStall)
            interval = 0;
        m_longest = std::max(m_longest, interval);
        // Grows at once and shrinks late: an interval of 45 ms raises the lead to 45 and the
        // result to 75 ms. It can fall when m_passes runs out, to the longest interval of that
        // stretch.
        m_lead = std::clamp(std::max(m_lead, interval), kLeast, kMost);
        if (--m_passes == 0)
        {
            m_lead = std::clamp(m_longest, kLeast, kMost);
            m_longest = kLeast;
            m_passes = 3000;
        }
    }

private:
    static constexpr int kMore = 30, kLeast = 10, kMost = 200;
    int m_lead = 15, m_longest = kLeast, m_passes = 1000;
};

struct Output
{
    std::unique_ptr<Loudspeaker> speaker;
    bool substitute = false; // for the one that cannot be had
    std::uint64_t nextTry = 0;
    std::uint64_t written = 0;
    Lead lead;
    std::vector<std::int16_t> frames;

    // Ticks come every 10 ms of output on average, at multiples of 16 frames.
    std::int64_t ticks = 0, ticked = 0; // and the frames up to the next
    int toTick = 0;
    float sinceControl = 0;

    std::thread thread;
    std::atomic<bool> running = false;
};

} // namespace

static Output s_output;

constexpr std::uint64_t kMillisecond = 1'000'000;

static void tick()
{
    const SndOutputConfig& config = SND_outputConfig();
    SND_voiceTick();
    s_output.sinceControl += 10;
    if (s_output.sinceControl >= config.controlPeriod)
    {
        // Subtracting keeps the remainder: with a period of 15 the control runs at 20 and 30 ms,
        // not at 20 and 40.
        s_output.sinceControl -= config.controlPeriod;
        SND_runControlTick();
    }
    // Counted from the start, so that rounding does not add up: at 44100 Hz the ticks fall on
    // frames 432, 880 and 1312, that is 432, 448 and 432 apart.
    const std::int64_t next = config.rate * ++s_output.ticks / 100 / kSndRamp * kSndRamp;
    s_output.toTick = int(next - s_output.ticked);
    s_output.ticked = next;
}

// Mixes frames, in multiples of 16, and hands them to the loudspeaker.
static void write(int count)
{
    const int channels = SND_outputConfig().channels;
    s_output.frames.resize(std::size_t(count * channels));
    for (int done = 0; done < count;)
    {
        if (s_output.toTick == 0)
            tick();
        const int piece = std::min(count - done, s_output.toTick);
        SND_serveDeviceVoices();
        SND_mixRender(
            std::span(s_output.frames).subspan(std::size_t(done * channels), std::size_t(piece * channels)));
        SND_flushStreamEvents();
        s_output.toTick -= piece;
        done += piece;
    }
    s_output.speaker->write(s_output.frames);
    s_output.written += std::uint64_t(count);
}

static void supply()
{
    const int rate = SND_outputConfig().rate;
    const std::uint64_t ahead = std::uint64_t(s_output.lead.milliseconds() * rate / 1000);
    const std::uint64_t target = (s_output.speaker->position() + ahead) / kSndRamp * kSndRamp;
    // The lead is 230 ms at most, so the limit of half a second takes hold when the speaker has
    // run well past what was written, as after a stall.
    if (target > s_output.written)
        write(int(std::min<std::uint64_t>(target - s_output.written, std::uint64_t(rate) / 2)));
}

static void open()
{
    const SndOutputConfig& config = SND_outputConfig();
    std::unique_ptr<Loudspeaker> speaker = config.openLoudspeaker(config.rate, config.channels);
    const bool missing = !speaker;
    s_output.nextTry = PLATFORM_nanoseconds() + 1000 * kMillisecond;
    // The silent one stays in use, with its count of written frames, until the next try a second
    // later.
    if (missing && s_output.substitute)
        return;
    if (missing)
    {
        PRINT_message("SND_startOutput - no loudspeaker: playing in silence\n");
        speaker = LOUDSPEAKER_silent(config.rate, config.channels);
    }
    // Declared after speaker and so released before the old loudspeaker is destroyed.
    const std::lock_guard guard(SND_mixerLock());
    std::swap(s_output.speaker, speaker); // the old one closes without the lock: that can take long
    s_output.substitute = missing;
    s_output.written = 0;
}

static void run()
{
    LOUDSPEAKER_hurry();
    std::uint64_t wake = PLATFORM_nanoseconds(), before = wake;
    while (s_output.running)
    {
        // Opening can take long; nobody waits for it.
        const std::uint64_t now = PLATFORM_nanoseconds();
        if (s_output.speaker->isLost() || (s_output.substitute && now >= s_output.nextTry))
            open();
        {
            const std::lock_guard guard(SND_mixerLock());
            supply();
            s_output.lead.note(int((now - before) / kMillisecond));
        }
        before = now;
        wake += 10 * kMillisecond;
        const std::uint64_t end = PLATFORM_nanoseconds();
        // Too late, or the clock jumped: starts afresh in 1 ms. This also keeps wake - end from
        // going below 0, which unsigned numbers cannot hold.
        if (wake < end || wake > end + 200 * kMillisecond)
            wake = end + kMillisecond;
        std::this_thread::sleep_for(std::chrono::nanoseconds(wake - end));
    }
    LOUDSPEAKER_endThread();
}

void SND_startOutput()
{
    // Otherwise open would return early when no loudspeaker is found, and leave speaker null.
    s_output.substitute = false;
    open();
    s_output.ticks = s_output.ticked = s_output.toTick = 0;
    s_output.sinceControl = 0;
    s_output.lead = {};
    // As much as supply writes at most, so its passes need not allocate here.
    s_output.frames.reserve(std::size_t(SND_outputConfig().rate / 2 * SND_outputConfig().channels));
    s_output.running = s_output.speaker->hasClock();
    if (s_output.running)
        s_output.thread = std::thread(run);
}

void SND_stopOutput()
{
    // The thread uses the speaker, so it must end before that is closed. The caller must not hold
    // the mixer lock, for which the thread may be waiting.
    s_output.running = false;
    if (s_output.thread.joinable())
        s_output.thread.join();
    s_output.speaker = nullptr;
}

void SND_renderOutput(int frames)
{
    const std::lock_guard guard(SND_mixerLock());
    write(frames / kSndRamp * kSndRamp);
}

int SND_getDeviceLatency()
{
    const std::lock_guard guard(SND_mixerLock());
    if (!s_output.speaker)
        return 0;
    // 2160 frames written but not yet played are 45 ms at 48000 Hz.
    return int((s_output.written - s_output.speaker->position()) * 1000 /
               std::uint64_t(SND_outputConfig().rate));
}
