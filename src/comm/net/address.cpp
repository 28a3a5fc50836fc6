/*
 * Converts IPv4 addresses between text and one number with the first part in the top byte, and
 * works out under which address machines reach each other. Here 0 stands for no address, which is
 * how parsing and look-up report failure. A name is looked up on a detached thread that shares
 * only the Answer with its NetHostLookup.
 */
#include "comm/net/address.h"

#include "system/print.h"

#include <charconv>
#include <system_error>

namespace
{

// Takes the digits off the text's start.
std::optional<std::uint16_t> takePort(std::string_view& text)
{
    std::uint16_t port = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), port);
    text.remove_prefix(std::size_t(end - text.data()));
    return error == std::errc() ? std::optional(port) : std::nullopt;
}

} // namespace

NetAddrParts NetAddrParse(std::string_view text)
{
    NetAddrParts parts;
    while (!text.empty() && text.front() >= '\0' && text.front() <= ' ')
        text.remove_prefix(1);
    // Each digit extends the lowest byte, and the sum may carry: "1.256" ends as 0x200, that is
    // 2.0.
    for (; !text.empty(); text.remove_prefix(1))
        if (const char c = text.front(); c >= '0' && c <= '9')
            parts.host = (parts.host & 0xFFFFFF00) + (parts.host & 0xFF) * 10 + std::uint32_t(c - '0');
        else if (c == '.')
            parts.host <<= 8;
        else
            break;

    const std::size_t colon = text.find(':');
    if (colon == text.npos)
        return parts;
    text.remove_prefix(colon + 1);
    parts.port = takePort(text);
    if (text.starts_with(':'))
    {
        text.remove_prefix(1);
        parts.secondPort = takePort(text);
    }
    return parts;
}

std::uint32_t NetAddrFromText(std::string_view dotted)
{
    std::uint32_t host = 0;
    const char *at = dotted.data(), *const end = at + dotted.size();
    for (int part = 0; part < 4; ++part)
    {
        if (part > 0 && (at == end || *at++ != '.'))
            return 0;
        std::uint8_t number = 0;
        // A part above 255 doesn't fit the std::uint8_t and fails here.
        const auto [next, error] = std::from_chars(at, end, number);
        if (error != std::errc())
            return 0;
        at = next;
        host = host << 8 | number;
    }
    return at == end ? host : 0;
}

std::string NetAddrText(std::uint32_t host)
{
    std::string text;
    for (int shift = 24; shift >= 0; shift -= 8)
        text += std::to_string(host >> shift & 0xFF) + (shift ? "." : "");
    return text;
}

std::uint32_t NetAddrLocalFor(std::uint32_t host)
{
    if (const std::uint32_t address = PLATFORM_addressTowards(host))
        return address;
    for (const NetworkInterface& interface : PLATFORM_networkInterfaces())
        if (!interface.loopback)
            return interface.address;
    return 0;
}

std::uint32_t NetAddrLocal()
{
    constexpr std::uint32_t kUsualRouter = 0xC0A80101; // 192.168.1.1
    return NetAddrLocalFor(kUsualRouter);
}

bool NetAddrIsPrivate(std::uint32_t host)
{
    const auto isIn = [host](std::uint32_t network, int bits)
    { return (host ^ network) >> (32 - bits) == 0; };
    return isIn(0x7F000000, 8) ||  // 127.0.0.0: this machine
           isIn(0x0A000000, 8) ||  // 10.0.0.0
           isIn(0xAC100000, 12) || // 172.16.0.0
           isIn(0xC0A80000, 16) || // 192.168.0.0
           isIn(0xA9FE0000, 16);   // 169.254.0.0: machines joined by a cable
}

std::uint32_t NetAddrThrough(std::uint32_t seen, std::uint32_t service)
{
    const auto isLoopback = [](std::uint32_t host) { return host >> 24 == kLoopbackHost >> 24; };
    const bool isOnItsMachine = isLoopback(seen) && !isLoopback(service);
    return isOnItsMachine || (NetAddrIsPrivate(seen) && !NetAddrIsPrivate(service)) ? service : seen;
}

NetHostLookup::NetHostLookup(std::string_view nameOrAddress) : m_answer(std::make_shared<Answer>())
{
    // An empty text also takes this branch and ends as malformed, as does 0.0.0.0.
    if (nameOrAddress.find_first_not_of("0123456789.") == nameOrAddress.npos)
    {
        m_answer->address = NetAddrFromText(nameOrAddress);
        m_answer->status = m_answer->address ? Status::done : Status::malformed;
        return;
    }
    // The thread holds its own reference to the Answer, so it may outlive the look-up. It writes
    // the address before the atomic status, so whoever reads done also sees the address.
    const auto find = [answer = m_answer, name = std::string(nameOrAddress)]
    {
        answer->address = PLATFORM_findHost(name);
        answer->status = answer->address ? Status::done : Status::notFound;
    };
    try
    {
        std::thread(find).detach();
    }
    catch (const std::system_error& error)
    {
        PRINT_channelmessage(PrintChannel::connection, "NetHostLookup - %s\n", error.what());
        m_answer->status = Status::notFound;
    }
}
