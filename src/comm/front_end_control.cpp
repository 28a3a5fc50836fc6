#include "comm/front_end_control.h"

#include "comm/control.h"
#include "comm/front_end_link.h"
#include "input/machines.h"
#include "input/sides.h"
#include "system/random.h"

namespace
{

struct LinkEvents
{
    static constexpr std::size_t kMost = 16;
    std::deque<int> delivered, queued;

    void post(int event)
    {
        if (delivered.size() + queued.size() == kMost)
            (delivered.empty() ? queued : delivered).pop_front();
        queued.push_back(event);
    }
    void deliver()
    {
        delivered.insert(delivered.end(), queued.begin(), queued.end());
        queued.clear();
    }
    int take()
    {
        const int event = delivered.empty() ? 0 : delivered.front();
        if (event)
            delivered.pop_front();
        return event;
    }
};
LinkEvents s_linkEvents;
CommName s_leaverName{};
std::uint8_t s_checkByte = 0;

CommName& nameOf(int machine)
{
    return FECOMM_names[std::size_t(machine & (kMachines - 1))];
}

void applyEvent(int event)
{
    const int machine = event & 0xFFFF;
    switch (FeCommEvent(event >> 16 & 0x7FFF))
    {
    case FeCommEvent::machineLeft:
        s_leaverName = nameOf(machine);
        INPUTSYS_unassignall(machine);
        break;
    case FeCommEvent::linkEnded:
        COMM_control(COMM_MSG_STOP);
        INPUTSYS_resetsides();
        break;
    }
}

void exchangeBlock(void* pointer, int length, InfoSender sender)
{
    const std::span bytes(static_cast<std::byte*>(pointer), std::size_t(std::max(length, 0)));
    std::vector<std::byte> block(bytes.begin(), bytes.end());
    if (FECOMM_exchangeInfo(block, sender))
        std::copy_n(block.begin(), std::min(block.size(), bytes.size()), bytes.begin());
}

} // namespace

int FECOMM_control(FeCommMessage message, void* pointer, int value)
{
    CommName* const name = static_cast<CommName*>(pointer); // for the commands that have one
    switch (message)
    {
    case FECOMM_MSG_INIT:
    case FECOMM_MSG_SHUTDOWN:
    case FECOMM_MSG_FLUSHEVENTS:
        s_linkEvents = {};
        return 0;
    case FECOMM_MSG_GETLOCALNAME:
        *name = COMM_getMachineName();
        return 0;
    case FECOMM_MSG_SETLOCALNAME:
        COMM_setMachineName(COMM_readName(*name));
        return 0;
    case FECOMM_MSG_SETNAME:
        nameOf(value) = *name;
        return 0;
    case FECOMM_MSG_GETNAME:
        *name = nameOf(value);
        return 0;
    case FECOMM_MSG_CONNECT:
        return FECOMM_connect();
    case FECOMM_MSG_SETUPLINK:
        FECOMM_setUpLink();
        return 0;
    case FECOMM_MSG_ISMYSIDE:
        return FE_menuMachine == COMM_control(COMM_MSG_GETMACHINEID);
    case FECOMM_MSG_ISMYSIDEORHOST:
        return FE_menuMachine == COMM_control(COMM_MSG_GETMACHINEID) ||
               FE_menuMachine == COMM_control(COMM_MSG_GETHOSTID);
    case FECOMM_MSG_GETCURRENTNAME:
        *name = s_leaverName;
        return 0;
    case FECOMM_MSG_RANDOM:
        return RAND_next16();
    case FECOMM_MSG_SETCHECKBYTE:
        s_checkByte = std::uint8_t(value);
        return 0;
    case FECOMM_MSG_POSTEVENT:
        s_linkEvents.post(value);
        return 0;
    case FECOMM_MSG_FRAMEDONE:
        s_linkEvents.deliver();
        COMM_control(COMM_MSG_ADVANCEFRAME, nullptr, s_checkByte);
        return 0;
    case FECOMM_MSG_PEEKEVENT:
        return s_linkEvents.delivered.empty() ? 0 : s_linkEvents.delivered.front();
    case FECOMM_MSG_COUNTEVENTS:
        return int(s_linkEvents.delivered.size() + s_linkEvents.queued.size());
    case FECOMM_MSG_TAKEEVENT:
        return s_linkEvents.take();
    case FECOMM_MSG_APPLYEVENT:
        applyEvent(value);
        return 1;
    case FECOMM_MSG_EXCHANGEINFO:
        exchangeBlock(pointer, value, InfoSender::host);
        return 1;
    case FECOMM_MSG_EXCHANGEINFOBACK:
        exchangeBlock(pointer, value, InfoSender::guest);
        return 1;
    case FECOMM_MSG_NOP:
    case FECOMM_MSG_UNUSED:
    case FECOMM_MSG_GETFLAGS:
        break;
    }
    return 0;
}
