// Addresses as people and other machines write them, this machine's own address, and the look-up of names.
#pragma once

#include "platform/sockets.h"

#include <atomic>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

// The text "1.2.3.4:port:port2", of which any part may be missing.
struct NetAddrParts
{
    std::uint32_t host = 0; // 0 if missing
    std::optional<std::uint16_t> port, secondPort;
};
// A part of the address above 255 carries into the part before it; a port above 65535 counts as missing.
NetAddrParts NetAddrParse(std::string_view text);

// Returns 0 unless the text is exactly four numbers from 0 to 255 joined by dots.
std::uint32_t NetAddrFromText(std::string_view dotted);
std::string NetAddrText(std::uint32_t host);

// Returns the address under which the host knows this machine. Without a route to the host, which is usual
// for machines joined by a single cable, it is the address of the first network interface, or 0 if there is
// none.
std::uint32_t NetAddrLocalFor(std::uint32_t host);
std::uint32_t NetAddrLocal(); // towards other machines of the same private network

// Whether the address belongs to this machine or to a private network, and means something else elsewhere.
bool NetAddrIsPrivate(std::uint32_t host);
// Returns the address at which this machine can reach another player. `seen` is his address as the service
// sees it, and `service` the address at which this machine sees the service. If he is in the service's own
// network, he can only be reached at the service's address.
std::uint32_t NetAddrThrough(std::uint32_t seen, std::uint32_t service);

// Looks up a host's address on a thread of its own. May be destroyed at any time.
class NetHostLookup
{
public:
    enum class Status
    {
        pending = 0,
        done = 1,
        notFound = -1,
        malformed = -2 // digits and dots that are no address
    };

    explicit NetHostLookup(std::string_view nameOrAddress);

    Status status() const { return m_answer->status; }
    std::uint32_t address() const { return m_answer->address; } // once done

private:
    struct Answer
    {
        std::atomic<Status> status = Status::pending;
        std::uint32_t address = 0;
    };
    std::shared_ptr<Answer> m_answer;
};
