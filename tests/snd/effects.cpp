#include "snd/core/result.h"
#include "snd/mix/effects_bus.h"
#include "snd/sound.h"
#include "snd/voice/sound.h"
#include "snd/voice/start.h"
#include "snd/voice/voice.h"
#include "system/byte_order.h"
#include "system/print.h"

#include <random>

class Effects : public Sound
{
protected:
    // For one channel and two. The input is split: one half goes to the right at once, the other to the left
    // through a filter that delays it.
    static std::vector<std::byte> image()
    {
        std::vector<std::byte> file(56);
        const auto word = [&](std::size_t at, std::uint32_t value)
        { BYTES_writeBig<std::uint32_t>(&file[at], value); };
        file[2] = std::byte(11);
        word(8, 1);
        word(12, 4);
        word(36, 3);
        const auto append = [&](std::initializer_list<int> values)
        {
            for (const int value : values)
                file.push_back(std::byte(value));
        };
        append({0, 1, 0, 0}); // the section for one channel
        append({0, 0, 0, 0, 9, 0, 0, 0, 6, 1, 1, 0, 7, 2, 0, 0, 0, 16, 0, 0});
        append({0, 0, 0, 0, 0, 0, 0, 1, 1, 1, 0, 0});
        append({0, 0, 0, 1, 0, 0, 0, 2, 1, 1, 0, 0});
        append({0, 0, 0, 1, 0, 0, 0, 3, 2, 1, 0, 0});
        return file;
    }
    int startBurst()
    {
        return SND_startSample(m_burst.header, {.effectSend = 127, .azimuth = 16384}, 0, 0); // from the right
    }

private:
    SteadySample m_burst{96, 8000};
};

TEST_F(Effects, follow_their_graph)
{
    ASSERT_EQ(SND_setEffect(127, image(), "test effect"), SND_OK);
    startBurst();
    const std::vector<int> left = render(960);
    // The voice itself is on the right; what comes from the left is the delayed half: 16 ms become 848
    // frames.
    const auto first = std::ranges::find_if(left, [](int sample) { return std::abs(sample) > 500; });
    EXPECT_NEAR(double(first - left.begin()), 848, 8);
    SND_setEffect(0, {}, "");
    startBurst();
    EXPECT_EQ(loudest(render(960)), 0);
}

TEST_F(Effects, are_refused_when_damaged)
{
    PRINT_enablechannel(PrintChannel::general, false);
    std::mt19937 random(7);
    int refused = 0;
    for (int round = 0; round < 2000; ++round)
    {
        std::vector<std::byte> damaged = image();
        damaged[random() % damaged.size()] = std::byte(random() % 16);
        if (round % 10 == 0)
            damaged.resize(random() % damaged.size());
        if (SND_setEffect(127, damaged, "damaged effect") < 0)
        {
            ++refused;
            continue;
        }
        startBurst();
        render(480);
    }
    PRINT_enablechannel(PrintChannel::general, true);
    EXPECT_GT(refused, 200);
    EXPECT_LT(refused, 1900);
}
