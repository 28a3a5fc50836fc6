/*
 * Sums the playing voices into one buffer for each output channel, at most 256 frames at a time,
 * and turns the result into 16-bit frames. A voice is set up, given gains and filters, and
 * started; SND_mixRender then pulls samples through its chain, adds them to the channels and the
 * sends, and passes the sends to the effects. Gains are set as targets, which the next block
 * reaches by a ramp. A voice that stops or runs dry leaves its last level as a tail to fade out.
 * Everything works on the one s_engine, so SND_mixInit must run first.
 */
#include "snd/mix/engine.h"

#include "snd/device/device_buffer.h"
#include "snd/mix/filters.h"
#include "snd/mix/graph.h"
#include "snd/mix/kernels.h"
#include "snd/mix/resampler.h"
#include "snd/mix/time_scale.h"

namespace
{

using Samples = std::array<float, kSndBlock>;

// The plain pointers lead to stages that the chain holds and are null while a stage is missing.
// Assigning {} drops the chain and the pointers together, which keeps them in step.
struct MixVoice
{
    enum class State
    {
        free,
        ready,
        playing
    };
    State state = State::free;
    SndGains gains{}, targets{};
    float send = 0, targetSend = 0;
    // Multiplied by the gains, it gives the level at which the output would break off if the voice
    // stopped now.
    float lastSample = 0;
    SndChain chain;
    // In the chain
    SndSource* source = nullptr;
    SndTimeScaler* timeScaler = nullptr;
    SndResampler* resampler = nullptr;
    SndOnePole* lowPass = nullptr;
    SndFir* highPass = nullptr;
};

// A channel of the output, or the sends: what is summed, and the tails of voices that have stopped.
struct Sum
{
    alignas(16) Samples samples{};
    float tail = 0;

    void add(const float* source, float from, float to, int count);
    void addTail();
};

// Of a channel of the output.
struct OutputFilter
{
    OutputFilter() { filter.upstream = &reader; }
    SndBufferReader reader;
    SndOnePole filter{SndOrder::lowPass};
};

struct Engine
{
    SndEngineConfig config{};
    int resampleQuality = 0;
    std::vector<MixVoice> voices;
    std::array<Sum, kSndChannels> channels;
    Sum sends;
    SndEffects* effects = nullptr;
    std::array<std::unique_ptr<OutputFilter>, kSndChannels> filters;
    // Shared by the voices, which are mixed one after another: scratch receives a voice's samples,
    // work is for its stages in between.
    alignas(16) std::array<float, kSndScratch> work, scratch;
};

} // namespace

static Engine s_engine;

// From one gain to another in 16 steps, neither included.
static void addRamp(float* destination, const float* source, float from, float to)
{
    // From 0 to 1 the factors are 1/17, 2/17 and so on to 16/17.
    for (int i = 0; i < kSndRamp; ++i)
        destination[i] += source[i] * (from + (to - from) * (float(i + 1) / (kSndRamp + 1)));
}

// Goes over to the new gain in the first 16 samples.
void Sum::add(const float* source, float from, float to, int count)
{
    // An unchanged gain skips the ramp. Otherwise count must be at least 16, and the rest, a
    // multiple of 16 again, suits SND_mixInto, which takes four samples at a time.
    const int ramp = from == to ? 0 : kSndRamp;
    if (ramp)
        addRamp(samples.data(), source, from, to);
    if (to != 0)
        SND_mixInto(samples.data() + ramp, source + ramp, to, count - ramp);
}

void Sum::addTail()
{
    if (tail == 0)
        return;
    std::array<float, kSndRamp> level;
    // The tail is taken out here, so it sounds once. A tail of 1700 gives 1600, 1500 and so on
    // down to 100.
    level.fill(std::exchange(tail, 0.0f));
    addRamp(samples.data(), level.data(), 1, 0);
}

void SND_mixInit(const SndEngineConfig& config)
{
    s_engine.config = config;
    s_engine.voices = std::vector<MixVoice>(std::size_t(config.voices));
    SND_buildPanTables(config.channels);
}

void SND_mixShutdown()
{
    s_engine.voices.clear();
    s_engine.filters = {};
    s_engine.effects = nullptr;
    for (Sum& channel : s_engine.channels)
        channel.tail = 0;
    s_engine.sends.tail = 0;
}

static MixVoice& at(int voice)
{
    return s_engine.voices[voice];
}

static std::span<Sum> outputs()
{
    return std::span(s_engine.channels).first(std::size_t(s_engine.config.channels));
}

bool SND_mixSetupVoice(int number, const SndSourceSetup& setup, std::span<const std::byte> timeMarks)
{
    MixVoice& voice = at(number);
    // Resets the targets and filters as well, so they have to be set after this call.
    voice = {};
    std::unique_ptr<SndSource> source = SND_createSource(setup);
    if (!source)
        return false;
    voice.source = source.get();
    voice.chain.insert(std::move(source));
    if (SndTimeScaler::areMarks(timeMarks))
    {
        std::unique_ptr<SndTimeScaler> scaler(new SndTimeScaler(timeMarks, *voice.source));
        if (!scaler)
        {
            voice = {};
            return false;
        }
        voice.timeScaler = scaler.get();
        voice.chain.insert(std::move(scaler));
    }
    voice.state = MixVoice::State::ready;
    return true;
}

void SND_mixStartVoice(int number)
{
    MixVoice& voice = at(number);
    // Without a ramp: the first sample sounds at full gain, so an attack stays sharp.
    voice.gains = voice.targets;
    voice.send = voice.targetSend;
    voice.state = MixVoice::State::playing;
}

// What the voice played last dies away. When it plays on it begins from silence.
static void leaveTail(MixVoice& voice)
{
    // The gains become 0 here, so a second call adds nothing, and a voice that plays on ramps up
    // from 0 to its unchanged targets.
    s_engine.sends.tail += voice.lastSample * std::exchange(voice.send, 0.0f);
    for (std::size_t i = 0; i < outputs().size(); ++i)
        outputs()[i].tail += voice.lastSample * std::exchange(voice.gains[i], 0.0f);
}

void SND_mixStopVoice(int number)
{
    leaveTail(at(number));
    at(number) = {};
}

bool SND_mixIsPlaying(int number)
{
    return at(number).state == MixVoice::State::playing;
}

int SND_mixPosition(int number)
{
    const SndSource* const source = at(number).source;
    return source ? source->position() : -1;
}

void SND_mixSetGains(int number, const SndGains& gains)
{
    at(number).targets = gains;
}

void SND_mixSetSend(int number, float gain)
{
    at(number).targetSend = gain;
}

// The voice's stage of a kind, made when it is missing. Null when the library's heap is full.
template<class Stage, class... Arguments>
static Stage* provide(MixVoice& voice, Stage*& stage, Arguments... arguments)
{
    // A free voice gets no stage, so the result is null for it too.
    if (!stage && voice.state != MixVoice::State::free)
        if (std::unique_ptr<Stage> fresh(new Stage(arguments...)); fresh)
        {
            stage = fresh.get();
            voice.chain.insert(std::move(fresh));
        }
    return stage;
}

template<class Stage>
static void drop(MixVoice& voice, Stage*& stage)
{
    // The pointer is cleared as the stage goes, so that provide can later make a fresh one with no
    // old samples in it.
    if (stage)
        voice.chain.remove(std::exchange(stage, nullptr));
}

bool SND_setVoiceStep(int number, std::uint32_t step)
{
    MixVoice& voice = at(number);
    SndResampler* const resampler = provide(voice, voice.resampler, s_engine.resampleQuality > 49);
    if (resampler)
        resampler->setStep(step);
    return resampler;
}

void SND_setTimeScale(int number, int tempo)
{
    if (at(number).timeScaler)
        at(number).timeScaler->setTempo(tempo);
}

void SND_setLowPass(int number, int cutoff)
{
    MixVoice& voice = at(number);
    if (cutoff >= s_engine.config.rate / 2)
        drop(voice, voice.lowPass);
    else if (SndOnePole* const filter = provide(voice, voice.lowPass, SndOrder::lowPass))
        filter->set(float(cutoff), float(s_engine.config.rate));
}

void SND_setHighPass(int number, int cutoff)
{
    MixVoice& voice = at(number);
    if (cutoff <= 0)
        drop(voice, voice.highPass);
    else if (SndFir* const filter = provide(voice, voice.highPass, SndOrder::highPass))
        filter->designHighPass(float(cutoff), float(s_engine.config.rate));
}

void SND_addCustomStage(int number, std::unique_ptr<SndStage> stage)
{
    at(number).chain.insert(std::move(stage));
}

void SND_setResampleQuality(int quality)
{
    s_engine.resampleQuality = quality;
}

void SND_setOutputLowPass(float part)
{
    for (std::size_t i = 0; i < outputs().size(); ++i)
    {
        // A filter that exists is kept: its last output must run on, or the change would be heard
        // as a step.
        auto& filter = s_engine.filters[i];
        if (part >= 1)
            filter = nullptr;
        else if (!filter)
            filter = std::make_unique<OutputFilter>();
        // With a rate of 2, SndOnePole::set computes 2 * part / 2 and so uses the fraction as it
        // is.
        if (filter)
            filter->filter.set(part, 2);
    }
}

void SND_mixSetEffects(SndEffects* effects)
{
    // Not owned: the object must live until it is replaced or the mixer is shut down.
    s_engine.effects = effects;
    s_engine.sends.tail = 0;
}

static void mixVoice(MixVoice& voice, int number, int count)
{
    float* const samples = s_engine.scratch.data();
    // Below 1 no samples came: 0 means none for now, and the voice stays in play; less than 0
    // means the end.
    const int result = voice.chain.first()->process(count, s_engine.work.data(), samples);
    if (result < 1)
    {
        leaveTail(voice);
        if (result < 0)
        {
            // Freed before the callback, which may then set the voice up anew. After this, the
            // reference no longer stands for the sound that ended.
            SND_mixStopVoice(number);
            s_engine.config.ended(number);
        }
        return;
    }
    voice.lastSample = samples[count - 1];
    for (std::size_t i = 0; i < outputs().size(); ++i)
        outputs()[i].add(samples, voice.gains[i], voice.targets[i], count);
    if (s_engine.effects)
        s_engine.sends.add(samples, voice.send, voice.targetSend, count);
    voice.gains = voice.targets;
    voice.send = voice.targetSend;
}

static void mixBlock(int count)
{
    for (Sum& output : outputs())
        output.samples.fill(0);
    s_engine.sends.samples.fill(0);
    for (int i = 0; i < s_engine.config.voices; ++i)
        if (SND_mixIsPlaying(i))
            mixVoice(at(i), i, count);
    // Behind the voices, since some have ended just now: a tail follows its voice's last sample.
    for (Sum& output : outputs())
        output.addTail();
    s_engine.sends.addTail();

    std::array<float*, kSndChannels> samples;
    for (std::size_t i = 0; i < outputs().size(); ++i)
        samples[i] = outputs()[i].samples.data();
    // Comes before the effects, which read the sends that this call is given.
    SND_playDeviceBuffers(count, s_engine.sends.samples.data(), std::span(samples).first(outputs().size()));
    if (s_engine.effects)
        s_engine.effects->process(std::span(s_engine.sends.samples).first(std::size_t(count)),
                                  std::span(samples).first(outputs().size()));
    for (std::size_t i = 0; i < outputs().size(); ++i)
        if (OutputFilter* const output = s_engine.filters[i].get())
        {
            // Filtering in place works because the reader first copies the samples into work; the
            // filter then writes its output over them.
            output->reader.set(samples[i]);
            output->filter.process(count, s_engine.work.data(), samples[i]);
        }
}

// In a frame of the output the left channel comes first.
static std::span<const std::size_t> frameOrder(int channels)
{
    // Entry k names the channel that goes into place k of a frame: with two, channel 1 is written
    // first and channel 0 second.
    static constexpr std::size_t kOne[] = {0}, kTwo[] = {1, 0}, kFour[] = {3, 0, 2, 1},
                                 kSix[] = {4, 1, 0, 5, 3, 2};
    switch (channels)
    {
    case 1:
        return kOne;
    case 2:
        return kTwo;
    case 4:
        return kFour;
    default:
        return kSix;
    }
}

void SND_mixRender(std::span<std::int16_t> frames)
{
    const auto order = frameOrder(s_engine.config.channels);
    std::array<const float*, kSndChannels> channels;
    for (std::size_t i = 0; i < order.size(); ++i)
        channels[i] = s_engine.channels[order[i]].samples.data();
    while (!frames.empty())
    {
        // 400 frames are mixed as 256 and 144. The span must hold whole frames: with less than one
        // left, count would be 0 and the loop would not advance.
        const std::size_t count = std::min(frames.size() / order.size(), std::size_t(kSndBlock));
        mixBlock(int(count));
        SND_interleave(std::span(channels).first(order.size()), frames.data(), int(count));
        frames = frames.subspan(count * order.size());
    }
}
