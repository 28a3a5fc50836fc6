// A voice's samples pass through a chain of stages: source, time-scaler, resampler, filters. Each stage pulls
// what it needs from its upstream stage. Samples are floats in the range of 16-bit integers.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

// The size of the scratch buffers, in samples: enough for one block at any pitch and tempo.
inline constexpr int kSndScratch = 4096;

// A stage's position in its chain; higher values are nearer the source. Custom stages may use the values in
// between.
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

    // Writes `count` samples to `out` and returns 1. Returns 0 if no samples are available yet, and -1 at the
    // end of the sound. `work` is a scratch buffer as large as `out`, into which a stage lets its upstream
    // write.
    virtual int process(int count, float* work, float* out) = 0;

    SndStage* upstream = nullptr;
    const SndOrder order;

    // Stages live in the library's heap, so the mixer lock must be held. `new` returns null if the heap is
    // full.
    static void* operator new(std::size_t size) noexcept;
    static void operator delete(void* stage);
};

// Owns a chain of stages; first() is the one nearest the output. Of stages with the same order, the one
// inserted last is nearer the output.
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
