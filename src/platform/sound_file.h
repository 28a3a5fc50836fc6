// Reads the player's own sound files: WAV, MP3 and whatever else the system's library supports.
#pragma once

#include <cstddef>
#include <memory>
#include <span>
#include <string>

class SoundFile
{
public:
    // Returns null if the file can't be opened or contains no sound.
    static std::unique_ptr<SoundFile> open(const std::string& path);
    ~SoundFile();
    SoundFile(const SoundFile&) = delete;
    SoundFile& operator=(const SoundFile&) = delete;

    int rate() const;
    int channels() const;
    // Reads the next frames, with samples from -1 to 1 and a frame's channels side by side. Returns the
    // number of frames, which is 0 at the end.
    std::size_t read(std::span<float> samples);

private:
    struct Handle;
    explicit SoundFile(std::unique_ptr<Handle> handle);
    std::unique_ptr<Handle> m_handle;
};
