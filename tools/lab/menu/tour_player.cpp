#include "lab/menu/tour_player.h"

#include "comm/linked_game.h"
#include "forge/forge.h"
#include "gui/host/integration.h"
#include "gui/host/screen_guard.h"
#include "gui/screens/flow.h"
#include "input/input_system.h"
#include "kiv/host/runtime.h"
#include "kiv/script/variables.h"
#include "kiv/value/convert.h"
#include "lab/menu/facts.h"
#include "lab/render/checks.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/core/presentation.h"
#include "match/flow/flow_state.h"
#include "match/flow/online.h"
#include "match/rules/state.h"
#include "platform/clock.h"
#include "render/frame/renderer.h"
#include "shell/clock.h"
#include "shell/moments.h"
#include "shell/state.h"
#include "system/memory.h"
#include "system/timer.h"

#include <iterator>
#include <sstream>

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

std::string readVariable(const std::string& path)
{
    return std::string(std::string_view(
        KivValueToString(*KivGetVariable({&KivGetLevel(0)}, KivName(path), KivLocals::none))));
}

std::string currentPlace()
{
    return KIVINTEGRATION_isRunning() ? "the screen is " + currentScreen() : "no menu runs";
}

bool isPlayOpen()
{
    return match().state.playState == PlayState::open && !match().flow.screen &&
           !(match().state.flags & (kMatchHalted | kMatchFrozen)) &&
           MATCH_hooks.cutScenes.state() == CutSceneState::idle;
}

// Returns the presses with which each screen over a match is left.
std::vector<std::string> answerTo(MatchScreen screen)
{
    if (screen == MatchScreen::draw) // the third entry: the match ends as a draw
        return {"down", "down", "cross"};
    return {screen == MatchScreen::fullTime || screen == MatchScreen::shootoutOrder ? "cross" : "triangle"};
}

} // namespace

TourPlayer::TourPlayer(std::string_view words, std::string folder) : m_folder(std::move(folder))
{
    std::istringstream list{std::string(words)};
    m_words.assign(std::istream_iterator<std::string>(list), {});
    plugPads();
    INPUTSYS_setobserver([this](const InputFrame&) { countStep(); });
}

TourPlayer::~TourPlayer()
{
    INPUTSYS_setobserver(nullptr);
}

const DeviceState& TourPlayer::advance()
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

void TourPlayer::finish()
{
    if (m_next < m_words.size() && m_words[m_next] != kEnds)
        report("the program ends before " + m_words[m_next]);
}

void TourPlayer::plugPads()
{
    m_devices.pads.clear();
    for (const int id : {1, 2, 3})
        m_devices.pads.push_back({.id = id, .name = "pad", .standard = true});
}

bool TourPlayer::isFrameOver()
{
    constexpr std::uint64_t kShortestFrame = 10'000'000; // nanoseconds
    const std::uint64_t now = PLATFORM_nanoseconds();
    if (now - m_lastFrame < kShortestFrame)
        return false;
    m_lastFrame = now;
    return true;
}

void TourPlayer::report(const std::string& fault)
{
    constexpr std::size_t kToldWords = 40;
    std::printf("FAILED %s\n  after:", fault.c_str());
    for (std::size_t i = m_next - std::min(m_next, kToldWords); i < m_next; ++i)
        std::printf(" %s", m_words[i].c_str());
    std::puts("");
    ++m_faults;
}

bool TourPlayer::hasScreenJustCome() const
{
    constexpr int kStepsUntilLoaded = 15;
    if (!FE_inFrontEnd)
        return match().flow.screen && m_steps >= kStepsUntilLoaded;
    return KIVINTEGRATION_isRunning() && m_next + 1 < m_words.size() &&
           currentScreen() == m_words[m_next + 1] && readVariable("guide.arrived") == "true";
}

void TourPlayer::setScore(int home, int away)
{
    m_score = {{home, away}, GAME_pass};
    keepScore();
}

void TourPlayer::keepScore() const
{
    if (m_score.pass != GAME_pass || match().shootout.decided)
        return;
    for (const std::size_t team : {0, 1})
        match().statistics.teams[team].goals = m_score.goals[team];
}

void TourPlayer::stepMatch() const
{
    SHELL_run<MatchStep>();
    keepScore();
}

bool TourPlayer::isSeen(const std::string& what)
{
    const std::size_t equals = what.find('=');
    std::string value = what.substr(equals + 1);
    std::ranges::replace(value, '_', ' ');
    return KIVINTEGRATION_isRunning() &&
           readVariable("holder.slide.content." + what.substr(0, equals)).find(value) != std::string::npos;
}

void TourPlayer::press(const std::string& key, MenuDevice device)
{
    m_pressed = m_held = key;
    m_pressingDevice = device;
    if (!holdKey(m_devices, key, device, true))
        report(key + " is no key");
}

bool TourPlayer::movePointer(const std::string& place, bool clicks)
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

bool TourPlayer::writeLine(std::string_view text)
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

bool TourPlayer::moveToRow(const std::string& row)
{
    if (readVariable("guide.lastRow") == row)
        return true;
    press("down");
    return false;
}

void TourPlayer::await(const std::string& screen)
{
    m_awaited = screen;
    m_stepsThere = 0;
    m_hasSettled = false;
}

void TourPlayer::countStep()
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

bool TourPlayer::waitFor(const std::string& screen)
{
    if (m_awaited != screen)
        await(screen);
    if (!m_hasSettled)
        return false;
    await("");
    writePicture(screen);
    return true;
}

void TourPlayer::writePicture(std::string name)
{
    std::ranges::replace(name, '/', '_');
    if (!m_folder.empty())
        Forge::writePicture(captureFrame([] { SHELL_run<Picture>(); }),
                            m_folder + "/" + std::to_string(m_next + 1000).substr(1) + "_" + name + ".png");
}

bool TourPlayer::playMatch(const std::string& length)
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

bool TourPlayer::playUntilOut(int times)
{
    constexpr int kLongestWait = 60'000;
    if (match().flow.screen)
        return false; // it is still closing
    const auto isOut = [](PlayState play)
    { return play == PlayState::throwIn || play == PlayState::cornerKick || play == PlayState::goalKick; };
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

bool TourPlayer::playUntilOpen()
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

bool TourPlayer::playUntilPossession()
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

bool TourPlayer::openPause()
{
    constexpr int kFramesBetweenTries = 40;
    // Without the ball, a lobby match keeps the request: another press could close the menu as it opens.
    if (!match().flow.screen && !FLOW_getPauseNotice() && m_waited % kFramesBetweenTries == 0)
        press("triangle");
    return match().flow.screen.has_value();
}

bool TourPlayer::holdEscape()
{
    constexpr int kStepsBetweenPresses = 40;
    const bool isPressed = m_steps % kStepsBetweenPresses < kStepsBetweenPresses / 2;
    const bool isLinked = COMM_get().isConnected();
    const bool isHeld =
        FE_inFrontEnd ? isLinked : isPressed || (!match().flow.screen && FLOW_getPauseNotice());
    holdKey(m_devices, "triangle", MenuDevice::keyboard, isHeld);
    return FE_inFrontEnd && !isLinked;
}

bool TourPlayer::escapeWait(bool endsLink)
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

bool TourPlayer::finishMatch()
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

void TourPlayer::startAgain(int times)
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

void TourPlayer::compareState()
{
    const std::string& occasion = m_words[m_next];
    const auto [first, isFirst] = m_states.try_emplace(occasion);
    if (isFirst)
        first->second = listState();
    for (const std::string& change : findChanges(first->second))
        report(occasion + ", left over: " + change);
}

void TourPlayer::limitPictures(int perSecond)
{
    constexpr std::uint64_t kSecond = 1'000'000'000; // nanoseconds
    s_shortestPicture = kSecond / std::uint64_t(perSecond);
}

} // namespace Lab
