#include "server/service.h"

#include "platform/clock.h"
#include "server/names.h"
#include "server/texts.h"
#include "system/print.h"

#include <csignal>

namespace Server
{

namespace
{

// Connections have higher numbers.
constexpr std::uint64_t kListenerNumber = 0, kDatagramsNumber = 1;
constexpr Milliseconds kSecond = 1000;
constexpr Milliseconds kPingInterval = 30 * kSecond; // clients give up after 60 s of silence
constexpr Milliseconds kLongestSilence = 90 * kSecond;
constexpr Milliseconds kClosingTime = 2 * kSecond, kLongestClosingTime = 5 * kSecond;
constexpr std::size_t kMostUnread = 256 * 1024; // bytes that a client may leave unread
constexpr int kSystemBuffer = 64 * 1024;        // bytes that the system holds of each client's output

volatile std::sig_atomic_t s_end = 0;

Milliseconds clockNow()
{
    return Milliseconds(PLATFORM_nanoseconds() / 1'000'000);
}

// Some files are open besides: the database, the log and what the libraries need.
std::size_t mostConnections()
{
    constexpr int kOtherFiles = 50;
    return std::size_t(std::max(PLATFORM_raiseOpenFiles() - kOtherFiles, 1));
}

} // namespace

Service::Service(const ServiceOptions& options, TlsIdentity identity, std::unique_ptr<Store> store)
    : m_options(options), m_identity(std::move(identity)), m_store(std::move(store)),
      m_lastNumber(kDatagramsNumber), m_mostConnections(mostConnections()), m_limits(options.testing),
      m_web(options.folder, options.port, m_limits), m_matches(*m_store),
      m_ranking(*m_store, options.reportTime),
      m_friends(*m_store,
                [this](Client& client, const Message& success) { replyWhenStored(client, success); }),
      m_passwords(options.testing ? HashCost::testing : HashCost::usual, [this] { m_events.wake(); })
{
    // Nobody is served meanwhile. The owner's commands write for a few milliseconds.
    constexpr int kPatience = 200;
    m_store->setPatience(kPatience);
}

Service::~Service() = default;

bool Service::listen()
{
    constexpr int kBacklog = 512;
    return m_listener.bind({0, m_options.port}) == 0 && m_listener.listen(kBacklog) == 0 &&
           m_datagrams.bind({0, m_options.port}) == 0 &&
           m_events.add(m_listener.descriptor(), kListenerNumber) &&
           m_events.add(m_datagrams.descriptor(), kDatagramsNumber);
}

void Service::end()
{
    s_end = 1;
}

void Service::run()
{
    Milliseconds closedAt = 0; // when everybody was sent away
    m_now = clockNow();
    // Those who come after that read why nobody is let in.
    const auto isDone = [&]
    { return m_closing && m_now > closedAt + (m_clients.empty() ? kClosingTime : kLongestClosingTime); };
    while (!isDone())
    {
        constexpr Milliseconds kShortWait = 10;
        const Milliseconds wait = std::clamp<Milliseconds>(m_nextRegularWork - m_now, 0, kSecond);
        std::array<std::uint64_t, 256> numbers;
        const auto ready = m_events.wait(numbers, int(m_waiting.empty() ? wait : std::min(wait, kShortWait)));
        m_now = clockNow();
        for (const std::uint64_t number : ready)
            if (number == kListenerNumber)
                acceptClients();
            else if (number == kDatagramsNumber)
                m_web.takeDatagrams(m_datagrams, m_now);
            else if (Client* const client = findClient(number))
            {
                serve(*client);
                client->sendSoon(); // there may be room again for what could not be sent
            }
            else if (Socket encrypted = m_web.serve(number, m_now); encrypted.isOpen())
                addClient(number, std::move(encrypted));
        m_passwords.deliver();
        serveWaiting();
        if (m_now >= m_nextRegularWork)
            doRegularWork();
        commitAndSend();
        removeLost();
        if (s_end && !m_closing)
        {
            m_closing = true;
            closedAt = m_now;
            for (const auto& [number, client] : m_clients)
                lose(*client);
        }
    }
}

void Service::acceptClients()
{
    for (;;)
    {
        Socket accepted = m_listener.accept();
        if (!accepted.isOpen())
            return;
        const std::uint32_t host = accepted.peerAddress().host;
        const std::uint64_t number = ++m_lastNumber;
        if (m_clients.size() + m_web.connections() >= m_mostConnections || !m_limits.connect(host))
            continue; // which closes it
        accepted.setSendBuffer(kSystemBuffer);
        // What has arrived already is reported, too.
        if (m_events.add(accepted.descriptor(), number))
            m_web.accept(number, std::move(accepted), m_now);
        else
            m_limits.disconnect(host);
    }
}

void Service::addClient(std::uint64_t number, Socket accepted)
{
    auto client = std::make_unique<Client>(number, std::move(accepted), m_identity, m_toSend);
    client->lastHeard = m_now;
    client->loginDeadline = m_now + kTimeToLogIn;
    serve(*m_clients.emplace(number, std::move(client)).first->second);
}

void Service::serve(Client& client)
{
    if (client.stage == Stage::connecting && !client.isLost)
    {
        const int result = client.socket.handshake();
        if (result < 0)
            lose(client);
        if (result <= 0)
            return;
        client.stage = Stage::connected;
    }
    while (!client.isLost && !client.isBusy)
    {
        if (client.reader.isComplete())
        {
            if (!client.requests.take(m_now))
                return serveLater(client);
            handle(client);
            client.reader.clear();
            continue;
        }
        const int count = client.socket.receive(client.reader.room());
        if (count == 0)
            return;
        client.lastHeard = m_now;
        if (count < 0 || !client.reader.add(std::size_t(count)))
            lose(client);
    }
}

void Service::serveLater(Client& client)
{
    if (!std::exchange(client.isWaiting, true))
        m_waiting.push_back(client.number);
}

void Service::serveWaiting()
{
    for (const std::uint64_t number : std::exchange(m_waiting, {}))
        if (Client* const client = findClient(number))
        {
            client->isWaiting = false;
            serve(*client);
        }
}

void Service::handle(Client& client)
{
    const TagCode command = client.reader.header().command;
    const Request request{command, client.reader.text()};
    if (client.isFriend || command == BuddyCommand::kLogIn)
        return m_friends.handle(client, command, request.body, m_now);
    if (command ==
        LobbyEvent::kPing) // the answer to the service's own. To answer it would start an endless exchange.
        return measurePing(client);
    if (command == LobbyCommand::kAddress) // the client's address in its own network
        return;
    const auto found = kHandlers.find(command);
    if (found == kHandlers.end())
        refuse(client, command, LobbyError::kUnknownCommand);
    else if (client.stage < found->second.stage)
        refuse(client, command, LobbyError::kNotYet);
    else
        (this->*found->second.handle)(client, request);
}

void Service::sendPing(Client& client)
{
    client.nextPing = m_now + kPingInterval;
    client.pingSent = m_now;
    client.send(Message(client.isFriend ? BuddyCommand::kPing : LobbyEvent::kPing).bytes());
}

void Service::measurePing(Client& client)
{
    if (client.pingSent == 0)
        return;
    const int before = client.ping;
    client.ping = int(std::clamp<Milliseconds>(m_now - client.pingSent, 1, 9999));
    client.pingSent = 0;
    // Small changes are not worth a message to everybody in the room.
    constexpr int kSmallChange = 10;
    if (before == 0 || std::abs(client.ping - before) > kSmallChange + before / 4)
        m_rooms.updatePerson(client);
}

void Service::replyWhenStored(Client& client, const Message& answer)
{
    m_afterCommit.push_back(
        later<bool>(client,
                    [answer](Client& stillThere, bool stored)
                    {
                        if (stored)
                            stillThere.send(answer.bytes());
                        else
                            stillThere.send(Message(answer.command(), LobbyError::kNotStored).bytes());
                    }));
}

void Service::commitAndSend()
{
    const bool stored = m_store->commit();
    if (!stored)
        m_ranking.forget();
    for (const auto& answer : std::exchange(m_afterCommit, {}))
        answer(stored);
    while (!m_toSend.empty()) // others hear of those who are lost here
        for (Client* client : std::exchange(m_toSend, {}))
        {
            client->isListed = false;
            if (!client->isLost)
                sendOutput(*client);
        }
}

void Service::sendOutput(Client& client)
{
    std::vector<std::byte>& output = client.output;
    while (client.sent < output.size())
    {
        const int count = client.socket.send(std::span(output).subspan(client.sent));
        if (count < 0 || (count == 0 && output.size() - client.sent > kMostUnread))
            return lose(client);
        if (count == 0)
            break;
        client.sent += std::size_t(count);
    }
    if (client.sent == output.size())
        output = {}; // a client that has read everything needs no memory
    else
        output.erase(output.begin(), output.begin() + std::ptrdiff_t(client.sent));
    client.sent = 0;
}

void Service::doRegularWork()
{
    m_nextRegularWork = m_now + kSecond;
    acceptClients(); // if there were too many open files, nobody reports again who still waits
    for (const auto& [number, client] : m_clients)
    {
        const bool isLate = client->stage < Stage::loggedIn && !client->isFriend && !client->isBusy &&
                            m_now > client->loginDeadline;
        if (isLate || m_now > client->lastHeard + kLongestSilence)
            lose(*client);
        else if ((client->stage >= Stage::greeted || client->isFriend) && m_now >= client->nextPing)
            sendPing(*client);
    }
    m_rooms.announceCounts();
    m_web.doRegularWork(m_now);
    m_friends.forgetOldKeys(m_now);
    showRecords(m_ranking.decideDue());
    m_limits.forgetUnused(m_now);
    if (m_store->wasChangedElsewhere())
        endBannedSessions();
}

void Service::endBannedSessions()
{
    for (const auto& [number, client] : m_clients)
        if (client->stage >= Stage::loggedIn || client->isFriend)
            if (const auto account = client->isFriend ? m_store->findOwner(client->persona)
                                                      : m_store->findAccount(client->accountName);
                !account || account->banned)
                lose(*client);
}

void Service::lose(Client& client)
{
    client.isLost = m_anyLost = true;
    m_rooms.remove(client);
    m_matches.withdrawChallenge(client);
    m_matches.withdrawSearch(client);
    m_friends.leave(client);
    if (client.stage == Stage::inLobby)
    {
        m_personas.erase(inLowerCase(client.persona));
        m_friends.leaveLobby(client.persona, m_now);
    }
    client.stage = Stage::connecting;
}

void Service::removeLost()
{
    if (!std::exchange(m_anyLost, false))
        return;
    std::erase_if(m_clients,
                  [this](const auto& entry)
                  {
                      const Client& client = *entry.second;
                      if (client.isLost)
                      {
                          std::erase(m_toSend, &client);
                          if (!client.isBusy) // otherwise later() does it when the work is done
                              m_limits.disconnect(client.address);
                      }
                      return client.isLost;
                  });
}

Client* Service::findClient(std::uint64_t number)
{
    const auto found = m_clients.find(number);
    return found != m_clients.end() && !found->second->isLost ? found->second.get() : nullptr;
}

Client* Service::findPersona(std::string_view name)
{
    const auto found = m_personas.find(inLowerCase(name));
    return found != m_personas.end() ? found->second : nullptr;
}

void Service::enterLobby(Client& client, std::string_view persona)
{
    client.stage = Stage::inLobby;
    client.persona = persona;
    client.user = ++m_lastUser;
    m_personas[inLowerCase(persona)] = &client;
    readRecord(client);
}

int Service::countPeople() const
{
    return int(std::ranges::count_if(m_clients, [](const auto& entry)
                                     { return entry.second->stage >= Stage::loggedIn; }));
}

} // namespace Server
