#include "platform/sound_file.h"

#include <sndfile.h>

struct SoundFile::Handle
{
    SF_INFO info{};
    SNDFILE* file = nullptr;

    ~Handle()
    {
        if (file)
            sf_close(file);
    }
};

SoundFile::SoundFile(std::unique_ptr<Handle> handle) : m_handle(std::move(handle)) {}
SoundFile::~SoundFile() = default;

std::unique_ptr<SoundFile> SoundFile::open(const std::string& path)
{
    auto handle = std::make_unique<Handle>();
    handle->file = sf_open(path.c_str(), SFM_READ, &handle->info);
    // A limit that no valid file reaches. Whoever reduces the rate needs memory in proportion to it, which a
    // damaged file could exhaust.
    constexpr int kHighestRate = 1'000'000;
    if (!handle->file || handle->info.channels < 1 || handle->info.samplerate < 1 ||
        handle->info.samplerate > kHighestRate)
        return nullptr;
    return std::unique_ptr<SoundFile>(new SoundFile(std::move(handle)));
}

int SoundFile::rate() const
{
    return m_handle->info.samplerate;
}

int SoundFile::channels() const
{
    return m_handle->info.channels;
}

std::size_t SoundFile::read(std::span<float> samples)
{
    const auto frames = sf_count_t(samples.size()) / channels();
    return std::size_t(std::max<sf_count_t>(sf_readf_float(m_handle->file, samples.data(), frames), 0));
}
