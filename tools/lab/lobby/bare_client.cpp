#include "lab/lobby/bare_client.h"

#include "platform/clock.h"

#include <sys/socket.h>
#include <utility>

namespace
{

constexpr std::size_t kHeader = 12;

std::uint64_t milliseconds()
{
    return PLATFORM_nanoseconds() / 1'000'000;
}

void waitFor(const TlsSocket& socket, int time)
{
    SocketWait wait{socket.socket().descriptor(), socket.waitsToSend()};
    PLATFORM_waitForSockets({&wait, 1}, time);
}

// The cipher of passwords, after its description: a permutation that the key has mixed gives a key stream,
// which shifts each character within the 96 printable ones. The text's end and all behind it become the 96th.
std::string shift(std::string_view text, std::string_view key)
{
    std::uint32_t table[256];
    for (std::uint32_t i = 0; i < 256; ++i)
    {
        table[i] = i;
        for (int bit = 0; bit < 8; ++bit)
            table[i] = (table[i] >> 1) ^ (table[i] & 1 ? 0xEDB88320 : 0);
    }
    std::uint8_t mixed[256];
    for (int i = 0; i < 256; ++i)
        mixed[i] = std::uint8_t(i);
    std::uint32_t sum = 0;
    for (std::size_t step = 0; step < 16 * 256; ++step)
    {
        std::uint8_t& place = mixed[step % 256];
        const std::uint32_t next = table[std::uint8_t(key[step % key.size()]) ^ (sum & 255)] ^ (sum >> 8);
        sum = table[(next & 255) ^ place] ^ (next >> 8);
        std::swap(place, mixed[sum & 255]);
    }

    std::string result;
    std::uint32_t running = 0;
    std::uint8_t stream = 0;
    for (std::size_t i = 0; i < 30; ++i)
    {
        const std::uint8_t before = mixed[i];
        std::uint8_t& place = mixed[i + 1];
        const std::uint8_t old = place;
        running = table[before ^ (running & 255)] ^ (running >> 8);
        std::swap(place, mixed[running & 255]);
        stream ^= mixed[std::uint8_t(old - place)];
        const int character = i < text.size() ? text[i] : 127;
        result += char(32 + (character - 32 + stream % 96) % 96);
    }
    return result;
}

// Any bytes may stand in a text as "%" and two digits.
std::string asText(std::string_view bytes)
{
    std::string result;
    for (const char c : bytes)
        if ((c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'))
            result += c;
        else
        {
            char escaped[4];
            std::snprintf(escaped, sizeof escaped, "%%%02x", std::uint8_t(c));
            result += escaped;
        }
    return result;
}

} // namespace

Lab::BareClient::BareClient(std::uint16_t port, std::uint32_t from)
{
    Socket socket(SocketKind::stream);
    if (from)
        socket.bind({from, 0});
    socket.connect({kLoopbackHost, port});
    int result = 0;
    while ((result = socket.connectResult()) == 0)
        ;
    if (result < 0)
        return;
    m_socket = TlsSocket(std::move(socket));
    while ((result = m_socket.handshake()) == 0)
        waitFor(m_socket, 100);
    if (result < 0)
        m_socket = TlsSocket();
}

bool Lab::BareClient::isConnected()
{
    if (const auto answer = read(0))
        m_kept.push_back(*answer);
    return m_socket.isOpen();
}

void Lab::BareClient::reset()
{
    const linger atOnce{.l_onoff = 1, .l_linger = 0};
    setsockopt(m_socket.socket().descriptor(), SOL_SOCKET, SO_LINGER, &atOnce, sizeof atOnce);
    m_socket = TlsSocket();
}

void Lab::BareClient::sendBytes(std::span<const std::byte> bytes)
{
    while (m_socket.isOpen() && !bytes.empty())
    {
        const int count = m_socket.send(bytes);
        if (count < 0)
            m_socket = TlsSocket();
        else if (count == 0)
            waitFor(m_socket, 100);
        else
            bytes = bytes.subspan(std::size_t(count));
    }
}

void Lab::BareClient::send(std::string_view command, std::string_view text)
{
    const std::size_t length = kHeader + text.size() + 1;
    std::string message(command);
    message += std::string(4, '\0'); // status
    message += {'\0', '\0', char(length >> 8), char(length)};
    message += text;
    message += '\0';
    sendBytes(std::as_bytes(std::span(message)));
}

std::optional<Lab::BareClient::Answer> Lab::BareClient::read(int time)
{
    const std::uint64_t end = milliseconds() + std::uint64_t(time);
    for (;;)
    {
        if (m_received.size() >= kHeader)
        {
            const auto byteAt = [&](std::size_t i) { return std::size_t(std::uint8_t(m_received[i])); };
            const std::size_t length = byteAt(8) << 24 | byteAt(9) << 16 | byteAt(10) << 8 | byteAt(11);
            if (m_received.size() >= length)
            {
                Answer answer{m_received.substr(0, 4), m_received.substr(4, 4),
                              m_received.substr(kHeader, length - kHeader - 1)};
                if (answer.status == std::string(4, '\0'))
                    answer.status = "0000";
                m_received.erase(0, length);
                if (answer.command != "~png" && answer.command != "PING")
                    return answer;
                send(answer.command, answer.text);
                continue;
            }
        }
        if (!m_socket.isOpen())
            return {};
        std::array<std::byte, 4096> buffer;
        const int count = m_socket.receive(buffer);
        if (count > 0)
            m_received.append(reinterpret_cast<const char*>(buffer.data()), std::size_t(count));
        else if (count < 0)
            m_socket = TlsSocket();
        else if (const std::uint64_t now = milliseconds(); now >= end)
            return {};
        else
            waitFor(m_socket, int(end - now));
    }
}

std::optional<Lab::BareClient::Answer> Lab::BareClient::receive(int time)
{
    if (m_kept.empty())
        return read(time);
    Answer first = m_kept.front();
    m_kept.erase(m_kept.begin());
    return first;
}

std::optional<Lab::BareClient::Answer> Lab::BareClient::receive(std::string_view command)
{
    const auto kept = std::ranges::find(m_kept, command, &Answer::command);
    if (kept != m_kept.end())
    {
        const Answer answer = *kept;
        m_kept.erase(kept);
        return answer;
    }
    while (auto answer = read(10'000))
    {
        if (answer->command == command)
            return answer;
        m_kept.push_back(*answer);
    }
    return {};
}

bool Lab::BareClient::greet()
{
    send("skey", "SKEY=$00000000000000000000\nMORE=1\n");
    const auto answer = receive("skey");
    if (!answer || answer->status != "0000" || !answer->text.starts_with("SKEY=$"))
        return false;
    for (std::size_t i = 6; i + 2 <= answer->text.size() && answer->text[i] != '\n'; i += 2)
        m_passwordKey += char(std::stoi(answer->text.substr(i, 2), nullptr, 16));
    return m_passwordKey.size() == 16;
}

std::string Lab::BareClient::encipher(std::string_view password) const
{
    return asText("~" + shift(password, m_passwordKey));
}

bool Lab::BareClient::enterLobby(const std::string& name, const std::string& password)
{
    if (!greet())
        return false;
    const auto ask = [&](std::string_view command, const std::string& text)
    {
        send(command, text);
        const auto answer = receive(command);
        if (answer && command == "pers")
            m_buddyKey = answer->text.substr(answer->text.find("LKEY=") + 5, 32);
        return answer ? answer->status : "none";
    };
    const auto logIn = [&] { return ask("auth", "NAME=" + name + "\nPASS=" + encipher(password) + "\n"); };
    std::string status = logIn();
    if (status == "imst" && ask("acct", "NAME=" + name + "\nPASS=" + encipher(password) + "\n") == "0000")
        status = logIn();
    return status == "0000" && ask("pers", "PERS=" + name + "\n") == "0000" &&
           ask("sele", "ROOMS=1 USERS=1 MESGS=1") == "0000";
}
