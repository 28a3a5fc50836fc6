// The lobby's real program, build/bin/lobby, on a free port and in a folder of its own.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

namespace Lab
{

class LobbyService
{
public:
    // Starts it. `options` follow --port, --folder and --test.
    explicit LobbyService(std::vector<std::string> options = {});
    ~LobbyService(); // ends it and removes the folder
    LobbyService(const LobbyService&) = delete;
    LobbyService& operator=(const LobbyService&) = delete;

    void start(); // again, on the same port and folder; returns when it accepts connections
    void kill();  // as if the power had failed
    bool end();   // asks it to close. Returns whether it ended with success.

    bool isRunning() const { return m_process > 0; }
    std::uint16_t port() const { return m_port; }
    const std::filesystem::path& folder() const { return m_folder; }
    std::string log() const; // what it has printed

    double processorSeconds() const; // that it has used so far
    int memoryKilobytes() const;     // that it uses now

    // Runs an owner's command, such as {"ban", "NAME"}, and returns what it prints.
    std::string command(std::vector<std::string> words) const;

private:
    std::vector<std::string> m_options;
    std::filesystem::path m_folder;
    std::uint16_t m_port;
    int m_process = -1;
};

} // namespace Lab
