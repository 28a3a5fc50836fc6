// What lies between the two machines of lab link. Each kind of line has a file of its own and registers
// itself:
//
//     static const Lab::LinkLineKind kSerial("serial", {.damaged = 0.01}, openSerialLine);
//
// The machines are processes of their own, and the process that started them carries what they send.
#pragma once

#include "comm/net/transport.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace Lab
{

struct LineFaults
{
    // Percent of all datagrams, or of all bytes where the line carries bytes.
    double lost = 0, doubled = 0, overtaken = 0, damaged = 0;
    double strange = 0;        // datagrams from others: noise and damaged copies
    int delay = 0, jitter = 0; // milliseconds one way, and how much that varies up and down
    int baud = 115200;         // of a serial line: ten bits make a byte
    std::uint32_t seed = 1;
};

class LinkLine
{
public:
    virtual ~LinkLine() = default;

    // For machine 0, the host, or machine 1, the guest; called in its process.
    virtual std::unique_ptr<Transport> createTransport(int machine) const = 0;
    virtual std::string hostAddress() const = 0;  // to listen on
    virtual std::string guestAddress() const = 0; // to connect to

    // Carries what has been sent. Returns after that time at the latest.
    virtual void carry(int milliseconds) = 0;
};

struct LinkLineKind
{
    using Open = std::function<std::unique_ptr<LinkLine>(const LineFaults&)>;

    LinkLineKind(std::string name, LineFaults checkFaults, Open open);

    std::string name;       // for --over
    LineFaults checkFaults; // under which --check expects every packet to arrive
    Open open;              // returns null if this machine can't have such a line
};
std::vector<const LinkLineKind*>& lineKinds();

} // namespace Lab
