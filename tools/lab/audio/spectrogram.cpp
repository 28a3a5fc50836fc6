/*
 * Draws a sound as a grid of coloured dots, time to the right and frequency upwards. Each column
 * takes the spectrum of the 512 samples that follow its moment, and glow turns each level into a
 * colour.
 */
#include "lab/audio/spectrogram.h"

#include "lab/sound/spectrum.h"

namespace Lab
{

static Colour glow(float decibels)
{
    // -105 dB and less becomes 0, -20 dB and more becomes 1; -62.5 dB is 0.5, where the last
    // channel is at its fullest.
    const float part = std::clamp((decibels + 105) / 85, 0.0f, 1.0f);
    const auto level = [&](float from, float to)
    { return std::uint8_t(255 * std::clamp((part - from) / (to - from), 0.0f, 1.0f)); };
    return {level(0.25f, 0.7f), level(0.5f, 1),
            std::uint8_t(part < 0.5f ? level(0, 0.5f) : 255 - level(0.5f, 0.8f))};
}

void drawSpectrogram(Board& board, const SpectrogramPlace& place, std::span<const float> samples, int rate,
                     const std::string& title)
{
    constexpr std::size_t kSize = 512;
    constexpr int kDots = 2;
    constexpr double kTopHertz = 6000; // nothing much lies above
    std::vector<float> padded(samples.begin(), samples.end());
    // The last columns may begin less than 512 samples before the end; the zeros keep their
    // windows inside the vector.
    padded.resize(padded.size() + kSize);
    const std::size_t columns = std::size_t(place.width / kDots);
    for (std::size_t column = 0; column < columns; ++column)
    {
        const std::size_t begin = samples.size() * column / columns;
        const std::vector<float> levels = spectrum(std::span(padded).subspan(begin, kSize));
        const double x = place.x + double(column) * kDots + kDots / 2.0;
        for (int row = 0; row < place.height / kDots; ++row)
        {
            const double hertz = kTopHertz * row * kDots / place.height;
            const auto bin = std::size_t(hertz * kSize / rate);
            const double y = place.y + place.height - row * kDots;
            // At a low rate the top rows lie above the last bin and repeat it.
            board.line({x, y}, {x, y - kDots}, glow(levels[std::min(bin, levels.size() - 1)]), kDots);
        }
    }
    const double seconds = double(samples.size()) / rate;
    for (int second = 1; second < seconds; ++second)
        board.line({place.x + place.width * second / seconds, double(place.y + place.height)},
                   {place.x + place.width * second / seconds, double(place.y + place.height - 5)}, kWhite, 1);
    board.text({double(place.x) + 3, double(place.y) + 11}, title, kWhite, 10);
}

} // namespace Lab
