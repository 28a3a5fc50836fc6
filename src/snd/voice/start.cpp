#include "snd/voice/start.h"

#include "snd/core/config.h"
#include "snd/core/library.h"
#include "snd/core/result.h"
#include "snd/device/device_voice.h"
#include "snd/mix/engine.h"
#include "snd/voice/output.h"
#include "snd/voice/tick.h"

static constexpr int kStreamPriority = 101;

int SND_randomSpread(int range)
{
    const int drawn = int(SND_random() & 0x7FFF) - 0x4000;
    return int(std::int64_t(std::min(range, 65536)) * drawn >> 14);
}

static int spread(int value, int range)
{
    return range ? value + SND_randomSpread(range) : value;
}

std::uint16_t SND_nextOutputKind(std::size_t& next, std::uint16_t outputs, int channels)
{
    constexpr std::uint16_t kPlayers = 0x71C, kPlacing = 0xE0, kSamples = kSndPreloaded | kSndStreamed;
    const std::vector<std::uint16_t>& kinds = SND_outputConfig().outputKinds;
    while (next < kinds.size())
    {
        const std::uint16_t kind = kinds[next++];
        std::uint16_t allowed = 0;
        bool fits = true;
        for (const std::uint16_t group : {kPlayers, kPlacing, kSamples})
            if (group != kSamples || kind & kSndDevice)
            {
                const int shared = kind & group & (outputs & group ? outputs : group);
                fits &= shared != 0 || !(outputs & group);
                allowed = std::uint16_t(allowed | shared);
            }
        if (fits && (channels == 1 || !(allowed & kSndPlaced)))
            return allowed;
    }
    return 0;
}

SndSourceSetup SND_sourceOf(const SndSampleHeader& header, std::size_t channel)
{
    return {.codec = header.codec,
            .revision = header.revision,
            .data = header.data[channel],
            .loopData = header.loopData[channel],
            .sampleCount = header.sampleCount,
            .loopStart = header.loopStart,
            .loopEnd = header.loopEnd};
}

static void setUp(SndVoice& voice, const SndPlayParams& parameters)
{
    voice.volume = std::min<int>(parameters.volume, 127) * 65536;
    voice.playLevel = std::min<int>(parameters.playLevel, 127);
    voice.bend = std::min<int>(parameters.bend, 127);
    voice.pitchFactor = parameters.pitch;
    voice.tempo = parameters.tempo;
    voice.sendLevel = std::min<int>(parameters.effectSend, 127);
    voice.azimuth = SndAngle(parameters.azimuth + voice.pan);
    voice.elevation = parameters.elevation;
}

static void setUp(SndVoice& voice, const SndSampleHeader& header, const SndPlayParams& parameters, int cents)
{
    voice.rate = header.rate;
    voice.length = header.sampleCount;
    voice.loops = header.loopEnd > 0;
    voice.angles = header.angles;
    voice.pan = SND_panToAngle(std::clamp(spread(header.pan, header.panSpread), 0, 127));
    voice.cents =
        spread(header.pitch + (parameters.note - header.rootNote) * 100 + cents, header.pitchSpread);
    voice.bendCurve = header.bendCurve;
    voice.bendRange = header.bendRange * 100;
    voice.sampleVolume = std::clamp(spread(header.volume, header.volumeSpread), 0, 127) *
                         std::min<int>(parameters.velocity, 127) / 127;
    voice.volumeCurve = header.volumeCurve;
    voice.send = header.send;

    voice.envelope = header.envelope;
    voice.envelopeLevel = header.envelopeStart * 65536;
    SND_startEnvelopePoint(voice, 0);
    voice.tremolo = header.tremolo;
    if (const auto places = std::min<std::size_t>(header.tremoloStarts, header.tremolo.size()))
        voice.tremoloPlace = SND_random() % places;
    voice.vibrato = header.vibrato;
    voice.vibratoDepth = header.vibratoDepth;
    if (header.vibratoAnywhere && !header.vibrato.empty())
        voice.vibratoPlace = SND_random() % header.vibrato.size();
    setUp(voice, parameters);
}

namespace
{

// The data of a sound's channel.
struct ChannelData
{
    SndSourceSetup source;
    std::span<const std::byte> timeMarks;
};

// A sound's voices, and the kind of output that they belong to.
struct Place
{
    int index;
    std::uint16_t kind;
};

} // namespace

// Allocates voices of the first allowed kind that has some.
static Place findPlace(std::uint16_t outputs, int channels, int priority, std::uint16_t refused = 0)
{
    std::size_t next = 0;
    while (const std::uint16_t kind = SND_nextOutputKind(next, outputs, channels))
        if (!(kind & refused) && (channels == 1 || !(kind & kSndDevice)))
            if (const int index = SND_allocVoices(channels, priority, kind & kSndDevice); index >= 0)
                return {index, kind};
    return {SND_ERR_NOFREE, 0};
}

template<class DataOf>
static bool setUpMixer(const SndVoice& voice, DataOf dataOf)
{
    for (std::size_t i = 0; i < voice.voices().size(); ++i)
    {
        const ChannelData data = dataOf(i);
        const int channel = voice.voices()[i];
        if (!SND_mixSetupVoice(channel, data.source, data.timeMarks) || !SND_setVoiceStep(channel, 0))
            return false;
    }
    return true;
}

static bool setUpDevice(const SndVoice& voice, const ChannelData& data, const SndSampleHeader* preloaded)
{
    constexpr int kLatency = 100; // ms
    const int index = SND_indexOf(voice);
    if (!SND_hwCreateBuffer(index, preloaded, voice.rate) ||
        (!preloaded && !SND_hwBuildChain(index, data.source, data.timeMarks)))
        return false;
    SND_hwSetLatency(index, kLatency);
    return true;
}

// `dataOf` returns the data of a channel; `header` is that of a sound from a bank.
template<class DataOf>
static int startOutput(const Place& place, const SndPlayParams& parameters, const SndSampleHeader* header,
                       DataOf dataOf)
{
    SndVoice& voice = SND_voice(place.index);
    const bool ready = voice.onDevice
                           ? setUpDevice(voice, dataOf(0), place.kind & kSndPreloaded ? header : nullptr)
                           : setUpMixer(voice, dataOf);
    if (!ready)
    {
        SND_releaseVoiceOutput(voice);
        return SND_ERR_NOFREE;
    }
    SND_sendPitch(voice);
    SND_sendVolume(voice);
    SND_sendTempo(voice);
    SND_sendLowPass(voice, parameters.lowPass);
    SND_sendHighPass(voice, parameters.highPass);
    for (const int channel : voice.voices())
        voice.onDevice ? SND_hwStart(channel) : SND_mixStartVoice(channel);
    return voice.handle;
}

int SND_startSample(const SndSampleHeader& header, const SndPlayParams& parameters, int cents, int bank)
{
    const Place place = findPlace(header.outputs, header.channels, header.priority);
    if (place.index < 0)
        return place.index;
    SndVoice& voice = SND_voice(place.index);
    voice.bank = bank;
    setUp(voice, header, parameters, cents);
    return startOutput(place, parameters, &header,
                       [&](std::size_t channel) {
                           return ChannelData{SND_sourceOf(header, channel), header.timeMarks[channel]};
                       });
}

int SND_startStreamVoice(SndStreamQueue& queue, const SndStreamFormat& format, const SndVoiceSetup& setup,
                         const SndPlayParams& parameters)
{
    static constexpr SndEnvelopePoint kSteady[] = {{-1, 127}};
    const Place place = findPlace(setup.outputs, format.channels, kStreamPriority, kSndPreloaded);
    if (place.index < 0)
        return place.index;
    SndVoice& voice = SND_voice(place.index);
    voice.rate = format.rate;
    voice.angles = setup.angles;
    voice.pan = SND_panToAngle(std::min<int>(setup.pan, 127));
    voice.bendRange = setup.bendRange * 100;
    voice.sampleVolume = std::min<int>(setup.volume, 127);
    voice.send = std::min<int>(setup.send, 127);
    voice.envelope = kSteady;
    voice.envelopeLevel = 127 * 65536;
    SND_startEnvelopePoint(voice, 0);
    setUp(voice, parameters);
    return startOutput(place, parameters, nullptr,
                       [&](std::size_t channel)
                       {
                           return ChannelData{{.codec = format.codec,
                                               .revision = setup.revision,
                                               .stream = &queue,
                                               .channel = int(channel)},
                                              setup.timeMarks[channel]};
                       });
}
