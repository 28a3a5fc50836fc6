/*
 * Decodes film packets, some written bit by bit and some from the encoder, and converts the frames
 * to pixels. A `CODEC` pulls packets from a `PacketSource` whenever `Decode` is asked for a frame
 * number, and a frame is given back with `ReleaseFrame` before the next is decoded. Numbers only
 * go up within one codec, since the source hands out its packets once and in order. The damage
 * test has no expectations of its own: it passes by coming to its end.
 */
#include "forge/film/encoder.h"
#include "snd/video/codec.h"
#include "snd/video/convert.h"
#include "system/print.h"

#include <random>

using namespace AV;

namespace
{

using Packet = std::vector<std::byte>;

class Packets : public PacketSource
{
public:
    explicit Packets(std::vector<Packet> packets) : m_packets(std::move(packets)) {}
    // An empty span means that there are no more packets. The others point into `m_packets`, which
    // does not change after construction, so they stay valid without any work in `release`.
    std::span<const std::byte> next() override
    {
        return m_next < m_packets.size() ? std::span<const std::byte>(m_packets[m_next++])
                                         : std::span<const std::byte>();
    }
    void release(std::span<const std::byte>) override {}
    int framesInFlight() const override { return 1; }

private:
    std::vector<Packet> m_packets;
    std::size_t m_next = 0;
};

// A packet of 16 x 16 pixels from a text of bits, "0101 1", whatever an encoder would write.
Packet packetOf(std::uint32_t tag, std::string_view bits)
{
    VideoPacket head{};
    head.tag = tag;
    head.duration = 40 << 16;
    head.width = head.height = 16;
    head.quantiser = 8;
    Packet packet(sizeof head);
    std::memcpy(packet.data(), &head, sizeof head);
    int count = 0;
    // Bits fill each 16-bit word from the highest down, and those left over stay 0. "0101 1" sets
    // bits 1, 3 and 4, so the second byte becomes 0x40 + 0x10 + 0x08 = 0x58 and the first stays 0.
    for (const char bit : bits)
        if (bit != ' ')
        {
            if (count % 16 == 0)
                packet.resize(packet.size() + 2);
            // Words are little-endian, so the first eight bits lie in the second byte.
            if (bit == '1')
                packet[packet.size() - (count % 16 < 8 ? 1 : 2)] |= std::byte(0x80 >> count % 8);
            ++count;
        }
    return packet;
}

} // namespace

// Values were worked out by hand from the format.
TEST(VideoCodec, decodes_packets_written_by_hand)
{
    // The first luma block is 10 lighter than the middle, and has one wave across: its coefficient number 8
    // at level 2 is 2 * 8 * 16 / 64 = 4 high. The others are flat.
    const std::string flat = "00000000 10";
    const Packet key = packetOf(kKeyFrame, "00001010 0100 0 10" + flat + flat + flat + "00010100 10" + flat);
    // Everything is copied; the first block gets 6 lighter (3 steps of 2).
    const Packet predicted = packetOf(kPredictedFrame, "1 0 0  100010 0 0 0 0 0");
    // The upper right block is coded, all others are copied from two pixels to the right.
    const Packet disposable = packetOf(kDisposableFrame, "01 111101 100001 0  0 11111110 10 0 0 0 0");

    Packets packets({key, disposable, predicted});
    CODEC codec;
    codec.Reset(&packets);
    FRAME* frame = codec.Decode(0);
    ASSERT_TRUE(frame);
    EXPECT_FLOAT_EQ(codec.GetFrameRate(), 25);
    std::array<int, 8> wave;
    // The first wave of a cosine transform is the square root of 2 times as high as its flat part.
    // At x = 0 that gives 10 + 5.5, cut to 15, or 143; at x = 7 it is 10 - 5.5, cut to 4, or 132.
    for (std::size_t x = 0; x < wave.size(); ++x)
        wave[x] =
            int(std::floor(10 + 4 * std::sqrt(2) * std::cos((2 * double(x) + 1) * std::numbers::pi / 16))) +
            128;
    for (int y = 0; y < 8; ++y)
        for (std::size_t x = 0; x < 8; ++x)
            EXPECT_NEAR(frame->plane(0)[y * 16 + int(x)], wave[x], 1) << x << " " << y;
    EXPECT_EQ(frame->plane(0)[8], 128);
    // The eight bits 00010100 of this block are 20, and 128 + 20 = 148.
    EXPECT_EQ(frame->plane(1)[0], 148);
    EXPECT_EQ(frame->plane(2)[63], 128);
    // A copy, because the later frames are compared with this one after it has been released.
    const std::vector<std::uint8_t> first = frame->samples;
    codec.ReleaseFrame(frame);

    frame = codec.Decode(1);
    ASSERT_TRUE(frame);
    EXPECT_EQ(frame->plane(0)[0], first[2]);
    EXPECT_EQ(frame->plane(0)[8], 126);
    codec.ReleaseFrame(frame);

    frame = codec.Decode(2); // from the key frame: the one before was disposable
    ASSERT_TRUE(frame);
    EXPECT_EQ(frame->plane(0)[3], first[3] + 6);
    // From row 8 on this covers the lower half of the luma and both chroma planes. The upper right
    // block is not compared.
    EXPECT_TRUE(std::equal(first.begin() + 8 * 16, first.end(), frame->samples.begin() + 8 * 16));
    codec.ReleaseFrame(frame);
    EXPECT_FALSE(codec.Decode(3));
}

static std::vector<Packet> encodeNoise()
{
    std::mt19937 random(5);
    std::vector<FRAME> frames;
    for (int i = 0; i < 6; ++i)
    {
        Forge::Picture picture{64, 48, std::vector<std::uint32_t>(64 * 48)};
        // A slope that moves by 40 a frame, with noise in the lower six bits of each channel. The
        // generator has a fixed seed, so the packets are the same on each call.
        for (std::size_t k = 0; k < picture.pixels.size(); ++k)
            picture.pixels[k] =
                0xFF000000 | std::uint32_t(k * 9 + std::size_t(i) * 40) | (random() & 0x3F3F3F);
        frames.push_back(Forge::toFrame(picture));
    }
    return Forge::encodeFilm(frames, {.rate = 3});
}

TEST(VideoCodec, leaves_out_frames_when_late)
{
    Packets packets(encodeNoise()); // key, disposable, predicted, disposable, predicted, disposable
    CODEC codec;
    codec.Reset(&packets);
    const auto takenAfter = [&](int target)
    {
        codec.ReleaseFrame(codec.Decode(target));
        return codec.GetDecodedCount();
    };
    EXPECT_EQ(takenAfter(0), 1);
    // The count includes packets that were passed over: frames 0 and 2 were decoded, yet three
    // packets have been taken.
    EXPECT_EQ(takenAfter(2), 3); // without the disposable one
    EXPECT_EQ(takenAfter(3), 4);
    EXPECT_FALSE(codec.Decode(90)); // there is no further key frame
}

TEST(VideoCodec, survives_damage)
{
    const std::vector<Packet> good = encodeNoise();
    PRINT_enablechannel(PrintChannel::general, false);
    std::mt19937 random(7);
    for (int round = 0; round < 1000; ++round)
    {
        std::vector<Packet> damaged = good;
        for (Packet& packet : damaged)
        {
            // Odd rounds leave the header whole and hit only what follows it; even rounds start at
            // byte 20 already.
            for (int i = 0; i < 3; ++i)
                packet[(round % 2 ? sizeof(VideoPacket) : 20) + random() % (packet.size() - 24)] =
                    std::byte(random());
            // Cutting has to come after the bytes are changed: the size is unsigned, and less than
            // 24 would wrap round in the sum above. A packet cut to nothing looks to the codec
            // like the end of the source.
            if (random() % 8 == 0)
                packet.resize(random() % packet.size());
        }
        Packets packets(std::move(damaged));
        CODEC codec;
        codec.Reset(&packets);
        // Asking for the number of packets taken so far always means the next one, so no frame is
        // left out for being late.
        while (FRAME* const frame = codec.Decode(codec.GetDecodedCount()))
            codec.ReleaseFrame(frame);
    }
    PRINT_enablechannel(PrintChannel::general, true);
}

TEST(VideoConversion, gives_each_kind_of_pixel)
{
    Forge::Picture picture{16, 16, std::vector<std::uint32_t>(256, 0xFFE04020)};
    const FRAME frame = Forge::toFrame(picture);
    std::vector<std::uint32_t> pixels(1024);
    EXPECT_EQ(ConvertFrame(frame, pixels.data(), 64, PixelKind::argb8888), ConvertResult::ok);
    const auto channel = [&](int shift) { return int(pixels[17] >> shift & 255); };
    EXPECT_NEAR(channel(16), 0xE0, 3);
    EXPECT_NEAR(channel(8), 0x40, 3);
    EXPECT_NEAR(channel(0), 0x20, 3);
    EXPECT_EQ(channel(24), 255);

    struct
    {
        PixelKind kind;
        int width, height; // of the result
        // Five bits keep the upper part of a channel: 0xE0 / 8 = 28, 0x40 / 8 = 8, 0x20 / 8 = 4.
        // Green with six bits is 0x40 / 4 = 16, and that is how the loop tells the two layouts
        // apart.
        int red, green, blue;
    } cases[] = {{PixelKind::argb1555, 16, 16, 28, 8, 4},      {PixelKind::rgb565, 16, 16, 28, 16, 4},
                 {PixelKind::wideArgb1555, 32, 16, 28, 8, 4},  {PixelKind::wideRgb565, 32, 16, 28, 16, 4},
                 {PixelKind::largeArgb1555, 32, 32, 28, 8, 4}, {PixelKind::largeRgb565, 32, 32, 28, 16, 4}};
    for (const auto& [kind, width, height, red, green, blue] : cases)
    {
        std::vector<std::uint16_t> small(std::size_t(width) * std::size_t(height));
        EXPECT_EQ(ConvertFrame(frame, small.data(), std::size_t(width) * 2, kind), ConvertResult::ok);
        const int greenBits = green > 8 ? 6 : 5;
        // The buffer starts as zeros, so a pixel that was not written fails on its red, which must
        // be near 28.
        for (const std::uint16_t pixel : small)
        {
            EXPECT_NEAR(pixel & 31, blue, 1);
            EXPECT_NEAR(pixel >> 5 & ((1 << greenBits) - 1), green, 1);
            EXPECT_NEAR(pixel >> (5 + greenBits) & 31, red, 1);
        }
    }
    // A row of 16 pixels with four bytes each needs 64 bytes.
    EXPECT_EQ(ConvertFrame(frame, pixels.data(), 60, PixelKind::argb8888), ConvertResult::tooNarrow);
    EXPECT_EQ(ConvertFrame(frame, pixels.data(), 64, PixelKind::count), ConvertResult::unknownKind);
}
