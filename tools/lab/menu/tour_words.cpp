// What each word of a tour does. tours.h explains the words to those who write a tour.

#include "gui/host/integration.h"
#include "gui/host/screen_guard.h"
#include "input/machines.h"
#include "lab/menu/facts.h"
#include "lab/menu/season_facts.h"
#include "lab/menu/season_state.h"
#include "lab/menu/team_facts.h"
#include "lab/menu/tour_player.h"
#include "match/core/match.h"
#include "match/flow/flow_state.h"
#include "match/line_up/line_up.h"
#include "platform/clock.h"
#include "save/store.h"
#include "shell/requests/handlers.h"
#include "shell/state.h"
#include "system/settings.h"
#include "system/threads.h"

#include <filesystem>
#include <fstream>
#include <unistd.h>

namespace Lab
{
namespace
{

using Argument = const std::string&; // the part of a word behind its colon

int numberOf(Argument text)
{
    return std::atoi(text.c_str());
}

// "h.a." with 1 for either side
bool areSeats(const std::string& seats, const std::string& wanted)
{
    const auto isSame = [](char seat, char wish) { return seat == wish || (wish == '1' && seat != '.'); };
    return std::ranges::equal(seats, wanted, isSame);
}

// A file in the place of the save folder keeps out whoever runs the tour, root too.
void setFolderWritable(bool writable)
{
    const std::string folder = VAR_format("SAVE_FOLDER"), aside = folder + ".aside";
    SAVE_waitForWrites();
    if (writable)
        std::filesystem::remove(folder);
    std::filesystem::rename(writable ? aside : folder, writable ? folder : aside);
    if (!writable)
        std::ofstream(folder) << "full";
}

// The cable lies between two networks of the tour's own.
bool pullCable(const std::string& seconds)
{
    std::string command = "ip link set cable1 down";
    if (!seconds.empty())
        command += " && (sleep " + seconds + "; ip link set cable1 up) &";
    return std::system(command.c_str()) == 0;
}

} // namespace

const std::map<std::string_view, bool (*)(TourPlayer&, Argument)> TourPlayer::kWordsThatTakeTime = {
    // ---- The match
    {"play:", [](TourPlayer& tour, Argument length) { return tour.playMatch(length); }},
    {"out:", [](TourPlayer& tour, Argument times) { return tour.playUntilOut(numberOf(times)); }},
    {"finish", [](TourPlayer& tour, Argument) { return tour.finishMatch(); }},
    {"pause", [](TourPlayer& tour, Argument) { return tour.openPause(); }},
    {"resumed", [](TourPlayer&, Argument) { return !match().flow.screen; }},
    {"compare:",
     [](TourPlayer& tour, Argument sides)
     {
         if (match().flow.screen)
             return false; // it is still closing
         tour.reportAll(compareSides(numberOf(sides)));
         return true;
     }},

    // ---- Menus
    {"early:",
     [](TourPlayer& tour, Argument key)
     {
         if (!tour.hasScreenJustCome())
             return false;
         tour.press(key);
         return true;
     }},
    {"row:", [](TourPlayer& tour, Argument row) { return tour.moveToRow(row); }},
    {"point:", [](TourPlayer& tour, Argument place) { return tour.movePointer(place, false); }},
    {"click:", [](TourPlayer& tour, Argument place) { return tour.movePointer(place, true); }},
    {"write:", [](TourPlayer& tour, Argument text) { return tour.writeLine(text); }},
    {"see:", [](TourPlayer&, Argument what) { return isSeen(what); }},
    {"wait:",
     [](TourPlayer& tour, Argument frames)
     {
         if (tour.m_waited < numberOf(frames))
             return false;
         tour.writePicture("match");
         return true;
     }},
    {kEnds, [](TourPlayer&, Argument) { return false; }},

    // ---- Other machines
    {"turn",
     [](TourPlayer&, Argument) { return FE_menuMachine == INPUTSYS_thisMachine && !SCREENGUARD_isOn(); }},
    {"hold", [](TourPlayer& tour, Argument) { return tour.holdEscape(); }},
    {"escape", [](TourPlayer& tour, Argument) { return tour.escapeWait(false); }},
    {"giveup", [](TourPlayer& tour, Argument) { return tour.escapeWait(true); }},
};

const std::map<std::string_view, void (*)(TourPlayer&, Argument)> TourPlayer::kWordsDoneAtOnce = {
    // ---- Devices
    {"pad:", [](TourPlayer& tour, Argument key) { tour.press(key, MenuDevice::pad); }},
    {"type:",
     [](TourPlayer& tour, Argument text)
     {
         tour.m_devices.typed.assign(text.begin(), text.end());
         tour.m_devices.typed += char32_t(kTypedEnter);
     }},
    {"unplug", [](TourPlayer& tour, Argument) { tour.m_devices.pads.clear(); }},
    {"plug", [](TourPlayer& tour, Argument) { tour.plugPads(); }},

    // ---- The match
    {"score:", [](TourPlayer& tour, Argument goals) { tour.setScore(goals[0] - '0', goals[1] - '0'); }},
    {"own:",
     [](TourPlayer& tour, Argument goals)
     {
         const std::size_t side = match().teams[0].humanControllers > 0 ? 0 : 1;
         tour.setScore(goals[side] - '0', goals[1 - side] - '0');
     }},
    {"plays:",
     [](TourPlayer& tour, Argument player)
     { tour.expect(bool(LINEUP_findOnPitch(0, numberOf(player))), "he does not"); }},
    {"seats:",
     [](TourPlayer& tour, Argument wanted)
     { tour.expect(areSeats(listSeats(), wanted), "they are " + listSeats()); }},
    {"leave", [](TourPlayer&, Argument) { BE_exitReason = ExitReason::frontEnd; }},

    // ---- What the menus have shown, and what the match does
    {"note", [](TourPlayer&, Argument) { rememberSides(); }},
    {"picked", [](TourPlayer&, Argument) { rememberPicks(); }},
    {"aspicked", [](TourPlayer& tour, Argument) { tour.reportAll(comparePicks()); }},
    {"nextmatch", [](TourPlayer&, Argument) { rememberNextMatch(); }},
    {"asshown", [](TourPlayer& tour, Argument) { tour.reportAll(compareNextMatch()); }},
    {"missing:",
     [](TourPlayer& tour, Argument players)
     { tour.expect(countMissing() == numberOf(players), "they are " + std::to_string(countMissing())); }},
    {"plain", [](TourPlayer& tour, Argument) { tour.compareState(); }},
    {"same:", [](TourPlayer& tour, Argument) { tour.compareState(); }},

    // ---- Seasons
    {"season", [](TourPlayer& tour, Argument) { tour.reportAll(compareSeasonScreen()); }},
    {"columns", [](TourPlayer& tour, Argument) { tour.sortByAllColumns(); }},
    {"store", [](TourPlayer&, Argument) { storeSeason(); }},
    {"unchanged", [](TourPlayer& tour, Argument) { tour.expect(isSeasonAsStored(), "it is not so"); }},
    {"result:",
     [](TourPlayer& tour, Argument goals)
     { tour.expect(lastResultOfPeople() == goals, "it was " + lastResultOfPeople()); }},
    {"hurt", [](TourPlayer&, Argument) { loseTwoPlayers(); }},
    {"win:",
     [](TourPlayer& tour, Argument until)
     {
         if (until == "all")
             winAll();
         else
             tour.expect(winUntil(MatchType(numberOf(until))), "there is no such match");
     }},

    // ---- The program and its machine
    {"set:", [](TourPlayer&, Argument setting) { VAR_setint(setting, 1); }},
    {"slow:", [](TourPlayer&, Argument pictures) { limitPictures(numberOf(pictures)); }},
    {"patient", [](TourPlayer& tour, Argument) { tour.m_isPatient = true; }},
    {"hang:", [](TourPlayer&, Argument seconds) { THREAD_sleep(numberOf(seconds) * 1000); }},
    {"mark:",
     [](TourPlayer&, Argument name)
     { std::printf("mark:%s %s\n", name.c_str(), std::to_string(PLATFORM_nanoseconds()).c_str()); }},
    {"again:", [](TourPlayer& tour, Argument times) { tour.startAgain(numberOf(times)); }},
    {"die", [](TourPlayer&, Argument) { _exit(0); }},
    {"full", [](TourPlayer&, Argument) { setFolderWritable(false); }},
    {"room", [](TourPlayer&, Argument) { setFolderWritable(true); }},
    {"cut", [](TourPlayer& tour, Argument) { tour.expect(pullCable(""), "the cable stays plugged in"); }},
    {"cut:",
     [](TourPlayer& tour, Argument seconds)
     { tour.expect(pullCable(seconds), "the cable stays plugged in"); }},
    {"block",
     [](TourPlayer& tour, Argument)
     {
         const int result = std::system("ip rule add ipproto udp dport 3658 blackhole");
         tour.expect(result == 0, "the port stays open");
     }},
};

bool TourPlayer::follow(const std::string& word)
{
    if (isScreen(word))
        return waitFor(word);
    const std::size_t colon = word.find(':');
    const bool hasArgument = colon != word.npos;
    const std::string name = hasArgument ? word.substr(0, colon + 1) : word,
                      argument = word.substr(name.size());
    if (const auto found = kWordsThatTakeTime.find(name); found != kWordsThatTakeTime.end())
        return found->second(*this, argument);

    if (const auto found = kWordsDoneAtOnce.find(name); found != kWordsDoneAtOnce.end())
        found->second(*this, argument);
    else if (name.starts_with("game_"))
        KIVINTEGRATION_doCommand(word, "");
    else if (hasArgument)
    {
        const int fact = factOfMatch(word.substr(0, colon));
        expect(fact == numberOf(argument), "it is " + std::to_string(fact));
    }
    else
        press(word);
    return true;
}

void TourPlayer::sortByAllColumns()
{
    constexpr std::string_view kOneColumn[] = {"right", "cross", "season", "cross", "season"};
    constexpr int kColumns = 15;
    for (int i = 0; i < kColumns; ++i)
        m_words.insert(m_words.begin() + std::ptrdiff_t(m_next + 1), std::begin(kOneColumn),
                       std::end(kOneColumn));
}

void TourPlayer::expect(bool holds, const std::string& explanation)
{
    if (!holds)
        report(m_words[m_next] + ": " + explanation);
}

void TourPlayer::reportAll(const std::vector<std::string>& faults)
{
    for (const std::string& fault : faults)
        report(fault);
}

} // namespace Lab
