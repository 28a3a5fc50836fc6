// Aids for testing the menus: a key that changes the language, one that toggles the statistics, and three
// sources of automatic input. content/settings/menus.ini has their switches.

#include "gui/host/integration.h"
#include "gui/host/language.h"
#include "gui/host/pad_input.h"
#include "kiv/host/player.h"
#include "kiv/host/random.h"
#include "shell/state.h"
#include "system/print.h"
#include "system/settings.h"

namespace
{

void selectNextLanguage()
{
    const auto& codes = GUI::Language::get().codes();
    const auto current =
        std::size_t(std::ranges::find(codes, GUI::Language::get().currentCode()) - codes.begin());
    // The remainder leads from the last code back to the first: with three codes, (2 + 1) % 3 is
    // 0. It also keeps the index valid if the current code is not in the list. An empty list must
    // be excluded, as it would mean a division by zero.
    if (!codes.empty())
        FE_switchLanguage(codes[(current + 1) % codes.size()]);
}

void pressCrossNowAndThen()
{
    constexpr int kFramesBetween = 12;
    constexpr MenuSource kSources[] = {MenuSource::firstController, MenuSource::any, MenuSource::away,
                                       MenuSource::home, MenuSource::unmapped};
    static std::size_t frames = 0;
    // Call 12 uses the first source, call 24 the second, and call 72 the first again. Without the
    // - 1 the first press would skip the first source.
    if (++frames % kFramesBetween == 0)
        FE_sendKey(MenuKey::cross, kSources[(frames / kFramesBetween - 1) % std::size(kSources)]);
}

// Plays the settings FE_MENU_COMMAND0, FE_MENU_COMMAND1 and so on. Each names a key or the source of later
// keys.
void playMenuCommands()
{
    using enum MenuKey;
    constexpr std::pair<std::string_view, MenuSource> kSources[] = {
        {"HOME", MenuSource::home},
        {"AWAY", MenuSource::away},
        {"CONTROLLER1", MenuSource::firstController},
        {"CONTROLLER2", MenuSource::secondController},
        {"GENERIC", MenuSource::any}};
    constexpr std::pair<std::string_view, MenuKey> kKeys[] = {
        {"UP", up},   {"DOWN", down},  {"RIGHT", right}, {"LEFT", left},
        {"X", cross}, {"T", triangle}, {"O", letterO},   {"S", square},
        {"L1", L1},   {"R1", R1},      {"L2", L2},       {"R2", R2},
        {"L3", L3},   {"R3", R3},      {"START", start}, {"SELECT", MenuKey::select}};
    constexpr int kFramesBetween = 250, kLongestGap = 10;
    // Kept between calls: `number` is the next setting to read, `lastFound` the latest one that
    // held a word.
    static int frames = 0, number = 0, lastFound = 0;
    // Stays in force for all later keys until a command names another source.
    static MenuSource source = MenuSource::unmapped;
    if (++frames % kFramesBetween != 0)
        return;
    // Gaps in the numbering are allowed up to a limit. If FE_MENU_COMMAND3 was the last with a
    // word, 4 to 13 are still tried, and the turn of 14 clears the switch that FE_runInputAids
    // checks.
    if (number > lastFound + kLongestGap)
        VAR_setint("FE_AUTOMATE_MENU", 0);
    const std::string name = "FE_MENU_COMMAND" + std::to_string(number);
    const std::string word = VAR_format(name);
    if (!word.empty())
        lastFound = number;
    ++number;
    for (const auto& [sourceName, named] : kSources)
        if (word == sourceName)
            source = named;
    for (const auto& [keyName, key] : kKeys)
        if (VAR_normalname(word) == keyName)
            FE_sendKey(key, source);
}

void pressRandomKey()
{
    using enum MenuKey;
    // Going back is rare, or the tester would never leave the first screens.
    constexpr MenuKey kKeys[] = {circle, circle, cross,  circle, triangle, square, L1, R1,
                                 L2,     R2,     circle, circle, up,       up,     up, down,
                                 down,   down,   left,   left,   left,     right};
    constexpr MenuSource kSources[] = {MenuSource::home, MenuSource::away, MenuSource::any,
                                       MenuSource::unmapped};
    constexpr std::uint32_t kOneTriangleIn = 10;
    MenuKey key = kKeys[KivRandom() % std::size(kKeys)];
    // Triangle is one of 22 entries, and nine in ten of its draws become circle, so only about one
    // event in 220 is a triangle.
    if (key == triangle && KivRandom() % kOneTriangleIn != 0)
        key = circle;
    const MenuSource source = kSources[KivRandom() % std::size(kSources)];
    PRINT_channelmessage(PrintChannel::input, "GREMLINS_KEY = %d from %d\n", int(key), int(source));
    // The key's state is drawn without regard to the one sent before, so two equal states may
    // follow each other.
    KivInputButton(int(key), KivKeyState(KivRandom() % 2), int(source));
}

} // namespace

// Meant to run once per frame, as the automatic presses count its calls. The two button shortcuts
// act on every call in which their bits are set, so buttons that are merely held would switch
// again each time. L3 together with R3 can trigger both.
void FE_runInputAids(std::uint16_t buttons)
{
    if (buttons & Button::L3 && buttons & Button::R3 && FE_inFrontEnd && VAR_getint("LANGUAGE_CHEAT"))
        selectNextLanguage();
    if (buttons & Button::L3 && VAR_getint("SNAIL_TOGGLE_AVAILABLE"))
        for (const char* name :
             {"DEBUG_SLOW_FRAME_INDICATOR_ENABLE", "SGR_DISABLE_PERFORMANCE_STATS", "DEBUG_SHOW_NIS_INFO"})
            VAR_setint(name, !VAR_getint(name));
    if (VAR_getint("AUTO_BUTTON_PRESSES"))
        pressCrossNowAndThen();
    if (VAR_getint("FE_AUTOMATE_MENU") && !VAR_getint("SKIP_FE"))
        playMenuCommands();
}

// The pause counts calls, not time, and stands still while either switch is off. The call with the
// player's last input lowers it from 90 to 89, the 90th call brings it to 0, and from the 91st on
// each call sends one event: a pointer position about once in five, otherwise a key.
void KIVINTEGRATION_gremlinStep(bool playerHasActed)
{
    constexpr int kPauseFrames = 90;
    constexpr std::uint32_t kOnePointerMoveIn = 5;
    static int pause = kPauseFrames;
    if (!VAR_getint("KIV_GREMLINS_ALLOWED") || !VAR_getint("KIV_GREMLINS"))
        return;
    if (playerHasActed)
        pause = kPauseFrames;
    if (pause > 0)
        --pause;
    else if (KivRandom() % kOnePointerMoveIn != 0)
        pressRandomKey();
    else
        KivInputPointer(int(KivRandom() % std::uint32_t(kStageWidth)),
                        int(KivRandom() % std::uint32_t(kStageHeight)));
}
