#include "lab/menu/tour.h"

#include "app/game.h"
#include "comm/linked_game.h"
#include "forge/forge.h"
#include "gui/host/integration.h"
#include "gui/host/screen_guard.h"
#include "gui/screens/flow.h"
#include "input/controllers.h"
#include "input/input_system.h"
#include "input/machines.h"
#include "kiv/host/runtime.h"
#include "kiv/script/variables.h"
#include "kiv/value/convert.h"
#include "lab/fake_device.h"
#include "lab/menu/facts.h"
#include "lab/menu/menu_session.h"
#include "lab/menu/network_tour.h"
#include "lab/menu/season_facts.h"
#include "lab/menu/season_state.h"
#include "lab/menu/team_facts.h"
#include "lab/menu/tours.h"
#include "lab/menu/wander.h"
#include "lab/render/checks.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/core/presentation.h"
#include "match/flow/flow_state.h"
#include "match/flow/online.h"
#include "match/line_up/line_up.h"
#include "match/rules/state.h"
#include "platform/clock.h"
#include "platform/window.h"
#include "render/frame/renderer.h"
#include "save/store.h"
#include "shell/clock.h"
#include "shell/moments.h"
#include "shell/requests/handlers.h"
#include "shell/state.h"
#include "system/memory.h"
#include "system/settings.h"
#include "system/shutdown.h"
#include "system/threads.h"
#include "system/timer.h"

#include <filesystem>
#include <fstream>
#include <sstream>
#include <sys/wait.h>
#include <unistd.h>

namespace Lab
{
namespace
{

int s_pictures = 0;                  // drawn so far
std::uint64_t s_shortestPicture = 0; // nanoseconds from one to the next, as on a slow machine
std::uint64_t s_latestPicture = 0;

void countPicture()
{
    ++s_pictures;
    if (s_shortestPicture)
        PLATFORM_sleepUntil(s_latestPicture + s_shortestPicture);
    s_latestPicture = PLATFORM_nanoseconds();
}
const ShellStep kCountPictures(Picture::menus, "tour", countPicture);

class Tour
{
public:
    Tour(std::string_view words, std::string folder) : m_folder(std::move(folder))
    {
        std::istringstream list{std::string(words)};
        m_words.assign(std::istream_iterator<std::string>(list), {});
        plugPads();
        INPUTSYS_setobserver([this](const InputFrame&) { countStep(); });
    }
    ~Tour() { INPUTSYS_setobserver(nullptr); }

    int faults() const { return m_faults; }

    // Runs before each frame of the game.
    const DeviceState& advance()
    {
        constexpr int kFramesBetweenPresses = 4;
        const int longestWait =
            CLOCK_islinked() || m_isPatient ? 30'000 : 3000; // a linked match keeps to the clock
        // A match that is behind its clock takes several steps for one picture, but its menus move with the
        // pictures.
        const bool isMenuOverMatch = !FE_inFrontEnd && match().flow.screen && !isEarlyPress();
        if (m_isAdvancing || (isMenuOverMatch && std::exchange(m_lastPicture, s_pictures) == s_pictures) ||
            --m_pause > 0)
            return m_devices;
        m_isAdvancing = true;
        m_devices.typed.clear();
        if (!std::exchange(m_held, {}).empty())
        {
            m_devices.mouse.left = false;
            holdKey(m_devices, m_pressed, m_pressingDevice, false);
            m_pause = kFramesBetweenPresses;
        }
        else if (m_next == m_words.size())
            APP_quitGame();
        else if (follow(m_words[m_next]))
        {
            if (CLOCK_islinked()) // so that the machines' logs can be compared
                std::printf("Done: %s\n", m_words[m_next].c_str());
            ++m_next;
            m_waited = m_steps = 0;
            await(m_next < m_words.size() ? m_words[m_next] : "");
        }
        else if (isFrameOver() && ++m_waited > longestWait)
        {
            report(m_words[m_next] + " does not come; " + currentPlace());
            APP_quitGame();
        }
        constexpr int kFramesBetweenReports = 600;
        if (m_waited > 0 && m_waited % kFramesBetweenReports == 0 && m_next < m_words.size())
            std::printf("Waiting for %s; %s\n", m_words[m_next].c_str(), currentPlace().c_str());
        m_isAdvancing = false;
        return m_devices;
    }

    // Called when the program has ended.
    void finish()
    {
        if (m_next < m_words.size() && m_words[m_next] != kEnds)
            report("the program ends before " + m_words[m_next]);
    }

private:
    static constexpr std::string_view kEnds = "ends";

    void plugPads()
    {
        for (const int id : {1, 2, 3})
            m_devices.pads.push_back({.id = id, .name = "pad", .standard = true});
    }

    // While the game waits for other machines, it reads the devices much more often.
    bool isFrameOver()
    {
        constexpr std::uint64_t kShortestFrame = 10'000'000; // nanoseconds
        const std::uint64_t now = PLATFORM_nanoseconds();
        if (now - m_lastFrame < kShortestFrame)
            return false;
        m_lastFrame = now;
        return true;
    }

    static std::string currentPlace()
    {
        return KIVINTEGRATION_isRunning() ? "the screen is " + currentScreen() : "no menu runs";
    }

    void report(const std::string& fault)
    {
        constexpr std::size_t kToldWords = 40;
        std::printf("FAILED %s\n  after:", fault.c_str());
        for (std::size_t i = m_next - std::min(m_next, kToldWords); i < m_next; ++i)
            std::printf(" %s", m_words[i].c_str());
        std::puts("");
        ++m_faults;
    }

    static bool isScreen(const std::string& word)
    {
        return word.find('/') != word.npos && word.find(':') == word.npos;
    }

    bool isEarlyPress() const { return m_next < m_words.size() && m_words[m_next].starts_with("early:"); }

    // Over a match any screen, elsewhere the one that the next word names.
    bool hasScreenJustCome() const
    {
        constexpr int kStepsUntilLoaded = 15;
        if (!FE_inFrontEnd)
            return match().flow.screen && m_steps >= kStepsUntilLoaded;
        return KIVINTEGRATION_isRunning() && m_next + 1 < m_words.size() &&
               currentScreen() == m_words[m_next + 1] && readVariable("guide.arrived") == "true";
    }

    // Returns whether the word is done with.
    bool follow(const std::string& word)
    {
        const std::size_t colon = word.find(':');
        if (isScreen(word))
            return waitFor(word);
        if (word.starts_with("play:"))
            return playMatch(word.substr(colon + 1));
        if (word == "finish")
            return finishMatch();
        if (word == kEnds)
            return false;
        if (word == "pause")
            return openPause();
        if (word == "hold")
            return holdEscape();
        if (word == "resumed")
            return !match().flow.screen;
        if (word.starts_with("slow:"))
        {
            constexpr std::uint64_t kSecond = 1'000'000'000;
            s_shortestPicture = kSecond / std::uint64_t(std::atoi(word.c_str() + colon + 1));
            return true;
        }
        if (word.starts_with("set:"))
        {
            VAR_setint(word.substr(colon + 1), 1);
            return true;
        }
        if (word.starts_with("mark:"))
        {
            std::printf("%s %llu\n", word.c_str(), static_cast<unsigned long long>(PLATFORM_nanoseconds()));
            return true;
        }
        if (isEarlyPress())
        {
            if (!hasScreenJustCome())
                return false;
            press(word.substr(colon + 1));
            return true;
        }
        if (word.starts_with("pad:"))
        {
            press(word.substr(colon + 1), MenuDevice::pad);
            return true;
        }
        if (word.starts_with("point:") || word.starts_with("click:"))
            return movePointer(word.substr(colon + 1), word.starts_with("click:"));
        if (word.starts_with("row:"))
            return moveToRow(word.substr(colon + 1));
        if (word == "die") // as a game that is killed
            _exit(0);
        if (word.starts_with("cut")) // the cable between two networks of one's own
        {
            std::string command = "ip link set cable1 down";
            if (colon != word.npos)
                command += " && (sleep " + word.substr(colon + 1) + "; ip link set cable1 up) &";
            if (std::system(command.c_str()) != 0)
                report("the cable stays plugged in");
            return true;
        }
        if (word.starts_with("hang:"))
        {
            constexpr int kMilliseconds = 1000; // of a second
            THREAD_sleep(std::atoi(word.c_str() + colon + 1) * kMilliseconds);
            return true;
        }
        if (word == "escape" || word == "giveup")
            return escapeWait(word == "giveup");
        if (word == "block") // the game's port, as a router does that forwards nothing
        {
            if (std::system("ip rule add ipproto udp dport 3658 blackhole") != 0)
                report("the port stays open");
            return true;
        }
        if (word == "patient")
            return m_isPatient = true;
        if (word == "turn")
            return FE_menuMachine == INPUTSYS_thisMachine && !SCREENGUARD_isOn();
        if (word.starts_with("see:"))
            return isSeen(word.substr(colon + 1));
        if (word.starts_with("type:"))
        {
            m_devices.typed.assign(word.begin() + std::ptrdiff_t(colon) + 1, word.end());
            m_devices.typed += char32_t(kTypedEnter);
            return true;
        }
        if (word.starts_with("write:"))
            return writeLine(std::string_view(word).substr(colon + 1));
        if (word == "plain" || word.starts_with("same:"))
            return compareState(word);
        if (word.starts_with("seats:"))
        {
            const std::string seats = listSeats();
            const auto isSame = [](char seat, char wanted)
            { return seat == wanted || (wanted == '1' && seat != '.'); };
            if (!std::ranges::equal(seats, word.substr(colon + 1), isSame))
                report(word + ": they are " + seats);
            return true;
        }
        if (word == "picked")
        {
            rememberPicks();
            return true;
        }
        if (word == "season" || word == "asshown" || word == "aspicked")
        {
            for (const std::string& difference : word == "season"    ? compareSeasonScreen()
                                                 : word == "asshown" ? compareNextMatch()
                                                                     : comparePicks())
                report(difference);
            return true;
        }
        if (word == "nextmatch" || word == "store")
        {
            word == "store" ? storeSeason() : rememberNextMatch();
            return true;
        }
        if (word == "win:all" || word == "hurt")
        {
            word == "hurt" ? loseTwoPlayers() : winAll();
            return true;
        }
        if (word == "columns")
        {
            constexpr std::string_view kOneColumn[] = {"right", "cross", "season", "cross", "season"};
            constexpr int kColumns = 15;
            for (int i = 0; i < kColumns; ++i)
                m_words.insert(m_words.begin() + std::ptrdiff_t(m_next + 1), std::begin(kOneColumn),
                               std::end(kOneColumn));
            return true;
        }
        if (word.starts_with("result:"))
        {
            if (lastResultOfPeople() != word.substr(colon + 1))
                report(word + ": it was " + lastResultOfPeople());
            return true;
        }
        if (word == "full" || word == "room")
        {
            setFolderWritable(word == "room");
            return true;
        }
        if (word.starts_with("missing:"))
        {
            if (countMissing() != std::atoi(word.c_str() + colon + 1))
                report(word + ": they are " + std::to_string(countMissing()));
            return true;
        }
        if (word == "unchanged" || word.starts_with("win:"))
        {
            if (!(word == "unchanged" ? isSeasonAsStored()
                                      : winUntil(MatchType(std::atoi(word.c_str() + colon + 1)))))
                report(word + ": it is not so");
            return true;
        }
        if (word == "note")
        {
            rememberSides();
            return true;
        }
        if ((word.starts_with("compare:") || word.starts_with("out:")) && match().flow.screen)
            return false; // the menu is still closing
        if (word.starts_with("compare:"))
        {
            for (const std::string& difference : compareSides(std::atoi(word.c_str() + colon + 1)))
                report(difference);
            return true;
        }
        if (word.starts_with("plays:"))
        {
            if (!LINEUP_findOnPitch(0, std::atoi(word.c_str() + colon + 1)))
                report(word + ": he does not");
            return true;
        }
        if (word.starts_with("out:"))
            return playUntilOut(std::atoi(word.c_str() + colon + 1));
        if (word.starts_with("score:"))
        {
            setScore(word[colon + 1] - '0', word[colon + 2] - '0');
            return true;
        }
        if (word.starts_with("own:"))
        {
            const std::size_t side = match().teams[0].humanControllers > 0 ? 0 : 1;
            setScore(word[colon + 1 + side] - '0', word[colon + 2 - side] - '0');
            return true;
        }
        if (word.starts_with("game_"))
        {
            KIVINTEGRATION_doCommand(word, "");
            return true;
        }
        if (word == "leave")
        {
            BE_exitReason = ExitReason::frontEnd;
            return true;
        }
        if (word == "unplug" || word == "plug")
        {
            m_devices.pads.clear();
            if (word == "plug")
                plugPads();
            return true;
        }
        if (word.starts_with("again:"))
        {
            startAgain(std::atoi(word.c_str() + colon + 1));
            return true;
        }
        if (word.starts_with("wait:"))
        {
            if (m_waited < std::atoi(word.c_str() + colon + 1))
                return false;
            writePicture("match");
            return true;
        }
        if (colon != word.npos)
        {
            const int value = factOfMatch(word.substr(0, colon));
            if (value != std::atoi(word.c_str() + colon + 1))
                report(word + ": it is " + std::to_string(value));
            return true;
        }
        press(word);
        return true;
    }

    // A file in the place of the save folder keeps out whoever runs the tour, root too.
    static void setFolderWritable(bool writable)
    {
        const std::string folder = VAR_format("SAVE_FOLDER"), aside = folder + ".aside";
        SAVE_waitForWrites();
        if (writable)
            std::filesystem::remove(folder);
        std::filesystem::rename(writable ? aside : folder, writable ? folder : aside);
        if (!writable)
            std::ofstream(folder) << "full";
    }

    void setScore(int home, int away)
    {
        m_score = {{home, away}, GAME_pass};
        keepScore();
    }

    // Goals that fall after setScore() don't count, so that a tour knows how its match ends. Only the goal
    // with which the rules credit the winner of a shoot-out stays.
    void keepScore() const
    {
        if (m_score.pass != GAME_pass || match().shootout.decided)
            return;
        for (const std::size_t team : {0, 1})
            match().statistics.teams[team].goals = m_score.goals[team];
    }

    void stepMatch() const
    {
        SHELL_run<MatchStep>();
        keepScore();
    }

    static std::string readVariable(const std::string& path)
    {
        return std::string(std::string_view(
            KivValueToString(*KivGetVariable({&KivGetLevel(0)}, KivName(path), KivLocals::none))));
    }

    // "name=value", of the screen's script
    static bool isSeen(const std::string& what)
    {
        const std::size_t equals = what.find('=');
        std::string value = what.substr(equals + 1);
        std::ranges::replace(value, '_', ' ');
        return KIVINTEGRATION_isRunning() &&
               readVariable("holder.slide.content." + what.substr(0, equals)).find(value) !=
                   std::string::npos;
    }

    void press(const std::string& key, MenuDevice device = MenuDevice::keyboard)
    {
        m_pressed = m_held = key;
        m_pressingDevice = device;
        if (!holdKey(m_devices, key, device, true))
            report(key + " is no key");
    }

    // Moves the pointer to "300,200", a place on the stage, as a hand does: over everything that lies on the
    // way. There it rests, or clicks at once. Returns whether that is done.
    bool movePointer(const std::string& place, bool clicks)
    {
        constexpr int kMovingFrames = 14, kRestingFrames = 20;
        KivPoint goal;
        if (std::sscanf(place.c_str(), "%f,%f", &goal.x, &goal.y) != 2)
        {
            report(place + " is no place");
            return true;
        }
        const float share = std::min(float(m_waited) / kMovingFrames, 1.0f);
        const KivPoint pixel = FE_getStageView().toPicture().apply(
            {std::lerp(m_pointer.x, goal.x, share), std::lerp(m_pointer.y, goal.y, share)});
        const bool isThere = m_waited >= kMovingFrames + (clicks ? 1 : kRestingFrames);
        m_devices.mouse = {int(pixel.x), int(pixel.y), SGR_getScreenWidth(), SGR_getScreenHeight(),
                           isThere && clicks};
        if (!isThere)
            return false;
        m_pointer = goal;
        if (clicks)
            m_held = "click";
        return true;
    }

    // Writes as a person does: five signs a second, each with its key, and Enter. Returns whether that is
    // done.
    bool writeLine(std::string_view text)
    {
        constexpr int kStepsOfSign = 12, kStepsHeld = 6;
        constexpr std::pair<int, std::string_view> kRows[] = {
            {16, "qwertyuiop"}, {30, "asdfghjkl"}, {44, "zxcvbnm"}, {57, "_"}}; // by their first scan codes
        constexpr int kEnter = 28;
        const auto written = std::size_t(m_steps / kStepsOfSign);
        m_devices.keys.fill(0);
        if (written > text.size())
            return true;
        int key = kEnter;
        for (const auto& [first, row] : kRows)
            if (const std::size_t place = written < text.size() ? row.find(text[written]) : row.npos;
                place != row.npos)
                key = first + int(place);
        const int step = m_steps % kStepsOfSign;
        m_devices.keys[std::size_t(key)] = step < kStepsHeld;
        if (step == 0)
            m_devices.typed = written == text.size() ? char32_t(kTypedEnter)
                              : text[written] == '_' ? U' '
                                                     : char32_t(text[written]);
        return false;
    }

    // Returns whether the focus is there.
    bool moveToRow(const std::string& row)
    {
        if (readVariable("guide.lastRow") == row)
            return true;
        press("down");
        return false;
    }

    // A press during a screen's motion is lost, so the steps on the screen are counted from now on.
    void await(const std::string& screen)
    {
        m_awaited = screen;
        m_stepsThere = 0;
        m_hasSettled = false;
    }

    // Called for each step of the game. Linked machines take the same steps, so that all of them see a screen
    // that one of them leaves at once; they read the devices more often or less often than that.
    void countStep()
    {
        ++m_steps;
        // Whoever only looks on may see a screen for a moment.
        const bool looksOn = m_folder.empty() && m_next + 1 < m_words.size() && isScreen(m_words[m_next + 1]);
        const int stepsOfMotion = looksOn ? 0 : FE_inFrontEnd ? 24 : 13;
        // A tour that plays a match by itself steps its menus with the pictures.
        if (!FE_inFrontEnd && !CLOCK_islinked() && std::exchange(m_pictureOfStep, s_pictures) == s_pictures)
            return;
        // The screen is named before its files have been loaded, and may not take buttons yet.
        if (KIVINTEGRATION_isRunning() && currentScreen() == m_awaited &&
            readVariable("guide.arrived") == "true" && (looksOn || !SCREENGUARD_isOn()))
            m_hasSettled = ++m_stepsThere > stepsOfMotion;
    }

    bool waitFor(const std::string& screen)
    {
        if (m_awaited != screen)
            await(screen);
        if (!m_hasSettled)
            return false;
        await("");
        writePicture(screen);
        return true;
    }

    void writePicture(std::string name)
    {
        std::ranges::replace(name, '/', '_');
        if (!m_folder.empty())
            Forge::writePicture(captureFrame([] { SHELL_run<Picture>(); }),
                                m_folder + "/" + std::to_string(m_next + 1000).substr(1) + "_" + name +
                                    ".png");
    }

    // The match's own loop keeps to the clock; a tour runs its steps as fast as it can.
    bool playMatch(const std::string& length)
    {
        constexpr int kLongestPeriod = 200'000;
        if (FE_inFrontEnd)
        {
            m_steps = 0;
            return false;
        }
        if (length == "open")
            return playUntilOpen();
        if (length == "ball")
            return playUntilPossession();
        const bool untilScreen = length == "screen";
        if (CLOCK_islinked()) // every step needs the other machines
        {
            if (untilScreen ? !match().flow.screen : m_steps < std::atoi(length.c_str()))
                return false;
            writePicture("match");
            return true;
        }
        const int steps = untilScreen ? kLongestPeriod : std::atoi(length.c_str());
        for (int i = 0; i < steps && BE_exitReason == ExitReason::none && !match().flow.screen; ++i)
            stepMatch();
        if (untilScreen && BE_exitReason == ExitReason::nextPeriod)
            return false; // the game's loop begins it
        if (untilScreen && !match().flow.screen)
            report("the match opens no screen");
        writePicture("match");
        return true;
    }

    // The presses with which each screen over a match is left.
    static std::vector<std::string> answerTo(MatchScreen screen)
    {
        if (screen == MatchScreen::draw) // the third entry: the match ends as a draw
            return {"down", "down", "cross"};
        return {screen == MatchScreen::fullTime || screen == MatchScreen::shootoutOrder ? "cross"
                                                                                        : "triangle"};
    }

    // Until the ball has gone out so often, and play goes on.
    bool playUntilOut(int times)
    {
        constexpr int kLongestWait = 60'000;
        const auto isOut = [](PlayState play) {
            return play == PlayState::throwIn || play == PlayState::cornerKick || play == PlayState::goalKick;
        };
        PlayState before = match().state.playState;
        for (int i = 0; i < kLongestWait && !match().flow.screen; ++i)
        {
            stepMatch();
            const PlayState now = match().state.playState;
            times -= isOut(now) && !isOut(before);
            before = now;
            if (times <= 0 && now == PlayState::open)
                return true;
        }
        report("the ball does not go out");
        return true;
    }

    static bool isPlayOpen()
    {
        return match().state.playState == PlayState::open && !match().flow.screen &&
               !(match().state.flags & (kMatchHalted | kMatchFrozen)) &&
               MATCH_hooks.cutScenes.state() == CutSceneState::idle;
    }

    // Past introductions, stoppages and replays, until everything shows that belongs to open play.
    bool playUntilOpen()
    {
        constexpr int kLongestWait = 20'000, kSettled = 60; // steps
        if (CLOCK_islinked())                               // every step needs the other machines
            return isPlayOpen();
        int open = 0;
        for (int i = 0; i < kLongestWait && open < kSettled; ++i)
        {
            if (match().flow.screen)
                return false; // it is still closing
            stepMatch();
            open = isPlayOpen() ? open + 1 : 0;
        }
        if (open < kSettled)
            report("play does not go on");
        return true;
    }

    bool playUntilPossession()
    {
        constexpr int kLongestWait = 20'000;
        const auto hasBall = []
        {
            const PlayerRef owner = match().ball.possessor;
            return match().state.playState == PlayState::open && owner && owner->controller;
        };
        for (int i = 0; i < kLongestWait && !hasBall() && !match().flow.screen; ++i)
            stepMatch();
        if (!hasBall())
            report("no person gets the ball");
        return true;
    }

    // The first press may only skip a presentation.
    bool openPause()
    {
        constexpr int kFramesBetweenTries = 40;
        // Without the ball, a lobby match keeps the request: another press could close the menu as it opens.
        if (!match().flow.screen && !FLOW_getPauseNotice() && m_waited % kFramesBetweenTries == 0)
            press("triangle");
        return match().flow.screen.has_value();
    }

    // Until that has ended the link. In a match, the first presses skip what is presented. A press may also
    // open the menu, which another one closes.
    bool holdEscape()
    {
        constexpr int kStepsBetweenPresses = 40;
        const bool isPressed = m_steps % kStepsBetweenPresses < kStepsBetweenPresses / 2;
        const bool isLinked = COMM_get().isConnected();
        const bool isHeld =
            FE_inFrontEnd ? isLinked : isPressed || (!match().flow.screen && FLOW_getPauseNotice());
        holdKey(m_devices, "triangle", MenuDevice::keyboard, isHeld);
        return FE_inFrontEnd && !isLinked;
    }

    // Returns whether the wait for other machines is over.
    bool escapeWait(bool endsLink)
    {
        constexpr int kFramesBetweenTries = 40;
        const std::optional<Comm::Waiting> stall = COMM_get().findStall();
        const bool isTime = stall && (endsLink ? stall->isEndless() : stall->ticks > TIMER_getfrequency());
        if (isTime && m_waited % kFramesBetweenTries == 0)
        {
            writePicture("waiting");
            press("triangle");
        }
        const bool wasTime = std::exchange(m_hasWaited, isTime);
        return !COMM_get().isConnected() || (!endsLink && wasTime && !isTime);
    }

    // As a player in a hurry would. Done when the match is left, or when the second leg of a tie begins.
    bool finishMatch()
    {
        if (!m_finishedPass)
            m_finishedPass = GAME_pass;
        if (FE_inFrontEnd || GAME_pass != *m_finishedPass)
        {
            m_finishedPass.reset();
            return true;
        }
        if (const std::optional<MatchScreen> screen = match().flow.screen)
        {
            if (!m_answers.empty())
            {
                press(m_answers.front());
                m_answers.erase(m_answers.begin());
            }
            else if (FE_nextScreen.empty() && waitFor(currentScreen()))
                m_answers = answerTo(*screen);
            return false;
        }
        constexpr int kStepsAtOnce = 5000;
        for (int i = 0; i < kStepsAtOnce && BE_exitReason == ExitReason::none && !match().flow.screen; ++i)
            stepMatch();
        return false;
    }

    // From the first main menu on.
    void startAgain(int times)
    {
        constexpr std::size_t kTolerance = 64 * 1024; // bytes: what is kept of names and texts
        constexpr int kWarmRounds = 2;
        const std::size_t free = MEM_totalfree();
        if (++m_rounds == kWarmRounds)
            m_freeWhenWarm = free;
        else if (m_rounds > kWarmRounds && free + kTolerance < m_freeWhenWarm)
            report("the memory in use has grown by " + std::to_string(m_freeWhenWarm - free) + " bytes");
        if (m_rounds > times)
            return;
        const auto menu = std::ranges::find(m_words, "main/01_main");
        m_next = std::size_t(menu - m_words.begin()) - 1; // advance() goes on with the word behind
    }

    bool compareState(const std::string& occasion)
    {
        const auto [first, isFirst] = m_states.try_emplace(occasion);
        if (isFirst)
            first->second = listState();
        for (const std::string& change : findChanges(first->second))
            report(occasion + ", left over: " + change);
        return true;
    }

    const std::string m_folder;
    std::vector<std::string> m_words, m_answers;              // m_answers: keys that finish a match
    std::map<std::string, std::vector<std::string>> m_states; // by the word that asked for each first
    std::size_t m_next = 0;
    DeviceState m_devices;
    std::string m_held, m_pressed;
    MenuDevice m_pressingDevice = MenuDevice::keyboard;
    KivPoint m_pointer{}; // on the stage
    int m_pause = 0, m_lastPicture = 0, m_waited = 0, m_faults = 0;
    std::string m_awaited; // a screen
    int m_steps = 0;       // of the game, for the present word
    int m_stepsThere = 0, m_pictureOfStep = 0;
    bool m_hasSettled = false; // the awaited screen has come, and its motion was over
    bool m_hasWaited = false;  // for other machines
    bool m_isPatient = false;
    std::optional<int> m_finishedPass;
    struct
    {
        std::array<int, 2> goals;
        int pass; // the match that it belongs to, by GAME_pass; 0 for none
    } m_score{};
    int m_rounds = 0;
    std::size_t m_freeWhenWarm = 0;
    std::uint64_t m_lastFrame = 0;
    bool m_isAdvancing = false;
};

} // namespace

void playRun(std::string_view words, const std::string& pictureFolder, std::vector<std::string> settings)
{
    WINDOW_useNoScreen();
    // The first on the list runs last, after GAME_init's, which has named the leaks.
    SHUTDOWN_add(
        []
        {
            if (!MEM_uses().empty())
                SHUTDOWN_exit(1);
        });
    settings.push_back("RANDOM_SEED=1");
    GAME_init(std::move(settings));
    Tour followed(words, pictureFolder);
    CONTROLLERS_setdevices([&]() -> const DeviceState& { return followed.advance(); });
    GAME_main();
    CONTROLLERS_setdevices(nullptr);
    followed.finish();
    SAVE_waitForWrites(); // or a file might come while the folder goes
    SHUTDOWN_exit(followed.faults() != 0);
}

// The game starts and ends once in a process, so each run has its own. Returns whether all found no fault.
static bool takeTour(const TourPlan& plan, const std::string& pictureFolder,
                     std::vector<std::string> settings)
{
    constexpr std::string_view kRestart = " restart ";
    std::string saves = std::filesystem::temp_directory_path() / "vorn-tour-XXXXXX";
    if (!mkdtemp(saves.data()))
        return false;
    std::istringstream list{std::string(plan.settings)};
    settings.insert(settings.end(), std::istream_iterator<std::string>(list), {});
    settings.push_back("SAVE_FOLDER=" + saves);
    bool good = true;
    int runs = 0;
    for (std::string_view left = plan.words; good && !left.empty();)
    {
        const std::size_t end = std::min(left.find(kRestart), left.size());
        std::string pictures = pictureFolder;
        if (!pictures.empty())
        {
            pictures += runs++ == 0 ? "" : "/after_restart_" + std::to_string(runs - 1);
            std::filesystem::create_directories(pictures);
        }
        std::fflush(stdout);
        const pid_t child = fork();
        if (child == 0 && pictures.empty() && !plan.isDrawn)
            useFakeDevice();
        if (child == 0)
            playRun(left.substr(0, end), pictures, settings);
        int status = 1;
        if (child > 0)
            waitpid(child, &status, 0);
        good = status == 0;
        left.remove_prefix(std::min(end + kRestart.size(), left.size()));
    }
    std::filesystem::remove_all(saves);
    return good;
}

int runTour(const std::string& name, const std::string& pictureFolder,
            const std::vector<std::string>& settings)
{
    if (isNetworkTour(name))
        return runNetworkTour(name, pictureFolder, settings) ? 0 : 1;
    const Wander wander = planWander(1, kShortWander, false);
    const TourPlan wandering = {"wander", kWanderSettings, wander.words, false};
    if (name == wandering.name)
        return takeTour(wandering, pictureFolder, settings) ? 0 : 1;
    if (name != "all")
    {
        const auto* const plan = std::ranges::find(kTours, name, &TourPlan::name);
        if (plan != std::end(kTours))
            return takeTour(*plan, pictureFolder, settings) ? 0 : 1;
        std::printf("FAILED there is no tour %s\n", name.c_str());
        return 1;
    }
    int failed = 0;
    std::vector<TourPlan> plans(std::begin(kTours), std::end(kTours));
    plans.push_back(wandering);
    for (const TourPlan& plan : plans)
    {
        const std::string tour(plan.name);
        const bool good = takeTour(plan, pictureFolder.empty() ? "" : pictureFolder + "/" + tour, settings);
        std::printf("%-10s %s\n", tour.c_str(), good ? "passed" : "FAILED");
        failed += !good;
    }
    return failed;
}

} // namespace Lab
