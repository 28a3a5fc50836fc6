#include "pres/replay/packed_frame.h"

#include <cmath>
#include <cstring>

namespace
{

constexpr float kPlaceScale = 4, kAngleScale = 30000;

std::int16_t packNumber(float value, float scale)
{
    return std::int16_t(std::lround(std::clamp(value * scale, float(INT16_MIN), float(INT16_MAX))));
}

using PackedWords = std::array<std::uint32_t, kPackedWords>;

std::uint16_t readShort(const std::byte* at)
{
    std::uint16_t value;
    std::memcpy(&value, at, sizeof value);
    return value;
}

void writeShort(std::byte* at, std::size_t value)
{
    const auto narrow = std::uint16_t(value);
    std::memcpy(at, &narrow, sizeof narrow);
}

constexpr int kCodesInWord = 5, kCodeBits = 3;

// How many bytes of data a code has, and what stands in the bytes above them.
struct DeltaCoding
{
    int bytes;
    std::uint32_t above;
};
constexpr std::array<DeltaCoding, 8> kCodings = {
    {{0, 0}, {1, 0}, {1, 0}, {3, 0}, {4, 0}, {1, 0xFFFFFF00}, {2, 0xFFFF0000}, {3, 0xFF000000}}};

DeltaCode codeOf(std::uint32_t difference)
{
    if (difference <= 0xFF)
        return DeltaCode::add8;
    if (difference <= 0xFFFFFF)
        return DeltaCode::add24;
    if (difference >= 0xFFFFFF00)
        return DeltaCode::subtract8;
    if (difference >= 0xFFFF0000)
        return DeltaCode::subtract16;
    return difference >= 0xFF000000 ? DeltaCode::subtract24 : DeltaCode::add32;
}

class DeltaWriter
{
public:
    explicit DeltaWriter(std::byte* data) : m_data(data) {}

    void write(DeltaCode code, std::uint32_t value = 0)
    {
        const int bytes = kCodings[std::size_t(code)].bytes;
        std::memcpy(m_data, &value, 4); // the next value overwrites what is too much
        m_data += bytes;
        m_group = m_group << kCodeBits | unsigned(code);
        if (++m_inGroup == kCodesInWord)
            flush();
    }
    // Writes the codes behind the data and returns their end.
    std::byte* finish(std::byte*& codes)
    {
        if (m_inGroup > 0)
        {
            m_group <<= kCodeBits * (kCodesInWord - m_inGroup);
            flush();
        }
        codes = m_data;
        std::memcpy(codes, m_codes.data(), m_codeWords * 2);
        return codes + m_codeWords * 2;
    }
    std::byte* data() const { return m_data; }
    void alignData(const std::byte* start) { m_data += (m_data - start) % 2; }

private:
    void flush()
    {
        m_codes[m_codeWords++] = std::uint16_t(m_group);
        m_group = 0;
        m_inGroup = 0;
    }

    std::byte* m_data;
    std::array<std::uint16_t, (kPackedWords + 4) / 5> m_codes;
    std::size_t m_codeWords = 0;
    unsigned m_group = 0;
    int m_inGroup = 0;
};

// Calls use(code) for the codes of a record until it returns false. Returns false if the codes ran out first.
template<class Use>
bool forEachCode(std::span<const std::byte> codes, Use use)
{
    for (std::size_t at = 0; at + 2 <= codes.size(); at += 2)
        for (int shift = kCodeBits * (kCodesInWord - 1); shift >= 0; shift -= kCodeBits)
            if (!use(DeltaCode(readShort(&codes[at]) >> shift & 7)))
                return true;
    return false;
}

} // namespace

PackedFrame REPLAY_packFrame(const ReplayFrameState& state)
{
    PackedFrame packed{.crowdExcited = std::uint8_t(state.crowdExcited[0] | state.crowdExcited[1] << 1),
                       .playerCounts = state.playerCounts,
                       .netContact = state.netContact,
                       .netPart = state.netPart,
                       .holderTeam = state.holder.team,
                       .holderSlot = state.holder.slot,
                       .nets = state.nets,
                       .poses = state.poses,
                       .frame = state.frame};
    for (std::size_t actor = 0; actor < state.placements.size(); ++actor)
    {
        const auto& [position, facing] = state.placements[actor];
        packed.xs[actor] = packNumber(position.x, kPlaceScale);
        packed.ys[actor] = packNumber(position.y, kPlaceScale);
        packed.zs[actor] = packNumber(position.z, kPlaceScale);
        packed.facings[actor] = packNumber(facing, kAngleScale);
    }
    const Vector3 ball = state.ballPosition;
    packed.ball = {packNumber(ball.x, kPlaceScale), packNumber(ball.y, kPlaceScale),
                   packNumber(ball.z, kPlaceScale), 0};
    const Quaternion turned = state.ballOrientation;
    packed.ballOrientation = {packNumber(turned.x, kAngleScale), packNumber(turned.y, kAngleScale),
                              packNumber(turned.z, kAngleScale), packNumber(turned.w, kAngleScale)};
    return packed;
}

ReplayFrameState REPLAY_unpackFrame(const PackedFrame& packed)
{
    ReplayFrameState state;
    state.crowdExcited = {(packed.crowdExcited & 1) != 0, (packed.crowdExcited & 2) != 0};
    state.playerCounts = packed.playerCounts;
    state.netContact = packed.netContact;
    state.netPart = packed.netPart;
    state.holder = {packed.holderTeam, packed.holderSlot};
    state.nets = packed.nets;
    state.poses = packed.poses;
    state.frame = packed.frame;
    const auto place = [](std::int16_t x, std::int16_t y, std::int16_t z) {
        return Vector3{float(x), float(y), float(z)} / kPlaceScale;
    };
    for (std::size_t actor = 0; actor < state.placements.size(); ++actor)
        state.placements[actor] = {place(packed.xs[actor], packed.ys[actor], packed.zs[actor]),
                                   float(packed.facings[actor]) / kAngleScale};
    state.ballPosition = place(packed.ball[0], packed.ball[1], packed.ball[2]);
    const auto part = [&](std::size_t i) { return float(packed.ballOrientation[i]) / kAngleScale; };
    state.ballOrientation = {part(0), part(1), part(2), part(3)};
    return state;
}

std::size_t REPLAY_encodeDelta(const PackedFrame& older, const PackedFrame& newer, std::span<std::byte> room)
{
    constexpr std::size_t kShortestRun = 4, kLongestRun = 255;
    const auto from = std::bit_cast<PackedWords>(older), to = std::bit_cast<PackedWords>(newer);
    std::byte* const start = room.data() + kDeltaHeaderBytes;
    DeltaWriter writer(start);
    for (std::size_t word = 0; word < kPackedWords;)
    {
        if (from[word] != to[word])
        {
            const std::uint32_t difference = to[word] - from[word];
            writer.write(codeOf(difference), difference);
            ++word;
            continue;
        }
        std::size_t run = 1;
        while (run < kLongestRun && word + run < kPackedWords && from[word + run] == to[word + run])
            ++run;
        if (run >= kShortestRun)
            writer.write(DeltaCode::sameRun, std::uint32_t(run));
        else
            for (std::size_t i = 0; i < run; ++i)
                writer.write(DeltaCode::same);
        word += run;
    }
    writer.alignData(start);
    std::byte* codes;
    const std::byte* const end = writer.finish(codes);
    const std::size_t size =
        (std::size_t(end - room.data()) + kDeltaTrailerBytes + 3) / 4 * 4; // a multiple of 4
    writeShort(room.data(), size);
    writeShort(room.data() + 2, std::size_t(codes - start));
    writeShort(room.data() + size - kDeltaTrailerBytes, size);
    return size;
}

void REPLAY_applyDelta(std::span<const std::byte> record, PackedFrame& frame, DeltaDirection direction)
{
    auto words = std::bit_cast<PackedWords>(frame);
    const std::size_t codes = kDeltaHeaderBytes + readShort(&record[2]);
    const std::byte* data = &record[kDeltaHeaderBytes];
    std::size_t word = 0;
    forEachCode(record.subspan(codes, record.size() - codes - kDeltaTrailerBytes),
                [&](DeltaCode code)
                {
                    const DeltaCoding coding = kCodings[std::size_t(code)];
                    std::uint32_t value = coding.above;
                    std::memcpy(&value, data, std::size_t(coding.bytes));
                    data += coding.bytes;
                    if (code == DeltaCode::same)
                        ++word;
                    else if (code == DeltaCode::sameRun)
                        word += value;
                    else
                        words[word++] += direction == DeltaDirection::forward ? value : -value;
                    return word < kPackedWords;
                });
    frame = std::bit_cast<PackedFrame>(words);
}

std::size_t REPLAY_checkDelta(std::span<const std::byte> bytes)
{
    constexpr std::size_t kShortest = kDeltaHeaderBytes + 2 + kDeltaTrailerBytes;
    if (bytes.size() < kShortest)
        return 0;
    const std::size_t size = readShort(bytes.data()), codes = kDeltaHeaderBytes + readShort(&bytes[2]);
    if (size < kShortest || size > bytes.size() || size % 4 != 0 || codes + kDeltaTrailerBytes > size ||
        readShort(&bytes[size - kDeltaTrailerBytes]) != size)
        return 0;
    std::size_t word = 0, data = kDeltaHeaderBytes;
    bool sound = true;
    const bool complete = forEachCode(bytes.subspan(codes, size - codes - kDeltaTrailerBytes),
                                      [&](DeltaCode code)
                                      {
                                          const std::size_t at = data;
                                          data += std::size_t(kCodings[std::size_t(code)].bytes);
                                          sound = data <= codes;
                                          if (sound)
                                              word += code == DeltaCode::sameRun ? std::size_t(bytes[at]) : 1;
                                          return sound && word < kPackedWords;
                                      });
    return complete && sound && word == kPackedWords ? size : 0;
}
