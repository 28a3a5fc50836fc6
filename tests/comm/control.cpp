// The commands of the link, as far as they need no other machine. `lab link` plays whole games by them.

#include "comm/control.h"
#include "comm/front_end_control.h"
#include "comm/linked_game.h"

#include "input/devices.h"
#include "input/machines.h"
#include "system/periodic.h"
#include "system/threads.h"

#include <gtest/gtest.h>

namespace
{

TEST(CommControl, answersWithoutALinkAndStartsNone)
{
    struct Case
    {
        CommMessage message;
        int value, expected;
    };
    constexpr int kUnknown = 51;
    for (const auto [message, value, expected] : {Case{COMM_MSG_GETMODE, 0, 0},
                                                  {COMM_MSG_GETMACHINEID, 0, 0},
                                                  {COMM_MSG_ISHOST, 0, 1},
                                                  {COMM_MSG_ISCONNECTED, 0, 0},
                                                  {COMM_MSG_ISPRESENT, 0, 1},
                                                  {COMM_MSG_ISPRESENT, 1, 0},
                                                  {COMM_MSG_GETMACHINECOUNT, 0, 1},
                                                  {COMM_MSG_MUSTWAIT, 0, 0},
                                                  {COMM_MSG_SYNCHRONISE, 0, 0},
                                                  {COMM_MSG_SENDDATA, 4, 0},
                                                  {COMM_MSG_STOP, 0, 1},
                                                  {CommMessage(kUnknown), 0, 1}})
        EXPECT_EQ(COMM_control(message, nullptr, value), expected) << message << ", " << value;
}

TEST(CommControl, keepsANameOf25Characters)
{
    std::u16string name = u"A machine with a very long name";
    COMM_control(COMM_MSG_SETMACHINENAME, name.data());
    std::array<CommName, kMachines> table{};
    COMM_control(COMM_MSG_PUTMACHINENAME, table.data());
    EXPECT_EQ(COMM_readName(table[0]), u"A machine with a very lon");
    EXPECT_GE(std::string_view(table[0].stamp.data()).size(), 4u);
}

TEST(CommControl, reportsALostMachineOnTheMainThread)
{
    Comm::Core core;
    COMM_watchEvents(core);
    std::vector<int> lost;
    CommCallback callback = [&](CommEvent event, int machine)
    {
        EXPECT_EQ(event, COMM_CB_MACHINELOST);
        lost.push_back(machine);
        return 0;
    };
    COMM_control(COMM_MSG_SETCALLBACK, &callback, COMM_CB_MACHINELOST);
    CommCallback none;
    COMM_control(COMM_MSG_SETCALLBACK, &none, COMM_CB_MACHINELOST);

    std::thread(core.onMachinesLost, 2).join();
    EXPECT_TRUE(lost.empty());
    SYNCTASK_run();
    SYNCTASK_run();
    EXPECT_EQ(lost, std::vector{2});
    COMM_setCallback(COMM_CB_MACHINELOST, [](CommEvent, int) { return 0; });
}

TEST(FrontEndControl, deliversEventsWithTheNextFrameAndLosesTheOldest)
{
    FECOMM_control(FECOMM_MSG_INIT);
    const auto event = [](int number)
    { return FECOMM_event(FeCommEvent::machineLeft, std::uint16_t(number)); };
    for (int number = 0; number < 17; ++number)
        FECOMM_control(FECOMM_MSG_POSTEVENT, nullptr, event(number));
    EXPECT_EQ(FECOMM_control(FECOMM_MSG_COUNTEVENTS), 16);
    EXPECT_EQ(FECOMM_control(FECOMM_MSG_TAKEEVENT), 0);
    FECOMM_control(FECOMM_MSG_FRAMEDONE);
    EXPECT_EQ(FECOMM_control(FECOMM_MSG_TAKEEVENT), event(1));
    EXPECT_EQ(FECOMM_control(FECOMM_MSG_PEEKEVENT), event(2));
}

// The last press on it is handled one step after it has come, and isn't one of this machine's.
TEST(LinkedGame, aMachineThatHasLeftKeepsTheMenusForOneMoreStep)
{
    const auto menuMachineInNextStep = []
    {
        while (!INPUTSYS_fetch())
            THREAD_sleep(1);
        return FE_menuMachine;
    };
    const TestDevices devices;
    COMM_get();
    COMM_beginLinkedGame();
    FE_menuMachine = 1;
    EXPECT_EQ(menuMachineInNextStep(), 1);
    EXPECT_EQ(menuMachineInNextStep(), 0);
    COMM_endLinkedGame();
}

} // namespace
