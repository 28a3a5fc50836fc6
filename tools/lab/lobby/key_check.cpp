// Somebody else answers under the lobby's address: a client that knows the lobby's key tells him nothing.

#include "lab/lobby/check.h"
#include "lab/lobby/service.h"
#include "lab/lobby/visitor.h"

namespace
{

// Lets the visitor work until the condition holds, for ten seconds at most.
template<class Condition>
bool updateUntil(Lab::Visitor& visitor, Condition condition)
{
    constexpr NetTick kMostTime = 10'000;
    for (const NetTick start = NetNow(); NetNow() - start < kMostTime; THREAD_sleep(1))
    {
        visitor.update();
        if (condition())
            return true;
    }
    return false;
}

// Takes the place of a lobby that is gone, with a key of its own.
class Impostor
{
public:
    explicit Impostor(std::uint16_t port)
    {
        m_listener.bind({kLoopbackHost, port});
        m_listener.listen(1);
    }

    bool wasMet() const { return m_established; }
    std::size_t bytesHeard() const { return m_heard; }

    // Returns whether the client has come and gone.
    bool update()
    {
        if (!m_stream.isOpen())
        {
            if (Socket client = m_listener.accept(); client.isOpen())
                m_stream = TlsSocket(std::move(client), m_identity);
            return false;
        }
        m_established = m_established || m_stream.handshake() == 1;
        std::array<std::byte, 1000> buffer;
        const int received = m_established ? m_stream.receive(buffer) : 0;
        m_heard += std::size_t(std::max(received, 0));
        return received < 0;
    }

private:
    TlsIdentity m_identity = TlsIdentity::temporary();
    Socket m_listener{SocketKind::stream};
    TlsSocket m_stream;
    bool m_established = false;
    std::size_t m_heard = 0;
};

} // namespace

bool Lab::checkLobbyKey(bool)
{
    LobbyService service;
    ServerKeys keys;
    Visitor visitor("ann", "correct horse", keys);
    visitor.enter("127.0.0.1", service.port(), true);
    bool good = updateUntil(visitor, [&] { return visitor.isInRoom(); });

    // The lobby comes back with its own key.
    service.kill();
    service.start();
    visitor.enter("127.0.0.1", service.port(), false);
    good = updateUntil(visitor, [&] { return visitor.isInRoom(); }) && good;
    if (!good)
        std::printf("  the lobby can't be entered: %s\n", describeLobbyProblem(visitor.problem()).c_str());

    service.kill();
    Impostor impostor(service.port());
    visitor.enter("127.0.0.1", service.port(), false);
    const bool left = updateUntil(visitor, [&] { return impostor.update(); });
    if (!left || !impostor.wasMet() || impostor.bytesHeard() > 0 || visitor.problem() != LobbyApi::kWrongKey)
    {
        std::printf("  another key heard %zu bytes, and the client says: %s\n", impostor.bytesHeard(),
                    describeLobbyProblem(visitor.problem()).c_str());
        return false;
    }
    return good;
}
