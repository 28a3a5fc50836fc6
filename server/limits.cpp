#include "server/limits.h"

namespace Server
{

static constexpr bool isIn(std::uint32_t host, std::uint32_t network, int bits)
{
    return (host ^ network) >> (32 - bits) == 0;
}

bool isPrivateAddress(std::uint32_t host)
{
    return isIn(host, 0x7F000000, 8) ||  // 127.0.0.0: this machine
           isIn(host, 0x0A000000, 8) ||  // 10.0.0.0
           isIn(host, 0xAC100000, 12) || // 172.16.0.0
           isIn(host, 0xC0A80000, 16) || // 192.168.0.0
           isIn(host, 0xA9FE0000, 16);   // 169.254.0.0: machines joined by a cable
}

bool AddressLimits::isLimited(std::uint32_t host) const
{
    return !isPrivateAddress(host) || (m_testing && isIn(host, 0x7F010000, 16));
}

bool AddressLimits::connect(std::uint32_t host)
{
    if (!isLimited(host))
        return true;
    int& connections = m_addresses[host].connections;
    if (connections >= kConnections)
        return false;
    ++connections;
    return true;
}

void AddressLimits::disconnect(std::uint32_t host)
{
    if (const auto found = m_addresses.find(host);
        found != m_addresses.end() && found->second.connections > 0)
        --found->second.connections;
}

bool AddressLimits::mayTryPassword(std::uint32_t host, Milliseconds now)
{
    const auto found = m_addresses.find(host);
    return found == m_addresses.end() || found->second.wrongPasswords.waitFor(now) == 0;
}

void AddressLimits::countWrongPassword(std::uint32_t host, Milliseconds now)
{
    if (isLimited(host))
        m_addresses[host].wrongPasswords.take(now);
}

bool AddressLimits::mayMakeAccount(std::uint32_t host, Milliseconds now)
{
    const auto found = m_addresses.find(host);
    return found == m_addresses.end() || found->second.accounts.waitFor(now) == 0;
}

void AddressLimits::countAccount(std::uint32_t host, Milliseconds now)
{
    if (isLimited(host))
        m_addresses[host].accounts.take(now);
}

void AddressLimits::forgetUnused(Milliseconds now)
{
    std::erase_if(m_addresses,
                  [now](const auto& entry)
                  {
                      const Address& address = entry.second;
                      return address.connections == 0 && address.wrongPasswords.isUnused(now) &&
                             address.accounts.isUnused(now);
                  });
}

} // namespace Server
