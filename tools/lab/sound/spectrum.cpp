#include "lab/sound/spectrum.h"

#include "lab/lab.h"

#include <complex>

namespace Lab
{

using Complex = std::complex<double>;

static void transform(std::span<Complex> values)
{
    const std::size_t size = values.size();
    for (std::size_t i = 1, j = 0; i < size; ++i) // bits in reverse order
    {
        std::size_t bit = size >> 1;
        for (; j & bit; bit >>= 1)
            j ^= bit;
        j ^= bit;
        if (i < j)
            std::swap(values[i], values[j]);
    }
    for (std::size_t length = 2; length <= size; length *= 2)
    {
        const Complex turn = std::polar(1.0, -2 * M_PI / double(length));
        for (std::size_t begin = 0; begin < size; begin += length)
        {
            Complex factor = 1;
            for (std::size_t i = begin; i < begin + length / 2; ++i, factor *= turn)
            {
                const Complex odd = values[i + length / 2] * factor;
                values[i + length / 2] = values[i] - odd;
                values[i] += odd;
            }
        }
    }
}

std::vector<float> spectrum(std::span<const float> samples)
{
    constexpr double kWindow[] = {0.35875, 0.48829, 0.14128, 0.01168};
    std::vector<Complex> values(samples.size());
    for (std::size_t i = 0; i < values.size(); ++i)
    {
        const double turn = 2 * M_PI * double(i) / double(values.size());
        values[i] = samples[i] * (kWindow[0] - kWindow[1] * std::cos(turn) + kWindow[2] * std::cos(2 * turn) -
                                  kWindow[3] * std::cos(3 * turn));
    }
    transform(values);
    std::vector<float> levels(values.size() / 2);
    const double full = 32767 * kWindow[0] * double(values.size()) / 2;
    for (std::size_t i = 0; i < levels.size(); ++i)
        levels[i] = float(20 * std::log10(std::abs(values[i]) / full + 1e-9));
    return levels;
}

} // namespace Lab
