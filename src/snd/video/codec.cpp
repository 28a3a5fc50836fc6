/*
 * Decodes the packets of a film into frames of one luma and two half-size chroma planes. Decode
 * picks a packet, skipping some when it is late, takes a free frame from a pool and lets a
 * PacketDecoder fill it block by block, either from coded coefficients or by copying from the
 * reference frame. Frames are counted by their users: the caller holds one count until
 * ReleaseFrame, and the codec holds another on the reference. Reset must supply a packet source
 * before the first Decode.
 */
#include "snd/video/codec.h"

#include "system/byte_order.h"
#include "system/print.h"

namespace AV
{
namespace
{

// Reads 16-bit little-endian words, each from its highest bit on. Behind the end come zeros.
class BitReader
{
public:
    explicit BitReader(std::span<const std::byte> data) : m_data(data) {}

    std::uint32_t peek(int count) // 1 to 16 bits
    {
        // The unread bits stand at the top of m_bits. With 5 left, the new word is shifted by 11
        // and joins directly below them. One more word gives at most 31 bits, so nothing is lost.
        while (m_count < 16)
        {
            const bool isThere = m_next + 2 <= m_data.size();
            const std::uint32_t word = isThere ? BYTES_readLittle<std::uint16_t>(&m_data[m_next]) : 0;
            // This counts on behind the end too, which is how hasOverrun notices: two words of
            // zeros are tolerated there, as the reader loads ahead, and the third is reported.
            m_next += 2;
            m_bits |= word << (16 - m_count);
            m_count += 16;
        }
        return m_bits >> (32 - count);
    }
    void skip(int count)
    {
        m_bits <<= count;
        m_count -= count;
    }
    std::uint32_t take(int count)
    {
        const std::uint32_t bits = peek(count);
        skip(count);
        return bits;
    }
    // Bits that were taken beyond the end mean a damaged packet.
    bool hasOverrun() const { return m_next > m_data.size() + 4; }

private:
    std::span<const std::byte> m_data;
    std::size_t m_next = 0;
    std::uint32_t m_bits = 0;
    int m_count = 0;
};

// Finds a run-level code by the next 16 bits.
class CodeTable
{
public:
    CodeTable()
    {
        for (const RunLevelCode& code : kRunLevelCodes)
            add(code);
        // Level 0 marks the end of a block. The escape has the same run as an unknown code but a
        // length above 0, which tells the two apart.
        add({kEndOfBlock, kEndOfBlockBits, 0, 0});
        add({kEscape, kEscapeBits, kEscaped, 0});
    }
    const RunLevelCode& find(std::uint32_t bits) const
    {
        // A short code is found by its upper 10 bits, a long one by its lower 9, as the seven
        // above them are zero.
        return bits < kLongCodes ? m_long[bits] : m_short[bits >> kShortShift];
    }
    static constexpr std::uint8_t kEscaped = 255; // a run; that of an unknown code is this, without bits

private:
    void add(const RunLevelCode& code)
    {
        // A code fills every entry that begins with its bits, so one lookup finds it whatever
        // follows. The three bits 011 would cover 8192 values from 24576 on, which are 128 entries
        // of m_short from 384 on.
        const std::uint32_t first = std::uint32_t(code.code) << (16 - code.bits),
                            count = 1u << (16 - code.bits);
        if (first < kLongCodes)
            std::fill_n(m_long.begin() + first, count, code);
        else
            std::fill_n(m_short.begin() + (first >> kShortShift), count >> kShortShift, code);
    }
    // All codes that begin with seven zeros have up to 16 bits, all others up to 10.
    static constexpr std::uint32_t kLongCodes = 1 << 9;
    static constexpr int kShortShift = 6;
    std::array<RunLevelCode, kLongCodes> m_long = filled<kLongCodes>();
    std::array<RunLevelCode, 1 << 10> m_short = filled<1 << 10>();

    template<std::size_t size>
    static std::array<RunLevelCode, size> filled()
    {
        std::array<RunLevelCode, size> codes;
        codes.fill({0, 0, kEscaped, 0});
        return codes;
    }
};

// 16.16 fixed point. Damaged packets may overflow it, which must do no harm.
using Fixed = std::uint32_t;

Fixed times(Fixed value, std::int64_t factor)
{
    // The product needs 64 bits. Adding 32768, one half, rounds to the nearest: a factor of 46341
    // stands for 0.7071.
    return Fixed((std::int32_t(value) * factor + 32768) >> 16);
}

// The inverse cosine transform of eight values; the results are `stride` apart.
void transformRow(const Fixed* x, Fixed* y, std::size_t stride)
{
    // Sums wrap around without harm because Fixed is unsigned. If only x[0] is set, all eight
    // results equal it, so the transform itself does not scale.
    const Fixed f = x[1] + x[7], g = x[3] + x[5], a = x[1] - x[7], c = x[5] - x[3];
    const Fixed h = times(x[2] - x[6], 46341), turn = times(a + c, 25080);
    const Fixed sum = x[0] + x[4], difference = x[0] - x[4], o = h + x[2] + x[6];
    const Fixed p = times(a, 85627) - turn, q = times(f - g, 46341), r = turn + times(c, 35468);
    y[0 * stride] = sum + o + g + f + p;
    y[1 * stride] = p + q + difference + h;
    y[2 * stride] = q + r + difference - h;
    y[3 * stride] = r + sum - o;
    y[4 * stride] = sum - o - r;
    y[5 * stride] = difference - h - q - r;
    y[6 * stride] = difference + h - p - q;
    y[7 * stride] = sum + o - g - f - p;
}

std::uint8_t toSample(int value)
{
    return std::uint8_t(std::clamp(value + 128, 0, 255));
}

// A plane of a frame.
struct Plane
{
    // The rows lie directly behind one another, so the width is also the step from row to row.
    std::uint8_t* samples;
    int width, height;

    std::uint8_t* at(int x, int y) const { return samples + std::ptrdiff_t(y) * width + x; }
};

struct Vector
{
    int x = 0, y = 0;
};

// Decodes one packet into one frame and is then done with. The packet must be at least as long as
// its head, and its memory must stay until run returns. All read methods share one bit position,
// so they must be called in the order in which the packet was written.
class PacketDecoder
{
public:
    PacketDecoder(std::span<const std::byte> packet, const VideoPacket& head, const FRAME* reference,
                  FRAME& frame)
        : m_bits(packet.subspan(sizeof head)), m_factors(VIDEO_dequantisers(head.quantiser)),
          m_reference(reference), m_frame(frame)
    {
    }
    // False if the packet is damaged.
    bool run();

private:
    void readMacroblock(int x, int y);
    int readSmallValue();
    bool readCoefficients();
    void readCodedBlock(Plane plane, int x, int y);
    void copyBlock(Plane plane, const std::uint8_t* reference, int x, int y, Vector motion);

    BitReader m_bits;
    const std::array<std::int32_t, 64> m_factors;
    const FRAME* const m_reference; // null for a key frame
    FRAME& m_frame;
    std::array<Fixed, 64> m_coefficients{};
    std::uint8_t m_rowsUsed = 0; // a bit for each row of coefficients that is not 0
    bool m_isDamaged = false;
};

bool PacketDecoder::run()
{
    // The frame's sides are multiples of a macroblock (see CODEC::begin), so no block reaches over
    // the edge. Checking after each macroblock ends a damaged packet early.
    for (int y = 0; y < m_frame.height; y += kMacroblock)
        for (int x = 0; x < m_frame.width; x += kMacroblock)
        {
            readMacroblock(x, y);
            if (m_isDamaged || m_bits.hasOverrun())
                return false;
        }
    return true;
}

// "0" is 0; behind a "1" five bits stand for -16 to -1 and 1 to 16.
int PacketDecoder::readSmallValue()
{
    if (!m_bits.take(1))
        return 0;
    const int bits = int(m_bits.take(5));
    // 0 gives 1, 15 gives 16, 16 gives -16 and 31 gives -1; 0 itself needs no code here.
    return bits < 16 ? bits + 1 : bits - 32;
}

void PacketDecoder::readMacroblock(int x, int y)
{
    constexpr int kAll = (1 << kBlocks) - 1;
    int predicted = 0;
    Vector motion;
    if (m_reference)
    {
        // A leading 1 means that all blocks are copied, 01 that a mask follows, and 00 that all
        // are coded and there is no motion vector. A key frame has no such bits, and all its
        // blocks are coded.
        const std::uint32_t mode = m_bits.peek(2);
        if (mode >= 0b10)
        {
            m_bits.skip(1);
            predicted = kAll;
        }
        else if (mode == 0b01)
            predicted = int(m_bits.take(8)) & kAll;
        else
            m_bits.skip(2);
        if (mode)
        {
            motion.x = readSmallValue();
            motion.y = readSmallValue();
        }
    }
    for (int block = 0; block < kBlocks; ++block)
    {
        const bool isLuma = block < 4;
        // Blocks 0 to 3 are the quarters of the luma square, row by row; each one after them is a
        // whole chroma block of its own plane.
        const int number = isLuma ? 0 : block - 3, half = isLuma ? 0 : 1;
        const Plane plane{m_frame.plane(number), m_frame.width >> half, m_frame.height >> half};
        const int left = (x >> half) + (isLuma ? block % 2 * kBlock : 0),
                  top = (y >> half) + (isLuma ? block / 2 * kBlock : 0);
        if (predicted >> block & 1)
            copyBlock(plane, m_reference->plane(number), left, top, {motion.x >> half, motion.y >> half});
        else
            readCodedBlock(plane, left, top);
    }
}

void PacketDecoder::copyBlock(Plane plane, const std::uint8_t* reference, int x, int y, Vector motion)
{
    // The change of brightness is read for each copied block, even if it is 0, and lies between
    // -32 and 32 in steps of two.
    const int change = 2 * readSmallValue();
    // Only in a damaged packet can a motion vector point out of the frame.
    const int fromX = std::clamp(x + motion.x, 0, plane.width - kBlock),
              fromY = std::clamp(y + motion.y, 0, plane.height - kBlock);
    const std::uint8_t* from = reference + std::ptrdiff_t(fromY) * plane.width + fromX;
    for (int row = 0; row < kBlock; ++row, from += plane.width)
    {
        std::uint8_t* const to = plane.at(x, y + row);
        if (change == 0)
            std::memcpy(to, from, kBlock);
        else
            for (int i = 0; i < kBlock; ++i)
                to[i] = std::uint8_t(std::clamp(from[i] + change, 0, 255));
    }
}

// Returns whether there are any besides the constant one.
bool PacketDecoder::readCoefficients()
{
    static const CodeTable kCodes;
    bool hasAny = false;
    // Position 0 is the constant one, which readCodedBlock reads itself. Each code skips a run of
    // zeros and sets one value: from position 1, run 2 sets position 3, and the next code starts
    // at 4. As the position always grows, damaged data cannot keep the loop going.
    for (std::size_t position = 1;; ++position)
    {
        const RunLevelCode& code = kCodes.find(m_bits.peek(16));
        m_bits.skip(code.bits);
        int run = code.run, level = code.level;
        if (run == CodeTable::kEscaped)
        {
            m_isDamaged |= code.bits == 0;
            // An escaped pair carries its own sign: the level is in the upper bits, and the shift
            // keeps it negative.
            const auto escaped = std::int16_t(m_bits.take(kEscapedLevelBits + kEscapedRunBits));
            level = escaped >> kEscapedRunBits;
            run = escaped & ((1 << kEscapedRunBits) - 1);
        }
        else if (level == 0)
            return hasAny; // the end of the block
        else if (m_bits.take(1))
            level = -level;
        position += std::size_t(run);
        if (position >= kScan.size() || m_isDamaged)
        {
            m_isDamaged = true;
            return hasAny;
        }
        const std::size_t i = kScan[position];
        m_coefficients[i] = Fixed(std::int64_t(level) * m_factors[i]);
        // Rows have eight values, so index 10 sets bit 1.
        m_rowsUsed |= std::uint8_t(1 << i / 8);
        hasAny = true;
    }
}

void PacketDecoder::readCodedBlock(Plane plane, int x, int y)
{
    const int constant = std::int8_t(m_bits.take(8));
    m_rowsUsed = 1;
    if (!readCoefficients())
    {
        // Without other coefficients the transform would give the constant everywhere, so the
        // block is filled at once: 5 becomes 133.
        for (int row = 0; row < kBlock; ++row)
            std::memset(plane.at(x, y + row), toSample(constant), kBlock);
        return;
    }
    m_coefficients[0] = Fixed(constant) << 16;
    std::array<Fixed, 64> columns{};
    // The results of a row are written as a column, so the second pass can again work on rows.
    // Rows without coefficients are skipped, as their columns are already zero.
    for (std::size_t row = 0; row < kBlock; ++row)
        if (m_rowsUsed >> row & 1)
            transformRow(&m_coefficients[row * kBlock], &columns[row], kBlock);
    // readCoefficients stores only what the packet names, so the next block must find zeros here.
    m_coefficients = {};
    for (std::size_t row = 0; row < kBlock; ++row)
    {
        std::array<Fixed, kBlock> values;
        transformRow(&columns[row * kBlock], values.data(), 1);
        std::transform(values.begin(), values.end(), plane.at(x, y + int(row)),
                       [](Fixed value) { return toSample(std::int32_t(value) >> 16); });
    }
}

} // namespace

void CODEC::Reset(PacketSource* source)
{
    // The pool of frames stays, so frames that callers still hold remain valid.
    setReference(nullptr);
    m_source = source;
    m_packet = {};
    m_taken = 0;
}

std::span<const std::byte> CODEC::takePacket()
{
    // The same packet is returned until dropPacket, so its tag can be looked at repeatedly. An
    // empty result is not kept: the next call asks the source again.
    if (m_packet.empty())
        m_packet = m_source->next();
    return m_packet;
}

void CODEC::dropPacket()
{
    // m_taken counts skipped packets as well as decoded ones, which makes it the number of the
    // next frame.
    m_source->release(std::exchange(m_packet, {}));
    ++m_taken;
}

static VideoPacket headOf(std::span<const std::byte> packet)
{
    // What a short or empty packet lacks stays zero, so its tag is 0 when there is no packet.
    VideoPacket head{};
    if (!packet.empty())
        std::memcpy(&head, packet.data(), std::min(packet.size(), sizeof head));
    return head;
}

// The first packet tells the size and the speed of the film.
bool CODEC::begin(const VideoPacket& packet)
{
    if (packet.width == 0 || packet.height == 0 || packet.width % kMacroblock ||
        packet.height % kMacroblock || packet.duration == 0)
    {
        PRINT_message("CODEC::Decode - a film of %d x %d pixels is refused\n", packet.width, packet.height);
        return false;
    }
    m_width = packet.width;
    m_height = packet.height;
    // The duration is in 1/65536 ms: 2621440 is 40 ms and gives 25 frames per second.
    m_frameRate = 1000 * 65536.0f / float(packet.duration);
    const int count = m_source->framesInFlight() + 2; // the reference, and the one that is being decoded
    for (int i = 0; i < count; ++i)
    {
        auto frame = std::make_unique<FRAME>();
        frame->width = m_width;
        frame->height = m_height;
        frame->samples.resize(frame->lumaSize() * 3 / 2);
        m_frames.push_back(std::move(frame));
    }
    return true;
}

FRAME* CODEC::takeFrame()
{
    for (const std::unique_ptr<FRAME>& frame : m_frames)
        if (frame->users == 0)
        {
            // This first count belongs to the caller of Decode.
            frame->users = 1;
            return frame.get();
        }
    ERROR_report("CODEC::Decode - out of frames, did you call CODEC::ReleaseFrame?\n");
}

void CODEC::ReleaseFrame(FRAME* frame)
{
    if (frame)
        --frame->users;
}

void CODEC::setReference(FRAME* frame)
{
    // The new frame is counted before the old one is released, so setting the same frame again
    // never frees it.
    if (frame)
        ++frame->users;
    ReleaseFrame(std::exchange(m_reference, frame));
}

FRAME* CODEC::Decode(int target)
{
    constexpr int kMostLate = 2;
    const auto nextTag = [&] { return takePacket().empty() ? 0 : headOf(m_packet).tag; };
    // When more than two frames late, everything up to the next key frame is dropped: with 7
    // taken, this happens from target 10 on. When less late, only disposable frames go, since no
    // other frame is built on them.
    if (target > m_taken + kMostLate)
        while (nextTag() && nextTag() != kKeyFrame)
            dropPacket();
    else
        while (m_taken < target && nextTag() == kDisposableFrame)
            dropPacket();

    const std::uint32_t tag = nextTag();
    const VideoPacket head = headOf(m_packet);
    const bool isKey = tag == kKeyFrame;
    if (!tag || m_packet.size() < sizeof head || (m_frames.empty() && !begin(head)) ||
        (!isKey && !m_reference))
    {
        // Without a reference only a key frame can be decoded next.
        setReference(nullptr);
        return nullptr;
    }
    // The old reference is still in use while the new frame is filled, so the two must be
    // different frames.
    FRAME* const frame = takeFrame();
    const bool isGood = PacketDecoder(m_packet, head, isKey ? nullptr : m_reference, *frame).run();
    // Only now may the packet go back to its source, as the decoder read directly from its memory.
    dropPacket();
    if (!isGood)
        PRINT_message("CODEC::Decode - frame %d of a film is damaged\n", m_taken - 1);
    // The reference adds a second count, so the frame outlasts its release by the caller. A
    // damaged frame is also returned and kept in this way.
    if (tag != kDisposableFrame)
        setReference(frame);
    return frame;
}

} // namespace AV
