// What keeps one client from taking the service away from all others.
#pragma once

#include <cstdint>
#include <unordered_map>

namespace Server
{

using Milliseconds = std::int64_t; // since some fixed moment, or a length of time

// Grants a number of actions at once and, after these, one each interval.
class Allowance
{
public:
    constexpr Allowance(int atOnce, Milliseconds interval) : m_atOnce(atOnce), m_interval(interval) {}

    bool take(Milliseconds now) // false if there is none left
    {
        if (waitFor(now) > 0)
            return false;
        m_usedUntil = (m_usedUntil > now ? m_usedUntil : now) + m_interval;
        return true;
    }

    // Returns how long it takes until there is one again, 0 if there is one now.
    Milliseconds waitFor(Milliseconds now) const
    {
        const Milliseconds wait = m_usedUntil - now - (m_atOnce - 1) * m_interval;
        return wait > 0 ? wait : 0;
    }

    bool isUnused(Milliseconds now) const { return m_usedUntil <= now; }

private:
    int m_atOnce;
    Milliseconds m_interval;
    Milliseconds m_usedUntil = 0; // each action uses up one interval
};

// Limits for each address from elsewhere. Private ones have none: people of one network know each other.
class AddressLimits
{
public:
    // In a test, 127.1.0.0 to 127.1.255.255 count as addresses from elsewhere.
    explicit AddressLimits(bool testing) : m_testing(testing) {}

    bool connect(std::uint32_t host); // false if the address has too many connections
    void disconnect(std::uint32_t host);

    bool mayTryPassword(std::uint32_t host, Milliseconds now);
    void countWrongPassword(std::uint32_t host, Milliseconds now);
    bool mayMakeAccount(std::uint32_t host, Milliseconds now);
    void countAccount(std::uint32_t host, Milliseconds now);

    void forgetUnused(Milliseconds now); // to be called now and then

private:
    static constexpr int kConnections = 50;
    static constexpr Milliseconds kMinute = 60'000, kDay = 24 * 60 * kMinute;
    static constexpr int kWrongPasswordsAMinute = 5, kAccountsADay = 10;

    struct Address
    {
        int connections = 0;
        Allowance wrongPasswords{kWrongPasswordsAMinute, kMinute / kWrongPasswordsAMinute};
        Allowance accounts{kAccountsADay, kDay / kAccountsADay};
    };

    bool isLimited(std::uint32_t host) const;

    bool m_testing;
    std::unordered_map<std::uint32_t, Address> m_addresses;
};

} // namespace Server
