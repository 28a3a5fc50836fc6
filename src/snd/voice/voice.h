// The table of voices. A voice plays one channel. A sound's first voice is its leader and holds the state
// that all its channels share. The layers of a bank sound form a group, which is controlled through one
// handle. Callers hold the mixer lock.
#pragma once

#include "snd/codec/header.h"

struct SndVoice
{
    enum class State : std::uint8_t
    {
        free,
        playing,
        kept // has ended, but stays reserved because its handle controls layers that still play
    };
    State state = State::free;
    std::uint8_t priority = 0;
    std::uint32_t stamp = 0; // the voice clock when it was allocated or freed
    int handle = -1;         // set on leading voices
    int leader = -1;         // the leading voice's index; -1 on a leading voice
    int channels = 1;
    bool onDevice = false; // plays through a device buffer, not through the mixer
    // The indices of the sound's voices, the leader first.
    std::array<std::uint8_t, kSndChannels> channelVoices{};
    std::uint8_t layerGroup = 0; // 0 is none
    bool layerLeader = false;    // its handle is the group's
    int bank = -1;
    int rate = 0;
    int length = 0; // samples
    bool loops = false;

    SndAngle azimuth = 0, elevation = 0, pan = 0; // `azimuth` already includes `pan`
    std::array<SndAngle, kSndChannels> angles{};

    // Volumes are 0 to 127; those that can ramp are in 16.16 fixed point.
    int volume = 0, rampStep = 0, rampTarget = 0;
    int sampleVolume = 127, playLevel = 127;
    std::span<const SndEnvelopePoint> envelope;
    std::size_t envelopePoint = 0;
    int envelopeLevel = 0, envelopeStep = 0, envelopeTicks = 0; // ticks left until the next point
    std::span<const std::int8_t> volumeCurve, tremolo;
    std::size_t tremoloPlace = 0;
    float gain = 0; // the product of all the volumes above

    int cents = 0; // from the sample's own pitch
    int bend = 64, bendRange = 0;
    std::span<const std::int8_t> bendCurve, vibrato;
    std::size_t vibratoPlace = 0;
    int vibratoDepth = 0;
    int pitchFactor = kSndUnity, tempo = kSndUnity;

    int send = 0, sendLevel = 0; // effect send levels from the header and from the caller

    bool leadsSound() const { return state == State::playing && leader < 0; }
    std::span<const std::uint8_t> voices() const
    {
        return std::span(channelVoices).first(std::size_t(channels));
    }
};

// The mixer's voices come first, the device's behind them.
void SND_openVoices(int mixed, int device, bool stealEqual);
std::span<SndVoice> SND_voices();
SndVoice& SND_voice(int index);
int SND_indexOf(const SndVoice& voice);

// Allocates a voice for each channel: first those that have been free longest, then playing voices of the
// lowest priority. A voice with a priority up to 100 can be stolen by a sound of equal or higher priority.
// Returns the leading voice's index, or SND_ERR_NOFREE.
int SND_allocVoices(int channels, int priority, bool onDevice = false);
// Frees a voice whose output has ended.
void SND_freeVoice(int index);
int SND_checkVoice(int handle); // returns the leading voice's index, or SND_ERR_BADHANDLE

// Calls the function for the leading voice of each playing layer in this voice's group, or for the voice
// alone if it has no group.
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

void SND_advanceVoiceClock(); // advances the clock by which the voices' ages are compared
