/*
 * Tests of single sound stages, run without voices or an output. A stage pulls its input from
 * `upstream`, so a tone of known shape is put there and the last stage is asked for blocks until
 * enough has been heard. Filters are measured by how loud they let a tone through; the other
 * stages by comparing their samples with what the tone must give. Tones and stages keep their
 * place between calls, so a second `run` goes on where the first one stopped.
 */
#include "snd/codec/source.h"
#include "snd/mix/filters.h"
#include "snd/mix/graph.h"
#include "snd/mix/resampler.h"
#include "snd/mix/time_scale.h"
#include "system/angle.h"

#include <gtest/gtest.h>

namespace
{

// A tone of so many turns a sample; it ends after `length`.
class Tone : public SndSource
{
public:
    explicit Tone(float turns, int length = INT32_MAX) : m_turns(turns), m_left(length) {}
    int position() const override { return int(m_place); }
    // The block in which the tone ends is filled up with zeros and still counts as sound; only the
    // next call returns -1. Of 250 samples in blocks of 160, the second block holds 90 and 70
    // zeros.
    int process(int count, float*, float* out) override
    {
        if (m_left <= 0)
            return -1;
        for (int i = 0; i < count; ++i)
        {
            const double turns = double(m_turns) * double(m_place++);
            out[i] = m_left-- > 0 ? 10'000 * MATH_cos(float(turns - std::floor(turns))) : 0;
        }
        return 1;
    }

private:
    const float m_turns;
    int m_left;
    std::int64_t m_place = 0;
};

// Pulls whole blocks, so the result can be longer than `length`, or shorter when the stage ends
// first. The stage still points to `upstream` afterwards.
std::vector<float> run(SndStage& stage, SndStage& upstream, std::size_t length, int block = 160)
{
    stage.upstream = &upstream;
    std::vector<float> work(kSndScratch), out(kSndScratch), heard;
    while (heard.size() < length && stage.process(block, work.data(), out.data()) > 0)
        heard.insert(heard.end(), out.begin(), out.begin() + block);
    return heard;
}

// How much louder a tone leaves a stage, once that has settled.
float gain(SndStage& stage, float turns)
{
    Tone tone(turns);
    const std::vector<float> heard = run(stage, tone, 9600);
    double sum = 0;
    for (std::size_t i = 4800; i < 9600; ++i)
        sum += double(heard[i]) * double(heard[i]);
    // The mean square of a cosine is a half. At 0 turns each sample is 1, and at half a turn they
    // alternate between 1 and -1, so there it is 1.
    const double level = turns == 0 || turns == 0.5f ? 1 : 0.5;
    return float(std::sqrt(sum / 4800 / level) / 10'000);
}

} // namespace

TEST(Filters, let_their_frequencies_pass)
{
    const auto fir = [](auto design)
    {
        auto filter = std::make_shared<SndFir>(SndOrder::highPass);
        design(*filter);
        return filter;
    };
    const auto resonator = [](int centre, float width)
    {
        auto filter = std::make_shared<SndResonator>(SndOrder::highPass);
        filter->set(centre, 48000, width, 1);
        return filter;
    };
    struct Case
    {
        const char* name;
        std::function<std::shared_ptr<SndStage>()> make;
        float turns, low, high;
    };
    const auto onePole = []
    {
        auto filter = std::make_shared<SndOnePole>(SndOrder::lowPass);
        filter->set(2400, 48000, 1);
        return filter;
    };
    const auto allPass = []
    {
        auto filter = std::make_shared<SndAllPass>(SndOrder::lowPass);
        filter->set(0.5f, 48000, 16);
        return filter;
    };
    const auto lowPass = [&] { return fir([](SndFir& f) { f.designLowPass(4000, 48000); }); };
    const auto highPass = [&] { return fir([](SndFir& f) { f.designHighPass(9000, 48000); }); };
    // Turns a sample times 48000 give the frequency: 0.125 is 6000, the centre of the resonator.
    // With a width of 31,000, more than half the rate, the level is expected to stay as it was.
    const Case cases[] = {
        {"one pole passes 0", onePole, 0, 0.999f, 1.001f},
        {"one pole holds back", onePole, 0.25f, 0, 0.1f},
        {"low passes 0", lowPass, 0, 0.999f, 1.001f},
        {"low holds back", lowPass, 0.3f, 0, 0.02f},
        {"high passes the highest", highPass, 0.5f, 0.999f, 1.001f},
        {"high holds back", highPass, 0.01f, 0, 0.1f},
        {"band holds back", [&] { return fir([](SndFir& f) { f.designBandPass(2000, 5000, 48000); }); },
         0.45f, 0, 0.05f},
        {"resonator rings", [&] { return resonator(6000, 200); }, 0.125f, 0.9f, 1.1f},
        {"resonator holds back", [&] { return resonator(6000, 200); }, 0.3f, 0, 0.05f},
        {"resonator with too wide a band", [&] { return resonator(6000, 31'000); }, 0.3f, 0.999f, 1.001f},
        {"all-pass", allPass, 0.017f, 0.99f, 1.01f},
        {"all-pass", allPass, 0.31f, 0.99f, 1.01f},
    };
    for (const Case& test : cases)
    {
        const float heard = gain(*test.make(), test.turns);
        EXPECT_GE(heard, test.low) << test.name;
        EXPECT_LE(heard, test.high) << test.name;
    }
    SndAllPass room(SndOrder::lowPass);
    room.set(0.5f, 48000, 50);
    EXPECT_EQ(room.delay(), 16 * 149);
}

// Every output lies on the tone, across blocks and changes of pitch.
TEST(Resampler, follows_the_pitch_without_a_seam)
{
    for (const bool cubic : {true, false})
    {
        constexpr float kTurns = 0.004f;
        Tone tone(kTurns);
        SndResampler resampler(cubic);
        // Where the next output lies, in samples of the tone. It runs on through all the steps, so
        // a sample lost or doubled at a change would show: at its steepest the tone moves by
        // 10,000 * 2 * pi * 0.004 = 251 a sample.
        double place = 0;
        for (const double step : {1.0, 0.5, 1.0, 2.3, 1.0, 0.001, 3.99999, 0.71, 1.0})
        {
            resampler.setStep(std::uint32_t(step * 65536));
            const std::vector<float> heard = run(resampler, tone, 480, 160);
            for (const float sample : heard)
            {
                const double turns = place * double(kTurns);
                if (place > 1)
                {
                    ASSERT_NEAR(sample, 10'000 * MATH_cos(float(turns - std::floor(turns))), cubic ? 2 : 6)
                        << step << " at " << place;
                }
                // Steps are 16.16 fixed point, cut to whole units. The sum has to use the cut
                // value, 65 / 65536 for 0.001, or it would drift away from the resampler.
                place += std::uint32_t(step * 65536) / 65536.0;
            }
        }
    }
    SndResampler fast(true);
    Tone tone(0.001f);
    fast.setStep(0x90000); // no faster than 4
    // Held to 4, sample 100 lies at 400 in the tone, or 0.4 turns. At a step of 9 it would be 0.9
    // turns, where the cosine has the opposite sign.
    EXPECT_NEAR(run(fast, tone, 160)[100], 10'000 * MATH_cos(0.4f), 2);
}

// A tone whose period divides the marked length stays a whole tone, for longer or shorter.
TEST(TimeScaler, changes_the_length_and_not_the_pitch)
{
    constexpr int kSegment = 200, kLength = 20'000;
    // Half the segment length is in the second byte, the whole length in the last two, high byte
    // first: 20,000 is 78 * 256 + 32. These six bytes alone are not accepted as marks.
    std::vector<std::byte> marks = {{}, std::byte(kSegment / 2), {},
                                    {}, std::byte(kLength >> 8), std::byte(kLength & 255)};
    marks.resize(6 + kLength / kSegment, std::byte(60)); // joins at 160 samples: four periods of 40
    ASSERT_TRUE(SndTimeScaler::areMarks(marks));
    EXPECT_FALSE(SndTimeScaler::areMarks(std::span(marks).first(6)));
    for (const auto& [tempo, factor] :
         {std::pair(4096, 1.0), {1024, 0.5}, {3000, 0.73}, {6000, 1.46}, {16384, 2.0}})
    {
        Tone tone(1 / 40.0f, kLength);
        SndTimeScaler scaler(marks, tone);
        scaler.setTempo(tempo);
        std::vector<float> heard = run(scaler, tone, 100'000);
        while (heard.size() > 1 && heard.back() == 0)
            heard.pop_back();
        // Each segment grows or shrinks by 160 samples of 200 at most.
        const double most = factor > 1.8 ? 1.8 : factor < 0.6 ? 0.6 : factor;
        // A tempo of 4096 keeps the length. 16384 asks for four times as much and gets 1.8, or
        // 36,000 samples; 1024 asks for a quarter and gets 0.6, or 12,000.
        EXPECT_NEAR(double(heard.size()), kLength * most, 400) << tempo;
        for (std::size_t i = 1000; i + 1000 < heard.size(); ++i)
            ASSERT_NEAR(heard[i], heard[i - 40], 1) << tempo << " at " << i;
    }
}

// In parts, one half as loud, together again.
TEST(EffectGraph, parts_and_joins)
{
    Tone tone(0);
    SndSplitter splitter;
    SndGain half(0.5f);
    SndAdder adder;
    splitter.upstream = &tone;
    // The adder hears the splitter directly and through the gain: 10,000 + 5,000. Its own upstream
    // is set by `run`.
    half.upstream = adder.second = &splitter;
    const std::vector<float> heard = run(adder, half, 480);
    EXPECT_TRUE(std::ranges::all_of(heard, [](float sample) { return sample == 15'000; }));
}
