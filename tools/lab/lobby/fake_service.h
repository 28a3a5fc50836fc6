// The other end of a client's connection, which hears and says what a test or check wants, byte by byte.
#pragma once

#include "platform/clock.h"
#include "platform/tls.h"

#include <string>
#include <string_view>

namespace Lab
{

// A message as it is sent, without the code that is tested. The status is "" for 0.
inline std::string wireMessage(std::string_view command, std::string_view status, std::string_view text)
{
    const std::size_t length = 12 + text.size() + 1;
    std::string bytes(command);
    bytes += status.empty() ? std::string(4, '\0') : std::string(status);
    for (const int shift : {24, 16, 8, 0})
        bytes += char(length >> shift);
    bytes += text;
    bytes += '\0';
    return bytes;
}

class FakeService
{
public:
    enum class Start
    {
        atOnce,
        later // nobody answers at the address until listen() is called
    };
    explicit FakeService(Start start = Start::atOnce)
    {
        m_listener.bind({kLoopbackHost, 0});
        if (start == Start::atOnce)
            listen();
    }
    void listen() { m_listener.listen(5); }

    SocketAddress address() const { return m_listener.localAddress(); }
    TlsIdentity identity = TlsIdentity::temporary();
    std::string heard;    // since it was last cleared
    int connections = 0;  // that got through their handshake
    bool wasLeft = false; // the client has closed the connection

    void update()
    {
        if (Socket accepted = m_listener.accept(); accepted.isOpen())
        {
            m_stream = TlsSocket(std::move(accepted), identity);
            m_established = wasLeft = false;
        }
        if (!m_stream.isOpen())
            return;
        if (!m_established && m_stream.handshake() == 1)
        {
            m_established = true;
            ++connections;
        }
        std::array<std::byte, 4096> buffer;
        int count = 0;
        while (m_established && (count = m_stream.receive(buffer)) > 0)
            heard.append(reinterpret_cast<const char*>(buffer.data()), std::size_t(count));
        wasLeft = wasLeft || count < 0;
    }

    // Lets both ends work until the condition holds. Returns false if it doesn't within five seconds.
    bool serveUntil(auto& client, const auto& condition)
    {
        for (int i = 0; i < 5000; ++i)
        {
            client.update();
            update();
            if (condition())
                return true;
            THREAD_sleep(1);
        }
        return false;
    }

    // Returns false if the connection has ended.
    bool say(std::string_view bytes)
    {
        return m_stream.isOpen() && m_stream.send(std::as_bytes(std::span(bytes))) == int(bytes.size());
    }
    void hangUp() { m_stream = TlsSocket(); }

private:
    Socket m_listener{SocketKind::stream};
    TlsSocket m_stream;
    bool m_established = false;
};

} // namespace Lab
