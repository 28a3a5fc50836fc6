// A loudspeaker that keeps in memory what is played, faster than real time.
#pragma once

#include "platform/loudspeaker.h"

namespace Lab
{

class Recorder : public Loudspeaker
{
public:
    // The samples, left and right in turn, are appended to a vector of the caller's.
    explicit Recorder(std::vector<std::int16_t>& samples) : m_samples(samples) {}
    std::uint64_t position() override { return m_samples.size() / 2; }
    void write(std::span<const std::int16_t> samples) override
    {
        m_samples.insert(m_samples.end(), samples.begin(), samples.end());
    }
    bool hasClock() const override { return false; }

private:
    std::vector<std::int16_t>& m_samples;
};

} // namespace Lab
