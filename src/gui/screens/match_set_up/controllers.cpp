// The handlers of the screen on which people choose their sides, and what gives the controllers their sides
// before a match. A controller's number in the menus counts only the ones that are plugged in.

#include "gui/host/pad_input.h"
#include "gui/screens/match/match_menu.h"
#include "gui/screens/match_set_up/controller_sides.h"
#include "input/input_system.h"
#include "input/machines.h"
#include "input/sides.h"
#include "kiv/host/player.h"
#include "match/core/commands.h"
#include "match/core/hooks.h"
#include "save/profiles.h"
#include "shell/clock.h"
#include "shell/moments.h"
#include "shell/requests/handlers.h"
#include "shell/state.h"
#include "system/print.h"
#include "system/settings.h"

namespace
{

constexpr int kSlots = int(kControllers);

InputSide sideOf(int pad)
{
    return pad < kPadsOfMachine ? INPUTSYS_getside(INPUTSYS_thisMachine, pad) : InputSide::none;
}

bool isOnSide(int pad)
{
    return sideOf(pad) != InputSide::none;
}

int countControllers()
{
    return FE_listControllers().count;
}

// ---- Who plays where

void tellMatch()
{
    AICMD_recordSides();
    AICMD_endFrame();
}

void reassignMissingPads(const FeArgs&)
{
    if (VAR_getint("PRACTICE_MODE") || MATCH_hooks.link.isActive())
        return;
    INPUTSYS_unassigninactive();
    if (!FE_inFrontEnd)
        tellMatch();
}

void forgetProfileSides()
{
    GUI::ProfileManager::Get().isForGuests = false;
    for (GUI::UserProfile& profile : GUI::ProfileManager::Get().Profiles())
    {
        profile.controllerSide = GUI::UserProfile::kNoSide;
        profile.controllerPosition = GUI::UserProfile::kNoPosition;
    }
}

void seatProfile(GUI::UserProfile* profile, int side, int& position)
{
    if (profile)
    {
        profile->controllerSide = side;
        profile->controllerPosition = position;
    }
    if (side != FeControllerSide::kNone)
        ++position;
}

std::uint64_t idOf(const GUI::UserProfile* profile)
{
    return profile ? profile->id : FeControllerSide::kGuest;
}

// In a linked game each machine has its own profiles. The current one belongs to its first player.
void seatOwnProfile()
{
    forgetProfileSides();
    for (int pad = 0, position = 0; pad < kPadsOfMachine && position == 0; ++pad)
        if (isOnSide(pad))
            seatProfile(GUI::ProfileManager::Get().Current(), int(sideOf(pad)), position);
}

bool isSeated(const FeControllerSide& entry)
{
    return entry.position == FeControllerSide::kHome || entry.position == FeControllerSide::kAway;
}

// Must follow the seating of profiles: a match without any would count for the current one.
void noteGuests()
{
    const auto isGuest = [](const FeControllerSide& entry)
    { return entry.profileId == FeControllerSide::kGuest; };
    auto people = FE_controllerSides | std::views::filter(isSeated);
    GUI::ProfileManager::Get().isForGuests = !people.empty() && std::ranges::all_of(people, isGuest);
}

bool s_sidesAreChosen = false;                    // on the screen for it, since the last match
decltype(FE_controllerSides) s_sidesBeforeChoice; // when that screen opened

// Whoever has joined a side from which a pad is missing plays on in that pad's place. Otherwise the pad would
// join the side again as a second person, and one of the two players would stand still.
void replaceMissingPads()
{
    for (std::size_t newcomer = 0; newcomer < kPadsOfMachine; ++newcomer)
    {
        const FeControllerSide& joined = FE_controllerSides[newcomer];
        if (!isSeated(joined) || isSeated(s_sidesBeforeChoice[newcomer]))
            continue;
        for (int pad = 0; pad < kPadsOfMachine; ++pad)
            if (FeControllerSide& left = FE_controllerSides[std::size_t(pad)];
                INPUTSYS_ismissing(pad) && left.position == joined.position)
            {
                left = {};
                break;
            }
    }
    noteGuests();
}

void endChoice(const FeArgs&)
{
    FE_choosingSides = false;
    if (CLOCK_islinked())
        seatOwnProfile();
    else
        s_sidesAreChosen = true;
    if (FE_inFrontEnd)
        return;
    if (!CLOCK_islinked())
        replaceMissingPads();
    tellMatch();
}

// Profile numbers from 1, for controllers whose sides are chosen already.
void setProfiles(const FeArgs& arguments)
{
    forgetProfileSides();
    for (int pad = 0, position = 0; pad < kPadsOfMachine; ++pad)
    {
        const std::string name = "game_controller_profile" + std::to_string(pad + 1);
        if (FEARGS_has(arguments, name))
            seatProfile(GUI::ProfileManager::Get().FindByIndex(FEARGS_getInt(arguments, name) - 1),
                        int(sideOf(pad)), position);
    }
}

// Sides and profile numbers from 0. A side of -1 leaves the controller out. A pad that is missing from a
// running match keeps its entry, from which joinAgain() seats it, unless somebody replaces it.
void setSidesAndProfiles(const FeArgs& arguments)
{
    if (CLOCK_islinked()) // the sides of all machines are chosen already
        return seatOwnProfile();
    forgetProfileSides();
    INPUTSYS_resetsides();
    const auto before = std::exchange(FE_controllerSides, {});
    for (int pad = 0, position = 0; pad < kPadsOfMachine; ++pad)
    {
        if (!FE_inFrontEnd && INPUTSYS_ismissing(pad))
        {
            FE_controllerSides[std::size_t(pad)] = before[std::size_t(pad)];
            continue;
        }
        const std::string number = std::to_string(pad);
        const char* const sideText = FEARGS_getString(arguments, "game_zero_based_controller_side" + number);
        if (!sideText)
            continue;
        FeControllerSide& entry = FE_controllerSides[pad];
        entry.position = FEARGS_getInt(arguments, "game_zero_based_controller_side" + number);
        GUI::UserProfile* const profile = GUI::ProfileManager::Get().FindByIndex(
            FEARGS_getInt(arguments, "game_zero_based_controller_profiles" + number));
        entry.profileId = idOf(profile);
        const int side = *sideText ? entry.position : FeControllerSide::kNone;
        if (side < 0)
            continue;
        if (side == FeControllerSide::kHome || side == FeControllerSide::kAway)
            INPUTSYS_assignside(INPUTSYS_thisMachine, InputSide(side), pad);
        seatProfile(profile, std::min(side, FeControllerSide::kNone), position);
    }
    noteGuests();
}

// A choice of sides holds for the next match, and for as long as several people play at this machine. It is
// void when one of them has unplugged his pad.
bool areSidesKept()
{
    const ControllerList pads = FE_listControllers();
    int people = 0;
    for (std::size_t pad = 0; pad < FE_controllerSides.size(); ++pad)
        if (isSeated(FE_controllerSides[pad]))
        {
            if (!pads.active[pad])
                return false;
            ++people;
        }
    return s_sidesAreChosen || people > 1;
}

// Before a match of this machine alone. Other screens and modes may have emptied the sides since they were
// chosen, so the side table is applied again. Without a choice, whoever asks for the match plays at home. In
// a season the match has a "side", which he always leads alone.
void seatPeople(const FeArgs& arguments)
{
    if (CLOCK_islinked())
        return;
    if (FEARGS_has(arguments, "side") || !areSidesKept())
    {
        FE_controllerSides.fill({});
        FE_controllerSides[std::size_t(FE_findController(FEARGS_getInt(arguments, "controller")))] = {
            FEARGS_getIntOr(arguments, "side", FeControllerSide::kHome),
            idOf(GUI::ProfileManager::Get().FindByIndex(FEARGS_getInt(arguments, "profile")))};
    }
    forgetProfileSides();
    INPUTSYS_resetsides();
    for (int pad = 0, position = 0; pad < kPadsOfMachine; ++pad)
        if (const FeControllerSide& entry = FE_controllerSides[std::size_t(pad)]; isSeated(entry))
        {
            INPUTSYS_assignside(INPUTSYS_thisMachine, InputSide(entry.position), pad);
            seatProfile(GUI::ProfileManager::Get().FindById(entry.profileId), entry.position, position);
        }
    noteGuests();
}

// Profile numbers from 0, or -1 for a guest.
FeReply answerSideTable(const FeArgs&)
{
    GUI::ProfileManager& profiles = GUI::ProfileManager::Get();
    FeReply reply;
    for (int i = 0; i < int(FE_controllerSides.size()); ++i)
    {
        FEREPLY_addIndexedInt(reply, "controllerPosition", i, FE_controllerSides[i].position);
        const GUI::UserProfile* const profile = profiles.FindById(FE_controllerSides[i].profileId);
        FEREPLY_addIndexedInt(reply, "controllerProfile", i,
                              profile ? int(profile - profiles.Profiles().data())
                                      : GUI::ProfileManager::kNone);
    }
    FEREPLY_addInt(reply, "numOfControllers", int(FE_controllerSides.size()));
    return reply;
}

FeReply answerSideCounts(const FeArgs&)
{
    FeReply reply;
    FEREPLY_addInt(reply, "home", INPUTSYS_countside(InputSide::home));
    FEREPLY_addInt(reply, "away", INPUTSYS_countside(InputSide::away));
    return reply;
}

FeReply answerTakenSides(const FeArgs&)
{
    return std::to_string((INPUTSYS_countside(InputSide::home) > 0) +
                          (INPUTSYS_countside(InputSide::away) > 0));
}

FeReply answerRememberedSides(const FeArgs&)
{
    INPUTSYS_unassigninactive();
    FeReply reply;
    for (int slot = 0; slot < kSlots; ++slot)
    {
        FEREPLY_addIndexedBool(reply, "controller", slot + 1, slot > 0);
        FEREPLY_addIndexedInt(reply, "side", slot + 1, int(sideOf(slot)));
    }
    FEREPLY_addInt(reply, "controller_num", countControllers());
    // The place of each controller of this machine in the list above, from 0: a pad before it may be
    // unplugged.
    int number = 0;
    for (int pad = 0; pad < kPadsOfMachine; ++pad)
        if (INPUTSYS_getframe().machines[INPUTSYS_thisMachine].pads[pad].flags & PadBlock::present)
            FEREPLY_addIndexedInt(reply, "slot", number++, pad);
    FEREPLY_addInt(reply, "own_controller_num", INPUTSYS_countpressed(INPUTSYS_thisMachine));
    return reply;
}

// ---- What is plugged in

FeReply answerActive(int firstIndex)
{
    FeReply reply;
    for (int number = 0; number < kSlots; ++number)
        FEREPLY_addIndexedBool(reply, "active", number + firstIndex, number < countControllers());
    return reply;
}

FeReply answerPluggedIn(const FeArgs&)
{
    FeReply reply = answerActive(0);
    FEREPLY_addInt(reply, "_maxController", kSlots);
    FEREPLY_addInt(reply, "_controllerNum", countControllers());
    return reply;
}

FeReply answerControllersFromOne(const FeArgs&)
{
    FeReply reply = answerActive(1);
    FEREPLY_addInt(reply, "controller_num", countControllers());
    return reply;
}

FeReply answerControllerCount(const FeArgs&)
{
    FeReply reply;
    FEREPLY_addInt(reply, "_numControllers", countControllers());
    return reply;
}

FeReply answerIsKeyboard(const FeArgs& arguments)
{
    constexpr int kKeyboard = 1; // the others are pads
    FeReply reply;
    FEREPLY_addBool(reply, "is_keyboard", FEARGS_getInt(arguments, "controllerIndex") == kKeyboard);
    return reply;
}

FeReply answerTypedKey(const FeArgs&)
{
    FeReply reply;
    FEREPLY_addInt(reply, "key", int(INPUTSYS_getframe().machines[INPUTSYS_thisMachine].typed));
    return reply;
}

struct PadWatch
{
    std::array<bool, kControllers> isUserPad{}, isUnplugged{};
    bool hasBegun = false;
};
PadWatch s_pads;

FeReply answerPads(const FeArgs&)
{
    const ControllerList pads = FE_listControllers();
    FeReply reply;
    int userPads = 0;
    for (int pad = 0; pad < kSlots; ++pad)
    {
        const bool isUserPad = s_pads.isUserPad[pad];
        FEREPLY_addIndexedBool(reply, "isPadActive", pad, pads.active[pad]);
        FEREPLY_addIndexedBool(reply, "isUserPad", pad, isUserPad);
        userPads += isUserPad;
    }
    FEREPLY_addInt(reply, "activePadCount", pads.count);
    FEREPLY_addInt(reply, "userPadCount", userPads);
    return reply;
}

// Remembers whose pads these are, and tells the movies when one comes or goes.
void FE_checkPads()
{
    const ControllerList pads = FE_listControllers();
    for (int pad = 0; pad < kSlots; ++pad)
    {
        const auto slot = std::size_t(pad);
        const bool unplugged = !pads.active[slot];
        s_pads.isUserPad[slot] |= !unplugged && isOnSide(pad);
        if (std::exchange(s_pads.isUnplugged[slot], unplugged) == unplugged || !s_pads.hasBegun)
            continue;
        const char* const function = unplugged ? "onPadUnplugged" : "onPadPluggedIn";
        const std::string number = std::to_string(pad);
        const std::string_view values[] = {number, s_pads.isUserPad[slot] ? "1" : "0"};
        KivCallFunction(function, {}, values);
        PRINT_message("%s: %d\n", function, pad);
    }
    s_pads.hasBegun = true;
}

// A match that skips the menus is played by the first pad, or else by the keyboard, of each machine: the
// first machine plays at home, the others away and at home in turn. Returns whether somebody has just joined.
bool joinWithoutMenus()
{
    if (!VAR_getint("SKIP_FE"))
        return false;
    bool joined = false;
    for (int machine = 0; machine < kMachines; ++machine)
    {
        const auto isSeated = [&](int pad) { return INPUTSYS_getside(machine, pad) != InputSide::none; };
        constexpr int kPadsFirst[] = {1, 2, 3, 0};
        if (std::ranges::any_of(kPadsFirst, isSeated))
            continue;
        for (const int pad : kPadsFirst)
            if (INPUTSYS_getframe().machines[machine].pads[pad].flags & PadBlock::present)
            {
                joined |= INPUTSYS_assignside(machine, machine % 2 ? InputSide::away : InputSide::home, pad);
                break;
            }
    }
    return joined;
}

void joinMatch()
{
    if (CLOCK_islinked()) // its sides say nothing about the next match of this machine alone
        FE_controllerSides.fill({});
    INPUTSYS_unassigninactive();
    joinWithoutMenus();
}

// A pad that is unplugged loses its side when the others play on. Gives the side back once the pad is there
// again, and returns whether it did.
bool seatAgain(int pad)
{
    if (CLOCK_islinked() || VAR_getint("PRACTICE_MODE"))
        return false;
    const FeControllerSide& entry = FE_controllerSides[std::size_t(pad)];
    return isSeated(entry) && !isOnSide(pad) && !INPUTSYS_ismissing(pad) &&
           INPUTSYS_assignside(INPUTSYS_thisMachine, InputSide(entry.position), pad);
}

// Everybody else goes on with the player whom he controls.
void joinAgain()
{
    for (int pad = 1; pad < kPadsOfMachine && !FE_matchMenu.isOpen; ++pad)
        if (seatAgain(pad))
            AICMD_record(CMD_CONTROLLER_SELECT,
                         ControllerSelect{pad, FE_controllerSides[std::size_t(pad)].position});
}

// In the pause, a pad that is there again is shown on its side.
void beginChoice(const FeArgs&)
{
    FE_choosingSides = true;
    for (int pad = 1; pad < kPadsOfMachine && !FE_inFrontEnd; ++pad)
        seatAgain(pad);
    s_sidesBeforeChoice = FE_controllerSides;
}

void joinRunningMatch()
{
    if (joinWithoutMenus()) // such a match begins before any device was read
        AICMD_recordSides();
    joinAgain();
}

const CommandHandler kBeginChoice("data_ss_start", beginChoice);
const CommandHandler kEndChoice("data_ss_end", endChoice);
const CommandHandler kDefaultSide("data_ss_default",
                                  [](const FeArgs&)
                                  {
                                      if (FE_inFrontEnd && VAR_getint("FE_TYPE") == 1)
                                          INPUTSYS_assignside(INPUTSYS_thisMachine, InputSide::home, 0);
                                  });
// A machine's pointer moves its keyboard. All linked machines do the same.
const CommandHandler kPlace("data_link_place",
                            [](const FeArgs& arguments)
                            {
                                const int side = FEARGS_getInt(arguments, "side");
                                const int machine = FEARGS_getInt(arguments, "machine");
                                if (FE_choosingSides && side >= 0 && side <= int(InputSide::none) &&
                                    machine >= 0 && machine < kMachines)
                                    INPUTSYS_assignside(machine, InputSide(side), 0);
                            });
const CommandHandler kReassign("reassign_aipads", reassignMissingPads);
const CommandHandler kProfiles("game_controller_profiles", setProfiles);
const CommandHandler kSidesAndProfiles("game_zero_based_controller_profiles", setSidesAndProfiles);
const CommandHandler kSeatPeople("data_seat_people", seatPeople);
const DataHandler kSideTable("get_quor_controller_position", answerSideTable);
const DataHandler kSideCounts("data_side_count", answerSideCounts);
const DataHandler kTakenSides("side_count_index", answerTakenSides);
const DataHandler kHomeCount("side_count_left", [](const FeArgs&)
                             { return FeReply(std::to_string(INPUTSYS_countside(InputSide::home))); });
const DataHandler kAwayCount("side_count_right", [](const FeArgs&)
                             { return FeReply(std::to_string(INPUTSYS_countside(InputSide::away))); });
const DataHandler kRememberedSides("remember_sides", answerRememberedSides);
const DataHandler kActive("controller_active", answerControllersFromOne);
const DataHandler kControllerList("controller_count", answerPluggedIn);
const DataHandler kControllerCount("controller_count_data", answerControllerCount);
const DataHandler kBareCount("game_controller_count",
                             [](const FeArgs&) { return FeReply(std::to_string(countControllers())); });
const DataHandler kLastController("data_last_controller",
                                  [](const FeArgs&)
                                  {
                                      const int last = FE_lastControllers[std::size_t(FE_menuMachine)];
                                      return FeReply(std::to_string(last < countControllers() ? last : 0));
                                  });
const DataHandler kIsKeyboard("check_keyboard", answerIsKeyboard);
const DataHandler kTypedKey("data_key_press", answerTypedKey);
const DataHandler kPads("data_pad_pluggedness_status", answerPads);

const ShellStep kCheckPads(FrontEndStep::afterMenus, "pads", FE_checkPads);
const ShellStep kJoin(MatchStart::controllers, "controllers", joinMatch);
const ShellStep kForgetChoice(FrontEndEntry::modes, "sides", [] { s_sidesAreChosen = false; });
const ShellStep kJoinRunning(MatchStep::period, "controllers", joinRunningMatch);

} // namespace
