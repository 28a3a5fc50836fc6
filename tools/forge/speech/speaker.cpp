/*
 * Has lines of text spoken by child processes and brings the recordings to a common form. A call
 * takes an idle process or starts one, sends it a line through a pipe, reads back two numbers and
 * then the samples, trims and levels them, and puts the process back for later calls. The lock
 * covers only the list of idle processes, so several threads can wait for their voices at the same
 * time.
 */
#include "forge/speech/speaker.h"

#include "forge/forge.h"

#include <cmath>
#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

namespace Forge
{

namespace
{

struct MoodSettings
{
    int pitch, pitchDeviation; // Hz
    double stretch;            // of the durations
};

constexpr MoodSettings kMoods[] = {{135, 28, 0.95}, {175, 32, 0.9}, {200, 50, 0.9}};
static_assert(std::size(kMoods) == std::size_t(Mood::count));

} // namespace

// One running voice with its two pipes. It serves one call at a time, since an answer does not
// tell which line it belongs to.
class Speaker::Process
{
public:
    Process();
    ~Process();
    SpokenText say(const std::string& line);

private:
    void read(void* data, std::size_t size);

    pid_t m_id = -1;
    int m_input = -1, m_output = -1; // the process's, as seen from here
};

Speaker::Process::Process()
{
    int input[2], output[2]; // other processes that start meanwhile must not inherit them
    // If another voice inherited the writing end of this input, this one would not see its input
    // end, and the destructor would wait for it in vain.
    if (pipe2(input, O_CLOEXEC) != 0 || pipe2(output, O_CLOEXEC) != 0)
        throw Error("no pipe to the voice");
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, input[0], STDIN_FILENO);
    posix_spawn_file_actions_adddup2(&actions, output[1], STDOUT_FILENO);
    std::string program = "forge", format = "voice";
    char* const arguments[] = {program.data(), format.data(), nullptr};
    const bool failed = posix_spawn(&m_id, "/proc/self/exe", &actions, nullptr, arguments, environ) != 0;
    posix_spawn_file_actions_destroy(&actions);
    // The child has its own copies. With the output's writing end still open here, read() would
    // hang instead of failing when the voice dies.
    close(input[0]);
    close(output[1]);
    m_input = input[1];
    m_output = output[0];
    if (failed)
        throw Error("the voice cannot be started");
}

Speaker::Process::~Process()
{
    close(m_input); // it ends with its input
    close(m_output);
    if (m_id > 0)
        waitpid(m_id, nullptr, 0);
}

// A pipe may hand over less than was asked for, so this repeats until all bytes are there.
void Speaker::Process::read(void* data, std::size_t size)
{
    for (auto* to = static_cast<char*>(data); size > 0;)
    {
        const ssize_t got = ::read(m_output, to, size);
        if (got <= 0)
            throw Error("the voice has broken off");
        to += got;
        size -= std::size_t(got);
    }
}

SpokenText Speaker::Process::say(const std::string& line)
{
    if (write(m_input, line.data(), line.size()) != ssize_t(line.size()))
        throw Error("the voice does not listen");
    std::uint32_t head[2]; // phonemes, samples
    read(head, sizeof head);
    SpokenText spoken{std::vector<std::int16_t>(head[1]), int(head[0])};
    read(spoken.samples.data(), spoken.samples.size() * sizeof(std::int16_t));
    return spoken;
}

static void cutSilence(std::vector<std::int16_t>& samples)
{
    // The margin is 160 samples, or 10 ms, at each end. A text without a loud sample shrinks to at
    // most that length.
    constexpr int kQuiet = 300, kMargin = kVoiceRate / 100;
    const auto isLoud = [](std::int16_t sample) { return std::abs(sample) > kQuiet; };
    const auto last = std::find_if(samples.rbegin(), samples.rend(), isLoud).base();
    samples.erase(last + std::min<std::ptrdiff_t>(samples.end() - last, kMargin), samples.end());
    const auto first = std::ranges::find_if(samples, isLoud);
    samples.erase(samples.begin(), first - std::min<std::ptrdiff_t>(first - samples.begin(), kMargin));
}

// Brings the text to the common level. Peaks that would be cut off are rounded instead.
static void level(std::vector<std::int16_t>& samples)
{
    // The mean level becomes 0.2 of 29000. With a mean of 2000, a sample of 10000 gives 1.0, which
    // tanh rounds to about 0.905, or 26200; no peak can pass 29000.
    constexpr double kLevel = 0.2, kLinear = 0.6;
    double power = 0;
    for (const std::int16_t sample : samples)
        power += double(sample) * sample;
    const double gain =
        kLevel / std::max(std::sqrt(power / double(std::max<std::size_t>(samples.size(), 1))), 1.0);
    for (std::int16_t& sample : samples)
    {
        const double value = sample * gain, size = std::abs(value);
        const double limited =
            size < kLinear ? size : kLinear + (1 - kLinear) * std::tanh((size - kLinear) / (1 - kLinear));
        sample = std::int16_t(std::copysign(limited * 29000, value));
    }
}

Speaker::Speaker() = default;
Speaker::~Speaker() = default;

SpokenText Speaker::say(const std::string& text, Mood mood)
{
    std::unique_ptr<Process> process;
    {
        const std::lock_guard guard(m_lock);
        if (!m_idle.empty())
        {
            process = std::move(m_idle.back());
            m_idle.pop_back();
        }
    }
    if (!process)
        process = std::make_unique<Process>();
    const MoodSettings& settings = kMoods[std::size_t(mood)];
    char head[64];
    std::snprintf(head, sizeof head, "%d %d %.2f ", settings.pitch, settings.pitchDeviation,
                  settings.stretch);
    // The line break ends the request, so the text itself must not contain one.
    SpokenText spoken = process->say(head + text + "\n");
    cutSilence(spoken.samples);
    level(spoken.samples);
    // If say() throws, the process is destroyed instead, so no half-read answer is left for the
    // next call.
    const std::lock_guard guard(m_lock);
    m_idle.push_back(std::move(process));
    return spoken;
}

} // namespace Forge
