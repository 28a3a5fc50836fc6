// A sample that is made from the lines below it in a sound text (content/sound/README.md lists them).
#pragma once

#include "forge/sound/crowd.h"
#include "forge/sound/sound_line.h"
#include "forge/sound/sound_sample.h"

#include <functional>

namespace Forge
{

class SoundRecipe
{
public:
    // Takes what a sample's line says of its rate, length, channels and level.
    explicit SoundRecipe(SoundLine& line);

    static bool isPart(std::string_view kind);
    void add(SoundLine& line); // a part

    std::size_t length() const { return std::size_t(m_seconds * m_rate); }
    double seconds() const { return m_seconds; }
    // Each seed gives another take. Modules that include the same text get the same samples, which are made
    // once.
    SoundSample make(const std::string& seed) const;

private:
    SoundSample makeNew(std::string_view seed) const;

    using Step = std::function<void(Sound& sound, SoundRandom& random)>;
    static Step tone(SoundLine& line);
    static Step noise(SoundLine& line);
    static Step whistle(SoundLine& line);
    static Step crowd(SoundLine& line);
    static Step whistlers(SoundLine& line);
    static Step band(SoundLine& line);
    static Step claps(SoundLine& line);
    static Step sing(SoundLine& line);
    static Step rattle(SoundLine& line);
    Step reverberation(SoundLine& line) const;

    int m_rate;
    double m_seconds;
    std::size_t m_channels;
    float m_peak;  // 0: as loud as the parts come out
    double m_seam; // seconds that the end takes to go over into the start
    std::vector<Step> m_steps;
    std::string m_text;
};

} // namespace Forge
