// Connects two machines by whichever transport succeeds first.
#pragma once

#include "comm/net/lan_name_service.h"
#include "comm/net/transport.h"

#include <array>

// Sums of these choose the transports that are tried.
enum TransportChoice : unsigned
{
    kUseUdp = 0x100,
    kUseTcp = 0x200,
    kUseSrp = 0x400,
    kUseModem = 0x800
};

class ZeZeza
{
public:
    enum class Role
    {
        listen,
        connect,
        find // a machine of the same network that looks for the same address text; one of the two listens
    };
    ZeZeza() = default;
    ~ZeZeza() { withdraw(); }
    ZeZeza(const ZeZeza&) = delete;
    ZeZeza& operator=(const ZeZeza&) = delete;

    // Starts anew. The address is what the transports take, such as "10.0.0.2:3658:3658"; the role of finding
    // needs one without the machine, such as ":3658". Returns false if nobody can be found: the network can't
    // be used, or the text is empty or longer than LanNameService::kLongestName.
    bool connect(Role role, std::string_view address, unsigned transports = kUseUdp);
    // Returns the first transport that has connected, or null while there is none. The others end.
    std::unique_ptr<Transport> complete();
    // Whether no transport can connect any more, because the other machine has closed the connection.
    bool isClosed() const;

    // Tells the machines of the network under which name this one can be found.
    LanNameService::Result advertise(std::string_view ownName, std::string_view machineName = {});
    // Returns the address of the machine that has advertised the name (empty: the own name), or 0.
    std::uint32_t query(std::string_view name, std::string_view machineName);

private:
    struct Candidate
    {
        std::unique_ptr<Transport> transport;
        NetTick grace = 0; // how long it must stay connected to win
        std::optional<NetTick> connectedSince;
    };

    void startCandidates(bool connecting, std::string_view address);
    void stopSearching();
    void withdraw(); // from the network's names

    unsigned m_transports = 0;
    std::array<Candidate, 4> m_candidates; // in the order in which they win
    std::string m_address, m_ownName, m_machineName;
    std::shared_ptr<LanNameService> m_search, m_directory;
};
