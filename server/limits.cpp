#include "server/limits.h"

#include "comm/net/address.h"

namespace Server
{

bool AddressLimits::isLimited(std::uint32_t host) const
{
    return !NetAddrIsPrivate(host) || (m_testing && host >> 16 == 0x7F01);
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
