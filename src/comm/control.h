// Commands for the link to other machines. Menus, match and the program's start use them to find out whether
// others take part, to connect, to wait for each other and to send messages. Commands return numbers; the
// functions below them return texts. Main thread only.
#pragma once

#include "comm/core.h"

#include <array>
#include <functional>
#include <string>
#include <string_view>

// The comments tell what pointer and value mean, and what the command returns; without such a remark it
// returns 1.
enum CommMessage : int
{
    COMM_MSG_INIT,       // starts the network and the exchange of packets
    COMM_MSG_SHUTDOWN,   // ends all links for good
    COMM_MSG_POLL,       // admits machines whose link has been established. Returns whether any is connected
    COMM_MSG_SETMODE,    // value: a Comm::Mode
    COMM_MSG_SETCREATOR, // value: whether this machine hosts the game
    COMM_MSG_GETMODE,    // the Comm::Mode
    COMM_MSG_NOP,        // does nothing
    COMM_MSG_ISSTARTED,  // whether the link was started and not stopped since
    COMM_MSG_START,      // forgets an earlier game, unless one is connected. 0 without a mode
    COMM_MSG_STOP,       // ends all links
    COMM_MSG_GETHOSTID,  // the host's number
    COMM_MSG_GETMACHINEID,    // this machine's number, from 0 to 3
    COMM_MSG_ISHOST,          // whether this machine is the host
    COMM_MSG_GETSTATUS,       // a sum of Comm::Status
    COMM_MSG_ISCONNECTED,     // whether another machine is in the game
    COMM_MSG_ISPRESENT,       // value: a machine. Whether it is in the game
    COMM_MSG_GETACTIVECOUNT,  // how many other machines are in the game
    COMM_MSG_GETPENDINGCOUNT, // how many are linked, but not admitted yet
    COMM_MSG_GETMACHINECOUNT, // how many play, with this one
    COMM_MSG_MUSTWAIT,        // whether the step that is due should be left out
    COMM_MSG_SETBUSY,         // value: 0 holds records, markers and messages back, 1 releases them
    COMM_MSG_PAUSEREMOTE,     // value: whether the others stand still; the host's to say
    COMM_MSG_ISPAUSEDBYREMOTE,
    COMM_MSG_RESETBARRIER,
    COMM_MSG_SYNCHRONISE,  // waits until all machines are here. 0 if nobody else is left
    COMM_MSG_SETACTIVE,    // value: whether frames wait for everybody's input; all machines say so
    COMM_MSG_ADVANCEFRAME, // value: a checksum of the game after this frame
    COMM_MSG_SENDINPUT,    // pointer: a MachineBlock, value: its length. 0 while busy
    COMM_MSG_GETFRAME,     // pointer: a Comm::Packet to fill. 3 for a frame, 0 if there is none
    COMM_MSG_SENDMARKER,   // value: a number, not 0, that all machines meet between the same two frames
    COMM_MSG_TAKEMARKER,   // value: the number. It, or 0 if another or none is next
    COMM_MSG_PEEKMARKER,   // the next marker, or 0
    COMM_MSG_BROADCAST,    // pointer: data, value: its length. 0 if nobody is there, as for the next two
    // Pointer: room for a message, value: how much. Longer messages are cut, and shorter ones leave the rest
    // as it was. The sender's number + 1, or 0 for none or for this machine's own message.
    COMM_MSG_GETBROADCAST,
    COMM_MSG_SENDDATA,       // as BROADCAST, but returns when every machine's link has taken the message
    COMM_MSG_GETDATA,        // as GETBROADCAST, for what was sent with SENDDATA
    COMM_MSG_WAITDATA,       // as GETDATA, but waits. 0 if the others have left
    COMM_MSG_GETMODEMDEVICE, // value: a device. Whether it exists; COMM_getModemDevice gives its name
    COMM_MSG_SETMODEMDIAL,   // pointer: the number to call, or null to wait for a call; value: the device
    COMM_MSG_SETMACHINENAME, // pointer: the name in UTF-16, of which 25 characters count
    COMM_MSG_GETMACHINENAME, // pointer: a CommName to fill
    COMM_MSG_GETINFOBLOCK,   // pointer: a CommInfoBlock to fill, or null. Its first word
    COMM_MSG_CLEARINFOBLOCK,
    COMM_MSG_GETLOCALADDRESS,  // as a number; COMM_getLocalAddress gives the text
    COMM_MSG_SETREMOTEADDRESS, // pointer: the address to connect to as a text, or null; value: or as a number
    COMM_MSG_PUTMACHINENAME,   // pointer: four CommNames, of which this machine's is filled
    COMM_MSG_SETCALLBACK,      // pointer: a CommCallback, value: a CommEvent
    COMM_MSG_PING, // value: a time-out in ticks. The round trip in ticks, at least 1; 0 without an answer
    COMM_MSG_EXCHANGERATE, // all machines get the rate at which the host has sent messages, in KB/s
    COMM_MSG_GETSTATUS2,   // whether the machines have played different matches since the start
    COMM_MSG_AUTOSTART     // connects as the settings say, without menus
};
int COMM_control(CommMessage message, void* pointer = nullptr, int value = 0);

// What the link reports. The function is called on the main thread, by the periodic tasks, so also within
// waits. It replaces the one that was set before.
enum CommEvent : int
{
    COMM_CB_FRAMEFLAGS, // never, as the next one and the last
    COMM_CB_SPARE,
    COMM_CB_MACHINELOST, // no other machine is left; the parameter tells who went last
    COMM_CB_OUTOFSYNCH,  // the machines play different matches
    COMM_CB_QUERY
};
using CommCallback = std::function<int(CommEvent event, int parameter)>;
void COMM_setCallback(CommEvent event, CommCallback callback); // an empty one changes nothing
void COMM_watchEvents(Comm::Core& core);                       // of which the callbacks hear

struct CommName
{
    std::array<char16_t, 25> text; // zeros follow a shorter name
    std::array<char, 20> stamp;    // when the name was set
};
static_assert(sizeof(CommName) == 70);
using CommInfoBlock = std::array<std::byte, 3460>;

void COMM_setMachineName(std::u16string_view name);
const CommName& COMM_getMachineName();
std::u16string COMM_readName(const CommName& name);

std::string COMM_getLocalAddress(); // under which other machines reach this one, such as "10.0.0.2"
// Where COMMNETW_ConnectIP connects to: an address, with ":" and a port if it isn't the usual one, or, for
// one that listens, nothing.
void COMM_setRemoteAddress(std::string_view address);
std::string COMM_getModemDevice(int index); // its name, or nothing

// Begins to listen for other machines, or to connect to the host. COMM_MSG_POLL completes the links.
void COMMNETW_ConnectIP();
