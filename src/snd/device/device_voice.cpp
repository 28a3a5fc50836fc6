/*
 * Runs the voices that play through device buffers. A preloaded voice gets a buffer that shares
 * samples decoded earlier by SND_hwUploadBank and plays without further work. A streamed voice
 * owns a chain of stages whose output SND_hwFeed writes into a ring, while the device buffer plays
 * that ring as an endless loop. SND_hwSamplesNeeded compares the write position with the buffer's
 * cursor to tell how much to feed. The presence of a source is what marks a voice as streamed
 * throughout.
 */
#include "snd/device/device_voice.h"

#include "snd/core/config.h"
#include "snd/device/device_buffer.h"
#include "snd/mix/engine.h"
#include "snd/mix/filters.h"
#include "snd/mix/time_scale.h"
#include "snd/voice/start.h"
#include "system/angle.h"

namespace
{

// Must be a power of two, because SND_hwSamplesNeeded wraps distances with a mask of kRing - 1.
constexpr int kRing = 16384; // samples
constexpr int kMostUploads = 255;

// What one voice plays with. Assigning an empty one drops its buffer and destroys its chain.
struct DeviceVoice
{
    std::shared_ptr<SndDeviceBuffer> buffer;
    bool loops = false;                  // a preloaded voice
    int rate = 0, frequency = 0;         // Hz, without and with its pitch
    int latency = 0, latencySamples = 0; // ms, and the same at its frequency
    int writePosition = 0;
    int endCountdown = -1; // samples of silence until the last sample has been played; -1 before the end
    // A streamed voice's
    SndChain chain;
    // These four point to stages that the chain owns, so they must be cleared whenever their stage
    // leaves it.
    SndSource* source = nullptr;
    SndTimeScaler* timeScaler = nullptr;
    SndOnePole* lowPass = nullptr;
    SndFir* highPass = nullptr;
};

struct Device
{
    int firstVoice = 0;
    std::vector<DeviceVoice> voices;
    std::map<const SndSampleHeader*, std::shared_ptr<SndDeviceBuffer>> uploads;
    // Scratch space shared by all chains, which is one reason for callers to hold the mixer lock.
    std::array<float, kSndScratch> work, samples;
};

} // namespace

static Device s_device;

static DeviceVoice& at(int voice)
{
    // If the first device voice is 64, voice 66 is element 2. The number is not checked.
    return s_device.voices[voice - s_device.firstVoice];
}

void SND_hwInit(int firstVoice, int voices)
{
    s_device.firstVoice = firstVoice;
    s_device.voices = std::vector<DeviceVoice>(std::size_t(voices));
}

void SND_hwShutdown()
{
    s_device.voices.clear();
    s_device.uploads.clear();
    // The list of playing buffers holds references of its own, so clearing the voices alone would
    // not silence them.
    SND_removeDeviceBuffers();
}

static std::int16_t toSample(float value)
{
    // Clamped before the conversion, so that 40000 becomes 32767 and doesn't wrap to a negative
    // sample.
    return std::int16_t(std::lrint(std::clamp(value, -32768.0f, 32767.0f)));
}

// Reads the next samples of a chain. Returns the result of its last block; what is missing is silence.
static int readChain(SndStage& chain, std::span<std::int16_t> out)
{
    int result = 1;
    while (!out.empty())
    {
        const std::size_t count = std::min(out.size(), std::size_t(kSndBlock));
        // After a result of 0 or less the chain is not asked again in this call, and the rest is
        // filled with silence.
        if (result > 0)
            result = chain.process(int(count), s_device.work.data(), s_device.samples.data());
        if (result > 0)
            std::transform(s_device.samples.begin(), s_device.samples.begin() + count, out.begin(), toSample);
        else
            std::ranges::fill(out.first(count), std::int16_t(0));
        out = out.subspan(count);
    }
    return result;
}

// For a looping sample, the buffer contains only the loop.
static std::shared_ptr<SndDeviceBuffer> decode(const SndSampleHeader& header)
{
    const std::unique_ptr<SndSource> source = SND_createSource(SND_sourceOf(header, 0));
    const bool loops = header.loopEnd > 0;
    const int skipped = loops ? header.loopStart : 0;
    // The loop's end is inclusive: from 1000 to 4999 gives 4000 samples.
    const int length = loops ? header.loopEnd - header.loopStart + 1 : header.sampleCount;
    if (!source || length < 1)
        return nullptr;
    // The source is read from its beginning, so what precedes the loop is decoded and thrown away
    // to reach the loop's first sample.
    std::vector<std::int16_t> before(std::size_t(std::max(skipped, 0)));
    readChain(*source, before);
    auto buffer = std::make_shared<SndDeviceBuffer>(length);
    readChain(*source, buffer->lock(0, length)[0]);
    return buffer;
}

static bool isPreloaded(const SndSampleHeader& header)
{
    // Goes through the header's kinds of output until 0 comes back. The first preloaded device
    // kind decides, and then just a single channel qualifies.
    std::size_t next = 0;
    while (const std::uint16_t kind = SND_nextOutputKind(next, header.outputs, header.channels))
        if (kind & kSndDevice && kind & kSndPreloaded)
            return header.channels == 1;
    return false;
}

void SND_hwUploadBank(std::span<const SndSampleHeader> layers)
{
    // The header's address is the key. A sample that can't be decoded, or comes when the table is
    // full, is left out, and SND_hwCreateBuffer then fails for it.
    for (const SndSampleHeader& header : layers)
        if (isPreloaded(header) && s_device.uploads.size() < kMostUploads)
            if (std::shared_ptr<SndDeviceBuffer> buffer = decode(header))
                s_device.uploads[&header] = std::move(buffer);
}

void SND_hwReleaseBank(std::span<const SndSampleHeader> layers)
{
    // Voices that are playing such a sample keep it alive through their own buffer.
    for (const SndSampleHeader& header : layers)
        s_device.uploads.erase(&header);
}

bool SND_hwCreateBuffer(int number, const SndSampleHeader* preloaded, int rate)
{
    DeviceVoice& voice = at(number);
    voice = {};
    // Only noted here. The device buffer learns its rate from SND_hwSetPitch, and doesn't advance
    // before that call.
    voice.rate = voice.frequency = rate;
    if (!preloaded)
        voice.buffer = std::make_shared<SndDeviceBuffer>(kRing);
    else if (const auto upload = s_device.uploads.find(preloaded); upload != s_device.uploads.end())
    {
        // A copy shares the samples but has its own position and gains, so several voices can play
        // one upload at once.
        voice.buffer = std::make_shared<SndDeviceBuffer>(*upload->second);
        voice.loops = preloaded->loopEnd > 0;
    }
    return voice.buffer != nullptr;
}

bool SND_hwBuildChain(int number, const SndSourceSetup& setup, std::span<const std::byte> timeMarks)
{
    DeviceVoice& voice = at(number);
    std::unique_ptr<SndSource> source = SND_createSource(setup);
    if (!source)
        return false;
    // The plain pointer must be taken before the chain becomes the owner.
    voice.source = source.get();
    voice.chain.insert(std::move(source));
    // Without time marks the voice plays without a scaler, and SND_hwSetTempo has no effect on it.
    if (!SndTimeScaler::areMarks(timeMarks))
        return true;
    std::unique_ptr<SndTimeScaler> scaler(new SndTimeScaler(timeMarks, *voice.source));
    if (!scaler)
    {
        SND_hwFreeChain(number);
        return false;
    }
    voice.timeScaler = scaler.get();
    voice.chain.insert(std::move(scaler));
    return true;
}

void SND_hwFreeChain(int number)
{
    DeviceVoice& voice = at(number);
    voice.chain.clear();
    // Without a source the voice no longer counts as streamed, so SND_hwSamplesNeeded returns 0
    // for it.
    voice.source = nullptr;
    voice.timeScaler = nullptr;
    voice.lowPass = nullptr;
    voice.highPass = nullptr;
}

void SND_hwStart(int number)
{
    DeviceVoice& voice = at(number);
    // Writing starts one latency ahead of the cursor, so pitch and latency must have been set
    // before.
    voice.writePosition = voice.latencySamples; // the ring begins with silence
    SND_playDeviceBuffer(voice.buffer, voice.source || voice.loops);
}

void SND_hwStop(int number)
{
    DeviceVoice& voice = at(number);
    // The buffer fades out on its own, kept alive by the list of playing buffers, while the chain
    // goes at once.
    if (voice.buffer)
        SND_stopDeviceBuffer(*voice.buffer);
    voice = {};
}

static void updateLatency(DeviceVoice& voice)
{
    // Filters and rings work in multiples of 16.
    const int samples = std::clamp(voice.latency * voice.frequency / 1000, kSndRamp, kRing * 3 / 4);
    // 100 ms at 44100 Hz are 4410 samples, rounded down to 4400. The limit of three quarters of
    // the ring, 12288, keeps the writer from catching up with the cursor from behind, which would
    // look like an empty ring.
    voice.latencySamples = samples / kSndRamp * kSndRamp;
}

void SND_hwSetPitch(int number, int pitch)
{
    DeviceVoice& voice = at(number);
    if (voice.source) // so that its ring is filled in time
        pitch = std::min(pitch, 2 * kSndUnity);
    const double wanted = double(pitch) * voice.rate / kSndUnity;
    voice.frequency = int(
        std::lrint(std::clamp<double>(wanted, SndDeviceBuffer::kLowestRate, SndDeviceBuffer::kHighestRate)));
    voice.buffer->setFrequency(voice.frequency);
    // The latency is a time, so its length in samples changes with the frequency.
    updateLatency(voice);
}

void SND_hwSetLatency(int number, int milliseconds)
{
    at(number).latency = milliseconds;
    updateLatency(at(number));
}

void SND_hwSetVolume(int number, float gain)
{
    // In hundredths of a decibel, for gains from 0 to 127.
    static constexpr std::int16_t kAttenuation[128] = {
        -10000, -4200, -3700, -3300, -3000, -2800, -2615, -2458, -2353, -2260, -2175, -2098, -2027,
        -1962,  -1901, -1843, -1790, -1739, -1691, -1646, -1602, -1561, -1522, -1484, -1448, -1413,
        -1380,  -1347, -1316, -1286, -1257, -1229, -1202, -1175, -1150, -1125, -1100, -1077, -1054,
        -1031,  -1009, -988,  -967,  -947,  -927,  -907,  -888,  -870,  -851,  -834,  -816,  -799,
        -782,   -765,  -749,  -733,  -717,  -702,  -687,  -672,  -657,  -643,  -629,  -615,  -601,
        -588,   -574,  -561,  -548,  -535,  -523,  -510,  -498,  -486,  -474,  -462,  -451,  -439,
        -428,   -417,  -406,  -395,  -384,  -374,  -363,  -353,  -343,  -333,  -323,  -313,  -303,
        -293,   -284,  -274,  -265,  -255,  -246,  -237,  -228,  -219,  -210,  -202,  -193,  -185,
        -176,   -168,  -159,  -151,  -143,  -135,  -127,  -119,  -111,  -103,  -95,   -88,   -80,
        -73,    -65,   -58,   -50,   -43,   -36,   -29,   -22,   -14,   -7,    0};
    // A gain of 0.5 selects entry 64, -601, which the buffer turns back into a factor of about
    // 0.5.
    at(number).buffer->setVolume(kAttenuation[std::lrint(std::clamp(gain, 0.0f, 1.0f) * 127)]);
}

void SND_hwSetDirection(int number, SndAngle azimuth, SndAngle elevation)
{
    const float a = float(azimuth) / 65536, e = float(elevation) / 65536;
    // The angles are in turns here: azimuth 16384 with elevation 0 gives (1, 0, 0), to the right.
    at(number).buffer->setPosition(MATH_cos(e) * MATH_sin(a), MATH_sin(e), MATH_cos(e) * MATH_cos(a));
}

void SND_hwSetSend(int number, int level)
{
    at(number).buffer->setReverb(float(std::clamp(level, 0, 32767)) / 32767);
}

void SND_hwSetTempo(int number, int tempo)
{
    if (at(number).timeScaler)
        at(number).timeScaler->setTempo(tempo);
}

// The voice's filter, made when it is missing and removed when it is not wanted. Null without one.
template<class Filter>
static Filter* provideFilter(DeviceVoice& voice, Filter*& filter, SndOrder place, bool wanted)
{
    // The pointer is cleared as the filter leaves the chain, so it can't outlive it.
    if (filter && !wanted)
        voice.chain.remove(std::exchange(filter, nullptr));
    // Only a streamed voice has a chain to put a filter into, so a preloaded one gets null.
    if (!filter && wanted && voice.source)
        if (std::unique_ptr<Filter> fresh(new Filter(place)); fresh)
        {
            filter = fresh.get();
            voice.chain.insert(std::move(fresh));
        }
    return filter;
}

void SND_hwSetLowPass(int number, int cutoff)
{
    DeviceVoice& voice = at(number);
    // The filter works on samples before the ring is resampled, so the rate without pitch counts:
    // at 22050 Hz, cutoffs from 11025 up remove it.
    if (SndOnePole* const filter =
            provideFilter(voice, voice.lowPass, SndOrder::lowPass, cutoff < voice.rate / 2))
        filter->set(float(cutoff), float(voice.rate));
}

void SND_hwSetHighPass(int number, int cutoff)
{
    DeviceVoice& voice = at(number);
    if (SndFir* const filter = provideFilter(voice, voice.highPass, SndOrder::highPass, cutoff > 0))
        filter->designHighPass(float(cutoff), float(voice.rate));
}

int SND_hwPosition(int number)
{
    const DeviceVoice& voice = at(number);
    // A ring's cursor starts over every 16384 samples, so a streamed voice asks its source. For a
    // preloaded loop the cursor counts from the loop's start.
    if (voice.source)
        return voice.source->position();
    return voice.buffer ? voice.buffer->cursor() : -1;
}

bool SND_hwHasEnded(int number)
{
    const DeviceVoice& voice = at(number);
    // Also true before SND_hwStart. A streamed voice reports its end through SND_hwFeed.
    return voice.buffer && !voice.source && !SND_isDeviceBufferPlaying(*voice.buffer);
}

int SND_hwSamplesNeeded(int number)
{
    const DeviceVoice& voice = at(number);
    if (!voice.source)
        return 0;
    const int cursor = voice.buffer->cursor() / kSndRamp * kSndRamp;
    // With a write position of 80 and a cursor of 16096, the mask turns -16016 into 368. A latency
    // of 4400 samples then needs 4032 more.
    const int written = (voice.writePosition - cursor) & (kRing - 1); // and not yet played
    return std::max(voice.latencySamples - written, 0);               // less is needed after a drop in pitch
}

int SND_hwFeed(int number, int count)
{
    DeviceVoice& voice = at(number);
    if (count < 1)
        return 1;
    // The chain has ended, but samples in the ring are still to be heard. With 512 left and counts
    // of 256, one call writes silence and the next returns -1.
    if (voice.endCountdown >= 0 && (voice.endCountdown -= count) <= 0)
        return -1;
    // If the chain ends in the first part, the second part is already silence. A result of 0 is no
    // end, and the chain is asked again next time.
    for (const std::span<std::int16_t> region : voice.buffer->lock(voice.writePosition, count))
        if (voice.endCountdown >= 0)
            std::ranges::fill(region, std::int16_t(0));
        else if (readChain(*voice.chain.first(), region) < 0)
            voice.endCountdown = voice.latencySamples;
    voice.writePosition = (voice.writePosition + count) % kRing;
    return 1;
}
