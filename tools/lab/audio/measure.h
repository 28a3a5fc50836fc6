// Figures by which sounds can be compared with recordings of real ones.
#pragma once

#include <span>
#include <vector>

namespace Lab
{

struct SoundFigures
{
    float centre = 0;  // Hz: the power spectrum's centroid
    float rise = 0;    // seconds from -20 to -3 dB of the loudest moment
    float length = 0;  // seconds until it is 20 dB below it again
    float level = -99; // dB below full, over all
    float peak = -99;
    float swing = 0; // dB between the soft and the loud half seconds (5th and 95th percentile)
};
SoundFigures measureSound(std::span<const float> samples, int rate);

// The pitch at which a song is sung, in Hz: the median over pieces of 0.1 s. It must lie between these two.
float pitchOf(std::span<const float> samples, int rate, float low, float high);

// The mean of the left and the right side of each frame.
std::vector<float> bothSidesOf(std::span<const std::int16_t> frames);

float levelOf(std::span<const float> samples); // dB below full

// The power between two frequencies in Hz, in no particular unit. The number of samples is a power of two.
double powerInBand(std::span<const float> samples, int rate, float low, float high);

// The samples as the ear weighs them: a difference in their level is one in loudness (LU).
std::vector<float> weighForEar(std::span<const float> samples, int rate);

} // namespace Lab
