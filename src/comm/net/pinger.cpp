#include "comm/net/pinger.h"

#include "comm/net/worker.h"
#include "system/byte_order.h"

namespace
{

// An echo message: type, code, checksum, identifier and sequence number (the system fills in the checksum and
// the identifier), then our mark, the time of sending and the data.
constexpr std::byte kEchoRequest{8}, kEchoReply{0};
constexpr std::size_t kSequenceAt = 6, kMarkAt = 8, kTickAt = 12, kDataAt = 16;
constexpr std::string_view kEchoMark = "sPSg";
constexpr std::size_t kMostData = 1024;

} // namespace

std::unique_ptr<Pinger> Pinger::create()
{
    Socket socket(SocketKind::ping);
    return socket.isOpen() ? std::unique_ptr<Pinger>(new Pinger(std::move(socket))) : nullptr;
}

int Pinger::send(std::uint32_t host, std::string_view data)
{
    if (data.size() > kMostData)
        return -1;
    m_lastNumber = m_lastNumber == 0xFFFF ? 1 : m_lastNumber + 1;
    std::vector<std::byte> message(kDataAt + data.size());
    message[0] = kEchoRequest;
    BYTES_writeBig<std::uint16_t>(&message[kSequenceAt], m_lastNumber);
    std::memcpy(&message[kMarkAt], kEchoMark.data(), kEchoMark.size());
    BYTES_writeLittle<std::uint32_t>(&message[kTickAt], NetNow());
    std::memcpy(message.data() + kDataAt, data.data(), data.size());
    return m_socket.sendTo(message, {host, 0}) > 0 ? m_lastNumber : -1;
}

std::optional<Pinger::Result> Pinger::result()
{
    std::array<std::byte, kDataAt + kMostData + 1> message; // one more, to notice what is too long
    SocketAddress from;
    for (int size; (size = m_socket.receive(message, &from)) > 0;)
    {
        if (std::size_t(size) < kDataAt || std::size_t(size) > kDataAt + kMostData ||
            message[0] != kEchoReply ||
            std::memcmp(&message[kMarkAt], kEchoMark.data(), kEchoMark.size()) != 0)
            continue;
        const NetTick sent = BYTES_readLittle<std::uint32_t>(&message[kTickAt]);
        return Result{
            std::max(std::int32_t(NetNow() - sent), 1), from.host,
            BYTES_readBig<std::uint16_t>(&message[kSequenceAt]),
            std::string(reinterpret_cast<const char*>(&message[kDataAt]), std::size_t(size) - kDataAt)};
    }
    return {};
}
