#include "comm/auto_start.h"

#include "comm/control.h"
#include "comm/front_end_link.h"
#include "shell/state.h"
#include "system/settings.h"

// One machine waits for the other, which knows its address.
static bool connectDirectly()
{
    const char* const host = VAR_getstring("COMM_REMOTEIP");
    COMM_control(COMM_MSG_SETMODE, nullptr, int(Comm::Mode::peers));
    COMM_control(COMM_MSG_START);
    COMM_setRemoteAddress(host ? host : "");
    COMM_control(COMM_MSG_SETCREATOR, nullptr, !host);
    return FECOMM_connect();
}

void COMM_autoStart()
{
    if (VAR_getint("COMM_IP_CONNECT") && !connectDirectly())
        APP_quitGame();
}
