/*
 * Passes a voice's settings on to whatever plays it. Nearly every function branches on
 * voice.onDevice: such a voice is addressed by its index through the SND_hw functions, any other
 * through each mixer channel in voice.voices(). Pitch, volume and effect send are first combined
 * from several fields, and the volume has to be computed before the send, which uses the stored
 * gain. The rest stops voices and keeps streamed device voices supplied with samples.
 */
#include "snd/voice/output.h"

#include "snd/core/config.h"
#include "snd/device/device_voice.h"
#include "snd/mix/engine.h"
#include "snd/stream/queue.h"

#include <numbers>

static int s_effectLevel;

int SND_centsToRatio(int cents)
{
    // How much a 256th of an octave and each more raise a pitch, in 256ths.
    static const std::array<int, 256> kSteps = []
    {
        std::array<int, 256> steps;
        for (int i = 0; i < 256; ++i)
            steps[i] = std::min(int(256 * (std::exp2((i + 1) / 256.0) - 1)), 255);
        return steps;
    }();
    // Rounds down for negative cents too, so the rest is within 0..1199. -500 cents are octave -1
    // and a rest of 700.
    const int octaves = (cents >= 0 ? cents : cents - 1199) / 1200;
    // 13981 / 65536 is 256 / 1200, so the step stays within 0..255. 700 cents give step 149, whose
    // entry is 128, and (256 + 128) * 16 = 6144, which is 1.5 times 4096. For -500 cents this is
    // halved to 3072.
    const int step = (cents - octaves * 1200) * 13981 / 65536;
    const int ratio = (256 + kSteps[step]) * 16;
    // The limit of 16 keeps the shift valid and the largest result, 8176 << 16, within an int.
    return octaves >= 0 ? ratio << std::min(octaves, 16) : ratio >> std::min(-octaves, 16);
}

// A full turn is 1024 phases; higher bits are ignored, so a phase may run on. The table holds one
// quarter, which is read backwards in the second and fourth and negated in the second half. Phase
// 300 reads entry 212. Phase 256 needs entry 256, hence 257 entries.
int SND_sine(int phase)
{
    static const std::array<int, 257> kQuarter = []
    {
        std::array<int, 257> quarter;
        for (int i = 0; i <= 256; ++i)
            quarter[i] = std::min(int(65536 * std::sin(i / 512.0 * std::numbers::pi)), 65535);
        return quarter;
    }();
    const int place = phase & 255;
    const int size = kQuarter[phase & 256 ? 256 - place : place];
    return phase & 512 ? -size : size;
}

static int bentBy(const SndVoice& voice)
{
    // With a curve, the bend is an index into it and must lie within it. 64 is the centre: a bend
    // of 96 at a range of 200 raises the pitch by 32 * 200 / 64 = 100 cents.
    const int bend = voice.bendCurve.empty() ? voice.bend : voice.bendCurve[voice.bend];
    return (bend - 64) * voice.bendRange / 64;
}

void SND_sendPitch(SndVoice& voice)
{
    int cents = voice.cents + bentBy(voice);
    if (!voice.vibrato.empty())
        cents += voice.vibratoDepth * (voice.vibrato[voice.vibratoPlace] - 64) / 64;
    const double pitch = double(voice.pitchFactor) * SND_centsToRatio(cents) / (kSndUnity * kSndUnity);
    if (voice.onDevice)
        return SND_hwSetPitch(SND_indexOf(voice), int(pitch * kSndUnity));
    // Source samples for each output sample, in 1/65536: a voice of 22050 Hz at an output of 44100
    // Hz and pitch 1 steps by 32768. The limit below is needed because converting a larger double
    // to 32 bits is undefined.
    const double step = pitch * voice.rate / SND_outputConfig().rate * 65536;
    for (const int channel : voice.voices())
        SND_setVoiceStep(channel, std::uint32_t(std::min(step + 0.5, double(UINT32_MAX))));
}

void SND_sendTempo(SndVoice& voice)
{
    if (voice.onDevice)
        return SND_hwSetTempo(SND_indexOf(voice), voice.tempo);
    for (const int channel : voice.voices())
        SND_setTimeScale(channel, voice.tempo);
}

void SND_sendLowPass(const SndVoice& voice, int cutoff)
{
    if (voice.onDevice)
        return SND_hwSetLowPass(SND_indexOf(voice), cutoff);
    for (const int channel : voice.voices())
        SND_setLowPass(channel, cutoff);
}

void SND_sendHighPass(const SndVoice& voice, int cutoff)
{
    if (voice.onDevice)
        return SND_hwSetHighPass(SND_indexOf(voice), cutoff);
    for (const int channel : voice.voices())
        SND_setHighPass(channel, cutoff);
}

int SND_playPosition(const SndVoice& voice)
{
    const int index = SND_indexOf(voice);
    return voice.onDevice ? SND_hwPosition(index) : SND_mixPosition(index);
}

// What all volumes of a sound come to, 0..1.
static float gainOf(const SndVoice& voice)
{
    constexpr float kFull = 127 * 65536.0f;
    float gain =
        float(voice.volume) / kFull * (float(voice.envelopeLevel) / kFull) * float(voice.sampleVolume) / 127;
    if (!voice.tremolo.empty())
        gain *= float(voice.tremolo[voice.tremoloPlace]) / 127;
    // The curve replaces the gain reached so far, looked up on a scale of 0..127: 0.5 reads entry
    // 64. The play level comes after it, and only for mixed voices.
    if (!voice.volumeCurve.empty())
        gain = float(voice.volumeCurve[std::size_t(std::nearbyint(gain * 127))]) / 127;
    return voice.onDevice ? gain : gain * float(voice.playLevel) / 127;
}

void SND_sendVolume(SndVoice& voice)
{
    // Stored as well as sent, because SND_sendSend() multiplies a mixed voice's send by it. That
    // is why the send is renewed after each change of volume.
    voice.gain = std::clamp(gainOf(voice), 0.0f, 1.0f);
    if (voice.onDevice)
    {
        SND_hwSetVolume(SND_indexOf(voice), voice.gain);
        SND_hwSetDirection(SND_indexOf(voice), voice.azimuth, voice.elevation);
        return SND_sendSend(voice);
    }
    for (std::size_t i = 0; i < voice.voices().size(); ++i)
    {
        // Each channel of the sound has its own angle, added to the direction of the whole voice.
        SndGains gains = SND_channelGains(voice.channels, int(i), SndAngle(voice.azimuth + voice.angles[i]),
                                          SND_outputConfig().channels);
        for (float& gain : gains)
            gain *= voice.gain;
        SND_mixSetGains(voice.voices()[i], gains);
    }
    SND_sendSend(voice);
}

void SND_sendSend(SndVoice& voice)
{
    const int amount = s_effectLevel * voice.sendLevel * voice.send / 64;
    if (voice.onDevice)
        return SND_hwSetSend(SND_indexOf(voice), amount);
    for (const int channel : voice.voices())
        SND_mixSetSend(channel, float(amount) / 32767 * voice.gain);
}

void SND_setEffectLevel(int level)
{
    // Stored before the loop, since SND_sendSend() reads it.
    s_effectLevel = level;
    for (SndVoice& voice : SND_voices())
        if (voice.leadsSound())
            SND_sendSend(voice);
}

void SND_releaseVoiceOutput(SndVoice& voice)
{
    // The loop runs over a copy, so that freeing a voice cannot change the list or the onDevice
    // flag it depends on.
    const SndVoice stopped = voice;
    for (const int channel : stopped.voices())
    {
        stopped.onDevice ? SND_hwStop(channel) : SND_mixStopVoice(channel);
        SND_freeVoice(channel);
    }
}

void SND_stopLayers(int index)
{
    SND_forEachLayer(index, [](SndVoice& voice) { SND_releaseVoiceOutput(voice); });
}

// Writes a streamed voice's samples. False once it has ended.
static bool feed(const SndVoice& voice)
{
    const int index = SND_indexOf(voice), handle = voice.handle;
    for (int needed = SND_hwSamplesNeeded(index); needed > 0; needed -= kSndBlock)
    {
        if (SND_hwFeed(index, std::min(needed, kSndBlock)) < 0)
            return false;
        SND_flushStreamEvents();
        // True although the voice is gone: false would make SND_serveDeviceVoices() release this
        // index again, which may already belong to another sound.
        if (SND_checkVoice(handle) != index) // a callback has stopped it
            return true;
    }
    return true;
}

void SND_serveDeviceVoices()
{
    // The order matters: a voice that has ended is released without being fed again.
    for (SndVoice& voice : SND_voices())
        if (voice.onDevice && voice.leadsSound() && (SND_hwHasEnded(SND_indexOf(voice)) || !feed(voice)))
            SND_releaseVoiceOutput(voice);
}
