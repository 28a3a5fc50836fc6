// Somebody in the lobby who does nothing wrong, for checks of what others do to him.
#pragma once

#include "lab/lobby/bare_client.h"
#include "platform/clock.h"
#include "system/threads.h"

#include <algorithm>
#include <cstdio>

namespace Lab
{

inline double seconds()
{
    return double(PLATFORM_nanoseconds()) * 1e-9;
}

// Returns the status of the answer.
inline std::string ask(BareClient& client, std::string_view command, const std::string& text)
{
    client.send(command, text);
    const auto answer = client.receive(command);
    return answer ? answer->status : "none";
}

// Notices how long he waits for answers.
class Bystander
{
public:
    explicit Bystander(std::uint16_t port)
        : m_client(port), m_thread(
                              [this](std::stop_token stop)
                              {
                                  m_served = m_client.enterLobby("bystander");
                                  while (m_served && !stop.stop_requested())
                                  {
                                      const double asked = seconds();
                                      m_served = ask(m_client, "onln", "PERS=bystander\n") == "0000";
                                      m_longestWait = std::max(m_longestWait, seconds() - asked);
                                      THREAD_sleep(110); // within the limits
                                  }
                              })
    {
    }

    // Whether he always got his answer, and, unless the check is brief, within so many seconds.
    bool wasServed(bool brief, double longest = 0.1)
    {
        m_thread.request_stop();
        m_thread.join();
        std::printf("  the longest wait of a bystander was %.0f ms\n", m_longestWait * 1000);
        return m_served && (brief || m_longestWait < longest);
    }

private:
    BareClient m_client;
    bool m_served = false;
    double m_longestWait = 0;
    std::jthread m_thread;
};

} // namespace Lab
