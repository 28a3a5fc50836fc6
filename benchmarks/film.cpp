/*
 * Measures decoding a film frame and converting one to 32-bit pixels. TitleFilm loads the whole
 * file, cuts it into chunks and hands those without the sound tag to the codec in an endless
 * round, so that decoding never runs out of input.
 */
#include "file/files.h"
#include "hot_path.h"
#include "snd/video/convert.h"
#include "system/byte_order.h"
#include "system/memory.h"

namespace
{

// The title film, from its begin again and again.
class TitleFilm : public AV::PacketSource
{
public:
    TitleFilm() : m_file(APP_loadfile("Benchmark", "data/locale/int_engn.mad", {.fatal = true}))
    {
        std::span<const std::byte> rest(static_cast<const std::byte*>(m_file.data), m_file.size);
        while (!rest.empty())
        {
            // Bytes 4 to 7 hold the chunk's length, counted from its own start with the header
            // included: with a length of 100 the next chunk begins at byte 100.
            const auto chunk = rest.first(BYTES_readLittle<std::uint32_t>(&rest[4]));
            if ((BYTES_readLittle<std::uint32_t>(chunk.data()) & AV::kSoundTagMask) != AV::kSoundTag)
                m_packets.push_back(chunk);
            rest = rest.subspan(chunk.size());
        }
    }
    // The packets are views into this memory, so it has to stay until the film goes.
    ~TitleFilm() { MEM_free(m_file.data); }
    // A copy would free the same memory a second time.
    TitleFilm(const TitleFilm&) = delete;
    TitleFilm& operator=(const TitleFilm&) = delete;

    std::span<const std::byte> next() override { return m_packets[m_next++ % m_packets.size()]; }
    // Nothing to do, as the packets belong to the loaded file.
    void release(std::span<const std::byte>) override {}
    int framesInFlight() const override { return 1; }

private:
    const LoadedFile m_file;
    std::vector<std::span<const std::byte>> m_packets;
    std::size_t m_next = 0;
};

} // namespace

HOT_PATH("film: a frame of 640 x 480 decoded", at_most(1.5, "ms"))
{
    TitleFilm film;
    AV::CODEC codec;
    codec.Reset(&film);
    for (auto _ : state)
        codec.ReleaseFrame(codec.Decode(codec.GetDecodedCount()));
}

HOT_PATH("film: a frame of 640 x 480 converted to 32 bits", at_most(0.3, "ms"))
{
    TitleFilm film;
    AV::CODEC codec;
    codec.Reset(&film);
    const AV::FRAME* const frame = codec.Decode(0);
    // One frame of four bytes per pixel, so a row takes 640 * 4 = 2,560 bytes, the pitch given
    // below.
    std::vector<std::uint32_t> pixels(640 * 480);
    for (auto _ : state)
        AV::ConvertFrame(*frame, pixels.data(), 640 * 4, AV::PixelKind::argb8888);
}
