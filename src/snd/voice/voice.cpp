#include "snd/voice/voice.h"

#include "snd/core/result.h"
#include "snd/voice/output.h"

using State = SndVoice::State;

static constexpr int kNeverStolen = 101;

static std::vector<SndVoice> s_voices;
static bool s_stealEqual;
static std::uint32_t s_clock;
static int s_serial; // of handles, above the voice's 8 bits
static std::uint8_t s_layerGroup;

void SND_openVoices(int mixed, int device, bool stealEqual)
{
    s_voices.assign(std::size_t(mixed + device), {});
    for (int i = mixed; i < mixed + device; ++i)
        SND_voice(i).onDevice = true;
    s_stealEqual = stealEqual;
    s_clock = 0;
}

std::span<SndVoice> SND_voices()
{
    return s_voices;
}

SndVoice& SND_voice(int index)
{
    return s_voices[index];
}

int SND_indexOf(const SndVoice& voice)
{
    return int(&voice - s_voices.data());
}

void SND_advanceVoiceClock()
{
    ++s_clock;
}

namespace
{

struct Chosen
{
    bool onDevice;
    std::array<std::uint8_t, kSndChannels> voices{};
    std::size_t count = 0;

    bool holds(int index) const
    {
        return std::find(voices.begin(), voices.begin() + count, index) != voices.begin() + count;
    }
};

} // namespace

// The best by `before` of the voices that `fits` allows and that are not chosen yet; -1 for none.
template<class Fits, class Before>
static int findVoice(const Chosen& chosen, Fits fits, Before before)
{
    int best = -1;
    for (int i = 0; i < int(s_voices.size()); ++i)
        if (SND_voice(i).onDevice == chosen.onDevice && fits(SND_voice(i)) && !chosen.holds(i) &&
            (best < 0 || before(SND_voice(i), SND_voice(best))))
            best = i;
    return best;
}

static int chooseVoice(const Chosen& chosen, int priority)
{
    const int free = findVoice(
        chosen, [](const SndVoice& voice) { return voice.state == State::free; },
        [](const SndVoice& a, const SndVoice& b) { return a.stamp < b.stamp; });
    if (free >= 0)
        return free;
    const int most = std::min(s_stealEqual ? priority : priority - 1, kNeverStolen - 1);
    return findVoice(
        chosen,
        [&](const SndVoice& voice) { return voice.state == State::playing && voice.priority <= most; },
        [](const SndVoice& a, const SndVoice& b)
        { return a.priority != b.priority ? a.priority < b.priority : a.stamp < b.stamp; });
}

int SND_allocVoices(int channels, int priority, bool onDevice)
{
    Chosen chosen{onDevice};
    for (int i = 0; i < channels; ++i)
    {
        const int voice = chooseVoice(chosen, priority);
        if (voice < 0)
            return SND_ERR_NOFREE;
        chosen.voices[chosen.count++] = std::uint8_t(voice);
    }
    std::sort(chosen.voices.begin(), chosen.voices.begin() + channels);

    const int leader = chosen.voices[0];
    s_serial = s_serial > INT32_MAX - 256 ? 0 : s_serial + 256;
    for (int i = 0; i < channels; ++i)
    {
        const int index = chosen.voices[i];
        if (SndVoice& old = SND_voice(index); old.state != State::free)
            SND_stopLayers(old.leader < 0 ? index : old.leader);
        SndVoice voice;
        voice.state = State::playing;
        voice.priority = std::uint8_t(priority);
        voice.stamp = s_clock;
        voice.handle = i == 0 ? leader | s_serial : -1;
        voice.leader = i == 0 ? -1 : leader;
        voice.channels = channels;
        voice.onDevice = onDevice;
        voice.channelVoices = chosen.voices;
        SND_voice(index) = voice;
    }
    return leader;
}

static void giveBack(SndVoice& voice)
{
    voice.state = State::free;
    voice.layerGroup = 0;
    voice.layerLeader = false;
    voice.stamp = s_clock;
}

void SND_freeVoice(int index)
{
    SndVoice& voice = SND_voice(index);
    int layers = 0;
    SndVoice* leader = nullptr;
    for (SndVoice& other : s_voices)
        if (voice.layerGroup != 0 && other.layerGroup == voice.layerGroup && other.state != State::free)
        {
            ++layers;
            leader = other.layerLeader ? &other : leader;
        }
    if (leader == &voice && voice.state == State::playing && layers > 1)
    {
        voice.state = State::kept;
        return;
    }
    if (leader && leader != &voice && leader->state == State::kept && layers == 2)
        giveBack(*leader);
    giveBack(voice);
}

int SND_checkVoice(int handle)
{
    const int index = handle & 0xFF;
    return handle >= 0 && index < int(s_voices.size()) && SND_voice(index).state != State::free &&
                   SND_voice(index).handle == handle
               ? index
               : int(SND_ERR_BADHANDLE);
}

std::uint8_t SND_newLayerGroup()
{
    const auto taken = [](const SndVoice& voice) { return voice.layerGroup == s_layerGroup; };
    do
        ++s_layerGroup;
    while (s_layerGroup == 0 || std::ranges::any_of(s_voices, taken));
    return s_layerGroup;
}
