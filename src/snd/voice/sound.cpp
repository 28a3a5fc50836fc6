#include "snd/voice/sound.h"

#include "snd/core/result.h"
#include "snd/mix/engine.h"
#include "snd/voice/output.h"

template<class Function>
static int forEachLayer(int handle, Function function)
{
    const int index = SND_checkVoice(handle);
    if (index < 0)
        return index;
    SND_forEachLayer(index, function);
    return SND_OK;
}

// Only the mixer's sounds have channels that can be reached.
template<class Function>
static int forEachChannel(int handle, Function function)
{
    if (const int index = SND_checkVoice(handle); index >= 0 && SND_voice(index).onDevice)
        return SND_ERR_WRONGKIND;
    return forEachLayer(handle,
                        [&](const SndVoice& voice)
                        {
                            for (std::size_t i = 0; i < voice.voices().size(); ++i)
                                function(voice, int(i), int(voice.voices()[i]));
                        });
}

int SND_stopVoice(int handle)
{
    return forEachLayer(handle, SND_releaseVoiceOutput);
}

void SND_stopAllVoices()
{
    for (SndVoice& voice : SND_voices())
        if (voice.leadsSound())
            SND_releaseVoiceOutput(voice);
}

int SND_isHandleStale(int handle)
{
    return SND_checkVoice(handle) < 0;
}

int SND_setVoiceVolume(int handle, int volume)
{
    return SND_setFineVolume(handle, std::clamp(volume, 0, 127) * 65536);
}

int SND_setFineVolume(int handle, std::int32_t volume)
{
    return forEachLayer(handle,
                        [&](SndVoice& voice)
                        {
                            voice.rampStep = 0;
                            voice.volume = std::clamp(volume, 0, 127 * 65536);
                            SND_sendVolume(voice);
                        });
}

int SND_getVoiceVolume(int handle)
{
    const int index = SND_checkVoice(handle);
    return index < 0 ? index : SND_voice(index).volume / 65536;
}

int SND_fadeVoiceVolume(int handle, int ticks, int volume)
{
    return forEachLayer(handle,
                        [&](SndVoice& voice)
                        {
                            voice.rampTarget = std::clamp(volume, -127, 127) * 65536;
                            voice.rampStep = (voice.rampTarget - voice.volume) / std::max(ticks, 1);
                        });
}

int SND_setPlayLevel(int handle, int level)
{
    return forEachLayer(handle,
                        [&](SndVoice& voice)
                        {
                            voice.playLevel = std::clamp(level, 0, 127);
                            SND_sendVolume(voice);
                        });
}

int SND_setVoicePitchFactor(int handle, int factor)
{
    return forEachLayer(handle,
                        [&](SndVoice& voice)
                        {
                            voice.pitchFactor = std::clamp(factor, 0, 65535);
                            SND_sendPitch(voice);
                        });
}

int SND_setTempo(int handle, int tempo)
{
    return forEachLayer(handle,
                        [&](SndVoice& voice)
                        {
                            voice.tempo = tempo;
                            SND_sendTempo(voice);
                        });
}

int SND_setDirection(int handle, SndAngle azimuth, SndAngle elevation)
{
    return forEachLayer(handle,
                        [&](SndVoice& voice)
                        {
                            voice.azimuth = SndAngle(azimuth + voice.pan);
                            voice.elevation = std::clamp<SndAngle>(elevation, -16384, 16383);
                            SND_sendVolume(voice);
                        });
}

int SND_setParamByte(int handle, int level)
{
    return forEachLayer(handle,
                        [&](SndVoice& voice)
                        {
                            voice.sendLevel = std::clamp(level, 0, 127);
                            SND_sendSend(voice);
                        });
}

int SND_setLowPassAll(int handle, int cutoff)
{
    return forEachLayer(handle, [&](const SndVoice& voice) { SND_sendLowPass(voice, cutoff); });
}

int SND_setHighPassAll(int handle, int cutoff)
{
    return forEachLayer(handle, [&](const SndVoice& voice) { SND_sendHighPass(voice, cutoff); });
}

int SND_setGainMatrix(int handle, const std::array<std::uint8_t, 36>& matrix)
{
    return forEachChannel(handle,
                          [&](const SndVoice& sound, int channel, int voice)
                          {
                              SndGains gains;
                              for (std::size_t i = 0; i < gains.size(); ++i)
                                  gains[i] = float(matrix[std::size_t(channel) * 6 + i]) / 127 *
                                             (float(sound.playLevel) / 127) *
                                             (float(sound.volume) / (127 * 65536.0f));
                              SND_mixSetGains(voice, gains);
                          });
}

int SND_addVoiceStage(int handle, const std::function<std::unique_ptr<SndStage>(int channel)>& create)
{
    return forEachChannel(handle,
                          [&](const SndVoice&, int channel, int voice)
                          {
                              if (std::unique_ptr<SndStage> stage = create(channel))
                                  SND_addCustomStage(voice, std::move(stage));
                          });
}
