// Passwords stand nowhere: not in what the service prints or keeps, and not in what goes over the network.

#include "lab/lobby/bare_client.h"
#include "lab/lobby/check.h"
#include "lab/lobby/service.h"

#include <atomic>
#include <fstream>
#include <sstream>

namespace
{

// Somebody on the way between client and service, who writes down all that passes.
class Listener
{
public:
    explicit Listener(std::uint16_t servicePort) : m_servicePort(servicePort)
    {
        m_door.bind({kLoopbackHost, 0});
        m_door.listen(1);
        m_thread = std::jthread([this] { carry(); });
    }

    std::uint16_t port() const { return m_door.localAddress().port; }

    std::string finish()
    {
        m_ends = true;
        m_thread.join();
        return m_heard;
    }

private:
    void carry()
    {
        Socket client, service(SocketKind::stream);
        while (!m_ends && !client.isOpen())
            client = m_door.accept();
        service.connect({kLoopbackHost, m_servicePort});
        while (service.connectResult() == 0)
            ;
        while (!m_ends)
        {
            std::array waits{SocketWait{client.descriptor()}, SocketWait{service.descriptor()}};
            PLATFORM_waitForSockets(waits, 10);
            pass(client, service);
            pass(service, client);
        }
    }

    void pass(Socket& from, Socket& to)
    {
        std::array<std::byte, 4096> buffer;
        const int count = from.receive(buffer);
        if (count <= 0)
            return;
        m_heard.append(reinterpret_cast<const char*>(buffer.data()), std::size_t(count));
        to.send(std::span(buffer).first(std::size_t(count))); // so little that it always fits
    }

    std::uint16_t m_servicePort;
    Socket m_door{SocketKind::stream};
    std::atomic<bool> m_ends = false;
    std::string m_heard;
    std::jthread m_thread;
};

bool mentions(const std::string& text, std::string_view secret, const std::string& where)
{
    if (text.find(secret) == text.npos)
        return false;
    std::printf("  \"%s\" stands in %s\n", std::string(secret).c_str(), where.c_str());
    return true;
}

} // namespace

bool Lab::checkLobbySecrets(bool)
{
    constexpr std::string_view kFirst = "a-first-secret", kSecond = "a-second-secret";
    LobbyService service;
    Listener listener(service.port());
    bool good = false;
    {
        BareClient client(listener.port());
        good = client.enterLobby("ann", std::string(kFirst));
        client.send("edit",
                    std::string("NAME=ann\nPASS=").append(kFirst).append("\nCHNG=").append(kSecond) + '\n');
        const auto answer = client.receive("edit");
        good = good && answer && answer->status == "0000";
    }
    const std::string heard = listener.finish();
    service.end();
    for (const std::string_view secret : {kFirst, kSecond})
    {
        good = !mentions(heard, secret, "a network packet") && good;
        for (const auto& file : std::filesystem::directory_iterator(service.folder()))
            if (file.is_regular_file())
            {
                std::ostringstream text;
                text << std::ifstream(file.path()).rdbuf();
                good = !mentions(text.str(), secret, file.path().filename().string()) && good;
            }
    }
    return !mentions(heard, "NAME=", "a network packet") && good && !heard.empty();
}
