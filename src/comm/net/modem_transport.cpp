#include "comm/net/modem_transport.h"

#include "platform/files.h"
#include "system/print.h"
#include "system/settings.h"

#include <filesystem>
#include <system_error>

namespace
{

constexpr std::string_view kModemNumber = "0"; // there is only one
// Before each call: the modem has to notice that its port was closed, or it would still be in the last call.
constexpr std::chrono::seconds kModemPause(1);
constexpr std::chrono::milliseconds kModemWatch(100);

} // namespace

TransportModem::TransportModem(ModemDevice modem, int largestPacket, int receiveSlots, int sendSlots)
    : m_modem(std::move(modem)), m_serial(largestPacket, receiveSlots, sendSlots),
      m_thread([this] { work(); })
{
}

TransportModem::~TransportModem()
{
    {
        const std::lock_guard guard(m_lock);
        m_ending = true;
        ++m_order;
    }
    m_changed.notify_all();
    m_thread.join();
}

std::unique_ptr<Transport> TransportCreateModem(int largestPacket, int receiveSlots, int sendSlots)
{
    const char* const device = VAR_getstring("MODEM");
    if (!device || !*device)
        return nullptr;
    if (!PLATFORM_stamp(device))
    {
        PRINT_channelmessage(PrintChannel::connection, "TransportCreateModem - no device %s\n", device);
        return nullptr;
    }
    try
    {
        return std::make_unique<TransportModem>(ModemDevice{device, VAR_getint("MODEM_BAUD")}, largestPacket,
                                                receiveSlots, sendSlots);
    }
    catch (const std::system_error& error)
    {
        PRINT_channelmessage(PrintChannel::connection, "TransportCreateModem - %s\n", error.what());
        return nullptr;
    }
}

// The device's file name, without colons, which end a name in addresses and lists.
std::string TransportModem::modemName() const
{
    std::string name = std::filesystem::path(m_modem.path).filename();
    std::ranges::replace(name, ':', '-');
    return name;
}

int TransportModem::resolve(std::string_view name, std::string& text, std::string_view)
{
    if (name.empty())
        return kTransportNoName;
    text = name == "localhost" ? modemName() : name == modemName() ? std::string(kModemNumber) : "*";
    return 1;
}

int TransportModem::listen(std::string_view address)
{
    return start(address.substr(0, address.find(':')), "", State::waiting);
}

int TransportModem::connect(std::string_view address)
{
    const std::size_t colon = address.find(':');
    if (colon == std::string_view::npos || !MODEM_isNumber(address.substr(colon + 1)))
        return kTransportBadAddress;
    return start(address.substr(0, colon), address.substr(colon + 1), State::dialling);
}

int TransportModem::start(std::string_view device, std::string_view number, State state)
{
    if (device != kModemNumber && device != modemName())
        return kTransportNoDevice;
    const std::lock_guard guard(m_lock);
    if (m_state != State::ready)
        return kTransportWrongState;
    m_number = number;
    m_state = state;
    m_changed.notify_all();
    return 0;
}

void TransportModem::disconnect()
{
    {
        const std::lock_guard guard(m_lock);
        m_state = State::ready;
        ++m_order;
    }
    m_changed.notify_all();
    m_serial.disconnect();
}

TransportState TransportModem::state()
{
    const std::lock_guard guard(m_lock);
    switch (m_state)
    {
    case State::dialling:
    case State::waiting:
        return TransportState::connecting;
    case State::connected:
        return m_serial.state();
    case State::redialling:
    case State::waitingAgain:
        return TransportState::connected;
    case State::ready:
    case State::failed:
        break;
    }
    return TransportState::idle;
}

void TransportModem::work()
{
    std::unique_lock guard(m_lock);
    while (!m_ending)
        switch (m_state)
        {
        case State::ready:
        case State::failed:
            m_changed.wait(guard);
            break;
        case State::connected:
            watchCall(guard);
            break;
        default:
            placeCall(guard);
        }
}

// Dials or answers. The lock is free meanwhile, so that the owner can change his mind.
void TransportModem::placeCall(std::unique_lock<std::mutex>& guard)
{
    const auto isWanted = [this, order = m_order.load()] { return m_order == order; };
    if (m_changed.wait_for(guard, kModemPause, [&] { return !isWanted(); }))
        return;
    const std::string number = m_number;
    guard.unlock();
    ModemCall call = number.empty() ? MODEM_answer(m_modem, isWanted) : MODEM_dial(m_modem, number, isWanted);
    guard.lock();
    if (!isWanted())
        return;
    if (call.outcome == ModemCall::Outcome::connected)
    {
        if (m_state == State::dialling)
            m_serial.connect(std::move(call.port));
        else if (m_state == State::waiting)
            m_serial.listen(std::move(call.port));
        else
            m_serial.resume(std::move(call.port));
        m_state = State::connected;
    }
    else if (call.outcome == ModemCall::Outcome::noModem)
    {
        m_serial.disconnect();
        m_state = State::failed;
    }
}

void TransportModem::watchCall(std::unique_lock<std::mutex>& guard)
{
    m_changed.wait_for(guard, kModemWatch);
    if (m_state != State::connected || !m_serial.hasLostCall())
        return;
    PRINT_channelmessage(PrintChannel::connection, "TransportModem - the call has dropped\n");
    const bool answers = m_number.empty();
    if (m_serial.suspend())
        m_state = answers ? State::waitingAgain : State::redialling;
    else
    {
        m_serial.disconnect(); // the other machine had not answered yet
        m_state = answers ? State::waiting : State::dialling;
    }
}
