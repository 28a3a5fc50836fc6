#include "snd/voice/start.h"

#include "snd/core/library.h"
#include "snd/core/result.h"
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

// The output kinds that a sample names, if any, are to hold that of the mixer.
static bool canBeMixed(std::uint16_t outputs)
{
    constexpr std::uint16_t kKinds = 0x71C, kPlacing = 0xE0;
    return (!(outputs & kKinds) || outputs & kSndMixed) && (!(outputs & kPlacing) || outputs & kSndPanned);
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

// `setUpChannel` gives the mixer the data of a channel.
template<class SetUpChannel>
static int startOutput(SndVoice& voice, const SndPlayParams& parameters, SetUpChannel setUpChannel)
{
    bool good = true;
    for (std::size_t i = 0; i < voice.voices().size() && good; ++i)
        good = setUpChannel(i, int(voice.voices()[i])) && SND_setVoiceStep(voice.voices()[i], 0);
    if (!good)
    {
        SND_releaseVoiceOutput(voice);
        return SND_ERR_NOFREE;
    }
    SND_sendPitch(voice);
    SND_sendVolume(voice);
    SND_sendTempo(voice);
    for (const int channel : voice.voices())
    {
        SND_setLowPass(channel, parameters.lowPass);
        SND_setHighPass(channel, parameters.highPass);
        SND_mixStartVoice(channel);
    }
    return voice.handle;
}

int SND_startSample(const SndSampleHeader& header, const SndPlayParams& parameters, int cents, int bank)
{
    const int index =
        canBeMixed(header.outputs) ? SND_allocVoices(header.channels, header.priority) : int(SND_ERR_NOFREE);
    if (index < 0)
        return index;
    SndVoice& voice = SND_voice(index);
    voice.bank = bank;
    setUp(voice, header, parameters, cents);
    return startOutput(voice, parameters,
                       [&](std::size_t channel, int mixVoice)
                       {
                           return SND_mixSetupVoice(mixVoice,
                                                    {.codec = header.codec,
                                                     .revision = header.revision,
                                                     .data = header.data[channel],
                                                     .loopData = header.loopData[channel],
                                                     .sampleCount = header.sampleCount,
                                                     .loopStart = header.loopStart,
                                                     .loopEnd = header.loopEnd},
                                                    header.timeMarks[channel]);
                       });
}

int SND_startStreamVoice(SndStreamQueue& queue, const SndStreamFormat& format, const SndVoiceSetup& setup,
                         const SndPlayParams& parameters)
{
    static constexpr SndEnvelopePoint kSteady[] = {{-1, 127}};
    const int index =
        canBeMixed(setup.outputs) ? SND_allocVoices(format.channels, kStreamPriority) : int(SND_ERR_NOFREE);
    if (index < 0)
        return index;
    SndVoice& voice = SND_voice(index);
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
    return startOutput(voice, parameters,
                       [&](std::size_t channel, int mixVoice)
                       {
                           return SND_mixSetupVoice(mixVoice,
                                                    {.codec = format.codec,
                                                     .revision = setup.revision,
                                                     .stream = &queue,
                                                     .channel = int(channel)},
                                                    setup.timeMarks[channel]);
                       });
}
