// The game that linked machines share: how it starts, and what follows when the link ends.

#include "comm/control.h"
#include "comm/front_end_link.h"
#include "comm/linked_game.h"
#include "db/texts.h"
#include "gui/host/integration.h"
#include "gui/host/pad_input.h"
#include "gui/screens/flow.h"
#include "gui/screens/network/session.h"
#include "gui/screens/online/front_end_state.h"
#include "input/input_system.h"
#include "input/machines.h"
#include "kiv/host/random.h"
#include "shell/clock.h"
#include "shell/moments.h"
#include "shell/requests/handlers.h"
#include "shell/state.h"
#include "system/print.h"
#include "system/random.h"
#include "system/settings.h"
#include "system/text.h"
#include "system/timer.h"

namespace GUI
{
namespace
{

constexpr TextId kMachineGone{90001661}, kNotLost{90001662}, kOtherMachineGone{90001666}, kOwnFault{90001667},
    kGivenUp{90001668};
constexpr const char* kFirstScreen = "friendly/08_ss";

struct SharedGame
{
    std::array<std::string, kMachines> names;
    std::string returnScreen = "network/games";
    bool isPlayed = false;         // until everybody is back from its match
    bool menusBegin = false;       // in the next frame
    std::optional<int> flowBefore; // IS_ONLINE_FLOW, which comes back when the game ends
};
SharedGame s_game;
std::string s_end;
int s_framesSinceLoss = -1; // below 0: nobody is lost

// ---- The start

// Removes messages that were sent in the room, because they would be mistaken for a part of the set-up.
void dropMessages()
{
    const std::uint32_t began = TIMER_getticks();
    while (TIMER_getticks() - began < std::uint32_t(TIMER_getfrequency()))
    {
        COMM_get().takeData();
        TIMER_wait(1);
    }
}

// Every new profile is called alike.
void nameMachines()
{
    for (std::size_t machine = 0; machine < s_game.names.size(); ++machine)
        s_game.names[machine] = System::VornString::fromWide(COMM_readName(FECOMM_names[machine]));
    NETWORK_numberNames(s_game.names);
    for (std::size_t machine = 0; machine < s_game.names.size(); ++machine) // which the link shows, too
        WSTR_ncopyfill(FECOMM_names[machine].text, System::VornString::toWide(s_game.names[machine]));
}

void FE_onlinklost(int machine)
{
    PRINT_message("FE_onlinklost - machine %d\n", machine);
    s_framesSinceLoss = 0;
}

} // namespace

void OLFE_forgetDisconnect()
{
    s_framesSinceLoss = -1;
    for (const CommEvent event : {COMM_CB_MACHINELOST, COMM_CB_OUTOFSYNCH})
        COMM_setCallback(event, [](CommEvent, int) { return 0; });
}

void OLFE_registerDisconnect(std::string_view returnScreen)
{
    s_game.returnScreen = returnScreen;
    s_framesSinceLoss = -1;
    COMM_setCallback(COMM_CB_MACHINELOST, [](CommEvent, int machine) { return FE_onlinklost(machine), 0; });
    COMM_setCallback(COMM_CB_OUTOFSYNCH, [](CommEvent, int) { return FE_onlinklost(Comm::kHostId), 0; });
}

namespace
{

// From here on all machines run the same scripts on the same input, so nothing of their own may be left.
void beginMenus()
{
    std::uint32_t seed = RAND_next();
    FECOMM_exchangeValue(seed);
    RAND_seed(seed);
    FE_menuMachine = Comm::kHostId;
    FE_nextScreen = kFirstScreen;
    KIVINTEGRATION_shutdown();
    KIVINTEGRATION_init();
    KivRandomSeed(seed);
    FE_loadGlobalMovie();
}

// ---- Its end

void endGame()
{
    COMM_control(COMM_MSG_STOP);
    COMM_endLinkedGame();
    FE_choosingSides = false; // the link may end on the screen where everybody chooses
    FE_menuMachine = INPUTSYS_thisMachine;
    OLFE_forgetDisconnect(); // or a host would leave his next room with his last guest
    s_game.isPlayed = s_game.menusBegin = false;
    if (const std::optional<int> flow = std::exchange(s_game.flowBefore, std::nullopt))
        VAR_setint("IS_ONLINE_FLOW", *flow);
}

void updateFrontEnd()
{
    constexpr int kFramesUntilTold = 10;
    if (std::exchange(s_game.menusBegin, false))
        beginMenus();
    if (s_framesSinceLoss >= 0 && ++s_framesSinceLoss > kFramesUntilTold)
    {
        NETWORK_noteLoss();
        endGame();
        OLFE_onServerDisconnect();
    }
}

// After a match, whether it was finished or not, everybody is alone and may look for the next game.
void returnFromMatch()
{
    if (!s_game.isPlayed)
        return;
    endGame();
    FE_nextScreen = s_game.returnScreen;
}

FeReply answerEnd(const FeArgs&)
{
    FeReply reply;
    FEREPLY_addPlainText(reply, "linkEnd", FE_inFrontEnd ? std::exchange(s_end, {}) : s_end);
    if (!FE_inFrontEnd) // the match has ended with the link
    {
        const std::optional<Comm::LinkLoss> loss = COMM_get().latestLoss();
        const bool isGivenUp = NETWORK_isReported() && loss && loss->isOwnFault;
        FEREPLY_addString(reply, "linkVerdict", DB::GetLocalizedText(isGivenUp ? kGivenUp : kNotLost));
    }
    return reply;
}

const DataHandler kEnd("data_link_end", answerEnd);
const ShellStep kUpdateFrontEnd(FrontEndStep::network, "network", updateFrontEnd);
const ShellStep kReturn(FrontEndEntry::menus, "network", returnFromMatch);

} // namespace

bool NETWORK_isGameShared()
{
    return COMM_isInLinkedGame() && VAR_getint("IS_ONLINE_FLOW");
}

std::string NETWORK_returnScreen()
{
    return s_game.returnScreen;
}

std::string NETWORK_nameOf(int machine)
{
    return machine >= 0 && machine < kMachines ? s_game.names[machine] : std::string();
}

bool PCNET_startGame(std::string_view returnScreen)
{
    CHAT_close(); // no shared screen has one, and what is typed there must not go out as a line
    if (NETWORK_isOpen())
        dropMessages();
    if (!FECOMM_setUpLink())
        return false;
    nameMachines();
    COMM_get().synchronise();
    if (!s_game.flowBefore)
        s_game.flowBefore = VAR_getint("IS_ONLINE_FLOW");
    VAR_setint("IS_ONLINE_FLOW", 1);
    OLFE_registerDisconnect(returnScreen);
    s_end.clear();
    s_game.isPlayed = s_game.menusBegin = true;
    return true;
}

void NETWORK_leaveGame()
{
    if (FE_inFrontEnd)
        endGame();
    else
        COMM_control(COMM_MSG_STOP);
}

void NETWORK_noteOther(int machine, const std::string& name)
{
    s_game.names[machine] = name;
}

void NETWORK_noteLoss()
{
    const std::optional<Comm::LinkLoss> loss = COMM_get().latestLoss();
    const std::string name = loss ? NETWORK_nameOf(loss->machine) : std::string();
    NETWORK_setEnd(loss && loss->isOwnFault ? std::string(DB::GetLocalizedText(kOwnFault))
                   : name.empty()           ? std::string(DB::GetLocalizedText(kOtherMachineGone))
                                            : std::string(FEFMT_lang(kMachineGone, std::string_view(name))));
}

void NETWORK_setEnd(const std::string& sentence)
{
    s_end = sentence;
}

} // namespace GUI
