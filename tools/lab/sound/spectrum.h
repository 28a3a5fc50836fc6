// What frequencies a stretch of sound holds.
#pragma once

#include <span>
#include <vector>

namespace Lab
{

// A level in dB for each of size / 2 frequencies from 0 to half the rate; 0 dB is a sine of 32767. The size
// is a power of two. The window hides what lies 90 dB below a tone, and only a few steps beside it.
std::vector<float> spectrum(std::span<const float> samples);

} // namespace Lab
