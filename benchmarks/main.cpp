// Runs the hot paths whose name holds the given words and prints a line each. With --check it fails if
// one is over its budget.

#include "hot_path.h"

#include <sys/wait.h>
#include <unistd.h>

struct HotPath
{
    const char* name;
    HotPathBudget budget;
};
static std::vector<HotPath>& hotPaths()
{
    static std::vector<HotPath> all;
    return all;
}

bool registerHotPath(const char* name, HotPathBudget budget, void (*run)(benchmark::State&))
{
    hotPaths().push_back({name, budget});
    benchmark::RegisterBenchmark(name, run)->UseRealTime();
    return true;
}

// Figures are seconds or counts a second; what one unit of the budget is worth.
static double unitOf(const std::string& unit)
{
    static const std::map<std::string, double> kUnits = {{"ns", 1e-9}, {"us", 1e-6},  {"ms", 1e-3}, {"/s", 1},
                                                         {"M/s", 1e6}, {"MB/s", 1e6}, {"GB/s", 1e9}};
    return kUnits.at(unit);
}

// Returns the message of a benchmark that has ended with an error, or null. Version 1.8 of the benchmark
// library has renamed the members that tell it.
static const std::string* errorOf(const auto& run)
{
    if constexpr (requires { run.skipped; })
        return run.skipped ? &run.skip_message : nullptr;
    else
        return run.error_occurred ? &run.error_message : nullptr;
}

class Lines : public benchmark::BenchmarkReporter
{
public:
    bool allWithinBudget() const { return m_misses == 0; }

    bool ReportContext(const Context&) override { return true; }
    void ReportRuns(const std::vector<Run>& runs) override
    {
        for (const Run& run : runs)
        {
            const std::string name = run.run_name.function_name;
            const auto path = std::find_if(hotPaths().begin(), hotPaths().end(),
                                           [&](const HotPath& known) { return name == known.name; });
            if (const std::string* const error = errorOf(run))
            {
                std::printf("%-58s failed: %s\n", name.c_str(), error->c_str());
                ++m_misses;
                continue;
            }
            const HotPathBudget& budget = path->budget;
            double figure = run.real_accumulated_time / double(run.iterations);
            if (const auto own = run.counters.find("seconds"); own != run.counters.end())
                figure = own->second;
            if (!budget.most)
            {
                const char* counter = std::string_view(budget.unit).find('B') == std::string_view::npos
                                          ? "items_per_second"
                                          : "bytes_per_second";
                const auto rate = run.counters.find(counter);
                figure = rate == run.counters.end() ? 0 : double(rate->second);
            }
            figure /= unitOf(budget.unit);
            const bool over = budget.most ? figure > budget.figure : figure < budget.figure;
            std::printf("%-58s %10.4g %-5s %10.4g%s\n", name.c_str(), figure, budget.unit, budget.figure,
                        over ? "  over budget" : "");
            std::fflush(stdout);
            m_misses += over;
        }
    }

private:
    int m_misses = 0;
};

// The game starts and ends once in a process, and no line is to find what another has left in memory. Returns
// whether the line is within its budget.
static bool runAlone(const HotPath& path)
{
    std::fflush(stdout);
    const pid_t child = fork();
    if (child == 0)
    {
        std::string exactly = "^";
        for (const char letter : std::string_view(path.name))
            exactly += std::isalnum(static_cast<unsigned char>(letter)) ? std::string{letter}
                                                                        : std::string{'[', letter, ']'};
        Lines lines;
        benchmark::RunSpecifiedBenchmarks(&lines, exactly + "/real_time$");
        std::fflush(stdout);
        _exit(!lines.allWithinBudget()); // the game's threads still run
    }
    int status = 1;
    if (child < 0 || waitpid(child, &status, 0) != child || !WIFEXITED(status))
        std::printf("%-58s crashed\n", path.name);
    return status == 0;
}

int main(int count, char** words)
{
    std::vector<std::string> given(words + 1, words + count);
    const bool check = std::erase(given, "--check") > 0;
    const std::string filter = given.empty() ? "" : given[0];
    if (given.size() > 1 || filter.starts_with('-'))
    {
        std::fprintf(stderr, "./bench [--check] [PART OF A NAME]\n");
        return 2;
    }
    int used = 1;
    benchmark::Initialize(&used, words);
    std::printf("%-58s %10s %-5s %10s\n", "hot path", "figure", "", "budget");
    bool found = false, good = true;
    for (const HotPath& path : hotPaths())
        if (std::string_view(path.name).find(filter) != std::string_view::npos)
        {
            found = true;
            good &= runAlone(path);
        }
    if (!found)
    {
        std::fprintf(stderr, "No hot path has \"%s\" in its name.\n", filter.c_str());
        return 2;
    }
    return check && !good ? 1 : 0;
}
