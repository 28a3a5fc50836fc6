#include "lab/lobby/service.h"

#include "lab/link/machines.h"
#include "platform/folders.h"
#include "system/threads.h"

#include <csignal>
#include <fcntl.h>
#include <fstream>
#include <sstream>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace
{

std::string readAll(const fs::path& file)
{
    std::ostringstream text;
    text << std::ifstream(file).rdbuf();
    return text.str();
}

// Runs the program with its output in a file. It ends when this process does.
int startLobby(std::vector<std::string> words, const fs::path& output)
{
    const std::string program = PLATFORM_installFolder() + "/bin/lobby";
    std::vector<char*> pointers = {const_cast<char*>(program.c_str())};
    for (std::string& word : words)
        pointers.push_back(word.data());
    pointers.push_back(nullptr);
    const int process = fork();
    if (process != 0)
        return process;
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    const int file = open(output.c_str(), O_WRONLY | O_CREAT | O_APPEND, S_IRUSR | S_IWUSR);
    dup2(file, STDOUT_FILENO);
    dup2(file, STDERR_FILENO);
    execv(program.c_str(), pointers.data());
    _exit(127);
}

// Returns the exit code, or -1 if a signal ended the process.
int waitFor(int process)
{
    int status = 0;
    waitpid(process, &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

} // namespace

Lab::LobbyService::LobbyService(std::vector<std::string> options)
    : m_options(std::move(options)), m_port(freePort())
{
    static int s_count = 0;
    m_folder = fs::temp_directory_path() /
               ("vorn-lobby-" + std::to_string(getpid()) + "-" + std::to_string(++s_count));
    fs::create_directories(m_folder);
    start();
}

Lab::LobbyService::~LobbyService()
{
    kill();
    std::error_code error;
    fs::remove_all(m_folder, error);
}

void Lab::LobbyService::start()
{
    std::vector<std::string> words = {
        "--port", std::to_string(m_port), "--folder", m_folder.string(), "--test", "--decide", "5"};
    words.insert(words.end(), m_options.begin(), m_options.end());
    m_process = startLobby(words, m_folder / "log");
    for (;;)
    {
        Socket probe(SocketKind::stream);
        probe.connect({kLoopbackHost, m_port});
        int result = 0;
        while ((result = probe.connectResult()) == 0)
            THREAD_sleep(1);
        if (result == 1)
            return;
        if (waitpid(m_process, nullptr, WNOHANG) == m_process) // it couldn't start: its log tells why
        {
            m_process = -1;
            std::printf("%s", log().c_str());
            return;
        }
        THREAD_sleep(5);
    }
}

void Lab::LobbyService::kill()
{
    if (!isRunning())
        return;
    ::kill(m_process, SIGKILL);
    waitFor(std::exchange(m_process, -1));
}

bool Lab::LobbyService::end()
{
    if (!isRunning())
        return false;
    ::kill(m_process, SIGTERM);
    return waitFor(std::exchange(m_process, -1)) == 0;
}

std::string Lab::LobbyService::log() const
{
    return readAll(m_folder / "log");
}

double Lab::LobbyService::processorSeconds() const
{
    std::string text = readAll("/proc/" + std::to_string(m_process) + "/stat");
    std::istringstream fields(text.substr(text.rfind(')') + 1)); // the program's name may hold anything
    std::string skipped;
    constexpr int kFieldsBefore = 11;
    for (int i = 0; i < kFieldsBefore; ++i)
        fields >> skipped;
    double user = 0, system = 0;
    fields >> user >> system;
    return (user + system) / double(sysconf(_SC_CLK_TCK));
}

int Lab::LobbyService::memoryKilobytes() const
{
    const std::string text = readAll("/proc/" + std::to_string(m_process) + "/status");
    const std::string_view tag = "VmRSS:";
    const std::size_t at = text.find(tag);
    return at == text.npos ? 0 : std::atoi(text.c_str() + at + tag.size());
}

std::string Lab::LobbyService::command(std::vector<std::string> words) const
{
    const fs::path output = m_folder / "command";
    fs::remove(output);
    words.insert(words.end(), {"--folder", m_folder.string()});
    waitFor(startLobby(words, output));
    return readAll(output);
}
