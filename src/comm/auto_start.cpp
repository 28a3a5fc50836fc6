#include "comm/auto_start.h"

#include "comm/control.h"
#include "comm/front_end_link.h"
#include "comm/lan_game.h"
#include "comm/linked_game.h"
#include "comm/lobby/lobby_match.h"
#include "comm/lobby/scripted_session.h"
#include "shell/moments.h"
#include "shell/state.h"
#include "system/periodic.h"
#include "system/random.h"
#include "system/settings.h"
#include "system/threads.h"

static void setName(bool isHost)
{
    LANGAME_setMachineName(isHost ? "Host" : "Guest");
    COMM_setMachineName(isHost ? u"Host" : u"Guest");
}

// Joins the first game that the local network offers. Returns false if the player here gives up.
static bool joinFirstGame()
{
    for (; !COMM_isWaitingEnded(); THREAD_sleep(10))
    {
        SYNCTASK_run();
        for (const LanGame& game : LANGAME_list())
            if (LANGAME_join(game.name, game.address) == LanJoin::begun)
                return true;
    }
    return false;
}

static bool meetOnLan()
{
    const bool isHost = VAR_getint("COMM_IS_HOST") != 0;
    setName(isHost);
    if (isHost)
        LANGAME_host("Foo Game " + std::to_string(RAND_next16()));
    else if (!joinFirstGame())
        return false;
    while (!COMM_control(COMM_MSG_POLL))
    {
        if (COMM_isWaitingEnded())
            return false;
        LANGAME_update();
        SYNCTASK_run();
        THREAD_sleep(10);
    }
    LANGAME_withdraw();
    return FECOMM_setUpLink();
}

// Connects two machines, of which one waits and the other one knows its address.
static bool connectDirectly()
{
    const char* const host = VAR_getstring("COMM_REMOTEIP");
    setName(!host);
    COMM_control(COMM_MSG_SETMODE, nullptr, int(Comm::Mode::peers));
    COMM_control(COMM_MSG_START);
    COMM_setRemoteAddress(host ? host : "");
    COMM_control(COMM_MSG_SETCREATOR, nullptr, !host);
    return FECOMM_connect();
}

// Connects two machines with the help of the lobby, which tells each the other's address.
static bool meetInLobby()
{
    COMM_control(COMM_MSG_SETMODE, nullptr, int(Comm::Mode::peers));
    COMM_control(COMM_MSG_START);
    if (!COMM_lobbyTestSession() || !FECOMM_connect())
        return false;
    constexpr int kLobbyFlow = 3; // the number by which the online menus know this way to a match
    VAR_setint("IS_ONLINE_FLOW", kLobbyFlow);
    LOBBYMATCH_begin();
    return true;
}

void COMM_autoStart()
{
    const bool connected = (!VAR_getint("COMM_LAN_TEST") || meetOnLan()) &&
                           (!VAR_getint("COMM_IP_CONNECT") || connectDirectly()) &&
                           (!VAR_getint("COMM_LOBBY_CONNECT") || meetInLobby());
    if (!connected && VAR_getint("SKIP_FE"))
        APP_quitGame();
}

// Without menus no second match can be arranged, so the program ends after the first.
static void endProgram()
{
    if (GAME_pass > 1 && VAR_getint("COMM_DIRECT_CONNECT") && VAR_getint("SKIP_FE"))
        APP_quitGame();
}

static const ShellStep kEndProgram(FrontEndEntry::saves, "end of a match without menus", endProgram);
