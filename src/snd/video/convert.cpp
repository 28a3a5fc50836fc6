/*
 * Converts a decoded frame of planar luma and chroma into one of the texture formats, row by row,
 * in memory that the caller provides. ConvertFrame() checks the kind and the pitch and then takes
 * one of three paths: packYuv() only interleaves the samples, RgbRow::pack() writes 32-bit pixels
 * with SSE2, and packSmall() writes dithered 16-bit pixels, doubled for some kinds. The last two
 * paths share RgbRow, which keeps the chroma of the latest even row, so rows have to be visited
 * from the top down.
 */
#include "snd/video/convert.h"

#include <array>
#include <emmintrin.h>

namespace AV
{
namespace
{

// What chroma adds to the luma of each colour.
struct ChromaTables
{
    std::array<std::int16_t, 256> blueFromU, greenFromU, greenFromV, redFromV;

    ChromaTables()
    {
        for (int i = 0; i < 256; ++i)
        {
            // A sample of 128 means no colour and adds 0. A V of 228 adds 1.402 * 100, rounded to
            // 140, to red. The extremes are about -227 and 225, so a luma sample plus an offset
            // stays far inside 16 bits.
            const auto share = [&](double factor) { return std::int16_t(std::lround(factor * (i - 128))); };
            const auto at = std::size_t(i);
            blueFromU[at] = share(1.772);
            greenFromU[at] = share(-0.3441);
            greenFromV[at] = share(-0.7141);
            redFromV[at] = share(1.402);
        }
    }
};

// Gives a row of pixels as three colours.
class RgbRow
{
public:
    // Keeps a reference, so the frame must outlive the row object.
    explicit RgbRow(const FRAME& frame)
        : m_frame(frame), m_width(std::size_t(frame.width)), m_offsets(3 * m_width)
    {
    }
    // Calls store(x, red, green, blue) for each pixel.
    template<class Store>
    void forEach(int y, Store store)
    {
        // Two rows share their chroma.
        if (y % 2 == 0)
            readChroma(y / 2);
        const std::uint8_t* const luma = m_frame.plane(0) + std::size_t(y) * m_width;
        const std::int16_t *const red = m_offsets.data(), *const green = red + m_width,
                                  *const blue = green + m_width;
        const auto add = [](std::uint8_t value, std::int16_t offset)
        { return std::uint8_t(std::clamp<std::int16_t>(std::int16_t(value + offset), 0, 255)); };
        for (std::size_t x = 0; x < m_width; ++x)
            store(x, add(luma[x], red[x]), add(luma[x], green[x]), add(luma[x], blue[x]));
    }

    // The same as 32-bit pixels. Works on eight at a time: widths are multiples of 16.
    void pack(int y, std::uint32_t* to)
    {
        // An odd row uses the offsets that the even row before it has left in m_offsets. Starting
        // at an odd row, or skipping an even one, would give the wrong colours.
        if (y % 2 == 0)
            readChroma(y / 2);
        const std::uint8_t* const luma = m_frame.plane(0) + std::size_t(y) * m_width;
        const __m128i opaque = _mm_set1_epi8(-1), zero = _mm_setzero_si128();
        for (std::size_t x = 0; x < m_width; x += 8)
        {
            // Interleaving with zero widens eight luma bytes to 16 bits, so that negative offsets
            // can be added and sums over 255 survive until they are clamped.
            const __m128i values = _mm_unpacklo_epi8(load64(luma + x), zero);
            const auto colour = [&](std::size_t number)
            {
                const __m128i offsets = load128(&m_offsets[number * m_width + x]);
                const __m128i sums = _mm_add_epi16(values, offsets);
                return _mm_packus_epi16(sums, sums); // clamps to 0..255
            };
            // Pairs of bytes first (blue with green, red with 255), then pairs of those pairs: in
            // memory each pixel becomes blue, green, red, 255. The low halves give pixels 0 to 3,
            // the high halves 4 to 7.
            const __m128i blueGreen = _mm_unpacklo_epi8(colour(2), colour(1)),
                          redAlpha = _mm_unpacklo_epi8(colour(0), opaque);
            store128(to + x, _mm_unpacklo_epi16(blueGreen, redAlpha));
            store128(to + x + 4, _mm_unpackhi_epi16(blueGreen, redAlpha));
        }
    }

private:
    static __m128i load64(const void* from) { return _mm_loadl_epi64(static_cast<const __m128i*>(from)); }
    static __m128i load128(const void* from) { return _mm_loadu_si128(static_cast<const __m128i*>(from)); }
    static void store128(void* to, __m128i value) { _mm_storeu_si128(static_cast<__m128i*>(to), value); }

    void readChroma(int row)
    {
        static const ChromaTables kTables;
        const std::size_t begin = std::size_t(row) * m_width / 2;
        const std::uint8_t *const u = m_frame.plane(1) + begin, *const v = m_frame.plane(2) + begin;
        std::int16_t *const red = m_offsets.data(), *const green = red + m_width,
                            *const blue = green + m_width;
        for (std::size_t x = 0; x < m_width; x += 2)
        {
            // One chroma sample covers two pixels, so each offset is stored twice and the callers
            // can index by pixel.
            const std::size_t i = u[x / 2], k = v[x / 2];
            red[x] = red[x + 1] = kTables.redFromV[k];
            green[x] = green[x + 1] = std::int16_t(kTables.greenFromU[i] + kTables.greenFromV[k]);
            blue[x] = blue[x + 1] = kTables.blueFromU[i];
        }
    }

    const FRAME& m_frame;
    // Must be declared before m_offsets, whose size the constructor computes from it.
    const std::size_t m_width;
    std::vector<std::int16_t> m_offsets; // red, green, blue
};

std::byte* rowAt(void* destination, std::size_t pitch, std::size_t row)
{
    return static_cast<std::byte*>(destination) + row * pitch;
}

void packYuv(const FRAME& frame, void* destination, std::size_t pitch)
{
    for (std::size_t y = 0; y < std::size_t(frame.height); ++y)
    {
        // Evaluated from the left: y / 2 is cut to a whole row first, then multiplied by the
        // chroma width. Row 3 of a frame 16 wide starts at 1 * 16 / 2 = 8, the same as row 2.
        const std::size_t width = std::size_t(frame.width), chroma = y / 2 * width / 2;
        auto* to = reinterpret_cast<std::uint8_t*>(rowAt(destination, pitch, y));
        for (std::size_t x = 0; x < width; x += 2)
        {
            *to++ = frame.plane(0)[y * width + x];
            *to++ = frame.plane(1)[chroma + x / 2];
            *to++ = frame.plane(0)[y * width + x + 1];
            *to++ = frame.plane(2)[chroma + x / 2];
        }
    }
}

// Cuts a colour to fewer bits. The offset alternates between neighbours, so that a smooth area shows no
// steps.
std::uint16_t packColour(std::size_t x, std::size_t y, int red, int green, int blue, bool has565)
{
    const int dither = (x + y) % 2 ? 4 : 0;
    // Half a step is added at every other pixel: 4 for 5 bits, 2 for 6 bits. A value of 100
    // becomes 12 or 13 in 5 bits, which stand for 96 and 104 and average to 100 again. Without the
    // limit of 255, a bright value would spill into the neighbouring field.
    const auto cut = [&](int value, int bits)
    { return std::min(value + (dither >> (bits - 5)), 255) >> (8 - bits); };
    return has565 ? std::uint16_t(cut(red, 5) << 11 | cut(green, 6) << 5 | cut(blue, 5))
                  : std::uint16_t(0x8000 | cut(red, 5) << 10 | cut(green, 5) << 5 | cut(blue, 5));
}

struct Colour
{
    int red, green, blue;
};

Colour mean(Colour a, Colour b)
{
    return {(a.red + b.red) / 2, (a.green + b.green) / 2, (a.blue + b.blue) / 2};
}

void packSmall(const FRAME& frame, void* destination, std::size_t pitch, PixelKind kind)
{
    const bool has565 =
        kind == PixelKind::rgb565 || kind == PixelKind::wideRgb565 || kind == PixelKind::largeRgb565;
    const bool isLarge = kind == PixelKind::largeArgb1555 || kind == PixelKind::largeRgb565;
    const bool isWide = kind == PixelKind::wideArgb1555 || kind == PixelKind::wideRgb565;
    const std::size_t width = std::size_t(frame.width);
    RgbRow row(frame);
    // For the large kinds the frame's pixels go to the even places and the means to the odd ones.
    // `before` holds the previous row, already widened.
    std::vector<Colour> colours(isLarge ? 2 * width : width), before;
    const auto write = [&](std::size_t y, const std::vector<Colour>& line)
    {
        auto* const to = reinterpret_cast<std::uint16_t*>(rowAt(destination, pitch, y));
        for (std::size_t x = 0; x < line.size(); ++x)
        {
            const std::uint16_t pixel = packColour(x, y, line[x].red, line[x].green, line[x].blue, has565);
            if (isWide)
                to[2 * x] = to[2 * x + 1] = pixel;
            else
                to[x] = pixel;
        }
    };
    const std::size_t step = isLarge ? 2 : 1;
    for (int y = 0; y < frame.height; ++y)
    {
        row.forEach(y,
                    [&](std::size_t x, std::uint8_t red, std::uint8_t green, std::uint8_t blue) {
                        colours[x * step] = {red, green, blue};
                    });
        const std::size_t at = std::size_t(y) * step;
        if (isLarge)
        {
            // The last place has no right neighbour. With a width of 16, x = 31 takes the lesser
            // of 32 and 30, so it becomes a copy of pixel 30.
            for (std::size_t x = 1; x < colours.size(); x += 2)
                colours[x] = mean(colours[x - 1], colours[std::min(x + 1, colours.size() - 2)]);
            if (y > 0)
            {
                // The row in between can only be written once the next one is known. At y = 1 this
                // turns the saved row 0 into the mean of both and writes it as row 1, before row 2
                // follows below.
                std::ranges::transform(before, colours, before.begin(), mean);
                write(at - 1, before);
            }
            before = colours;
        }
        write(at, colours);
        // Nothing comes after the last row, so it is repeated to fill the doubled height.
        if (isLarge && y + 1 == frame.height)
            write(at + 1, colours);
    }
}

} // namespace

ConvertResult ConvertFrame(const FRAME& frame, void* destination, std::size_t pitch, PixelKind kind)
{
    if (kind < PixelKind::yuv || kind >= PixelKind::count)
        return ConvertResult::unknownKind;
    // Bytes for each pixel of the frame, not of the destination: wide and large kinds write two
    // 16-bit pixels for one. A frame 320 wide needs a pitch of 640 as rgb565 and of 1280 as
    // wideRgb565. The comparison relies on the order of PixelKind. Only the pitch can be checked;
    // the caller must provide as many rows as the frame has, or twice that for the large kinds.
    const std::size_t bytes = kind == PixelKind::argb8888 || kind >= PixelKind::wideArgb1555 ? 4 : 2;
    if (pitch < std::size_t(frame.width) * bytes)
        return ConvertResult::tooNarrow;
    if (kind == PixelKind::yuv)
        packYuv(frame, destination, pitch);
    else if (kind != PixelKind::argb8888)
        packSmall(frame, destination, pitch, kind);
    else
    {
        RgbRow row(frame);
        for (int y = 0; y < frame.height; ++y)
            row.pack(y, reinterpret_cast<std::uint32_t*>(rowAt(destination, pitch, std::size_t(y))));
    }
    return ConvertResult::ok;
}

} // namespace AV
