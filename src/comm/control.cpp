/*
 * Carries out numbered commands for the link to other machines. COMM_control first tries those
 * that concern only this machine, then searches a table whose handlers work on Comm::Core. While
 * the link isn't in use, commands that aren't marked as starting it get a fixed answer. Name,
 * addresses, modem and callbacks are kept in one shared record. What the link reports is noted in
 * two atomics, and a periodic task later passes it on to the callbacks.
 */
#include "comm/control.h"

#include "comm/auto_start.h"
#include "comm/front_end_link.h"
#include "comm/linked_game.h"
#include "comm/net/address.h"
#include "comm/net/modem_transport.h"
#include "system/periodic.h"
#include "system/print.h"
#include "system/text.h"
#include "system/timer.h"

#include <cstring>

namespace
{

struct OwnData
{
    CommName name{};
    std::uint32_t localAddress = 0; // 0 until COMM_getLocalAddress() is first called
    std::string remoteAddress;
    int modemDevice = 0;
    std::string modemNumber; // empty to wait for a call
    // Indexed by CommEvent; the + 1 gives the last event a place too.
    std::array<CommCallback, COMM_CB_QUERY + 1> callbacks;
};
OwnData s_ownData;

std::uint32_t localAddress()
{
    // Looked up once and then kept, until start() sets it back to 0.
    if (s_ownData.localAddress == 0)
        s_ownData.localAddress = NetAddrLocal();
    return s_ownData.localAddress;
}

// ---- Events. The timer thread notes them, the main thread reports them.

constexpr int kNobody = -1;
// Holds one machine only: a second loss before the next report replaces the first.
std::atomic<int> s_lostMachine = kNobody;
std::atomic<bool> s_outOfSync = false;

void callCallback(CommEvent event, int parameter)
{
    PRINT_message("COMMMISC_callCallback: msgCode <%d> msgParam <%d>\n", event, parameter);
    if (const CommCallback callback = s_ownData.callbacks[event]) // a copy, for it may set another
        callback(event, parameter);
}

void reportEvents()
{
    // Reading and clearing are one step, so an event noted meanwhile isn't wiped out but stays for
    // the next run.
    if (s_outOfSync.exchange(false))
        callCallback(COMM_CB_OUTOFSYNCH, 0);
    if (const int machine = s_lostMachine.exchange(kNobody); machine != kNobody)
        callCallback(COMM_CB_MACHINELOST, machine);
}

// ---- What the commands do

struct Request
{
    Comm::Core& core;
    void* pointer;
    int value;
};

std::span<const std::byte> dataAt(const void* pointer, int length)
{
    // A null pointer or a negative length gives an empty span, so the callers need no checks of
    // their own.
    return {static_cast<const std::byte*>(pointer), std::size_t(pointer ? std::max(length, 0) : 0)};
}

int giveMessage(const Request& request, const std::optional<Comm::INFO>& message)
{
    if (!message)
        return 0;
    const std::size_t room = dataAt(request.pointer, request.value).size();
    std::copy_n(message->data.begin(), std::min(message->data.size(), room),
                static_cast<std::byte*>(request.pointer));
    // A message from machine 2 gives 3, so that a sender numbered 0 differs from no message. This
    // machine's own message gives 0, although its bytes have been copied.
    return message->sender == request.core.id() ? 0 : message->sender + 1;
}

int measureRoundTrip(Comm::Core& core, int timeout)
{
    const std::optional<int> ticks = core.ping(timeout);
    // At least 1, because answers within the same tick are usual in a local network, and 0 means none.
    return ticks ? std::max(*ticks, 1) : 0;
}

// All machines must call this at the same point, because the guests wait here for the host's
// message. If none comes, a guest returns the rate it measured itself.
int exchangeRate(Comm::Core& core)
{
    int rate = core.sendRate();
    if (core.isHost())
        core.sendData(dataAt(&rate, sizeof rate));
    else
        giveMessage({core, &rate, sizeof rate}, core.waitData());
    return rate;
}

int start(Comm::Core& core)
{
    // An existing game is kept, since core.start() below would close its links.
    if (core.isConnected())
        return 1;
    NET_startup(); // in case that the lobby has shut the network down
    core.start();
    core.links().expectSeveral(false);
    FECOMM_matchKey.clear();
    s_ownData.localAddress = 0; // the machine may be on another network now
    // Both notes are cleared after core.start() has closed the old links, so that events of the
    // earlier game aren't reported in the new one.
    s_lostMachine = kNobody;
    s_outOfSync = false;
    switch (core.mode())
    {
    case Comm::Mode::none:
        return 0;
    case Comm::Mode::modem:
        // A modem begins to connect at once; for the two network modes COMMNETW_ConnectIP does
        // that later.
        core.links().connectModem(COMM_getModemDevice(s_ownData.modemDevice), s_ownData.modemNumber);
        return 0;
    case Comm::Mode::clientServer:
    case Comm::Mode::peers:
        return 1;
    }
    return 0;
}

bool sendInput(Comm::Core& core, const void* record, int length)
{
    MachineBlock block;
    // Only a record of exactly this size is taken; anything else is refused before it is read.
    if (!record || length != sizeof block)
        return false;
    std::memcpy(&block, record, sizeof block);
    return core.sendInput(block);
}

// Hands a frame over in the form of a packet. The caller's memory must have room for a whole
// Comm::Packet, because all of it is copied.
int takeFrame(Comm::Core& core, void* pointer)
{
    const std::optional<Comm::Frame> frame = core.takeFrame();
    if (!frame)
        return 0;
    Comm::Packet packet;
    // The kind stands above the lowest three bits: 3, for a frame, gives 24.
    packet.head = std::uint8_t(int(Comm::PacketKind::frame) << 3);
    packet.length = sizeof frame->input;
    packet.presentMask = frame->presentMask;
    std::memcpy(packet.payload.data(), &frame->input, sizeof frame->input);
    std::memcpy(pointer, &packet, sizeof packet);
    return int(Comm::PacketKind::frame);
}

void setModemDial(Comm::Core& core, const char* number, int device)
{
    constexpr std::size_t kLongestNumber = 60;
    s_ownData.modemDevice = device;
    s_ownData.modemNumber = std::string_view(number ? number : "").substr(0, kLongestNumber);
    // The machine that dials becomes the creator, and the one that waits for a call, with a null
    // number, doesn't.
    core.setCreator(number != nullptr);
}

// ---- The table

// Makes a handler of a function without a result: the command then returns 1.
template<auto action>
int run(const Request& request)
{
    // The comma discards the void result and yields 1. Other results are cast, so that a bool
    // becomes 0 or 1 and a Comm::Mode its number.
    if constexpr (std::is_void_v<decltype(action(request))>)
        return action(request), 1;
    else
        return int(action(request));
}

struct Command
{
    CommMessage message;
    int idleResult; // the answer while the link isn't in use, for questions that must not start it
    int (*run)(const Request& request);
};
constexpr int kStartsLink = -1; // a special idle result: this command starts the link

using Ask = const Request&;
// The idle results describe a machine that plays alone: it is the host, has the host's number and
// counts one machine. The handler of INIT is empty because COMM_control has already called
// COMM_get() for it. SETBUSY turns its value round: 0 makes the core busy. The order of the
// entries doesn't matter, but a message must not occur twice, as the first match is taken.
constexpr Command kCommands[] = {
    {COMM_MSG_INIT, kStartsLink, run<[](Ask) {}>},
    {COMM_MSG_SHUTDOWN, 1, run<[](Ask r) { r.core.stop(); }>},
    {COMM_MSG_POLL, 0, run<[](Ask r) { return r.core.poll(); }>},
    {COMM_MSG_SETMODE, kStartsLink, run<[](Ask r) { r.core.setMode(Comm::Mode(r.value)); }>},
    {COMM_MSG_SETCREATOR, kStartsLink, run<[](Ask r) { r.core.setCreator(r.value != 0); }>},
    {COMM_MSG_GETMODE, 0, run<[](Ask r) { return r.core.mode(); }>},
    {COMM_MSG_NOP, 1, run<[](Ask) {}>},
    {COMM_MSG_ISSTARTED, 0, run<[](Ask r) { return r.core.isStarted(); }>},
    {COMM_MSG_START, kStartsLink, run<[](Ask r) { return start(r.core); }>},
    {COMM_MSG_STOP, 1, run<[](Ask r) { r.core.stop(); }>},
    {COMM_MSG_GETHOSTID, Comm::kHostId, run<[](Ask) { return Comm::kHostId; }>},
    {COMM_MSG_GETMACHINEID, Comm::kHostId, run<[](Ask r) { return r.core.id(); }>},
    {COMM_MSG_ISHOST, 1, run<[](Ask r) { return r.core.isHost(); }>},
    {COMM_MSG_GETSTATUS, 0, run<[](Ask r) { return r.core.status(); }>},
    {COMM_MSG_ISCONNECTED, 0, run<[](Ask r) { return r.core.isConnected(); }>},
    {COMM_MSG_ISPRESENT, 0, run<[](Ask r) { return r.core.isPresent(r.value); }>},
    {COMM_MSG_GETACTIVECOUNT, 0, run<[](Ask r) { return r.core.countOthers(); }>},
    {COMM_MSG_GETPENDINGCOUNT, 0, run<[](Ask r) { return r.core.countPending(); }>},
    {COMM_MSG_GETMACHINECOUNT, 1, run<[](Ask r) { return r.core.countMachines(); }>},
    {COMM_MSG_MUSTWAIT, 0, run<[](Ask r) { return r.core.mustWait(); }>},
    {COMM_MSG_SETBUSY, 1, run<[](Ask r) { r.core.setBusy(r.value == 0); }>},
    {COMM_MSG_PAUSEREMOTE, 1, run<[](Ask r) { r.core.pauseOthers(r.value != 0); }>},
    {COMM_MSG_ISPAUSEDBYREMOTE, 0, run<[](Ask r) { return r.core.isPausedByHost(); }>},
    {COMM_MSG_RESETBARRIER, 1, run<[](Ask r) { r.core.resetBarrier(); }>},
    {COMM_MSG_SYNCHRONISE, 0, run<[](Ask r) { return r.core.synchronise(); }>},
    {COMM_MSG_SETACTIVE, 1, run<[](Ask r) { r.core.setExchangeActive(r.value != 0); }>},
    {COMM_MSG_ADVANCEFRAME, 1, run<[](Ask r) { r.core.advanceFrame(std::uint8_t(r.value)); }>},
    {COMM_MSG_SENDINPUT, 0, run<[](Ask r) { return sendInput(r.core, r.pointer, r.value); }>},
    {COMM_MSG_GETFRAME, 0, run<[](Ask r) { return takeFrame(r.core, r.pointer); }>},
    {COMM_MSG_SENDMARKER, 0, run<[](Ask r) { return r.core.sendMarker(std::uint32_t(r.value)); }>},
    {COMM_MSG_TAKEMARKER, 0,
     run<[](Ask r) { return r.core.takeMarker(std::uint32_t(r.value)) ? r.value : 0; }>},
    {COMM_MSG_PEEKMARKER, 0, run<[](Ask r) { return r.core.peekMarker(); }>},
    {COMM_MSG_BROADCAST, 0, run<[](Ask r) { return r.core.broadcast(dataAt(r.pointer, r.value)); }>},
    {COMM_MSG_GETBROADCAST, 0, run<[](Ask r) { return giveMessage(r, r.core.takeBroadcast()); }>},
    {COMM_MSG_SENDDATA, 0, run<[](Ask r) { return r.core.sendData(dataAt(r.pointer, r.value)); }>},
    {COMM_MSG_GETDATA, 0, run<[](Ask r) { return giveMessage(r, r.core.takeData()); }>},
    {COMM_MSG_WAITDATA, 0, run<[](Ask r) { return giveMessage(r, r.core.waitData()) != 0; }>},
    {COMM_MSG_GETMODEMDEVICE, kStartsLink, run<[](Ask r) { return !COMM_getModemDevice(r.value).empty(); }>},
    {COMM_MSG_SETMODEMDIAL, kStartsLink,
     run<[](Ask r) { setModemDial(r.core, static_cast<const char*>(r.pointer), r.value); }>},
    {COMM_MSG_PING, 0, run<[](Ask r) { return measureRoundTrip(r.core, r.value); }>},
    {COMM_MSG_EXCHANGERATE, 0, run<[](Ask r) { return exchangeRate(r.core); }>},
    {COMM_MSG_GETSTATUS2, 0, run<[](Ask r) { return r.core.isOutOfSync(); }>},
    {COMM_MSG_AUTOSTART, kStartsLink, run<[](Ask) { COMM_autoStart(); }>}};

// Answers the commands that concern only this machine and need no link.
std::optional<int> answerAlone(CommMessage message, void* pointer, int value)
{
    switch (message)
    {
    case COMM_MSG_SETMACHINENAME:
        if (pointer)
            COMM_setMachineName(static_cast<const char16_t*>(pointer));
        return 1;
    case COMM_MSG_GETMACHINENAME:
        *static_cast<CommName*>(pointer) = s_ownData.name;
        return 1;
    case COMM_MSG_GETINFOBLOCK: // nothing fills the block
        if (pointer)
            *static_cast<CommInfoBlock*>(pointer) = {};
        return 0;
    case COMM_MSG_CLEARINFOBLOCK:
        return 1;
    case COMM_MSG_GETLOCALADDRESS:
        // An address with its highest bit set comes out negative; a cast to std::uint32_t restores
        // it, as SETREMOTEADDRESS does below.
        return int(localAddress());
    case COMM_MSG_SETREMOTEADDRESS:
        // A number takes precedence over a text. With neither, the address becomes empty, which
        // means to listen.
        if (value)
            COMM_setRemoteAddress(NetAddrText(std::uint32_t(value)));
        else
            COMM_setRemoteAddress(pointer ? static_cast<const char*>(pointer) : "");
        return 1;
    case COMM_MSG_PUTMACHINENAME:
        // The place in the array is this machine's number. While the link isn't in use that is the
        // host's, and asking doesn't start the link.
        static_cast<CommName*>(pointer)[COMM_control(COMM_MSG_GETMACHINEID)] = s_ownData.name;
        return 1;
    case COMM_MSG_SETCALLBACK:
        // A number that is no CommEvent is ignored, as it would index past the callbacks; the
        // answer is 1 all the same.
        if (pointer && value >= 0 && value < int(s_ownData.callbacks.size()))
            COMM_setCallback(CommEvent(value), *static_cast<const CommCallback*>(pointer));
        return 1;
    default:
        // Empty means that the command isn't one of these, and COMM_control goes on to the table.
        return {};
    }
}

} // namespace

int COMM_control(CommMessage message, void* pointer, int value)
{
    // These come before COMM_get() is reached, so setting a name or an address doesn't start the
    // link.
    if (const std::optional<int> answer = answerAlone(message, pointer, value))
        return *answer;
    const auto command = std::ranges::find(kCommands, message, &Command::message);
    // An unknown command answers 1, like one without a result.
    if (command == std::end(kCommands))
        return 1;
    // ISPRESENT can't have a fixed answer, because it depends on the machine asked for: alone,
    // only the host's number, which is this machine's, is present.
    if (!COMM_isUsed() && command->idleResult != kStartsLink)
        return message == COMM_MSG_ISPRESENT ? value == Comm::kHostId : command->idleResult;
    return command->run({COMM_get(), pointer, value});
}

void COMM_watchEvents(Comm::Core& core)
{
    // The handlers only store a value. They can be called while the core's lock is held, as from
    // giveUp(), whereas the callbacks run later, from the periodic task.
    core.onMachinesLost = [](int machine) { s_lostMachine = machine; };
    core.onOutOfSync = [] { s_outOfSync = true; };
    SYNCTASK_add(reportEvents, 0, 0);
}

void COMM_setCallback(CommEvent event, CommCallback callback)
{
    if (callback)
        s_ownData.callbacks[event] = std::move(callback);
}

void COMM_setMachineName(std::u16string_view name)
{
    WSTR_ncopyfill(s_ownData.name.text, name);
    // Cleared first, so that no digits of a longer, older stamp remain behind the new one. The
    // ticks have at least four digits: 57 becomes "0057".
    s_ownData.name.stamp = {};
    std::snprintf(s_ownData.name.stamp.data(), s_ownData.name.stamp.size(), "%04u", TIMER_getticks());
}

const CommName& COMM_getMachineName()
{
    return s_ownData.name;
}

std::u16string COMM_readName(const CommName& name)
{
    // A name of the full 25 characters has no zero at its end; the search then stops at the end of
    // the array, and all of it is the name.
    const auto end = std::ranges::find(name.text, u'\0');
    return std::u16string(name.text.begin(), end);
}

std::string COMM_getLocalAddress()
{
    return NetAddrText(localAddress());
}

void COMM_setRemoteAddress(std::string_view address)
{
    s_ownData.remoteAddress = address;
}

std::string COMM_getModemDevice(int index)
{
    // A machine has at most one modem, which the setting MODEM names.
    constexpr int kLargestPacket = 254, kSlots = 32;
    std::string name;
    // Only index 0 is tried. For another index, or if no transport can be made, the name stays
    // empty, which COMM_MSG_GETMODEMDEVICE reports as no device.
    if (const auto modem = index == 0 ? TransportCreateModem(kLargestPacket, kSlots, kSlots) : nullptr)
        modem->resolve("localhost", name, ":");
    return name;
}

void COMMNETW_ConnectIP()
{
    Comm::Core& core = COMM_get();
    const std::string_view address = s_ownData.remoteAddress;
    // Without a port in the address, 0 is passed on, which stands for the usual one.
    core.links().setRemotePort(NetAddrParse(address).port.value_or(0));
    // "host:5000" is cut to "host". Without a colon find() returns npos, and substr() then keeps
    // the whole text.
    core.links().connect(core.isCreator(), address.substr(0, address.find(':')));
}
