// What the game does without: voices that a device plays in the mixer's place, and the effects bus.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace Lab
{

struct DeviceScene
{
    std::string title;
    std::vector<std::int16_t> frames; // left and right in turn, at kDeviceRate
};
inline constexpr int kDeviceRate = 48000;

// Plays the same short scene through the mixer, through preloaded and through streamed device voices; each
// without and with reverberation. Kicks from the left, ahead and the right, then a tone that rises, then a
// crowd that swings from side to side. Empty if data/audio/lab.bnk cannot be played.
std::vector<DeviceScene> playDeviceScenes();

} // namespace Lab
