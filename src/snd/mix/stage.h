// A voice's samples pass through a chain of stages: source, time-scaler, resampler, filters. Each pulls what
// it needs from the one before. Samples are floats on the scale of 16 bits.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

// The most that a stage writes at a time, with what the slowest and fastest chains need beside.
inline constexpr int kSndScratch = 4096;

// Places in a chain; the source has the highest. Stages of the caller's own may lie between.
enum class SndOrder : std::uint16_t
{
    lowPass = 40,
    highPass = 80,
    resampler = 160,
    timeScaler = 200,
    source = 240
};

class SndStage
{
public:
    explicit SndStage(SndOrder place) : order(place) {}
    virtual ~SndStage() = default;
    SndStage(const SndStage&) = delete;
    SndStage& operator=(const SndStage&) = delete;

    // Writes `count` samples to `out` and returns 1; 0 when there are none yet, -1 when there will be none
    // any more. `work` is room for as many as `out`: a stage has its upstream write there.
    virtual int process(int count, float* work, float* out) = 0;

    SndStage* upstream = nullptr;
    const SndOrder order;

    // From the library's heap, with the mixer lock held: `new` gives null when it is full.
    static void* operator new(std::size_t size) noexcept;
    static void operator delete(void* stage);
};

// The one nearest the output; it owns all that follow. Among equal places the newest lies nearer the output.
class SndChain
{
public:
    SndChain() = default;
    SndChain(SndChain&& other) noexcept : m_first(std::exchange(other.m_first, nullptr)) {}
    SndChain& operator=(SndChain&& other) noexcept
    {
        std::swap(m_first, other.m_first);
        return *this;
    }
    ~SndChain() { clear(); }

    SndStage* first() const { return m_first; }
    void insert(std::unique_ptr<SndStage> stage);
    void remove(SndStage* stage); // and deletes it
    void clear();

private:
    SndStage* m_first = nullptr;
};
