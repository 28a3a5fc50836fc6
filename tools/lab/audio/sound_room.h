// The game's sound playing into memory, as fast as it is mixed. Files are waited for, so the same calls
// always give the same samples.
#pragma once

#include <cstdint>
#include <vector>

namespace Lab
{

class SoundRoom
{
public:
    SoundRoom(); // starts the game's audio; settings must have been loaded
    ~SoundRoom();
    SoundRoom(const SoundRoom&) = delete;
    SoundRoom& operator=(const SoundRoom&) = delete;

    void play(double seconds);
    void playStep(); // 1/60 s

    static constexpr int kRate = 22050;
    std::vector<std::int16_t>& frames() { return m_frames; } // all that was played, left and right in turn
    std::size_t length() const { return m_frames.size() / 2; }
    // The mean of both sides from one frame on.
    std::vector<float> heard(std::size_t begin = 0, std::size_t end = SIZE_MAX) const;

private:
    void supply();

    std::vector<std::int16_t> m_frames;
    double m_due = 0; // frames that a step still owes
};

bool saveWav(const std::vector<std::int16_t>& frames, const std::string& file, int rate = SoundRoom::kRate);

} // namespace Lab
