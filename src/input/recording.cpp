#include "input/recording.h"

#include "file/files.h"
#include "input/input_system.h"
#include "system/byte_order.h"
#include "system/crc16.h"
#include "system/print.h"
#include "system/shutdown.h"

#include <filesystem>

static constexpr std::string_view kTag = "VornInp1";
static constexpr std::size_t kHeaderSize = kTag.size() + 4, kMaskSize = 8, kSumSize = 2;
static constexpr int kFlushEvery = 60; // frames that a crash may cost

using FrameWords = std::array<std::uint32_t, sizeof(InputFrame) / 4>;
static_assert(std::tuple_size_v<FrameWords> < 64);

// Returns the size of the frame's record at the beginning of these bytes, or 0 if it is incomplete.
static std::size_t recordSize(std::span<const std::byte> bytes)
{
    if (bytes.size() < kMaskSize)
        return 0;
    const int words = std::popcount(BYTES_readLittle<std::uint64_t>(bytes.data()));
    const std::size_t size = kMaskSize + std::size_t(words) * 4 + kSumSize;
    return size <= bytes.size() ? size : 0;
}

namespace
{

struct Recorder
{
    FileHandle* file = nullptr;
    std::uint16_t sum = kCrc16Start;
    FrameWords before{};
    int frames = 0;

    bool write(std::span<const std::byte> data)
    {
        sum = CRC16_compute(data, sum);
        return FILE_write(file, data.data(), data.size()) == data.size();
    }
    bool write(const InputFrame& frame);
};

} // namespace

static Recorder s_recorder;
static bool s_playing = false;

bool Recorder::write(const InputFrame& frame)
{
    const auto words = std::bit_cast<FrameWords>(frame);
    std::array<std::byte, kMaskSize + sizeof(FrameWords) + kSumSize> record;
    std::size_t size = kMaskSize;
    std::uint64_t mask = 0;
    for (std::size_t i = 0; i < words.size(); ++i)
        if (words[i] != before[i])
        {
            mask |= std::uint64_t(1) << i;
            BYTES_writeLittle<std::uint32_t>(&record[size], words[i]);
            size += 4;
        }
    before = words;
    BYTES_writeLittle<std::uint64_t>(record.data(), mask);
    sum = CRC16_compute({record.data(), size}, sum);
    BYTES_writeLittle<std::uint16_t>(&record[size], sum);
    size += kSumSize;
    return FILE_write(file, record.data(), size) == size && (++frames % kFlushEvery != 0 || FILE_flush(file));
}

static void closeRecord()
{
    if (s_recorder.file)
        FILE_close(std::exchange(s_recorder.file, nullptr));
}

bool RECORDING_record(const std::string& path, std::uint32_t seed)
{
    RECORDING_stop();
    std::string header(kTag);
    header.resize(kHeaderSize);
    BYTES_writeLittle<std::uint32_t>(reinterpret_cast<std::byte*>(&header[kTag.size()]), seed);
    // Relative to where the player is, as every program's files.
    s_recorder = {.file = FILE_open(std::filesystem::absolute(path).string(), FileMode::write)};
    if (!s_recorder.file || !s_recorder.write(std::as_bytes(std::span(header))))
    {
        PRINT_message("RECORDING_record - %s cannot be written\n", path.c_str());
        closeRecord();
        return false;
    }
    SHUTDOWN_add(RECORDING_stop);
    INPUTSYS_setobserver(
        [path](const InputFrame& frame)
        {
            if (!s_recorder.file || s_recorder.write(frame))
                return;
            PRINT_message("RECORDING_record - %s cannot be written any more\n", path.c_str());
            closeRecord();
        });
    return true;
}

void RECORDING_stop()
{
    closeRecord();
    INPUTSYS_setobserver(nullptr);
    SHUTDOWN_remove(RECORDING_stop);
}

std::optional<InputRecording> InputRecording::open(std::string bytes, std::string_view name)
{
    const auto refuse = [&](const char* fault)
    {
        PRINT_message("RECORDING_play - %.*s %s\n", int(name.size()), name.data(), fault);
        return std::nullopt;
    };
    if (bytes.size() < kHeaderSize || !bytes.starts_with(kTag))
        return refuse("is no recording of input");
    InputRecording recording;
    recording.m_bytes = std::move(bytes);
    const std::span<const std::byte> all = std::as_bytes(std::span(recording.m_bytes));
    recording.m_seed = BYTES_readLittle<std::uint32_t>(&all[kTag.size()]);

    std::uint16_t sum = CRC16_compute(all.first(kHeaderSize), kCrc16Start);
    std::size_t at = kHeaderSize;
    while (const std::size_t size = recordSize(all.subspan(at)))
    {
        sum = CRC16_compute(all.subspan(at, size - kSumSize), sum);
        at += size;
        if (BYTES_readLittle<std::uint16_t>(&all[at - kSumSize]) != sum)
            return refuse("is damaged");
        ++recording.m_count;
    }
    recording.m_position = kHeaderSize;
    return recording;
}

std::optional<InputFrame> InputRecording::next()
{
    const auto rest = std::as_bytes(std::span(m_bytes)).subspan(m_position);
    const std::size_t size = recordSize(rest);
    if (size == 0)
        return std::nullopt;
    m_position += size;
    auto words = std::bit_cast<FrameWords>(m_frame);
    const auto mask = BYTES_readLittle<std::uint64_t>(rest.data());
    const std::byte* at = &rest[kMaskSize];
    for (std::size_t i = 0; i < words.size(); ++i)
        if (mask >> i & 1)
        {
            words[i] = BYTES_readLittle<std::uint32_t>(at);
            at += 4;
        }
    return m_frame = std::bit_cast<InputFrame>(words);
}

std::optional<std::uint32_t> RECORDING_play(const std::string& path)
{
    auto bytes = FILE_readtext(path);
    if (!bytes)
    {
        PRINT_message("RECORDING_play - %s cannot be read\n", path.c_str());
        return std::nullopt;
    }
    auto recording = InputRecording::open(std::move(*bytes), path);
    if (!recording)
        return std::nullopt;
    const std::uint32_t seed = recording->seed();
    s_playing = true;
    INPUTSYS_setexchange(
        [recording = std::move(*recording),
         path](MachineBlock (*readOwn)()) mutable -> std::optional<InputFrame>
        {
            const MachineBlock own = readOwn();
            if (s_playing)
            {
                if (const auto frame = recording.next())
                    return frame;
                s_playing = false;
                PRINT_message("RECORDING_play - %s has ended after %zu frames\n", path.c_str(),
                              recording.frameCount());
            }
            return InputFrame{{own}};
        });
    return seed;
}

bool RECORDING_isActive()
{
    return s_recorder.file || s_playing;
}
