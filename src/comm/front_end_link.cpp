#include "comm/front_end_link.h"

#include "comm/control.h"
#include "comm/linked_game.h"
#include "comm/net_version.h"
#include "comm/shared_settings.h"
#include "comm/waiting_notice.h"
#include "db/database.h"
#include "db/texts.h"
#include "input/sides.h"
#include "kiv/host/random.h"
#include "system/periodic.h"
#include "system/print.h"
#include "system/random.h"
#include "system/text.h"
#include "system/timer.h"

bool FECOMM_connect()
{
    constexpr int kPatience = 30 * TIMER_getfrequency();
    Comm::Core& core = COMM_get();
    PRINT_message("FECOMM_MSG_CONNECT: calling COMMNETW_ConnectIP\n");
    COMMNETW_ConnectIP();
    PRINT_message("FECOMM_MSG_CONNECT: connecting....\n");
    const std::uint32_t began = TIMER_getticks();
    while (!core.poll() && int(TIMER_getticks() - began) < kPatience && !COMM_isWaitingEnded())
        TIMER_wait(1);
    const bool connected = core.isConnected() && FECOMM_setUpLink();
    PRINT_message(connected ? "FECOMM_MSG_CONNECT: connected as machine %d\n"
                            : "FECOMM_MSG_CONNECT: not connected, still machine %d\n",
                  core.id());
    return connected;
}

// Both generators and the menus' scripts go on from the host's number.
static bool shareRandomSeed()
{
    auto seed = std::uint32_t(RAND_next16());
    if (!FECOMM_exchangeValue(seed))
        return false;
    RAND_seed16({seed + 65, seed + 114, seed + 67, seed + 97, seed + 68, seed + 101});
    RAND_seed(seed);
    KivRandomSeed(seed);
    return true;
}

// Waits for one message of each other machine. Stops early if those that are missing have left.
template<class Take>
static void takeFromAll(Comm::Core& core, Take take)
{
    for (int missing = core.presentMask() & ~(1 << core.id()); missing != 0;)
    {
        const std::optional<Comm::INFO> message = core.waitData(std::uint8_t(missing));
        if (!message)
            return;
        missing &= ~(1 << message->sender);
        take(*message);
    }
}

bool FECOMM_agree(std::string_view value, TextId otherwise)
{
    Comm::Core& core = COMM_get();
    std::uint8_t agreeing = 0; // guests with the host's value, one bit each
    bool staysLinked = false;
    if (core.isHost())
    {
        takeFromAll(core,
                    [&](const Comm::INFO& message)
                    {
                        if (std::ranges::equal(message.data, std::as_bytes(std::span(value))))
                            agreeing |= std::uint8_t(1 << message.sender);
                    });
        core.sendData(std::as_bytes(std::span(&agreeing, 1)));
        staysLinked = agreeing != 0 || !core.isConnected(); // if all have left, nobody disagrees
    }
    else
    {
        core.sendData(std::as_bytes(std::span(value)));
        const std::optional<Comm::INFO> answer = core.waitData();
        if (!answer)
            return false;
        agreeing = answer->data.size() == 1 ? std::uint8_t(answer->data[0]) : 0;
        staysLinked = agreeing >> core.id() & 1;
    }
    if (staysLinked)
        return core.isConnected();
    if (agreeing == 0)
        core.synchronise(); // the host leaves, too, but not before everybody knows
    core.stop();
    COMM_showMessage(DB::GetLocalizedText(otherwise));
    return false;
}

// All machines get to know all names.
static bool shareNames()
{
    Comm::Core& core = COMM_get();
    FECOMM_names = {};
    FECOMM_names[core.id()] = COMM_getMachineName();
    PRINT_message("FECOMM_xferMachineName: localName '%s' localID %d\n",
                  System::VornString::fromWide(COMM_readName(COMM_getMachineName())).c_str(), core.id());
    if (!core.isHost())
        return core.sendData(std::as_bytes(std::span(&COMM_getMachineName(), 1))) &&
               COMM_control(COMM_MSG_WAITDATA, FECOMM_names.data(), sizeof FECOMM_names);
    takeFromAll(core,
                [](const Comm::INFO& message)
                {
                    if (message.data.size() == sizeof(CommName))
                        std::memcpy(&FECOMM_names[message.sender], message.data.data(), sizeof(CommName));
                });
    return core.sendData(std::as_bytes(std::span(FECOMM_names)));
}

// Returns false if the link breaks, or if the machines can't play together.
static bool shareGame()
{
    constexpr TextId kOtherVersion{90001901}, kOtherOpponent{90001903};
    Comm::Core& core = COMM_get();
    if (!core.synchronise() || !FECOMM_agree(COMM_getNetVersion(), kOtherVersion) ||
        !FECOMM_agree(FECOMM_matchKey, kOtherOpponent) || !shareRandomSeed() || !shareNames() ||
        !SHAREDSETTINGS_exchange())
        return false;
    INPUTSYS_resetsides();
    DB::ResetAllTables();
    return core.synchronise();
}

bool FECOMM_setUpLink()
{
    if (!shareGame())
    {
        SHAREDSETTINGS_restore(); // the host may have told its own before it left
        return false;
    }
    COMM_beginLinkedGame();
    return true;
}

bool FECOMM_exchangeInfo(std::vector<std::byte>& block, InfoSender sender)
{
    Comm::Core& core = COMM_get();
    if (!core.isConnected())
        return true;
    const bool hostSends = sender == InfoSender::host || core.mode() == Comm::Mode::clientServer;
    if (core.isHost() == hostSends)
        return core.sendData(block);
    std::optional<Comm::INFO> message = core.waitData();
    if (message)
        block = std::move(message->data);
    return message.has_value();
}
