// What menus and input need of the link besides control.h, by commands: connecting, the machines' names,
// exchanging blocks, and small events. front_end_link.h has the functions behind them. Main thread only.
#pragma once

#include <cstdint>

// Behind each: what pointer and value mean, and the result, which is 0 if nothing else is said.
enum FeCommMessage : int
{
    FECOMM_MSG_INIT, // forgets all events, as do the next two
    FECOMM_MSG_SHUTDOWN,
    FECOMM_MSG_FLUSHEVENTS,
    FECOMM_MSG_GETLOCALNAME,   // pointer: a CommName (control.h) to fill with this machine's, as in all GETs
    FECOMM_MSG_SETLOCALNAME,   // pointer: a CommName to take over, as in the next one
    FECOMM_MSG_SETNAME,        // value: whose
    FECOMM_MSG_GETNAME,        // value: whose
    FECOMM_MSG_CONNECT,        // FECOMM_connect. Whether it is connected
    FECOMM_MSG_SETUPLINK,      // FECOMM_setUpLink
    FECOMM_MSG_ISMYSIDE,       // whether the menus follow this machine
    FECOMM_MSG_ISMYSIDEORHOST, // the same, or the host
    FECOMM_MSG_GETCURRENTNAME, // of the machine that left last
    FECOMM_MSG_RANDOM,         // a random number of 16 bits, the same on all machines
    FECOMM_MSG_SETCHECKBYTE,   // value: a checksum of the game, which FRAMEDONE passes on
    FECOMM_MSG_POSTEVENT,      // value: made by FECOMM_event. Of more than 16, the oldest is lost
    FECOMM_MSG_NOP,
    FECOMM_MSG_FRAMEDONE,        // after each input frame, which also delivers the events
    FECOMM_MSG_PEEKEVENT,        // the first delivered event, 0 for none
    FECOMM_MSG_COUNTEVENTS,      // delivered or not
    FECOMM_MSG_TAKEEVENT,        // as PEEKEVENT, and removes it
    FECOMM_MSG_APPLYEVENT,       // value: the event. Does what it says. 1
    FECOMM_MSG_EXCHANGEINFO,     // pointer: a block that the host sends to the others, value: its length. 1
    FECOMM_MSG_EXCHANGEINFOBACK, // the same, but of two peers the guest sends. 1
    FECOMM_MSG_UNUSED,
    FECOMM_MSG_GETFLAGS // always 0
};
int FECOMM_control(FeCommMessage message, void* pointer = nullptr, int value = 0);

enum class FeCommEvent : std::uint16_t
{
    machineLeft = 4, // the value is its number; nobody plays with its controllers any more
    linkEnded = 5
};
constexpr int FECOMM_event(FeCommEvent kind, std::uint16_t value)
{
    constexpr std::uint32_t kIsEvent = 0x80000000;
    return int(kIsEvent | std::uint32_t(kind) << 16 | value);
}
