#include "platform/loudspeaker.h"

#include "platform/clock.h"

#include <SDL.h>

namespace
{

class SystemLoudspeaker : public Loudspeaker
{
public:
    SystemLoudspeaker(SDL_AudioDeviceID device, int channels) : m_device(device), m_frame(channels * 2)
    {
        SDL_PauseAudioDevice(m_device, 0);
    }
    ~SystemLoudspeaker() override { SDL_CloseAudioDevice(m_device); }

    std::uint64_t position() override
    {
        return m_written - SDL_GetQueuedAudioSize(m_device) / unsigned(m_frame);
    }
    void write(std::span<const std::int16_t> samples) override
    {
        SDL_QueueAudio(m_device, samples.data(), std::uint32_t(samples.size_bytes()));
        m_written += samples.size_bytes() / unsigned(m_frame);
    }
    bool isLost() const override { return SDL_GetAudioDeviceStatus(m_device) == SDL_AUDIO_STOPPED; }

private:
    const SDL_AudioDeviceID m_device;
    const int m_frame; // bytes
    std::uint64_t m_written = 0;
};

// Stands in for a sound card: it plays nothing, but takes frames at the pace of the clock.
class SilentLoudspeaker : public Loudspeaker
{
public:
    SilentLoudspeaker(int rate, int channels)
        : m_rate(unsigned(rate)), m_channels(unsigned(channels)), m_begin(PLATFORM_nanoseconds())
    {
    }

    std::uint64_t position() override
    {
        const std::uint64_t clock = (PLATFORM_nanoseconds() - m_begin) * m_rate / 1'000'000'000;
        m_heard = std::min(m_heard + (clock - std::exchange(m_clock, clock)), m_written);
        return m_heard;
    }
    void write(std::span<const std::int16_t> samples) override { m_written += samples.size() / m_channels; }

private:
    const std::uint64_t m_rate, m_channels, m_begin;
    std::uint64_t m_clock = 0, m_heard = 0, m_written = 0; // frames
};

struct WavHeader
{
    char riff[4] = {'R', 'I', 'F', 'F'};
    std::uint32_t size = 0;
    char wave[8] = {'W', 'A', 'V', 'E', 'f', 'm', 't', ' '};
    std::uint32_t formatSize = 16;
    std::uint16_t format = 1, channels = 0;
    std::uint32_t rate = 0, bytesPerSecond = 0;
    std::uint16_t frameSize = 0, bits = 16;
    char data[4] = {'d', 'a', 't', 'a'};
    std::uint32_t dataSize = 0;
};
static_assert(sizeof(WavHeader) == 44);

class FileLoudspeaker : public Loudspeaker
{
public:
    FileLoudspeaker(std::FILE* file, int rate, int channels) : m_file(file)
    {
        m_header.channels = std::uint16_t(channels);
        m_header.frameSize = std::uint16_t(channels * 2);
        m_header.rate = std::uint32_t(rate);
        m_header.bytesPerSecond = m_header.rate * m_header.frameSize;
        std::fwrite(&m_header, sizeof m_header, 1, m_file);
    }
    ~FileLoudspeaker() override
    {
        m_header.size = m_header.dataSize + sizeof m_header - 8;
        std::rewind(m_file);
        std::fwrite(&m_header, sizeof m_header, 1, m_file);
        std::fclose(m_file);
    }
    std::uint64_t position() override { return m_header.dataSize / m_header.frameSize; }
    void write(std::span<const std::int16_t> samples) override
    {
        m_header.dataSize += std::uint32_t(samples.size_bytes());
        std::fwrite(samples.data(), samples.size_bytes(), 1, m_file);
    }
    bool hasClock() const override { return false; }

private:
    std::FILE* const m_file;
    WavHeader m_header;
};

} // namespace

// Replaces ALSA's error handler, which would print ten lines on a machine without a sound card. Whoever opens
// a loudspeaker reports the failure in one line.
static void ignore(const char*, int, const char*, int, const char*, ...) {}
static void silenceExplanations()
{
    if (void* const library = SDL_LoadObject("libasound.so.2"))
        if (void* const setHandler = SDL_LoadFunction(library, "snd_lib_error_set_handler"))
            reinterpret_cast<int (*)(decltype(&ignore))>(setHandler)(ignore);
}

// Starts only SDL's audio part: window and pads start theirs separately.
static bool startAudio()
{
    static const bool started = []
    {
        silenceExplanations();
        SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1"); // the program can be interrupted at any time
        return SDL_InitSubSystem(SDL_INIT_AUDIO) == 0;
    }();
    return started;
}

std::unique_ptr<Loudspeaker> LOUDSPEAKER_open(int rate, int channels)
{
    if (!startAudio())
        return nullptr;
    SDL_AudioSpec wanted{};
    wanted.freq = rate;
    wanted.format = AUDIO_S16LSB;
    wanted.channels = std::uint8_t(channels);
    wanted.samples = 512;
    const SDL_AudioDeviceID device = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
    if (device == 0)
        return nullptr;
    return std::make_unique<SystemLoudspeaker>(device, channels);
}

int LOUDSPEAKER_channels()
{
    SDL_AudioSpec own{};
    if (!startAudio() || SDL_GetDefaultAudioInfo(nullptr, &own, 0) != 0 || own.channels == 0)
        return 2;
    return own.channels;
}

std::unique_ptr<Loudspeaker> LOUDSPEAKER_silent(int rate, int channels)
{
    return std::make_unique<SilentLoudspeaker>(rate, channels);
}

std::unique_ptr<Loudspeaker> LOUDSPEAKER_file(const std::string& path, int rate, int channels)
{
    std::FILE* const file = std::fopen(path.c_str(), "wb");
    if (!file)
        return nullptr;
    return std::make_unique<FileLoudspeaker>(file, rate, channels);
}

void LOUDSPEAKER_hurry()
{
    SDL_SetThreadPriority(SDL_THREAD_PRIORITY_TIME_CRITICAL);
}

void LOUDSPEAKER_endThread()
{
    SDL_TLSCleanup();
}
