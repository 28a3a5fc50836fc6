#include "snd/voice/tick.h"

#include "snd/voice/output.h"

void SND_startEnvelopePoint(SndVoice& voice, std::size_t point)
{
    const SndEnvelopePoint& next = voice.envelope[point];
    voice.envelopePoint = point;
    voice.envelopeTicks = next.ticks < 0 ? INT32_MAX : std::max(next.ticks, 1);
    voice.envelopeStep = (next.level * 65536 - voice.envelopeLevel) / voice.envelopeTicks;
}

// False at the end of the envelope, and with it of the sound.
static bool moveEnvelope(SndVoice& voice)
{
    voice.envelopeLevel += voice.envelopeStep;
    if (--voice.envelopeTicks > 0)
        return true;
    if (voice.envelopePoint + 1 == voice.envelope.size())
        return false;
    SND_startEnvelopePoint(voice, voice.envelopePoint + 1);
    return true;
}

// False when the ramp went below silence, which ends the sound.
static bool moveRamp(SndVoice& voice)
{
    voice.volume += voice.rampStep;
    const int missing = voice.rampTarget - voice.volume;
    if (voice.rampStep > 0 ? missing <= 0 : missing >= 0)
    {
        voice.volume = voice.rampTarget;
        voice.rampStep = 0;
    }
    return voice.volume >= 0;
}

static void tick(SndVoice& voice)
{
    if (!voice.vibrato.empty())
    {
        voice.vibratoPlace = (voice.vibratoPlace + 1) % voice.vibrato.size();
        SND_sendPitch(voice);
    }
    if (!voice.tremolo.empty())
        voice.tremoloPlace = (voice.tremoloPlace + 1) % voice.tremolo.size();

    const bool louder = voice.rampStep != 0 || voice.envelopeStep != 0 || !voice.tremolo.empty();
    if ((voice.rampStep != 0 && !moveRamp(voice)) || !moveEnvelope(voice))
        SND_stopLayers(SND_indexOf(voice));
    else if (louder)
        SND_sendVolume(voice);
}

void SND_voiceTick()
{
    SND_advanceVoiceClock();
    for (SndVoice& voice : SND_voices())
        if (voice.leadsSound())
            tick(voice);
}
