// Has texts spoken by the processes of `forge voice`, one for each thread that asks.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

namespace Forge
{

enum class Mood
{
    calm,
    excited,
    shouting,
    count
};

// Stands before each word that is given as its phonemes: "/k ow1 t/d eh1 l". All other texts are read as
// English.
inline constexpr char kPhonemesFollow = '/';

struct SpokenText
{
    std::vector<std::int16_t> samples; // at kVoiceRate
    int phonemes = 0;
};
inline constexpr int kVoiceRate = 16000;

class Speaker
{
public:
    Speaker();
    ~Speaker();

    // Any thread may call. The silence at both ends is cut off, and all texts are equally loud.
    SpokenText say(const std::string& text, Mood mood);

private:
    class Process;

    std::mutex m_lock;
    std::vector<std::unique_ptr<Process>> m_idle;
};

} // namespace Forge
