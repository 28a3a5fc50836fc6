// The table of voices. A voice plays one channel; the first of a sound leads the others and holds all that
// the sound has in common. The layers of one bank sound are a group: whoever has its handle reaches all of
// them. Callers hold the mixer lock.
#pragma once

#include "snd/codec/header.h"

struct SndVoice
{
    enum class State : std::uint8_t
    {
        free,
        playing,
        kept // has ended, but its handle still names the other layers
    };
    State state = State::free;
    std::uint8_t priority = 0;
    std::uint32_t stamp = 0; // when it was taken, or freed
    int handle = -1;         // on leading voices
    int leader = -1;         // on the others
    int channels = 1;
    std::array<std::uint8_t, kSndChannels> channelVoices{}; // itself first
    std::uint8_t layerGroup = 0;                            // 0 is none
    bool layerLeader = false;                               // its handle is the group's
    int bank = -1;
    int rate = 0;

    SndAngle azimuth = 0, elevation = 0, pan = 0; // pan is in the azimuth already
    std::array<SndAngle, kSndChannels> angles{};

    // Volumes are 0..127, those with a ramp in 1/65536.
    int volume = 0, rampStep = 0, rampTarget = 0;
    int sampleVolume = 127, playLevel = 127;
    std::span<const SndEnvelopePoint> envelope;
    std::size_t envelopePoint = 0;
    int envelopeLevel = 0, envelopeStep = 0, envelopeTicks = 0; // to go to the next point
    std::span<const std::int8_t> volumeCurve, tremolo;
    std::size_t tremoloPlace = 0;
    float gain = 0; // what all that comes to

    int cents = 0; // from the sample's own pitch
    int bend = 64, bendRange = 0;
    std::span<const std::int8_t> bendCurve, vibrato;
    std::size_t vibratoPlace = 0;
    int vibratoDepth = 0;
    int pitchFactor = kSndUnity, tempo = kSndUnity;

    int send = 0, sendLevel = 0; // the sample's and the caller's

    bool leadsSound() const { return state == State::playing && leader < 0; } // that plays
    std::span<const std::uint8_t> voices() const
    {
        return std::span(channelVoices).first(std::size_t(channels));
    }
};

void SND_openVoices(int count, bool stealEqual);
std::span<SndVoice> SND_voices();
SndVoice& SND_voice(int index);
int SND_indexOf(const SndVoice& voice);

// Takes a voice for each channel: those that are free the longest, then the least important that play. Below
// 101 a voice can be stolen by one of its own priority or above. Returns the leading one, or SND_ERR_NOFREE.
int SND_allocVoices(int channels, int priority);
// Its output has ended.
void SND_freeVoice(int index);
int SND_checkVoice(int handle); // the leading voice, or SND_ERR_BADHANDLE

// The leading voices that a voice's handle reaches: its layers, or itself alone.
template<class Function>
void SND_forEachLayer(int index, Function function)
{
    const std::uint8_t group = SND_voice(index).layerGroup;
    if (group == 0)
        function(SND_voice(index));
    else
        for (SndVoice& voice : SND_voices())
            if (voice.layerGroup == group && voice.state == SndVoice::State::playing)
                function(voice);
}
std::uint8_t SND_newLayerGroup();

void SND_advanceVoiceClock(); // what ages are counted in
