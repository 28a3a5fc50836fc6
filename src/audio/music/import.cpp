#include "audio/music/import.h"

#include "platform/sound_file.h"
#include "snd/stream/writer.h"
#include "system/print.h"

#include <filesystem>
#include <fstream>
#include <numbers>

namespace fs = std::filesystem;

namespace
{

constexpr int kRate = 22050;      // the game's output; more would not be heard
constexpr int kLongest = 20 * 60; // seconds

// Reduces the sample rate. Frequencies that the new rate can't represent are filtered out first, to avoid
// aliasing.
class Resampler
{
public:
    Resampler(int from, int to)
        : m_step(double(from) / to), m_reach(std::size_t(std::ceil(kZeros * m_step))),
          m_input(m_reach, 0.0f) // silence before the first sample, which the filter needs
    {
        const std::size_t size = m_reach * kPhases;
        for (std::size_t i = 0; i <= size; ++i)
        {
            const double x = double(i) / kPhases / m_step, turn = std::numbers::pi * x;
            const double window = 0.5 + 0.5 * std::cos(std::numbers::pi * double(i) / double(size));
            m_kernel.push_back(
                float((x == 0 ? 1 : std::sin(kOpen * turn) / turn) * window * (x == 0 ? kOpen : 1) / m_step));
        }
    }
    void add(float sample) { m_input.push_back(sample); }
    // Appends the output samples that can be computed so far; if `isEnd` is set, all remaining ones.
    void take(std::vector<std::int16_t>& out, bool isEnd)
    {
        if (isEnd)
            m_input.insert(m_input.end(), m_reach, 0.0f);
        for (; std::size_t(m_position) + 2 * m_reach < m_input.size(); m_position += m_step)
            out.push_back(std::int16_t(std::lround(std::clamp(sampleAt(m_position), -1.0f, 1.0f) * 32767)));
        const auto used = std::min(std::size_t(m_position), m_input.size());
        m_input.erase(m_input.begin(), m_input.begin() + std::ptrdiff_t(used));
        m_position -= double(used);
    }

private:
    // Returns the filtered sample at this position, which is counted from m_reach samples earlier.
    float sampleAt(double position) const
    {
        const double centre = position + double(m_reach);
        const auto first = std::size_t(std::ceil(position));
        float sum = 0;
        for (std::size_t i = first; i < first + 2 * m_reach; ++i)
        {
            const double distance = std::abs(double(i) - centre) * kPhases;
            const auto at = std::size_t(distance + 0.5);
            if (at < m_kernel.size())
                sum += m_input[i] * m_kernel[at];
        }
        return sum;
    }
    static constexpr int kZeros = 16, kPhases = 256;
    // The filter's cutoff, as a share of the new rate's highest frequency.
    static constexpr double kOpen = 0.92;

    const double m_step;
    const std::size_t m_reach;
    std::vector<float> m_kernel, m_input;
    double m_position = 0;
};

} // namespace

// Converts one file. Returns the error, or an empty text.
static std::string convert(const fs::path& source, const fs::path& target, const std::atomic<bool>& stop)
{
    const std::unique_ptr<SoundFile> file = SoundFile::open(source);
    if (!file)
        return "is no sound that can be read";
    const std::size_t channels = std::size_t(std::min(file->channels(), 2));
    const int rate = std::min(file->rate(), kRate);
    std::vector<Resampler> resamplers(channels, Resampler(file->rate(), rate));
    std::vector<std::vector<std::int16_t>> samples(channels);

    constexpr std::size_t kFrames = 8192;
    std::vector<float> block(kFrames * std::size_t(file->channels()));
    std::size_t frames;
    do
    {
        if (stop)
            return "was not imported to its end";
        frames = file->read(block);
        for (std::size_t channel = 0; channel < channels; ++channel)
        {
            for (std::size_t i = 0; i < frames; ++i)
                resamplers[channel].add(block[i * std::size_t(file->channels()) + channel]);
            resamplers[channel].take(samples[channel], frames == 0);
        }
        if (samples[0].size() > std::size_t(kLongest) * std::size_t(rate))
            return "is longer than " + std::to_string(kLongest / 60) + " minutes";
    } while (frames > 0);
    if (samples[0].empty())
        return "is empty";

    const std::vector<std::byte> stream = SND_writeStream(rate, samples);
    const fs::path fresh = target.string() + ".new";
    std::error_code fault;
    if (std::ofstream out(fresh, std::ios::binary);
        !out.write(reinterpret_cast<const char*>(stream.data()), std::streamsize(stream.size())).flush())
    {
        fs::remove(fresh, fault);
        return "cannot be stored";
    }
    fs::rename(fresh, target, fault);
    return fault ? "cannot be stored" : "";
}

ImportResult MUSIC_importFolder(const std::string& folder, const std::atomic<bool>& stop)
{
    ImportResult result;
    std::error_code none;
    std::vector<fs::path> sources;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder, none))
    {
        std::string ending = entry.path().extension();
        std::ranges::transform(ending, ending.begin(),
                               [](char letter) { return char(std::tolower(letter)); });
        if (ending == ".mp3" || ending == ".wav")
            sources.push_back(entry.path());
    }
    std::ranges::sort(sources);
    fs::path previous;
    for (const fs::path& source : sources)
    {
        const fs::path target = fs::path(source).replace_extension(".asf");
        if (std::exchange(previous, target) == target)
        {
            PRINT_message("MUSIC_importFolder - %s has the name of another song\n",
                          source.filename().c_str());
            result.refused.push_back(source.filename());
            continue;
        }
        if (fs::exists(target, none) &&
            fs::last_write_time(target, none) >= fs::last_write_time(source, none))
            continue; // it was imported before
        const std::string fault = convert(source, target, stop);
        if (fault.empty())
            ++result.imported;
        else
        {
            PRINT_message("MUSIC_importFolder - %s %s\n", source.filename().c_str(), fault.c_str());
            result.refused.push_back(source.filename());
        }
        if (stop)
            break;
    }
    return result;
}
