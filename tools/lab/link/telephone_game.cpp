// Whether two machines get into one game by a telephone call, begun by the link's commands.

#include "comm/control.h"
#include "comm/linked_game.h"
#include "lab/link/check.h"
#include "lab/link/machines.h"
#include "lab/link/telephone.h"
#include "system/settings.h"
#include "system/threads.h"
#include "system/timer.h"

namespace
{

// Goes through a game's commands: choose the modem, set the number, start, poll until the
// connection stands, then synchronise and measure. Machine 0 dials; machine 1 gives no number and
// is called.
int playByTelephone(const Lab::TelephoneExchange& exchange, int machine)
{
    TIMER_init();
    VAR_setstring("MODEM", exchange.device(machine));
    std::string number = Lab::TelephoneExchange::number(1);
    const bool calls = machine == 0; // and is the host
    COMM_control(COMM_MSG_SETMODE, nullptr, int(Comm::Mode::modem));
    // One modem is set, so the first query must find a device and the one for 1 must find none.
    if (!COMM_control(COMM_MSG_GETMODEMDEVICE) || COMM_control(COMM_MSG_GETMODEMDEVICE, nullptr, 1))
        return 1;
    COMM_control(COMM_MSG_SETMODEMDIAL, calls ? number.data() : nullptr, 0);
    COMM_control(COMM_MSG_START);
    // This loop has no limit of its own; the 40 given to finishProcesses bounds it.
    while (!COMM_control(COMM_MSG_POLL))
        THREAD_sleep(10);
    if (COMM_control(COMM_MSG_GETMACHINEID) != machine || !COMM_control(COMM_MSG_SYNCHRONISE))
        return 1;
    const bool measured = COMM_control(COMM_MSG_PING, nullptr, 3 * TIMER_getfrequency()) > 0;
    // Meeting once more keeps either machine from leaving early, which would close its device and
    // end the call during the other's ping.
    COMM_control(COMM_MSG_SYNCHRONISE);
    return measured ? 0 : 1;
}

const Lab::LinkCheck kTelephone("two machines get into one game by a telephone call",
                                [](bool)
                                {
                                    Lab::TelephoneExchange exchange({.delay = 50, .baud = 33600});
                                    std::vector<int> machines;
                                    for (const int machine : {0, 1})
                                        machines.push_back(Lab::startProcess(
                                            [&, machine] { return playByTelephone(exchange, machine); }));
                                    // The exchange works only while this process waits here; the
                                    // machines take just their device names from it.
                                    return Lab::finishProcesses(machines, 40, [&] { exchange.serve(); })
                                               ? Lab::Outcome::good
                                               : Lab::Outcome::bad;
                                });

} // namespace
