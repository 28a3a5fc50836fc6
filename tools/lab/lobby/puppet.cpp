/*
 * Plays a lobby's service over TLS for one client at a time, following orders that another process
 * leaves in shared memory. run() polls a Stage until it is told to end. Each update() takes in a
 * new connection, finishes its handshake, passes whole messages to hear(), which records and
 * answers them, and then sends what say() has left. whenAsked(), say() and heard() work on the
 * shared orders alone and never touch the socket. checkWithPuppet() starts both sides and turns
 * their outcome into one result.
 */
#include "lab/lobby/puppet.h"

#include "comm/service/messages.h"
#include "lab/link/own_network.h"
#include "platform/tls.h"
#include "system/print.h"
#include "system/threads.h"

#include <filesystem>

namespace Lab
{

// The puppet's end of one client's connection.
class Puppet::Stage
{
public:
    Stage(std::uint16_t port, Orders& orders) : m_orders(orders)
    {
        m_listener.bind({kLoopbackHost, port});
        m_listener.listen(5);
    }

    void update()
    {
        if (Socket accepted = m_listener.accept(); accepted.isOpen())
        {
            // A new connection replaces the current one, so the handshake and any half-read
            // message of the old one must be forgotten with it.
            m_stream = TlsSocket(std::move(accepted), m_identity);
            m_established = false;
            m_reader.clear();
        }
        if (!m_stream.isOpen())
            return;
        // Tried again on each update until it succeeds, and not called after that. Nothing is read
        // or said before.
        m_established = m_established || m_stream.handshake() == 1;
        while (m_established && m_stream.isOpen())
        {
            if (m_reader.isComplete())
            {
                hear(m_reader.header().command, m_reader.text());
                m_reader.clear();
                continue;
            }
            const int count = m_stream.receive(m_reader.room());
            // A negative count, or bytes that the reader refuses, drops the connection. Zero
            // leaves it open and ends the loop until the next update.
            if (count < 0 || (count > 0 && !m_reader.add(std::size_t(count))))
                m_stream = TlsSocket();
            if (count <= 0)
                break;
        }
        if (m_orders.speaks && m_established)
        {
            send(m_orders.said.command, 0, m_orders.said.text.data());
            // Cleared only after sending, because say() waits for this in the other process. Until
            // a handshake has succeeded, the order stays pending.
            m_orders.speaks = false;
        }
    }

private:
    void hear(TagCode command, std::string_view text)
    {
        // A ring of 32 lines: the 33rd message finds a count of 32 and overwrites slot 0. The
        // count goes up only once the line is filled, so heard() doesn't look at it too early.
        Line& heard = m_orders.heard[m_orders.countHeard % m_orders.heard.size()];
        heard = {command, 0, {}};
        // The line has just been zeroed and at most 1499 characters are copied, so the text stays
        // terminated.
        text.copy(heard.text.data(), heard.text.size() - 1);
        ++m_orders.countHeard;
        const Line& answer = m_orders.answer;
        // These two are recorded but get no answer, whatever the manner.
        if (command == LobbyCommand::kAddress || command == LobbyEvent::kPing)
            return;
        if (command != answer.command)
            return answerWell(command);
        switch (m_orders.manner)
        {
        case Manner::answer:
            return send(command, answer.status, answer.text.data());
        case Manner::answerAnother:
            return send(tagCode("what"), 0, "");
        case Manner::silence:
            return;
        case Manner::hangUp:
            // The loop in update() sees the closed stream and stops.
            m_stream = TlsSocket();
        }
    }

    void answerWell(TagCode command)
    {
        switch (command)
        {
        case LobbyCommand::kDirectory:
            return send(command, 0, "DIRECT=1\n");
        case LobbyCommand::kSessionKey:
            return send(command, 0, "SKEY=$000102030405060708090a0b0c0d0e0f\n");
        case LobbyCommand::kLogIn:
            return send(command, 0, "NAME=ann\nPERSONAS=ann,annie,anna\nQM1=Hello!\n");
        case LobbyCommand::kSelectPersona:
            return send(command, 0, "PERS=ann\nLKEY=key\n");
        case LobbyCommand::kNews:
            // The one answer here whose status isn't 0.
            return send(command, LobbyError::newsOfKind(3), "");
        default:
            return send(command, 0, "");
        }
    }

    void send(TagCode command, TagCode status, std::string_view text)
    {
        std::vector<std::byte> bytes;
        TagMessageAppend(bytes, command, status, text);
        m_stream.send(bytes); // the system's buffer has room for these few
    }

    Orders& m_orders;
    TlsIdentity m_identity = TlsIdentity::temporary();
    Socket m_listener{SocketKind::stream};
    TlsSocket m_stream;
    TagMessageReader m_reader;
    bool m_established = false;
};

int Puppet::run() const
{
    Stage stage(m_port, *m_orders);
    while (!m_orders->ends)
    {
        stage.update();
        THREAD_sleep(1);
    }
    return 0;
}

void Puppet::whenAsked(TagCode command, Manner manner, TagCode status, std::string_view text) const
{
    m_orders->manner = manner;
    m_orders->answer = {command, status, {}};
    text.copy(m_orders->answer.text.data(), m_orders->answer.text.size() - 1);
    // Hides what was heard earlier from heard(), without clearing the lines themselves.
    m_orders->countHeard = 0;
}

void Puppet::say(TagCode command, std::string_view text) const
{
    m_orders->said = {command, 0, {}};
    text.copy(m_orders->said.text.data(), m_orders->said.text.size() - 1);
    m_orders->speaks = true;
    while (m_orders->speaks)
        THREAD_sleep(1);
}

std::string Puppet::heard(TagCode command) const
{
    const unsigned count = m_orders->countHeard;
    // From the newest back to the oldest line still kept. With a count of 40, i runs from 40 down
    // to 9, which are slots 7 down to 0 and then 31 down to 8. Adding the size, instead of
    // subtracting it from the count, keeps the unsigned numbers from wrapping below 32 messages.
    for (unsigned i = count; i > 0 && i + m_orders->heard.size() > count; --i)
        if (const Line& line = m_orders->heard[(i - 1) % m_orders->heard.size()]; line.command == command)
            return line.text.data();
    return {};
}

bool checkWithPuppet(int seconds,
                     const std::function<bool(const Puppet& puppet, const std::string& folder)>& check)
{
    // mkdtemp() writes the folder's real name over the six X's, so this has to be a string of our
    // own.
    std::string folder = std::filesystem::temp_directory_path() / "vorn-puppet-XXXXXX";
    if (!mkdtemp(folder.data()))
        return false;
    // Made before the processes part, so that both know the same port and share the same orders.
    const Puppet puppet;
    const Outcome outcome = runOnOwnNetwork(OwnNetwork::loopback, seconds,
                                            [&](int machine)
                                            {
                                                if (machine == 0)
                                                    return puppet.run();
                                                PRINT_selectdevices("none");
                                                const bool good = check(puppet, folder);
                                                // Without this, run() in the other process would go
                                                // on until the time is up.
                                                puppet.end();
                                                return good ? 0 : 1;
                                            });
    std::filesystem::remove_all(folder);
    return outcome != Outcome::bad;
}

} // namespace Lab
