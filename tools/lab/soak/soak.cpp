// lab soak lets a restless player at the game, in several processes at a time, and reports what went wrong
// together with the seed that leads there again.

#include "lab/lab.h"
#include "lab/link/linked_match.h"
#include "lab/link/own_network.h"
#include "lab/soak/soaked_game.h"

#include <csignal>
#include <filesystem>
#include <fstream>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

namespace
{

using Clock = std::chrono::steady_clock;

// One process that plays several matches.
struct Run
{
    std::uint32_t seed;
    int matches;
    // Set in start() once fork() has returned, before the run is stored.
    pid_t process;
    // Memory shared with the process, which reports its frames and matches there. Runs are copied
    // and moved about in a list, so finish() unmaps it and not a destructor.
    Lab::SoakProgress* progress;
    int framesSeen = 0;
    // When framesSeen last changed, or when the last signal was sent. watch() measures a
    // standstill from here.
    Clock::time_point lastStep = Clock::now();
    // Set with the first signal that watch() sends. It stays set, so the run counts as hanging
    // however it ends.
    bool hangs = false;
};

// Keeps up to m_jobs child processes going. play() tops them up through start() and polls each
// with watch(), which passes a process that has ended to finish() for judging its log and exit
// status. Parent and child share nothing but the SoakProgress; the log goes through a file in
// m_folder.
class Soak
{
public:
    // hardware_concurrency() may return 0 when the number is unknown, and without a job play()
    // would wait for ever, hence the minimum of 1.
    Soak(const Lab::Arguments& arguments)
        : m_settings(arguments.settings()), m_nextSeed(std::uint32_t(arguments.number("--seed", 1))),
          m_matchesLeft(arguments.number("--matches", 200)), m_matchesInRun(arguments.number("--run", 10)),
          m_jobs(
              std::size_t(std::max(1, arguments.number("--jobs", int(std::thread::hardware_concurrency()))))),
          m_verbose(arguments.has("--verbose"))
    {
        m_folder = std::filesystem::temp_directory_path() / "vorn-soak-XXXXXX";
        // mkdtemp() replaces the X's in place with the name it created. An empty folder name marks
        // the failure, for play() and the destructor.
        if (!mkdtemp(m_folder.data()))
            m_folder.clear();
    }
    ~Soak()
    {
        if (!m_folder.empty())
            std::filesystem::remove_all(m_folder);
    }

    // Returns whether no run found a fault.
    bool play()
    {
        constexpr auto kBetweenLooks = std::chrono::milliseconds(20);
        // puts() returns no negative number when it has printed, so the comparison makes the
        // result false.
        if (m_folder.empty())
            return std::puts("FAILED there is no place for the runs' files") < 0;
        // finish() can raise m_matchesLeft again, so new runs may start even after the count had
        // reached 0.
        while (m_matchesLeft > 0 || !m_runs.empty())
        {
            while (m_matchesLeft > 0 && m_runs.size() < m_jobs)
                if (!start())
                    return false;
            std::this_thread::sleep_for(kBetweenLooks);
            // watch() does more than answer: it signals, reaps and reports. It must leave m_runs
            // alone, which is being worked through here.
            std::erase_if(m_runs, [this](Run& run) { return watch(run); });
        }
        std::printf("%d matches, %d faults\n", m_matchesPlayed, m_faults);
        return m_faults == 0;
    }

private:
    // Seeds are not used twice, so neither are these names.
    std::string fileOf(const Run& run) const { return m_folder + "/" + std::to_string(run.seed); }

    bool start()
    {
        // Mapped before the fork, so that parent and child see the same memory.
        void* const shared = mmap(nullptr, sizeof(Lab::SoakProgress), PROT_READ | PROT_WRITE,
                                  MAP_SHARED | MAP_ANONYMOUS, -1, 0);
        if (shared == MAP_FAILED)
            return false;
        // With 25 matches left and 10 to a run, three runs get 10, 10 and 5.
        Run run{m_nextSeed++, std::min(m_matchesLeft, m_matchesInRun), 0, new (shared) Lab::SoakProgress{}};
        m_matchesLeft -= run.matches;
        // Text still in the buffer would be copied into the child by fork() and written a second
        // time from there.
        std::fflush(stdout);
        run.process = fork();
        if (run.process == 0)
        {
            const std::string log = fileOf(run) + ".log", saves = fileOf(run) + ".saves";
            if (!Lab::enterOwnNetwork()) // or the player offers games to other machines
                m_settings.push_back("LAN_ENABLED=0");
            // Errors go into the same log as normal output, so isWarning() judges both.
            if (std::freopen(log.c_str(), "w", stdout) && dup2(fileno(stdout), fileno(stderr)) >= 0)
                Lab::runSoakedGame(run.seed, run.matches, saves, m_settings, *run.progress);
            // Skips the destructors, as the child's copy of Soak would otherwise delete the folder
            // that all runs use. Getting here counts as a fault because of the code 1, so a good
            // run has to end its process with code 0 inside runSoakedGame().
            _exit(1);
        }
        if (run.process < 0)
            return false;
        m_runs.push_back(run);
        return true;
    }

    // Returns whether the run has ended.
    bool watch(Run& run)
    {
        constexpr auto kLongestFrame = std::chrono::minutes(2); // of a busy machine that loads a match
        if (const int frames = run.progress->frames; frames != run.framesSeen)
        {
            run.framesSeen = frames;
            run.lastStep = Clock::now();
        }
        else if (Clock::now() - run.lastStep > kLongestFrame)
        {
            // The sanitizers can print where it stands (ASAN_OPTIONS=handle_abort=1).
            kill(run.process, std::exchange(run.hangs, true) ? SIGKILL : SIGABRT);
            run.lastStep = Clock::now();
        }
        int status = 0;
        // With WNOHANG the result is 0 while the process still runs. Once it has ended this reaps
        // it, and its log and progress no longer change.
        if (waitpid(run.process, &status, WNOHANG) != run.process)
            return false;
        finish(run, status);
        return true;
    }

    void finish(const Run& run, int status)
    {
        const int played = run.progress->matches;
        m_matchesPlayed += played;
        std::vector<std::string> log, warnings;
        std::ifstream file(fileOf(run) + ".log");
        for (std::string line; std::getline(file, line);)
        {
            log.push_back(line);
            if (isWarning(line))
                warnings.push_back(line);
        }
        // The order decides which cause is named. A hanging run ends by a signal from watch() and
        // would otherwise be reported as killed by it, and a run that crashed is named by its
        // crash even if it also warned.
        std::string fault = run.hangs             ? "hangs"
                            : WIFSIGNALED(status) ? "ends by signal " + std::to_string(WTERMSIG(status))
                            : status != 0       ? "ends with exit code " + std::to_string(WEXITSTATUS(status))
                            : !warnings.empty() ? "warns: " + warnings.front()
                                                : "";
        if (!fault.empty())
        {
            constexpr std::size_t kLines = 80;
            ++m_faults;
            for (std::size_t i = log.size() - std::min(log.size(), m_verbose ? log.size() : kLines);
                 i < log.size(); ++i)
                std::printf("  %s\n", log[i].c_str());
            // The printed command has the same number for --matches and --run, so that one process
            // plays them all again in the same order.
            std::printf(
                "FAILED seed %u after %d matches: it %s\n    lab soak --seed %u --matches %d --run %d",
                run.seed, played, fault.c_str(), run.seed, run.matches, run.matches);
            for (const std::string& setting : m_settings)
                std::printf(" %s", setting.c_str());
            std::printf("\n");
        }
        else
        {
            if (m_verbose)
                for (const std::string& line : log)
                    std::printf("  %s\n", line.c_str());
            // A run of 10 that ended well after 7 matches gives 3 back, and they are played under
            // a new seed. A run with a fault gives none back, so the total can be lower than was
            // asked for.
            m_matchesLeft += run.matches - played; // somebody has quit
            std::printf("seed %u: %d matches, %d frames\n", run.seed, played, int(run.progress->frames));
        }
        std::fflush(stdout);
        // Has to come after the last use of run.progress, which is the frame count printed above.
        munmap(run.progress, sizeof(Lab::SoakProgress));
        // The log stays until the destructor removes the whole folder.
        std::filesystem::remove_all(fileOf(run) + ".saves");
    }

    // Works by exclusion: a line is a warning unless it is empty, is a field or begins with one of
    // these texts. A new message of the game therefore makes its run fail until its beginning is
    // listed here.
    static bool isWarning(const std::string& line)
    {
        constexpr std::string_view kHarmless[] = {"*",
                                                  "match ",
                                                  "memory ",
                                                  "BE_run - ",
                                                  "GAME_init - there is no screen",
                                                  "SGR: Initialized",
                                                  "SGR: Deleted ",
                                                  "DIFF ",
                                                  "onPad",
                                                  "SysComm::ConnectIP: Opening",
                                                  "COMM - the network's list of games has",
                                                  "Set up new game",
                                                  "BuddyListLogout",
                                                  "Found the data - loading",
                                                  "Disconnect called with ",
                                                  "Calling disconnect FE callback",
                                                  "CommLobby::Connect: ",
                                                  "============== ",
                                                  "loadTOS - trying to load ",
                                                  "ExitLobby: ",
                                                  "CommLobby::Connect - COMM_LOBBY_SERVER names no lobby",
                                                  "JUKEBOX_startImport - 0 songs imported, 0 refused",
                                                  "Flagging change",
                                                  "SGSM: allocated",
                                                  "SGSM: initialized",
                                                  "SGSM: purged"};
        // What the game says to a lobby is logged field by field, such as "FROM=us".
        const std::size_t nameEnd = line.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789");
        // For "FROM=us" the name ends at 4, where the = stands. A line that begins with = has no
        // name, and one made up only of capitals and digits gives npos, which must be tested
        // before it is used as an index.
        const bool isField = nameEnd != std::string::npos && nameEnd > 0 && line[nameEnd] == '=';
        return !line.empty() && !isField &&
               std::ranges::none_of(kHarmless,
                                    [&](std::string_view start) { return line.starts_with(start); });
    }

    std::vector<std::string> m_settings;
    // Goes up with each run, including those that replace matches somebody quit.
    std::uint32_t m_nextSeed;
    // m_matchesLeft counts the matches not yet given to a run; those in progress are already taken
    // off.
    int m_matchesLeft, m_matchesPlayed = 0, m_faults = 0;
    int m_matchesInRun;
    std::size_t m_jobs;
    bool m_verbose;
    std::string m_folder;
    std::vector<Run> m_runs;
};

// Matches of two to four machines, one after another. Each machine has settings of its own.
bool playLinked(const Lab::Arguments& arguments)
{
    const int first = arguments.number("--seed", 1), matches = arguments.number("--matches", 200);
    int faults = 0;
    for (int seed = first; seed < first + matches; ++seed)
    {
        constexpr int kHalves[] = {5, 10, 20, 40, 60}; // seconds
        std::vector<std::string> settings = arguments.settings();
        // The length follows from the seed, so the same seed plays the same length again: seed 1
        // gives 10 seconds, seed 4 gives 60 and seed 5 gives 5.
        settings.insert(settings.begin(),
                        "HALF_SECONDS=" + std::to_string(kHalves[std::size_t(seed) % std::size(kHalves)]));
        const Lab::LinkedMatchResult result =
            Lab::playLinkedMatch({.machines = std::clamp(arguments.number("--linked", 2), 2, kMachines),
                                  .seed = std::uint32_t(seed),
                                  .settings = settings,
                                  .quick = true});
        // Machines that agree are not enough; the match must also have reached its end.
        const bool good = result.same && result.finished;
        std::printf("%s seed %d: %d:%d after %d steps\n", good ? "good" : "FAILED", seed, result.goals[0],
                    result.goals[1], result.steps);
        std::fflush(stdout);
        faults += !good;
    }
    std::printf("%d matches, %d faults\n", matches, faults);
    return faults == 0;
}

const Lab::Subject
    kSubject("soak", "plays random matches by random presses, and names the seed of each fault",
             {{"--matches COUNT", "how many; 200 without it"},
              {"--seed N", "of the first run"},
              {"--run COUNT", "how many matches a process plays, one after another; 10 without it"},
              {"--jobs COUNT", "how many runs at a time"},
              {"--linked N", "matches of N machines, which must all play the same"},
              {"--verbose", "prints all that the runs say"},
              Lab::kSettingsOption},
             [](const Lab::Arguments& arguments)
             {
                 // The Soak is a temporary, so its folder is gone once play() has returned. Linked
                 // matches are played without it and take no notice of --run, --jobs and
                 // --verbose.
                 const bool good = arguments.has("--linked") ? playLinked(arguments) : Soak(arguments).play();
                 return good ? 0 : 1;
             });

} // namespace
